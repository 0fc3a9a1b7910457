/*
 * Runs one watering from start to end as a chain of phases: the camera leans in, the finger
 * waters, the earth soaks, the garden is asked to count it, and the view goes back. In each active
 * frame the finger's place becomes an aim and a rate, these become falling drops, and drops that
 * land while watering wet the soil grid, which moves the chain on once full. A failed save waits
 * for a retry; other refusals end the run as cancelled. What begin() takes, the input lease and
 * the held camera, close() gives back. Between runs only the earth's darkness is kept up to date.
 */
#include "features/garden/watering_mode.h"

#include <algorithm>
#include <cmath>

#include "core/input_coordinator.h"
#include "features/garden/garden_service.h"
#include "features/garden/peanut_planter.h"
#include "features/garden/watering_pad.h"
#include "features/household/household.h"
#include "features/ui/world_ui.h"
#include "platform/base/numbers.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/device.h"
#include "platform/device/system_info.h"
#include "platform/space/visual.h"
#include "room/camera_rig.h"
#include "room/inspection.h"

namespace {

constexpr int LAYER = 95;  // over the room, under pages

constexpr float COMES_S = 0.8f, LEAVES_S = 0.6f, CALM_S = 0.3f;
constexpr float SOAKS_S = 0.4f, SOAKS = 8.0f;  // per second
constexpr float STAYS_S = 1.2f;                // with what it has done
constexpr float PAD_FADES_S = 0.3f;
constexpr float DRIES_S = 1.5f, DRIES_LAST_S = 8.0f, LOOKS_EVERY_S = 0.25f;

const float PITCH = radians(52.0f);  // steeper, and the leaves hide the earth
constexpr float LENS_DEG = 38.0f, NEAREST_M = 0.3f, FARTHEST_M = 1.2f;
constexpr float FILLS = 0.7f, FILLS_PHONE = 0.76f;  // of the picture's width

constexpr float LEAST_DROPS = 28.0f, MOST_DROPS = 95.0f, DROPS_PER_PACE = 3.5f;  // a second
constexpr float CALM_SHARE = 0.5f;  // of the drops, and each wets so much more
constexpr std::size_t POOL = 160;
constexpr float ABOVE_FINGER = 24.0f;  // points
constexpr float GRAVITY = 2.6f;
// A finger cannot aim at so narrow a bed: the water stays within it, and spreads across.
constexpr Vec2 EDGE{0.005f, 0.034f}, SPREAD{0.011f, 0.024f};

}  // namespace

void WateringMode::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    join_group(WateringSignals::GROUP);
    pad_ = &make<CanvasLayer>("Watering", LAYER, CanvasLayer::Unit::POINTS)
                .make<WateringPad>("WateringPad");
    pad_->fill_parent();
    pad_->set_visible(false);
    for (const char* id : {"water_back", "water_retry"})
        gameplay.ui->buttons.insert_or_assign(id, Ref<Button>(pad_->find<Button>(id)));
    pad_->left.connect(this, &WateringMode::cancel);
    pad_->again.connect(this, &WateringMode::spend);
    hear_unhandled_input();
}

bool WateringMode::calm() const {
    return gameplay_->reduce_motion();
}

MeshNode* WateringMode::earth() const {
    return gameplay_->planter ? gameplay_->planter->find_below<MeshNode>("Common_Soil") : nullptr;
}

// Coming and going.

bool WateringMode::begin() {
    auto* input = gameplay_->world->find<InputCoordinator>(InputCoordinator::NODE);
    // Refused while a run is active, since a second acquire would overwrite lease_, the one value
    // close() has for giving the input back.
    if (active() || !gameplay_->planter || !input || !input->allows_world_input() ||
        !gameplay_->garden->why_no_water().empty())
        return false;
    lease_ = input->acquire(this, "watering");
    gameplay_->ui->tell(room_hud::WATERING, true);
    gameplay_->inspection->rig().hold_pose = true;
    // Must come before the first frame, as the camera, the aim and the bar are all worked out from
    // bed_. If the earth's mesh is not found, bed_ keeps the values it had.
    measure();
    // Also clears the filled quarters. wetness_ goes straight to 1 so that new wet spots show at
    // full strength; dry() does not run during a run, so it stays there.
    soil_.set_all(0.0f);
    wetness_ = 1.0f;
    // close() leaves drops that were still in the air, so they are dropped here. aim_ and due_ are
    // reset together: due_ grows only after an aim is set, which is why pour() may read *aim_
    // without a check.
    drops_.clear();
    aim_.reset();
    due_ = 0.0f;
    pad_->begin();
    enter(Phase::COMES);
    started.emit();
    return true;
}

