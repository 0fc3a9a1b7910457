// The view of a quiet hour, and what a finger does with it.

#include "core/game_session.h"
#include "features/companionship/quiet_hour_test.h"
#include "features/companionship/study_activity.h"
#include "features/crow/crow_behavior.h"
#include "features/play/play_together.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/device/device.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "support/camera_log.h"
#include "support/typing.h"

TEST_F(QuietHourTest, TheViewGoesRoundTheCrowWithoutEnteringAnything) {
    begin("study");
    CameraRig& rig = gameplay->inspection->rig();
    CameraLog log;
    for (int i = 0; i < 300; ++i) {
        // Zooms twice by 0.8 (i = 59 and 119), then three times by 1.3 (179, 239 and 299), so the
        // swing is tried on both sides of the starting zoom.
        if (i % 60 == 59)
            rig.zoom_by(i < 150 ? 0.8f : 1.3f);
        rig.pan_screen({i < 150 ? 160.0f : -230.0f, i % 40 < 20 ? 30.0f : -30.0f});
        run(0.1);
        log.see(rig, tree->time(), 0.1f, true);
    }
    EXPECT_EQ(log.inside + log.behind, 0) << log.inside_what;
}

TEST_F(QuietHourTest, NeitherItsSoundsNorTheCrowTakeTheViewIntoAThing) {
    know_player();
    begin("study");
    CameraRig& rig = gameplay->inspection->rig();
    CameraLog log;
    // Turns the view for 40 s, nudging it once a second, and calls then() with 0 to 39 at each
    // nudge. Both passes share the log, which is emptied at the end so that the second starts from
    // zero.
    const auto go_round = [&](const auto& then) {
        for (int i = 0; i < 400; ++i) {
            if (i % 10 == 0) {
                rig.pan_screen({100.0f, i % 100 < 50 ? -20.0f : -80.0f});  // as low as things are
                then(i / 10);
            }
            run(0.1);
            log.see(rig, tree->time(), 0.1f, true);
        }
        EXPECT_EQ(log.inside + log.behind, 0) << log.inside_what;
        log = {};
    };
    const Vec3 at = crow->position();
    go_round([&](int i) {
        // Puts the crow 0.4 to one side or the other of where it was, changing once a second.
        crow->locomotion->restore_pose(at + Vec3{i % 2 == 0 ? -0.4f : 0.4f, 0.0f, 0.0f}, 0.5f);
    });
    tap(gameplay->ui->find_below<Button>("CompanionTimer")->screen_rect().center());
    run(0.5);
    tap(gameplay->ui->find_below<Button>("Sound")->screen_rect().center());
    go_round([](int) {});
    // The panel must still be open after 40 s of turning, or the second pass would have shown
    // nothing about it.
    EXPECT_TRUE(gameplay->ui->find_below<Control>("FocusSoundMix")->visible_in_tree());
}

TEST_F(QuietHourTest, AtTheWindowItKeepsItsSeatWhileThePlayerLooksRound) {
    know_player();
    begin("relax");
    ASSERT_TRUE(until([&] { return crow->seated(); }, 10.0));
    const Vec3 seat = crow->position();
    gameplay->inspection->return_to_room();
    for (int second = 0; second < 5; ++second) {
        run(1.0);
        EXPECT_LT(distance(crow->position(), seat), 0.02f);
    }
    // The view has gone back to the window by itself within the five seconds since
    // return_to_room().
    EXPECT_TRUE(gameplay->inspection->window_mode()) << "both look out again";
    const auto* air = room->find<EnvironmentNode>("LightingRig/WorldEnvironment");
    EXPECT_EQ(air->environment.ambient_color, WHITE) << "the room stays light, or who sees it?";

    // It has to look away first: from more than 80 degrees aside, a reading under 65 after the tap
    // shows a real turn.
    ASSERT_TRUE(until([&] { return beak_aside() > 80.0f; }, 120.0)) << "it looks out";
    tap(on_screen(crow->position() + UP * 0.08f));
    run(3.0);
    EXPECT_LT(beak_aside(), 65.0f) << "at who sits down with it";
}

TEST_F(QuietHourTest, ALyingPhoneAwaitsTheCrowWhereItLandsAfterARest) {
    const Screen before = device().screen();
    Screen lying = before;
    lying.window = {844, 390};
    device().set_screen(lying);
    tree->resize(lying.window, lying.window);
    know_player();
    begin("relax");
    ASSERT_TRUE(until([&] { return crow->seated(); }, 10.0));
    session->finish();
    // Right after finish() the crow may still sit without moving, so the wait for its landing has
    // to begin with a wait for its start.
    ASSERT_TRUE(until([&] { return crow->is_moving(); }, 5.0));
    ASSERT_TRUE(until([&] { return !crow->is_moving(); }, 10.0));
    EXPECT_TRUE(gameplay->inspection->rig().camera->in_view(crow->position()));
    device().set_screen(before);
}

