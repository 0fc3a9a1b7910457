/*
 * Leads the camera beside, close to and away from the crow in a played room, and judges it by
 * measuring the rig: where the eye is, what it sees and how fast it went. The fixture keeps the
 * settled room view as home, and most checks of a way back compare with it after exit_follow. Its
 * own run steps frame by frame and remembers the greatest speed, so that a jump between two frames
 * shows up. Where the eye may not enter things, tests watch it through a CameraLog in after_frame
 * or compare it with the walls in each frame.
 */
#include "features/crow_views/crow_camera_adapter.h"
#include "features/crow_views/follow_view.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow_views/free_view.h"
#include "features/crow_views/view_room.h"
#include "features/sparkle/sparkle_fx.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/window/opened_window.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/device.h"
#include "platform/space/mesh_shapes.h"
#include "room/inspection.h"
#include "room/room_solids.h"
#include "support/camera_log.h"
#include "support/played_room.h"

namespace {

class CrowCameraTest : public testing::Test, protected PlayedRoom {
protected:
    CrowCameraTest() {
        // The base's run is named here because the fixture's own reads rig, which is still null.
        PlayedRoom::run(1.0);
        camera = gameplay->first_below<CrowCameraAdapter>();
        rig = &gameplay->inspection->rig();
        rig->room_angles = {0.12f, 0.05f};
        // The new angles need time to take effect; home read earlier would be a view in motion.
        run(1.0);
        home = rig->camera->global_transform();
    }

    // Hides the base's run to measure the eye's speed in metres a second: 0.05 moved in one frame
    // counts as 3. The maximum is kept until a test resets it.
    void run(double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60.0); ++frame) {
            const Vec3 before = rig->camera->global_position();
            PlayedRoom::run(1.0 / 60);
            fastest_m = std::max(fastest_m, distance(rig->camera->global_position(), before) * 60);
        }
    }
    // The place alone would not do: a view could hold the camera there still, so hold_pose has to
    // be off as well. The axis z stands for the direction of looking.
    [[nodiscard]] bool at_home() const {
        const Transform& now = rig->camera->global_transform();
        return !rig->hold_pose && distance(now.origin, home.origin) < 0.002f &&
               distance(now.basis.z, home.basis.z) < 0.002f;
    }
    [[nodiscard]] bool crow_in_picture() const {
        return rig->camera->in_view(gameplay->behavior->position() + UP * 0.12f);
    }

    CrowCameraAdapter* camera;
    CameraRig* rig = nullptr;
    Transform home;
    float fastest_m = 0.0f;
};

}  // namespace

TEST_F(CrowCameraTest, FliesOutOnlyThroughAnOpenWindow) {
    // A node, so that it can join the window group, and an OpenedWindow whose amount the test sets
    // by hand.
    struct Sash final : Node, OpenedWindow {
        float open_amount() const override { return amount; }
        float amount = 0.0f;
    };
    auto& sash = gameplay->world->make<Sash>("Sash");
    auto& free = *gameplay->first_below<CrowFreeView>();
    // Two hundred pushes carry the eye on until something stops it, so the result is the end of
    // the way and not a point along it.
    const auto fly = [&](Vec3 from, Vec3 way) {
        free.begin(from, from + way);
        for (int i = 0; i < 200; ++i)
            free.push(1.05f);
        return free.pose(0.016f, true).eye;
    };
    // The room's own windows leave the group, so that the sash alone decides whether there is a
    // way out.
    for (Node* other : tree->group("mossglade_window"))
        other->leave_group("mossglade_window");
    sash.join_group("mossglade_window");
    EXPECT_GT(fly({0.3f, 1.8f, 0.5f}, {0, 0, -1}).z, -0.82f);
    sash.amount = 1.0f;
    EXPECT_LT(fly({0.3f, 1.8f, 0.5f}, {0, 0, -1}).z, -3.0f);
    EXPECT_GT(fly({0.3f, 1.8f, -4.0f}, {1, 0, 1}).x, 2.5f) << "along the house, not into it";
    // The window is still open, yet sideways there is none to fly through.
    EXPECT_LT(fly({0.0f, 1.8f, 0.5f}, {1, 0, 0}).x, 1.8f);
}

