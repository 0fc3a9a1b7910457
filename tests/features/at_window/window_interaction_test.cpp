/*
 * Works the sashes and curtains through save_amount, taps and drags, and looks at what the camera,
 * the crow and the saved layout make of it. Amounts run from 0 to 1, and current gives what is
 * shown now. That can differ from what is kept: a part glides to its new amount, and a close look
 * or the crow can hold a curtain aside. So the tests run on for a while before they read a settled
 * value. Reopening the room calls for a fresh window pointer.
 */
#include "features/at_window/window_interaction.h"

#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/edit_mode/edit_mode.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/window/curtain.h"
#include "features/window/curtain_wind.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/room_solids.h"
#include "sky/outside_vista.h"
#include "support/camera_log.h"
#include "support/played_room.h"

using Kind = WindowInteraction::Kind;

namespace {

// For a sash 1 is wide open, but for a curtain 1 is fully drawn, so 0 is a shut sash or a curtain
// out of the way. The flag is true for the left side.
constexpr WindowInteraction::Part LEFT_SASH{Kind::SASH, true}, RIGHT_SASH{Kind::SASH, false},
    LEFT_CURTAIN{Kind::CURTAIN, true};

// The real room on a sunny noon.
class WindowTest : public testing::Test, protected PlayedRoom {
protected:
    WindowTest()
        : PlayedRoom({.switches = {"--qa", "--gameplay-qa", "--weather=Sunny"},
                      .tool_run = true,
                      .screen = {1600.0f, 900.0f},
                      .frame_s = 1.0 / 30,
                      .start_unix = 1780200000}) {
        run(1.5);
    }

    void reopen() {
        open_again();
        run(1.5);
        window = gameplay->find<WindowInteraction>("WindowInteraction");
    }
    // Worked out from the present camera at each call, so a test that turns the view has to ask
    // again.
    [[nodiscard]] Vec2 curtain_point(bool left) const {
        const Curtain& drawn = *room->find<CurtainWind>("CurtainWind")->curtain(left);
        return on_screen(drawn.area().global_position() + Vec3{0, 0.3f, 0});
    }

    // Set once the base class has built the room and before the constructor's body runs the first
    // 1.5 s.
    WindowInteraction* window = gameplay->find<WindowInteraction>("WindowInteraction");
};

}  // namespace

TEST_F(WindowTest, DrawnCurtainsMakeWayForACloseLook) {
    ASSERT_TRUE(window->save_amount(LEFT_CURTAIN, 1.0f));
    run(1.5);
    // The close look moves the curtain aside without touching the kept amount, so it is drawn
    // again as soon as the look goes elsewhere.
    gameplay->inspection->activate("herb_lavender");
    run(1.5);
    EXPECT_EQ(window->current(LEFT_CURTAIN), 0.0f);
    gameplay->inspection->activate("snow_globe");  // on the desk
    run(1.5);
    EXPECT_EQ(window->current(LEFT_CURTAIN), 1.0f);
}

TEST_F(WindowTest, NoGatheredCurtainHangsBeforeWhatIsSeenClosely) {
    constexpr float SWAYS_M = 0.03f;
    gameplay->inspection->activate("herb_basil");
    run(1.5);
    const Vec3 eye = gameplay->inspection->rig().camera->global_position();
    const Vec3 leaves = gameplay->inspection->find_target("herb_basil")->node->to_global(UP * 0.1f);
    // The line ends half way to the leaves, so what stands close around the herb does not count.
    // The last argument leaves room for cloth that sways.
    EXPECT_FALSE(
        room->find_below<RoomSolids>("RoomSolids")->between(eye, lerp(eye, leaves, 0.5f), SWAYS_M));
}