TEST_F(QuietHourTest, EachNewShapeOfTheWindowShowsTheCrowInItsPlace) {
    const Screen before = device().screen();
    const auto crow_in = [&](Vec2 window) {
        Screen screen = before;
        screen.window = window;
        device().set_screen(screen);
        tree->resize(window, window);
        run(3.0);
        // The crow's place as a share of the window, so that windows of different sizes can be
        // compared: x = 0.5 is the middle.
        return on_screen(crow->position() + UP * 0.2f) / window;
    };
    crow_in({1280, 720});
    begin("study");
    ASSERT_TRUE(until([&] { return session->study_activity->stays() > 0; }, 60.0));
    const float place = crow_in({1280, 720}).x;
    crow_in({400, 800});
    crow_in({1800, 500});
    EXPECT_NEAR(crow_in({1280, 720}).x, place, 0.02f);

    gameplay->inspection->rig().shift_seat_screen({-64.0f, 0.0f});
    const float pushed = crow_in({1280, 720}).x;
    // The push of 64 is 0.05 of a width of 1280, and at least 0.03 of it has to show.
    EXPECT_LT(pushed, place - 0.03f);
    // An upright window has the crow in the middle and takes over the push as a share of its
    // width: a change of -0.05 puts it at 0.45.
    EXPECT_NEAR(crow_in({400, 800}).x, 0.5f + pushed - place, 0.03f);
    EXPECT_NEAR(crow_in({1280, 720}).x, pushed, 0.02f);
    device().set_screen(before);
}

TEST_F(QuietHourTest, TheFirstWordsOfANapAreReadBeforeTheViewGoes) {
    know_player();
    run(8);
    ASSERT_TRUE(gameplay->companion_from_star("relax"));
    run(0.5);
    const dialogue::SpeechView& words = *gameplay->director->bubble;
    EXPECT_TRUE(words.is_showing());
    EXPECT_FALSE(gameplay->inspection->window_mode());
    // The change of view waits for the words: at 0.5 s the bubble is up without window mode, and
    // once that mode begins the bubble is gone.
    EXPECT_TRUE(until([&] { return gameplay->inspection->window_mode(); }, 6.0));
    EXPECT_FALSE(words.is_showing());
}

TEST_F(QuietHourTest, IsDrawnLessOftenWhileNobodyTouchesAnything) {
    device().set_frame_cap(60);
    begin("study");
    run(60);
    EXPECT_EQ(device().frame_cap(), 30);
    SpaceWorld& world = SpaceWorld::main(*tree);
    EXPECT_GT(world.soon_pt, SpaceWorld::SOON_PT);
    InputEvent touch{.position = {10, 10}};
    touch.pressed = true;
    tree->dispatch(touch);
    // Read right after the dispatch with no frame between, so the touch itself has to lift the
    // cap.
    EXPECT_EQ(device().frame_cap(), 60);
    EXPECT_EQ(world.soon_pt, SpaceWorld::SOON_PT);
    run(30);
    session->finish();
    run(1);
    EXPECT_EQ(device().frame_cap(), 60);
}

TEST_F(QuietHourTest, TheRoomsButtonsDoNotFlashUpBeforeItBegins) {
    know_player();
    run(2);
    ASSERT_TRUE(gameplay->ui->shows(room_hud::Piece::MENU));
    ASSERT_TRUE(session->request("study"));
    run(0.2);
    EXPECT_TRUE(until(
        [&] {
            // Checked inside the wait, at each poll, since one look at the end would miss a button
            // that flashes up and goes again.
            EXPECT_FALSE(gameplay->ui->shows(room_hud::Piece::MENU));
            return gameplay->in_focus();
        },
        5.0));
}

TEST_F(QuietHourTest, TheViewWaitsWhileThePlayerCarriesTheCrow) {
    begin("study");
    run(60);
    const Vec3 eye = gameplay->inspection->rig().camera->global_position();
    const Vec2 finger = gameplay->inspection->rig().camera->project(crow->position() + UP * 0.1f);
    InputEvent touch{.kind = InputEvent::Kind::touch, .position = finger, .pressed = true};
    tree->dispatch(touch);
    run(4);
    ASSERT_TRUE(crow->manipulating);
    const Vec3 held = crow->position();
    run(5);
    EXPECT_LT(distance(crow->position(), held), 0.05f) << "the finger rests";
    // eye was taken before the touch, so the view has to hold still for the 4 s of picking up as
    // well as the 5 s of rest.
    EXPECT_LT(distance(gameplay->inspection->rig().camera->global_position(), eye), 0.05f);
    touch.pressed = false;
    tree->dispatch(touch);
    run(40);
    EXPECT_EQ(session->phase(), Phase::ACTIVE);
}

