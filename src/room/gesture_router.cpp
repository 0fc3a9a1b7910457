/*
 * Turns touches, mouse and trackpad into taps and pulls in the room, moves of the item being
 * placed, and turns, zooms and shifts of the view. Events arrive in unhandled_input(), and
 * `fingers_` holds the touches that are down. One pointer at a time is open in RoomGestures, and
 * `pointer_owner_` tells whose it is. Movement of two fingers is only marked as pending and is
 * applied by flush_pair(), once a frame or before a finger leaves. The setting for resting touches
 * chooses between two ways: fingers that lie still are ignored, or a second finger starts a pair
 * at once.
 */
#include "room/gesture_router.h"

#include <algorithm>
#include <utility>

#include "core/setting.h"
#include "platform/base/numbers.h"
#include "platform/device/clock.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/camera_views.h"
#include "room/placing.h"
#include "room/room_gestures.h"
#include "ui/tokens.h"

namespace {

constexpr Setting<bool> RESTING_TOUCHES{"input", "resting_touches", true};
// The camera's drag point while no single finger or mouse is dragging.
constexpr Vec2 NOWHERE{-1.0f, -1.0f};
constexpr float ROLLS_PT = 8.0f;        // a tapping finger, on a low screen too
constexpr float LEAST_DISTANCE = 5.0f;  // between fingers, for a ratio that means something
constexpr float TRACKPAD_SCALE = 24.0f;
constexpr float WHEEL_FACTOR = 1.12f;
constexpr std::int64_t MAGNIFY_PAUSE_MS = 200;

// The angles come from atan2, which jumps at half a turn. Wrapped, going from 170 to -170 degrees
// is a turn of 20, not of -340.
float turned_deg(float from, float to) {
    return degrees(wrap_angle(to - from));
}

}  // namespace

GestureRouter::GestureRouter() {
    set_name("GestureRouter");
    hear_input();
    hear_unhandled_input();
}

// Turning the device under a finger must not turn the head as well.
void GestureRouter::entered() {
    tree()->resized.connect(this, [this] {
        // The next movement of such a finger sets its place and start anew, so the jump in
        // coordinates is not taken for a drag.
        for (Finger& finger : fingers_)
            finger.displaced = true;
        pair_ = {};
    });
}

bool GestureRouter::resting_touches() {
    return RESTING_TOUCHES.get();
}

Vec2 GestureRouter::view() const {
    return tree()->content_size();
}

float GestureRouter::slop() const {
    // A view 2000 high allows 20, unless ROLLS_PT comes to more.
    return std::clamp(view().y * 0.01f, std::max(12.0f, Tokens::pt(*this, ROLLS_PT)), 60.0f);
}

// `moved` is not taken back while a finger stays down, so one that has dragged and now lies still
// counts as well.
int GestureRouter::movers() const {
    return static_cast<int>(std::ranges::count_if(fingers_, &Finger::moved));
}

// Points into `fingers_`; adding or removing a finger makes the pointer invalid.
GestureRouter::Finger* GestureRouter::find_finger(int index) {
    const auto found = std::ranges::find(fingers_, index, &Finger::index);
    return found == fingers_.end() ? nullptr : &*found;
}

bool GestureRouter::world_input_allowed() const {
    return InputCoordinator::room_is_free(*parent());
}

RoomGestures* GestureRouter::room() const {
    auto* host = parent()->find<RoomGesturesHost>("Gameplay");
    return host ? host->room_gestures() : nullptr;
}

// Null also when the node exists but is not active, so the callers can take any result as an item
// being placed.
Placing* GestureRouter::placement() const {
    auto* placement = parent()->find<Placing>(Placing::NODE);
    return placement && placement->active ? placement : nullptr;
}

CameraRig* GestureRouter::rig() const {
    return parent()->find<CameraRig>("CameraRig");
}

FreeView* GestureRouter::free_view() const {
    auto* view = tree()->first<FreeView>("mossglade_free_view");
    return view && view->active() ? view : nullptr;
}

bool GestureRouter::follow_slides() const {
    const auto* view = tree()->first<FollowView>("mossglade_follow_view");
    return view && view->wants_shift();
}

bool GestureRouter::at_window() const {
    const auto* view = tree()->first<FollowView>("mossglade_follow_view");
    return view && view->distance_m();
}

void GestureRouter::set_drag_point(Vec2 point) {
    if (CameraRig* camera = rig())
        camera->drag_point = point;
}

void GestureRouter::set_drag_point(int index) {
    // An index that no finger has clears the point.
    const Finger* finger = find_finger(index);
    set_drag_point(finger ? finger->at : NOWHERE);
}

