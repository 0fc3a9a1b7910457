/*
 * Plays fingers on a complete room and checks which feature answers, what the camera and the crow
 * do, and what is left in the session. Touches go in as taps or drag events, the room is run for a
 * stretch of time so that animations and camera moves can finish, and the result is read from the
 * gameplay's parts. Screen points are worked out from the room itself, so they hold only for the
 * view in which they were taken. Where a test needs lights or buttons it can count, Lights stands
 * in for them.
 */
#include "features/touch/world_interactions.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "core/game_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_wear/crow_wardrobe.h"
#include "features/garden/watering_mode.h"
#include "features/room_set/tin_box.h"
#include "features/shop/shop_service.h"
#include "features/sparkle/sparkle_integration.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/device/clock.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "support/played_room.h"

namespace {

// Fingers on the real room.
class RoomTouches : public testing::Test, protected PlayedRoom {
protected:
    RoomTouches() : PlayedRoom({.start_unix = 1780213800}) {  // on no feast day
        run(1.0);
        // Taken after the room has run for a second, and used by the tests as their handle on the
        // crow.
        crow = gameplay->behavior;
    }

    // Projects a point 0.14 above the crow's position. It is worked out anew on each call, because
    // both the crow and the camera may have moved since the last one.
    [[nodiscard]] Vec2 crow_point() const {
        return on_screen(crow->position() + Vec3{0.0f, 0.14f, 0.0f});
    }

    // The first tap only brings the player to the crow.
    void sit_beside_it() {
        // Two seconds let the camera arrive and the crow settle. A failed ASSERT in here ends only
        // this helper, not the test that called it.
        tap(crow_point());
        run(2.0f);
        ASSERT_TRUE(gameplay->interactions->camera->following());
        ASSERT_EQ(crow->animator->current(), "idle_still");
    }

    [[nodiscard]] Node* world() const { return gameplay->world; }
    [[nodiscard]] Inspection* inspection() const { return gameplay->inspection; }

    CrowBehavior* crow;
};

// Lights wherever the test says, and whatever else lies over the room.
struct Lights final : Node, SparkleTouch, RoomChrome {
    // Gives the index of the first light closer than 30 units, or -1. A light exactly 30 away is
    // not hit.
    int hit_at(Vec2 point) const override {
        for (std::size_t i = 0; i < places.size(); ++i) {
            if (distance(places[i], point) < 30.0f)
                return static_cast<int>(i);
        }
        return -1;
    }
    // Erasing moves the later lights down by one, so an index from hit_at is good for one
    // collection only.
    bool collect_at(Vec2 point) override {
        const int hit = hit_at(point);
        if (hit >= 0)
            places.erase(places.begin() + hit);
        return hit >= 0;
    }
    void toast(std::string_view text) override { said = text; }
    void toggle_chrome() override { ++toggles; }
    // Starts as shown; each odd number of toggles means put away.
    bool chrome_put_away() const override { return toggles % 2 == 1; }
    void toggle_follow_bare() override {}

    std::vector<Vec2> places;
    std::string said;
    int toggles = 0;
};

}  // namespace

TEST_F(RoomTouches, ATapOnTheCrowIsAnsweredByTheCrowAlone) {
    // A tap on empty sky first, to show that the crow does not react to just any touch.
    tap({300, 100});
    run(0.5f);
    EXPECT_EQ(crow->animator->current(), "idle_still");
    sit_beside_it();
    tap(crow_point());
    run(0.4f);
    EXPECT_NE(crow->animator->current(), "idle_still");
    EXPECT_GT(crow->touch_left, 0.0f);
}

TEST_F(RoomTouches, ButtonsThatATapPutAwayComeBack) {
    know_player();
    run(0.5);
    const WorldUi& ui = *gameplay->ui;
    const Vec2 sky{300, 100}, blanket = on_screen(crow->position() + Vec3{0.2f, 0, 0});
    ASSERT_EQ(inspection()->target_at(blanket), "blanket");
    // Each case starts with the buttons put away and has to end in the plain room, where they must
    // be back without another tap on the sky.
    const struct {
        const char* after;
        std::function<void()> done;
    } cases[]{
        {"a tap on the blanket", [&] { tap(blanket); }},
        {"a close look",
         [&] {
             inspection()->activate("cup");
             run(1.0);
             inspection()->return_to_room();
         }},
        {"a visit to the crow",
         [&] {
             gameplay->interactions->camera->start_follow();
             run(1.0);
             tap(sky);  // there it is another view's buttons that go
             gameplay->interactions->camera->exit_follow();
         }},
    };
    for (const auto& c : cases) {
        tap(sky);
        run(0.5);
        ASSERT_FALSE(ui.chrome_expanded) << c.after;
        c.done();
        run(2.0);
        EXPECT_TRUE(ui.chrome_expanded) << c.after;
    }
    // The loop left the buttons out, so this is the opposite check: the blanket brings them back
    // but does not hide them.
    tap(blanket);
    run(0.5);
    EXPECT_TRUE(ui.chrome_expanded) << "it takes none away";
}

