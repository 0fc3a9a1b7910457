/*
 * Tries the real cups and pot without a room around them. Points on the table are projected
 * through a camera and given to the touch session as presses and moves, then frames run until fill
 * levels, signals and the pot's position answer. The fixture puts the pot down first and notes its
 * home, which later tests compare with where it returns. Tests of the liquid and the flowers skip
 * the hand and set the state of the player's cup directly.
 */
#include "features/tea/tea_set.h"

#include <gtest/gtest.h>

#include "features/tea/tea_camera.h"
#include "features/tea/tea_fx.h"
#include "platform/base/numbers.h"
#include "platform/device/device.h"
#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"

namespace {

class TeaSetTest : public testing::Test {
protected:
    TeaSetTest() {
        tree.resize({800, 600}, {800, 600});
        camera.set_transform(Transform::looking_at({0.2f, 0.6f, 0.9f}, {-0.05f, 0.05f, 0.0f}));
        camera.make_current();
        set.signals().pour_end.connect(
            [this](TeaCup cup, bool full) { ends.emplace_back(cup, full); });
        rest_pot_at(0.2f);
        home = set.pot_centre();
    }

    // Moves just the resting place; the two other places are the same for every x. Tests that call
    // it again leave `home` at the value noted in the constructor.
    void rest_pot_at(float x) {
        const auto stands = [](Vec3 at) {
            return Transform{Quat::axis_angle(UP, PI), at, Vec3::all(TeaTable::POT_SCALE)};
        };
        set.place_pot({stands({0.14f, 0.0f, 0.0f}), stands({-0.09f, 0.0f, -0.035f})},
                      stands({x, 0.0f, 0.0f}));
    }

    // Rounds to whole frames: 0.02 s is 1.2 frames and runs one, 2.5 s runs 150.
    void run(float seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60.0f); ++frame)
            tree.frame(1.0 / 60.0);
    }
    // Draws the pot across the screen in ten equal steps with a frame after each, as a finger
    // would. It stays pressed, so the caller has to release it.
    void carry(Vec3 to) {
        const Vec2 from = camera.project(set.pot_centre());
        hand.press(from);
        for (int step = 1; step <= 10; ++step) {
            hand.move(lerp(from, camera.project(to), static_cast<float>(step) / 10.0f));
            run(0.02f);
        }
    }
    [[nodiscard]] Vec3 beside(TeaCup cup) {
        return set.cup(cup).global_position() + Vec3{0.02f, 0.12f, 0.0f};
    }

    // Declared first: the references below are initialised in this order, each from a node that
    // already exists in the tree.
    SceneTree tree;
    Camera& camera = tree.root().make<Camera>("Camera");
    TeaSet& set =
        tree.root().make<TeaSet>("TeaTable", TeaTable::Layout{{-0.2f, 0.0f, -0.035f}, 1.2f, 0.8f});
    TeaSession& hand = *set.first_below<TeaSession>();
    TeaFx& mine = *set.cup(TeaCup::PLAYER).first_below<TeaFx>();
    std::vector<std::pair<TeaCup, bool>> ends;
    Vec3 home;
};

}  // namespace

TEST_F(TeaSetTest, ACarriedPotFillsTheCupItIsMeantForAndNoMore) {
    carry(beside(TeaCup::PLAYER));
    EXPECT_EQ(mine.fill, 0.0f) << "the stream is still on its way";
    run(2.5f);
    EXPECT_GT(mine.fill, 0.2f);
    EXPECT_LT(mine.fill, 1.0f);
    run(5.0f);
    EXPECT_EQ(mine.fill, 1.0f);
    EXPECT_EQ(set.tea(TeaCup::CROW).fill, 0.0f);
    // One ending, and it is reported when the cup is full, not when the hand lets go, which
    // happens further down.
    EXPECT_EQ(ends, (std::vector{std::pair(TeaCup::PLAYER, true)}));
    hand.release();
    run(1.5f);
    EXPECT_LT(distance(set.pot_centre(), home), 0.001f) << "it stands where it stood";
}