TEST_F(CrowCameraTest, TheLockMovesNothing) {
    camera->enter_follow_view();
    run(2.5f);
    // Also the measure for the second half, where the lock comes before the view has arrived.
    const Transform before = rig->camera->global_transform();
    const float fov = rig->camera->fov_deg;
    ASSERT_TRUE(camera->free_on());
    run(1.5f);
    EXPECT_LT(distance(rig->camera->global_position(), before.origin), 0.002f);
    EXPECT_NEAR(rig->camera->fov_deg, fov, 0.05f);

    camera->free_off();
    run(1.5f);
    camera->exit_follow();
    run(1.5f);
    // Forgets the earlier flights, so that the speed checked below is that of this one.
    fastest_m = 0.0f;
    camera->enter_follow_view();
    run(0.25f);
    // Only 15 frames into the flight: the lock must still end at the place the finished flight had
    // reached, and without a leap.
    ASSERT_TRUE(camera->free_on()) << "on the way there";
    run(1.5f);
    EXPECT_LT(distance(rig->camera->global_position(), before.origin), 0.002f);
    EXPECT_LT(fastest_m, CameraLog::FASTEST_M);
}

TEST_F(CrowCameraTest, ACutArrivesThoughAnotherShowsSomethingMeanwhile) {
    rig->request_cut();
    for (int frame = 0; frame < 4; ++frame) {  // a finger at the screen's edge, say
        const Vec3 eye = rig->camera->global_position();
        // Keeps the eye in place but turns it along z, in the very frames in which the cut is due.
        rig->show({eye, eye + Vec3{0.0f, 0.0f, 1.0f}}, 1.0f / 60);
        run(1.0 / 60);
    }
    run(1.0f);
    EXPECT_TRUE(at_home());
}

TEST_F(CrowCameraTest, GivesThePlayersOwnViewBack) {
    camera->start_follow();
    run(0.3f);
    // Each view here takes over from one that has not arrived. The speed is measured over all of
    // them, so a switch that sets the camera instead of moving it would exceed the limit.
    camera->start_close();  // in mid-flight
    run(1.0f);
    EXPECT_LT(distance(rig->camera->global_position(), gameplay->behavior->position()), 1.0f);
    camera->exit_follow();
    run(0.2f);
    camera->start_follow();  // and again
    run(1.5f);
    camera->exit_follow();
    run(1.0f);
    EXPECT_TRUE(at_home());
    EXPECT_LT(fastest_m, 8.0f) << "no jump";
}

TEST_F(CrowCameraTest, KeepsTheSideFromWhichThePlayerCame) {
    CrowBehavior& crow = *gameplay->behavior;
    // Without its brain the crow goes only where the test sends it.
    crow.brain->enabled = false;
    camera->start_follow();
    run(2.0f);
    // The direction from the crow to the eye, level and of length one, so that neither height nor
    // distance matters.
    const auto side = [&] {
        return (rig->camera->global_position() - crow.position()).flat().normalized();
    };
    // Taken once for all three goals: small turns on each way would add up and be noticed, with 15
    // degrees allowed in total.
    const Vec3 before = side();
    for (const char* goal : {"window.perch", "record.listen", "desk.left"}) {
        SCOPED_TRACE(goal);
        crow.move_to(crow.spots->get_spot(goal)->global_position());
        ASSERT_TRUE(until([&] { return !crow.is_moving(); }));
        run(2.0f);
        EXPECT_GT(dot(side(), before), std::cos(radians(15.0f)));
        EXPECT_TRUE(crow_in_picture());
    }
}

TEST_F(CrowCameraTest, GoesAlongWithACrowAtWorkButNotWithThePlayersHand) {
    CrowBehavior& crow = *gameplay->behavior;
    const Vec3 start = crow.position();
    camera->start_follow();
    run(2.0f);
    for (const bool in_hand : {false, true}) {
        SCOPED_TRACE(in_hand);
        const Vec3 before = rig->camera->global_position();
        crow.manipulating = in_hand;
        ASSERT_TRUE(crow.locomotion->begin_hold());
        // The first pass moves the crow 0.4 to one side and the camera goes along by as much. The
        // second brings it back to start, which is again 0.4, but in the player's hand, and the
        // camera has to stay.
        crow.locomotion->hold_at(start + Vec3{in_hand ? 0.0f : -0.4f, 0.0f, 0.0f});
        run(2.0f);
        EXPECT_NEAR(distance(rig->camera->global_position(), before), in_hand ? 0.0f : 0.4f, 0.05f);
        crow.locomotion->end_hold(crow.position());
    }
}

