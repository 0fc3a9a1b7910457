// Watering by hand in the real room, with a finger.

#include <gtest/gtest.h>

#include <algorithm>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/garden/garden_service.h"
#include "features/garden/harvest_pop.h"
#include "features/garden/peanut_planter.h"
#include "features/garden/plant_care.h"
#include "features/garden/watering_can.h"
#include "features/garden/watering_mode.h"
#include "features/sparkle/stone_counter.h"
#include "features/ui/world_ui.h"
#include "platform/canvas/canvas_stage.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "support/played_garden.h"
#include "ui/stone_widget.h"

namespace {

class Watering : public testing::Test, protected PlayedGarden {
protected:
    // PlayedGarden is a base and so is built first; watering exists by the time these are
    // connected.
    Watering() {
        watering->patch_filled.connect([this](int) { ++quarters; });
        watering->cancelled.connect([this] { ++cancels; });
    }

    int quarters = 0, cancels = 0;
};

}  // namespace

TEST_F(Watering, SpendsADropOnceAllTheEarthIsWet) {
    const auto* input = room->find<InputCoordinator>(InputCoordinator::NODE);
    ASSERT_TRUE(watering->begin());
    EXPECT_FALSE(input->allows_world_input());
    EXPECT_FALSE(watering->begin()) << "once at a time";
    // Gives the view time to arrive, since water does not flow before that.
    run(1.0);
    water_all();
    EXPECT_EQ(quarters, 4);
    EXPECT_EQ(drops(), 2) << "not before it has sunk in";
    // The fourth quarter is wet at once, but the drop goes from 2 to 1 only after this pause.
    run(0.6);
    EXPECT_EQ(drops(), 1);
    run(2.5);
    EXPECT_FALSE(watering->active());
    EXPECT_TRUE(input->allows_world_input());
    EXPECT_EQ(cancels, 0);
    EXPECT_FLOAT_EQ(watering->wetness(), 1.0f) << "it stays dark";
    // Refused for another reason than above: nothing is running now, but the plant needs no water.
    EXPECT_FALSE(watering->begin()) << "it is still wet";
    run(0.5);
    EXPECT_TRUE(room->find<NavigationHud>("NavigationHUD")->countdown->visible_in_tree());
}

TEST_F(Watering, HearsAFingerThatComesBeforeTheView) {
    float water = 0.0f;
    // Keeps the strongest value, because the last one signalled could be 0 again.
    watering->spraying.connect([&](float spray) { water = std::max(water, spray); });
    ASSERT_TRUE(watering->begin());
    // Pressed before the view is there and never lifted. The same finger must start to water on
    // arrival, without a second touch.
    touch(finger_at({0.5f, 0.5f}), true);
    ASSERT_TRUE(until([&] { return watering->waters(); }));
    run(0.1);
    EXPECT_GT(water, 0.0f);
}

TEST_F(Watering, CostsNothingWhenASecondFingerEndsIt) {
    ASSERT_TRUE(watering->begin());
    run(1.0);
    wipe(0.5f);
    touch(finger_at({0.4f, 0.5f}), true, 0);
    // The first finger stays down, so this one is a second touch and not a new one. It cancels
    // before the earth is full, and no drop is spent.
    touch(finger_at({0.6f, 0.5f}), true, 1);
    run(1.0);
    EXPECT_EQ(cancels, 1);
    EXPECT_FALSE(watering->active());
    EXPECT_EQ(drops(), 2);
    run(2.0);
    EXPECT_FLOAT_EQ(watering->wetness(), 0.0f) << "the earth dries";
}

TEST_F(Watering, GivesTheStoneBackWhenItCannotBeSaved) {
    StoneWidget& counter = *gameplay->stone_counter->widget;
    gameplay->plant_care->run("peanut");
    ASSERT_TRUE(until([&] { return watering->waters(); }));
    // The counter shows one less as soon as the stone has flown, while drops() stays at 2 until
    // the watering is saved. Every way out without saving has to bring the counter back to 2.
    EXPECT_EQ(counter.shown_count(), 1);
    // Set after the start, so that the saving at the end fails and not the beginning.
    gameplay->session->read_only = true;
    water_all();
    run(1.0);
    EXPECT_TRUE(watering->active()) << "it asks whether to try again";
    EXPECT_EQ(drops(), 2);
    InputEvent back{.kind = InputEvent::Kind::key};
    back.key = Key::back;
    back.pressed = true;
    tree->dispatch(back);
    run(1.0);
    EXPECT_FALSE(watering->active());
    EXPECT_TRUE(room->find<InputCoordinator>(InputCoordinator::NODE)->allows_world_input());
    EXPECT_EQ(counter.shown_count(), 2);
}

