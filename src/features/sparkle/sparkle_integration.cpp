/*
 * Matches the lights in the room to the number of sparkles the service counts as pending, and
 * turns a touch on a light into one collected sparkle. bind() comes first, because the other steps
 * use what it stores. From then on a changed game state leads to sync(), while a touch goes
 * through collect_at() to the service, then into flight, and ends in on_collected(). last_pending_
 * holds the count that was last dealt with, so that only growth brings new lights. suppress_sync_
 * holds sync() back wherever count and lights disagree for a moment.
 */
#include "features/sparkle/sparkle_integration.h"

#include <algorithm>
#include <cmath>

#include "core/economy.h"
#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "core/setting.h"
#include "core/sound_mix.h"
#include "features/crow/crow_behavior.h"
#include "features/household/household.h"
#include "features/sparkle/companionship.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/label.h"
#include "platform/canvas/slider.h"
#include "platform/device/clock.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/quality_profile.h"
#include "ui/dev_tools.h"
#include "ui/tokens.h"

namespace {

constexpr Setting<int> MAX_VISIBLE{"sparkle", "max_visible", 24};
constexpr Setting<double> GATHER_S{"sparkle", "gather_s", 120.0};
constexpr Setting<double> AWAY_KEEP_S{"sparkle", "away_keep_s", 3600.0};
// Also the upper limit of max_visible(), so the largest crowd has as many places to choose from as
// it has lights.
constexpr int MOST_SPOTS = 60;
constexpr float HIT_PT = 28.0f;
constexpr float BESIDE_BUTTON_PT = 10.0f;
constexpr float APART_M = 0.08f;
constexpr float CHIME_GAIN = 0.4f;
constexpr float PRESENT_SIZE = 1.8f;  // nobody knows yet what to look for
constexpr float PRESENT_NEAR_M = 0.25f, PRESENT_ABOVE_M = 0.22f;
constexpr double PAGE_EVERY_S = 0.5;
constexpr double COMES_ALONG_S = 10.0;

// The economy's tables may set what is usual.
template <typename T>
T tuned(const Setting<T>& setting, T least, T most) {
    // A table entry of 90 replaces the built-in 120 unless the device has its own value. The clamp
    // comes last and so holds for both sources: a 0 for gather_s becomes 1.
    const double usual = Economy::value("sparkles", setting.key).to_real(setting.usual);
    return std::clamp(setting.get(static_cast<T>(usual)), least, most);
}

}  // namespace

int SparkleIntegration::max_visible() {
    return tuned(MAX_VISIBLE, 1, MOST_SPOTS);
}
double SparkleIntegration::gather_s() {
    return tuned(GATHER_S, 1.0, 600.0);
}
double SparkleIntegration::away_keep_s() {
    return tuned(AWAY_KEEP_S, 0.0, 86400.0);
}

void SparkleIntegration::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    service_ = gameplay.companionship;
    fx = &gameplay.world->make<SparkleFX>("SparkleFX");
    quality_ = gameplay.world->find<QualityProfile>("QualityProfile");
    visual_wallet_ = gameplay.session->section("wallet");
    fx->collected.connect(this, &SparkleIntegration::on_collected);
    DevTools::register_page(this, "微光", [this](Column& page) { build_page(page); }, 185);
    gameplay.session->state_changed.connect(this, [this](const auto&) { sync(); });
    // The service keeps its own copy of this number, so a later change of the setting has to be
    // handed over again, as build_page() does.
    service_->seconds_per_sparkle = gather_s();
    // Clearing before the first sync() sets last_pending_ to 0, so sparkles left from an earlier
    // session do not appear as newly earned.
    start_fresh();
    sync();
    hear_input();
    every(COMES_ALONG_S, [this] { come_along(); });
}