TEST_F(TeaSetTest, APotHeldHighOverACupIsMeantForIt) {
    for (const TeaCup cup : {TeaCup::PLAYER, TeaCup::CROW}) {
        // Straight above the cup and higher than beside() would hold it.
        carry(set.cup(cup).global_position() + UP * 0.16f);
        run(0.5f);
        EXPECT_EQ(set.pot_over(), cup);
        hand.release();
        run(1.5f);
    }
}

TEST_F(TeaSetTest, AFullCupDoesNotKeepThePotFromTheOther) {
    mine.fill = 1.0f;
    rest_pot_at(0.28f);  // it comes past the full one first
    run(1.0f);
    // The point is 40 percent of the way to the crow's cup, so still nearer the full one. It must
    // count for the crow all the same.
    carry(lerp(set.cup(TeaCup::PLAYER).global_position(), beside(TeaCup::CROW), 0.4f));
    run(0.5f);
    EXPECT_EQ(set.pot_over(), TeaCup::CROW);
}

TEST_F(TeaSetTest, APotPulledToTheSkyStaysOnTheTable) {
    // Far behind the table and above it. However far the finger goes, the pot may move back less
    // than 0.25 from home.
    carry({0.5f, 0.7f, -1.5f});
    run(1.0f);
    EXPECT_GT(set.pot_centre().z, home.z - 0.25f);
}

TEST_F(TeaSetTest, APotLetGoWhilePouringStopsAtOnce) {
    carry(beside(TeaCup::CROW));
    run(2.5f);
    const float level = set.tea(TeaCup::CROW).fill;
    EXPECT_GT(level, 0.1f);
    hand.release();
    // No frame runs between the release and this check, so the ending has to be sent within
    // release() itself. The level must then stay exactly as it was.
    EXPECT_EQ(ends, (std::vector{std::pair(TeaCup::CROW, false)}));
    run(2.0f);
    EXPECT_EQ(set.tea(TeaCup::CROW).fill, level);
}

TEST_F(TeaSetTest, AStillFingerDrinksFromThePlayersCupAlone) {
    for (const TeaCup cup : {TeaCup::CROW, TeaCup::PLAYER}) {
        set.tea(cup).fill = 0.8f;
        run(1.0f);
        const SpaceNode& shown = set.cup(cup);
        // Both the opening and the wall must count as the cup; the press then uses the wall.
        EXPECT_EQ(set.cup_at(camera.project(shown.to_global({0.0f, 0.055f, 0.0f}))), cup);
        const Vec2 point = camera.project(shown.to_global({0.0f, 0.025f, 0.04f}));  // its wall
        ASSERT_EQ(set.cup_at(point), cup);
        hand.press(point);
        run(1.5f);
        EXPECT_EQ(hand.drinking(), cup == TeaCup::PLAYER);
        EXPECT_EQ(set.tea(cup).fill < 0.8f, cup == TeaCup::PLAYER);
        // A jump of 15 pixels is no longer a still finger and ends the drinking at once.
        hand.move(point + Vec2{15.0f, 0.0f});
        EXPECT_FALSE(hand.drinking());
        hand.release();
    }
}

TEST_F(TeaSetTest, AFingerThatRollsALittleDrinksOnWhateverTheScreen) {
    // The screen belongs to the device and not to this test, so it is kept here and put back at
    // the end.
    const Screen before = device().screen();
    for (const float density : {1.0f, 2.0f, 3.0f}) {
        device().set_screen({.window = tree.content_size(), .scale = density});
        for (const float roll_pt : {2.0f, 5.0f, 10.0f}) {
            SCOPED_TRACE(testing::Message() << roll_pt << " points, " << density << " pixels each");
            mine.fill = 0.8f;
            run(1.0f);
            const Vec2 point =
                camera.project(set.cup(TeaCup::PLAYER).to_global({0.0f, 0.055f, 0.0f}));
            hand.press(point);
            for (int frame = 0; frame < 120; ++frame) {
                // The finger circles around the point where it pressed, at 0.1 radians a frame,
                // nearly two rounds in all. The radius is given in points: 10 points at density 3
                // are 30 pixels, and still no drag.
                hand.move(point + Vec2{density * roll_pt, 0.0f}.rotated(0.1f * float(frame)));
                run(1.0f / 60);
            }
            EXPECT_TRUE(hand.drinking());
            EXPECT_LT(mine.fill, 0.73f);
            hand.release();
        }
    }
    device().set_screen(before);
}