TEST_F(Watering, LeavesThoseAloneWhoGoBackWhileTheStoneFlies) {
    gameplay->plant_care->run("peanut");
    // 0.3 seconds is in the middle of the flight, before the watering has begun. Going back then
    // must stop the start that would follow, and the stone returns to the counter.
    run(0.3);
    gameplay->inspection->return_to_room();
    run(2.0);
    EXPECT_FALSE(watering->active());
    EXPECT_EQ(gameplay->stone_counter->widget->shown_count(), 2);
}

TEST_F(Watering, TakesTheStoneFromWhoeverReachesForTheCanMeanwhile) {
    auto* can = room->find_below<WateringCan>("WateringCan");
    ASSERT_TRUE(until([&] { return can->shown(); }));
    gameplay->plant_care->run("peanut");
    run(0.3);
    // The watering starts at once and takes the stone in flight as its payment. If the can asked
    // for another, the counter would end at 0 instead of 1.
    EXPECT_TRUE(can->tap(on_screen(can->global_position() + UP * 0.05f)));
    EXPECT_TRUE(watering->active());
    run(2.0);
    EXPECT_EQ(gameplay->stone_counter->widget->shown_count(), 1) << "it has been paid";
}

TEST_F(Watering, DoesNotBeginUnderAPageThatOpensWhileTheStoneFlies) {
    gameplay->plant_care->run("peanut");
    run(0.3);
    // The page opens in mid-flight. On landing the stone finds the way blocked, so nothing begins
    // and it goes back.
    gameplay->ui->open_panel("album");
    run(2.0);
    EXPECT_FALSE(watering->active());
    EXPECT_EQ(gameplay->stone_counter->widget->shown_count(), 2);
}

TEST_F(Watering, BeginsAtTheCanThatStandsThere) {
    auto* can = room->find_below<WateringCan>("WateringCan");
    int refusals = 0;
    can->pressed_without_drop.connect([&] { ++refusals; });
    // From the room the first tap on the can brings the plant near and nothing more; watering
    // takes a second tap.
    gameplay->inspection->return_to_room();
    run(1.5);
    ASSERT_TRUE(can->shown());
    EXPECT_TRUE(can->tap(on_screen(can->global_position() + UP * 0.05f)));
    run(1.5);
    EXPECT_EQ(gameplay->inspection->active_id, "peanut") << "first it comes near";
    EXPECT_FALSE(watering->active());

    know_player(0);
    // Worked out after the view has moved, since the can is now elsewhere on the screen than at
    // the first tap. It serves both taps below: one without a drop, which is refused, and one with
    // a drop.
    const Vec2 point = on_screen(can->global_position() + UP * 0.05f);
    tap(point);
    EXPECT_EQ(refusals, 1);
    EXPECT_FALSE(watering->active());
    know_player(1);
    run(0.5);
    tap(point);
    EXPECT_TRUE(watering->active());
    run(0.2);
    EXPECT_FALSE(can->shown()) << "it is in the player's hand";
}

// What a player finds who opens the app again after it was killed at that moment.
TEST_F(Watering, LikeEveryRewardIsRightInTheFileAtEachStep) {
    begin_day();
    const ProfileStore& store = *gameplay->session->storage;
    for (const Step& step : steps()) {
        SCOPED_TRACE(step.name);
        step.act();
        // Each step starts from what the one before left, so the test stops at the first that is
        // not reached.
        ASSERT_TRUE(until(step.reached));
        // Read from the file and not from the session, because after a kill nothing else is left.
        // A reward that exists in memory alone fails here.
        const Json kept = store.read_document(store.path).state;
        EXPECT_EQ(Purse::of(kept), step.purse);
    }
}

TEST(WetSoil, FillsAQuarterAfterTheOther) {
    WetSoil soil;
    EXPECT_FLOAT_EQ(soil.coverage(), 0.0f);
    std::vector<int> filled;
    // Drops cover x from 0 to about 0.24, over and over. drop() returns the quarters it has just
    // filled, so quarter 0 must turn up once and not again on later passes.
    for (int pass = 0; pass < 4; ++pass) {
        for (float x = 0.0f; x < 0.25f; x += 0.02f) {
            for (float y = 0.0f; y <= 1.0f; y += 0.1f)
                std::ranges::copy(soil.drop({x, y}), std::back_inserter(filled));
        }
    }
    EXPECT_EQ(filled, std::vector<int>{0});
    EXPECT_GE(soil.coverage(), 0.25f);
    // Each drop wets some earth around it, so the edge spills over 0.25, but not far enough to
    // fill the next quarter.
    EXPECT_LT(soil.coverage(), 0.4f);
    EXPECT_FALSE(soil.full());
    // Far outside in both directions; the call must simply return.
    soil.drop({-3.0f, 9.0f});  // beside it
    soil.set_all(1.0f);
    EXPECT_TRUE(soil.full());
}
