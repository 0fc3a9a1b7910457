/*
 * Follows sparkles from being earned to being counted, in a room with a camera, a session and the
 * whole Gameplay node. The session holds how many are pending and the wallet; SparkleIntegration
 * shows them in the room and takes them in when touched; the counter follows once they have
 * landed. Tests earn by writing to the session, run frames by hand and compare what is stored with
 * what is seen. One last test uses a full PlayedRoom and real taps.
 */
#include "features/sparkle/sparkle_integration.h"

#include <set>

#include <gtest/gtest.h>

#include "core/device_settings.h"
#include "features/at_window/sparkle_wonder.h"
#include "features/edit_mode/room_things.h"
#include "features/gameplay/gameplay.h"
#include "features/sparkle/companionship.h"
#include "features/sparkle/stone_counter.h"
#include "features/talk_scenes/room_director.h"
#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"
#include "room/placement.h"
#include "room/quality_profile.h"
#include "sky/outside_vista.h"
#include "support/played_room.h"
#include "ui/stone_widget.h"

namespace {

// Members are raw pointers to nodes that the tree owns; they are valid as long as the tree is.
class SparkleTest : public testing::Test {
protected:
    // Set up here and not in a constructor because the ASSERT in meet_crow() needs a function that
    // can return early. Old profiles go first, or an earlier wallet would be loaded.
    void SetUp() override {
        Files().remove_all(user_path("profiles"));
        room = &tree.root().make<SpaceNode>("Room");
        session = &room->make<GameSession>("GameSession");
        auto& camera = room->make<Camera>("Camera");
        // Places on the screen are worked out from a camera, so one has to be current before any
        // sparkle is asked for its position.
        camera.set_transform(Transform::looking_at({0.0f, 1.46f, 1.8f}, {0.0f, 1.0f, 0.2f}));
        camera.make_current();
        quality = &room->add(std::make_unique<QualityProfile>());
        gameplay = &room->add(std::make_unique<Gameplay>());
        // Gameplay gets one frame of no length before its parts are read.
        tree.frame(0.0);
        sparkles = gameplay->sparkles;
        meet_crow();
    }
    void meet_crow() {
        ASSERT_TRUE(session->commit_sections(
            {{"events",
              Json::object({{"met", Json::object()}, {"onboarding_done", Json::object()}})}}));
    }
    // Adds to what is pending, past the service that normally earns it. No frame follows: the room
    // must take up the change from the commit itself.
    void earn(int count) {
        Json metadata = session->section("metadata");
        metadata.set("pending_sparkles", metadata["pending_sparkles"].to_int() + count);
        ASSERT_TRUE(session->commit_sections({{"metadata", metadata}}));
    }
    std::size_t shown() { return sparkles->fx->ids().size(); }
    Vec2 place(int id) { return sparkles->fx->screen_position(id); }
    std::int64_t gathered() { return session->view("wallet")["sparkles"].to_int(); }

    SceneTree tree;
    SpaceNode* room = nullptr;
    GameSession* session = nullptr;
    QualityProfile* quality = nullptr;
    Gameplay* gameplay = nullptr;
    SparkleIntegration* sparkles = nullptr;
};

}  // namespace

TEST_F(SparkleTest, ShowsAsManyAsFitAndFillsUpAsNewOnesCome) {
    earn(30);
    // 24 fit, so six of the 30 wait. Taking one leaves 23, as the gap is not filled from those
    // waiting; a newly earned one brings it back to 24.
    EXPECT_EQ(shown(), 24u);
    ASSERT_TRUE(sparkles->collect_at(place(1)));
    EXPECT_EQ(shown(), 23u);
    EXPECT_EQ(gameplay->companionship->pending_count(), 29);
    earn(1);
    EXPECT_EQ(shown(), 24u);
}

TEST_F(SparkleTest, ALongHoursRestComesOnceTheCrowdIsTaken) {
    earn(60);
    int sweeps = 0;
    // Sixty come in crowds of 24, 24 and 12, hence three sweeps. The limit of ten ends the loop if
    // they never run out.
    for (; shown() > 0 && sweeps < 10; ++sweeps) {
        for (const int id : sparkles->fx->ids())
            EXPECT_TRUE(sparkles->collect_at(place(id)));
        for (int frame = 0; frame < 60; ++frame)
            tree.frame(1.0 / 60.0);
    }
    EXPECT_EQ(gameplay->companionship->pending_count(), 0);
    EXPECT_EQ(sweeps, 3);
}

TEST_F(SparkleTest, NobodyEarnsAsleep) {
    Companionship& service = *gameplay->companionship;
    // Time goes to the service in steps of one second, and a single frame afterwards lets the rest
    // of the game see the result.
    const auto lie_open = [&](double seconds) {
        for (double s = 0.0; s < seconds; ++s)
            service.advance(1.0);
        tree.frame(0.1);
        return service.pending_count();
    };
    // One sparkle for two minutes: 10800 s / 120 = 90.
    EXPECT_EQ(lie_open(180 * 60), 90) << "three hours of work without a touch";
    // Another full hour would make 120. It stops near 100, so earning ends about 20 minutes into
    // this hour.
    EXPECT_NEAR(static_cast<double>(lie_open(60 * 60)), 100.0, 1.0);
    EXPECT_EQ(lie_open(60 * 60), 0) << "it waits as long as for those who have left";
    // A touch anywhere starts the earning again: 240 s give two.
    InputEvent touch{.position = {10, 10}};
    tree.dispatch(touch);
    EXPECT_EQ(lie_open(240), 2);
}