TEST_F(CrowCameraTest, WhoSitsDownBesideTheCrowSeesItsFace) {
    know_player();
    CrowBehavior& crow = *gameplay->behavior;
    crow.brain->enabled = false;
    // Two opposite headings, so that one fixed side for the eye could not satisfy both.
    for (const float yaw : {0.0f, 180.0f}) {
        SCOPED_TRACE(yaw);
        crow.locomotion->restore_pose(crow.position(), radians(yaw));
        run(0.2f);
        tap(on_screen(crow.position() + UP * 0.1f));
        run(3.5f);
        ASSERT_TRUE(camera->following());
        const Vec3 to_eye = (rig->camera->global_position() - crow.position()).flat().normalized();
        // The crow's face looks along its z; above 0.5 means that the eye is less than 60 degrees
        // off it.
        EXPECT_GT(dot(crow.anchor->global_transform().basis.z.normalized(), to_eye), 0.5f);
        camera->exit_follow();
        run(1.0f);
    }
}

TEST_F(CrowCameraTest, TurnsToTheCrowThatTalksAndStaysBesideIt) {
    camera->enter_follow_view();
    run(0.5f);
    // Gives the view a place of the player's own, so that coming back to the usual one after the
    // talk would fail.
    camera->pan({-150.0f, 60.0f});
    run(2.5f);
    const Transform beside = rig->camera->global_transform();
    ASSERT_TRUE(gameplay->director->start_topic("chat_hub"));
    run(2.0f);
    EXPECT_TRUE(camera->listening());
    EXPECT_TRUE(crow_in_picture());
    gameplay->director->close();
    run(3.5f);
    EXPECT_FALSE(camera->listening());
    EXPECT_TRUE(camera->following());
    EXPECT_LT(distance(rig->camera->global_position(), beside.origin), 0.02f) << "where it was";
    camera->exit_follow();
    run(1.0f);
    EXPECT_TRUE(at_home());
}

TEST_F(CrowCameraTest, HasACrowThatHadSteppedAsideInTheMiddleOfTheNextPicture) {
    CrowBehavior& crow = *gameplay->behavior;
    crow.brain->enabled = false;
    // Zero is the middle and 0.5 the edge: seen at 65 percent of the width, the crow is 0.15
    // aside.
    const auto aside = [&] {  // of the picture's width
        const Vec2 seen = rig->camera->project(crow.position() + UP * 0.1f);
        return std::abs(seen.x / tree->content_size().x - 0.5f);
    };
    camera->start_follow();
    run(2.0f);
    // A small step is not followed, so the crow stays off the middle. That is asserted first, or
    // the centring checked afterwards would prove nothing.
    const auto step_aside = [&](float metres) {
        crow.locomotion->restore_pose(crow.position() + Vec3{metres, 0.0f, 0.0f}, 0.5f);
        run(0.5f);
        ASSERT_GT(aside(), 0.15f) << "from there it may work in peace";
    };
    step_aside(0.1f);
    tree->resize({900.0f, 1800.0f}, {900.0f, 1800.0f});
    run(0.1f);
    EXPECT_LT(aside(), 0.08f) << "on another screen";
    step_aside(-0.1f);
    ASSERT_TRUE(gameplay->director->start_topic("chat_hub"));
    run(1.5f);
    EXPECT_LT(aside(), 0.08f) << "in a talk";
}

TEST_F(CrowCameraTest, StaysBesideTheCrowWhenATalkLeadsToAGame) {
    ASSERT_TRUE(gameplay->director->start_topic("chat_hub"));
    run(2.0f);
    // Asked for while the talk still holds the view; closing the talk must then lead to the crow's
    // side, not to the room.
    camera->start_follow();
    gameplay->director->close();
    run(3.0f);
    EXPECT_TRUE(camera->beside());
    camera->exit_follow();
    run(1.0f);
    EXPECT_TRUE(at_home());
}

