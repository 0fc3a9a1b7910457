/*
 * Carries out single steps of a station on the bound crow. skips() decides whether a step happens,
 * first_known() picks its clip, and face(), tilt() and play() pass it on to the actor and its
 * animator. The static functions read hour and weather from the world alone; the others need
 * bind() first, since both pointers start out null.
 */
#include "features/crow/crow_station_acts.h"

#include <algorithm>

#include "features/crow/crow_behavior.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "features/room_set/beanbag.h"
#include "platform/device/clock.h"
#include "platform/tree/scene_tree.h"
#include "sky/sky_clock.h"
#include "sky/weather.h"

void StationActs::bind(CrowBehavior& actor) {
    actor_ = &actor;
    book_ = &make<BookReading>("BookReading");
    book_->bind(actor);
}

CrowStation::Sky StationActs::sky(const Node& world) {
    const auto* clock = world.find<SkyClock>("SkyClock");
    const DayPhase time = clock ? clock->state().time : SkyClock::phase_at(room_minutes(world));
    const Weather weather = clock ? clock->state().weather : Weather::CLEAR_SKY;
    return {std::string(name_of(time)), std::string(row_of(weather).feels_like)};
}

// Minutes since midnight, so 20:30 is 1230. Without a SkyClock the device's local time stands in,
// cut to whole minutes.
double StationActs::room_minutes(const Node& world) {
    if (const auto* clock = world.find<SkyClock>("SkyClock"))
        return clock->room_minutes();
    const DateTime now = date_time(Clock::unix_time(), Clock::zone_minutes());
    return now.hour * 60.0 + now.minute;
}

bool StationActs::sits_up(const Node& world) {
    // Noon and 22:30 in minutes; the end is left out, so at 22:30 sharp and through the morning
    // the answer is false.
    constexpr double NOON = 720.0, BEDTIME = 1350.0;
    const double minutes = room_minutes(world);
    return minutes >= NOON && minutes < BEDTIME;
}

bool StationActs::skips(const CrowStation::Step& step, bool first_round, const StationSpot& spot,
                        Random& random) const {
    // With chance 0.3 a draw of 0.5 skips the step; a step with chance 1 takes no draw.
    if ((step.once && !first_round) || (step.look == "contact" && !spot.near) ||
        (step.chance < 1.0f && random.unit() > step.chance))
        return true;
    return !step.times.empty() && std::ranges::count(step.times, sky(actor_->world()).time) == 0;
}

std::string StationActs::first_known(const std::vector<std::string>& clips) const {
    const auto known =
        std::ranges::find_if(clips, [&](const auto& clip) { return actor_->has_clip(clip); });
    return known == clips.end() ? "" : *known;
}

bool StationActs::plays(std::string_view clip) const {
    const std::string& current = actor_->animator->current();
    if (current == clip)
        return true;
    // A clip's inserts count as the clip itself, so a short one in between does not look like its
    // end.
    const CrowClip* row = actor_->animator->manifest.clip(clip);
    return row && std::ranges::count(row->inserts, current) > 0;
}

void StationActs::face(std::string_view look, const StationSpot& spot, Random& random) {
    if (look == "look" || look == "view") {
        actor_->face_point(spot.look);
    } else if (look == "contact") {
        actor_->face_point(spot.contact);
    } else if (look == "viewer") {
        actor_->face_viewer(actor_->viewer());
    } else if (look == "outside" || look == "outside_far") {
        // Mostly along z, with x cut to 0.3. At 1.5 m ahead the sideways spread makes up to 11
        // degrees for "outside" and 39 for "outside_far".
        const Vec3 out = Vec3{spot.stand.x * 0.3f, 0.0f, spot.stand.z}.normalized();
        const float wide = look == "outside" ? 0.3f : 1.2f;
        actor_->face_point(spot.stand + out * 1.5f + cross(out, UP) * random.range(-wide, wide) +
                           UP * random.range(0.1f, 0.5f));
    }
}

void StationActs::tilt(float angle_deg, float seconds, Random& random) {
    actor_->animator->tilt_head(random.chance(0.7f) ? angle_deg : -angle_deg,
                                std::min(seconds, 2.0f));
}

void StationActs::play(const std::string& clip, float speed) {
    if (clip.starts_with("beanbag_")) {
        if (auto* bag = tree()->first<Beanbag>("mossglade_beanbag"))
            bag->play(clip);
    }
    actor_->animator->set_breathing(true);
    actor_->animator->play(clip, speed);
    // Clips that BookReading starts through player() come by here too and are reported back to it.
    if (clip.starts_with("book_"))
        book_->clip_started(clip, speed);
}
