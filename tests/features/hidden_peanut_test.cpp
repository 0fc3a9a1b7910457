// The peanut that the crow has hidden, in the real room.

#include "features/play/hidden_peanut.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/play/play_hub.h"
#include "features/talk_scenes/room_director.h"
#include "support/played_room.h"

namespace {

class HiddenPeanutTest : public testing::Test, protected PlayedRoom {
protected:
    HiddenPeanutTest() : PlayedRoom({.tool_run = true, .frame_s = 1.0 / 30}) {
        run(1.0);
        gameplay->director->hide_peanut_now();
        run(2.5);
    }
    [[nodiscard]] std::int64_t peanuts() const {
        return gameplay->session->view("wallet")["peanuts"].to_int();
    }
    // Asks the director's record, which outlasts the payment: it is cleared some time after the
    // peanuts are in the wallet.
    [[nodiscard]] bool hidden() const { return !gameplay->director->hidden_peanut().is_null(); }

    HiddenPeanut* peanut = gameplay->first_below<HiddenPeanut>();
};

}  // namespace

TEST_F(HiddenPeanutTest, BelongsToWhoeverTouchesIt) {
    ASSERT_TRUE(peanut->to_be_found());
    const std::int64_t before = peanuts();
    const Vec2 at = on_screen(peanut->place());
    EXPECT_FALSE(peanut->tap(at + Vec2{200, 0}));
    tap(at);
    run(0.1);
    EXPECT_EQ(peanuts(), before + 3);
    EXPECT_FALSE(peanut->tap(at)) << "only once";
    run(2.5);
    EXPECT_FALSE(hidden());
}

TEST_F(HiddenPeanutTest, IsPaidOnceWhateverHappensWhileItIsDugOut) {
    const std::int64_t before = peanuts();
    // Nothing can be saved now, so the 3 peanuts cannot be paid and the record has to stay.
    gameplay->session->read_only = true;
    tap(on_screen(peanut->place()));
    run(4.5);
    EXPECT_TRUE(peanut->to_be_found()) << "it could not be paid, so it is hidden still";
    EXPECT_EQ(peanuts(), before);
    gameplay->session->read_only = false;
    tap(on_screen(peanut->place()));
    run(0.2);
    EXPECT_EQ(peanuts(), before + 3);

    // The app dies 0.2 s after the payment, with the record still there. The next start has to
    // clear it without paying again. From here on the test asks through gameplay and not through
    // peanut, which was looked up in the earlier room.
    open_again(End::KILLED);
    ASSERT_TRUE(hidden());
    EXPECT_TRUE(until([&] { return !hidden(); })) << "it is not found again";
    EXPECT_EQ(peanuts(), before + 3);
}

TEST_F(HiddenPeanutTest, IsFetchedByTheCrowWhenNobodyFindsIt) {
    ASSERT_TRUE(peanut->to_be_found());
    const std::int64_t before = peanuts();
    auto* games = gameplay->first_below<PlayHub>();
    ASSERT_TRUE(games->start("peanut", {}));
    // For 38 seconds the finding is left to the player; within 25 more the crow fetches it, and
    // the 3 peanuts are paid all the same.
    run(38.0);
    EXPECT_TRUE(hidden());
    EXPECT_TRUE(until([&] { return !hidden(); }, 25.0));
    EXPECT_EQ(peanuts(), before + 3);
    run(0.5);
    EXPECT_FALSE(games->active());
}
