// Watering by hand in the real room, with a finger.

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/gameplay/gameplay.h"
#include "features/garden/garden_service.h"
#include "features/garden/peanut_planter.h"
#include "features/garden/watering_mode.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "scenes/main_scene.h"

namespace {

class Watering : public testing::Test {
protected:
    Watering() {
        Arguments tool = given;
        tool.tool_run = true;
        set_arguments(tool);
        Files().remove_all(user_path("profiles"));
        tree.root().make<CanvasStage>("CanvasStage");
        tree.resize({900, 1950}, {900, 1950});
        room = &tree.root().add(make_main_scene());
        run(0.5f);
        gameplay = room->find<Gameplay>("Gameplay");
        gameplay->garden->sync_growth();
        Json profile = gameplay->session->snapshot();
        profile.edit("wallet").set("golden_drops", 2);
        gameplay->session->commit_snapshot(profile);
        gameplay->inspection->activate("peanut");
        run(1.0f);
        watering = gameplay->first_below<WateringMode>();
        watering->patch_filled.connect([this](int) { ++quarters; });
        watering->cancelled.connect([this] { ++cancels; });
    }
    ~Watering() override { set_arguments(given); }

    void run(float seconds) {
        for (int i = 0; i < std::lround(seconds * 30); ++i)
            tree.frame(1.0 / 30);
    }
    void touch(Vec2 at, bool down, int finger = 0) {
        InputEvent event;
        event.index = finger;
        event.position = at;
        event.pressed = down;
        tree.dispatch(event);
    }
    // So that the water falls there, in shares of the bed.
    [[nodiscard]] Vec2 finger_for(Vec2 share) const {
        const Vec3 at = gameplay->planter->to_global(watering->bed().at(share));
        return SpaceWorld::of(*room).camera()->project(at) +
               Vec2{0, 24 * watering->first_below<CanvasLayer>()->scale()};
    }
    void wipe(float down) {
        touch(finger_for({0.0f, down}), true);
        for (float x = 0.0f; x <= 1.0f; x += 0.05f) {
            InputEvent move;
            move.kind = InputEvent::Kind::drag;
            move.position = finger_for({x, down});
            tree.dispatch(move);
            run(0.1f);
        }
        touch(finger_for({1.0f, down}), false);
    }
    [[nodiscard]] std::int64_t drops() const {
        return gameplay->session->view("wallet")["golden_drops"].to_int();
    }

    const Arguments given = arguments();
    SceneTree tree;
    Node* room;
    Gameplay* gameplay;
    WateringMode* watering;
    int quarters = 0, cancels = 0;
};

}  // namespace

TEST_F(Watering, SpendsADropOnceAllTheEarthIsWet) {
    const auto* input = room->find<InputCoordinator>("InputCoordinator");
    ASSERT_TRUE(watering->begin());
    EXPECT_FALSE(input->allows_world_input());
    EXPECT_FALSE(watering->begin()) << "once at a time";
    run(1.0f);
    for (int i = 0; i < 12 && watering->waters(); ++i)
        wipe(i % 3 == 0 ? 0.2f : i % 3 == 1 ? 0.5f : 0.8f);
    EXPECT_EQ(quarters, 4);
    EXPECT_EQ(drops(), 2) << "not before it has sunk in";
    run(0.6f);
    EXPECT_EQ(drops(), 1);
    run(2.5f);
    EXPECT_FALSE(watering->active());
    EXPECT_TRUE(input->allows_world_input());
    EXPECT_EQ(cancels, 0);
    EXPECT_FLOAT_EQ(watering->wetness(), 1.0f) << "it stays dark";
    EXPECT_FALSE(watering->begin()) << "it is still wet";
}

TEST_F(Watering, CostsNothingWhenASecondFingerEndsIt) {
    ASSERT_TRUE(watering->begin());
    run(1.0f);
    wipe(0.5f);
    touch(finger_for({0.4f, 0.5f}), true, 0);
    touch(finger_for({0.6f, 0.5f}), true, 1);
    run(1.0f);
    EXPECT_EQ(cancels, 1);
    EXPECT_FALSE(watering->active());
    EXPECT_EQ(drops(), 2);
    run(2.0f);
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
