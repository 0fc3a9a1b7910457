/*
 * Turns drags, pinches, close-ups and screen changes into angles, seat and zoom, and derives from
 * them the pose the room's camera shall have. Input goes first to a view that claims it, otherwise
 * it changes and clamps this state. In each frame process() lets the angles spring back, forms
 * desired_pose() and hands it to show(), where a mover glides there, is cut to it, or gives way to
 * a short fade that ends in appear(). While hold_pose is set, the rig leaves showing that pose to
 * another driver. Panning, processing and cuts do nothing until begin() sets initialized, one
 * frame after entering.
 */
#include "room/camera_rig.h"

#include <algorithm>
#include <span>

#include "core/setting.h"
#include "platform/base/frame_step.h"
#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/picture_box.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "platform/space/picture_taker.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_move.h"
#include "room/camera_views.h"
#include "room/display_context.h"
#include "room/room_gestures.h"
#include "room/room_solids.h"
#include "ui/tokens.h"

namespace {

constexpr Setting<bool> PORTRAIT_CROP{"view", "portrait_crop", false};  // on phones true
constexpr int COVER_LAYER = 30;
constexpr Color COVER_COLOR{0.055f, 0.043f, 0.033f};
constexpr std::int64_t EASE_AFTER_MS = 90;  // since the last pan

// Degrees that a close look around turns at most, sideways and up.
constexpr Vec2 WINDOW_LOOK_DEG{6.0f, 4.0f}, FOLLOW_LOOK_DEG{8.0f, 6.0f};
constexpr float ORBIT_TURN = 2.2f;  // radians for a drag as long as the screen is high

Vec2 clamped(Vec2 v, Vec2 low, Vec2 high) {
    return {std::clamp(v.x, low.x, high.x), std::clamp(v.y, low.y, high.y)};
}

// The view at the window, when a pinch belongs to it.
FollowView* roaming(const SceneTree* tree) {
    auto* view = tree ? tree->first<FollowView>("mossglade_follow_view") : nullptr;
    return view && view->distance_m() ? view : nullptr;
}

// A share of a drag that pushes further out than the limit.
float resisted(float step, float value, float low, float high, float share) {
    // A value exactly on the limit already counts as outside. With a share of 0.35, a step of 0.10
    // outward from there becomes 0.035, while a step back inside keeps its full length.
    const bool outward = (value >= high && step > 0.0f) || (value <= low && step < 0.0f);
    return outward ? step * share : step;
}

// An eye may leave the thing that it is in or right behind, and be in the one to which it goes.
bool clear(const Node& room, std::span<const CameraPose> way, Vec3 goal) {
    // The way must hold at least one pose, since its front is where the eye sets out. A room
    // without solids blocks nothing.
    constexpr float LENS_M = 0.1f;
    const auto before = [](const CameraPose& pose) {
        return pose.eye + (pose.look - pose.eye).normalized() * LENS_M;
    };
    auto* things = room.find<RoomSolids>("RoomSolids");
    if (!things)
        return true;
    // One box round every eye and lens point of the way sorts out distant solids before the
    // costlier test of each stretch.
    Box all;
    for (const CameraPose& pose : way)
        all.add(pose.eye).add(before(pose));
    return std::ranges::none_of(things->solids(), [&](const RoomSolids::Solid& solid) {
        const auto fills = [&](const CameraPose& pose) {
            return solid.box.enter(pose.eye, before(pose)).has_value();
        };
        if (!all.overlaps(solid.box, -0.001f) || solid.box.contains(way.front().eye) ||
            solid.box.contains(goal))
            return false;
        // If the lens is in this solid at the start, later poses may have it there too. Crossing
        // into the solid with the eye itself still counts as blocked.
        const bool leaves = fills(way.front());
        for (std::size_t i = 1; i < way.size(); ++i)
            if (solid.box.enter(way[i - 1].eye, way[i].eye) || (!leaves && fills(way[i])))
                return true;
        return false;
    });
}

}  // namespace

