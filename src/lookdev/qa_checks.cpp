/*
 * Plays through the room as a player would and tells, for one expectation after another, whether
 * it held. run() takes the stages in a fixed order; they send touches through the scene tree or
 * set the camera rig and the inspection directly, wait for the motion to settle, and hand a bool
 * and a label to the callback. A failed expectation does not stop the run. Finger positions are
 * measured from the middle of the screen, which set_view() refreshes along with the camera, so it
 * has to come before the first gesture and again after a change of screen size.
 */
#include "lookdev/qa_checks.h"

#include <algorithm>
#include <cmath>

#include "features/household/household.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "lookdev/qa_compare.h"
#include "platform/device/device.h"
#include "platform/space/environment.h"
#include "platform/space/model_node.h"
#include "platform/space/pick_box.h"
#include "platform/tree/scene_tree.h"
#include "room/gesture_router.h"
#include "room/inspection.h"
#include "room/lamp_switch.h"
#include "room/navigation_hud.h"
#include "room/placement.h"
#include "room/tap_feedback.h"

using namespace qa_checks;

namespace {

constexpr double CROW_WAY_S = 20;  // at most, from one end of the room to the other
// Height of the desk's top and depth of its front edge in room coordinates, in metres. The checks
// of the blanket and of the overview both measure against them, so they must follow the desk if it
// changes.
constexpr float DESK_TOP = 0.7f, DESK_FRONT = 0.477f;

// A unit vector, so its y is the sine of the pitch: the limit of 0.2 used below means looking up
// by at least about 11.5 degrees.
Vec3 direction(const CameraRig::Pose& pose) {
    return (pose.look - pose.eye).normalized();
}

// Every part of the cloth can carry a picture; it has a hem, and its pattern is there.
bool woven(Node& cloth) {
    // mapped has to hold for every surface, while hem and pattern need only one each. A cloth
    // without any surfaces fails because no hem is found.
    bool mapped = true, hem = false, pattern = false;
    cloth.visit([&](Node& node) {
        const auto* mesh = as<MeshNode>(&node);
        for (std::size_t i = 0; mesh && mesh->mesh() && i < mesh->mesh()->surfaces.size(); ++i) {
            const Surface& part = mesh->mesh()->surfaces[i];
            mapped &= part.uvs.size() == part.positions.size();
            hem |= part.material_name == "FabricTrim";
            // The part is known by the name in its mesh, but the picture is looked for in the
            // material worn now, so a replacement that lost the pattern is noticed.
            const MaterialRef worn = mesh->active_material(i);
            pattern |= part.material_name == "Fabric" && worn &&
                       worn->parameters().texture("picture") != nullptr;
        }
    });
    return mapped && hem && pattern;
}

}  // namespace

// The nodes found here are dereferenced at once and kept by reference, so the room must be
// complete before the checks are made and must outlive them.
QaChecks::QaChecks(Node& room, std::string folder, Tell tell)
    : room_(room),
      folder_(std::move(folder)),
      tell_(std::move(tell)),
      rig_(*room.find<CameraRig>("CameraRig")),
      inspection_(*room.find<Inspection>("Inspection")),
      router_(*room.find<GestureRouter>("GestureRouter")),
      hud_(*room.find<NavigationHud>("NavigationHUD")),
      placement_(*room.find<Placement>(Placing::NODE)) {}

Sequence QaChecks::run() {
    meet_the_crow();
    inspection_.return_to_room();
    co_await frames(2);
    co_await look_round();
    co_await look_closely();
    co_await look_out();
    co_await touch_things();
    co_await shift_seat();
    co_await look_at_the_blanket();
    co_await keep_within_limits();
    frame_the_desk();
    co_await turn_device();
    co_await cast_shadows();
    co_await place_things();
    // Leaves the default view behind, from which the caller then stages the picture.
    set_view({});
}

// A stranger's room has no buttons yet.
void QaChecks::meet_the_crow() {
    GameSession& session = *room_.find<Household>("Gameplay")->session;
    const Json now = Json::object({{"at", session.clock.now_unix()}});
    Json events = session.section("events"), dialogue = session.section("dialogue");
    for (const char* known : {"box_opened", "met", "onboarding_done"})
        events.set(known, now);
    dialogue.edit("seen_topics").set("onb_meet", now);
    // Both sections go into one commit, so the marks of a finished introduction and the topic
    // already seen are saved together.
    tell_(session.commit_sections({{"events", events}, {"dialogue", dialogue}}),
          "the_runs_own_profile_can_be_saved");
}