// A few places that look well, then a spiral as in a sunflower.
Vec3 SparkleIntegration::spot(int n) {
    // n must not be negative. The same n gives the same place each time, which lets free_spot()
    // compare places with the homes of living lights.
    constexpr Vec3 FIRST[]{{-0.45f, 0.9f, -0.48f},
                           {0.56f, 0.98f, -0.62f},
                           {-0.86f, 0.86f, 0.03f},
                           {0.25f, 0.8f, 0.24f},
                           {0.9f, 1.0f, -0.32f}};
    if (n < 5)
        return FIRST[n];
    // The root spreads the places evenly over the area. n = 5 gives k = 0, a radius of about 0.14
    // and the place (0.17, 0.78, -0.2). From n = 31 on the radius is large enough for the clamps
    // to matter. The height stays between 0.78 and 1.14.
    const auto k = static_cast<float>(n - 5);
    const float angle = k * 2.39996f, radius = std::sqrt((k + 0.5f) / 24.0f);
    const float turn = k * 0.618f;
    return {std::clamp(std::cos(angle) * radius * 1.15f, -1.2f, 1.2f),
            0.78f + (turn - std::floor(turn)) * 0.36f,
            std::clamp(-0.2f + std::sin(angle) * radius * 0.5f, -0.72f, 0.32f)};
}

// Who sits beside the crow would have it before its face for the rest of their visit.
bool SparkleIntegration::hides_crow(Vec3 place) const {
    constexpr float WIDE_M = 0.15f, CHEST_M = 0.12f;
    const CrowCamera* camera =
        gameplay_->interactions ? gameplay_->interactions->camera.get() : nullptr;
    if (!camera || !camera->following())
        return false;
    const Vec3 eye = camera->final_eye();
    const Vec3 way = gameplay_->behavior->position() + UP * CHEST_M - eye;
    // How far along the line from the eye to the crow's chest the place lies: 0 at the eye, 1 at
    // the crow. A light at 0.5 and 10 cm off the line hides the crow, one at 1.2 hangs behind it
    // and does not.
    const float share = dot(place - eye, way) / way.length_squared();
    return share > 0.0f && share < 1.0f && distance(place, eye + way * share) < WIDE_M;
}

Vec3 SparkleIntegration::free_spot(bool seen) const {
    const std::vector<int> ids = fx->ids();
    for (int n = 0; n < MOST_SPOTS; ++n) {
        // Homes are compared, not present positions, because a crowd drifts away from its homes
        // and would make taken places look free.
        if ((!seen || in_view(spot(n))) && !hides_crow(spot(n)) && !behind_button(spot(n)) &&
            std::ranges::none_of(ids,
                                 [&](int id) { return distance(fx->home(id), spot(n)) < APART_M; }))
            return spot(n);
    }
    // With every place refused, an ordinary caller still gets one, even if it overlaps. phase_
    // grows with each light that sync() and bring_rest() add, so such lights do not pile up on one
    // spot.
    return seen ? Vec3::none() : spot(phase_ % MOST_SPOTS);
}

// The view goes along with the crow, in the evening to its bed: lights of which none is seen any
// more come after it. So does one that stays behind a button.
void SparkleIntegration::come_along() {
    // Emptied before the early return, so a look that is skipped breaks the series: a light has to
    // be found behind a button at two looks in a row, ten seconds apart, before it moves.
    const std::set<int> before = std::exchange(behind_buttons_, {});
    const Inspection* const room = gameplay_->inspection;
    const bool looks_closer = room && room->rig().mode != CameraRig::Mode::ROOM;
    if (looks_closer || !collection_allowed() || gameplay_->in_focus() ||
        gameplay_->director->is_busy())
        return;
    std::vector<int> ids = fx->ids();
    // If no light is in view, all of them move. If at least one is, only the ones stuck behind a
    // button do. They are noted before the comparison with the last look, or a newly covered light
    // would never be remembered.
    if (std::ranges::any_of(ids, [this](int id) { return in_view(fx->world_position(id)); })) {
        std::erase_if(ids, [this](int id) { return !behind_button(fx->world_position(id)); });
        behind_buttons_.insert(ids.begin(), ids.end());
        std::erase_if(ids, [&](int id) { return !before.contains(id); });
    }
    for (const int id : ids) {
        // The place is sought while the old light still lives, so its own home counts as taken and
        // it cannot return there. If none is found, the remaining lights would fare no better.
        const Vec3 place = free_spot(true);
        if (!place.finite())
            return;
        fx->remove(id);
        fx->spawn(place);
    }
}

