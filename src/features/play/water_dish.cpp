/*
 * Turns touches and the crow's sips into rings on a flat disc that a shader draws. ring() stores
 * place, time and strength in the next slot and show() hands all the slots to the material.
 * process() moves the clock on and ends the play once the last ring has run out. Ring times, the
 * shader's "now" and energy() all use clock_, so they must not be mixed with another clock.
 */
#include "features/play/water_dish.h"

#include <algorithm>
#include <cmath>

#include "features/play/flat_disc.h"
#include "platform/base/numbers.h"
#include "platform/space/visual.h"

namespace {

constexpr Vec3 BESIDE{-0.118f, 0.0f, -0.075f};  // where the crow hides nothing of it
constexpr float FULL_SPEED = 1.1f;              // heights of the screen a second
constexpr float RING_EVERY_M = 0.012f, RING_EVERY_S = 0.07f, SWISH_EVERY_S = 0.08f;
constexpr double SECOND_SIP_S = 0.8;

}  // namespace

void WaterDish::setup() {
    // The marks replace the default level and radius, so they are read before the disc is made
    // from them.
    if (const auto* mark = find_below<SpaceNode>("WaterLevel"))
        level_ = mark->position().y;
    if (const auto* mark = find_below<SpaceNode>("WaterEdge"))
        radius_ = mark->position().flat().length();
    touch_height = level_;
    water_ = std::make_shared<Material>("features/play_toys/shaders/water_ripple",
                                        DrawState{.blend = Blend::ALPHA, .unshaded = true});
    auto& disc = make<MeshNode>("Water");
    disc.set_mesh(make_flat_disc(radius_, water_));
    disc.set_casts_shadow(false);
    disc.set_position({0.0f, level_, 0.0f});
    add_anchor("CrowApproach", BESIDE);
    add_anchor("CrowLookAt", {0.0f, level_, 0.0f});
    show();
}

void WaterDish::show() {
    water_->set("ripples", std::vector<Vec4>(ripples_.begin(), ripples_.end()));
    water_->set("now", clock_);
}

float WaterDish::energy() const {
    // Half a ring's life, 1.25 s, leaves 0.5; the start value of -100 gives 0.
    return std::clamp(1.0f - (clock_ - last_ring_) / LIFE_S, 0.0f, 1.0f);
}

bool WaterDish::over_water(Vec3 at) const {
    return at.flat().length() < 1.25f * radius_;
}

void WaterDish::ring(Vec3 at, float strength) {
    const Vec3 way = at.flat();
    const float far = way.length(), most = 0.94f * radius_;
    // Touches count up to 1.25 radii out, but the ring is drawn in to 0.94: with a radius of 0.09
    // m, one at 0.11 m starts at 0.085 m.
    const Vec3 point = far > most ? way * (most / far) : way;
    // Maps the disc to 0..1 with its centre at 0.5. The ninth ring overwrites the oldest.
    ripples_[slot_] = {0.5f + point.x / (2.0f * radius_), 0.5f + point.z / (2.0f * radius_), clock_,
                       std::clamp(strength, 0.05f, 1.0f)};
    slot_ = (slot_ + 1) % ripples_.size();
    last_ring_ = clock_;
    show();
    set_processing(true);
}

void WaterDish::tap(const ToyTouch& touch) {
    if (!active())
        begin(0.5f);
    ring(over_water(touch.local) ? touch.local : Vec3{}, 0.9f);
    tell("drop", random_.range(0.6f, 0.9f));
    haptic(10, 0.2f);
}

void WaterDish::drag_begin(const ToyTouch& touch) {
    trail_ = Vec3::none();
    if (!active())
        begin(0.4f);
    drag(touch);
}

void WaterDish::drag(const ToyTouch& touch) {
    // The gaps between rings and swishes are measured on clock_, which stands still unless
    // process() runs.
    set_processing(true);
    if (!over_water(touch.local))
        return;
    const float quick = std::clamp(touch.speed / FULL_SPEED, 0.0f, 1.0f);
    // A trail that isn't finite marks a new drag, so its first touch counts as moved.
    const bool moved = !trail_.finite() || distance(trail_, touch.local) > RING_EVERY_M;
    if (moved && clock_ - last_ring_ > RING_EVERY_S) {
        ring(touch.local, 0.28f + 0.55f * quick);
        trail_ = touch.local;
    }
    if (clock_ - last_swish_ > SWISH_EVERY_S && quick > 0.03f) {
        last_swish_ = clock_;
        tell("swish", quick);
        haptic(6, 0.1f);
    }
}

bool WaterDish::crow_use() {
    // While rings still run the dish is active and refuses the crow.
    if (active() || !visible_in_tree())
        return false;
    begin(0.4f, true);
    // Puts the sip on the crow's side, at 0.6 of the radius. The second one, after 0.8 s, falls
    // within the first ring's 2.5 s.
    const Vec3 at = BESIDE * (0.6f * radius_ / BESIDE.length());
    ring(at, 0.6f);
    tell("sip", 0.6f);
    after(SECOND_SIP_S, [this, at] {
        if (!active() || !visible_in_tree())
            return;  // it was put away meanwhile
        ring(at * 0.9f, 0.5f);
        tell("sip", 0.5f);
    });
    return true;
}

void WaterDish::process(double dt) {
    clock_ += static_cast<float>(dt);
    water_->set("now", clock_);
    // The extra 0.1 s lets the last ring fade fully before the clock stops.
    if (clock_ - last_ring_ <= LIFE_S + 0.1f)
        return;
    set_processing(false);
    finish();
}

void WaterDish::cancel(Reason) {
    ripples_ = {};
    // Lets energy() fall to 0 at once.
    last_ring_ = -100.0f;
    show();
    finish();
}