// Sent through the tree, so that controls lying over the room get their chance at the touch as
// well as the room's gestures.
void QaChecks::touch(int finger, Vec2 from_middle, bool down) {
    InputEvent event{.kind = InputEvent::Kind::touch,
                     .position = middle_ + from_middle,
                     .index = finger,
                     .pressed = down};
    room_.tree()->dispatch(event);
}

void QaChecks::drag(int finger, Vec2 from_middle) {
    InputEvent event{
        .kind = InputEvent::Kind::drag, .position = middle_ + from_middle, .index = finger};
    room_.tree()->dispatch(event);
}

// The crow may just say something there.
Pause QaChecks::room_is_free(Pair places) const {
    constexpr double LONGEST_LINE_S = 15.0;
    // The limit is worked out once, when the wait begins. After it the gesture goes ahead even if
    // a control is still in the way, and the checks that follow show what came of it.
    return until([this, places, limit = room_.tree()->time() + LONGEST_LINE_S] {
        const CanvasStage& controls = *CanvasStage::of(room_);
        return (!controls.control_at(middle_ + places[0]) &&
                !controls.control_at(middle_ + places[1])) ||
               room_.tree()->time() > limit;
    });
}

// The way and the callback are taken by value, as the coroutine needs them across many frames. The
// way must hold at least one pair of positions; with only one, the fingers go down and up without
// moving.
Sequence QaChecks::two_fingers(std::vector<Pair> way, std::function<void()> looks) {
    constexpr int STEPS = 12;  // fingers never jump
    co_await room_is_free(way[0]);
    touch(0, way[0][0], true);
    touch(1, way[0][1], true);
    for (std::size_t i = 1; i < way.size(); ++i) {
        for (int step = 1; step <= STEPS; ++step) {
            // Each leg takes twelve frames. A finger going from -100 to -30 moves about 5.8 pixels
            // a frame, and the last step, with share 1, lands exactly on the next position.
            const float share = static_cast<float>(step) / STEPS;
            drag(0, lerp(way[i - 1][0], way[i][0], share));
            drag(1, lerp(way[i - 1][1], way[i][1], share));
            co_await frames(1);
        }
    }
    // Called while both fingers are still down, the only moment at which a caller can ask what the
    // gesture was taken for.
    if (looks)
        looks();
    touch(0, way.back()[0], false);
    touch(1, way.back()[1], false);
}

// Uses a finger number of its own, apart from 0 and 1 of the other gestures. A hidden or missing
// control is not touched at all, so it is the check after the tap that fails.
Sequence QaChecks::tap(Control* control) {
    constexpr int FINGER = 7;
    if (!control || !control->visible_in_tree())
        co_return;
    const Rect box = control->screen_rect();
    // The middle is taken off because touch() adds it again.
    const Vec2 at = box.position + box.size * 0.5f - middle_;
    touch(FINGER, at, true);
    co_await frames(1);
    touch(FINGER, at, false);
    co_await frames(1);
}

Sequence QaChecks::tap_thing(std::string id) {
    const Inspection::Entry* thing = inspection_.find_target(id);
    if (!thing || !thing->node)
        co_return;
    // Goes by where the camera stands at this moment, so a cut or a flight has to be over before
    // this is called.
    const Vec2 at = project(thing->node->to_global(thing->target.focus_point)) - middle_;
    touch(0, at, true);
    co_await frames(1);
    touch(0, at, false);
    co_await frames(1);
}

// The pose is applied at once instead of being left to the next frame, since callers read the
// camera or project points straight after.
void QaChecks::set_view(View view) {
    rig_.room_angles = view.angles;
    rig_.room_seat = view.seat;
    rig_.room_zoom = view.zoom;
    rig_.apply_pose(1.0f);
    middle_ = screen() * 0.5f;
}

bool QaChecks::in_picture(Vec3 point) const {
    const Vec2 at = project(point), size = screen();
    return at.x >= 0.0f && at.y >= 0.0f && at.x <= size.x && at.y <= size.y;
}