void SparkleIntegration::sync() {
    if (!fx || suppress_sync_)
        return;
    fx->set_reduce_motion(gameplay_->reduce_motion());
    const float level = sound_mix::level(gameplay_);
    fx->sound = level > 0.0f;
    // Turns a gain into decibels: level 1 gives 0.4, about -8 dB, and level 0.5 about -14 dB.
    // Silence has its own branch because the logarithm of 0 is minus infinity.
    fx->sound_volume_db = level > 0.0f ? 20.0f * std::log10(CHIME_GAIN * level) : -80.0f;

    const std::int64_t pending = service_->pending_count();
    const auto shown = static_cast<std::size_t>(std::min<std::int64_t>(max_visible(), pending));
    // Ends because a removed id leaves ids() at once, even while its light still fades.
    while (fx->ids().size() > shown)
        fx->remove(fx->ids().back());
    // Only growth spawns lights. From 3 to 5 pending, two appear if there is room. A falling count
    // gives a negative number and adds none, so a gap left by taking one stays open until
    // bring_rest(). With no earlier count, -1, nothing counts as earned.
    std::int64_t earned = last_pending_ < 0 ? 0 : pending - last_pending_;
    last_pending_ = pending;
    for (; earned > 0 && fx->ids().size() < shown; --earned) {
        fx->spawn(free_spot());
        ++phase_;
    }
}

// While the room is arranged nothing is earned or gathered either.
bool SparkleIntegration::collection_allowed() const {
    if (!gameplay_ || service_->paused)
        return false;
    const Inspection* const room = gameplay_->inspection;
    // The inspection decides alone where there is one. A missing UI does not forbid gathering, but
    // a missing gameplay_, as before bind(), does.
    const bool free = room ? room->may_touch() : InputCoordinator::room_is_free(*gameplay_->world);
    return free && (!gameplay_->ui || gameplay_->ui->world_hud_available());
}

// The first one that is seen is the one of which the crow speaks.
bool SparkleIntegration::kept_for_later() const {
    const RoomDirector* talk = gameplay_->director;
    // Holds only until onboarding is done. During a talk the lights stay hidden, except when one
    // has been presented and the talk is waiting for it to be taken.
    return talk && talk->is_busy() && !(presented_ && talk->waits_for("sparkle_collected")) &&
           !gameplay_->session->view("events").contains("onboarding_done");
}

int SparkleIntegration::hit_at(Vec2 point) const {
    if (!fx || !collection_allowed())
        return -1;
    const float radius = Tokens::pt(*this, HIT_PT);
    // The first light within reach wins, not the nearest. One that cannot be seen has no finite
    // screen position and is passed over.
    for (const int id : fx->ids()) {
        const Vec2 place = fx->screen_position(id);
        if (place.finite() && distance(place, point) <= radius)
            return id;
    }
    return -1;
}

bool SparkleIntegration::collect_at(Vec2 point) {
    const int id = hit_at(point);
    if (id < 0)
        return false;
    // Taken before the service pays out, and only for the first of several overlapping flights, so
    // the displayed wallet keeps its old amount until the last of them lands.
    if (collecting_.empty())
        visual_wallet_ = gameplay_->session->section("wallet");
    collecting_.insert(id);
    // The service's count falls before the touched light leaves ids(). With five of each, a sync()
    // in between would see four pending and remove the last light, and then the touched one would
    // go as well.
    suppress_sync_ = true;
    const bool taken = service_->collect_one();
    if (taken)
        fx->collect(id, target ? target() : Vec2{});
    else
        collecting_.erase(id);
    suppress_sync_ = false;
    if (taken)
        sync();
    return taken;
}

