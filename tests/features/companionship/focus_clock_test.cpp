/*
 * Runs the focus clock one second at a time and compares the events it reports, and when, with the
 * plan's lengths. advance() is given the plan anew at each step, so the plan can change in
 * mid-run, and a clock written to JSON can be read back and carry on.
 */
#include "features/companionship/focus_clock.h"

#include <vector>

#include <gtest/gtest.h>

namespace {

using Event = FocusClock::Event;

constexpr FocusPlan TOMATO{.count_up = false, .segment_s = 1500, .rest_s = 300};

// Counts second by second, and tells when something happened.
std::vector<std::pair<int, Event>> count(FocusClock& clock, const FocusPlan& plan, int seconds) {
    std::vector<std::pair<int, Event>> events;
    for (int i = 0; i < seconds; ++i) {
        if (const Event event = clock.advance(1.0, plan); event != Event::NONE)
            events.emplace_back(static_cast<int>(clock.elapsed_s()), event);
    }
    return events;
}

}  // namespace

TEST(FocusClock, SegmentsAndRestsTakeTurns) {
    FocusClock clock;
    clock.begin(TOMATO);
    EXPECT_EQ(
        count(clock, TOMATO, 3300),
        (std::vector<std::pair<int, Event>>{
            {1500, Event::SEGMENT_DONE}, {1800, Event::REST_DONE}, {3300, Event::SEGMENT_DONE}}));
    EXPECT_EQ(clock.segments_done(), 2);
    EXPECT_TRUE(clock.resting());

    // Without a rest the next segment starts at once: 1800 s hold three of 600, and the clock
    // stands at the start of a fourth.
    const FocusPlan restless{.count_up = false, .segment_s = 600, .rest_s = 0};
    clock.begin(restless);
    EXPECT_EQ(count(clock, restless, 1800).size(), 3u);
    EXPECT_FALSE(clock.resting());
    EXPECT_EQ(clock.segment_left_s(restless), 600.0);
}

TEST(FocusClock, ThePlanMayChangeWhileItRuns) {
    FocusClock clock;
    clock.begin(TOMATO);
    count(clock, TOMATO, 1600);  // it rests
    const FocusPlan up;
    EXPECT_TRUE(count(clock, up, 5000).empty());
    EXPECT_FALSE(clock.resting());
    EXPECT_EQ(clock.segments_done(), 1);
    // The total runs on through the change of plan: 1600 s under the first and 5000 under the
    // second.
    EXPECT_EQ(clock.elapsed_s(), 6600.0);

    count(clock, TOMATO, 100);
    EXPECT_EQ(clock.segment_left_s(TOMATO), 1400.0) << "turned back, the segment begins anew";
    FocusPlan shorter = TOMATO;
    shorter.segment_s = 60;
    // 100 s of the segment have passed, more than the new 60, so the next step ends it.
    EXPECT_EQ(count(clock, shorter, 1).size(), 1u) << "it is over already";
}

TEST(FocusClock, GoesOnAfterItWasWrittenDown) {
    FocusClock clock, again;
    clock.begin(TOMATO);
    count(clock, TOMATO, 1620);
    ASSERT_TRUE(again.restore(Json::parse(clock.to_json().dump()).value));
    // 1620 s are a segment of 1500 and 120 of the 300 s rest.
    EXPECT_EQ(again.rest_left_s(), 180.0);
    EXPECT_EQ(count(again, TOMATO, 180).back(), std::pair(1800, Event::REST_DONE));

    // Refused are missing fields, a negative time, and a segment of 9 s inside a total of 5.
    for (const char* damaged : {"{}", R"({"elapsed_s": -5, "segment_s": 0, "rest_left_s": 0})",
                                R"({"elapsed_s": 5, "segment_s": 9, "rest_left_s": 0})"})
        EXPECT_FALSE(again.restore(Json::parse(damaged).value)) << damaged;
}
