/*
 * Follows a TearCalendar over several days that the test sets by hand, then pulls at its page with
 * a finger in a played room. The first test builds a small room with a game session on a TestDisk
 * and a clock read from a local variable, so a day passes by adding 86400 seconds. The second goes
 * through touch events, as a player would.
 */
#include "features/room_set/tear_calendar.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "platform/device/clock.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "support/played_room.h"
#include "support/test_disk.h"

// Torn once a day; what could not be written down comes back.
TEST(TearCalendar, TearsOnceADay) {
    Clock::start({.by_frames = true});
    SceneTree tree;
    auto& room = tree.root().make<SpaceNode>("Room");
    auto& piece = room.make<SpaceNode>(TearCalendar::PIECE);
    piece.make<SpaceNode>("PageTop");
    TestDisk disk;
    double now = 1'767'585'600;  // the fifth of January
    auto session = std::make_unique<GameSession>();
    session->initialize(
        "profile.json", "", [&] { return now; }, [] { return GameClock::Zone{}; }, Files(disk));
    GameSession& profile = room.add(std::move(session));
    auto& inspection = room.add(std::make_unique<Inspection>());
    const auto run = [&](double seconds) {
        for (double t = 0; t < seconds; t += 1.0 / 60) {
            // The device clock and the tree are moved by the same step, so that time read from
            // either agrees.
            Clock::advance(1.0 / 60);
            tree.frame(1.0 / 60);
        }
    };
    // A second calendar on the same profile stands for the app being opened again: it knows no
    // more than what the session has kept.
    const auto hang = [&]() -> TearCalendar& {
        auto& calendar = room.make<TearCalendar>("Calendar");
        calendar.setup(piece, profile, inspection);
        return calendar;
    };
    TearCalendar& calendar = hang();
    // Before it is torn, the calendar shows yesterday's page, the 4th on the 5th.
    EXPECT_EQ(calendar.page_date(), "2026-01-04");
    int torn = 0;
    calendar.torn.connect([&](const std::string&) { ++torn; });
    EXPECT_TRUE(calendar.tear());
    EXPECT_FALSE(calendar.tear()) << "while it falls";
    run(1);
    EXPECT_EQ(calendar.page_date(), "2026-01-05");
    // Refused for another reason than before: the page has fallen, but today's own page stays
    // until tomorrow.
    EXPECT_FALSE(calendar.tear());
    run(1);
    EXPECT_EQ(torn, 1);
    EXPECT_EQ(hang().page_date(), "2026-01-05") << "the app was closed";
    now += 86400;
    EXPECT_EQ(calendar.page_date(), "2026-01-05");
    EXPECT_TRUE(calendar.can_tear());
    // It is now the 7th and the page of the 5th still hangs. The calendar moves on to the 6th,
    // yesterday's page, so one tear is still left for the day.
    now += 86400;
    run(21);
    EXPECT_EQ(calendar.printed_date(), "2026-01-06") << "nobody has torn it off, and it moves on";
    EXPECT_EQ(TearCalendar::shift("2025-12-31", 1), "2026-01-01");
}

class CalendarInRoom : public testing::Test, protected PlayedRoom {};

TEST_F(CalendarInRoom, APageThatFallsBackFollowsTheNextPull) {
    settle_in();
    gameplay->inspection->activate(TearCalendar::PIECE, true);
    run(3);
    const auto* below = room->find_below<MeshNode>("UnderSheet");
    const Vec2 corner = point_of(TearCalendar::PIECE), pulled = corner - Vec2{60, 20};
    // First the finger lets go at once, then after a second. The second pull starts 0.1 s after
    // the first release, while the page is still falling back.
    for (const double rests_s : {0.0, 1.0}) {
        touch(corner, true);
        InputEvent pull{.kind = InputEvent::Kind::drag, .position = pulled};
        pull.relative = pulled - corner;
        tree->dispatch(pull);
        run(rests_s);
        EXPECT_TRUE(below->visible()) << "seen below the corner that is lifted";
        touch(pulled, false);
        run(0.1);
    }
}