TEST_F(CrowCameraTest, LooksPastWhatHidesTheCrow) {
    const Vec3 crow = gameplay->behavior->position();
    auto& board = gameplay->world->make<SpaceNode>("Board");
    board.join_group(RoomSolids::GROUP);
    board.make<MeshNode>("Mesh").set_mesh(make_box({0.3f, 0.6f, 0.02f}));
    // Close to the crow on its z side and taller than the crow, so that each view has to find a
    // way to look past it.
    board.set_position(crow + Vec3{0.0f, 0.3f, 0.15f});
    const std::pair<const char*, std::function<void()>> views[]{
        {"follow", [&] { camera->start_follow(); }},
        {"along", [&] { camera->enter_follow_view(); }},
        {"close", [&] { camera->start_close(); }},
        {"talk", [&] { gameplay->director->start_topic("chat_hub"); }},
    };
    for (const auto& [name, begin] : views) {
        begin();
        run(2.0f);
        EXPECT_TRUE(
            ViewRoom::shows_crow(*gameplay->world, rig->camera->global_position(), crow, 0.6f))
            << name;
        // Both endings are called after each view, whichever had begun it, so that the next starts
        // from the room.
        gameplay->director->close();
        run(1.5f);
        camera->exit_follow();
        run(1.8f);
        EXPECT_TRUE(at_home()) << name;
    }
}

TEST_F(CrowCameraTest, NoSparkleComesToWaitBeforeTheCrowsFace) {
    CrowBehavior& crow = *gameplay->behavior;
    crow.brain->enabled = false;
    crow.locomotion->restore_pose({0.13f, crow.position().y, 0.0f}, 0.5f);
    camera->enter_follow_view();
    run(2.0f);
    Json metadata = gameplay->session->section("metadata");
    metadata.set("pending_sparkles", 5);
    ASSERT_TRUE(gameplay->session->commit_sections({{"metadata", metadata}}));
    const SparkleFX& sparkles = *room->find_below<SparkleFX>("SparkleFX");
    // No frame has run since the commit, so the sparkles must have their places as soon as the
    // section changes.
    ASSERT_EQ(sparkles.ids().size(), 5u);
    const Vec3 eye = rig->camera->global_position(), chest = crow.position() + UP * 0.12f;
    // Each sparkle gets a box around it, and the line from the eye to the crow's chest may not
    // enter one.
    for (const int id : sparkles.ids())
        EXPECT_FALSE(Box::around(sparkles.world_position(id), Vec3::all(0.16f)).enter(eye, chest));
}

TEST_F(CrowCameraTest, ACloseUpTakesTheViewAndTheRoomComesBackAfterIt) {
    // The second pass opens the close-up 0.3 seconds after a talk, while the camera is still on
    // its way back from it.
    for (const bool after_talk : {false, true}) {
        SCOPED_TRACE(after_talk);
        camera->start_follow();
        run(1.0f);
        if (after_talk) {
            ASSERT_TRUE(gameplay->director->start_topic("chat_hub"));
            run(1.0f);
            gameplay->director->close();
            run(0.3f);
        }
        EXPECT_TRUE(gameplay->open_closeup("lamp"));
        run(1.5f);
        EXPECT_EQ(rig->mode, CameraRig::Mode::OBJECT);
        // The mode alone is not enough: with the pose still held, the close-up could not be
        // turned.
        EXPECT_FALSE(rig->hold_pose) << "a finger turns it";
        EXPECT_FALSE(camera->following());
        gameplay->inspection->return_to_room();
        run(1.0f);
        EXPECT_TRUE(at_home());
    }
}

TEST_F(CrowCameraTest, GoesRoundTheCrowWithoutEnteringAnything) {
    camera->enter_follow_view();
    run(1.5f);
    for (int i = 0; i < 300; ++i) {
        // The first half pans 3750 one way, the second 6000 back, so it passes the start and tries
        // the other side too. Up and down change every 20 frames.
        camera->pan({i < 150 ? 25.0f : -40.0f, i % 40 < 20 ? 9.0f : -9.0f});
        run(1.0f / 60);
        const Vec3 eye = rig->camera->global_position();
        // A margin of 0.05 is allowed here, while the crow has to be in the picture in each single
        // frame.
        ASSERT_TRUE(ViewRoom::WALLS.grown(0.05f).contains(eye))
            << eye.x << " " << eye.y << " " << eye.z;
        ASSERT_TRUE(crow_in_picture());
    }
}