TEST_F(SparkleTest, GathersAlongAFingersWayAndLandsEachOnce) {
    earn(3);
    std::vector<int> landed;
    sparkles->fx->collected.connect([&](int id) { landed.push_back(id); });
    // Noted before the first is taken, since the finger must pass where they were at the start.
    const std::vector<Vec2> way{place(1), place(2), place(3)};
    RoomGestures& finger = *gameplay->room_gestures();
    finger.begin_pointer(way[0]);
    for (const Vec2 point : way)
        finger.drag_pointer(point);
    finger.end_pointer(false, way[2]);
    // The wallet has them at once, so nothing is lost if the game ends during the flight. The
    // displayed wallet lags behind until they land.
    EXPECT_EQ(gathered(), 3);
    EXPECT_EQ(sparkles->visual_wallet()["sparkles"], 0) << "the counter waits for them";
    // Taken but still flying: the same spot must not pay a second time.
    EXPECT_FALSE(sparkles->collect_at(way[0]));
    for (int frame = 0; frame < 60; ++frame)
        tree.frame(1.0 / 60.0);
    EXPECT_EQ(landed.size(), 3u);
    EXPECT_TRUE(sparkles->collecting().empty());
    EXPECT_EQ(sparkles->visual_wallet()["sparkles"], 3);
}

TEST_F(SparkleTest, TheCounterHoldsItsNumberUntilTheLastHasLanded) {
    Json wallet = session->section("wallet");
    wallet.set("golden_drops", 2);
    // One short of a full stone, so the next sparkle completes the third.
    wallet.set("sparkles", gameplay->companionship->sparkles_per_drop() - 1);
    ASSERT_TRUE(session->commit_sections({{"wallet", wallet}}));
    earn(1);
    StoneWidget& counter = *gameplay->stone_counter->widget;
    std::string heard;
    counter.received.connect([&](int count) { heard += "+" + std::to_string(count); });
    counter.became_full.connect([&] { heard += "full"; });
    ASSERT_TRUE(sparkles->collect_at(place(1)));
    // Stored and shown numbers part here: the third stone is already in the wallet while the
    // counter still says two.
    EXPECT_EQ(session->view("wallet")["golden_drops"], 3);
    EXPECT_EQ(counter.shown_count(), 2);
    EXPECT_EQ(heard, "") << "it has not arrived yet";
    for (int frame = 0; frame < 60; ++frame)
        tree.frame(1.0 / 60.0);
    // The arrival is told before the stone is full; a listener may rely on that order.
    EXPECT_EQ(heard, "+1full");
    EXPECT_EQ(counter.shown_count(), 2) << "the third waits to be seen forming";
}

TEST_F(SparkleTest, LeavesARefusedOneWhereItIs) {
    earn(1);
    // The session now refuses to write. A sparkle that cannot be saved must stay, and the same one
    // can be taken once writing works again.
    session->read_only = true;
    EXPECT_FALSE(sparkles->collect_at(place(1)));
    EXPECT_EQ(shown(), 1u);
    session->read_only = false;
    EXPECT_TRUE(sparkles->collect_at(place(1)));
}

TEST_F(SparkleTest, LightsNothingAroundATakenOneOnAWeakPhone) {
    // Two, because each call of glow() takes one.
    earn(2);
    const auto glow = [this] {
        // The frame lets a changed quality take effect before the sparkle is taken.
        tree.frame(1.0 / 60.0);
        sparkles->collect_at(place(sparkles->fx->ids().front()));
        return static_cast<Node*>(sparkles->fx)->find<PointLight>("Bloom")->energy;
    };
    EXPECT_GT(glow(), 0.0f);
    quality->mode = QualityProfile::Mode::LOW;
    EXPECT_EQ(glow(), 0.0f) << "chosen while the room is open";
}

TEST_F(SparkleTest, GoesAfterALongAbsenceOnly) {
    earn(4);
    // The limit is an hour: one second less keeps all four, one second more clears them from the
    // room and from what is pending.
    sparkles->came_back(3599.0);
    EXPECT_EQ(shown(), 4u);
    sparkles->came_back(3601.0);
    EXPECT_EQ(shown(), 0u);
    EXPECT_EQ(gameplay->companionship->pending_count(), 0);
}

TEST_F(SparkleTest, ComeAfterAViewInWhichNoneIsLeft) {
    earn(3);
    Camera& view = *room->find<Camera>("Camera");
    const auto seen = [&] {
        return std::ranges::count_if(sparkles->fx->ids(), [&](int id) {
            return view.in_view(sparkles->fx->world_position(id));
        });
    };
    view.set_transform(Transform::looking_at({0.5f, 1.5f, 0.9f}, {0.5f, 0.8f, 0.3f}));
    // Makes sure that the view really misses them; otherwise the check below would pass without
    // anything moving.
    ASSERT_EQ(seen(), 0);
    gameplay->director->close();
    for (int frame = 0; frame < 150; ++frame)
        tree.frame(0.1);
    // All three have come into view within 15 s, and the count below shows that they moved and
    // were not doubled.
    EXPECT_EQ(seen(), 3);
    EXPECT_EQ(shown(), 3u);
}