// The one place where phases change, apart from close(). It restarts the phase clock and keeps the
// pad in step: the finger counts only in WATERS, the retry button shows only in ASKS_AGAIN.
void WateringMode::enter(Phase phase) {
    phase_ = phase;
    phase_s_ = 0.0f;
    pad_->listen(phase == Phase::WATERS);
    pad_->show_retry(phase == Phase::ASKS_AGAIN);
    if (phase == Phase::DONE || phase == Phase::LEAVES)
        pad_->fade_to(0.0f, PAD_FADES_S);
}

void WateringMode::cancel() {
    // From SOAKS on it is too late: the drop is about to be spent or already is. LEAVES is left
    // out as well, so cancelled is not sent twice.
    if (phase_ != Phase::COMES && phase_ != Phase::WATERS && phase_ != Phase::ASKS_AGAIN)
        return;
    enter(Phase::LEAVES);
    cancelled.emit();
}

void WateringMode::unhandled_input(InputEvent& event) {
    if (!active() || !event.is_cancel())
        return;
    // Swallowed in every active phase, even where cancel() does nothing, so that the same key
    // press does not also act on something behind the watering.
    event.handled = true;
    cancel();
}

void WateringMode::close() {
    phase_ = Phase::NONE;
    // Makes dry() ask the garden in the next frame instead of moving toward a goal from before the
    // run.
    look_s_ = 0.0f;
    pad_->set_visible(false);
    gameplay_->inspection->rig().hold_pose = false;
    gameplay_->ui->tell(room_hud::WATERING, false);
    gameplay_->world->find<InputCoordinator>(InputCoordinator::NODE)->release(lease_);
}

void WateringMode::process(double frame_s) {
    const auto dt = static_cast<float>(frame_s);
    if (!active())
        return dry(dt);
    phase_s_ += dt;
    const bool still = calm();
    switch (phase_) {
        case Phase::COMES:
            if (phase_s_ >= (still ? CALM_S : COMES_S))
                enter(Phase::WATERS);
            break;
        case Phase::SOAKS:
            soil_.soak(smooth_weight(SOAKS, dt));
            // Each way out of spend() enters another phase, so this runs once per soaking.
            if (phase_s_ >= SOAKS_S)
                spend();
            break;
        case Phase::DONE:
            if (phase_s_ >= STAYS_S)
                enter(Phase::LEAVES);
            break;
        case Phase::LEAVES:
            // Leaves the frame here, because with phase NONE move_camera() would lean back over
            // the planter.
            if (phase_s_ >= (still ? CALM_S : LEAVES_S))
                return close();
            break;
        default:
            break;
    }
    // The order matters: the finger sets the aim and rate that pour() uses, new drops start to
    // fall in the same frame, and place_bar() projects through the camera, so it follows
    // move_camera(). While the pad fades the bar keeps its last place.
    follow_finger();
    pour(dt);
    fall(dt);
    move_camera(dt);
    if (phase_ != Phase::DONE && phase_ != Phase::LEAVES)
        place_bar();
    pad_->show_wetness(soil_.coverage());
}

// The view.

void WateringMode::measure() {
    if (const MeshNode* soil = earth()) {
        // The world bounds are brought into the planter's space, so bed_ stays right wherever the
        // planter stands. The second part of corner and size is z, not y.
        const Box box = gameplay_->planter->global_transform().inverse() * soil->global_bounds();
        bed_ = {{box.min.x, box.min.z}, {box.size().x, box.size().z}, box.max.y};
    }
}

CameraPose WateringMode::watering_view() const {
    const SpaceNode& planter = *gameplay_->planter;
    const CameraRig& rig = gameplay_->inspection->rig();
    const Vec2 screen = rig.viewport_size();
    const float aspect = screen.x / std::max(1.0f, screen.y);
    // Half the width the picture must span at the bed. A bed 0.368 m wide that fills 0.7 of it
    // gives 0.263 m.
    const float wide = distance(planter.to_global(bed_.at({0.0f, 0.5f})),
                                planter.to_global(bed_.at({1.0f, 0.5f}))) /
                       (rig.phone() ? FILLS_PHONE : FILLS) / 2;
    // With an aspect of 1.78 that is 0.263 / (0.344 * 1.78), about 0.43 m away. A narrow phone at
    // 0.46 would need 1.53 m and is held at 1.2 m, so the lens below opens to about 47 degrees to
    // keep the whole bed in view.
    const float away =
        std::clamp(wide / (std::tan(radians(LENS_DEG) / 2) * aspect), NEAREST_M, FARTHEST_M);
    // Flattened to the ground, so a tilted planter does not change the pitch.
    const Vec3 front = (planter.global_transform().basis.z * Vec3{1.0f, 0.0f, 1.0f}).normalized();
    const Vec3 middle = planter.to_global(bed_.at({0.5f, 0.5f}));
    const Vec3 eye = middle + (front * std::cos(PITCH) + UP * std::sin(PITCH)) * away;
    return {eye, middle, std::max(LENS_DEG, degrees(2 * std::atan(wide / (away * aspect)))),
            middle};
}