TEST_F(CrowCameraTest, IsLedIntoNothingByTheCrow) {
    CrowBehavior& crow = *gameplay->behavior;
    const auto spot = [&](const char* id) { return crow.spots->get_spot(id)->global_position(); };
    auto& follow = *tree->first<CrowFollowView>("mossglade_follow_view");
    CameraLog log;
    // Looks at the camera after each frame, since an eye that only passes through a thing would be
    // missed at the end of a flight.
    after_frame = [&] { log.see(*rig, tree->time(), 1.0f / 60, false); };
    for (const float turned : {0.5f, 0.64f}) {  // of the screen's height
        crow.brain->left = 1e6f;
        crow.locomotion->restore_pose(spot("desk.home"), 0.5f);
        camera->enter_follow_view();
        run(1.5);
        // With a screen of one by one the drag is a fraction: 0.5 is half of it in one go.
        follow.drag({turned, 0}, {1, 1});
        follow.rest();
        run(1.5);
        crow.move_to(spot("window.perch"));
        run(4.0);
        camera->exit_follow();
        run(2.0);
    }
    for (const float turned : {0.3f, 0.6f, 0.9f}) {  // of the screen's width
        crow.locomotion->restore_pose(spot("desk.left"), 0.5f);
        camera->start_follow();
        run(1.5);
        // pan takes screen units, so the fraction is multiplied by the size: 0.3 of a width of 900
        // is 270.
        camera->pan(tree->content_size() * Vec2{-turned, -0.5f});
        run(0.5);
        crow.move_to(spot("record.listen"));
        run(4.0);
        camera->exit_follow();
        run(2.0);
    }
    // Both are counts, so the sum is zero only if neither ever happened.
    EXPECT_EQ(log.inside + log.behind, 0) << log.inside_what;
}

TEST_F(CrowCameraTest, StandsInNothingWhenThePhoneTurns) {
    gameplay->behavior->brain->enabled = false;
    const auto turn = [&] {
        const Vec2 now = tree->content_size();
        tree->resize({now.y, now.x}, {now.y, now.x});
        run(1.0f);
    };
    // The last 20 frames pan by nothing, which lets the view come to rest.
    const auto lower = [&](int steps) {
        for (int i = 0; i < steps + 20; ++i) {
            camera->pan({0.0f, i < steps ? -9.0f : 0.0f});
            run(1.0f / 60);
        }
    };
    camera->enter_follow_view();
    run(2.0f);
    lower(80);
    turn();
    // Where the eye comes to stand in the turned picture. The tray is put exactly there, so the
    // same turn would lead into it.
    const Vec3 lying = rig->camera->global_position();  // as low as it goes
    turn();
    lower(3);
    auto& tray = gameplay->world->make<SpaceNode>("Tray");
    tray.join_group(RoomSolids::GROUP);
    tray.make<MeshNode>("Mesh").set_mesh(make_box({0.2f, 0.01f, 0.2f}));
    tray.set_position(lying);
    run(1.0f);
    // Begins only now, so that just the turn is judged and not the tray's appearing around a place
    // the camera had used.
    CameraLog log;
    after_frame = [&] { log.see(*rig, tree->time(), 1.0f / 60, false); };
    turn();
    EXPECT_EQ(log.inside + log.behind, 0) << log.inside_what;
}

TEST_F(CrowCameraTest, APinchLeadsAwayOnlyAsFarAsTheRoomGoes) {
    camera->enter_follow_view();
    run(1.5);
    const float usual_z = rig->camera->global_position().z;
    rig->set_zoom_value(1.5f);
    run(1.0);
    EXPECT_GT(rig->camera->global_position().z, usual_z + 0.1f);
    for (int i = 0; i < 240; ++i) {
        ASSERT_TRUE(ViewRoom::WALLS.contains(rig->camera->global_position())) << i;
        // The wider distance stays while the view goes round for four seconds, so that it meets
        // walls the usual one would not reach.
        camera->pan({25.0f, 0.0f});
        run(1.0 / 60);
    }
}

