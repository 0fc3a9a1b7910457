/*
 * Builds the settings of the crow's own life from a JSON file laid over the defaults in the
 * struct. from() starts with a default object and passes each entry to the read() overload for its
 * type, while perches and likes, which start empty, are filled from the file alone. draw() and
 * liking() are how the finished settings are asked for a random time and for a preference.
 */
#include "features/crow/crow_life_settings.h"

#include <cmath>

#include "platform/device/folders.h"

namespace {

// The present value is handed over as the fallback for an entry that holds no number.
void read(const Json& json, float& value) {
    value = json.to_float(value);
}

// Anything but exactly two elements leaves the range as it was.
void read(const Json& json, CrowLifeSettings::Range& range) {
    if (json.size() == 2)
        range = {json[0].to_float(range.from), json[1].to_float(range.to)};
}

// An object replaces the whole list instead of merging with it: an activity the file leaves out
// loses its default weight too.
void read(const Json& json, std::vector<CrowLifeSettings::Weight>& weights) {
    if (!json.is_object())
        return;
    weights.clear();
    for (const Json::Entry& entry : json.entries())
        weights.push_back({entry.key, entry.value.to_float()});
}

CrowLifeSettings::Perch perch(const Json& json) {
    const Json& at = json["at"];
    // The values are given by position, so their order must match the fields of Perch.
    CrowLifeSettings::Perch perch{json["id"].to_text(),
                                  json["under"].to_text(),
                                  json["object"].to_text(),
                                  json["surface"].to_text(),
                                  {at[0].to_float(), at[1].to_float(), at[2].to_float()}};
    for (const Json& activity : json["activities"].items())
        perch.activities.push_back(activity.to_text());
    return perch;
}

}  // namespace

// The power pulls the draw toward the lower end: a unit value of 0.5 becomes about 0.33, so a nap
// between 60 and 240 s lasts about 119 s instead of 150.
float CrowLifeSettings::Range::draw(Random& random) const {
    return from + (to - from) * std::pow(random.unit(), 1.6f);
}

// A time of day or a spot that is not listed counts as 1, neither liked nor disliked.
float CrowLifeSettings::liking(std::string_view time, const std::string& spot) const {
    const auto hour = likes.find(time);
    const auto found = hour == likes.end() ? std::map<std::string, float>::const_iterator{}
                                           : hour->second.find(spot);
    // The hour must be tested first, because found belongs to no map when the hour is missing and
    // must not be compared.
    return hour == likes.end() || found == hour->second.end() ? 1.0f : found->second;
}

CrowLifeSettings CrowLifeSettings::from(const Json& file) {
    CrowLifeSettings s;
    read(file["action_gap"], s.action_gap);
    read(file["first_action_delay"], s.first_action_delay);
    read(file["idle_duration"], s.idle_duration);
    read(file["calm_idle_duration"], s.calm_idle_duration);
    read(file["nap_duration"], s.nap_duration);
    read(file["night_duration"], s.night_duration);
    read(file["stay_duration"], s.stay_duration);
    read(file["nap_gap"], s.nap_gap);
    read(file["awake_s"], s.awake_s);
    read(file["attention_gap"], s.attention_gap);
    read(file["attention_duration"], s.attention_duration);
    read(file["activity_cooldown"], s.activity_cooldown);
    read(file["calm_cooldown"], s.calm_cooldown);
    read(file["visit_cooldown"], s.visit_cooldown);
    read(file["save_interval_s"], s.save_interval_s);
    read(file["lives_on_s"], s.lives_on_s);
    read(file["prepare_move_s"], s.prepare_move_s);
    read(file["flight_lift_m"], s.flight_lift_m);
    read(file["flight_arc_m"], s.flight_arc_m);
    read(file["weights"], s.weights);
    read(file["calm_weights"], s.calm_weights);
    const Json& small = file["calm_small"];
    s.calm_small = {static_cast<int>(small[0].to_int(s.calm_small.first)),
                    static_cast<int>(small[1].to_int(s.calm_small.second))};
    for (const Json& json : file["perches"].items())
        s.perches.push_back(perch(json));
    // Two levels, time of day and then spot; a pair that is absent here gets its 1 from liking().
    for (const Json::Entry& time : file["likes"].entries())
        for (const Json::Entry& spot : time.value.entries())
            s.likes[time.key][spot.key] = spot.value.to_float();
    return s;
}

CrowLifeSettings CrowLifeSettings::load() {
    return from(read_data("content/configs/crow_life.json"));
}
