/*
 * Reads the crow's stations from JSON into plain values and answers lookups on them. load() picks
 * one mode out of the file, CrowStations::from() builds each station through CrowStation::from(),
 * and the local helpers turn lists, spans and factors into members. Values that the file leaves
 * out fall back to neutral ones or to the defaults of the structs, so a station needs to name only
 * what differs.
 */
#include "features/crow/crow_station.h"

#include <algorithm>

#include "platform/base/json_values.h"
#include "platform/device/folders.h"

namespace {

using Kind = CrowStation::Kind;

constexpr const char* FILE_NAME = "features/companionship/companion_stations.json";

constexpr std::pair<std::string_view, Kind> KINDS[]{
    {"stand", Kind::STAND}, {"on", Kind::ON},         {"perch", Kind::PERCH},
    {"nest", Kind::NEST},   {"sleep", Kind::SLEEP},   {"sit_read", Kind::SIT_READ},
    {"seat", Kind::SEAT},   {"summon", Kind::SUMMON}, {"sill", Kind::SILL}};

// An unknown name gives OTHER, but a station that has no "kind" becomes STAND, because from()
// reads it as "stand".
Kind kind_named(std::string_view name) {
    const auto row = std::ranges::find(KINDS, name, &std::pair<std::string_view, Kind>::first);
    return row == std::end(KINDS) ? Kind::OTHER : row->second;
}

// Takes exactly two numbers, as [2, 5] for 2 to 5; a single number or a longer list yields
// `otherwise` whole.
CrowStation::Span span(const Json& json, CrowStation::Span otherwise) {
    return json.size() == 2 ? CrowStation::Span{json[0].to_float(), json[1].to_float()} : otherwise;
}

CrowStation::Factors factors(const Json& json) {
    CrowStation::Factors all;
    for (const Json::Entry& entry : json.entries())
        all.emplace_back(entry.key, entry.value.to_float(1.0f));
    return all;
}

CrowStation::Loop loop(const Json& json) {
    CrowStation::Loop steps;
    for (const Json& item : json.items()) {
        steps.push_back({.clips = to_texts(item["clip"]),
                         .seconds = span(item["s"], {0.0f, 0.0f}),
                         .look = item["look"].to_text(),
                         .once = item["once"].to_bool(),
                         .use = item["use"].to_bool(),
                         .chance = item["chance"].to_float(1.0f),
                         .tilt_deg = item["tilt"].to_float(),
                         .speed = item["speed"].to_float(1.0f),
                         .times = to_texts(item["time"])});
    }
    return steps;
}

// A name that is not listed counts as 1: leaving an hour or a weather out changes nothing, and
// ruling it out takes an explicit 0.
float factor(const CrowStation::Factors& factors, const std::string& now) {
    const auto row = std::ranges::find(factors, now, &std::pair<std::string, float>::first);
    return row == factors.end() ? 1.0f : row->second;
}

}  // namespace

// The two multiply: 2 for the hour and 0.5 for the weather give 1, and a 0 in either makes the
// whole 0.
float CrowStation::sky_factor(const Sky& sky) const {
    return factor(by_time, sky.time) * factor(by_weather, sky.weather);
}

// A loop for the present weather replaces the usual one whole, with no merging of steps. The
// reference points into this station and lives no longer than it.
const CrowStation::Loop& CrowStation::loop_in(const Sky& sky) const {
    const auto own =
        std::ranges::find(loop_by_weather, sky.weather, &std::pair<std::string, Loop>::first);
    return own == loop_by_weather.end() ? loop : own->second;
}

CrowStation CrowStation::from(std::string_view id, const Json& json) {
    CrowStation s;
    s.id = id;
    s.kind = kind_named(json["kind"].to_text("stand"));
    s.props = to_texts(json["props"]);
    s.group = json["group"].to_text();
    s.anchor = json["anchor"].to_text(s.anchor);
    s.weight = json["weight"].to_float();
    s.after_min = json["after_min"].to_float();
    s.every_min = json["every_min"].to_float();
    s.fatigue = json["fatigue"].to_float();
    s.needs = json["needs"].to_text();
    s.focus = json["focus"].to_bool(true);
    s.focus_without = to_texts(json["focus_without"]);
    s.by_time = factors(json["when"]["time"]);
    s.by_weather = factors(json["when"]["weather"]);
    s.stay_s = span(json["stay_s"], s.stay_s);
    s.exit = to_texts(json["exit"]);
    // Inside the struct `loop` means the member; the `::` reaches the helper.
    s.loop = ::loop(json["loop"]);
    s.loop_standing = ::loop(json["loop_by_pose"]["stand"]);
    for (const Json::Entry& entry : json["loop_by_weather"].entries())
        s.loop_by_weather.emplace_back(entry.key, ::loop(entry.value));
    return s;
}

// Points into `stations`, so adding to the list or dropping the object leaves the pointer
// dangling. The first of equal ids wins.
const CrowStation* CrowStations::find(std::string_view id) const {
    const auto found = std::ranges::find(stations, id, &CrowStation::id);
    return found == stations.end() ? nullptr : &*found;
}

CrowStations CrowStations::from(const Json& json) {
    CrowStations all;
    for (const Json::Entry& entry : json["stations"].entries())
        all.stations.push_back(CrowStation::from(entry.key, entry.value));
    all.first = to_texts(json["first"]);
    all.signature = to_texts(json["signature"]);
    all.signature_boost = json["signature_boost"].to_float(all.signature_boost);
    all.station_cooldown_s = json["station_cooldown_s"].to_float(all.station_cooldown_s);
    all.glance_s = span(json["glance_s"], all.glance_s);
    for (const Json& item : json["interludes"].items())
        all.interludes.push_back(
            {item["chance"].to_float(), item["fatigue"].to_float(), to_texts(item["clip"])});
    return all;
}

CrowStations CrowStations::load(std::string_view mode) {
    const Json all = read_data(FILE_NAME);
    return all.is_null() ? CrowStations() : from(all[mode]);
}