TEST_F(CrowCameraTest, GivesALittleWhereAThingStopsIt) {
    camera->enter_follow_view();
    run(1.5);
    // Far more than the view can turn, so it ends pulled against the thing that stops it.
    for (int i = 0; i < 240; ++i) {
        camera->pan({25.0f, 0.0f});
        run(1.0 / 60);
    }
    const Transform pulled = rig->camera->global_transform();
    run(1.5);
    const Transform now = rig->camera->global_transform();
    // The turn that leads from the pulled view to the present one, as a single angle whatever its
    // axis.
    const float gave_deg =
        degrees((now.basis.rotation() * pulled.basis.rotation().inverse()).angle());
    EXPECT_GT(gave_deg, 1.0f);
    EXPECT_LT(gave_deg, 3.1f);
    // Only the angle may spring back; the eye stays, for moving could take it into what stopped
    // it.
    EXPECT_LT(distance(now.origin, pulled.origin), 0.002f) << "into the thing";
}

TEST_F(CrowCameraTest, LooksUpToACrowThatSitsHighButNotIntoDrawers) {
    Node empty;
    // The view is tried alone, on an empty node, so that its own limits show and not those of a
    // thing nearby.
    CrowFollowView view(empty, *rig);
    view.active = true;
    const auto lowest = [&](float crow_y) {
        view.begin({0.0f, crow_y, 0.0f}, 0.6f);
        // 200 drags of 20 make 4000, more than four heights of a screen of 975, so the lowest
        // angle is reached for certain.
        for (int i = 0; i < 200; ++i) {
            view.drag({0.0f, -20.0f}, {450.0f, 975.0f});
            (void)view.pose({0.0f, crow_y, 0.0f}, 1.0f / 60, false);
        }
        // One long step of two seconds lets the smoothing run out before the height is read.
        return view.pose({0.0f, crow_y, 0.0f}, 2.0f, false).eye.y;
    };
    EXPECT_LT(lowest(1.7f), 1.2f);
    EXPECT_GT(lowest(0.7f), 0.75f);
}

TEST_F(CrowCameraTest, PulledPastItsLowestItStaysOutOfTheDesk) {
    constexpr float DESK_TOP = 0.7f, DESK_FRONT = 0.48f;
    camera->enter_follow_view();
    run(1.5f);
    for (int i = 0; i < 200; ++i) {
        // First only downwards, then sideways while still pulling down, so that the lowest view is
        // led along the desk.
        camera->pan({i < 60 ? 0.0f : 25.0f, -9.0f});
        run(1.0f / 60);
        const Vec3 eye = rig->camera->global_position();
        // Either is enough: above the top the eye may be over the desk, below it only in front.
        ASSERT_TRUE(eye.y > DESK_TOP || eye.z > DESK_FRONT) << eye.x << " " << eye.y;
    }
}

TEST_F(CrowCameraTest, StaysFartherOffUprightWhereAnswersWouldCoverTheCrow) {
    settle_in();
    // Sets the text and the screen before the topic starts, measures from the eye to the crow and
    // closes again, so that no call inherits a talk from the one before.
    const auto distance_m = [&](const char* topic, Vec2 view, float text_scale = 1.0f,
                                bool turns = false) {
        Screen screen = device().screen();
        screen.text_scale = text_scale;
        device().set_screen(screen);
        tree->resize(view, view);
        gameplay->director->start_topic(topic);
        run(3.0f);
        // Turned while the talk is on: begun at 1950 by 900 it ends at 900 by 1950 and must be as
        // far off as if begun so.
        if (turns) {
            tree->resize({view.y, view.x}, {view.y, view.x});
            run(0.5f);
        }
        const Vec3 eye = rig->camera->global_position();
        gameplay->director->close();
        run(3.0f);
        return distance(eye, gameplay->behavior->position());
    };
    const char *four = "chat_hub", *three = "s_daily_rain3";
    const float upright = distance_m(four, {900, 1950});
    EXPECT_GT(upright, 1.3f * distance_m(four, {1950, 900}));
    EXPECT_NEAR(distance_m(four, {1950, 900}, 1.0f, true), upright, 0.05f) << "turned meanwhile";
    const Vec2 small{320, 568};
    EXPECT_GT(distance_m(three, small, 1.6f), 1.2f * distance_m(three, small)) << "large text";
}