const char* CameraRig::name_of(Mode mode) {
    // The order must follow Mode, whose value is the index here.
    constexpr const char* NAMES[] = {"room", "object", "window", "follow", "listen"};
    return NAMES[static_cast<int>(mode)];
}

// There are two movers: move_ runs, and before_ keeps its state from the start of the frame, so
// that show() can take a step back.
CameraRig::CameraRig(const CameraRigTuning& t)
    : tuning(t), move_(std::make_unique<CameraMove>()), before_(std::make_unique<CameraMove>()) {
    set_name("CameraRig");
    camera = &make<Camera>("Camera");
    camera->fov_deg = tuning.room_fov;
    move_->hand_rate = tuning.follow_speed;
}

// Defined here because the header only declares CameraMove, and unique_ptr needs the complete type
// to destroy it.
CameraRig::~CameraRig() = default;

// A window given in the arguments wins over both flags. With both flags set, the tablet's sizes
// are applied last and stay.
void CameraRig::preview_screen() {
    const Arguments& given = arguments();
    if (given.window)
        return;  // somebody knows better
    if (given.has("--portrait")) {
        device().set_window_size({450, 975});
        device().set_content_size({900, 1950});
    }
    if (given.has("--tablet")) {
        device().set_window_size({1000, 750});
        device().set_content_size({1600, 1200});
    }
}

void CameraRig::entered() {
    preview_screen();
    // Made once, so entering the tree again does not stack a second cover. It ignores the pointer
    // because it stays in front, even when fully transparent.
    if (!cover_) {
        auto& layer = make<CanvasLayer>("Cover", COVER_LAYER);
        auto& cover = layer.make<ColorBox>("Shade", COVER_COLOR);
        cover.fill_parent();
        cover.set_pointer_mode(PointerMode::IGNORE);
        cover.set_opacity(0.0f);
        cover_ = &cover;
    }
    camera->make_current();
    start(begin());
}

Sequence CameraRig::begin() {
    co_await frames(1);
    initialized = true;
    if (arguments().has("--pan-right"))
        room_angles.x = yaw_limit();
    if (arguments().has("--pan-left"))
        room_angles.x = -yaw_limit();
    clamp_view();
    apply_pose(1.0f);
    tree()->resized.connect(this, &CameraRig::on_resized);

    const PictureTaker* pictures = picture_taker();
    const PictureTaker::Facts by = pictures ? pictures->facts(*tree()) : PictureTaker::Facts();
    print_line(format("MOSSGLADE_RUNNING renderer=%s driver=%s viewport=(%.0f, %.0f)",
                      by.renderer.c_str(), by.driver.c_str(), viewport_size().x,
                      viewport_size().y));
}

// At least 1 by 1, even without a tree, so that callers may divide by either side.
Vec2 CameraRig::viewport_size() const {
    return tree() ? max(tree()->content_size(), {1.0f, 1.0f}) : Vec2{1.0f, 1.0f};
}

bool CameraRig::crop_on() const {
    const Vec2 view = viewport_size();
    if (view.x >= view.y)
        return false;
    return PORTRAIT_CROP.get(phone());
}

bool CameraRig::phone() const {
    const auto* display = parent() ? parent()->find<DisplayContext>("DisplayContext") : nullptr;
    return display && display->phone;
}

// With the default tuning this is 34 degrees for a cropped picture, 26 for a wide screen and 26 *
// 1.25 = 32.5 for an upright one without the crop.
float CameraRig::yaw_limit() const {
    if (crop_on())
        return radians(CROP_YAW_DEG);
    const Vec2 view = viewport_size();
    return radians(tuning.room_yaw_degrees) * (view.y > view.x ? 1.25f : 1.0f);
}

// If the screen is half as high as low_picture_pt, the limit falls from 0.85 to 0.425. A higher
// screen leaves it at room_zoom_min.
float CameraRig::nearest_zoom() const {
    const float low = viewport_size().y / Tokens::pt(*this, tuning.low_picture_pt);
    return tuning.room_zoom_min * std::min(low, 1.0f);
}

