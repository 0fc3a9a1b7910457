#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/base/json.h"

struct Household;

// What the player chooses once for a kind of work: how the time is counted, what the crow does
// meanwhile, whether both breathe first, and how loud the weather is.
struct FocusTimer {
    enum class How { POMODORO, COUNTDOWN, COUNTUP };
    using Mix = std::vector<std::pair<std::string, double>>;  // layer, level

    struct Breath {
        bool on = true;
        std::string kind;
        int amount = 1;  // minutes, or rounds; see `breath_lengths`
    };

    std::string id, icon, name;
    How how = How::POMODORO;
    int focus_min = 25, rest_min = 5;
    std::string mode = "study";
    Mix mix;
    Json breath;  // as it was stored; `breath_of` makes sense of it

    [[nodiscard]] std::string summary() const;    // of the time
    [[nodiscard]] std::string crow_line() const;  // of the crow and the sounds
    [[nodiscard]] Breath breath_of() const;

    [[nodiscard]] Json to_json() const;
    static FocusTimer from(const Json& json);
};

// The player's timers, kept with the device. As long as nothing was changed, those are the four
// that come with the app.
namespace focus_timers {

struct Word {
    const char *id, *word;
};
inline constexpr Word KINDS[]{{"cat_study", "学习"}, {"cat_work", "工作"}, {"cat_write", "写东西"},
                              {"cat_read", "读书"},  {"cat_draw", "画画"}, {"cat_rest", "歇一会"}};
inline constexpr Word HOW[]{{"pomodoro", "番茄钟"}, {"countdown", "倒数"}, {"countup", "正着数"}};
inline constexpr Word CROW[]{{"study", "乌鸦在大书上读书"}, {"relax", "乌鸦在窗台打盹"}};
inline constexpr Word LAYERS[]{{"rain", "雨"}, {"wind", "风"}, {"room", "屋里"}};
inline constexpr Word BREATHS[]{
    {"calm", "平静"}, {"box", "专注"}, {"sigh", "解压"}, {"scrunch", "放松"}};

[[nodiscard]] bool in_rounds(std::string_view breath_kind);
[[nodiscard]] const std::vector<int>& breath_lengths(std::string_view breath_kind);

[[nodiscard]] std::vector<FocusTimer> all();
[[nodiscard]] FocusTimer find(std::string_view id);  // without an id when there is none
// In its old place, or at the end. False: it is only known until the app ends.
bool put(const FocusTimer& timer);
void remove(std::string_view id);
[[nodiscard]] FocusTimer fresh();
[[nodiscard]] std::string current_id();  // the one started last, or saved last while it ran

// The player's last timer of that kind of company. Without one the time counts up.
[[nodiscard]] FocusTimer last_of(std::string_view mode);

void use_plan(Household& gameplay, const FocusTimer& timer);  // a running session follows at once
void apply_mix(Household& gameplay, const FocusTimer::Mix& mix);  // {} once the hour is over
bool start(Household& gameplay, const FocusTimer& timer);         // false: not now

}  // namespace focus_timers