// The view is worked out anew each frame, so a turned or resized screen is followed at once.
void WateringMode::move_camera(float dt) {
    CameraRig& rig = gameplay_->inspection->rig();
    if (phase_ == Phase::LEAVES)
        rig.show(rig.desired_pose(), dt);
    else
        rig.show(watering_view(), dt, {.least_s = COMES_S});
}

void WateringMode::place_bar() {
    const SpaceNode& planter = *gameplay_->planter;
    const Camera& camera = *gameplay_->inspection->rig().camera;
    const auto seen = [&](Vec3 point) { return camera.project(planter.to_global(point)); };
    // Starts at the earth's own height, which stands when there is no plant for this stage.
    // Otherwise the highest mesh corner wins, and the bar is placed above that height at the bed's
    // back edge.
    float leaves = bed_.top;
    if (SpaceNode* plant = gameplay_->planter->stage_node(gameplay_->planter->growth_stage()))
        plant->visit([&](Node& part) {
            if (const auto* mesh = as<MeshNode>(&part))
                leaves = std::max(leaves, planter.to_local(mesh->global_bounds().max).y);
        });
    const Vec3 back = bed_.at({0.5f, 0.0f});
    pad_->place_bar(seen(bed_.at({0.0f, 0.5f})), seen(bed_.at({1.0f, 0.5f})),
                    seen({back.x, leaves, back.z}).y);
}

// The water.

void WateringMode::follow_finger() {
    const std::optional<Vec2> finger = pad_->finger();
    // Zero first, so each early return below stops the water. aim_ is kept, and stays at the last
    // place watered.
    spray_ = 0.0f;
    if (phase_ != Phase::WATERS || !finger)
        return;
    const SpaceNode& planter = *gameplay_->planter;
    const float points = CanvasLayer::of(*pad_)->scale();
    const Ray ray =
        gameplay_->inspection->rig().camera->ray(*finger - Vec2{0.0f, ABOVE_FINGER * points});
    // Height of the eye above the earth's plane. Divided by the ray's fall it gives the distance
    // to the hit: 1 m up with a fall of 0.8 is 1.25 m along the ray. Flat or rising rays never get
    // there and are turned away.
    const float high = ray.from.y - planter.to_global({0.0f, bed_.top, 0.0f}).y;
    if (ray.direction.y > -0.001f || high <= 0.0f)
        return;
    const Vec3 at = planter.to_local(ray.at(high / -ray.direction.y));
    // With the default bed the aim may move in z only from -0.017 to 0.002; SPREAD then carries
    // drops from -0.041 to 0.026, still inside -0.051 to 0.036.
    const Vec2 flat =
        min(max(Vec2{at.x, at.z}, bed_.corner + EDGE), bed_.corner + bed_.size - EDGE);
    aim_ = Vec3{flat.x, bed_.top, flat.y};
    // A resting finger gives 28 drops a second, a pace of 10 gives 63, and from about 19 on it
    // stays at 95.
    const float a_second =
        std::clamp(LEAST_DROPS + DROPS_PER_PACE * pad_->pace(), LEAST_DROPS, MOST_DROPS);
    spray_ = a_second / MOST_DROPS * (calm() ? CALM_SHARE : 1.0f);
}

void WateringMode::pour(float dt) {
    constexpr float TICK_EVERY_S = 0.07f;
    constexpr int TICK_MS = 8;  // so short a one only this system's phones can give
    if (phase_ != Phase::WATERS)
        return;
    spraying.emit(spray_);
    // The countdown stands last in the test, so it runs only while water falls.
    if (spray_ > 0.0f && system_info().kind == SystemInfo::Kind::IOS && (tick_s_ -= dt) <= 0.0f) {
        tick_s_ = TICK_EVERY_S;
        device().vibrate(TICK_MS, 0.18f);
    }
    // The fraction of a drop is carried over: 95 a second at 60 frames is 1.58 a frame, so one
    // drop falls, then two. Without it slow watering would give none.
    for (due_ += spray_ * MOST_DROPS * dt; due_ >= 1.0f && drops_.size() < POOL; due_ -= 1.0f) {
        const Vec3 lands = *aim_ + Vec3{random_.range(-SPREAD.x, SPREAD.x), 0.0f,
                                        random_.range(-SPREAD.y, SPREAD.y)};
        const float aside = random_.range(-0.004f, 0.004f);
        // Starts a little to the side, with a speed that leads back toward the landing place. From
        // 0.06 m up the fall takes about 0.12 s, which makes up some 0.7 of the offset.
        drops_.push_back({lands + Vec3{aside, random_.range(0.05f, 0.075f), 0.0f},
                          {-6.0f * aside, -0.35f, 0.0f}});
    }
}