Vec3 CameraRig::room_observer() const {
    return tuning.room_eye + Vec3{room_seat.x, 0.0f, room_seat.y};
}

// A mode other than ROOM still gets the room's view as long as no close-up is on. Only OBJECT goes
// round its target and is lifted; the others turn the gaze from a given eye.
CameraRig::Pose CameraRig::desired_pose() const {
    if (mode == Mode::ROOM || !close_up.on())
        return room_pose(room_angles);
    const CloseUp::View view =
        mode == Mode::OBJECT ? close_up.orbit(focus_angles) : close_up.look_around(focus_angles);
    const Vec3 eye =
        view.eye + (mode == Mode::OBJECT ? close_up.lift(*this, focus_angles) : Vec3{});
    return {eye, eye + view.forward, close_up.fov_deg(*this, focus_zoom)};
}

CameraRig::Pose CameraRig::room_pose(Vec2 angles) const {
    const Vec3 ahead = (tuning.room_look - tuning.room_eye).normalized();
    // Pitch is applied first and yaw afterwards about the vertical, so turning sideways keeps the
    // gaze's height. Yaw is negated because positive angles mean right.
    const Vec3 forward =
        Quat::axis_angle(UP, -angles.x) * (Quat::axis_angle({1, 0, 0}, angles.y) * ahead);
    // nearer scales the tangent and not the angle, so it is a true ratio of picture sizes: 0.5 at
    // 50 degrees gives about 26 degrees, not 25.
    const float half = std::tan(radians(room_fov_deg()) * 0.5f) * nearer;
    const Vec3 eye = room_observer();
    return {eye, eye + forward * 2.0f, degrees(2.0f * std::atan(half))};
}

float CameraRig::room_fov_deg() const {
    // A screen narrower than the composed picture sees all its width, and more above and below.
    const Vec2 view = viewport_size();
    // A square screen gives 4/3, which widens 50 degrees to about 64. The floor of 0.1 keeps an
    // extremely narrow screen from driving this without bound.
    const float fit =
        crop_on() ? 1.0f : std::max(1.0f, CROP_ASPECT / std::max(0.1f, view.x / view.y));
    return degrees(2.0f * std::atan(std::tan(radians(tuning.room_fov) * 0.5f) * room_zoom * fit));
}

// Eye, direction and lens are blended separately from what the camera shows now. A full weight
// takes the target itself, so that no rounding is left over.
void CameraRig::apply_pose(float weight) {
    const Pose to = desired_pose(), from = pose_now();
    const Vec3 ahead =
        lerp((from.look - from.eye).normalized(), (to.look - to.eye).normalized(), weight);
    const Vec3 eye = lerp(from.eye, to.eye, weight);
    place_at_once(weight >= 1.0f ? to : Pose{eye, eye + ahead, lerp(from.fov, to.fov, weight)});
}

// Read from the camera and not from placed_, so that show() notices when someone else has moved
// it. The camera looks along its negative z axis.
CameraRig::Pose CameraRig::pose_now() const {
    const Transform& now = camera->global_transform();
    return {now.origin, now.origin - now.basis.z, camera->fov_deg};
}

// A view that rests stays what it is, and is not drawn again.
void CameraRig::place(const Pose& pose) {
    if (pose.eye == placed_.eye && pose.look == placed_.look && pose.fov == placed_.fov)
        return;
    camera->set_global_transform(Transform::looking_at(pose.eye, pose.look));
    camera->fov_deg = pose.fov;
    placed_ = pose;
}

// The mover is cut as well; otherwise its next step would go on from the pose before the jump.
void CameraRig::place_at_once(const Pose& pose) {
    move_->cut(pose);
    place(pose);
}

void CameraRig::by_hand() {
    move_->by_hand();
}

// Also true while a turn right round waits for its second frame and while the cover darkens, but
// no longer once appear() has run and the cover lightens.
bool CameraRig::gliding() const {
    return move_->underway() || right_round_since_ > 0 || darkens_;
}

