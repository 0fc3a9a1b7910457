/*
 * Simulates loose flakes inside a ball of glass, and a body that rocks like a damped spring. Taps,
 * strokes and the crow all end in shake(), which lifts flakes, adds swirl and kicks the lean.
 * process() then moves everything each frame until the last flake lies and the rocking has died
 * down, when it switches itself off and finishes the play. setup() has to run first, because the
 * drawing of flakes uses the batch it makes.
 */
#include "features/play/snow_globe.h"

#include <algorithm>
#include <cmath>

#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/space/batch_node.h"
#include "platform/space/mesh_shapes.h"

namespace {

constexpr Vec3 CENTER{0.0f, 0.098f, 0.0f};
constexpr float INNER_M = 0.062f;
constexpr float GROUND_M = 0.046f;  // how far from the middle snow lies
constexpr float BASE_M = 0.058f;
constexpr float LEAN = 0.5f;  // radians of the globe for each unit of its wobble
constexpr float LONGEST_STEP_S = 0.05f;
constexpr float STROKE_SPEED = 0.35f;  // heights of the screen a second

// A low hill.
float floor_at(float from_axis) {
    // The hill is 0.064 high on the axis and falls to 0.0475 at 0.05 from it; the clamp keeps it
    // level beyond that.
    const float k = std::clamp(from_axis / 0.05f, 0.0f, 1.0f);
    return 0.0475f + 0.0165f * (1.0f - k * k);
}

}  // namespace

void SnowGlobe::setup() {
    SpaceNode* const body = model();
    if (auto* glass = find_below<Visual>("GlassShell")) {
        glass->set_material(std::make_shared<Material>(
            "features/play_toys/shaders/globe_glass",
            DrawState{.blend = Blend::ALPHA, .unshaded = true, .priority = 1}));
        glass->set_casts_shadow(false);
    }
    // The snow hangs under the model so that it leans with the glass; without a model it hangs
    // under the toy itself.
    snow_ = &(body ? *body : *this).make<BatchNode>("Snow");
    snow_->set_mesh(make_sphere(
        0.0019f, std::make_shared<Material>("features/play_toys/shaders/snow_flake"), 5, 3));
    snow_->set_casts_shadow(false);
    snow_->set_bounds(Box::around(CENTER, Vec3::all(0.14f)));
    for (Flake& flake : flakes_) {
        const float angle = random_.range(0.0f, TAU);
        // The square root spreads flakes evenly over the area. A draw of 0.25 lands at half of
        // GROUND_M, so a quarter of them lie in the inner quarter of the disc instead of crowding
        // the middle.
        const float far = std::sqrt(random_.unit()) * GROUND_M;
        flake = {.at = {far * std::cos(angle), floor_at(far), far * std::sin(angle)},
                 .fall = random_.range(0.011f, 0.019f),
                 .seed = random_.range(0.0f, 100.0f)};
    }
    show_flakes();
    add_anchor("CrowApproach", {0.16f, 0.0f, -0.1f});
    add_anchor("CrowLookAt", CENTER);
}

void SnowGlobe::show_flakes() {
    // Each copy carries the seed brought back to 0..1, the clock and whether the flake is up, for
    // the shader to use.
    auto& copies = snow_->write();
    copies.resize(FLAKES);
    for (int i = 0; i < FLAKES; ++i)
        copies[i] = {{Basis(), flakes_[i].at},
                     {flakes_[i].seed / 100.0f, static_cast<float>(clock_), 0.0f,
                      flakes_[i].up ? 1.0f : 0.0f}};
}

// It leans over the edge of its foot, not through the table.
void SnowGlobe::show_lean() {
    SpaceNode* const body = model();
    if (!body)
        return;
    // A push to the right tips the top to the right, hence the swapped axes. The lift goes with
    // the angle: a lean of 0.4 is 0.2 radians and raises the body by about 0.0115.
    const Vec2 angle = lean_ * LEAN;
    body->set_rotation({angle.y, 0.0f, -angle.x});
    body->set_position({0.0f, BASE_M * std::sin(std::min(0.5f, angle.length())), 0.0f});
}

void SnowGlobe::shake(float strength, Vec2 push, bool crow) {
    const float s = std::clamp(strength, 0.1f, 1.0f);
    // A shake during play only adds to it, so one play has one begin and one finish however often
    // it is shaken.
    if (!active())
        begin(s, crow);
    // A tap adds 0.8, so two quick ones reach the cap. The cap bounds the speeds that move()
    // derives from the swirl.
    swirl_ = std::min(1.6f, swirl_ + 0.5f + s);
    if (push.x != 0.0f)
        swirl_way_ = push.x < 0.0f ? -1.0f : 1.0f;
    for (Flake& flake : flakes_) {
        // Flakes in the air are always kicked again; those on the ground rise by chance, about
        // half of them at strength 0.3 and all at 1.
        if (!flake.up && !random_.chance(0.3f + 0.7f * s))
            continue;
        // Only a flake that was lying counts, which keeps airborne_ equal to the number of flakes
        // that are up.
        if (!std::exchange(flake.up, true))
            ++airborne_;
        const float angle = random_.range(0.0f, TAU);
        flake.speed += Vec3{0.08f * std::cos(angle), random_.range(0.1f, 0.2f + 0.22f * s),
                            0.08f * std::sin(angle)};
    }
    // A long push is cut to length 1, and one without direction gets a random side, so that even a
    // tap rocks the globe.
    Vec2 way = push.length() > 1.0f ? push * (1.0f / push.length()) : push;
    if (way == Vec2{})
        way.x = random_.chance(0.5f) ? 0.5f : -0.5f;
    lean_speed_ += way * (1.2f + 2.2f * s);
    last_shake_ = clock_;
    tell("shake", s);
    haptic(10, 0.25f);
    set_processing(true);
}

