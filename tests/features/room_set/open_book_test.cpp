/*
 * Plays an OpenBook in a bare scene tree and measures it from outside, by the corners of its
 * leaves, its seat point, its scale and the signals it sends. The fixture counts finished page
 * turns and moves time on in steps of a sixtieth of a second. The tests cover turning a page,
 * standing the book up, and its coming and going.
 */
#include "features/room_set/open_book.h"

#include <gtest/gtest.h>

#include "platform/tree/scene_tree.h"

class OpenBookTest : public testing::Test {
protected:
    OpenBookTest() {
        book.page_turned.connect([this] { ++turned; });
    }
    void run(float seconds) {
        // Rounded to whole frames, so a float slightly off does not cost one: 0.7 s gives 42
        // frames.
        for (int frame = 0; frame < std::lround(seconds * 60.0f); ++frame)
            tree.frame(1.0 / 60.0);
    }
    SceneTree tree;
    OpenBook& book = tree.root().make<OpenBook>("Book");
    int turned = 0;
};

TEST_F(OpenBookTest, ThePageRollsOverAndLiesDown) {
    const Vec3 right = book.leaf_corner();
    book.turn_page();
    run(0.7f);
    EXPECT_GT(book.leaf_corner().y, right.y + 0.05f) << "in the air";
    EXPECT_EQ(turned, 0);
    run(0.5f);
    EXPECT_EQ(turned, 1);
    // The turned leaf is back at its starting corner, ready to be the next page.
    EXPECT_LT((book.leaf_corner() - right).length(), 1e-4f) << "the next page lies there";

    book.set_open(0.0f, 0.1f);
    run(0.2f);
    book.turn_page();
    // Longer than the 1.2 s in which the first turn was done, so a late turn would be counted.
    run(2.0f);
    EXPECT_EQ(turned, 1) << "a shut book has no page to turn";
}

TEST_F(OpenBookTest, StandsOnItsSpineBeforeTheReader) {
    const Vec3 foot{1.0f, 0.7f, 0.3f}, toward{0.0f, 0.4f, 2.0f};
    // The second argument is a direction whose height is dropped: {0, 0.4, 2} becomes straight
    // along z. The seat therefore lies 0.26 along z from the foot and faces back along it.
    book.stand_on(foot, toward);
    EXPECT_LT((book.anchor("SpineFoot")->global_position() - foot).length(), 1e-4f);
    EXPECT_LT((book.seat_point() - foot - Vec3{0.0f, 0.0f, 0.26f}).length(), 1e-4f);
    EXPECT_LT((book.seat_facing() - Vec3{0.0f, 0.0f, -1.0f}).length(), 1e-4f);
    EXPECT_GT(book.leaf_corner(false).y, book.leaf_corner(true).y + 0.25f);
    // Half open, both covers lean toward the reader alike.
    EXPECT_GT(book.leaf_corner().z, foot.z + 0.05f);
}

TEST_F(OpenBookTest, ComesAndGoes) {
    std::string told;
    book.appeared.connect([&] { told += "appeared "; });
    book.vanished.connect([&] { told += "vanished "; });
    book.appear({0.0f, 0.7f, 0.0f}, {0.0f, 0.0f, 1.0f});
    EXPECT_LT(book.scale().x, 0.02f);
    run(1.3f);
    EXPECT_NEAR(book.scale().x, 1.0f, 1e-4f);
    book.vanish();
    run(0.7f);
    // One string for both signals checks their order as well as their number.
    EXPECT_EQ(told, "appeared vanished ");
    EXPECT_FALSE(book.visible());
}