void SparkleIntegration::on_collected(int id) {
    collecting_.erase(id);
    // While others still fly, the shown wallet stays as it was. It is renewed before landed goes
    // out, so a listener reads the new amount.
    if (collecting_.empty()) {
        visual_wallet_ = gameplay_->session->section("wallet");
        bring_rest();
    }
    landed.emit();
}

// A long hour earns more than a crowd. What found no room comes once half of the crowd is taken, so
// that whoever gathers at the end has as much as whoever gathered all the time.
void SparkleIntegration::bring_rest() {
    const auto most = static_cast<std::size_t>(max_visible());
    const auto waiting = static_cast<std::size_t>(service_->pending_count());
    // With room for 24, nothing comes while 13 or more hang there; at 12 the crowd is filled up.
    // The pending count includes the lights already shown, so 18 pending means 18 lights in the
    // end, not 30.
    if (2 * fx->ids().size() > most)
        return;
    while (fx->ids().size() < std::min(most, waiting)) {
        fx->spawn(free_spot());
        ++phase_;
    }
}

bool SparkleIntegration::in_view(Vec3 place) const {
    const Camera* camera = SpaceWorld::of(*fx).camera();
    // Without a camera every place counts as seen, so the searches for a visible place still find
    // one.
    return !camera || camera->in_view(place);
}

bool SparkleIntegration::behind_button(Vec3 place) const {
    constexpr Vec2 FINGERTIP[]{{}, {-1, 0}, {1, 0}, {0, -1}, {0, 1}};
    const CanvasStage* stage = CanvasStage::of(*this);
    const Camera* camera = SpaceWorld::of(*fx).camera();
    // Visibility is asked first, since a point behind the camera has no meaningful projection.
    // After that the spot itself and four points around it are tested, as a finger is wider than a
    // point.
    if (!stage || !camera || !in_view(place))
        return false;
    const Vec2 at = camera->project(place);
    return std::ranges::any_of(FINGERTIP, [&](Vec2 way) {
        return as<Button>(stage->control_at(at + way * Tokens::pt(*this, BESIDE_BUTTON_PT)));
    });
}

Vec3 SparkleIntegration::sparkle_now(Vec3 near) {
    if (!fx)
        return Vec3::none();
    presented_ = true;
    // A light that already hangs in view, and near enough if a place was given, serves as the
    // present and nothing is changed.
    for (const int id : fx->ids()) {
        const Vec3 place = fx->world_position(id);
        if (in_view(place) && (!near.finite() || (place - near).length() <= PRESENT_NEAR_M))
            return place;
    }
    std::vector<Vec3> places;
    if (near.finite()) {
        // Tried at 22, 13 and 33 cm above the place, then at the usual spots. The first one in
        // view wins.
        for (const float height : {1.0f, 0.6f, 1.5f})
            places.push_back(near + UP * (height * PRESENT_ABOVE_M));
    }
    for (int n = 0; n < MOST_SPOTS; ++n)
        places.push_back(spot(n));
    const auto seen = std::ranges::find_if(places, [&](Vec3 place) { return in_view(place); });
    const Vec3 place = seen == places.end() ? free_spot() : *seen;

    // Moving an existing light keeps the number of lights equal, so the pending count needs no
    // change. Only an empty room needs one more sparkle, which is saved first.
    if (const std::vector<int> ids = fx->ids(); !ids.empty()) {
        fx->remove(ids.back());  // it comes from where nobody looks
        fx->spawn(place, PRESENT_SIZE);
        return place;
    }
    Json metadata = gameplay_->session->section("metadata");
    metadata.set("pending_sparkles", service_->pending_count() + 1);
    // A sync() during the commit would see the added sparkle as earned and hang a light of its own
    // elsewhere, besides the present.
    suppress_sync_ = true;
    const bool saved = gameplay_->session->commit_sections({{"metadata", metadata}});
    suppress_sync_ = false;
    if (!saved)
        return Vec3::none();
    // Counts the present as dealt with, so that the next sync() does not take it for newly earned.
    last_pending_ = service_->pending_count();
    fx->spawn(place, PRESENT_SIZE);
    return place;
}

