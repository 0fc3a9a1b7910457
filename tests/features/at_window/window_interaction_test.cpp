#include "features/at_window/window_interaction.h"

#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/edit_mode/edit_mode.h"
#include "features/gameplay/gameplay.h"
#include "features/window/curtain.h"
#include "features/window/curtain_wind.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "scenes/main_scene.h"
#include "sky/outside_vista.h"

using Kind = WindowInteraction::Kind;

namespace {

constexpr WindowInteraction::Part LEFT_SASH{Kind::SASH, true}, RIGHT_SASH{Kind::SASH, false},
    LEFT_CURTAIN{Kind::CURTAIN, true};

// The real room on a sunny noon.
class WindowTest : public testing::Test {
protected:
    WindowTest() {
        Clock::start({.by_frames = true, .set_start = true, .start_unix = 1780200000.0});
        Arguments tool = given;
        tool.tool_run = true;
        tool.user = {"--qa", "--gameplay-qa", "--weather=Sunny"};
        set_arguments(tool);
        Files().remove_all(user_path("profiles/qa"));
        open();
    }
    ~WindowTest() override {
        set_arguments(given);
        Clock::start({});
    }

    void open() {
        tree.reset();
        tree = std::make_unique<SceneTree>();
        tree->root().make<CanvasStage>("CanvasStage");
        tree->resize({1600, 900}, {1600, 900});
        room = &tree->root().add(make_main_scene());
        pass(1.5f);
        window = room->find<WindowInteraction>("Gameplay/WindowInteraction");
    }
    void pass(float seconds) {
        for (float left = seconds; left > 0.0f; left -= 1.0f / 30) {
            Clock::advance(1.0 / 30);
            tree->frame(1.0 / 30);
        }
    }
    [[nodiscard]] Vec2 seen(Vec3 at) const { return SpaceWorld::main(*tree).camera()->project(at); }
    [[nodiscard]] Vec2 curtain_point(bool left) const {
        const Curtain& drawn = *room->find<CurtainWind>("CurtainWind")->curtain(left);
        return seen(drawn.area().global_position() + Vec3{0, 0.3f, 0});
    }

    const Arguments given = arguments();
    std::unique_ptr<SceneTree> tree;
    Node* room = nullptr;
    WindowInteraction* window = nullptr;
};

}  // namespace

TEST_F(WindowTest, LooksAfterItselfUntilThePlayerTouchesIt) {
    pass(3.0f);
    EXPECT_GT(window->open_amount(), 0.5f) << "a dry day";
    room->find<OutsideVista>("OutsideVista")->set_weather("Rain", true);
    pass(3.0f);
    EXPECT_EQ(window->open_amount(), 0.0f);

    ASSERT_TRUE(window->save_amount(RIGHT_SASH, 1.0f));
    pass(2.0f);
    EXPECT_EQ(window->current(RIGHT_SASH), 1.0f) << "rain or not: the player wants it";
    EXPECT_EQ(window->current(LEFT_SASH), 0.0f);
    open();
    EXPECT_EQ(window->current(RIGHT_SASH), 1.0f) << "also after a restart";
}

TEST_F(WindowTest, ACurtainFollowsTheFingerAndIsKept) {
    const Vec2 start = curtain_point(true);
    ASSERT_EQ(window->part_at(start), LEFT_CURTAIN);

    window->begin_pointer(start);
    EXPECT_TRUE(window->drag_pointer(start + Vec2{2, 0})) << "held, and nothing moves yet";
    EXPECT_EQ(window->current(LEFT_CURTAIN), 0.0f);
    EXPECT_FALSE(window->drag_pointer(start + Vec2{8, 40})) << "up or down is meant for the view";
    EXPECT_FALSE(window->end_pointer(false));

    window->begin_pointer(start);
    EXPECT_TRUE(window->drag_pointer(start + Vec2{120, 0}));
    const float drawn = window->current(LEFT_CURTAIN);
    EXPECT_GT(drawn, 0.1f);
    EXPECT_TRUE(window->end_pointer(true)) << "a call came in";
    EXPECT_EQ(window->current(LEFT_CURTAIN), 0.0f) << "it goes back";

    window->begin_pointer(start);
    window->drag_pointer(start + Vec2{120, 0});
    EXPECT_TRUE(window->end_pointer(false));
    pass(0.5f);
    open();
    EXPECT_NEAR(window->current(LEFT_CURTAIN), drawn, 1e-3f);
}

TEST_F(WindowTest, ARefusedSavePutsThePartBack) {
    GameSession& session = *room->find<GameSession>("GameSession");
    session.read_only = true;
    EXPECT_TRUE(window->tap(curtain_point(false))) << "the touch was the window's all the same";
    pass(2.0f);
    EXPECT_EQ(window->current({Kind::CURTAIN, false}), 0.0f);
}

