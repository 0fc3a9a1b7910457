/*
 * Turns a resting crow now and then so that the camera sees it at a good angle. Each frame
 * process() adds up how long the crow has stood free and still; once that time, the pause since
 * the last turn and the present angle all call for it, target_yaw() gives a new heading for the
 * locomotion to carry out. Nearness to the window changes both the range that counts as good and
 * the heading.
 */
#include "features/crow/crow_stance.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/space/space_node.h"

namespace {

struct Degrees {
    float from, to;
};
// target_yaw() aims inside these ranges, 36 to 52 degrees at the desk and 100 by the window, so a
// finished turn does not at once call for another.
constexpr Degrees GOOD{22.0f, 68.0f}, WINDOW_GOOD{62.0f, 118.0f};  // between beak and camera
constexpr float SMALLEST_TURN_DEG = 12.0f;
constexpr Degrees STEPS{40.0f, 105.0f};  // for less it hops once, for more on and on
constexpr float LONGEST_SETTLE_S = 4.0f;

}  // namespace

const SpaceNode* CrowStance::perch() const {
    return actor_.world().find<SpaceNode>("WindowUnit/PerchAnchor");
}

bool CrowStance::by_window() const {
    return by_window(actor_.position());
}

bool CrowStance::by_window(Vec3 at) const {
    const SpaceNode* window = perch();
    return window && distance(window->global_position(), at) <= WINDOW_NEAR_M;
}

Vec3 CrowStance::outside_point() const {
    const SpaceNode* window = perch();
    if (!window)
        return actor_.position() - Vec3{0.0f, 0.0f, 1.0f};
    const Vec3 from = window->global_position();
    return from + (from - actor_.viewer()).flat().normalized() * 1.2f + UP * 0.2f;
}

float CrowStance::camera_yaw() const {
    const Vec3 way = actor_.viewer() - actor_.position();
    return std::atan2(way.x, way.z);
}

bool CrowStance::reads_well() const {
    const Vec3 way = (actor_.viewer() - actor_.position()).flat();
    const float angle =
        way.length() < 0.001f
            ? 45.0f
            : std::abs(degrees(wrap_angle(camera_yaw() - actor_.anchor->rotation().y)));
    const Degrees good = by_window() ? WINDOW_GOOD : GOOD;
    return angle >= good.from && angle <= good.to;
}

float CrowStance::target_yaw() {
    const float camera = camera_yaw();
    if (by_window()) {
        const Vec3 out = (outside_point() - actor_.position()).flat();
        const auto faces_out = [&](float yaw) {
            return dot(out, {std::sin(yaw), 0.0f, std::cos(yaw)});
        };
        // Both sides show the profile, turned 10 degrees away from the camera; the one that looks
        // further out of the window wins.
        const float left = camera - radians(100.0f), right = camera + radians(100.0f);
        return faces_out(right) > faces_out(left) ? right : left;
    }
    const float offset = radians(random_.range(36.0f, 52.0f));
    return camera - (random_.chance(0.7f) ? offset : -offset);
}

bool CrowStance::free_to_turn() const {
    return actor_.free_for(CrowWish::TURN) &&
           actor_.animator->current() == actor_.animator->default_clip();
}

void CrowStance::process(double dt) {
    const float step = frame_step(dt);
    clock_s_ += step;
    if (!free_to_turn()) {
        // The exchange lets only the first busy frame after a still time draw a new settling time;
        // later ones find 0.
        if (std::exchange(still_s_, 0.0f) > 0.0f)
            settle_s_ = random_.range(SETTLE_S, LONGEST_SETTLE_S);
        return;
    }
    still_s_ += step;
    if (still_s_ < settle_s_ || clock_s_ - last_turn_s_ < GAP_S || reads_well())
        return;
    const float yaw = target_yaw();
    const float by = degrees(std::abs(wrap_angle(yaw - actor_.anchor->rotation().y)));
    if (by <= SMALLEST_TURN_DEG)
        return;
    const Vec3 ahead = actor_.position() + Vec3{std::sin(yaw), 0.2f, std::cos(yaw)};
    // A turn of 70 degrees goes in steps, one of 30 or 120 in hops. The timers restart only if the
    // locomotion accepts, so a refused turn is tried again next frame.
    if (by > STEPS.from && by < STEPS.to ? actor_.locomotion->turn_to(ahead)
                                         : actor_.locomotion->hop_turn_to(yaw)) {
        last_turn_s_ = clock_s_;
        still_s_ = 0.0f;
    }
}
