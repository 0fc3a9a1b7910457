/*
 * Holds the eye as a place, a yaw and a pitch, and makes a camera pose of them each frame. Drags
 * and flicks change the angles; slides and pinches both go through `move`, which asks `allowed`
 * before every small step. `allowed` joins fixed boxes for house and garden with two things that
 * change, the window and the solids in the room, so `pose` asks it again before it shows anything.
 * The clock that times a flick runs on only in `pose`.
 */
#include "features/crow_views/free_view.h"

#include <algorithm>

#include "features/crow_views/view_room.h"
#include "features/window/opened_window.h"
#include "platform/base/numbers.h"
#include "platform/tree/scene_tree.h"
#include "room/room_solids.h"

namespace {

constexpr float FOV_DEG = 40.0f;                // as beside the crow
constexpr float TURN = 1.6f, TILT = 1.0f;       // radians for a drag across the screen
constexpr float SLIDE_M = 1.6f, PUSH_M = 1.4f;  // for a screen's height, and for twice the distance
constexpr float PITCH_MOST = radians(80.0f);
constexpr float BALL_M = 0.06f, STEP_M = 0.05f;

// The room's walls, its window's opening, and how far one gets outside. As low as beside the crow:
// whoever comes from there stays where they are.
constexpr Box ROOM{{-1.78f, ViewRoom::WALLS.min.y - BALL_M, -0.81f}, {1.78f, 3.25f, 2.22f}};
constexpr Box OPENING{{-1.21f, 1.1f, -1.4f}, {1.21f, 2.4f, -0.81f}};
constexpr Box HOUSE{{-2.51f, -1.0f, -1.45f}, {2.51f, 6.0f, 2.66f}};
constexpr Box OUTSIDE{{-6.0f, 0.3f, -9.0f}, {6.0f, 5.0f, 2.4f}};
constexpr float WALL_GAP_M = 0.4f;
constexpr float CURTAIN_DEEP_M = 0.55f, CURTAIN_WIDE_M = 0.1f;
constexpr float OPEN_ENOUGH = 0.3f;

// Walls and windows, about which `allowed` knows more than their boxes do.
bool part_of_house(const Node& thing) {
    // A solid may belong to a node deep inside the window or the shell, so its parents are asked
    // as well.
    for (const Node* node = &thing; node; node = node->parent())
        if (node->name() == "WindowUnit" || node->name() == "RoomShell")
            return true;
    return false;
}

bool in_opening(Vec3 p) {
    return p.x > OPENING.min.x && p.x < OPENING.max.x && p.y > OPENING.min.y && p.y < OPENING.max.y;
}

}  // namespace

CrowFreeView::CrowFreeView(Node& world) : world_(world) {
    join_group("mossglade_free_view");
}

void CrowFreeView::begin(Vec3 eye, Vec3 look) {
    // With eye and look in one place there is no direction to normalize; it then looks along -z,
    // which is yaw 0.
    const Vec3 way = distance(look, eye) > 0.001f ? (look - eye).normalized() : Vec3{0, 0, -1};
    yaw_ = std::atan2(-way.x, -way.z);
    pitch_ = std::clamp(std::asin(way.y), -PITCH_MOST, PITCH_MOST);
    flick_.spin = {};
    eye_ = allowed(eye) ? eye : nearest_allowed(eye);
    active_ = true;
    led_ = false;
}

void CrowFreeView::end() {
    active_ = false;
    flick_.spin = {};
}

Vec3 CrowFreeView::forward() const {
    const float flat = std::cos(pitch_);
    return {-std::sin(yaw_) * flat, std::sin(pitch_), -std::cos(yaw_) * flat};
}

void CrowFreeView::drag(Vec2 movement, Vec2 view) {
    const Vec2 step{-movement.x / view.x * TURN, movement.y / view.y * TILT};
    flick_.drag(step, clock_s_);
    led_ = true;
    yaw_ = wrap_angle(yaw_ + step.x);
    pitch_ = std::clamp(pitch_ + step.y, -PITCH_MOST, PITCH_MOST);
}

void CrowFreeView::slide(Vec2 movement, Vec2 view) {
    const float metres = SLIDE_M / view.y;
    // Level whatever the pitch, and the other axis is the world's up: a slide while looking down
    // still changes the height and not the depth.
    const Vec3 right{std::cos(yaw_), 0.0f, -std::sin(yaw_)};
    move(right * (-movement.x * metres) + UP * (movement.y * metres));
}

void CrowFreeView::push(float ratio) {
    // The logarithm makes pinches add up: a ratio of 2 goes 1.4 m ahead, 0.5 the same way back.
    // Zero and below have no logarithm.
    if (ratio > 0.0f)
        move(forward() * (std::log2(ratio) * PUSH_M));
}