TEST_F(RoomTouches, WhoPatsItsHeadStaysWithItWhenItDucks) {
    sit_beside_it();
    Vec2 crown = crow_point();
    // Climbs in steps of 4 units while the next step still hits the crow, and so ends at the
    // highest point that counts as crow. If the head ducks, this is the first place to miss it.
    while (inspection()->target_at(crown - Vec2{0.0f, 4.0f}) == "crow")
        crown.y -= 4.0f;
    for (int pat = 0; pat < 5; ++pat) {
        tap(crown);
        run(0.5f);
        EXPECT_TRUE(gameplay->interactions->camera->following()) << "pat " << pat;
    }
}

TEST_F(RoomTouches, TwoTapsOpenTheTalk) {
    tap(crow_point());
    // Follows the first tap with no run between, so it counts as the second of a pair and not as a
    // new visit.
    tap(crow_point());
    run(6.0f);
    EXPECT_EQ(gameplay->director->current_topic(), "chat_hub");
}

TEST_F(RoomTouches, AStrokePetsItUntilTheFingerLifts) {
    sit_beside_it();
    int lines = 0;
    gameplay->director->line_spoken.connect([&](const std::string&, bool) { ++lines; });
    const Vec2 from = crow_point();
    touch(from, true);
    for (int i = 0; i < 60; ++i) {
        // One second of strokes in 60 events: the position swings up to 40 units to either side of
        // the start, a little less than twice over.
        InputEvent drag{.kind = InputEvent::Kind::drag,
                        .position = from + Vec2{40.0f * std::sin(static_cast<float>(i) / 5.0f), 0}};
        drag.relative = {1, 0};
        tree->dispatch(drag);
        run(1.0f / 60);
    }
    EXPECT_TRUE(crow->petting);
    EXPECT_EQ(lines, 1) << "it has a word for the hand";
    touch(from, false);
    run(0.1f);
    EXPECT_FALSE(crow->petting);
    EXPECT_TRUE(gameplay->session->view("events").find("first_petted"));
}

TEST_F(RoomTouches, OneSweepGathersAllLightsOnItsWay) {
    gameplay->sparkles->set_name("OwnSparkles");
    auto& lights = gameplay->make<Lights>("Sparkles");
    // Two lights lie on the sweep's line at y 600; the third is 900 units below it and must be
    // left over.
    lights.places = {{450, 600}, {600, 600}, {700, 1500}};
    const Vec2 gaze = world()->find<CameraRig>("CameraRig")->room_angles;
    touch({300, 600}, true);
    // Steps of 10 cannot jump over a light with a reach of 30: the one at 450 is first hit at 430,
    // since 420 is exactly 30 away.
    for (float x = 310; x <= 700; x += 10) {
        InputEvent drag{.kind = InputEvent::Kind::drag, .position = {x, 600}, .relative = {10, 0}};
        tree->dispatch(drag);
    }
    touch({700, 600}, false);
    EXPECT_EQ(lights.places.size(), 1u);
    tap({700, 1500});
    EXPECT_TRUE(lights.places.empty());
    EXPECT_EQ(inspection()->active_id, "") << "what lies behind them was not meant";
    // The view turned while the finger moved from 300 towards the first light, before the stroke
    // became a gathering one.
    EXPECT_NE(world()->find<CameraRig>("CameraRig")->room_angles, gaze) << "up to the first one";
}

TEST_F(RoomTouches, ThingsWaitForTheEndOfAQuietHour) {
    auto& chrome = gameplay->make<Lights>("Chrome");
    gameplay->interactions->chrome = &chrome;
    const Vec2 vase = point_of("shop_vase_wildflowers_01");
    crow->companion_mode = "study";
    tap(vase);
    EXPECT_EQ(inspection()->active_id, "");
    EXPECT_EQ(chrome.said, "专注结束后再用");
    crow->companion_mode.clear();
    tap(vase);
    EXPECT_EQ(inspection()->active_id, "shop_vase_wildflowers_01");
    // Neither the refused tap nor the accepted one may count as a tap on empty room, which would
    // toggle the buttons.
    EXPECT_EQ(chrome.toggles, 0);
}

TEST_F(RoomTouches, TheCrowKnowsWhetherTheLampIsLit) {
    gameplay->open_closeup("lamp");
    // A copy, because the next close look changes the entry. The lamp may start either way, so
    // only the difference between the two visits is fixed.
    const Json first = gameplay->director->objects["lamp"];
    gameplay->open_closeup("lamp");
    EXPECT_NE(gameplay->director->objects["lamp"], first);
    EXPECT_TRUE(first == "on" || first == "off");
}