// However many events a frame brings, the pair is worked out once, from the latest places of both
// fingers.
void GestureRouter::process(double) {
    if (pair_.pending && world_input_allowed())
        flush_pair();
}

// A control may swallow the release of a press that the room has seen. At the end of the frame the
// room lets go of it all the same.
void GestureRouter::input(InputEvent& event) {
    if (event.pressed)
        return;
    if (event.kind == InputEvent::Kind::mouse_button && event.button == MouseButton::right)
        right_mouse_down_ = false;
    if (event.kind == InputEvent::Kind::touch) {
        const Finger* finger = find_finger(event.index);
        // The number of the press is noted now. By the time clean_up() runs, the same index may
        // belong to a new touch, which must not be let go.
        defer([this, index = event.index, press = finger ? finger->press : 0] {
            clean_up(index, press);
        });
    } else if (event.kind == InputEvent::Kind::mouse_button && event.button == MouseButton::left) {
        defer([this] {
            // When the release did reach mouse_button(), the button is up already and nothing is
            // left to do.
            if (!mouse_down_)
                return;
            mouse_down_ = false;
            if (pointer_owner_ == MOUSE)
                close_pointer(false, Vec2::none());
            set_drag_point(NOWHERE);
        });
    }
}

void GestureRouter::clean_up(int index, std::uint32_t press) {
    const Finger* finger = find_finger(index);
    if (!finger || finger->press != press)  // released properly, or already down again
        return;
    // The last movement of a pair must count before its finger is gone. No tap follows from here,
    // since the release went to a control.
    flush_pair();
    if (pointer_owner_ == index || fingers_.size() == 1)
        close_pointer(false, Vec2::none());
    forget(index);
}

void GestureRouter::unhandled_input(InputEvent& event) {
    // Releases are dropped here too while the room is not free; the deferred work from input()
    // lets go of those fingers.
    if (!world_input_allowed())
        return;
    switch (event.kind) {
        case InputEvent::Kind::touch:
            event.pressed ? press(event) : release(event);
            break;
        case InputEvent::Kind::drag:
            move(event);
            break;
        case InputEvent::Kind::mouse_button:
            mouse_button(event);
            break;
        case InputEvent::Kind::mouse_motion:
            mouse_motion(event);
            break;
        case InputEvent::Kind::wheel:
            wheel(event);
            break;
        case InputEvent::Kind::pan:
        case InputEvent::Kind::magnify:
            trackpad(event);
            break;
        default:
            return;
    }
}

void GestureRouter::open_pointer(int owner, Vec2 point) {
    if (RoomGestures* gestures = room()) {
        gestures->begin_pointer(point);
        // Without a room there is no owner, and close_pointer() then has nothing to end.
        pointer_owner_ = owner;
    }
}

// Returns true when the room made use of the gesture; no tap may follow then. The owner is cleared
// before the room is told, so the same pointer cannot be ended twice.
bool GestureRouter::close_pointer(bool cancelled, Vec2 point) {
    if (pointer_owner_ == NOBODY)
        return false;
    pointer_owner_ = NOBODY;
    RoomGestures* gestures = room();
    return gestures && gestures->end_pointer(cancelled, point);
}

// An item being placed goes to the point itself. Otherwise the room gets the first chance, and the
// camera turns only when the room does not take the drag.
void GestureRouter::drag(Vec2 point, Vec2 movement) {
    if (Placing* item = placement())
        item->move_screen(point);
    else
        pull_or_turn(point, movement);
}

void GestureRouter::pull_or_turn(Vec2 point, Vec2 movement) {
    RoomGestures* gestures = room();
    if (gestures && gestures->drag_pointer(point))
        return;
    if (CameraRig* camera = rig())
        camera->pan_screen(movement);
}

// The first taker wins: the item being placed, then the room, then the inspection.
void GestureRouter::deliver_tap(Vec2 point) {
    if (Placing* item = placement()) {
        item->move_screen(point);
        return;
    }
    RoomGestures* gestures = room();
    if (gestures && gestures->handle_tap(point))
        return;
    if (auto* inspection = parent()->find<TapTarget>("Inspection"))
        inspection->tap_screen(point);
}