void SparkleIntegration::start_fresh() {
    if (!fx)
        return;
    fx->clear();
    // Flights that were cut off must not stay listed, as a filled set keeps process() from
    // trimming the crowd.
    collecting_.clear();
    suppress_sync_ = true;
    service_->clear_pending();
    suppress_sync_ = false;
    last_pending_ = 0;
}

void SparkleIntegration::came_back(double away_s) {
    // Exactly the limit still keeps them. Since the limit is never below 0, an absence of 0
    // seconds clears nothing.
    if (away_s > away_keep_s())
        start_fresh();
}

void SparkleIntegration::input(InputEvent&) {
    service_->touched();
}

void SparkleIntegration::notice(Notice what) {
    // A second pause does not move the start of the absence. -1 means not away, so a resume
    // without a pause counts as 0 seconds.
    if (what == Notice::paused && away_since_ < 0.0)
        away_since_ = Clock::unix_time();
    if (what == Notice::resumed) {
        const double since = std::exchange(away_since_, -1.0);
        came_back(since < 0.0 ? 0.0 : Clock::unix_time() - since);
        service_->touched();
    }
}

void SparkleIntegration::process(double) {
    if (!fx)
        return;
    // Covers a device that lies untouched while the game runs, where no pause is noticed. The
    // check for pending sparkles keeps this from clearing again each frame.
    if (service_->left_alone_s() > away_keep_s() && service_->pending_count() > 0)
        start_fresh();
    fx->set_shown(collection_allowed() && !kept_for_later());
    fx->set_low_quality(quality_ && quality_->mode == QualityProfile::Mode::LOW);
    // Catches a limit lowered while lights hang: from 24 to 10, sync() removes 14. It waits for
    // flights to end. A raised limit adds none here.
    const auto most = std::min<std::int64_t>(max_visible(), service_->pending_count());
    if (collecting_.empty() && static_cast<std::int64_t>(fx->ids().size()) > most)
        sync();
}

void SparkleIntegration::build_page(Column& page) {
    auto& state = page.make<Label>("State");
    const auto tell = [this, &state] {
        const auto shown = static_cast<std::int64_t>(fx->ids().size());
        const double left = std::ceil(service_->seconds_per_sparkle - service_->pending_seconds);
        state.set_text(
            format("屏上 %d 个；攒着没出来的 %d 个；下一个约 %d 秒后（只在前台攒）",
                   static_cast<int>(shown),
                   static_cast<int>(std::max<std::int64_t>(0, service_->pending_count() - shown)),
                   static_cast<int>(std::max(0.0, left))));
    };
    tell();
    state.every(PAGE_EVERY_S, tell);

    const auto number = [&page](const char* text, double value, float most,
                                const std::function<void(float)>& set) {
        page.make<Label>("Text", text);
        auto& slider = page.make<Slider>("Number");
        slider.set_range(1.0f, most, 1.0f);
        // Set before the callback is connected, so that merely opening the page stores nothing on
        // the device.
        slider.set_value(static_cast<float>(value));
        slider.changed.connect(set);
        return &slider;
    };
    Slider* const most = number("屏上最多几个", max_visible(), MOST_SPOTS, [](float value) {
        MAX_VISIBLE.set(static_cast<int>(std::lround(value)));
    });
    Slider* const seconds = number("多少秒攒一颗", gather_s(), 600.0f, [this](float value) {
        GATHER_S.set(value);
        service_->seconds_per_sparkle = value;
    });
    auto& reset = page.make<Button>("Reset", "恢复默认（屏上最多 24 个、120 秒攒一颗）");
    // Goes through the sliders, whose callbacks store the values and inform the service. The
    // numbers are those built in here, not those of the economy's table.
    reset.pressed.connect([most, seconds] {
        most->set_value(static_cast<float>(MAX_VISIBLE.usual));
        seconds->set_value(static_cast<float>(GATHER_S.usual));
    });
}