// An upright phone shows a part of the wide picture: all of the window's height.
bool QaChecks::window_in_picture() const {
    constexpr float SIDE = 1.412f, LOW = 0.9f, HIGH = 2.6f, PANE = -1.21f;
    // With the crop on, both sides fall together at 0, so only the height of the window on its
    // middle line is tested.
    const float side = rig_.crop_on() ? 0.0f : SIDE;
    return in_picture({-side, LOW, PANE}) && in_picture({side, LOW, PANE}) &&
           in_picture({-side, HIGH, PANE}) && in_picture({side, HIGH, PANE});
}

Vec3 QaChecks::crow() const {
    return room_.find<SpaceNode>("CrowAnchor")->global_position();
}

float QaChecks::ambient() const {
    return room_.find<EnvironmentNode>("LightingRig/WorldEnvironment")->environment.ambient_energy;
}

Sequence QaChecks::look_round() {
    set_view({});
    co_await frames(2);
    const Pair apart{Vec2{-100, 0}, Vec2{100, 0}};
    // The fingers open from 200 to about 304 pixels apart while their centre drifts from (0, 0) to
    // (60, 40). Zoom has to fall below 1, which is closer, and the drift must reach neither gaze
    // nor seat.
    const std::vector<Pair> pinch{apart, {Vec2{-90, 65}, Vec2{210, 15}}};
    co_await two_fingers(pinch);
    tell_(rig_.room_zoom < 1.0f, "two_finger_pinch_changes_zoom");
    tell_(near(rig_.room_angles, {}), "pinch_centroid_drift_never_turns_gaze");
    tell_(near(rig_.room_seat, {}), "pinch_centroid_drift_never_moves_seat");

    set_view({});
    // Both fingers move by (70, 35) and stay 200 pixels apart, so nothing in it asks for a zoom.
    const std::vector<Pair> slide{apart, {Vec2{-30, 35}, Vec2{170, 35}}};
    co_await two_fingers(slide);
    tell_(
        near(rig_.room_zoom, 1.0f) && near(rig_.room_angles, {}) && rig_.room_seat.length() > 0.01f,
        "parallel_two_finger_drag_moves_seat_without_turning_or_zooming");
    tell_(inspection_.active_id.empty() && !router_.touched(),
          "pinch_release_does_not_select_item");

    set_view({});
    rig_.pan_screen({80, 50});
    tell_(rig_.room_angles.x != 0.0f && rig_.room_angles.y != 0.0f, "room_angles_has_two_axes");

    // Beyond either end the view springs back to it.
    rig_.room_angles = {0.0f, 10.0f};
    // Time for the spring to bring the angle from far outside back to its limit. The eye is
    // compared too, because looking up or down must not lift or lower it.
    co_await seconds(1.0);
    const CameraRig::Pose up = rig_.desired_pose();
    tell_(near(rig_.room_angles.y, rig_.tuning.room_look_up, 0.002f) && direction(up).y > 0.2f &&
              near(up.eye, rig_.tuning.room_eye),
          "look_up_reaches_high_shelves_without_rising");
    rig_.room_angles.y = -10.0f;
    co_await seconds(1.0);
    const CameraRig::Pose down = rig_.desired_pose();
    tell_(near(rig_.room_angles.y, rig_.tuning.room_look_down, 0.002f) &&
              direction(down).y < -0.2f && near(down.eye, rig_.tuning.room_eye),
          "look_down_rotates_without_elevator_motion");
}

