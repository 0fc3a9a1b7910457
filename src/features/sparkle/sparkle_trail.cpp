/*
 * Draws a comet that flies along a curve for 0.6 seconds, then a ring that widens and fades at its
 * goal. process() advances one clock, seconds_, and all drawing is worked out from it, so draw()
 * changes no state. arrived goes out once, at the end of the flight, and the node frees itself
 * when the ring and the shed stars are over.
 */
#include "features/sparkle/sparkle_trail.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "platform/base/numbers.h"
#include "platform/canvas/canvas.h"

// A ribbon that thins out from the head: one shape, since pieces laid over one another would show
// their joints.
struct TailLook {
    Color color;
    float head, end;  // width in points
    float strength, fade;
};

namespace {

constexpr float FLIGHT_S = 0.6f, RING_S = 0.3f;
constexpr float BOW = 0.22f;

// Honey is seen on a bright meadow, the gold in it at night.
constexpr Color HONEY{0.93f, 0.50f, 0.08f}, GOLD{1.0f, 0.88f, 0.58f}, HEART{1.0f, 0.98f, 0.9f};
constexpr TailLook UNDER{HONEY, 5.2f, 0.4f, 0.85f, 2.2f}, OVER{GOLD, 2.2f, 0.3f, 0.9f, 2.0f};
constexpr float STAR = 9.0f, STAR_BEHIND = 11.5f, WAIST = 0.46f;  // of the head, in points

struct {
    int count = 9;
    float first = 0.12f, every = 0.09f;  // of the flight
    float life_s = 0.38f;
    float sinks = 16.0f, size = 3.4f, end = 1.0f;  // points
} constexpr SHED;

const Gradient GLOW{{0.0f, GOLD.with_alpha(0.9f)},
                    {0.25f, GOLD.with_alpha(0.38f)},
                    {0.6f, GOLD.with_alpha(0.09f)},
                    {1.0f, GOLD.with_alpha(0.0f)}};

// Four points with hollow sides.
void star(Canvas& canvas, Vec2 at, float radius, Color color) {
    std::array<Vec2, 8> edge;
    for (std::size_t i = 0; i < edge.size(); ++i) {
        const float angle = TAU * static_cast<float>(i) / 8;
        // A straight edge between two tips would pass at 0.71 of the radius. At 0.32 the points
        // between are drawn well inside it, which makes the sides hollow.
        const float out = i % 2 == 0 ? radius : radius * WAIST * 0.7f;
        edge[i] = at + Vec2{std::sin(angle), std::cos(angle)} * out;
    }
    canvas.polygon(edge, color);
}

}  // namespace

SparkleTrail::SparkleTrail(Vec2 from, Vec2 to, Tail tail) : from_(from), to_(to), tail_(tail) {
    // It bows toward the top of the screen.
    const Vec2 way = to - from;
    // At right angles to the way, turned over if it points down, as y grows downward. From (0, 0)
    // to (100, 0) the bend lies at (50, -22), and the curve passes 11 above the middle, since it
    // reaches only half as far as its bend.
    Vec2 side{-way.y, way.x};
    if (side.y > 0.0f)
        side = side * -1.0f;
    bend_ = (from + to) * 0.5f + side * BOW;
    set_pointer_mode(PointerMode::IGNORE);
}

Vec2 SparkleTrail::at(float u) const {
    // The tail asks for points before the start. The clamp gathers them at from_ instead of
    // running the curve backwards.
    u = std::clamp(u, 0.0f, 1.0f);
    return lerp(lerp(from_, bend_, u), lerp(bend_, to_, u), u);
}

Vec2 SparkleTrail::head(float seconds) const {
    return at(smoothstep(0.0f, FLIGHT_S, seconds));
}

void SparkleTrail::process(double dt) {
    seconds_ += static_cast<float>(dt);
    // The exchange lets only the first frame past the flight time emit, however many follow.
    if (seconds_ >= FLIGHT_S && !std::exchange(landed_, true))
        arrived.emit();
    // The longer of the two counts: 0.6 + 0.38 = 0.98 seconds. The last star is shed at 0.504 and
    // gone by 0.884.
    if (seconds_ >= FLIGHT_S + std::max(RING_S, SHED.life_s))
        free_later();
}

