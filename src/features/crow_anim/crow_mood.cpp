/*
 * Holds two tables, one of moods with their numbers and one that maps the beginnings of clip names
 * to moods, and lays a developer's own numbers over the first. A clip's name goes through
 * for_clip() to a mood's name, and spec() turns that into a full CrowMood by copying the table's
 * row and writing the tuned numbers into the copy. The tuned numbers live in one static map, which
 * load_tuned() fills from the device's settings and save_tuned() writes back. Until load_tuned()
 * has run, spec() gives the plain table.
 */
#include "features/crow_anim/crow_mood.h"

#include <algorithm>
#include <array>

#include "core/device_settings.h"

namespace {

constexpr const char* SECTION = "crow_mood";
constexpr const char* KEY = "tuned";

using enum CrowMood::Style;

// Calm must stay the first row, as spec() falls back to the front of the table. A field left out
// keeps the default from the struct. For closed that is a difference: proud sets it to 0, which is
// a value, while calm leaves it empty.
constexpr std::array MOODS{
    CrowMood{.name = "calm",
             .swing = 9,
             .lift = 0,
             .breath = 15,
             .period = 3.4f,
             .arc = 0.35f,
             .twist = 0.25f,
             .style = SWAY},
    CrowMood{.name = "happy",
             .swing = 38,
             .lift = 10,
             .breath = 4,
             .period = 0.74f,
             .burst = 1.5f,
             .rest = 0.9f,
             .arc = 0.4f,
             .twist = 0.3f,
             .crest = 14,
             .head_cm = 0.8f,
             .lean = -3,
             .style = WAG,
             .closed = 200.0f},
    CrowMood{.name = "proud",
             .swing = 4,
             .lift = 20,
             .breath = 5,
             .period = 3.0f,
             .arc = 0.2f,
             .twist = 0.2f,
             .crest = 10,
             .head_cm = 1.4f,
             .lean = -8,
             .style = SWAY,
             .closed = 0.0f,
             .blush = true},
    CrowMood{.name = "curious",
             .swing = 16,
             .lift = 6,
             .breath = 5,
             .period = 1.8f,
             .arc = 0.5f,
             .twist = 0.4f,
             .crest = 24,
             .head_cm = 2,
             .lean = 6,
             .style = FLICK,
             .eyes = "doubt"},
    CrowMood{.name = "daze",
             .swing = 3,
             .lift = -10,
             .breath = 6,
             .period = 5.0f,
             .arc = 0.2f,
             .twist = 0.2f,
             .crest = -8,
             .head_cm = -0.6f,
             .lean = -4,
             .style = SWAY,
             .eyes = "meh"},
    CrowMood{.name = "sleepy",
             .swing = 3,
             .lift = -14,
             .breath = 10,
             .period = 6.0f,
             .arc = 0.2f,
             .twist = 0.2f,
             .crest = -32,
             .head_cm = -2.4f,
             .lean = 6,
             .style = SWAY,
             .eyes = "sleepy"},
    CrowMood{.name = "startled",
             .swing = 30,
             .lift = -8,
             .breath = 2,
             .period = 0.2f,
             .arc = 0.3f,
             .twist = 0.3f,
             .crest = 36,
             .head_cm = 2.2f,
             .lean = -9,
             .style = JOLT,
             .eyes = "wide"},
    CrowMood{.name = "cross",
             .swing = 24,
             .lift = 4,
             .breath = 3,
             .period = 1.9f,
             .burst = 2.4f,
             .rest = 1.2f,
             .arc = 0.45f,
             .twist = 0.35f,
             .crest = -26,
             .head_cm = -1.6f,
             .lean = 10,
             .style = LASH,
             .eyes = "cross"},
    CrowMood{.name = "sad",
             .swing = 2,
             .lift = -18,
             .breath = 4,
             .period = 6.0f,
             .arc = 0.1f,
             .twist = 0.1f,
             .crest = -36,
             .head_cm = -2.4f,
             .lean = 9,
             .style = SWAY,
             .eyes = "soft"},
    CrowMood{.name = "worried",
             .swing = 5,
             .lift = -12,
             .breath = 3,
             .period = 1.1f,
             .arc = 0.2f,
             .twist = 0.2f,
             .crest = -28,
             .head_cm = -1.2f,
             .lean = -7,
             .style = SWAY},
    CrowMood{.name = "listen",
             .swing = 10,
             .lift = 5,
             .breath = 6,
             .period = 2.2f,
             .arc = 0.4f,
             .twist = 0.3f,
             .crest = 14,
             .head_cm = 1.2f,
             .lean = 5,
             .style = FLICK},
    CrowMood{.name = "shy",
             .swing = 14,
             .lift = 4,
             .breath = 3,
             .period = 0.5f,
             .burst = 0.8f,
             .rest = 1.4f,
             .arc = 0.35f,
             .twist = 0.3f,
             .crest = -12,
             .head_cm = -1.4f,
             .lean = 2,
             .style = WAG,
             .closed = 200.0f,
             .blush = true},
};

struct ClipMood {
    std::string_view prefix, mood;
};
// The order of the rows does not matter for overlapping prefixes, since for_clip() takes the
// longest. "pet_react" therefore wins over "pet_" wherever it stands. Each mood here must be a
// name from MOODS, or spec() would quietly give calm.
constexpr std::array CLIP_MOODS{
    ClipMood{"pet_react", "curious"},  // eyes open: whose hand is that?
    ClipMood{"pet_ask", "curious"},
    ClipMood{"pet_belly_rise", "curious"},
    ClipMood{"pet_", "happy"},
    ClipMood{"happy", "happy"},
    ClipMood{"talk_excited", "happy"},
    ClipMood{"find_cheer", "happy"},
    ClipMood{"dance", "happy"},
    ClipMood{"celebrate", "happy"},
    ClipMood{"beanbag_boing", "happy"},
    ClipMood{"tea_proud", "proud"},
    ClipMood{"proud_wait", "proud"},
    ClipMood{"talk_proud", "proud"},
    ClipMood{"chest_puff", "proud"},
    ClipMood{"look_around", "curious"},
    ClipMood{"think_tilt", "curious"},
    ClipMood{"talk_think", "curious"},
    ClipMood{"sniff", "curious"},
    ClipMood{"stare", "curious"},
    ClipMood{"peer_close", "curious"},
    ClipMood{"find_glance", "curious"},
    ClipMood{"neck_peek", "curious"},
    ClipMood{"read_idle", "calm"},
    ClipMood{"book_read", "calm"},
    ClipMood{"drag_pull", "calm"},
    ClipMood{"nest_drag", "calm"},
    ClipMood{"sleep", "sleepy"},
    ClipMood{"doze", "sleepy"},
    ClipMood{"yawn", "sleepy"},
    ClipMood{"eyes_rest", "sleepy"},
    ClipMood{"beanbag_sleep", "sleepy"},
    ClipMood{"cushion_sleep", "sleepy"},
    ClipMood{"cushion_belly_sleep", "sleepy"},
    ClipMood{"surprised", "startled"},
    ClipMood{"discover_", "startled"},
    ClipMood{"tail_startle", "startled"},
    ClipMood{"head_snap", "startled"},
    ClipMood{"dodge_", "startled"},
    ClipMood{"beanbag_jolt", "startled"},
    ClipMood{"annoyed", "cross"},
    ClipMood{"stomp", "cross"},
    ClipMood{"beak_smack", "cross"},
    ClipMood{"busy_wait", "cross"},
    ClipMood{"cry", "sad"},
    ClipMood{"sigh", "sad"},
    ClipMood{"tea_sigh", "sad"},
    ClipMood{"talk_shy", "shy"},
    ClipMood{"cheek_rub", "shy"},
    ClipMood{"nuzzle", "shy"},
};

// Ties a key, as used in the settings and on the sliders, to the field it stands for, so that
// reading and writing go through one table.
struct Number {
    std::string_view key;
    float CrowMood::* value;
};
// A new float field has to be added here to be tunable. closed is missing because it is an
// optional and does not fit the member pointer; number() and set_number() treat it by hand.
constexpr std::array NUMBERS{
    Number{"swing", &CrowMood::swing},   Number{"lift", &CrowMood::lift},
    Number{"breath", &CrowMood::breath}, Number{"period", &CrowMood::period},
    Number{"burst", &CrowMood::burst},   Number{"rest", &CrowMood::rest},
    Number{"arc", &CrowMood::arc},       Number{"twist", &CrowMood::twist},
    Number{"crest", &CrowMood::crest},   Number{"head_cm", &CrowMood::head_cm},
    Number{"lean", &CrowMood::lean},
};

}  // namespace