Sequence QaChecks::look_closely() {
    // Differs from the default in angles and zoom, so that the check of the back button can tell a
    // restored view from one that was merely reset.
    set_view({.angles = {0.1f, 0.05f}, .zoom = 0.95f});
    const View before = view();
    const Vec3 eye = rig_.camera->global_position();
    inspection_.activate("cup");
    co_await frames(1);
    // Where it was or, after a long frame, already there: never between.
    const Vec3 now = rig_.camera->global_position();
    tell_((rig_.hold_pose && near(now, eye)) || near(now, rig_.desired_pose().eye),
          "selection_cut_does_not_fly_across_room");
    co_await seconds(CUT_S);
    tell_(rig_.mode == CameraRig::Mode::OBJECT && direction(rig_.desired_pose()).y < -0.1f,
          "authored_object_view_looks_down");
    tell_(hud_.back->visible_in_tree() && hud_.previous->visible_in_tree() &&
              hud_.next->visible_in_tree(),
          "inspection_navigation_visible");

    // Leafing goes from one thing to the next, and round at the ends.
    const std::vector<std::string>& order = inspection_.navigation();
    // If the cup is missing, at equals the length of the order and between is false, which also
    // keeps the lookups at at - 1 and at + 1 from being made.
    const auto at = std::ranges::find(order, "cup") - order.begin();
    const bool between = at > 0 && at + 1 < std::ssize(order);
    co_await tap(hud_.previous);
    tell_(between && inspection_.active_id == order[at - 1], "previous_uses_order_index");
    co_await seconds(CUT_S);
    // Back to the cup first, then one further: with the cup at 2 the taps lead to 1, 2 and 3.
    co_await tap(hud_.next);
    co_await seconds(CUT_S);
    co_await tap(hud_.next);
    tell_(between && inspection_.active_id == order[at + 1], "next_uses_order_index");
    co_await seconds(CUT_S);
    inspection_.activate(order.front());
    co_await seconds(CUT_S);
    co_await tap(hud_.previous);
    tell_(inspection_.active_id == order.back(), "previous_wraps_first_to_last");
    co_await seconds(CUT_S);
    co_await tap(hud_.next);
    tell_(inspection_.active_id == order.front(), "next_wraps_last_to_first");
    co_await seconds(CUT_S);

    inspection_.activate("cup");
    co_await seconds(CUT_S);
    const Vec2 turned = rig_.focus_angles;
    const float zoom = rig_.focus_zoom;
    // Moves only the angles and zoom of the close-up. The room's own values are compared after the
    // way back, so a change that leaked into them would show.
    rig_.pan_screen({60, 50});
    rig_.zoom_by(1.15f);
    tell_(rig_.focus_angles != turned && rig_.focus_zoom < zoom, "inspection_pan_and_zoom");
    co_await tap(hud_.back);
    tell_(rig_.mode == CameraRig::Mode::ROOM && near(rig_.room_angles, before.angles) &&
              near(rig_.room_zoom, before.zoom),
          "back_restores_room_bookmark");
    co_await seconds(CUT_S);
    tell_(inspection_.active_id.empty() && !hud_.back->visible_in_tree(),
          "room_view_shows_no_close_up_buttons");
}

Sequence QaChecks::look_out() {
    tell_(std::ranges::count(inspection_.navigation(), "window") == 0 &&
              !room_.find("WindowUnit/InspectionArea"),
          "window_is_excluded_from_picking_and_object_sequence");
    const ButtonsById& buttons = room_.find<Household>("Gameplay")->ui->buttons;
    // The window's icon is expected to be visible only after this tap on the menu.
    co_await tap(buttons.at("menu").get());
    co_await seconds(CUT_S);
    Control* icon = buttons.at("window").get();
    tell_(icon->visible_in_tree() && inspection_.active_id.empty(),
          "window_icon_available_on_main_screen");
    // Taken before the window is entered. Size, turning policy, light and the crow's place are
    // compared with these, some of them again after the return.
    const Vec2 size = screen();
    const Device::Turn turns = device().allowed_turn();
    const float light = ambient();
    const Vec3 home = crow();
    co_await tap(icon);
    co_await seconds(0.85);
    tell_(screen() == size, "window_never_forces_screen_orientation");
    tell_(device().allowed_turn() == turns, "window_keeps_user_orientation_policy");
    tell_(rig_.mode == CameraRig::Mode::WINDOW && !hud_.previous->visible_in_tree() &&
              !hud_.next->visible_in_tree() && !icon->visible_in_tree(),
          "native_window_icon_enters_dedicated_focus_mode");
    // Under half of the light measured in the room, not a fixed value, so the lighting of the room
    // may change without touching this.
    tell_(ambient() < light * 0.5f, "window_metering_darkens_interior");
    tell_(window_in_picture(), "taller_window_fits_both_dimensions");

    const Vec3 eye = rig_.camera->global_position();
    rig_.focus_angles = {0.045f, 0.03f};
    rig_.apply_pose(1.0f);
    tell_(near(rig_.camera->global_position(), eye, 0.001f),
          "window_drag_turns_from_fixed_window_eye");
    rig_.focus_zoom = 0.85f;
    rig_.apply_pose(1.0f);
    tell_(near(rig_.camera->global_position(), eye, 0.001f),
          "window_pinch_changes_lens_without_orbit");
    // Set back before the pose is noted below, so that the comparison with the crow's arrival
    // starts from the plain view of the window.
    rig_.focus_angles = {};
    rig_.focus_zoom = 1.0f;

    const auto* perch = room_.find<SpaceNode>("WindowUnit/PerchAnchor");
    // Noted before the wait for the crow; if its flight had any say in the camera, the pose would
    // differ afterwards.
    const CameraRig::Pose still = rig_.desired_pose();
    // Ends on arrival or at the time limit, so it proves nothing by itself: the distance is tested
    // again after each use.
    const auto arrives = [this](Vec3 place) {
        return until([this, place, limit = room_.tree()->time() + CROW_WAY_S] {
            return near(crow(), place, 0.01f) || room_.tree()->time() > limit;
        });
    };
    co_await arrives(perch->global_position());
    tell_(near(crow(), perch->global_position(), 0.01f), "window_moves_crow_to_dark_frame");
    tell_(same(rig_.desired_pose(), still), "crow_movement_cannot_drive_window_camera");

    inspection_.return_to_room();
    co_await seconds(0.85);
    tell_(screen() == size, "return_from_window_keeps_current_orientation");
    tell_(near(ambient(), light, 0.001f) && !hud_.back->visible_in_tree(),
          "back_restores_lighting_and_room_ui");
    co_await arrives(home);
    tell_(near(crow(), home, 0.01f), "back_restores_crow");
}