TEST_F(WindowTest, NoCurtainIsDrawnOverTheEyeOfWhoHasGoneRoundAThing) {
    CameraRig& rig = gameplay->inspection->rig();
    gameplay->inspection->activate("plant");
    run(1.5);
    for (int i = 0; i < 120; ++i) {
        rig.pan_screen({-25.0f, 6.0f});
        run(1.0 / 30);
    }
    // Makes sure that the 120 pans really brought the eye round to the window's side. From the
    // room's side the check below would say little.
    ASSERT_LT(rig.camera->global_position().z, -0.7f) << "it looks from the window";
    ASSERT_TRUE(window->save_amount(LEFT_CURTAIN, 1.0f));
    CameraLog log;
    // The cloth must miss the eye on its whole way and not just at the end, so the camera is
    // logged every 0.05 s for 3 s.
    for (int i = 0; i < 60; ++i) {
        run(0.05);
        log.see(rig, tree->time(), 0.05f, true);
    }
    EXPECT_EQ(log.inside, 0) << log.inside_what;
}

TEST_F(WindowTest, InACloseLookASwipeLeavesTheCurtainAlone) {
    const auto swiped = [&] {
        const Vec2 at = curtain_point(true);
        window->begin_pointer(at);
        const bool took = window->drag_pointer(at + Vec2{80, 0});
        // Ended as cancelled, so the first swipe leaves no drawn curtain for the second.
        window->end_pointer(true);
        return took;
    };
    EXPECT_TRUE(swiped());
    gameplay->inspection->activate("herb_lavender");
    run(1.5);
    EXPECT_FALSE(swiped()) << "it goes round the thing";
}

TEST_F(WindowTest, ADrawnCurtainLeavesTheCrowToBeSeen) {
    ASSERT_TRUE(window->save_amount(LEFT_CURTAIN, 1.0f));
    run(1.5);
    EXPECT_EQ(window->current(LEFT_CURTAIN), 1.0f);
    CrowBehavior& crow = *gameplay->behavior;
    const Vec3 before = crow.position();
    // The crow is put on the perch without a flight. The curtain gives way about half, while the
    // kept amount stays 1, which is why it closes again when the crow is put back.
    crow.anchor->set_global_position(
        room->find<SpaceNode>("WindowUnit/PerchAnchor")->global_position());
    run(1.5);
    EXPECT_GT(window->current(LEFT_CURTAIN), 0.3f) << "only as far as it must";
    EXPECT_LT(window->current(LEFT_CURTAIN), 0.7f);
    crow.anchor->set_global_position(before);
    run(1.5);
    EXPECT_EQ(window->current(LEFT_CURTAIN), 1.0f);
    window->find<WindowWatch>("WindowWatch")->begin();
    run(1.5);
    EXPECT_EQ(window->current(LEFT_CURTAIN), 0.0f) << "both look out";
    // An amount saved during the watch is shown at once, though the one saved before it was held
    // down to 0.
    ASSERT_TRUE(window->save_amount(LEFT_CURTAIN, 0.8f));
    run(1.5);
    EXPECT_NEAR(window->current(LEFT_CURTAIN), 0.8f, 1e-4f) << "it obeys a hand all the same";
}

TEST_F(WindowTest, LooksAfterItselfUntilThePlayerTouchesIt) {
    run(3.0);
    EXPECT_GT(window->open_amount(), 0.5f) << "a dry day";
    ASSERT_TRUE(window->save_amount(LEFT_CURTAIN, 1.0f)) << "that leaves the sashes alone";
    room->find<OutsideVista>("OutsideVista")->set_weather("Rain", true);
    run(3.0);
    EXPECT_EQ(window->open_amount(), 0.0f);

    // Until a sash is saved the weather moves them, and saving a curtain does not end that. Now
    // the right sash stays open in the rain, and the left one stays shut.
    ASSERT_TRUE(window->save_amount(RIGHT_SASH, 1.0f));
    run(2.0);
    EXPECT_EQ(window->current(RIGHT_SASH), 1.0f) << "rain or not: the player wants it";
    EXPECT_EQ(window->current(LEFT_SASH), 0.0f);
    reopen();
    EXPECT_EQ(window->current(RIGHT_SASH), 1.0f) << "also after a restart";
    EXPECT_EQ(window->current(LEFT_CURTAIN), 1.0f);
}

