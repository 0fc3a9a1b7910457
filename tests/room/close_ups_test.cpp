/*
 * Builds a furnished room in a scene tree, with camera rig, navigation buttons, inspection and
 * gesture router, and checks how things are shown close up. Tests open a target by its id or by a
 * tap, let frames pass, and then read the camera, the active id or the buttons. The active id
 * changes at once but the camera follows later, so checks of the picture have to wait. Time is
 * driven by the frames, so such waits are counts of frames and not real time.
 */
#include <gtest/gtest.h>

#include "core/input_coordinator.h"
#include "platform/device/clock.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/display_context.h"
#include "room/gesture_router.h"
#include "room/inspection.h"
#include "room/lamp_switch.h"
#include "room/navigation_hud.h"
#include "room/room_furniture.h"
#include "room/room_neighbours.h"
#include "room/room_targets.h"

namespace {

// What can be done with the tin here.
class Tool final : public CloseUpTool {
public:
    std::string icon() const override { return "water"; }
    bool spends_drop() const override { return true; }
    bool enabled(const std::string&) const override { return wait == 0; }
    int wait_s(const std::string&) const override { return wait; }
    // Keeps the id, so that a test can tell a press that got through from one that was refused.
    void run(const std::string& id) override { ran = id; }

    // Seconds still to wait. Only zero makes enabled() true; a test sets it to zero to free the
    // button.
    int wait = 75;
    std::string ran;
};

class Host final : public Node, public CloseUpHost {
public:
    bool closeup_switch_locked() const override { return locked; }

    // While this is true, navigate() has to leave the open target as it is, though activate() may
    // still open one.
    bool locked = false;
    Tool tool;
};

class CloseUps : public testing::Test {
protected:
    // The order matters: furnish() puts in the things that the lamp switch is attached to and that
    // read_room_targets() looks up, so both come after it. The host must exist before it can
    // answer for the tin, and its tool is passed as a pointer into it.
    void SetUp() override {
        Clock::start({.by_frames = true});
        tree.resize({1600, 1200}, {1600, 1200});
        room = &tree.root().make<SpaceNode>("Room");
        room->make<InputCoordinator>(InputCoordinator::NODE);
        display = &room->add(std::make_unique<DisplayContext>());
        furnish(*room, RoomArrangement::read());
        lamp = &room->find("Lamp")->add(std::make_unique<LampSwitch>());
        auto& crow = room->make<SpaceNode>("CrowAnchor").make<SpaceNode>("Crow");
        crow.make<SpaceNode>("Model");
        rig = &room->add(std::make_unique<CameraRig>());
        hud = &room->add(std::make_unique<NavigationHud>());
        inspection = &room->add(std::make_unique<Inspection>(read_room_targets(*room)));
        room->add(std::make_unique<GestureRouter>());
        host = &room->make<Host>("Gameplay");
        inspection->answer_for("tin", *host, {.tool = &host->tool});
        frames(3);
    }
    void frames(int count) {
        for (int i = 0; i < count; ++i) {
            // The clock goes first, so that whatever reads it during the frame gets this frame's
            // time.
            Clock::advance(1.0 / 60);
            tree.frame(1.0 / 60);
        }
    }
    // Press and release arrive with no frame between them; one frame follows, so a caller sees the
    // state right after the tap.
    void tap(Vec2 at) {
        for (const bool down : {true, false}) {
            InputEvent event{.kind = InputEvent::Kind::touch, .position = at, .pressed = down};
            tree.dispatch(event);
        }
        frames(1);
    }
    // Takes the focus point from the thing's own space through the room to the screen. The result
    // holds for the camera as it stands now, so ask again once the view has changed. The id must
    // be a registered one, as the result of the search is used unchecked.
    Vec2 place_of(std::string_view id) {
        const auto& entry = *inspection->find_target(id);
        return rig->camera->project(entry.node->to_global(entry.target.focus_point));
    }

    // Owns the nodes; the pointers below only refer to them and are set in SetUp().
    SceneTree tree;
    SpaceNode* room = nullptr;
    DisplayContext* display = nullptr;
    LampSwitch* lamp = nullptr;
    CameraRig* rig = nullptr;
    NavigationHud* hud = nullptr;
    Inspection* inspection = nullptr;
    Host* host = nullptr;
};

constexpr int CUT = 30;  // frames after which the picture stands

}  // namespace

