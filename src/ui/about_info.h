#pragma once

#include <array>
#include <string>
#include <string_view>

#include "platform/base/json.h"

// What the app says about itself: who publishes it, its version, and the texts of law. Everything
// is read afresh from data/features/ui/legal. A phone's own variant of a text or field goes first.
namespace AboutInfo {

struct Document {
    const char *id, *title;
};
inline constexpr std::array DOCS{
    Document{"privacy", "隐私政策"},
    Document{"terms", "用户协议"},
    Document{"personal_info", "个人信息收集清单"},
    Document{"sdk", "第三方 SDK 清单"},
};

Json about();
std::string field(std::string_view key);  // "" when it is not known
bool is_beta();
inline std::string email() {
    return field("email");
}
inline std::string filing() {
    return field("filing");
}
std::string version_line();
// Who listens to people in need, by name and number; "" when nobody is named.
std::string help();
void call_help();

std::string text(std::string_view id);  // "" when there is none
std::string licenses();

// Joins lines that were broken by hand; an empty line still ends a paragraph.
std::string unwrap(std::string_view text);

}  // namespace AboutInfo