TEST_F(WindowTest, ACurtainFollowsTheFingerAndIsKept) {
    const Vec2 start = curtain_point(true);
    ASSERT_EQ(window->part_at(start), LEFT_CURTAIN);

    window->begin_pointer(start);
    // A move of 2 is too short to shift the cloth, but the window keeps the pointer. At 8 across
    // and 40 down the move is mainly upright, so the window lets go and the end of the touch has
    // nothing to keep.
    EXPECT_TRUE(window->drag_pointer(start + Vec2{2, 0})) << "held, and nothing moves yet";
    EXPECT_EQ(window->current(LEFT_CURTAIN), 0.0f);
    EXPECT_FALSE(window->drag_pointer(start + Vec2{8, 40})) << "up or down is meant for the view";
    EXPECT_FALSE(window->end_pointer(false));
    window->begin_pointer(start);
    // The left curtain is drawn by a move to the right. At 0 it cannot go further left, so this
    // drag is not taken.
    EXPECT_FALSE(window->drag_pointer(start - Vec2{40, 0})) << "nor is it any more open than that";
    EXPECT_FALSE(window->end_pointer(false));

    window->begin_pointer(start);
    EXPECT_TRUE(window->drag_pointer(start + Vec2{120, 0}));
    const float drawn = window->current(LEFT_CURTAIN);
    EXPECT_GT(drawn, 0.1f);
    // True means cancelled: the drag still counts as the window's, but its amount is not kept. The
    // curtain is still above 0.1 right after it and needs some time to get back to 0.
    EXPECT_TRUE(window->end_pointer(true)) << "a call came in";
    EXPECT_GT(window->current(LEFT_CURTAIN), 0.1f);
    run(1.0);
    EXPECT_EQ(window->current(LEFT_CURTAIN), 0.0f) << "it goes back, and does not leap";

    // The tap sets the curtain going, and the touch 0.3 s later catches it on the way. The small
    // drag must go on from there and not throw it back to a lesser amount.
    window->tap(start);
    run(0.3);
    window->begin_pointer(start);
    run(0.2);
    const float on_its_way = window->current(LEFT_CURTAIN);
    window->drag_pointer(start + Vec2{8, 0});
    EXPECT_GE(window->current(LEFT_CURTAIN), on_its_way) << "taken from where it is";
    window->end_pointer(true);
    // Puts the curtain back to 0, so that the last drag starts just as the cancelled one did.
    ASSERT_TRUE(window->save_amount(LEFT_CURTAIN, 0.0f));
    run(1.0);

    window->begin_pointer(start);
    window->drag_pointer(start + Vec2{120, 0});
    EXPECT_TRUE(window->end_pointer(false));
    run(0.5);
    reopen();
    // The same start and the same 120 as in the cancelled drag must give the same amount, now kept
    // over a restart.
    EXPECT_NEAR(window->current(LEFT_CURTAIN), drawn, 1e-3f);
}

TEST_F(WindowTest, ADrawnCurtainHidesWhatStandsBehindItFromTheFinger) {
    const Vec2 plant = point_of("herb_thyme");
    ASSERT_EQ(gameplay->inspection->target_at(plant), "herb_thyme");
    for (const bool left : {true, false})
        window->save_amount({Kind::CURTAIN, left}, 1.0f);
    run(3.0);
    // The very point that found the herb finds nothing once the cloth hangs before it.
    EXPECT_EQ(gameplay->inspection->target_at(plant), "");
}