TEST_F(TeaSetTest, ASipEndsWithTheLastDrop) {
    mine.fill = 0.12f;
    run(1.0f);
    int sips = 0, ended = 0;
    set.signals().sip_start.connect([&] { ++sips; });
    set.signals().sip_end.connect([&] { ++ended; });
    hand.press(camera.project(set.cup(TeaCup::PLAYER).to_global({0.0f, 0.055f, 0.0f})));
    run(5.0f);
    EXPECT_EQ(mine.fill, 0.0f);
    EXPECT_EQ(sips, 1);
    // The end is sent when the cup runs empty. Holding on must neither start a new sip nor end the
    // old one twice.
    EXPECT_EQ(ended, 1) << "though the finger stays";
}

TEST_F(TeaSetTest, ThePotComesBackToAFingerThatAPalmDisturbed) {
    carry(beside(TeaCup::PLAYER));
    run(1.0f);
    const Vec3 held = set.pot_centre();
    hand.release();
    run(1.0f);
    EXPECT_LT(distance(set.pot_centre(), home), 0.01f);
    // Takes the pot up again from a point over the cup, without a press on the pot itself, which
    // is standing at home by now.
    hand.go_on(camera.project(beside(TeaCup::PLAYER)));
    run(1.0f);
    EXPECT_LT(distance(set.pot_centre(), held), 0.02f);
    run(6.0f);
    EXPECT_EQ(mine.fill, 1.0f);
}

TEST_F(TeaSetTest, TheLevelIsTheVolume) {
    const auto height = [this](float fill) {
        mine.fill = fill;
        run(2.0f);
        // The constant divisor cancels out in the ratios below; two seconds let the surface settle
        // first.
        return mine.surface_y() / 1.2f;
    };
    const float empty = height(0.0f), full = height(1.0f);
    // Half the tea stands at 0.6 of the height and a tenth at 0.2, because the cup is narrower at
    // the bottom and a little tea rises quickly there.
    EXPECT_NEAR((height(0.5f) - empty) / (full - empty), 0.6f, 0.04f);
    EXPECT_NEAR((height(0.1f) - empty) / (full - empty), 0.2f, 0.04f);
}

TEST_F(TeaSetTest, FlowersStayInTheCupWhateverIsDoneToThem) {
    mine.fill = 1.0f;
    mine.set_flowers("spring", 12);
    run(1.0f);
    Random random{7};
    for (int i = 0; i < 60; ++i) {
        mine.poke(set.cup(TeaCup::PLAYER).to_global({random.range(-0.04f, 0.04f), 0.06f, 0.0f}));
        mine.stir = random.unit();
        mine.fill = random.unit();
        run(0.1f);
        const auto flowers = set.cup(TeaCup::PLAYER).find_all_below("Floating");
        // The number must hold through all the poking, stirring and changes of level: no flower is
        // lost and none is added.
        ASSERT_EQ(flowers.size(), TeaFlowers::MOST);
        for (Node* flower : flowers)
            ASSERT_LT(as<SpaceNode>(flower)->position().flat().length(), 0.049f);
    }
}

TEST_F(TeaSetTest, AFlowerThatFallsComesToLieInTheCup) {
    // Set before the flower is added, so that it starts above the cup instead of on the tea.
    mine.flowers_fall = true;
    mine.add_flower("spring", {0.01f, 0.0f});
    const auto above = [this] {
        return set.cup(TeaCup::PLAYER).find_below<SpaceNode>("Floating")->position().y;
    };
    run(0.2f);
    EXPECT_GT(above(), 0.1f) << "over the rim";
    run(1.0f);
    EXPECT_LT(above(), 0.03f);
}