// By mood, then by key. Only numbers that differ by a developer's hand are in here; a mood without
// an entry is used as the table has it.
CrowMood::Tuned CrowMood::tuned;

// The rows as they are built in, without the tuned numbers; those come only through spec().
std::span<const CrowMood> CrowMood::all() {
    return MOODS;
}

// Empty in two cases: the key is unknown, or it is "closed" and this mood has no such value.
std::optional<float> CrowMood::number(std::string_view key) const {
    const auto found = std::ranges::find(NUMBERS, key, &Number::key);
    return found != NUMBERS.end() ? std::optional(this->*found->value)
           : key == "closed"      ? closed
                                  : std::nullopt;
}

// An unknown key is passed over without a word, so a stored number whose field no longer exists
// changes nothing. Writing "closed" gives the mood a value even where it had none.
void CrowMood::set_number(std::string_view key, float value) {
    if (const auto found = std::ranges::find(NUMBERS, key, &Number::key); found != NUMBERS.end())
        this->*found->value = value;
    else if (key == "closed")
        closed = value;
}

// Tells a real mood from a mistaken name, which spec() alone does not: it answers both with a
// usable mood.
bool CrowMood::known(std::string_view name) {
    return std::ranges::find(MOODS, name, &CrowMood::name) != MOODS.end();
}