TEST_F(QuietHourTest, NoFingerLeadsTheViewBelowTheDesk) {
    constexpr float DESK_TOP = 0.7f;
    begin("study");
    run(5);
    CameraRig& rig = gameplay->inspection->rig();
    // Twenty pushes of 60 through both ways of moving the view, 1200 each, press it against
    // whatever limit holds it up.
    for (int i = 0; i < 20; ++i) {
        rig.pan_screen({0.0f, -60.0f});
        rig.shift_seat_screen({0.0f, -60.0f});
        run(0.1);
    }
    rig.zoom_by(3.0f);
    run(1);
    EXPECT_GT(rig.camera->global_position().y, DESK_TOP);
    // Staying above the desk is not enough if the crow slips out of the picture.
    EXPECT_TRUE(rig.camera->in_view(crow->position() + UP * 0.1f));
}

TEST_F(QuietHourTest, ASwipeOverTheClockTurnsTheViewAndATapOpensItsStrip) {
    know_player();
    begin("study");
    run(5);
    const auto& clock = *gameplay->ui->find_below<Button>("CompanionTimer");
    const auto& strip = *gameplay->ui->find_below<Control>("CompanionTimerCard");
    // A reference, so it shows the camera as it moves on, while before is a copy to compare it
    // with.
    const Transform& eye = gameplay->inspection->rig().camera->global_transform();
    const Vec2 digits = clock.screen_rect().center();
    const Vec3 before = eye.basis.z;
    tap(digits);
    run(2);
    EXPECT_TRUE(strip.visible());
    EXPECT_LT(distance(eye.basis.z, before), 0.001f);
    press_key(*tree, Key::back);
    run(1);
    EXPECT_FALSE(strip.visible());
    EXPECT_FALSE(gameplay->director->is_busy()) << "nobody wanted to end the hour";

    touch(digits, true);
    InputEvent drag{.kind = InputEvent::Kind::drag, .position = digits};
    // Ten steps of 20 carry the finger 200 to the left of the digits, and letting go there must
    // not count as a tap on the clock.
    for (int i = 0; i < 10; ++i) {
        drag.position.x -= 20.0f;
        tree->dispatch(drag);
    }
    touch(drag.position, false);
    run(2);
    EXPECT_FALSE(strip.visible());
    EXPECT_GT(distance(eye.basis.z, before), 0.2f);
}

TEST_F(QuietHourTest, GivesTheViewBackUnlessItWasTurnedSince) {
    CameraRig& rig = gameplay->inspection->rig();
    run(1);
    for (const bool turned : {false, true}) {
        SCOPED_TRACE(turned);
        rig.room_angles = {0.35f, 0.0f};
        const Vec2 before = rig.room_angles;
        begin("study");
        run(5);
        // Without this turn the first pass would prove nothing: a view that had not moved would
        // match before as well.
        ASSERT_GT(distance(rig.room_angles, before), 0.05f) << "it looks at the crow";
        if (turned)
            rig.room_angles.x += 0.2f;
        const Vec2 chosen = turned ? rig.room_angles : before;
        session->finish();
        // Read with no frame between, so the angles have to be right as soon as finish() returns.
        // In the first pass they are back at 0.35 and 0, in the second they stay where the added
        // 0.2 left them.
        EXPECT_LT(distance(rig.room_angles, chosen), 0.01f);
        run(20);
    }
}

TEST_F(QuietHourTest, TheViewDoesNotGlideForThoseWhoWantLessMotion) {
    Json metadata = gameplay->session->section("metadata");
    metadata.edit("preferences").set("reduce_motion", true);
    ASSERT_TRUE(gameplay->session->commit_sections({{"metadata", metadata}}));
    const Camera& camera = *gameplay->inspection->rig().camera;
    // Not begin(), which runs the room until ACTIVE and would let moves go by uncounted.
    ASSERT_TRUE(gameplay->companion_from_star("study"));
    int moves = 0;
    for (int i = 0; i < 300; ++i) {
        const Vec3 before = camera.global_position();
        run(0.1);
        // A glide would show as many small moves, while a jump counts once.
        moves += distance(before, camera.global_position()) > 0.001f ? 1 : 0;
    }
    EXPECT_EQ(session->context().phase, Phase::ACTIVE);
    EXPECT_GE(moves, 1);
    EXPECT_LE(moves, 3) << "from place to place at once";
}