void SparkleTrail::draw(Canvas& canvas) {
    draw_shed(canvas);
    if (seconds_ < FLIGHT_S) {
        // The order matters: honey is laid down normally to stand out on bright ground, gold is
        // added as light above it, and the pale heart covers both. Additive mode is switched off
        // again before the heart.
        draw_tail(canvas, UNDER);
        const Vec2 place = head(seconds_);
        star(canvas, place, STAR_BEHIND, HONEY);
        canvas.set_additive(true);
        draw_tail(canvas, OVER);
        canvas.glow(place, {16.0f, 16.0f}, GLOW);
        canvas.set_additive(false);
        star(canvas, place, STAR, HEART);
        return;
    }
    // Held at 1 because the node outlives its ring by 0.08 seconds; beyond 1 the widths and alphas
    // would turn negative.
    const float t = std::min((seconds_ - FLIGHT_S) / RING_S, 1.0f);
    const float radius = lerp(8.0f, 24.0f, ease(Ease::quad_out, t)), left = 1.0f - t;
    canvas.ring(to_, radius, 2.4f * left, HONEY.with_alpha(0.5f * left));
    canvas.set_additive(true);
    canvas.push({}, WHITE.with_alpha(left));
    canvas.glow(to_, {radius, radius}, GLOW);
    canvas.pop();
    canvas.ring(to_, radius, 1.6f * left, GOLD.with_alpha(left));
    canvas.set_additive(false);
}

void SparkleTrail::draw_tail(Canvas& canvas, const TailLook& look) const {
    const float u = smoothstep(0.0f, FLIGHT_S, seconds_);
    std::vector<Vec2> edge(2 * (tail_.segments + 1));
    std::vector<Color> colors(edge.size());
    for (std::size_t i = 0; i <= tail_.segments; ++i) {
        const float k = static_cast<float>(i) / static_cast<float>(tail_.segments);
        // The tail is short at first and reaches its full length at the goal: at u = 0.5 it spans
        // 0.28 * 0.675, about 0.19 of the way.
        const float behind = u - tail_.length * k * (0.35f + 0.65f * u);
        // The direction comes from two points close by on either side. Where both are clamped to
        // the start it is zero, and the lower bound on the length then avoids a division by zero.
        const Vec2 way = at(behind + 0.01f) - at(behind - 0.01f);
        const Vec2 side = Vec2{-way.y, way.x} *
                          (lerp(look.head, look.end, k) / 2 / std::max(way.length(), 0.001f));
        // One side is filled from the front and the other from the back, so the points run once
        // around the outline. With 18 segments, 0 pairs with 37 and 18 with 19.
        const std::size_t other = edge.size() - 1 - i;
        edge[i] = at(behind) + side;
        edge[other] = at(behind) - side;
        colors[i] = colors[other] =
            look.color.with_alpha(look.strength * std::pow(1.0f - k, look.fade));
    }
    canvas.polygon(edge, colors);
}

void SparkleTrail::draw_shed(Canvas& canvas) const {
    for (int i = 0; i < SHED.count; ++i) {
        const float since = FLIGHT_S * (SHED.first + SHED.every * static_cast<float>(i));
        const float t = (seconds_ - since) / SHED.life_s;
        if (t <= 0.0f || t >= 1.0f)
            continue;
        // Each star stays where the head was when it was shed and sinks from there, slowly at
        // first. Star 4 starts at 0.288 seconds and lasts until 0.668, so it outlives the flight.
        const Vec2 place = head(since) + Vec2{i % 2 == 0 ? 3.0f : -3.0f, SHED.sinks * t * t};
        const float size = lerp(SHED.size, SHED.end, t);
        star(canvas, place, size * 1.5f, HONEY.with_alpha(0.8f * (1.0f - t)));
        star(canvas, place, size, HEART.with_alpha(1.0f - t));
    }
}