void CameraRig::show(const Pose& pose, double dt, const CameraPace& pace) {
    constexpr float RIGHT_ROUND_DEG = 90.0f, ELSEWHERE_M = 0.001f;
    // Where views change hands, two may drive it in one frame: the last is heard.
    const std::uint64_t frame = tree()->frame_number();
    // Notes this frame and tells whether show() has already run in it. appear() reads frame_ too,
    // to learn whether anyone still drives the camera.
    const bool twice = std::exchange(frame_, frame) == frame;
    if (darkens_) {
        shown_ = pose;
        return;
    }
    // A second call in one frame starts again from the saved state, so time does not pass twice.
    // On a first call, a camera more than a millimetre from where it was placed makes the mover
    // start from there.
    if (twice)
        *move_ = *before_;
    else if (const Pose now = pose_now(); distance(now.eye, placed_.eye) > ELSEWHERE_M)
        move_->cut(now);  // somebody has placed it by themselves
    *before_ = *move_;

    const float step = frame_step(dt);
    // Asked before the step, which would already take the new pose into the mover's state.
    const bool leaps = move_->leaps(pose, step);
    const bool turned = frame <= resized_ + 1;  // the phone: it is another picture anyway
    if (leaps && (less_motion || turned)) {
        place_at_once(pose);
        return;
    }
    // The check looks for solids under the parent, so the rig must have one when a move is tested.
    const Pose next = move_->step(pose, step, pace, [this](std::span<const Pose> way, Vec3 goal) {
        return clear(*parent(), way, goal);
    });
    // The step was a trial. Its result is shown unless a new move begins that turns by 90 degrees
    // or more or leads through something; such a move is undone below.
    if (!move_->begins() || (move_->turn_deg(pose) < RIGHT_ROUND_DEG && !move_->blocked())) {
        right_round_since_ = 0;
        place(next);
        return;
    }
    *move_ = *before_;
    // First asked for in frame 100, the turn is only noted and the picture stands. If it is still
    // wanted in frame 101, the fade begins; if an ordinary step is shown instead, the note is
    // cleared.
    if (right_round_since_ == 0 || right_round_since_ == frame) {
        right_round_since_ = frame;  // whoever asked for it may be about to let go
        return;
    }
    right_round_since_ = 0;
    fade_over();
    shown_ = pose;
}

// Without slack this is the range in which the view rests; with it, how far a drag may reach.
// Pitch is lopsided, by default from -0.05 to 0.42 radians.
Vec2 CameraRig::within_limits(Vec2 angles, Vec2 slack) const {
    const float yaw = yaw_limit();
    return clamped(angles, Vec2{-yaw, tuning.room_look_down} - slack,
                   Vec2{yaw, tuning.room_look_up} + slack);
}

void CameraRig::clamp_view() {
    room_zoom = std::clamp(room_zoom, nearest_zoom(), tuning.room_zoom_max);
    // The soft edge is allowed here, so a drag can stay a little outside until ease_into_limits()
    // draws it back.
    room_angles = within_limits(room_angles, tuning.soft_edge);
    const Vec2 seat{tuning.seat_side_limit, tuning.seat_depth_limit};
    room_seat = clamped(room_seat, -seat, seat);
    if (mode == Mode::OBJECT && close_up.on()) {
        focus_angles = close_up.orbit_clamped(focus_angles);
    } else {
        const Vec2 look =
            (mode == Mode::WINDOW ? WINDOW_LOOK_DEG : FOLLOW_LOOK_DEG) * radians(1.0f);
        focus_angles = clamped(focus_angles, -look, look);
    }
    focus_zoom = close_up.on() ? close_up.clamped_zoom(*this, focus_zoom)
                               : std::clamp(focus_zoom, 0.75f, 1.5f);
}