Sequence QaChecks::touch_things() {
    set_view({});
    const Household& game = *room_.find<Household>("Gameplay");
    const Inspection::Entry& bird = *inspection_.find_target("crow");
    // The count before, so that one activation must add exactly one pop.
    const int pops = bird.feedback->activation_count();
    tell_(inspection_.target_at(project(bird.node->to_global(bird.target.focus_point))) == "crow",
          "crow_is_found_under_the_finger");
    inspection_.activate("crow");
    tell_(bird.feedback->activation_count() == pops + 1 && rig_.mode == CameraRig::Mode::ROOM,
          "crow_ray_pick_pops_without_leaving_room");
    co_await tap_thing("crow");
    co_await seconds(CUT_S);
    tell_(game.interactions->camera->following(), "crow_tap_brings_the_camera_to_it");
    game.interactions->camera->exit_follow();
    // The flight back gets two seconds, after which the camera must be within 2 mm of the room's
    // eye.
    co_await seconds(2.0);
    tell_(!game.interactions->camera->following() &&
              near(rig_.camera->global_position(), rig_.tuning.room_eye, 0.002f),
          "camera_comes_back_from_the_crow");
    game.ui->close_panel();
    co_await frames(2);

    const auto& lamp = *room_.find<LampSwitch>("Lamp/Controller");
    // Opening the close-up must leave the lamp as it is; only the tap on it there may switch it.
    const bool lit = lamp.is_on;
    inspection_.activate("lamp");
    tell_(lamp.is_on == lit, "browsing_does_not_trigger_item_action");
    // The lamp must stand at its close-up place before the tap, as its position on the screen is
    // worked out from the camera.
    co_await seconds(CUT_S);
    co_await tap_thing("lamp");
    tell_(lamp.is_on != lit, "lamp_action_works_with_shared_picking");
    inspection_.return_to_room();
    co_await seconds(CUT_S);

    // The window is not in the order of things to inspect, so a point on its pane is given in room
    // coordinates and touched by hand.
    const Vec2 window = project({0.0f, 1.55f, -1.21f}) - middle_;
    touch(0, window, true);
    co_await frames(1);
    touch(0, window, false);
    co_await frames(1);
    tell_(rig_.mode == CameraRig::Mode::ROOM, "tapping_window_does_not_enter_item_inspection");
}

