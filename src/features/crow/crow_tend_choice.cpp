// Where the crow goes to stay, and for how long.

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_tend.h"
#include "platform/base/numbers.h"
#include "room/camera_rig.h"

namespace {

constexpr double LONG_COOLDOWN_S = 600.0;
// A factor, not a ban: with nothing else on offer it still goes there.
constexpr float LAST_LONG_FACTOR = 0.35f;  // it does not sit down again where it has just sat
constexpr float LATELY_FACTOR = 0.5f;      // for each time that it has been there lately
constexpr double LATELY_S = 7200.0;
constexpr float UNSEEN_FACTOR = 0.05f;  // nor where an upright phone cannot show it
constexpr CrowStation::Span REST_S{25.0f, 90.0f};
constexpr float ASK_AGAIN_S = 15.0f;
constexpr float SUGGEST_CHANCE = 0.6f;
// A favourite place of the hour keeps it for another while, and maybe another.
constexpr float STAYS_ON = 0.6f, STAYS_ON_ELSEWHERE = 0.35f, LONGEST_S = 3000.0f;
constexpr double NAP_AGAIN_S = 10'800.0;

// An upright phone never shows the corners beside the player.
bool can_be_shown(const CameraRig* rig, Vec3 place) {
    if (!rig || !rig->crop_on())
        return true;
    constexpr float INSIDE = 0.85f;  // of half the picture
    const Vec2 screen = rig->viewport_size();
    // Half the width of the picture as an angle, from the height angle and the screen's shape.
    // With 60° and a screen half as wide as high it is about 16°, of which nearly 14° count.
    const float half =
        std::atan(std::tan(radians(rig->tuning.room_fov) * 0.5f) * screen.x / screen.y);
    const Vec3 way = place - rig->room_observer();
    // The camera can turn as far as yaw_limit() to either side, and the picture reaches on from
    // there.
    return std::abs(std::atan2(way.x, -way.z)) < rig->yaw_limit() + half * INSIDE;
}

}  // namespace

// Both tables are static and built once, so the span and the rows found in it outlive the call.
// calm is read each time: switching it during a stay changes the rules at once.
std::span<const CrowTend::LongStay> CrowTend::long_table() const {
    const auto table = [](Range book, Range seat, Range sun) {
        return std::vector<LongStay>{
            {.id = "study.book",
             .stay_s = book,
             .by_time = {{"day", 1.4f}, {"dusk", 0.8f}, {"evening", 0.4f}, {"night", 0.1f}}},
            {.id = "relax.beanbag",
             .stay_s = seat,
             .by_time = {{"night", 0.3f}},
             .weight_pm = 2.0f,
             .nap_chance = 0.3f,
             .nap_chance_pm = 0.65f,
             .loop = {{.clips = {"beanbag_settle", "sit_down"}, .look = "look", .once = true},
                      {.clips = {"beanbag_boing"}, .once = true, .chance = 0.4f},
                      {.clips = {"beanbag_idle", "idle_still"},
                       .seconds = {25.0f, 50.0f},
                       .look = "look"}},
             .nap = {{.clips = {"beanbag_settle", "sit_down"}, .look = "look", .once = true},
                     {.clips = {"beanbag_back_in", "sit_idle"}, .once = true},
                     {.clips = {"beanbag_sleep", "sit_idle"}, .seconds = {60.0f, 120.0f}}}},
            {.id = "relax.sill", .stay_s = seat},
            {.id = "relax.sunbathe", .stay_s = sun, .exit = {"stand_up"}}};
    };
    static const std::vector<LongStay> LIVELY =
        table({180.0f, 480.0f}, {180.0f, 600.0f}, {180.0f, 480.0f});
    static const std::vector<LongStay> CALM = [&] {
        auto rows = table({300.0f, 600.0f}, CUSHION_S, CUSHION_S);
        // The factor 0 keeps the cushion out of options() at night, since a place needs a weight
        // above zero.
        rows.push_back(
            {.id = std::string(CUSHION), .stay_s = CUSHION_S, .by_time = {{"night", 0.0f}}});
        rows.push_back({.id = "rest.lamp",
                        .stay_s = {240.0f, 540.0f},
                        .base = 2.0f,
                        .by_time = {{"evening", 1.5f}, {"night", 0.5f}}});
        return rows;
    }();
    return calm ? CALM : LIVELY;
}

const CrowTend::LongStay* CrowTend::long_stay(std::string_view id) const {
    const auto table = long_table();
    const auto row = std::ranges::find(table, id, &LongStay::id);
    // Null means a short stay, which is counted in steps instead of seconds.
    return row == table.end() ? nullptr : &*row;
}

// What the day is like.

bool CrowTend::dark() const {
    const std::string time = StationActs::sky(actor_->world()).time;
    // Dusk is not dark yet.
    return time == "night" || time == "evening";
}

bool CrowTend::afternoon() const {
    const double minutes = StationActs::room_minutes(actor_->world());
    // From noon up to, but not including, six in the evening.
    return minutes >= 720.0 && minutes < 1080.0;
}

bool CrowTend::rested() const {
    // Counted on this node's clock. napped_at_ starts far in the past, so the first nap is open
    // from the beginning.
    return calm && clock - napped_at_ < NAP_AGAIN_S;
}

// Choosing.