TEST_F(WindowTest, ASashIsHeldByItsHandleWhileThePlayerLooksOut) {
    ASSERT_TRUE(window->save_amount(LEFT_SASH, 0.0f));
    pass(2.0f);
    const SpaceNode& handle = *room->find_below<SpaceNode>("Handle_left");
    const auto pull = [&] {
        const Vec2 start = seen(handle.global_position());
        window->begin_pointer(start);
        const bool taken = window->drag_pointer(start - Vec2{200, 0});
        const bool held = window->has_pointer();
        return taken && held;
    };
    EXPECT_FALSE(pull()) << "from across the room that turns the view";
    window->end_pointer(true);

    room->find<Inspection>("Inspection")->enter_window_focus();
    pass(2.5f);
    EXPECT_LT(SpaceWorld::main(*tree).camera()->global_position().z, 2.15f) << "within the room";
    EXPECT_TRUE(pull());
    EXPECT_GT(window->current(LEFT_SASH), 0.1f);
    const float hand = seen(handle.global_position()).x;
    EXPECT_TRUE(window->end_pointer(false));
    EXPECT_NEAR(seen(handle.global_position()).x, hand, 2.0f)
        << "it stays where the finger left it";
}

TEST_F(WindowTest, CallsNoCrowAwayThatHasJustSettled) {
    CrowBehavior& crow = *room->find<CrowBehavior>("CrowBehavior");
    const Vec3 perch = room->find<SpaceNode>("WindowUnit/PerchAnchor")->global_position();
    const auto wait = [&](double seconds) {
        for (; seconds > 0.0; seconds -= 0.1) {
            crow.brain->left = 60.0f;  // it has no plans of its own
            Clock::advance(0.1);
            tree->frame(0.1);
        }
    };
    ASSERT_GT(window->open_amount(), 0.1f);
    crow.brain->enabled = true;
    const Vec3 place = crow.spots->get_spot("desk.left")->global_position();
    crow.move_to(place);
    wait(120.0);
    EXPECT_LT(distance(crow.position(), place), 0.05f);
    crow.brain->calm = false;
    wait(120.0);
    EXPECT_LT(distance(crow.position(), perch), 0.05f);
}

TEST_F(WindowTest, TheCrowSitsDownAtTheWindowAndThePlayerBesideIt) {
    CrowBehavior& crow = *room->find<CrowBehavior>("CrowBehavior");
    const Vec3 perch = room->find<SpaceNode>("WindowUnit/PerchAnchor")->global_position();
    crow.brain->enabled = true;
    window->find<WindowWatch>("WindowWatch")->begin();
    EXPECT_TRUE(window->watching_with_crow());
    EXPECT_FALSE(crow.brain->enabled) << "it stays";
    for (int s = 0; s < 20 && !crow.seated(); ++s)
        pass(1.0f);
    EXPECT_TRUE(crow.seated());
    EXPECT_LT(distance(crow.position(), perch), 0.05f);
    const Transform& eye = SpaceWorld::main(*tree).camera()->global_transform();
    EXPECT_LT(distance(eye.origin, perch), 1.8f);
    EXPECT_LT((-eye.basis.z).z, -0.7f) << "both look out";

    ASSERT_TRUE(room->find<Gameplay>("Gameplay")->end_activity());
    EXPECT_FALSE(window->watching_with_crow());
    EXPECT_TRUE(crow.brain->enabled);
    pass(2.0f);
    EXPECT_EQ(room->find<CameraRig>("CameraRig")->mode, CameraRig::Mode::ROOM);
}

TEST_F(WindowTest, WhoTakesTheCrowFromTheWindowGivesItBack) {
    const CrowBehavior& crow = *room->find<CrowBehavior>("CrowBehavior");
    crow.brain->enabled = true;
    window->find<WindowWatch>("WindowWatch")->begin();
    pass(1.0f);
    tree->notify(Notice::paused);
    tree->notify(Notice::resumed);
    pass(1.0f);
    EXPECT_TRUE(window->watching_with_crow()) << "the app was away for a moment";

    EditMode& arranging = *room->find<Gameplay>("Gameplay")->edit_mode;
    arranging.begin();
    pass(2.0f);
    EXPECT_FALSE(window->watching_with_crow());
    EXPECT_FALSE(crow.brain->enabled) << "it waits until the room is arranged";
    arranging.end();
    EXPECT_TRUE(crow.brain->enabled);
    EXPECT_EQ(room->find<CameraRig>("CameraRig")->mode, CameraRig::Mode::ROOM);
    EXPECT_FALSE(room->find<CameraRig>("CameraRig")->hold_pose);
}