void GestureRouter::press(const InputEvent& event) {
    if (find_finger(event.index)) {  // a release that never came
        if (pointer_owner_ == event.index)
            close_pointer(true, event.position);
        forget(event.index);
    }
    if (fingers_.empty()) {
        // Cleared only with no finger down. After a pinch, the finger that stays therefore cannot
        // tap.
        multi_touch_ = false;
        open_pointer(event.index, event.position);
    }
    fingers_.push_back({.index = event.index,
                        .at = event.position,
                        .start = event.position,
                        .down_ms = Clock::ticks_ms(),
                        .press = ++presses_});
    const bool alone = fingers_.size() == 1;
    if (!alone) {
        // Stays set after the others have left. release() uses it to tell a palm, and
        // take_back_turn() to tell a pinch.
        for (Finger& finger : fingers_)
            finger.shared = true;
    }
    if (alone)
        set_drag_point(event.position);
    else
        set_drag_point(driver_);
    // In the classic way two fingers are a pair from the moment the second comes down. With
    // resting touches, move_resting() waits until two have really moved.
    if (!alone && !resting_touches()) {
        multi_touch_ = true;
        if (fingers_.size() == 2)
            begin_pair(fingers_[0].index, fingers_[1].index);
    }
}

void GestureRouter::move(const InputEvent& event) {
    Finger* finger = find_finger(event.index);
    if (!finger)
        return;
    // Sets the start as well, so this event yields no movement and the slop is measured from the
    // new place.
    if (std::exchange(finger->displaced, false))
        finger->at = finger->start = event.position;
    const Vec2 movement = event.position - finger->at;
    finger->at = event.position;
    finger->moved |= distance(finger->at, finger->start) > slop();
    if (resting_touches())
        move_resting(*finger, movement);
    else
        move_classic(*finger, movement);
}

void GestureRouter::move_resting(Finger& finger, Vec2 movement) {
    const int index = finger.index;
    if (pair_.on) {
        // Fingers outside the pair are ignored while it lasts. Those within it only mark it;
        // flush_pair() does the work.
        pair_.pending |= std::ranges::count(pair_.ids, index) > 0;
        set_drag_point(NOWHERE);
        return;
    }
    const int moving = movers();
    if (moving == 2) {
        const auto first = std::ranges::find_if(fingers_, &Finger::moved);
        const auto second = std::find_if(first + 1, fingers_.end(), std::mem_fn(&Finger::moved));
        // Has to come before `driver_` is cleared, because it looks up the finger that was
        // driving.
        take_back_turn();
        driver_ = NOBODY;
        multi_touch_ = true;
        // What the first finger began in the room is cancelled, not finished, since it turned out
        // to be half of a pinch.
        if (const Finger* owner = find_finger(pointer_owner_))
            close_pointer(true, owner->at);
        begin_pair(first->index, second->index);
        pair_.pending = true;
        set_drag_point(NOWHERE);
        return;
    }
    if (moving > 2 || !finger.moved)
        return;
    // A new finger takes over the drag. The camera's angles are noted before its first turn, so
    // that take_back_turn() can restore them.
    if (driver_ != index) {
        driver_ = index;
        if (const CameraRig* camera = rig())
            angles_before_ = camera->room_angles;
        if (pointer_owner_ != index) {
            if (const Finger* owner = find_finger(pointer_owner_))
                close_pointer(true, owner->at);
            // Opened where the finger came down, not where it is now, so the room grasps what was
            // under it before the slop was passed.
            open_pointer(index, finger.start);
        }
    }
    set_drag_point(finger.at);
    drag(finger.at, movement);
}

// The two fingers of a pinch never start to move in the same instant: what the first one did alone
// was no turn of the head. A drag that went on for longer was.
void GestureRouter::take_back_turn() {
    const Finger* driver = find_finger(driver_);
    CameraRig* camera = rig();
    // With a slop of 20, a way of less than 60 is undone. A finger that was never down together
    // with another keeps its turn.
    if (driver && driver->shared && camera && distance(driver->at, driver->start) < 3.0f * slop()) {
        camera->room_angles = angles_before_;
        camera->by_hand();
    }
}

void GestureRouter::move_classic(Finger& finger, Vec2 movement) {
    // `multi_touch_` holds until all fingers are up, so the one left over from a pinch does not
    // turn the view.
    const bool single = fingers_.size() == 1 && !multi_touch_;
    set_drag_point(single ? finger.at : NOWHERE);
    if (single)
        drag(finger.at, movement);
    else if (fingers_.size() == 2)
        pair_.pending = pair_.on;
}

