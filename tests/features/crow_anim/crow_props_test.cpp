/*
 * Checks the things that come with certain clips: sleep signs, tears, thought pictures, reading
 * and the book from the bag. Each prop is found below the crow or through the animator, set going
 * by a clip or by a call of its own, and watched over many frames. Much of it is about endings:
 * what stays, fades or is hidden once the clip changes or the time is up.
 */
#include "crow_stage.h"

#include <gmock/gmock.h>

#include "features/crow_anim/crow_book_from_bag.h"
#include "features/crow_anim/crow_reader.h"
#include "features/crow_anim/crow_tears.h"
#include "features/crow_anim/crow_thought_bubble.h"
#include "features/crow_anim/crow_zzz.h"
#include "features/room_set/open_book.h"

using testing::ElementsAre;

// Three signs, each larger, then a longer pause; those in the air stay there.
TEST_F(CrowStage, SnoresInThreesWhileItSleeps) {
    run(0.1f);
    auto& zzz = *crow->find<CrowZzz>("CrowZzz");
    std::vector<float> times;
    double now = 0.0;
    // Stamped with the test's own clock, which moves on only after each frame.
    zzz.child_added.connect([&](Node&) { times.push_back(static_cast<float>(now)); });
    animator->play("sleeping");
    for (int frame = 0; frame < 9 * 60; ++frame) {
        tree.frame(1.0 / 60.0);
        now += 1.0 / 60.0;
    }
    // The signs are due at about 0.4, 1.6, 2.8, 5.4 and 6.6 s, so nine seconds hold the five that
    // are read below.
    ASSERT_GE(times.size(), 5u);
    EXPECT_NEAR(times[0], 0.4f, 0.1f);
    for (const int next : {1, 2, 4})
        EXPECT_NEAR(times[next] - times[next - 1], 1.2f, 0.2f) << next;
    EXPECT_NEAR(times[3] - times[2], 2.6f, 0.2f);

    animator->play("idle_still");
    run(0.1f);
    const std::size_t made = times.size();
    ASSERT_FALSE(zzz.children().empty());
    // The newest sign, as it has the longest time left and must outlive the half second in which
    // it is watched.
    const auto* last = as<SpaceNode>(zzz.children().back().get());
    const float height = last->global_position().y;
    anchor->set_position({3.0f, 0.0f, 0.0f});
    run(0.5f);
    EXPECT_GT(last->global_position().y, height);
    EXPECT_LT(last->global_position().x, 1.0f) << "it stays where the crow was";
    run(5.0f);
    EXPECT_TRUE(zzz.children().empty());
    EXPECT_EQ(times.size(), made);
}

TEST_F(CrowStage, TearsKeepToTheCheekAndToTheirOwnClip) {
    const auto shown = [&] {
        std::vector<const MeshNode*> drops;
        for (Node* tears : crow->find_all_below("CrowTears"))
            for (const auto& drop : tears->children())
                if (drop->visible())
                    drops.push_back(as<MeshNode>(drop.get()));
        return drops;
    };
    EXPECT_TRUE(shown().empty());
    animator->play("cry_quiet_in");
    std::size_t seen = 0;
    for (int frame = 0; frame < 2 * 60; ++frame) {
        tree.frame(1.0 / 60.0);
        for (const MeshNode* drop : shown()) {
            // Taken into the head's own space, so the limits hold however the clip moves the head.
            const Vec3 from_eyes = bone("head").inverse() * drop->global_position();
            ++seen;
            EXPECT_LT(std::abs(from_eyes.y), 0.12f);
            EXPECT_GT(from_eyes.z, 0.0f) << "on its face";
            EXPECT_LT(from_eyes.length(), 0.16f);
        }
    }
    // Counts every visible drop in every frame. Without it the loop would also pass if no tear
    // ever showed.
    EXPECT_GT(seen, 50u);
    animator->play("idle_still");
    run(0.1f);
    EXPECT_TRUE(shown().empty());
}