TEST_F(RoomTouches, TheTinOpensWhereItStands) {
    const auto* lid = world()->find("TinBox")->find_below<SpaceNode>("LidAnchor");
    // Copied before the first tap; both openings are measured from this rest position.
    const Transform closed = lid->transform();
    tap(point_of("tin"));
    run(1.0f);
    EXPECT_NEAR(lid->position().y - closed.origin.y, 0.06f, 1e-4f);
    EXPECT_EQ(inspection()->active_id, "");
    EXPECT_EQ(gameplay->ui->page, "collection");
    gameplay->ui->close_panel();
    // A tenth of a second leaves the lid partway down. The second opening must still end 0.06
    // above rest, not 0.06 above where it was caught.
    run(0.1f);
    tap(point_of("tin"));  // again, on its way down
    run(1.0f);
    EXPECT_TRUE(gameplay->tin->opened());
    EXPECT_NEAR(lid->position().y - closed.origin.y, 0.06f, 1e-4f);
    gameplay->ui->close_panel();
    run(0.5f);
    // Compared exactly, so that no remainder of the movement adds up over many openings.
    EXPECT_EQ(lid->transform(), closed);
}

TEST_F(RoomTouches, TheTinStaysShutWhileAStoryWaitsForSomethingElse) {
    RoomDirector& director = *gameplay->director;
    ASSERT_TRUE(director.start_topic("s_onb_sparkle"));
    // Plays the story on until it stands at the step that only a collected sparkle can finish. The
    // tin must neither open there nor count as that step.
    while (!director.waits_for("sparkle_collected")) {
        run(0.5f);
        director.runner->advance();
    }
    run(3.0f);
    tap(point_of("tin"));
    run(1.0f);
    EXPECT_FALSE(gameplay->tin->opened());
    EXPECT_TRUE(director.waits_for("sparkle_collected"));
}

TEST_F(RoomTouches, APlantInViewCanBeWateredForADrop) {
    // Edits a snapshot and commits it whole, so the session holds exactly one drop before the
    // plant is looked at.
    Json profile = gameplay->session->snapshot();
    profile.edit("wallet").set("golden_drops", 1);
    profile.edit("events").set("met", Json::object({{"at", 1}}));
    ASSERT_TRUE(gameplay->session->commit_snapshot(profile));
    inspection()->activate("peanut");
    run(0.5f);
    const auto* hud = world()->find<NavigationHud>("NavigationHUD");
    ASSERT_TRUE(hud->primary->visible_in_tree());
    hud->primary->press();
    run(1.2f);  // the drop flies to the plant
    EXPECT_TRUE(gameplay->first_below<WateringMode>()->active());
    EXPECT_TRUE(hud->primary->disabled());
    EXPECT_EQ(gameplay->session->view("wallet")["golden_drops"], 1) << "spent when all is wet";
}

TEST_F(RoomTouches, FeaturesAreAskedInTheirOrder) {
    // Writes its letter each time it is asked; `takes` decides whether those after it are still
    // asked.
    struct Feature final : Node, DirectHandler {
        std::string* asked = nullptr;
        char letter = 0;
        bool takes = false;
        bool tap(Vec2) override {
            *asked += letter;
            return takes;
        }
    };
    std::string asked;
    const auto join = [&](char letter, int priority) -> Feature& {
        auto& feature = gameplay->make<Feature>("Feature");
        feature.asked = &asked;
        feature.letter = letter;
        gameplay->interactions->add_direct_handler(feature, priority);
        return feature;
    };
    Feature& a = join('a', 50);
    join('b', 0);
    Feature& c = join('c', 50);
    join('d', 110);
    constexpr Vec2 CEILING{0.0f, -2000.0f};  // nothing of the room answers there
    gameplay->interactions->handle_tap(CEILING);
    // Adding a handler again moves it behind its equals and does not list it twice. The passes
    // give "dacb" at first, "dcab" after this, and "dc" once c takes the tap and a and b are no
    // longer asked.
    gameplay->interactions->add_direct_handler(a, 50);
    gameplay->interactions->handle_tap(CEILING);
    c.takes = true;
    gameplay->interactions->handle_tap(CEILING);
    EXPECT_EQ(asked,
              "dacb"
              "dcab"
              "dc");
    a.set_name("A");
    c.set_name("C");
    const std::vector<std::string> order = gameplay->interactions->direct_order();
    const auto at = std::ranges::find(order, "C::50");
    // Guards at[1] below: it fails both when "C::50" was not found and when it is the last entry.
    ASSERT_LT(at - order.begin() + 1, std::ssize(order));
    EXPECT_EQ(at[1], "A::50");
}

TEST_F(RoomTouches, TheCrowPutsOnWhatThePlayerChose) {
    own("wear_scarf");
    // On before off, so that the second round has something to take away.
    for (const bool on : {true, false}) {
        EXPECT_TRUE(gameplay->shop->set_worn("wear_scarf", on).ok);
        run(0.1f);
        EXPECT_EQ(gameplay->wardrobe->is_worn("wear_scarf"), on);
    }
}