TEST_F(CloseUps, ShowEveryThingWholeOnEveryScreen) {
    const struct {
        const char* name;
        bool phone;
        Vec2 size, turned;
    } screens[]{
        {"phone", true, {900, 1950}, {1950, 900}},
        {"phone sideways", true, {1950, 900}, {900, 1950}},
        {"tablet", false, {1600, 1200}, {1200, 1600}},
    };
    for (const auto& screen : screens) {
        display->phone = screen.phone;
        // Starting from the first, the steps below go on to the second and come round to the first
        // at the end, so the whole list is shown.
        inspection->activate(inspection->navigation().front());
        for (std::size_t i = 0; i < inspection->navigation().size(); ++i) {
            // The checks below leave the screen turned, so it is set upright again before the next
            // thing.
            tree.resize(screen.size, screen.size);
            inspection->navigate(1);
            frames(CUT);
            const std::string& id = inspection->active_id;
            SCOPED_TRACE(std::string(screen.name) + ": " + id);
            const Vec3 eye = rig->camera->global_position();
            EXPECT_LT(std::abs(eye.x), 1.78f);
            EXPECT_GT(eye.z, CloseUp::ROOM_BACK);
            EXPECT_LT(eye.z, 2.22f);

            const auto& entry = *inspection->find_target(id);
            // The box lies in the thing's own space, and its corners are carried into the room one
            // by one. If all eight are in the picture, so is everything between them, as a
            // projection keeps a box within the outline of its corners.
            const Box box =
                Box::around(entry.target.focus_point, entry.target.framing_size_override);
            for (const Vec2 size : {screen.size, screen.turned}) {  // also when the device turns
                tree.resize(size, size);
                frames(CUT);
                for (int corner = 0; corner < 8; ++corner) {
                    const Vec2 at = rig->camera->project(entry.node->to_global(box.corner(corner)));
                    // A corner may stick out by 2 % of the width, which is 18 pixels on the
                    // upright phone.
                    EXPECT_TRUE((Rect{{}, size}.grown(0.02f * size.x).contains(at)))
                        << at.x << " " << at.y << " of " << size.x << " " << size.y;
                }
            }
        }
    }
}

TEST_F(CloseUps, ACrowOnTheSillStaysInThePictureWhenThePhoneTurns) {
    constexpr Vec3 PERCH{-0.47f, 0.9f, -0.95f};
    display->phone = true;
    for (const Vec2 size : {Vec2{900, 1950}, Vec2{1950, 900}}) {
        tree.resize(size, size);
        // Only the first round opens the window. In the second the close-up is already there and
        // nothing but the screen has changed.
        if (rig->mode == CameraRig::Mode::ROOM)
            inspection->activate("window");
        frames(CUT);
        EXPECT_LT(rig->camera->project(PERCH).y, size.y);
    }
}

TEST_F(CloseUps, ReturnToWhereThePlayerSat) {
    // Angles, seat and zoom all differ from their usual values, so a return to the plain room view
    // would not pass for a return to this one.
    rig->room_angles = {0.11f, 0.07f};
    rig->room_seat = {0.1f, -0.03f};
    rig->room_zoom = 0.9f;
    frames(60);
    // Kept as a copy after a second of frames, when the camera has come to rest; a pose still in
    // motion could not be compared later.
    const Transform before = rig->camera->global_transform();

    tap(place_of("plant"));
    EXPECT_EQ(inspection->active_id, "plant");
    EXPECT_EQ(rig->camera->global_transform(), before) << "the picture goes dark first";
    tap({1100, 300});  // a hasty second one
    EXPECT_EQ(inspection->active_id, "plant");
    frames(CUT);
    EXPECT_TRUE(hud->back->visible_in_tree());

    // Turning and zooming belong to the thing they were done on: the next one must open with its
    // angles at zero.
    rig->pan_screen({300, -200});
    rig->zoom_by(1.3f);
    inspection->navigate(1);
    frames(CUT);
    EXPECT_EQ(rig->focus_angles, Vec2());

    InputEvent escape{.kind = InputEvent::Kind::key, .key = Key::escape, .pressed = true};
    tree.dispatch(escape);
    frames(CUT);
    EXPECT_EQ(inspection->active_id, "");
    EXPECT_LT(distance(rig->camera->global_position(), before.origin), 1e-4f);
    EXPECT_LT(distance(rig->camera->global_transform().basis.z, before.basis.z), 1e-4f);
    EXPECT_FALSE(hud->back->visible_in_tree());
}

TEST_F(CloseUps, OrbitAThingAndStayInTheRoom) {
    inspection->activate("poster_frame_01_3");  // on the right wall
    frames(CUT);
    const Vec3 home = rig->camera->global_position();
    for (int i = 0; i < 40; ++i) {
        // The first twenty drags add up to 800 pixels one way, the next twenty to 1600 the other,
        // so the view is pushed to both sides in height while it goes on turning sideways.
        rig->pan_screen({100, i < 20 ? 40.0f : -80.0f});
        frames(2);
        const Vec3 eye = rig->camera->global_position();
        ASSERT_LT(eye.x, 1.79f);
        ASSERT_GT(eye.z, CloseUp::ROOM_BACK - 0.01f);
    }
    // A camera that stood still would pass the checks above, so it must also have moved.
    EXPECT_GT(distance(rig->camera->global_position(), home), 0.3f);
}

