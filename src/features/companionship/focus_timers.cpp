/*
 * Keeps the focus timers as one JSON list in the device settings and turns a chosen timer into the
 * plan of an hour. all() reads the list anew at each call and falls back to the built-in timers;
 * find(), put() and remove() work on such a copy, and the latter two write the whole list back.
 * The first change therefore stores the built-in timers as well. An empty id means that there is
 * no such timer. start() sets the plan and the theme before it asks the session to begin, and the
 * sounds only once that has worked.
 */
#include "features/companionship/focus_timers.h"

#include <algorithm>
#include <span>

#include "core/device_settings.h"
#include "core/setting.h"
#include "features/audio/ambience_audio.h"
#include "features/companionship/companion_session.h"
#include "features/household/household.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"

namespace {

constexpr Setting<std::string_view> CURRENT{"ui", "focus_timer", ""};  // by its id
constexpr Setting<std::string_view> THEME{"ui", "focus_theme", ""};
// The timer last used in each mode, written by use_plan() and read by last_of().
constexpr Setting<std::string_view> LAST_STUDY{"ui", "focus_timer_study", ""};
constexpr Setting<std::string_view> LAST_RELAX{"ui", "focus_timer_relax", ""};

using How = FocusTimer::How;
using focus_timers::Word;

constexpr const char *NEW_NAME = "新的计时", *NO_NAME = "计时";

std::vector<FocusTimer> built_in() {
    return {{.id = "study", .icon = "cat_study", .name = "学习"},
            {.id = "write",
             .icon = "cat_write",
             .name = "写东西",
             .focus_min = 50,
             .rest_min = 10,
             .mix = {{"rain", 0.7}}},
            {.id = "read",
             .icon = "cat_read",
             .name = "读书",
             .how = How::COUNTUP,
             .focus_min = 25,
             .rest_min = 0},
            {.id = "rest",
             .icon = "cat_rest",
             .name = "歇一会",
             .how = How::COUNTDOWN,
             .focus_min = 15,
             .rest_min = 0,
             .mode = "relax"}};
}

// Any mode other than relax counts as study.
const Setting<std::string_view>& last_setting(std::string_view mode) {
    return mode == "relax" ? LAST_RELAX : LAST_STUDY;
}

// An unknown id gives an empty text, not null, so callers may look at its first character.
const char* word_of(std::span<const Word> words, std::string_view id) {
    const auto row = std::ranges::find_if(words, [&](const Word& word) { return word.id == id; });
    return row == words.end() ? "" : row->word;
}

bool save_all(const std::vector<FocusTimer>& timers) {
    std::vector<Json> list;
    for (const FocusTimer& timer : timers)
        list.push_back(timer.to_json());
    DeviceSettings& settings = DeviceSettings::shared();
    // The write is put off to the save() below, whose result tells the caller whether it worked.
    settings.set_value("ui", "focus_timers", Json::array(std::move(list)),
                       DeviceSettings::Save::later);
    return settings.save() == 0;
}

}  // namespace

std::string FocusTimer::summary() const {
    if (how == How::POMODORO)
        return format("番茄钟 %d 分 · 歇 %d 分", focus_min, rest_min);
    return how == How::COUNTDOWN ? format("倒数 %d 分", focus_min) : "正着数，不设时间";
}

// Names the sounds in the order of LAYERS, not of the mix. Being in the mix is enough: a layer
// held at level 0 is named too.
std::string FocusTimer::crow_line() const {
    std::string line = word_of(focus_timers::CROW, mode), sounds;
    for (const Word& layer : focus_timers::LAYERS) {
        if (std::ranges::find(mix, layer.id, &std::pair<std::string, double>::first) == mix.end())
            continue;
        sounds += (sounds.empty() ? "" : "、") + std::string(layer.word) +
                  (layer.id == std::string_view("rain") ? "声" : "");
    }
    return sounds.empty() ? line : line + " · " + sounds;
}

// Reads the raw settings into values that can be used as they are. A timer without any breath
// settings breathes, with scrunch in relax mode and box otherwise.
FocusTimer::Breath FocusTimer::breath_of() const {
    Breath given{.on = breath["on"].to_bool(true),
                 .kind = breath["kind"].to_text(mode == "relax" ? "scrunch" : "box")};
    if (*word_of(focus_timers::BREATHS, given.kind) == '\0')
        given.kind = "box";
    const std::vector<int>& lengths = focus_timers::breath_lengths(given.kind);
    given.amount = static_cast<int>(breath["amount"].to_int());
    // The amount must be one of the lengths of its kind. A sigh with 1 becomes 5 rounds, as only
    // 3, 5 and 8 are offered; a box with 8 becomes 1 minute.
    if (std::ranges::count(lengths, given.amount) == 0)
        given.amount = focus_timers::in_rounds(given.kind) ? 5 : 1;
    return given;
}

Json FocusTimer::to_json() const {
    Json levels = Json::object();
    for (const auto& [layer, level] : mix)
        levels.set(layer, level);
    Json json = Json::object({{"id", id},
                              {"icon", icon},
                              {"name", name},
                              {"how", focus_timers::HOW[static_cast<int>(how)].id},
                              {"focus_min", focus_min},
                              {"rest_min", rest_min},
                              {"mode", mode},
                              {"mix", levels}});
    // Breath settings that were never changed are left out, so such a timer keeps following the
    // defaults of breath_of().
    if (breath.is_object())
        json.set("breath", breath);
    return json;
}