TEST_F(CrowCameraTest, NeitherAnswersNorTheKeyboardCoverItsFaceOnASmallPhoneWithLargeText) {
    settle_in();
    CanvasStage& stage = *tree->root().first_below<CanvasStage>();
    // A square around the middle between two heights on the crow. Screen y grows downwards, so the
    // lower point has the greater value: 300 and 240 give a side of 60 around 270.
    const auto face = [&] {
        const auto at = [&](float height) {
            return rig->camera->project(gameplay->behavior->anchor->to_global(UP * height));
        };
        const float tall = at(0.13f).y - at(0.42f).y;
        return Rect::around((at(0.13f) + at(0.42f)) / 2.0f, {tall, tall});
    };
    // The stage settles before each reading, for the rectangle is asked right after the bubble or
    // the view has changed.
    const auto part = [&](const char* name) {
        stage.settle();
        return tree->root().find_below<Control>(name)->screen_rect();
    };
    for (const Vec2 view : {Vec2{320, 568}, Vec2{360, 640}, Vec2{568, 320}}) {
        SCOPED_TRACE(view.x);
        Screen screen = device().screen();
        screen.window = view;
        screen.text_scale = 1.6f;
        // The screen is copied from the device, which still has the keyboard of the previous pass.
        screen.keyboard_height = 0.0f;
        device().set_screen(screen);
        tree->resize(view, view);
        gameplay->director->start_topic("chat_hub");
        run(3.0f);
        // Given to the bubble directly, so that four answers are there whatever the topic would
        // offer by then.
        gameplay->director->bubble->show_choice(
            {{"a", "桌上吧，沉。"}, {"b", "我拿着。"}, {"c", "不沉。"}, {"d", "没出门。"}}, false);
        run(1.0f);
        EXPECT_FALSE(face().overlaps(part("Option_a")));
        EXPECT_TRUE(Rect({}, view).contains(face().center()));
        gameplay->director->close();
        run(3.0f);

        gameplay->director->start_topic("s_ask_cup");
        run(3.0f);
        // On a height of 568 the keyboard takes about 295 and leaves 273, in which both the entry
        // row and the face need room.
        screen.keyboard_height = 0.52f * view.y;
        device().set_screen(screen);
        dialogue::Step step{.kind = dialogue::Step::Kind::INPUT};
        step.max_len = 8;
        gameplay->director->bubble->show_input(step);
        run(3.0f);
        EXPECT_FALSE(face().overlaps(part("EntryRow")));
        EXPECT_TRUE(Rect({}, {view.x, 0.48f * view.y}).contains(face().center()));
        gameplay->director->close();
        run(3.0f);
    }
}

TEST_F(CrowCameraTest, KeepsAFlyingCrowInAnUprightPicture) {
    CrowBehavior& crow = *gameplay->behavior;
    crow.brain->enabled = false;
    camera->enter_follow_view();
    run(2.0f);
    for (const char* goal : {"record.listen", "window.perch", "desk.by_tin"}) {
        SCOPED_TRACE(goal);
        crow.move_to(crow.spots->get_spot(goal)->global_position());
        // The worst moment of the flight counts, not its end: 0.2 keeps the crow between 30 and 70
        // percent of the width in each frame.
        float aside = 0.0f;
        while (crow.is_moving()) {
            run(1.0f / 60);
            const float across = tree->content_size().x;
            const Vec2 seen = rig->camera->project(crow.position() + UP * 0.1f);
            aside = std::max(aside, std::abs(seen.x / across - 0.5f));
        }
        EXPECT_LT(aside, 0.2f) << "of the picture's width";
        // Whether anything hides the crow is asked only after the camera has had a second to
        // settle.
        run(1.0f);
        EXPECT_TRUE(ViewRoom::shows_crow(*gameplay->world, rig->camera->global_position(),
                                         crow.position(), 0.6f, 0));
    }
}