TEST_F(WindowTest, ADrawnCurtainDoesNotBlowThroughWhatStandsBeforeIt) {
    const Visual& cloth = *room->find_below<Visual>("Cloth_left");
    // Reads the number the cloth is drawn with. With the plant in its way it stays below 0.03
    // although the sash is wide open; once the plant is hidden the wind takes it past 0.05.
    const auto billow = [&] { return cloth.instance().number("billow"); };
    ASSERT_TRUE(window->save_amount(LEFT_SASH, 1.0f));
    ASSERT_TRUE(window->save_amount(LEFT_CURTAIN, 1.0f));
    run(8.0);
    EXPECT_LT(billow(), 0.03f);
    gameplay->inspection->find_target("plant")->node->set_visible(false);
    run(3.0);
    EXPECT_GT(billow(), 0.05f);
}

TEST_F(WindowTest, WearsAnotherFrameFromTheShop) {
    ShopService& shop = *gameplay->shop;
    Json wallet = gameplay->session->section("wallet");
    wallet.set("peanuts", 100);
    ASSERT_TRUE(gameplay->session->commit_sections({{"wallet", wallet}}));
    constexpr const char* WHOLE = "casement_window_02_b";
    const auto has_bars = [this] { return room->find_below<Visual>("SashBar_left")->visible(); };
    EXPECT_TRUE(has_bars());
    ASSERT_TRUE(shop.purchase(WHOLE).ok);
    ASSERT_TRUE(shop.set_window_frame(WHOLE).ok);
    run(2.0);
    EXPECT_FALSE(has_bars());
    EXPECT_EQ(window->open_amount(), 0.0f) << "a new frame is handed over shut";
    ASSERT_TRUE(window->save_amount(LEFT_SASH, 1.0f));
    reopen();
    EXPECT_FALSE(has_bars());
    EXPECT_EQ(window->current(LEFT_SASH), 1.0f);

    // Asks gameplay for the shop again, since the reference above was taken before the room was
    // reopened.
    ASSERT_TRUE(gameplay->shop->set_window_frame("fixed").ok);
    run(2.0);
    EXPECT_EQ(window->open_amount(), 0.0f);
    // A fixed frame refuses an amount for its sashes by returning false, while the curtains still
    // take theirs.
    EXPECT_FALSE(window->save_amount(LEFT_SASH, 1.0f)) << "this one does not open";
    EXPECT_TRUE(window->save_amount(LEFT_CURTAIN, 1.0f));
}

// Two fingers that know no order, a turned device, calls, refused saves.
TEST_F(WindowTest, ShowsWhatIsKeptAfterAHastyHand) {
    // The fixed seed gives the same 400 steps in each run, so a failure can be played again.
    Random chance(24);
    ASSERT_TRUE(window->save_amount(LEFT_SASH, 0.5f));
    const auto somewhere = [&] {
        return on_screen({chance.range(-1.5f, 1.5f), chance.range(1.0f, 2.3f), -1.0f});
    };
    for (int step = 0; step < 400; ++step) {
        // One number in 20 picks the step: 0 to 4 touch, 5 to 11 drag, 12 to 15 lift, 16 turns the
        // screen, 17 pauses and resumes, 18 goes to the window and 19 comes back. The finger is
        // drawn apart from it, so drags and lifts also come from a finger that is not down.
        const int finger = chance.whole(0, 1), what = chance.whole(0, 19);
        // Drawn anew for each step, so about one in six meets a session that takes no saves.
        gameplay->session->read_only = chance.whole(0, 5) == 0;
        if (what < 5) {
            touch(somewhere(), true, finger);
        } else if (what < 12) {
            InputEvent moved{
                .kind = InputEvent::Kind::drag, .position = somewhere(), .pressed = true};
            moved.index = finger;
            tree->dispatch(moved);
        } else if (what < 16) {
            touch(somewhere(), false, finger);
        } else if (what == 16) {
            const Vec2 size = tree->content_size();
            tree->resize({size.y, size.x}, {size.y, size.x});
        } else if (what == 17) {
            tree->notify(Notice::paused);
            tree->notify(Notice::resumed);
        } else if (what == 18) {
            room->find<Inspection>("Inspection")->enter_window_focus();
        } else {
            room->find<Inspection>("Inspection")->return_to_room();
        }
        run(chance.range(0.0f, 0.3f));
    }
    // Saving works again before both fingers are lifted. Whatever was refused or broken off on the
    // way, all four parts must then come to rest within 0.0001 of the kept layout.
    gameplay->session->read_only = false;
    for (const int finger : {0, 1})
        touch(somewhere(), false, finger);
    run(3.0);
    EXPECT_FALSE(window->has_pointer());
    const Json kept = gameplay->session->section("layout")["window"];
    for (const bool left : {true, false}) {
        const char* side = left ? "left" : "right";
        EXPECT_NEAR(window->current({Kind::SASH, left}), kept["open"][side].to_float(), 1e-4f);
        EXPECT_NEAR(window->current({Kind::CURTAIN, left}), kept["curtains"][side].to_float(),
                    1e-4f);
    }
}