TEST_F(SparkleTest, ComesOutFromBehindAButton) {
    tree.resize({844, 390}, {844, 390});
    tree.root().make<CanvasStage>("CanvasStage");
    auto& layer = tree.root().make<CanvasLayer>("Buttons", 1000);
    auto& button = layer.make<Button>("Shop");
    earn(3);
    // The sparkle's place is in screen coordinates and the button's rectangle in those of its
    // layer, so it is converted first.
    button.set_rect(Rect::around(layer.from_screen(place(1)), {90, 60}));
    gameplay->director->close();
    // The button has to cover the sparkle to begin with, or the loop at the end proves nothing.
    ASSERT_TRUE(button.screen_rect().contains(place(1)));
    for (int frame = 0; frame < 250; ++frame)
        tree.frame(0.1);
    EXPECT_EQ(shown(), 3u);
    for (const int id : sparkles->fx->ids())
        EXPECT_FALSE(button.screen_rect().contains(place(id))) << id;
}

// Many draw together, and leave their places to none of those that follow.
TEST_F(SparkleTest, EachHasAPlaceOfItsOwn) {
    for (int i = 0; i < 24; ++i) {
        earn(1);
        // Six seconds between arrivals give the others time to drift, so a newcomer could mistake
        // a place for free.
        for (int frame = 0; frame < 60; ++frame)
            tree.frame(0.1);
    }
    std::set<float> places;
    for (const int id : sparkles->fx->ids())
        places.insert(sparkles->fx->home(id).x);
    EXPECT_EQ(places.size(), 24u);
}

TEST_F(SparkleTest, BringsAPresentWhereTheCrowLooks) {
    const Vec3 near{0.2f, 0.8f, 0.0f};
    const Vec3 present = sparkles->sparkle_now(near);
    EXPECT_LT((present - near).length(), 0.4f);
    // While the first present is there, a second call gives back its place and earns nothing, so
    // the count stays at one.
    EXPECT_EQ(sparkles->sparkle_now(near), present) << "one is enough";
    EXPECT_EQ(gameplay->companionship->pending_count(), 1);
}

TEST_F(SparkleTest, ACrowdWakesAMarvelOutside) {
    auto& outside = room->make<OutsideVista>("OutsideVista");
    // Rain is the weather that brings lightning, which the marvel must hold back.
    outside.apply_sky(SkyState::settled(DayPhase::DAY, Weather::RAIN), true);
    outside.set_heavy_rain(1.0f, true);
    auto& wonder = room->add(std::make_unique<SparkleWonder>(*gameplay));
    const auto run = [&](int seconds) {
        for (int frame = 0; frame < 20 * seconds; ++frame)
            tree.frame(0.05);
    };
    // 18 are too few and 21 are enough, so the threshold lies between them.
    earn(18);
    run(2);
    EXPECT_EQ(wonder.level(), 0.0f) << "too few";
    earn(3);
    run(5);
    EXPECT_EQ(wonder.level(), 1.0f);
    EXPECT_FLOAT_EQ(sparkles->fx->wonder, 1.0f);
    EXPECT_GE(outside.lightning()->wait_s, 2.9f) << "no bolt may tear it";
    // Replaces the whole section, so "met" is gone. The sparkles are still pending but no longer
    // seen, and the marvel fades with them.
    ASSERT_TRUE(session->commit_sections({{"events", Json::object()}}));  // before they have met
    run(5);
    EXPECT_EQ(wonder.level(), 0.0f) << "nobody sees them";
    EXPECT_EQ(sparkles->fx->wonder, 0.0f);
}

namespace {
class SparklesInTheRoom : public testing::Test, protected PlayedRoom {};
}  // namespace

TEST_F(SparklesInTheRoom, AreOutOfReachWhileAThingIsMoved) {
    know_player();
    run(1.0);
    SparkleIntegration& sparkles = *gameplay->sparkles;
    ASSERT_TRUE(sparkles.sparkle_now().finite());
    run(0.1);
    ASSERT_TRUE(sparkles.fx->visible());
    // Read while they are visible, so the tap below goes to the spot where the sparkle was.
    const Vec2 at = sparkles.fx->screen_position(sparkles.fx->ids().front());
    gameplay->things->begin_item_placement("cup");
    ASSERT_TRUE(gameplay->placement->active);
    run(0.1);
    EXPECT_FALSE(sparkles.fx->visible());
    tap(at);
    // Hidden sparkles are kept, not taken: the tap belongs to the thing being placed, and
    // cancelling brings them back.
    EXPECT_EQ(sparkles.fx->ids().size(), 1u);
    gameplay->placement->cancel();
    run(0.1);
    EXPECT_TRUE(sparkles.fx->visible());
}
