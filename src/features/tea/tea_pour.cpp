/*
 * Draws a stream from spout to cup as a ribbon along a falling arc, and tells the tea where it
 * lands. head_ and tail_ are shares of that arc: while tea flows the head runs ahead and the arc
 * is aimed anew each frame; afterwards the tail catches up along the last arc until nothing is
 * left. The landing reaches the tea as a pour and a row of rings.
 */
#include "features/tea/tea_pour.h"

#include <cmath>

#include "features/tea/tea_fx.h"
#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"

namespace {

constexpr int SEGMENTS = 22;
constexpr float WIDTH_M[2]{0.0026f, 0.0064f};  // from a trickle to full flow
constexpr float SPEED_M_S[2]{0.2f, 0.42f};
constexpr float GRAVITY = 9.8f;
constexpr float FLOWS_FROM = 0.02f;
constexpr float FALL = 1.6f, END_FALL = 4.0f;  // arcs a second; the last drop does not hang about
constexpr float RING_EVERY_S = 0.09f;

}  // namespace

TeaPour::TeaPour()
    : ribbon_(std::make_shared<Mesh>()),
      look_(std::make_shared<Material>("materials/features/tea/pour")) {
    set_top_level(true);
    set_casts_shadow(false);
    set_visible(false);
    // Two points for each of the 23 steps, 46 in all, joined by two triangles per segment. The
    // indices stay as they are; draw rewrites only the positions and the first uv coordinate.
    Surface strip;
    constexpr std::size_t POINTS = 2 * (SEGMENTS + 1);
    strip.positions.resize(POINTS);
    strip.normals.assign(POINTS, UP);
    for (int i = 0; i <= SEGMENTS; ++i) {
        const auto first = static_cast<std::uint32_t>(2 * i);
        if (i < SEGMENTS)
            strip.indices.insert(strip.indices.end(),
                                 {first, first + 1, first + 2, first + 2, first + 1, first + 3});
        strip.uvs.insert(strip.uvs.end(), {{0.0f, 0.0f}, {0.0f, 1.0f}});
    }
    strip.material = look_;
    ribbon_->surfaces.push_back(std::move(strip));
    ribbon_->rebuilt_often = true;
    ribbon_->changed();
    set_mesh(ribbon_);
}

Vec3 TeaPour::Arc::at(float t) const {
    return from + speed * t - UP * (0.5f * GRAVITY * t * t);
}

Vec3 TeaPour::Arc::speed_at(float t) const {
    return speed - UP * (GRAVITY * t);
}

// A little off the middle of the cup, on the spout's side.
TeaPour::Arc TeaPour::aim() const {
    Arc arc;
    const Transform& place = spout->global_transform();
    arc.from = place.origin;
    arc.speed = place.basis.x.normalized() * lerp(SPEED_M_S[0], SPEED_M_S[1], shown_);
    const float high = arc.from.y - target->surface_y(), up = arc.speed.y;
    // The time until high + up * t - GRAVITY * t * t / 2 reaches 0: from 0.1 m with no upward
    // speed, about 0.143 s. The lower limit keeps the division by it below from blowing up.
    arc.fall_s = std::max(
        (up + std::sqrt(std::max(up * up + 2.0f * GRAVITY * high, 0.0f))) / GRAVITY, 0.01f);
    const Vec3 middle = target->global_position();
    const Vec3 back = (arc.from - middle).flat();
    const Vec3 goal = back.length() < 0.001f
                          ? middle
                          : middle + back.normalized() * (0.3f * target->surface_radius());
    // The spout gives only the vertical speed; the horizontal one is chosen to reach the goal in
    // fall_s, so 0.03 m in 0.143 s needs 0.21 m/s.
    const Vec3 across = (goal - arc.from).flat() / arc.fall_s;
    arc.speed = {across.x, up, across.z};
    return arc;
}

void TeaPour::process(double dt) {
    const auto seconds = static_cast<float>(dt);
    shown_ = move_toward(shown_, flow, 3.0f * seconds);
    const bool flows = flow > FLOWS_FROM && spout && target;
    // A new stream starts at the spout, and ring_s_ at 0 makes its first touch ring at once.
    if (flows && !flowing_)
        head_ = tail_ = ring_s_ = 0.0f;
    flowing_ = flows;
    if (flows) {
        head_ = std::min(head_ + FALL * seconds, 1.0f);
        arc_ = aim();
    } else {
        tail_ = std::min(tail_ + END_FALL * seconds, head_);
    }
    set_visible(target && head_ > 0.0f && tail_ < head_);
    if (!visible())
        return;
    draw(arc_);
    if (flows && landed())
        touch_tea(seconds);
}

void TeaPour::draw(const Arc& arc) {
    const Camera* camera = world()->camera();
    const Vec3 eye = camera ? camera->global_position() : arc.from + Vec3{0.0f, 0.0f, 1.0f};
    const float width = lerp(WIDTH_M[0], WIDTH_M[1], shown_);
    Surface& strip = ribbon_->surfaces[0];
    for (std::size_t i = 0; i <= SEGMENTS; ++i) {
        const float along = lerp(tail_, head_, static_cast<float>(i) / SEGMENTS);
        const float t = along * arc.fall_s;
        const Vec3 at = arc.at(t);
        // Across both the flow and the line of sight, so the ribbon keeps its face to the camera.
        const Vec3 side = cross(arc.speed_at(t).normalized(), (eye - at).normalized()).normalized();
        const float half =
            0.5f * width * (1.0f - 0.35f * along) * (0.6f + 0.4f * smoothstep(0.0f, 0.15f, along));
        strip.positions[2 * i] = at - side * half;
        strip.positions[2 * i + 1] = at + side * half;
        strip.uvs[2 * i].x = strip.uvs[2 * i + 1].x = along;
    }
    ribbon_->changed();
    look_->set("tea_color", target->colour());
    look_->set("flow", shown_);
    look_->set("now", target->now_s());
}

void TeaPour::touch_tea(float dt) {
    const Vec3 land = arc_.at(arc_.fall_s);
    // Told each frame, because the tea lets a pour fade by itself; the rings below keep their own
    // slower beat.
    target->set_pour(land, shown_);
    ring_s_ -= dt;
    if (ring_s_ > 0.0f)
        return;
    ring_s_ = RING_EVERY_S;
    target->poke(land, 0.35f + 0.4f * shown_);
}