void CameraRig::focus_target(const InspectionTarget& target, SpaceNode& node) {
    // Must come before close_up.begin(). Going from one close-up straight to another keeps the
    // first bookmark, and with it the way back to the room.
    if (!close_up.on())  // also from beside the crow: the room's own view has waited meanwhile
        bookmark_ = Bookmark{room_angles, room_seat, room_zoom};
    const bool window = target.kind == InspectionTarget::Kind::WINDOW;
    mode = window ? Mode::WINDOW : Mode::OBJECT;
    focus_angles = {};
    close_up.begin(*this, target, node, window);
    focus_zoom = close_up.first_zoom(*this);
    // The new state is already set by now; holding the pose keeps it from being shown before the
    // cover is dark.
    request_cut();
}

// The close-up ends in any case, but the bookmark and the fade apply only when the mode was not
// ROOM already.
void CameraRig::return_to_room() {
    const bool focused = mode != Mode::ROOM;
    mode = Mode::ROOM;
    close_up.end();
    if (!focused)
        return;
    if (bookmark_) {
        room_angles = bookmark_->angles;
        room_seat = bookmark_->seat;
        room_zoom = bookmark_->zoom;
    }
    request_cut();
}

// Asked anew for each input, since the orbit may stop wanting it at any time. In the other modes
// the rig or the follow view handles the gesture.
FocusOrbitView* CameraRig::focus_orbit() const {
    if ((mode != Mode::ROOM && mode != Mode::WINDOW) || !tree())
        return nullptr;
    auto* orbit = tree()->first<FocusOrbitView>("mossglade_focus_orbit");
    return orbit && orbit->wants() ? orbit : nullptr;
}

void CameraRig::pan_screen(Vec2 movement) {
    if (!initialized)
        return;
    by_hand();
    const Vec2 view = viewport_size();
    if (auto* orbit = focus_orbit()) {
        orbit->turn(movement, view);
        return;
    }
    if (mode == Mode::OBJECT) {
        if (close_up.on())
            focus_angles = close_up.orbit_by(*this, focus_angles,
                                             Vec2{-movement.x, movement.y} * (ORBIT_TURN / view.y));
        return;
    }
    const float fov = radians(camera->fov_deg);
    // In the room a drag as long as the screen is high turns by 0.9 of the vertical field, 45
    // degrees at 50, so a narrower lens turns more slowly. Elsewhere it is 12 degrees.
    const float sensitivity = mode == Mode::ROOM ? fov * 0.9f : radians(12.0f);
    Vec2 step = Vec2{-movement.x, movement.y} * (sensitivity / view.y);
    if (mode != Mode::ROOM) {
        focus_angles += step;
        clamp_view();
        return;
    }
    if (crop_on())  // a drag across the whole width turns by exactly one screen
        step.x = -movement.x / view.x * 2.0f * std::atan(std::tan(fov * 0.5f) * view.x / view.y);
    const float yaw = yaw_limit();
    // Resistance is judged by the angles before this step, and clamp_view() afterwards stops at
    // the soft edge.
    step.x = resisted(step.x, room_angles.x, -yaw, yaw, tuning.soft_resistance);
    step.y = resisted(step.y, room_angles.y, tuning.room_look_down, tuning.room_look_up,
                      tuning.soft_resistance);
    room_angles += step;
    // Holds off the spring, which would otherwise pull against the finger.
    last_pan_ms = Clock::ticks_ms();
    clamp_view();
}

void CameraRig::shift_seat_screen(Vec2 movement) {
    if (!initialized)
        return;
    by_hand();
    const Vec2 view = viewport_size();
    if (auto* follow = tree()->first<FollowView>("mossglade_follow_view");
        follow && follow->wants_shift()) {
        follow->shift(movement, view);
        return;
    }
    if (mode != Mode::ROOM)
        return;
    if (auto* orbit = focus_orbit()) {
        orbit->shift(movement, view);
        return;
    }
    constexpr float METRES_A_SCREEN = 1.2f;
    // Both lie in the floor plane as x and z. At yaw 0 right is (1, 0) and forward (0, -1), so the
    // seat moves against a sideways drag and the room seems to follow the fingers.
    const Vec2 right{std::cos(room_angles.x), std::sin(room_angles.x)};
    const Vec2 forward{right.y, -right.x};
    room_seat += (-right * movement.x + forward * movement.y) * (METRES_A_SCREEN / view.y);
    clamp_view();
}