TEST_F(CrowStage, ThinksInPicturesThatItKnows) {
    CrowThoughtBubble& cloud = *animator->thought_bubble();
    animator->think({"submarine"});
    EXPECT_FALSE(cloud.open());
    // The unknown picture is left out and the known one still opens the cloud; with no known
    // picture at all it stays shut.
    animator->think({"star", "submarine"}, 2.0f);
    EXPECT_THAT(cloud.icons(), ElementsAre("star"));
    run(1.5f);
    // Replaces a thought that had half a second left. Were the old time still running, the cloud
    // would be closed long before 9.9 s.
    animator->think({"heart", "note", "moon"}, 10.0f);
    run(9.9f);
    EXPECT_TRUE(cloud.open() && !cloud.closing()) << "the new thought has its own time";
    run(0.5f);
    EXPECT_TRUE(cloud.closing());
    run(1.0f);
    EXPECT_FALSE(cloud.open());

    // The first of three pictures changes between 3.5 and 3.7 s, and by 9.7 s the row has come
    // round to it again.
    for (const auto& [after_s, icon] :
         {std::pair{0.0f, 0u}, {3.5f, 0u}, {3.7f, 1u}, {6.7f, 2u}, {9.7f, 0u}})
        EXPECT_EQ(CrowThoughtBubble::icon_at(after_s, 3), icon) << after_s;
}

// A book that stands before the crow.
class CrowWithBook : public CrowStage {
protected:
    CrowWithBook() {
        run(0.1f);
        book = &tree.root().make<OpenBook>("Book");
        book->stand_on(FOOT, {0.0f, 0.0f, -1.0f});
    }
    // 20 cm in front of the crow; the direction (0, 0, -1) that goes with it points back at the
    // crow.
    static constexpr Vec3 FOOT{0.0f, 0.0f, 0.2f};
    OpenBook* book;
};

TEST_F(CrowWithBook, ReadsFromLeftToRightAndTurnsThePage) {
    CrowReader& reader = *animator->reader();
    int turned = 0;
    book->page_turned.connect([&] { ++turned; });
    reader.start(*book, 1, 8);
    // The reader looks along +z: its right is -x.
    for (const int page : {0, 1}) {
        EXPECT_GT(reader.read_point(page, 0, 0.0f).x, reader.read_point(page, 0, 1.0f).x + 0.05f)
            << page;
        EXPECT_GT(reader.read_point(page, 0, 0.0f).y, reader.read_point(page, 8, 0.0f).y + 0.15f)
            << page;
    }
    // The end of a line on page 0 still lies left of where page 1 begins.
    EXPECT_GT(reader.read_point(0, 0, 1.0f).x, reader.read_point(1, 0, 0.0f).x);

    // Stops at the first turned page, with a minute as the limit, since the time it takes is not
    // fixed here.
    for (int second = 0; second < 60 && turned == 0; ++second)
        run(1.0f);
    EXPECT_EQ(turned, 1);
    run(3.0f);
    // After the turn the eyes are back on the left page.
    EXPECT_EQ(reader.page(), 0);
    EXPECT_TRUE(reader.reading());
    // Hiding the book is enough to end the reading; nobody has to tell the reader.
    book->set_visible(false);
    run(0.1f);
    EXPECT_FALSE(reader.reading());
}

TEST_F(CrowWithBook, PullsABookOutOfItsBagOrLetsItGo) {
    CrowBookFromBag& bag = *animator->book_from_bag();
    // Collects both signals in order, so one comparison shows which came and that none came twice.
    std::string ends;
    bag.done.connect([&] { ends += "done "; });
    bag.cancelled.connect([&] { ends += "cancelled "; });
    const Transform standing = book->global_transform();

    bag.pull_out(*book, FOOT, {0.0f, 0.0f, -1.0f});
    run(1.5f);
    EXPECT_TRUE(book->visible());
    // The length of the axis is the book's scale: inside the bag it is less than half its size.
    EXPECT_LT(book->global_transform().basis.y.length(), 0.5f) << "still in the bag";
    // Another clip breaks off the pulling, which must hide the half-drawn book and report the
    // cancel.
    animator->play("idle_still");
    run(0.1f);
    EXPECT_FALSE(book->visible());
    EXPECT_EQ(ends, "cancelled ");

    // Pulling again after a cancel has to work and bring the book to the very place where it stood
    // at first.
    bag.pull_out(*book, FOOT, {0.0f, 0.0f, -1.0f});
    EXPECT_TRUE(run_until([&] { return !bag.busy(); }));
    EXPECT_EQ(ends, "cancelled done ");
    EXPECT_TRUE(book->visible());
    EXPECT_LT((book->global_position() - standing.origin).length(), 1e-4f);
}
