#include "core/error_report.h"

#include <algorithm>
#include <utility>

#include "core/usage_log.h"
#include "platform/base/text.h"

namespace {

constexpr std::size_t LONGEST = 64;
constexpr std::string_view PLATFORM = "platform/";

// The path below the source or data folder; empty for one outside both.
std::string_view inside_project(std::string_view file) {
    for (const std::string_view folder : {"src/", "data/"}) {
        const std::size_t at = file.rfind(folder);
        if (at == 0 || (at != std::string_view::npos && file[at - 1] == '/'))
            return file.substr(at + folder.size());
    }
    return {};
}

bool is_plain(char c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_';
}

}  // namespace

ErrorReport::ErrorReport() : hook_(add_log_hook([this](const LogEntry& entry) { hear(entry); })) {}

ErrorReport::~ErrorReport() {
    remove_log_hook(hook_);
}

void ErrorReport::hear(const LogEntry& entry) {
    if (entry.kind == LogKind::info)
        return;
    const std::string script = place(entry.file);
    const char* kind = entry.kind == LogKind::warning  ? "warning"
                       : entry.kind == LogKind::shader ? "shader"
                       : script.starts_with("engine.") ? "error"
                                                       : "script";
    const std::scoped_lock guard(lock_);
    if (queue_.size() < QUEUE_MAX)
        queue_.push_back({kind, script, entry.line, name_of(entry.function)});
}

std::string ErrorReport::place(std::string_view file) {
    std::string_view path = inside_project(file);
    if (path.empty())
        return "other";
    path = path.substr(0, path.rfind('.'));
    std::string result = path.starts_with(PLATFORM) ? "engine." + file_name_of(path)
                                                    : replace_all(std::string(path), "/", ".");
    result = lower(result);
    std::ranges::replace_if(
        result, [](char c) { return !is_plain(c) && c != '.' && c != '-'; }, '_');
    return result.size() > LONGEST ? result.substr(result.size() - LONGEST) : result;
}

// The compiler gives the whole signature: "bool Store::save(const Json&)".
std::string ErrorReport::name_of(std::string_view function) {
    function = function.substr(0, function.find('('));
    const std::size_t before = function.find_last_of(" :*&");
    std::string name = lower(function.substr(before == std::string_view::npos ? 0 : before + 1));
    std::erase_if(name, [](char c) { return !is_plain(c); });
    return name.empty() ? "none" : name.substr(0, LONGEST);
}

void ErrorReport::drain() {
    std::vector<Item> items;
    {
        const std::scoped_lock guard(lock_);
        items = std::exchange(queue_, {});
    }
    bool any = false;
    for (const Item& item : items) {
        const std::string key = item.kind + "|" + item.script + "|" + std::to_string(item.line);
        if (seen_.size() >= MAX_PER_RUN || !seen_.insert(key).second)
            continue;
        if (UsageLog::shared().record("app_error", {{"kind", item.kind},
                                                    {"script", item.script},
                                                    {"line", item.line},
                                                    {"func", item.function}})) {
            ++recorded_;
            any = true;
        }
    }
    if (any)
        UsageLog::shared().flush();
}
