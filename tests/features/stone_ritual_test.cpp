/*
 * Plays the stone ritual frame by frame in a small room with a camera and one lamp, and checks
 * what it does to the light and when its signals come. The fixture counts arrived stones and
 * endings, while the tests read the lamp directly. Whether a ritual runs out, is skipped or is
 * removed, the lamp must end at the energy it would have had without it.
 */
#include "features/sparkle/stone_ritual.h"

#include <gtest/gtest.h>

#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"

namespace {

struct Ritual : testing::Test {
    Ritual() {
        tree.resize({450, 975}, {450, 975});
        room = &tree.root().make<SpaceNode>("Room");
        auto& camera = room->make<Camera>("Camera");
        camera.set_position({0.0f, 1.4f, 1.8f});
        camera.make_current();
        lamp = &room->make<PointLight>("Lamp");
        lamp->energy = 2.5f;
        ritual = &room->make<StoneRitual>("StoneRitual");
        ritual->stone_arrived.connect([this] { ++stones; });
        ritual->finished.connect([this] { ++ends; });
    }
    // Rounded to whole frames, so that 2.3 seconds are 138 frames even if the float product falls
    // just short.
    void run(float seconds) {
        for (int i = 0; i < std::lround(seconds * 60); ++i)
            tree.frame(1.0 / 60);
    }

    SceneTree tree;
    SpaceNode* room;
    PointLight* lamp;
    StoneRitual* ritual;
    int stones = 0, ends = 0;
    const StoneRitual::Place place{{0.0f, 1.1f, 0.2f}, 0.7f, {30, 30}};
};

}  // namespace

TEST_F(Ritual, BringsEveryStoneHomeAndGivesTheLightBack) {
    ritual->play(place, 3);
    run(2.0f);
    EXPECT_LT(lamp->energy, 1.6f) << "the room holds its breath";
    EXPECT_EQ(stones, 0);
    run(2.3f);
    EXPECT_EQ(stones, 1);
    run(2.0f);
    EXPECT_EQ(stones, 3);
    EXPECT_EQ(ends, 1);
    // Compared exactly: the old value itself must come back, not one that was scaled down and up
    // again.
    EXPECT_EQ(lamp->energy, 2.5f);
}

TEST_F(Ritual, ASkippedOneComesToTheSame) {
    ritual->play(place, 2);
    run(0.5f);
    ritual->skip();
    run(0.5f);
    EXPECT_EQ(stones, 2);
    run(2.0f);
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(lamp->energy, 2.5f);
    EXPECT_TRUE(ritual->clock() < 0.0f);
}

TEST_F(Ritual, KeepsALampAsItWasSwitchedMeanwhile) {
    lamp->energy = 0.0f;
    ritual->play(place, 1);
    run(1.5f);
    lamp->energy = 2.0f;
    run(1.0f);
    // The new 2.0 is taken as the lamp's own energy and dimmed to 0.6 of it, which gives 1.2.
    EXPECT_FLOAT_EQ(lamp->energy, 1.2f);
    run(4.0f);
    EXPECT_EQ(lamp->energy, 2.0f);
}

TEST_F(Ritual, LeavesTheRoomAsItWasWhenItIsTakenAway) {
    ritual->play(place, 1);
    run(1.5f);
    ritual->free_later();
    // free_later needs some frames to take effect, and the lamp is put back by then.
    run(0.1f);
    EXPECT_EQ(lamp->energy, 2.5f);
}