Sequence QaChecks::shift_seat() {
    set_view({.angles = {0.15f, 0.1f}});
    const View first = view();
    const CameraRig::Pose pose = rig_.desired_pose();
    const Pair apart{Vec2{-100, 0}, Vec2{100, 0}};
    // It stays a slide beyond where a pinch would have begun.
    const std::vector<Pair> further{
        apart, {Vec2{-30, 40}, Vec2{170, 40}}, {Vec2{-30, 40}, Vec2{230, 40}}};
    bool slides = false;
    co_await two_fingers(further,
                         [&] { slides = router_.pair_intent() == GestureRouter::Intent::SEAT; });
    tell_(slides, "parallel_drag_locks_seat_intent");
    const Vec3 eye = rig_.desired_pose().eye;
    // The eye has to move, but only level: its height, the gaze and the zoom stay as they were.
    tell_(!near(eye, pose.eye) && near(eye.y, pose.eye.y) && near(rig_.room_angles, first.angles) &&
              near(rig_.room_zoom, 1.0f),
          "seat_drag_keeps_eye_height_gaze_and_lens");

    const Vec2 seat = rig_.room_seat;
    // The other way round: the first leg spreads the fingers from 200 to 300 pixels, the second
    // moves them on by (80, 30) without spreading. Once it is a pinch, that slide must not shift
    // the seat.
    const std::vector<Pair> wide{
        apart, {Vec2{-150, 30}, Vec2{150, 30}}, {Vec2{-70, 60}, Vec2{230, 60}}};
    co_await two_fingers(wide);
    tell_(
        near(rig_.room_seat, seat) && near(rig_.room_angles, first.angles) && rig_.room_zoom < 1.0f,
        "pinch_intent_never_switches_to_seat_pan");
    rig_.pan_screen({30, 20});
    tell_(near(rig_.room_seat, seat), "one_finger_turn_preserves_shifted_seat");

    // By now seat, gaze and zoom have all left their defaults, so the way back has something to
    // restore in each of them.
    const View kept = view();
    inspection_.activate("cup");
    co_await seconds(CUT_S);
    const CameraRig::Pose close = rig_.desired_pose();
    // Must not show in the close-up, nor reach the room's seat, which is compared after the
    // return.
    rig_.shift_seat_screen({500, 500});
    tell_(same(rig_.desired_pose(), close), "object_closeup_does_not_inherit_room_seat_drag");
    tell_(close.eye.y <= rig_.tuning.object_eye_ceiling + 0.001f &&
              close.eye.z <= rig_.tuning.object_eye_front + 0.001f,
          "object_focus_eye_stays_inside_room");
    inspection_.return_to_room();
    tell_(near(rig_.room_seat, kept.seat) && near(rig_.room_angles, kept.angles) &&
              near(rig_.room_zoom, kept.zoom),
          "back_restores_shifted_seat_gaze_and_zoom");
    co_await seconds(CUT_S);
    // Far more than any screen, so the seat must come to rest at its limits to the side and in
    // depth, with the eye still at its usual height.
    rig_.shift_seat_screen({100000, 100000});
    tell_(std::abs(rig_.room_seat.x) <= rig_.tuning.seat_side_limit + SAME &&
              std::abs(rig_.room_seat.y) <= rig_.tuning.seat_depth_limit + SAME &&
              near(rig_.desired_pose().eye.y, rig_.tuning.room_eye.y),
          "seat_motion_stops_at_safe_horizontal_boundaries");
}

// The crow's own place: a thin cloth, of which a close-up shows all, and the crow on it.
Sequence QaChecks::look_at_the_blanket() {
    constexpr float THIN = 0.008f, CROW_HEAD = 0.28f;
    const Inspection::Entry& entry = *inspection_.find_target("blanket");
    SpaceNode& blanket = *entry.node;
    // In the blanket's own space; corners go through to_global() before they are compared with the
    // room or the picture.
    const Box cloth = bounds_of(blanket);
    set_view({});
    rig_.focus_target(entry.target, *entry.node);  // a tap on it only answers
    co_await seconds(CUT_S);
    rig_.apply_pose(1.0f);
    bool whole = rig_.mode == CameraRig::Mode::OBJECT;
    // All four upper corners have to be in the picture, not just the middle of the cloth.
    for (const float x : {cloth.min.x, cloth.max.x})
        for (const float z : {cloth.min.z, cloth.max.z})
            whole &= in_picture(blanket.to_global({x, cloth.max.y, z}));
    const Vec3 feet = crow();
    tell_(whole && in_picture(feet + Vec3{0.0f, CROW_HEAD, 0.0f}),
          "blanket_closeup_frames_larger_patch_and_crow");
    inspection_.return_to_room();
    co_await seconds(CUT_S);

    tell_(near(cloth.size().x, 0.95f, 0.005f) && near(cloth.size().z, 0.58f, 0.005f) &&
              cloth.size().y < THIN,
          "imported_cloth_is_95_by_58_cm_and_thin");
    tell_(woven(blanket), "imported_cloth_has_uv_bound_hem_and_persistent_pattern");
    const Vec3 corner = blanket.to_global(cloth.max);
    // The feet may be 1.5 mm below the top of the cloth or up to 8 mm above it, which allows for
    // small differences without letting the crow float or sink visibly.
    tell_(feet.y > corner.y - 0.0015f && feet.y < corner.y + THIN, "crow_feet_rest_on_thin_cloth");
    tell_(corner.z < DESK_FRONT, "larger_blanket_stays_inside_front_desk_edge");
}

