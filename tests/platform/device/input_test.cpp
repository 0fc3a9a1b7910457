/*
 * Feeds fingers, touch scripts and screen sizes with fixed numbers and checks the events and sizes
 * that come out. Times are passed in as arguments, so speeds, pauses and quick taps are exact and
 * nothing has to wait. Fingers keeps its state from press to lift, which makes the order of the
 * calls part of each case; its merging of a frame's events works on a list handed to it.
 */
#include <gtest/gtest.h>

#include "platform/device/device.h"
#include "platform/device/fingers.h"
#include "platform/device/touch_script.h"

using Kind = InputEvent::Kind;

TEST(Fingers, GetTheLowestFreeIndexAndCarryTheirSpeed) {
    Fingers fingers;
    EXPECT_EQ(fingers.press(900, {0, 0}, 0.0).index, 0);
    EXPECT_EQ(fingers.press(17, {50, 0}, 0.1).index, 1);
    InputEvent last;
    // Steps of 10 units every hundredth of a second make 1000 units a second.
    for (int i = 1; i <= 20; ++i)
        last = fingers.move(17, {50.0f + 10.0f * i, 0}, 0.1 + 0.01 * i);
    EXPECT_NEAR(last.velocity.x, 1000.0f, 20.0f);
    EXPECT_EQ(fingers.lift(900, 0.35).index, 0);
    // The lift freed index 0, and the new finger takes it although 1 is still in use; finger 17
    // keeps its own.
    EXPECT_EQ(fingers.press(901, {0, 0}, 0.4).index, 0);
    // Its last move was at 0.3, so 0.7 seconds of rest have wiped out the speed.
    EXPECT_EQ(fingers.lift(17, 1.0).velocity, Vec2{});  // it had come to rest
    // A finger that is no longer down is answered with index -1.
    EXPECT_EQ(fingers.move(17, {0, 0}, 1.1).index, -1);

    const std::vector<InputEvent> ends = fingers.cancel_all(1.2);
    ASSERT_EQ(ends.size(), 1u);
    EXPECT_TRUE(ends[0].cancelled && !ends[0].pressed);
    EXPECT_FALSE(fingers.any());
}

TEST(Fingers, MoveOnceAFrameHoweverOftenTheyAreSeen) {
    const auto event = [](Kind kind, int finger, float x, float by, float speed = 0.0f) {
        return InputEvent{.kind = kind,
                          .position = {x, 0},
                          .relative = {by, 0},
                          .velocity = {speed, 0},
                          .index = finger};
    };
    std::vector<InputEvent> frame;
    // Drags of one finger merge: the steps add up, 10 and 5 to 15, -10 and -20 to -30, while
    // position and speed come from the latest. The touch of finger 0 is a border, so the last drag
    // of finger 1 stays an event of its own, the fourth.
    for (const InputEvent& seen : {event(Kind::drag, 0, 10, 10), event(Kind::drag, 1, 90, -10),
                                   event(Kind::drag, 0, 15, 5, 300), event(Kind::drag, 1, 70, -20),
                                   event(Kind::touch, 0, 15, 0), event(Kind::drag, 1, 60, -10)})
        Fingers::add(frame, seen);
    ASSERT_EQ(frame.size(), 4u) << "nothing moves past a finger that lifts";
    EXPECT_EQ(frame[0].position.x, 15);
    EXPECT_EQ(frame[0].relative.x, 15);
    EXPECT_EQ(frame[0].velocity.x, 300);
    EXPECT_EQ(frame[1].relative.x, -30);
    EXPECT_EQ(frame[3].relative.x, -10);
}

TEST(Fingers, CountQuickTapsInOnePlace) {
    Fingers fingers;
    const auto tap = [&](Vec2 at, double time) {
        const int taps = fingers.press(1, at, time).taps;
        fingers.lift(1, time + 0.05);
        return taps;
    };
    EXPECT_EQ(tap({100, 100}, 0.0), 1);
    // Ten units away and 0.2 seconds later still counts on; a distant place or a whole second
    // starts again at one.
    EXPECT_EQ(tap({110, 100}, 0.2), 2);
    EXPECT_EQ(tap({400, 100}, 0.4), 1);
    EXPECT_EQ(tap({400, 100}, 1.4), 1);
}

TEST(TouchScript, PlaysWhatIsDueInOrder) {
    TouchScript script;
    // The tap at 1.0 stands before the press at 0.5 on purpose: events are played by their time,
    // not by their line.
    ASSERT_EQ(script.read("# a quiet start\n"
                          "1.0 tap 50% 100   # the middle\n"
                          "0.5 press 3 10 20\n"
                          "0.6 cancel 3\n"
                          "2.0 drag 0.5 0 0 100% 0\n"
                          "3.0 text 你好 there\n"
                          "3.5 close\n"),
              "");
    std::vector<InputEvent> input;
    std::vector<Notice> notices;
    script.play(1.2, {800, 600}, input, notices);
    // Press and cancel of finger 3, then the tap as press and lift. 50% of 800 is 400.
    ASSERT_EQ(input.size(), 4u);
    EXPECT_TRUE(input[1].cancelled);
    EXPECT_EQ(input[2].position, (Vec2{400, 100}));
    EXPECT_TRUE(input[2].pressed && !input[3].pressed);

    input.clear();
    // Halfway through a drag of half a second over the full 800 units: 400 reached, at 1600 a
    // second.
    script.play(2.25, {800, 600}, input, notices);
    EXPECT_EQ(input.back().kind, Kind::drag);
    EXPECT_NEAR(input.back().position.x, 400.0f, 10.0f);
    EXPECT_NEAR(input.back().velocity.x, 1600.0f, 100.0f);

    script.play(10.0, {800, 600}, input, notices);
    EXPECT_EQ(input.back().text, "你好 there");
    EXPECT_EQ(notices, std::vector{Notice::close_request});
    EXPECT_EQ(script.length_s(), 3.5);

    for (const char* line : {"tap 1 2", "1 tap 5", "1 tap a b", "1 tap 1 2 3", "1 jump", "1 key q",
                             "1 drag 0 1 1 2 2", "1 resize 300"})
        EXPECT_EQ(TouchScript().read(std::string("\n") + line).substr(0, 6), "line 2") << line;
}

TEST(Screen, ContentKeepsItsLeastRoom) {
    Screen screen;
    screen.window = {450, 975};
    EXPECT_EQ(screen.viewport(), (Vec2{450, 975}));
    screen.content = {900, 1950};
    EXPECT_EQ(screen.viewport(), (Vec2{900, 1950}));
    // The content is fitted by its tighter side: the height shrinks 1950 to 975, a half, so a
    // width of 975 shows 1950 units.
    screen.window = {975, 975};  // wider: more to the sides, nothing is cut off
    EXPECT_EQ(screen.viewport(), (Vec2{1950, 1950}));
}