float CameraRig::zoom_value() {
    if (auto* orbit = focus_orbit(); orbit && orbit->ensure())
        return orbit->zoom_value();
    if (const FollowView* view = roaming(tree()))
        return *view->distance_m();
    // The product is what is seen. With room_zoom 1.1 and nearer 0.9 it is 0.99; a pinch of 1.1
    // then hands 0.9 to set_zoom_value(), which stores it as room_zoom and puts nearer back to 1,
    // so the picture does not jump.
    return mode == Mode::ROOM ? room_zoom * nearer : focus_zoom;
}

void CameraRig::set_zoom_value(float value) {
    by_hand();
    if (auto* orbit = focus_orbit()) {
        orbit->set_zoom_value(value);
        return;
    }
    if (FollowView* view = roaming(tree())) {
        view->set_distance(value);
        return;
    }
    (mode == Mode::ROOM ? room_zoom : focus_zoom) = value;
    if (mode == Mode::ROOM)
        nearer = 1.0f;
    clamp_view();
}

// Divides because a larger zoom value is wider. One call changes it by a factor between 0.7 and
// 1.4, and a factor of zero or less is ignored unless the orbit takes it.
void CameraRig::zoom_by(float factor) {
    by_hand();
    if (auto* orbit = focus_orbit())
        orbit->zoom_by(factor);
    else if (initialized && factor > 0.0f)
        set_zoom_value(zoom_value() / std::clamp(factor, 0.7f, 1.4f));
}

// Where it will rest, not where it would spring back from: whoever turned it here knows by that
// whether the player has turned it since.
Vec2 CameraRig::angles_to(Vec3 point) const {
    // Yaw 0 points along negative z. Pitch counts from the composed gaze, which by default falls
    // by about 0.18 radians, so a point level with the eye needs +0.18.
    const Vec3 way = point - room_observer(), ahead = tuning.room_look - tuning.room_eye;
    return within_limits({std::atan2(way.x, -way.z), std::atan2(way.y, way.xz().length()) -
                                                         std::atan2(ahead.y, std::abs(ahead.z))});
}

void CameraRig::look_at_room_point(Vec3 point) {
    room_angles = angles_to(point);
    clamp_view();
}

bool CameraRig::can_show(Vec3 point) const {
    return shows(point, angles_to(point));
}

bool CameraRig::shows(Vec3 point, Vec2 angles) const {
    constexpr float WITHIN = 0.86f;  // not at the picture's very edge
    // Heights are in units of half the picture, so the side edge lies at the aspect ratio: at 1600
    // by 1200 that is 1.33, and a point must stay within about 1.15.
    const Vec2 view = viewport_size(), at = room_pose(angles).seen(point);
    return std::abs(at.x) < WITHIN * view.x / view.y && std::abs(at.y) < WITHIN;
}

// The pace is good for one showing: process() takes it with the pose and leaves the default
// behind. nearer is not clamped, unlike room_zoom.
void CameraRig::look_there(Vec2 angles, float nearer_by, const CameraPace& pace) {
    room_angles = angles;
    nearer = nearer_by;
    room_pace_ = pace;
    clamp_view();
}

void CameraRig::stand_still() {
    const auto lens = [](const Pose& pose) { return std::tan(radians(pose.fov) * 0.5f); };
    // Makes the lens now shown the wanted one. If nearer is 0.5 and the shown tangent is 1.6 times
    // the wanted one, it becomes 0.8. The angles follow below, and placing at once ends the move.
    nearer *= lens(pose_now()) / lens(room_pose(room_angles));
    look_at_room_point(pose_now().look);
    apply_pose(1.0f);
}