// Missing fields get defaults, but the minutes are taken as stored; use_plan() brings them into
// range.
FocusTimer FocusTimer::from(const Json& json) {
    FocusTimer timer{.id = json["id"].to_text(),
                     .icon = json["icon"].to_text("cat_study"),
                     .name = json["name"].to_text(NO_NAME),
                     .focus_min = static_cast<int>(json["focus_min"].to_int(25)),
                     .rest_min = static_cast<int>(json["rest_min"].to_int(5)),
                     .mode = json["mode"].to_text("study"),
                     .breath = json["breath"]};
    const std::string how_id = json["how"].to_text("pomodoro");
    // A missing value counts as pomodoro, while a text that is not known here counts up.
    timer.how = how_id == "pomodoro"    ? How::POMODORO
                : how_id == "countdown" ? How::COUNTDOWN
                                        : How::COUNTUP;
    for (const Json::Entry& layer : json["mix"].entries())
        timer.mix.emplace_back(layer.key, layer.value.to_real());
    return timer;
}

namespace focus_timers {

bool in_rounds(std::string_view kind) {
    return kind == "sigh" || kind == "scrunch";
}

const std::vector<int>& breath_lengths(std::string_view kind) {
    // Static, so the references handed out stay valid; the editor's handlers keep one.
    static const std::vector<int> MINUTES{1, 3, 5}, ROUNDS{3, 5, 8};
    return in_rounds(kind) ? ROUNDS : MINUTES;
}

std::vector<FocusTimer> all() {
    const Json stored = DeviceSettings::shared().get_value("ui", "focus_timers");
    std::vector<FocusTimer> timers;
    for (const Json& json : stored.items()) {
        // An entry without an id could not be told from a timer that was not found.
        if (!json["id"].to_text().empty())
            timers.push_back(FocusTimer::from(json));
    }
    return timers.empty() ? built_in() : timers;
}

// Gives a copy, or a timer with an empty id if there is none. Callers must check the id.
FocusTimer find(std::string_view id) {
    const std::vector<FocusTimer> timers = all();
    const auto found = std::ranges::find(timers, id, &FocusTimer::id);
    return found == timers.end() ? FocusTimer() : *found;
}

// A known id is replaced where it stands, so the order of the list stays; a new one goes to the
// end.
bool put(const FocusTimer& timer) {
    std::vector<FocusTimer> timers = all();
    const auto old = std::ranges::find(timers, timer.id, &FocusTimer::id);
    if (old == timers.end())
        timers.push_back(timer);
    else
        *old = timer;
    return save_all(timers);
}

// Settings that still name the removed timer are left alone. find() then gives an empty timer for
// them, and last_of() falls back.
void remove(std::string_view id) {
    std::vector<FocusTimer> timers = all();
    std::erase_if(timers, [&](const FocusTimer& timer) { return timer.id == id; });
    save_all(timers);
}

FocusTimer fresh() {
    return {.id = "t" + std::to_string(Clock::ticks_us()), .icon = "cat_study", .name = NEW_NAME};
}

std::string current_id() {
    return CURRENT.get();
}

// Writes the timer into the preferences for the hour, touching only those that differ.
void use_plan(Household& gameplay, const FocusTimer& timer) {
    const auto choose = [&](const char* key, const Json& value) {
        if (gameplay.preference(key, {}) != value)
            (void)gameplay.set_preference(key, value);
    };
    choose("companion_count_up", timer.how == How::COUNTUP);
    // The stored minutes may be anything: 3 becomes 5 and 200 becomes 120.
    choose("companion_segment_min", std::clamp(timer.focus_min, 5, 120));
    // Without pomodoro the rest is set to 0, or the rest of an earlier timer would stay in force.
    choose("companion_rest_min",
           timer.how == How::POMODORO ? std::clamp(timer.rest_min, 0, 30) : 0);
    CURRENT.set(timer.id);
    // A plan without an id clears the current timer above but must not wipe the last one of its
    // mode.
    if (!timer.id.empty())
        last_setting(timer.mode).set(timer.id);
}

FocusTimer last_of(std::string_view mode) {
    const FocusTimer last = find(last_setting(mode).get());
    // The timer may have changed its mode since it was remembered: one used for study and then
    // edited to relax is still in LAST_STUDY. Counting up without an id is the answer then, which
    // start() refuses.
    if (!last.id.empty() && last.mode == mode)
        return last;
    return {.how = FocusTimer::How::COUNTUP, .mode = std::string(mode)};
}

// Does nothing if the household has no ambience module.
void apply_mix(Household& gameplay, const FocusTimer::Mix& mix) {
    if (auto* ambience = gameplay.modules->find<AmbienceAudio>("AmbienceAudio"))
        ambience->set_hour_mix(mix);
}

bool start(Household& gameplay, const FocusTimer& timer) {
    if (timer.id.empty())
        return false;
    use_plan(gameplay, timer);
    THEME.set(timer.mode);
    // If the session does not begin, the plan and the theme stay as set above, but the sounds are
    // left as they were.
    if (!gameplay.companion_session->companion_from_star(timer.mode))
        return false;
    apply_mix(gameplay, timer.mix);
    return true;
}

}  // namespace focus_timers