bool CrowTend::used_within(std::string_view id, double seconds) const {
    const auto used = used_at_.find(id);
    // A place without an entry has not been used, and so is free.
    return used != used_at_.end() && clock - used->second < seconds;
}

// How much it likes a place at this time of day.
float CrowTend::liking(std::string_view id) const {
    const std::string time = StationActs::sky(actor_->world()).time;
    // Only "day" is split at noon; dusk or evening keeps its own name even before six.
    return actor_->config.liking(time == "day" && afternoon() ? "afternoon" : time,
                                 std::string(id));
}

float CrowTend::draw_stay(std::string_view id, Range once) {
    float seconds = once.draw(random_);
    const float again = liking(id) > 1.0f ? STAYS_ON : STAYS_ON_ELSEWHERE;
    // The limit is tested before adding, so the last draw may go past it: 2900 s on the cushion
    // can still become 3560 s. Lively stays get a single draw.
    while (calm && seconds < LONGEST_S && random_.chance(again))
        seconds += once.draw(random_);
    return seconds;
}

// All factors are multiplied, so a single 0 rules a place out. Take the book on a calm day, with
// the station's factor and the liking at 1: 3 * 1.4 = 4.2. Two visits within two hours make it
// 1.05, and having been the last long stay about 0.37.
float CrowTend::weight_of(std::string_view id) const {
    const CrowStation::Sky sky = StationActs::sky(actor_->world());
    float weight = 1.0f;
    const auto station = std::ranges::find(stations_, id, &CrowStation::id);
    if (station != stations_.end())
        weight *= station->sky_factor(sky);
    if (const LongStay* row = long_stay(id)) {
        // A bare station, made only so that the row's times go through the same sky_factor() as a
        // real one.
        CrowStation when;
        when.by_time = row->by_time;
        weight *= row->base * when.sky_factor(sky) * (afternoon() ? row->weight_pm : 1.0f);
    }
    if (calm) {  // what gives its day a shape
        weight *= liking(id);
        for (const Visit& visit : visits)
            weight *= visit.station == id && clock - visit.at < LATELY_S ? LATELY_FACTOR : 1.0f;
    }
    return calm && id == last_long_ ? weight * LAST_LONG_FACTOR : weight;
}

std::vector<CrowTend::Offer> CrowTend::options(std::string_view include) const {
    const double cooldown = calm ? LONG_COOLDOWN_S : STATION_COOLDOWN_S;
    const StationResolver places(actor_->world(), *actor_);
    std::vector<Offer> all;
    // The cushion is no station and needs its own test: a nest that is available and not in the
    // middle of something.
    if (const CrowNest* nest = actor_->nest.get();
        nest && (calm || include == CUSHION) && !used_within(CUSHION, cooldown) &&
        weight_of(CUSHION) > 0.0f && nest->available() &&
        (nest->phase() == CrowNest::Phase::IDLE || nest->phase() == CrowNest::Phase::STANDING)) {
        StationSpot spot;
        spot.valid = true;
        spot.stand = nest->rest_point();
        all.push_back({nullptr, spot});
    }
    for (const CrowStation& station : stations_) {
        // Asking by name lifts the choice by mood below, but neither the cooldown nor a weight of
        // zero.
        const bool wanted = station.id == include;
        const bool offered = calm ? long_stay(station.id) != nullptr : station.id != "rest.lamp";
        if ((!offered && !wanted) || used_within(station.id, cooldown) ||
            weight_of(station.id) <= 0.0f)
            continue;
        StationSpot spot = places.resolve(station);
        // No legs means no way there from where the crow stands. find_at() is bound by this too,
        // though it does not walk.
        if (spot.valid && !places.legs(actor_->position(), spot.stand).empty())
            all.push_back({&station, std::move(spot)});
    }
    return all;
}

void CrowTend::suggest(std::string_view station, float seconds) {
    // There is room for one suggestion; a new one replaces the old.
    suggested_ = station;
    suggested_until_ = clock + seconds;
}

bool CrowTend::wants_suggested() const {
    // Calm life goes by the number of small activities, so suggestions and next_due_ do not matter
    // here.
    if (calm)
        return small_left_ <= 0;
    if (clock >= next_due_) {
        // Put off at once, so that if no stay comes of it the question returns after 15 s and not
        // on every call.
        next_due_ = clock + ASK_AGAIN_S;
        return true;
    }
    // Drawn anew at each call while the suggestion lasts, so a brain that asks often will nearly
    // surely get a yes.
    return !suggested_.empty() && clock < suggested_until_ && random_.chance(SUGGEST_CHANCE);
}

void CrowTend::rest() {
    // Sets the measure for both moods, so either is ready if calm is switched before the next
    // stay.
    next_due_ = clock + REST_S.draw(random_);
    small_left_ = random_.whole(actor_->config.calm_small.first, actor_->config.calm_small.second);
}

CrowTend::Offer& CrowTend::pick(std::vector<Offer>& all) {
    // The list must not be empty, and the result points into it. A place out of the picture with
    // weight 4 counts as 0.2, yet can still be chosen if it is the only one.
    return random_.pick(all, [&](const Offer& offer) {
        const bool seen = can_be_shown(actor_->rig(), offer.spot.stand);
        return weight_of(offer.id()) * (seen ? 1.0f : UNSEEN_FACTOR);
    });
}