void GestureRouter::release(const InputEvent& event) {
    if (!find_finger(event.index))
        return;
    // Applies the pair's last movement while both fingers can still be found.
    flush_pair();
    // A copy, because forget() removes the entry and the tap is judged by the finger's data.
    const Finger finger = *find_finger(event.index);
    const bool resting = resting_touches();

    // Another finger's gesture goes on when a resting one leaves.
    const bool ends_pointer = pointer_owner_ == finger.index || fingers_.size() == 1;
    const bool used = ends_pointer && close_pointer(event.cancelled, event.position);
    // A touch that shared the screen and lay there longer than PALM_TAP_MS is a resting hand, not
    // a tap. A short touch beside a resting palm still taps.
    const bool palm = resting && finger.shared && Clock::ticks_ms() - finger.down_ms > PALM_TAP_MS;
    const bool tap = !used && !event.cancelled && !multi_touch_ && !finger.moved && !palm &&
                     distance(event.position, finger.start) <= slop();
    forget(finger.index);
    if (tap)
        deliver_tap(event.position);
}

void GestureRouter::forget(int index) {
    if (std::erase_if(fingers_, [&](const Finger& f) { return f.index == index; }) == 0)
        return;
    if (driver_ == index)
        driver_ = NOBODY;
    if (fingers_.empty()) {
        multi_touch_ = false;
        driver_ = NOBODY;
        pair_ = {};
    } else if (std::ranges::count(pair_.ids, index) > 0) {
        // A pair cannot go on with one finger. When a finger outside it leaves, the pair is kept.
        pair_ = {};
    }
    set_drag_point(driver_);
}

// Both fingers must be down: their places are read without a check. The values at the start are
// kept beside the last ones, since some gestures are measured from the start and others step by
// step.
void GestureRouter::begin_pair(int first, int second) {
    if (RoomGestures* gestures = room())
        gestures->pinch();
    const Vec2 a = find_finger(first)->at, b = find_finger(second)->at;
    CameraRig* camera = rig();
    pair_ = {.on = true, .ids = {first, second}};
    pair_.distance = pair_.last_distance = distance(a, b);
    pair_.middle = pair_.last_middle = (a + b) * 0.5f;
    pair_.angle = pair_.last_angle = std::atan2(b.y - a.y, b.x - a.x);
    pair_.zoom = camera ? camera->zoom_value() : 1.0f;
    const bool free_to_choose =
        !camera || camera->mode == CameraRig::Mode::ROOM || free_view() || follow_slides();
    // Where only zooming makes sense, the choice is made at once. Otherwise flush_pair() decides
    // by what the fingers do first, as it does for an item being placed.
    pair_.intent = free_to_choose ? Intent::OPEN : Intent::ZOOM;
    if (Placing* item = placement()) {
        pair_.intent = Intent::OPEN;
        item->begin_twist();
    }
}

void GestureRouter::twist(float angle) {
    // Fingers turn the way the thing turns; the screen's y points down.
    if (Placing* item = placement())
        item->rotate_by(-turned_deg(pair_.last_angle, angle));
}

// May be called at any time; without a pair that has moved it does nothing.
void GestureRouter::flush_pair() {
    const Finger* first = find_finger(pair_.ids[0]);
    const Finger* second = find_finger(pair_.ids[1]);
    if (!pair_.on || !pair_.pending || !first || !second)
        return;
    pair_.pending = false;
    const float apart = distance(first->at, second->at);
    const Vec2 middle = (first->at + second->at) * 0.5f;
    const float angle = std::atan2(second->at.y - first->at.y, second->at.x - first->at.x);
    const bool both_moved = first->moved && second->moved;

    Vec2 reference = pair_.last_middle;
    // The first test passed fixes the meaning until the pair ends: turning before zooming, zooming
    // before shifting. A pinch that also drifts is therefore a zoom.
    if (pair_.intent == Intent::OPEN) {
        const Placing* item = placement();
        if (item && item->can_turn() &&
            std::abs(turned_deg(pair_.angle, angle)) > TWIST_START_DEG) {
            pair_.intent = Intent::TWIST;
            // Starts again from the first angle, so the part of the turn used up in passing the
            // threshold is not lost.
            pair_.last_angle = pair_.angle;
        } else if (std::abs(apart - pair_.distance) > slop()) {
            pair_.intent = Intent::ZOOM;
        } else if (both_moved && distance(middle, pair_.middle) > slop()) {
            pair_.intent = Intent::SEAT;
            reference = pair_.middle;  // the whole way since they came down
        }
    }

    FreeView* free = free_view();
    CameraRig* camera = rig();
    // The free view is pushed by the step since the last flush, the camera set from the zoom at
    // the start. From 200 apart, over 250, to 300, the free view gets 1.2 and the camera its first
    // zoom times 200 / 300.
    const float before = free ? pair_.last_distance : pair_.distance;
    if (pair_.intent == Intent::TWIST) {
        twist(angle);
    } else if (pair_.intent == Intent::ZOOM && std::min(apart, before) > LEAST_DISTANCE) {
        if (free)
            free->push(apart / before);
        else if (camera)
            camera->set_zoom_value(pair_.zoom * before / apart);
    } else if (pair_.intent == Intent::SEAT) {
        if (free)
            free->slide(middle - reference, view());
        else if (camera)
            camera->shift_seat_screen(middle - reference);
    }
    // Kept up to date while the intent is still open too, which is why a turn or shift must reach
    // back to the start when it is chosen.
    pair_.last_angle = angle;
    pair_.last_middle = middle;
    pair_.last_distance = apart;
}

