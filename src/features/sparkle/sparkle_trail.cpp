#include "features/sparkle/sparkle_trail.h"

#include <algorithm>
#include <array>

#include "platform/canvas/canvas.h"

namespace {

constexpr float FLIGHT_S = 0.6f, FLASH_S = 0.3f;
constexpr float TAIL = 0.28f;  // of the way
constexpr float BOW = 0.22f;
constexpr int SEGMENTS = 18;
constexpr Color GOLD{1.0f, 0.88f, 0.58f};

const Gradient GLOW{{0.0f, GOLD.with_alpha(0.9f)},
                    {0.25f, GOLD.with_alpha(0.38f)},
                    {0.6f, GOLD.with_alpha(0.09f)},
                    {1.0f, GOLD.with_alpha(0.0f)}};

}  // namespace

SparkleTrail::SparkleTrail(Vec2 from, Vec2 to) : from_(from), to_(to) {
    // It bows toward the top of the screen.
    const Vec2 way = to - from;
    Vec2 side{-way.y, way.x};
    if (side.y > 0.0f)
        side = side * -1.0f;
    bend_ = (from + to) * 0.5f + side * BOW;
    set_pointer_mode(PointerMode::IGNORE);
}

Vec2 SparkleTrail::at(float u) const {
    u = std::clamp(u, 0.0f, 1.0f);
    return lerp(lerp(from_, bend_, u), lerp(bend_, to_, u), u);
}

void SparkleTrail::process(double dt) {
    const auto seconds = static_cast<float>(dt);
    if (flash_ >= 0.0f) {
        flash_ += seconds / FLASH_S;
        if (flash_ >= 1.0f)
            free_later();
        return;
    }
    t_ = std::min(1.0f, t_ + seconds / FLIGHT_S);
    if (t_ >= 1.0f) {
        flash_ = 0.0f;
        arrived.emit();
    }
}

void SparkleTrail::draw(Canvas& canvas) {
    canvas.set_additive(true);
    if (flash_ >= 0.0f) {
        const float radius = 12.0f + 14.0f * flash_;
        canvas.push({}, WHITE.with_alpha(1.0f - std::min(flash_, 1.0f)));
        canvas.glow(to_, {radius, radius}, GLOW);
        canvas.pop();
        canvas.set_additive(false);
        return;
    }
    // One ribbon that thins out: pieces laid over one another would show their joints.
    const float head = t_ * t_ * (3.0f - 2.0f * t_);
    std::array<Vec2, 2 * (SEGMENTS + 1)> edge;
    std::array<Color, 2 * (SEGMENTS + 1)> colors;
    for (int i = 0; i <= SEGMENTS; ++i) {
        const float k = static_cast<float>(i) / SEGMENTS;
        const float u = head - TAIL * k * (0.35f + 0.65f * head);
        const Vec2 way = at(u + 0.01f) - at(u - 0.01f);
        const float length = std::max(way.length(), 0.001f);
        const Vec2 side = Vec2{-way.y, way.x} * (lerp(1.5f, 0.2f, k) / length);
        edge[i] = at(u) + side;
        edge[edge.size() - 1 - i] = at(u) - side;
        colors[i] = colors[edge.size() - 1 - i] = GOLD.with_alpha(0.9f * (1.0f - k) * (1.0f - k));
    }
    canvas.polygon(edge, colors);
    canvas.glow(at(head), {12.0f, 12.0f}, GLOW);
    canvas.circle(at(head), 1.2f, {1.0f, 0.98f, 0.9f});
    canvas.set_additive(false);
}