// In small steps, and along whatever stands in the way.
void CrowFreeView::move(Vec3 by) {
    led_ = true;
    // A way of 0.12 m becomes 3 steps of 0.04 m, so no thin wall is jumped over. No movement gives
    // no steps, and nothing is divided by zero.
    const int steps = static_cast<int>(std::ceil(by.length() / STEP_M));
    for (int i = 0; i < steps; ++i) {
        const Vec3 step = by / static_cast<float>(steps);
        if (allowed(eye_ + step)) {
            eye_ += step;
            continue;
        }
        // Each axis is tried from where the one before it left the eye; what points into the wall
        // is lost, the rest glides along it.
        for (const Vec3 part : {Vec3{step.x, 0, 0}, Vec3{0, step.y, 0}, Vec3{0, 0, step.z}})
            if (allowed(eye_ + part))
                eye_ += part;
    }
}

CameraRig::Pose CrowFreeView::pose(float dt, bool reduced_motion) {
    clock_s_ += dt;
    if (!allowed(eye_))  // something was put there, or the window has shut
        eye_ = nearest_allowed(eye_);
    if (reduced_motion)
        flick_.spin = {};
    if (flick_.spin.length() > 0.0f && flick_.let_go(clock_s_)) {
        yaw_ = wrap_angle(yaw_ + flick_.spin.x * dt);
        pitch_ = std::clamp(pitch_ + flick_.spin.y * dt, -PITCH_MOST, PITCH_MOST);
        flick_.slow(dt);
        led_ = true;
    }
    return {eye_, eye_ + forward(), FOV_DEG};
}

bool CrowFreeView::window_open() const {
    const auto* window =
        world_.tree() ? world_.tree()->first<OpenedWindow>("mossglade_window") : nullptr;
    return window && window->open_amount() > OPEN_ENOUGH;
}

bool CrowFreeView::within_walls(Vec3 p) const {
    // Within the wall's depth there is only the opening, and only while the window is open.
    if (p.z <= OPENING.max.z)
        return in_opening(p) && window_open();
    const Box room = ROOM.grown(-BALL_M);
    // Elsewhere the eye stops at z = -0.75, a ball's radius before the wall; here it may go on to
    // -0.81.
    if (in_opening(p))  // one may look out with the nose at the pane
        return p.x > room.min.x && p.x < room.max.x && p.y < room.max.y && p.z < room.max.z;
    const bool behind_curtain =
        p.z < OPENING.max.z + CURTAIN_DEEP_M &&
        (p.x < OPENING.min.x + CURTAIN_WIDE_M || p.x > OPENING.max.x - CURTAIN_WIDE_M);
    return room.contains(p) && !behind_curtain;
}

bool CrowFreeView::allowed(Vec3 p) const {
    const bool in_house = std::abs(p.x) < HOUSE.max.x && p.z > HOUSE.min.z && p.z < HOUSE.max.z;
    const bool through = in_opening(p) && window_open();
    // The gap round the house is waived in line with the open window. Otherwise an eye coming out
    // at z = -1.45 would meet a forbidden strip as far as -1.85.
    const bool free =
        in_house ? within_walls(p)
                 : OUTSIDE.contains(p) && (through || !HOUSE.grown(WALL_GAP_M).contains(p));
    return free && !in_a_piece(p);
}

bool CrowFreeView::in_a_piece(Vec3 p) const {
    auto* room = world_.find<RoomSolids>("RoomSolids");
    // The boxes grow by the ball's radius, so that testing a point is enough.
    return room && std::ranges::any_of(room->solids(), [&](const RoomSolids::Solid& solid) {
               return solid.box.grown(BALL_M).contains(p) &&
                      !part_of_house(*room->things()[solid.thing]);
           });
}

Vec3 CrowFreeView::nearest_allowed(Vec3 p) const {
    // The shortest way out wins, and at equal length the one into the room. If the window shuts on
    // an eye at z = -1.0, 0.2 m along +z brings it to -0.8, just inside. If nothing fits, the
    // point comes back unchanged and `pose` tries again in the next frame.
    for (const float far : {0.05f, 0.1f, 0.2f, 0.35f, 0.5f, 0.8f, 1.2f})
        for (const Vec3 way : {Vec3{0, 0, 1}, Vec3{0, 1, 0}, Vec3{-1, 0, 0}, Vec3{1, 0, 0},
                               Vec3{0, 0, -1}, Vec3{0, -1, 0}})
            if (allowed(p + way * far))
                return p + way * far;
    return p;
}