// Returns a copy, so the table itself stays as it is. An unknown name gives calm.
CrowMood CrowMood::spec(std::string_view name) {
    const auto row = std::ranges::find(MOODS, name, &CrowMood::name);
    CrowMood mood = row == MOODS.end() ? MOODS.front() : *row;
    // Looked up by the name of the row that was found, not by the one asked for, so a fallback to
    // calm also gets calm's tuned numbers. find() is used because the map's [] would add an empty
    // entry for each mood asked about.
    if (const auto own = tuned.find(std::string(mood.name)); own != tuned.end())
        for (const auto& [key, value] : own->second)
            mood.set_number(key, value);
    return mood;
}

// For "pet_belly_rise_slow" both "pet_" with 4 letters and "pet_belly_rise" with 14 fit, and the
// longer gives curious. "tea_sigh" does not fit "sigh", as a prefix counts only at the very start.
// The start value has an empty prefix, which each row that fits beats, and leaves calm when none
// does.
std::string_view CrowMood::for_clip(std::string_view clip) {
    ClipMood best{"", "calm"};
    for (const ClipMood& row : CLIP_MOODS)
        if (clip.starts_with(row.prefix) && row.prefix.size() > best.prefix.size())
            best = row;
    return best.mood;
}

// Replaces what is in memory, so numbers not yet saved are lost. Stored values that are not
// numbers are skipped, and the rest of their mood is still read.
void CrowMood::load_tuned() {
    tuned.clear();
    const Json stored = DeviceSettings::shared().get_value(SECTION, KEY);
    for (const auto& [mood, row] : stored.entries())
        for (const auto& [key, value] : row.entries())
            if (value.is_number())
                tuned[mood][key] = value.to_float();
}

// Writes the whole map under one key, not just the latest change. A mood that was erased from the
// map is absent from what is written.
void CrowMood::save_tuned() {
    Json all = Json::object();
    for (const auto& [mood, row] : tuned)
        for (const auto& [key, value] : row)
            all.edit(mood).set(key, value);
    DeviceSettings::shared().set_value(SECTION, KEY, all);
}