void GestureRouter::mouse_button(const InputEvent& event) {
    if (event.button == MouseButton::right)
        right_mouse_down_ = event.pressed;
    if (event.button != MouseButton::left)
        return;
    if (event.pressed) {
        open_pointer(MOUSE, event.position);
        mouse_down_ = true;
        mouse_moved_ = false;
        mouse_start_ = event.position;
        set_drag_point(event.position);
        return;
    }
    if (!mouse_down_)
        return;
    mouse_down_ = false;
    set_drag_point(NOWHERE);
    // The pointer is closed before a tap is considered: a press that the room used, or that moved
    // beyond the slop, is no tap.
    const bool used = pointer_owner_ == MOUSE && close_pointer(false, Vec2::none());
    if (!used && !mouse_moved_)
        deliver_tap(event.position);
}

void GestureRouter::mouse_motion(const InputEvent& event) {
    if (!mouse_down_ && !right_mouse_down_)
        return;
    mouse_moved_ |= distance(event.position, mouse_start_) > slop();
    // Holding the right button as well turns a left drag into something else: the placed item
    // stays put and the drag point is cleared.
    const bool left_alone = mouse_down_ && !right_mouse_down_;
    set_drag_point(left_alone ? event.position : NOWHERE);
    CameraRig* camera = rig();
    if (left_alone && placement())
        drag(event.position, event.relative);
    else if (camera && (at_window() ? event.shift || right_mouse_down_
                                    : event.shift && camera->mode == CameraRig::Mode::ROOM))
        camera->shift_seat_screen(event.relative);
    else
        pull_or_turn(event.position, event.relative);
}

void GestureRouter::wheel(const InputEvent& event) {
    if (event.relative.y == 0.0f)
        return;
    Placing* item = placement();
    // Only the sign counts here: however far the wheel turned, one event is one step of SNAP_DEG.
    if (item && item->can_turn())
        item->rotate_by(std::copysign(Placing::SNAP_DEG, event.relative.y));
    else if (CameraRig* camera = rig())
        camera->zoom_by(std::pow(WHEEL_FACTOR, event.relative.y));
}

void GestureRouter::trackpad(const InputEvent& event) {
    // Fingers on the screen go first, so that the view is not moved from two sides at once.
    if (!fingers_.empty())
        return;
    FreeView* free = free_view();
    CameraRig* camera = rig();
    if (event.kind == InputEvent::Kind::magnify) {
        last_magnify_ms_ = Clock::ticks_ms();
        if (RoomGestures* gestures = room())
            gestures->pinch();
        if (free)
            free->push(event.factor);
        else if (camera)
            camera->zoom_by(event.factor);
        return;
    }
    // A pinch on a trackpad also brings small slides. Those up to 200 ms after the last magnify
    // event are dropped, so zooming does not shift the view.
    if (Clock::ticks_ms() - last_magnify_ms_ <= MAGNIFY_PAUSE_MS)
        return;
    const Vec2 movement = event.relative * TRACKPAD_SCALE;
    if (free)
        free->slide(-movement, view());
    else if (camera && camera->mode == CameraRig::Mode::ROOM)
        camera->shift_seat_screen(movement);
    else if (camera)
        camera->pan_screen(movement);
}

// Forgets all that is held down without delivering a tap. Releases that arrive later find no
// finger and no button down, so they do nothing.
void GestureRouter::cancel_pending_input() {
    if (RoomGestures* gestures = room())
        gestures->cancel();
    fingers_.clear();
    pair_ = {};
    multi_touch_ = false;
    driver_ = pointer_owner_ = NOBODY;
    mouse_down_ = right_mouse_down_ = mouse_moved_ = false;
    // Far enough back that a slide works at once, even with the clock at 0: 1000 ms are more than
    // the pause.
    last_magnify_ms_ = -1000;
    set_drag_point(NOWHERE);
}