TEST_F(WindowTest, ARefusedSavePutsThePartBack) {
    GameSession& session = *gameplay->session;
    session.read_only = true;
    // A tap returns true when the window took the touch, not when the amount was saved. Two
    // seconds later the curtain must be at its old 0.
    EXPECT_TRUE(window->tap(curtain_point(false))) << "the touch was the window's all the same";
    run(2.0);
    EXPECT_EQ(window->current({Kind::CURTAIN, false}), 0.0f);
}

TEST_F(WindowTest, ASashIsHeldByItsHandleWhileThePlayerLooksOut) {
    // On a dry day the sashes open by themselves, so the left one is shut by hand before it is
    // pulled.
    ASSERT_TRUE(window->save_amount(LEFT_SASH, 0.0f));
    run(2.0);
    const SpaceNode& handle = *room->find_below<SpaceNode>("Handle_left");
    // Leaves the finger down, so whoever calls it has to end the pointer: the first time as
    // cancelled, the second time for good.
    const auto pull = [&] {
        const Vec2 start = on_screen(handle.global_position());
        window->begin_pointer(start);
        const bool taken = window->drag_pointer(start - Vec2{200, 0});
        const bool held = window->has_pointer();
        return taken && held;
    };
    EXPECT_FALSE(pull()) << "from across the room that turns the view";
    window->end_pointer(true);

    room->find<Inspection>("Inspection")->enter_window_focus();
    run(2.5);
    EXPECT_LT(SpaceWorld::main(*tree).camera()->global_position().z, 2.15f) << "within the room";
    ASSERT_TRUE(until([&] { return !gameplay->behavior->is_moving(); }));
    EXPECT_TRUE(pull());
    EXPECT_GT(window->current(LEFT_SASH), 0.1f);
    // Measured just before the finger lifts. The handle may move by less than 2 on the screen when
    // it does, so letting go must not make the sash jump.
    const float hand = on_screen(handle.global_position()).x;
    EXPECT_TRUE(window->end_pointer(false));
    EXPECT_NEAR(on_screen(handle.global_position()).x, hand, 2.0f)
        << "it stays where the finger left it";
    run(0.5);
    EXPECT_TRUE(gameplay->director->bubble->is_showing()) << "the crow has a word for fresh air";
}

