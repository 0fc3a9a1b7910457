// Watering by hand in the real room, with a finger.

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/garden/garden_service.h"
#include "features/garden/peanut_planter.h"
#include "features/garden/watering_mode.h"
#include "platform/canvas/canvas_stage.h"
#include "room/inspection.h"
#include "room/navigation_hud.h"
#include "support/played_room.h"

namespace {

class Watering : public testing::Test, protected PlayedRoom {
protected:
    Watering() : PlayedRoom({.tool_run = true, .frame_s = 1.0 / 30}) {
        run(0.5);
        gameplay->garden->sync_growth();
        Json profile = gameplay->session->snapshot();
        profile.edit("wallet").set("golden_drops", 2);
        profile.edit("events").set("met", Json::object({{"at", 1}}));
        gameplay->session->commit_snapshot(profile);
        gameplay->inspection->activate("peanut");
        run(1.0);
        watering->patch_filled.connect([this](int) { ++quarters; });
        watering->cancelled.connect([this] { ++cancels; });
    }

    // So that the water falls there, in shares of the bed.
    [[nodiscard]] Vec2 finger_for(Vec2 share) const {
        return on_screen(gameplay->planter->to_global(watering->bed().at(share))) +
               Vec2{0, 24 * watering->first_below<CanvasLayer>()->scale()};
    }
    void wipe(float down) {
        touch(finger_for({0.0f, down}), true);
        for (float x = 0.0f; x <= 1.0f && watering->waters(); x += 0.05f) {
            InputEvent move;
            move.kind = InputEvent::Kind::drag;
            move.position = finger_for({x, down});
            tree->dispatch(move);
            run(0.1);
        }
        touch(finger_for({1.0f, down}), false);
    }
    [[nodiscard]] std::int64_t drops() const {
        return gameplay->session->view("wallet")["golden_drops"].to_int();
    }

    WateringMode* watering = gameplay->first_below<WateringMode>();
    int quarters = 0, cancels = 0;
};

}  // namespace

TEST_F(Watering, SpendsADropOnceAllTheEarthIsWet) {
    const auto* input = room->find<InputCoordinator>("InputCoordinator");
    ASSERT_TRUE(watering->begin());
    EXPECT_FALSE(input->allows_world_input());
    EXPECT_FALSE(watering->begin()) << "once at a time";
    run(1.0);
    for (int i = 0; i < 12 && watering->waters(); ++i)
        wipe(i % 3 == 0 ? 0.2f : i % 3 == 1 ? 0.5f : 0.8f);
    EXPECT_EQ(quarters, 4);
    EXPECT_EQ(drops(), 2) << "not before it has sunk in";
    run(0.6);
    EXPECT_EQ(drops(), 1);
    run(2.5);
    EXPECT_FALSE(watering->active());
    EXPECT_TRUE(input->allows_world_input());
    EXPECT_EQ(cancels, 0);
    EXPECT_FLOAT_EQ(watering->wetness(), 1.0f) << "it stays dark";
    EXPECT_FALSE(watering->begin()) << "it is still wet";
    run(0.5);
    EXPECT_TRUE(room->find<NavigationHud>("NavigationHUD")->countdown->visible_in_tree());
}

TEST_F(Watering, CostsNothingWhenASecondFingerEndsIt) {
    ASSERT_TRUE(watering->begin());
    run(1.0);
    wipe(0.5f);
    touch(finger_for({0.4f, 0.5f}), true, 0);
    touch(finger_for({0.6f, 0.5f}), true, 1);
    run(1.0);
    EXPECT_EQ(cancels, 1);
    EXPECT_FALSE(watering->active());
    EXPECT_EQ(drops(), 2);
    run(2.0);
    EXPECT_FLOAT_EQ(watering->wetness(), 0.0f) << "the earth dries";
}

TEST(WetSoil, FillsAQuarterAfterTheOther) {
    WetSoil soil;
    EXPECT_FLOAT_EQ(soil.coverage(), 0.0f);
    std::vector<int> filled;
    for (int pass = 0; pass < 4; ++pass) {
        for (float x = 0.0f; x < 0.25f; x += 0.02f) {
            for (float y = 0.0f; y <= 1.0f; y += 0.1f)
                std::ranges::copy(soil.drop({x, y}), std::back_inserter(filled));
        }
    }
    EXPECT_EQ(filled, std::vector<int>{0});
    EXPECT_GE(soil.coverage(), 0.25f);
    EXPECT_LT(soil.coverage(), 0.4f);
    EXPECT_FALSE(soil.full());
    soil.drop({-3.0f, 9.0f});  // beside it
    soil.set_all(1.0f);
    EXPECT_TRUE(soil.full());
}