void CameraRig::process(double dt) {
    if (!initialized)
        return;
    if (mode == Mode::ROOM) {
        if (edge_drag_active())
            edge_scroll(dt);
        ease_into_limits(dt);
    }
    clamp_view();
    if (!hold_pose)
        show(desired_pose(), dt, std::exchange(room_pace_, {}));
}

void CameraRig::ease_into_limits(double dt) {
    constexpr float SPRING = 10.0f;  // per second
    // Inside the limits the goal is the present value, so nothing moves.
    if (Clock::ticks_ms() - last_pan_ms > EASE_AFTER_MS)
        room_angles = lerp(room_angles, within_limits(room_angles), smooth_weight(SPRING, dt));
}

bool CameraRig::edge_drag_active() const {
    const auto* host = parent() ? parent()->find<RoomGesturesHost>("Gameplay") : nullptr;
    return host && host->drags_past_edge();
}

void CameraRig::edge_scroll(double dt) {
    if (drag_point.x < 0.0f)
        return;
    const float share = drag_point.x / viewport_size().x;
    // At 970 of 1000 the share is 0.97, so right is 0.97 - 0.88 = 0.09 and the view turns at 0.09
    // / 0.12 = 0.75 radians a second.
    const float left = std::max(EDGE_ZONE - share, 0.0f);
    const float right = std::max(share - (1.0f - EDGE_ZONE), 0.0f);
    if (left == right)  // both are nought
        return;
    const float turn = (right - left) / EDGE_ZONE * EDGE_SPEED * static_cast<float>(dt);
    if (auto* orbit = focus_orbit()) {
        // The orbit takes drags, not angles, so the turn is converted back into the drag that
        // would cause it; leftward, because that turns to the right.
        orbit->turn({-turn * viewport_size().y / FocusOrbitView::TURN, 0.0f}, viewport_size());
        return;
    }
    room_angles.x += turn;
    clamp_view();
    // Even while another holds the pose: carrying the crow does, and must reach round the corner.
    if (hold_pose)
        show(desired_pose(), dt);
}

void CameraRig::on_resized() {
    // Lets show() jump in this frame and the next, when drivers answer the new shape with a leap.
    resized_ = tree()->frame_number();
    if (mode == Mode::ROOM)
        room_angles = within_limits(room_angles);
    clamp_view();
    if (!hold_pose)
        apply_pose(1.0f);
}

void CameraRig::request_cut() {
    if (!initialized)
        return;
    // cuts_ records that this hold is the rig's own, so appear() may release it. A fade begun by
    // show() leaves another driver's hold alone.
    hold_pose = cuts_ = true;
    fade_over();
}

// The picture stands until it is dark.
void CameraRig::fade_over() {
    darkens_ = true;
    // The former fade must not go on beside the new one, which starts from whatever opacity the
    // cover has now.
    if (cut_)
        cut_->stop();
    const auto fade = [&](float seconds, float to) {
        cut_->to(
            seconds, Ease::sine_in_out, to, [this] { return cover_->opacity(); },
            [this](float opacity) { cover_->set_opacity(opacity); });
    };
    // The tween must exist before fade() adds to it. By default it darkens for 0.099 seconds,
    // changes the pose and lightens for 0.121.
    cut_ = tween();
    fade(tuning.cut_seconds * 0.45f, 1.0f);
    cut_->call([this] { appear(); });
    fade(tuning.cut_seconds * 0.55f, 0.0f);
}

// What whoever drives the camera by now wants to show, or else the rig's own view.
void CameraRig::appear() {
    darkens_ = false;
    right_round_since_ = 0;
    if (std::exchange(cuts_, false))
        hold_pose = false;
    clamp_view();
    // A pose handed to show() in this frame or the last one is still wanted. An older one belongs
    // to a driver that has let go, so the rig's own view is taken.
    place_at_once(tree()->frame_number() - frame_ <= 1 ? shown_ : desired_pose());
}