TEST_F(WindowTest, CallsNoCrowAwayThatHasJustSettled) {
    CrowBehavior& crow = *room->find<CrowBehavior>("CrowBehavior");
    const Vec3 perch = room->find<SpaceNode>("WindowUnit/PerchAnchor")->global_position();
    const auto wait = [&](double seconds) {
        for (; seconds > 0.0; seconds -= 0.1) {
            // Set back to 60 before every 0.1 s, so it cannot run out during the wait.
            crow.brain->left = 60.0f;  // it has no plans of its own
            run(0.1);
        }
    };
    ASSERT_GT(window->open_amount(), 0.1f);
    crow.brain->enabled = true;
    const Vec3 place = crow.spots->get_spot("desk.left")->global_position();
    crow.move_to(place);
    wait(120.0);
    EXPECT_LT(distance(crow.position(), place), 0.05f);
    // This is all that changes between the two waits of 120 s. Before it the crow stays on the
    // desk though the window is open, after it the crow goes to the perch.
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
    // The watch switches the brain off by itself, and ending the activity has to switch it on
    // again.
    EXPECT_FALSE(crow.brain->enabled) << "it stays";
    for (int s = 0; s < 20 && !crow.seated(); ++s)
        run(1.0);
    EXPECT_TRUE(crow.seated());
    EXPECT_LT(distance(crow.position(), perch), 0.05f);
    const Transform& eye = SpaceWorld::main(*tree).camera()->global_transform();
    EXPECT_LT(distance(eye.origin, perch), 1.8f);
    // A camera looks along its negative z axis, so this is the view's direction, and below -0.7 it
    // points well out of the window.
    EXPECT_LT((-eye.basis.z).z, -0.7f) << "both look out";

    ASSERT_TRUE(gameplay->end_activity());
    EXPECT_FALSE(window->watching_with_crow());
    EXPECT_TRUE(crow.brain->enabled);
    run(2.0);
    EXPECT_EQ(room->find<CameraRig>("CameraRig")->mode, CameraRig::Mode::ROOM);
}

// It was on its way to somebody who looked out, and has just been sent home again.
TEST_F(WindowTest, TheCrowStaysForAPlayerWhoCallsItBack) {
    CrowBehavior& crow = *room->find<CrowBehavior>("CrowBehavior");
    const Vec3 perch = room->find<SpaceNode>("WindowUnit/PerchAnchor")->global_position();
    const auto away = [&] { return distance(crow.position(), perch); };
    const float far = away();
    auto* inspection = room->find<Inspection>("Inspection");
    inspection->enter_window_focus();
    // Waits until over a fifth of the way is done, so the crow is truly under way when it is sent
    // home: from 5.0 it would have to come below 4.0.
    ASSERT_TRUE(until([&] { return away() < 0.8f * far; }));
    inspection->return_to_room();
    run(0.5);
    window->find<WindowWatch>("WindowWatch")->begin();
    ASSERT_TRUE(until([&] { return away() < 0.05f; }));
    float strays = 0.0f;
    // Each poll first keeps the greatest distance and then asks whether the crow sits. A hop away
    // from the perch is thus noticed even when the crow is back by the end.
    EXPECT_TRUE(until([&] { return strays = std::max(strays, away()), crow.seated(); }, 20.0));
    EXPECT_LT(strays, 0.1f);
}

TEST_F(WindowTest, TheEyeGoesAnywhereRoundACrowAtTheWindow) {
    const CrowBehavior& crow = *room->find<CrowBehavior>("CrowBehavior");
    CameraRig& rig = *room->find<CameraRig>("CameraRig");
    CrowCamera& view = *gameplay->interactions->camera;
    rig.room_angles = {0.12f, 0.05f};
    run(1.0);
    // Taken after the angles had a second to settle. When the watch stops, the camera must be back
    // here in place and direction.
    const Transform home = rig.camera->global_transform();
    window->find<WindowWatch>("WindowWatch")->begin_afresh();
    ASSERT_TRUE(until([&] { return crow.seated(); }, 20.0));
    // Gives the way from the point that the eye circles to the eye, after 2 s for the camera to
    // come to rest. That point lies 0.11 above the crow at a scale of 0.52 and rises with it, to
    // 0.22 at 1.04.
    const auto way = [&] {
        run(2.0);
        const float scale = crow.anchor->global_transform().basis.y.length();
        return rig.camera->global_position() - crow.position() - UP * (0.11f * scale / 0.52f);
    };
    const auto height_deg = [&] {
        const Vec3 now = way();
        // Height over distance gives the sine: 0.675 up at a distance of 1.35 is 0.5, so 30
        // degrees.
        return degrees(std::asin(now.y / now.length()));
    };
    EXPECT_NEAR(way().length(), 1.35f, 0.02f);
    // Pans far beyond what is allowed, so the angle stops at its limits, here -35 and then 85
    // degrees.
    view.pan({0, -9000});
    EXPECT_NEAR(height_deg(), -35.0f, 0.5f) << "from below, through the desk";
    view.pan({0, 9000});
    EXPECT_NEAR(height_deg(), 85.0f, 0.5f);
    view.pan({0, -300});
    // A hundredth and then a hundredfold of the zoom overshoot both ends, and the distance stops
    // at 0.16 and at 3.2.
    rig.set_zoom_value(rig.zoom_value() / 100.0f);
    EXPECT_NEAR(way().length(), 0.16f, 0.01f);
    rig.set_zoom_value(rig.zoom_value() * 100.0f);
    const Vec3 far = way();
    EXPECT_NEAR(far.length(), 3.2f, 0.02f);
    // The seat has its limit too: a shift of 9000 moves the eye by no more than about 0.8.
    rig.shift_seat_screen({9000, 0});
    EXPECT_NEAR(distance(way(), far), 0.8f, 0.02f);

    window->stop_watching();
    run(2.0);
    EXPECT_FALSE(rig.hold_pose);
    EXPECT_LT(distance(rig.camera->global_position(), home.origin), 0.002f);
    EXPECT_LT(distance(rig.camera->global_transform().basis.z, home.basis.z), 0.002f);
}