void WateringMode::fall(float dt) {
    std::vector<Drop> landed;
    std::erase_if(drops_, [&](Drop& drop) {
        drop.speed.y -= GRAVITY * dt;
        drop.at += drop.speed * dt;
        if (drop.at.y > bed_.top)
            return false;
        landed.push_back(drop);
        return true;
    });
    // Landing waits until the list is settled, because land() sends signals and a listener may
    // read drops().
    for (const Drop& drop : landed)
        land(drop);
}

void WateringMode::land(const Drop& drop) {
    constexpr int PULSE_MS = 25;
    drop_landed.emit(gameplay_->planter->to_global({drop.at.x, bed_.top + 0.002f, drop.at.z}));
    // Late drops still splash but wet nothing. This also stops the rest of a frame's drops once
    // one of them has filled the soil, so SOAKS is entered once.
    if (phase_ != Phase::WATERS)
        return;
    const Vec2 share = (Vec2{drop.at.x, drop.at.z} - bed_.corner) / bed_.size;
    for (const int quarter : soil_.drop(share, calm() ? 1.0f / CALM_SHARE : 1.0f)) {
        device().vibrate(PULSE_MS, 0.35f);
        pad_->brighten();
        patch_filled.emit(quarter);
    }
    if (soil_.full())
        enter(Phase::SOAKS);
}

void WateringMode::spend() {
    constexpr int PULSE_MS = 60;
    // Read before water(), which may move the plant to its next stage.
    const int stage = gameplay_->planter->growth_stage();
    const GardenResult done = gameplay_->garden->water();
    if (done.ok) {
        device().vibrate(PULSE_MS, 0.6f);
        plant_breathes(gameplay_->planter->growth_stage() > stage);
        enter(Phase::DONE);
        finished.emit(done);
        return;
    }
    if (done.code == "save_failed") {
        gameplay_->ui->toast("没有保存成功，再试一次。");
        // The soil stays full, so the retry button can come straight back to spend() without more
        // watering.
        enter(Phase::ASKS_AGAIN);
        return;
    }
    if (done.code == "already_mature")  // it has ripened under the can
        gameplay_->ui->toast("花生已经成熟啦。");
    else
        gameplay_->ui->show_result(done);
    enter(Phase::LEAVES);
    cancelled.emit();
}

// It swells and settles; one that has grown a stage comes up to its new size.
void WateringMode::plant_breathes(bool has_grown) {
    // A grown plant goes from 0.7 to 1.06 to 1 of its size, another from 1 to 1.06 and back. Both
    // steps scale from the size read before the first change.
    constexpr float SWELLS = 1.06f, SMALLER = 0.7f;
    SpaceNode* plant = gameplay_->planter->stage_node(gameplay_->planter->growth_stage());
    if (calm() || !plant)
        return;
    const Vec3 full = plant->scale();
    const float first = has_grown ? SMALLER : 1.0f;
    plant->set_scale(full * first);
    plant->tween()
        ->run(has_grown ? 0.45f : 0.25f, Ease::back_out,
              [=](float t) { plant->set_scale(full * lerp(first, SWELLS, t)); })
        .run(0.35f, Ease::sine_in_out,
             [=](float t) { plant->set_scale(full * lerp(SWELLS, 1.0f, t)); });
}

// Between times: the earth is dark until the plant may be watered again.
void WateringMode::dry(float dt) {
    if ((look_s_ -= dt) <= 0.0f) {
        look_s_ = LOOKS_EVERY_S;
        const GardenStatus plant = gameplay_->garden->status();
        const auto left = static_cast<float>(plant.seconds_to_water);
        // Marks all cells wet, also when no run came before. When the wait is over the cells are
        // left alone and only wetness_ sinks, so the patches of a cancelled run fade out as they
        // are.
        const bool wet = plant.planted && !plant.ready && left > 0.0f;
        if (wet)
            soil_.set_all(1.0f);
        // Full until 8 seconds are left, then in proportion: 2 seconds left give 0.25. The step
        // below needs 1.5 s for the whole way from 0 to 1.
        wetness_goal_ = wet ? std::min(1.0f, left / DRIES_LAST_S) : 0.0f;
    }
    wetness_ = move_toward(wetness_, wetness_goal_, dt / DRIES_S);
}