TEST_F(CloseUps, LeafThroughWhatIsShownAndTouchNothing) {
    // A copy, so it still tells the old order and length after the list is refreshed below.
    const std::vector<std::string> order = inspection->navigation();
    ASSERT_GT(order.size(), 20u);
    inspection->activate(order.front());
    inspection->navigate(-1);
    EXPECT_EQ(inspection->active_id, order.back());  // though a tap on the tin keeps the view
    inspection->navigate(1);
    EXPECT_EQ(inspection->active_id, order.front());

    const bool lit = lamp->is_on;
    // Without the second argument the lamp is only shown; with true it is also switched. Leafing
    // must be of the first kind, or it would change the room.
    inspection->activate("lamp");
    EXPECT_EQ(lamp->is_on, lit);
    inspection->activate("lamp", true);
    EXPECT_NE(lamp->is_on, lit);

    inspection->return_to_room();
    // The plant's place is projected through the camera, so the picture has to be back in the room
    // first.
    frames(CUT);
    const Vec2 plant = place_of("plant");
    EXPECT_EQ(inspection->target_at(plant), "plant");
    room->find("plant")->set_visible(false);
    inspection->refresh_navigation();
    EXPECT_NE(inspection->target_at(plant), "plant");
    EXPECT_EQ(inspection->navigation().size(), order.size() - 1);

    // The lock is set before the cup is opened: it holds back navigate(), not activate().
    host->locked = true;
    inspection->activate("cup");
    inspection->navigate(1);
    EXPECT_EQ(inspection->active_id, "cup");
}

// The shade reaches far over the tray; the air below it is not the lamp.
TEST_F(CloseUps, TheTeapotBesideTheLampCanBeTapped) {
    tree.resize({1950, 900}, {1950, 900});
    frames(2);
    // This pixel is fixed, and so is valid only for the screen size set above.
    EXPECT_EQ(inspection->target_at({273, 540}), "shop_teapot_01");  // its shoulder
    EXPECT_EQ(inspection->target_at(place_of("lamp")), "lamp");
}

TEST_F(CloseUps, ADoubleTapOpensOneThing) {
    inspection->tap_screen(place_of("cup"));
    ASSERT_EQ(inspection->active_id, "cup");
    // No frame has passed since the first tap, so this one falls into the change and must be
    // dropped.
    inspection->tap_screen(place_of("tea_tray_01"));
    EXPECT_EQ(inspection->active_id, "cup");
    frames(30);
    inspection->tap_screen(place_of("tea_tray_01"));  // now the pot stands before it
    EXPECT_EQ(inspection->active_id, "shop_teapot_01");
}

TEST_F(CloseUps, ABlanketAnswersWithoutSinkingIntoTheDesk) {
    const auto& model = *room->find("ActivityBlanket")->find<SpaceNode>("Model");
    const Box cloth = bounds_of(model);
    // A corner of the cloth at rest, taken before the blanket is touched; its height is the level
    // that nothing may sink below.
    const Vec3 lies = model.to_global(cloth.min);
    inspection->activate("blanket", true);
    float moved = 0.0f;
    for (int i = 0; i < 20; ++i) {
        frames(1);
        // The greatest distance is kept, as the cloth may be back in its place by the last frame.
        moved = std::max(moved, (model.to_global(cloth.min) - lies).length());
        // A tilt can lower any of the corners, so all eight are checked, with a millimetre to
        // spare.
        for (int corner = 0; corner < 8; ++corner)
            EXPECT_GT(model.to_global(cloth.corner(corner)).y, lies.y - 0.001f);
    }
    EXPECT_GT(moved, 0.005f);
}

TEST_F(CloseUps, OfferWhatCanBeDoneWithTheThing) {
    inspection->activate("cup");
    frames(2);
    EXPECT_FALSE(hud->primary->visible_in_tree());
    // Two steps back from the cup lie the tin in the navigation order; the check that follows
    // guards this.
    inspection->navigate(-1);
    inspection->navigate(-1);
    EXPECT_EQ(inspection->active_id, "tin");
    frames(2);
    EXPECT_TRUE(hud->primary->visible_in_tree());
    EXPECT_TRUE(hud->price->visible_in_tree());
    EXPECT_EQ(hud->countdown->text(), "1:15");
    // The button is in sight but the tool still waits, so the press must not reach run().
    hud->primary->press();
    EXPECT_EQ(host->tool.ran, "");
    host->tool.wait = 0;
    frames(2);
    EXPECT_FALSE(hud->countdown->visible_in_tree());
    hud->primary->press();
    EXPECT_EQ(host->tool.ran, "tin");

    hud->set_only_back(true);  // a focus session
    EXPECT_FALSE(hud->primary->visible_in_tree());
    EXPECT_FALSE(hud->next->visible_in_tree());
    EXPECT_TRUE(hud->back->visible_in_tree());
}