TEST_F(WindowTest, UnderTheLensTheViewIsKeptAndGoesOnWithTheCrow) {
    CrowBehavior& crow = *room->find<CrowBehavior>("CrowBehavior");
    const CameraRig& rig = *room->find<CameraRig>("CameraRig");
    crow.brain->enabled = true;
    auto& watch = *window->find<WindowWatch>("WindowWatch");
    watch.begin();
    ASSERT_TRUE(until([&] { return crow.seated(); }, 20.0));
    const Vec3 eye = crow.position() + Vec3{-0.3f, 0.5f, 0.7f};
    // The pose belongs to the watch and outlives its end: after end and begin the camera has to
    // return to the same eye without being told again.
    watch.set_pose(eye);
    run(2.0);
    EXPECT_LT(distance(rig.camera->global_position(), eye), 0.01f);
    watch.end();
    run(1.5);
    watch.begin();
    run(3.0);
    EXPECT_LT(distance(rig.camera->global_position(), eye), 0.01f);

    // A tap on the crow ends the watch, lets the camera follow the crow instead and gives the crow
    // its brain back.
    tap(on_screen(crow.position() + UP * 0.1f));
    run(1.0);
    EXPECT_FALSE(watch.on());
    EXPECT_TRUE(gameplay->interactions->camera->following());
    EXPECT_TRUE(crow.brain->enabled);
}

TEST_F(WindowTest, WhoTakesTheCrowFromTheWindowGivesItBack) {
    const CrowBehavior& crow = *room->find<CrowBehavior>("CrowBehavior");
    // Switched on first, so that the check after the arranging can tell a brain given back from
    // one that was off from the start.
    crow.brain->enabled = true;
    window->find<WindowWatch>("WindowWatch")->begin();
    run(1.0);
    tree->notify(Notice::paused);
    tree->notify(Notice::resumed);
    run(1.0);
    EXPECT_TRUE(window->watching_with_crow()) << "the app was away for a moment";

    EditMode& arranging = *gameplay->edit_mode;
    arranging.begin();
    run(2.0);
    EXPECT_FALSE(window->watching_with_crow());
    // The watch is over, but its end must not wake the brain while the room is being arranged.
    // That is left to the end of edit mode.
    EXPECT_FALSE(crow.brain->enabled) << "it waits until the room is arranged";
    arranging.end();
    EXPECT_TRUE(crow.brain->enabled);
    EXPECT_EQ(room->find<CameraRig>("CameraRig")->mode, CameraRig::Mode::ROOM);
    EXPECT_FALSE(room->find<CameraRig>("CameraRig")->hold_pose);
}
