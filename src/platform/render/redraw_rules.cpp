/*
 * Turns the `--without` switch of this run into a set of rules that are all on unless named. Both
 * public functions parse the switch afresh through one helper: `of_run` keeps the rules and drops
 * the message, `problem` keeps the message and drops the rules.
 */
#include "platform/render/redraw_rules.h"

#include <algorithm>
#include <iterator>
#include <string_view>

#include "platform/base/text.h"
#include "platform/device/arguments.h"
#include "platform/device/system_info.h"

namespace {

struct Rule {
    std::string_view name;
    bool RedrawRules::* on;
};
constexpr Rule RULES[]{{"eye", &RedrawRules::eye},         {"steps", &RedrawRules::steps},
                       {"joints", &RedrawRules::joints},   {"beats", &RedrawRules::beats},
                       {"air", &RedrawRules::air},         {"lamps", &RedrawRules::lamps},
                       {"shadows", &RedrawRules::shadows}, {"sight", &RedrawRules::sight},
                       {"outline", &RedrawRules::outline}, {"openings", &RedrawRules::openings}};
// Every field is a bool of one byte, so the size in bytes is the number of rules: a new field
// without an entry above stops the build.
static_assert(std::size(RULES) == sizeof(RedrawRules), "each rule has a name");

std::string leave_out(RedrawRules& rules) {
    if (!arguments().has_beginning("--without"))
        return {};
    if (!debug_build())
        return "--without is for developer builds";
    const std::string names = arguments().value("--without").value_or("");
    for (const std::string_view name : split(names, ',')) {
        const auto* rule = std::ranges::find(RULES, name, &Rule::name);
        if (rule != std::end(RULES)) {
            rules.*rule->on = false;
            continue;
        }
        std::string known;
        for (const Rule& each : RULES)
            known.append(" ").append(each.name);
        // Names before the unknown one stay switched off: `beats,fog` leaves out beats and still
        // reports fog.
        return "--without= wants some of" + known + ", not \"" + std::string(name) + "\"";
    }
    return {};
}

}  // namespace

RedrawRules RedrawRules::of_run() {
    RedrawRules rules;
    (void)leave_out(rules);
    return rules;
}

std::string RedrawRules::problem() {
    RedrawRules rules;
    return leave_out(rules);
}