void SnowGlobe::tap(const ToyTouch&) {
    strokes_ = 0;
    shake(0.3f);
}

void SnowGlobe::drag_begin(const ToyTouch&) {
    strokes_ = 0;
    stroke_ = {};
}

// To and fro along whichever way the hand takes: some shake it from side to side, some up and down.
void SnowGlobe::drag(const ToyTouch& touch) {
    // stroke_ is zero at the start of a drag, so the first fast move passes; after that only a
    // move that doesn't continue the last stroke counts.
    if (touch.speed < STROKE_SPEED || dot(touch.velocity, stroke_) > 0.0f)
        return;
    const Vec2 way = touch.velocity;
    stroke_ = std::abs(way.x) >= std::abs(way.y) ? Vec2{std::copysign(1.0f, way.x), 0.0f}
                                                 : Vec2{0.0f, std::copysign(1.0f, way.y)};
    ++strokes_;
    // Each turn of the hand shakes harder: the second stroke at speed 1 gives 0.3 + 0.34 + 0.12 =
    // 0.76.
    shake(std::clamp(0.3f + 0.17f * static_cast<float>(strokes_) + 0.12f * touch.speed, 0.0f, 1.0f),
          stroke_);
}

bool SnowGlobe::crow_use() {
    if (active() || !visible_in_tree())
        return false;
    shake(0.35f, {-1.0f, 0.0f}, true);
    return true;
}

void SnowGlobe::move(Flake& flake, float dt) {
    const Vec3 p = flake.at, out = p.flat();
    const float above = p.y > CENTER.y ? 1.0f : -1.0f;
    // The stream thins out below the top.
    const float headroom = std::clamp(1.0f - (p.y - CENTER.y) / (0.7f * INNER_M), 0.0f, 1.0f);
    const auto now = static_cast<float>(clock_);
    const Vec3 flutter =
        Vec3{std::sin(1.7f * now + flake.seed), 0.0f, std::cos(1.3f * now + 1.7f * flake.seed)} *
        0.006f;
    // Also in still water: snow that slid down the glass would end as a ring round a bare hill.
    const float inward = 1.2f + 1.2f * swirl_ * above + std::min(6.0f * swirl_ * swirl_, 7.0f);
    // The water circles the axis, rises within 0.05 of it and sinks outside, while each flake
    // falls at its own rate. With swirl 1, a flake on the axis at mid height wants to rise at 0.11
    // less its fall.
    const Vec3 wanted = Vec3{-p.z, 0.0f, p.x} * (swirl_way_ * 9.0f * swirl_) +
                        UP * ((0.05f - out.length()) * 2.2f * swirl_ * headroom - flake.fall) -
                        out * inward + flutter;
    flake.speed = lerp(flake.speed, wanted, smooth_weight(3.2f, dt));
    flake.at += flake.speed * dt;

    const Vec3 from_middle = flake.at - CENTER;
    if (const float far = from_middle.length(); far > INNER_M) {
        const Vec3 normal = from_middle * (1.0f / far);
        flake.at = CENTER + normal * INNER_M;
        // Only the part of the speed that points out of the glass is turned back: 0.1 outward
        // becomes 0.08 inward.
        const float outward = dot(flake.speed, normal);
        if (outward > 0.0f)
            flake.speed -= normal * (1.8f * outward);  // the glass gives most of it back
    }
    const float ground = floor_at(flake.at.flat().length());
    if (flake.at.y > ground)
        return;
    flake.at.y = ground;
    // A flake stays down only in nearly still water and half a second after the last shake;
    // otherwise one just kicked off the ground could settle at once.
    if (swirl_ < 0.12f && clock_ - last_shake_ > 0.5f) {
        flake.speed = {};
        flake.up = false;
        --airborne_;
    } else {
        flake.speed.y = std::abs(flake.speed.y) * 0.3f + 0.02f * swirl_;
    }
}

void SnowGlobe::process(double dt) {
    const float step = frame_step(dt, LONGEST_STEP_S);
    clock_ += step;
    // The speed is updated before the position, which keeps the spring from gaining swing. It
    // rocks about one and a half times a second.
    lean_speed_ += (lean_ * -110.0f - lean_speed_ * 9.0f) * step;
    lean_ += lean_speed_ * step;
    show_lean();
    swirl_ *= std::exp(-step / 1.3f);
    for (Flake& flake : flakes_) {
        if (flake.up)
            move(flake, step);
    }
    show_flakes();
    if (airborne_ > 0 || lean_.length() >= 0.01f || lean_speed_.length() >= 0.05f)
        return;
    // What is left of the rocking is too small to see, so it is set to zero and shown once more
    // before the frames stop.
    lean_ = lean_speed_ = {};
    show_lean();
    set_processing(false);
    if (active()) {
        tell("settle", 0.3f);
        finish();
    }
}

void SnowGlobe::cancel(Reason reason) {
    // Behind a modal the snow may go on falling.
    if (reason == Reason::MODAL)
        return;
    for (Flake& flake : flakes_) {
        if (std::exchange(flake.up, false)) {
            const Vec3 out = flake.at.flat();
            const float far = out.length();
            // Flakes caught in flight drop to the hill below them, pulled in to GROUND_M if they
            // were farther out, so none is left hanging when the frames stop.
            flake.at = far > GROUND_M ? out * (GROUND_M / far) : out;
            flake.at.y = floor_at(flake.at.flat().length());
        }
        flake.speed = {};
    }
    airborne_ = 0;
    swirl_ = 0.0f;
    lean_ = lean_speed_ = {};
    show_lean();
    show_flakes();
    set_processing(false);
    finish();
}