Sequence QaChecks::keep_within_limits() {
    set_view({.angles = {0.3f, 0.0f}});
    const Vec3 eye = rig_.tuning.room_eye;
    tell_(near(rig_.camera->global_position(), eye), "room_drag_never_translates_observer");
    // Two points straight ahead, 3 and 200 metres from the eye, must fall on the same spot of the
    // screen. With the head turned they lie away from the middle, so an eye that had moved aside
    // would pull them apart.
    tell_(distance(project(eye + Vec3{0, 0, -3}), project(eye + Vec3{0, 0, -200})) < 0.1f,
          "head_turn_has_natural_depth_independent_angular_motion");

    const CameraRig::Pose wide = rig_.desired_pose();
    // Only the lens may answer: the same pose with a smaller field of view.
    rig_.room_zoom = rig_.tuning.room_zoom_min;
    tell_(same(rig_.desired_pose(), wide) && rig_.desired_pose().fov < wide.fov,
          "room_pinch_preserves_entire_camera_pose");

    bool still = true, fixed = true, bounded = true;
    // Angles of 10 lie beyond every limit and are clamped, so this covers the corners and edges of
    // the range as well as views inside it, each at the closest and the widest zoom.
    for (const float pitch : {-10.0f, 0.2f, 10.0f}) {
        for (const float yaw : {-10.0f, 0.0f, 10.0f}) {
            const auto pose_at = [&](float zoom) {
                rig_.room_angles = {yaw, pitch};
                rig_.room_zoom = zoom;
                rig_.clamp_view();
                return rig_.desired_pose();
            };
            const CameraRig::Pose close = pose_at(0.0f), far = pose_at(10.0f);
            still &= same(close, far);
            fixed &= near(close.eye, eye);
            // The widest zoom may widen the field of view by less than 15 percent over the default
            // one.
            bounded &= close.fov < far.fov && far.fov / wide.fov < 1.15f;
        }
    }
    tell_(still, "pinch_never_pushes_or_rotates_camera_at_any_pitch");
    tell_(fixed, "observer_is_fixed_at_every_drag_boundary");
    tell_(bounded, "room_zoom_avoids_extreme_wide_angle");
    // The last round of the loop left both angles at their upper ends. Dragging on by thousands of
    // pixels must change nothing, so the order of the loop's values matters here.
    const Vec2 corner = rig_.room_angles;
    rig_.pan_screen({-10000, 10000});
    tell_(near(rig_.room_angles, corner), "drag_stops_at_boundary_without_recentering");
    // Nothing is awaited here; this makes the function a coroutine all the same, so that run() can
    // await it like its neighbours.
    co_return;
}

void QaChecks::frame_the_desk() {
    set_view({.zoom = rig_.tuning.room_zoom_max});
    // Shares of the screen's height, counted from the top: on a screen 900 pixels high the desk's
    // edge must lie between 630 and 864, and a point 8 cm below it must still be in the picture.
    const float edge = project({0.0f, DESK_TOP, DESK_FRONT}).y / screen().y;
    const float below = project({0.0f, DESK_TOP - 0.08f, DESK_FRONT}).y / screen().y;
    tell_(edge > 0.7f && edge < 0.96f && below < 1.0f,
          "overview_shows_desk_edge_and_a_small_strip_below");
    set_view({});
    const auto& blanket = *room_.find<SpaceNode>("ActivityBlanket");
    // 0.29 is half the cloth's depth of 0.58, so its middle has to lie at 0.477 - 0.07 - 0.29 =
    // 0.117.
    tell_(near(DESK_FRONT - (blanket.global_position().z + 0.29f), 0.07f, 0.001f),
          "activity_blanket_is_seven_cm_from_front_edge");
    // Only the middle 48 cm of the 95 cm cloth must fit, and only from side to side; its outer
    // parts may be cut off on a narrow screen.
    tell_(project(blanket.to_global({-0.24f, 0.013f, 0.0f})).x >= 0.0f &&
              project(blanket.to_global({0.24f, 0.013f, 0.0f})).x <= screen().x,
          "central_activity_patch_fits_initial_phone_width");
}
