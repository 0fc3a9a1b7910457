/*
 * Sends touches, drags and short frames through a scene tree to a hold area and counts its two
 * signals: ended for a press that lasts, tapped_empty for a quick one. The fixture builds the
 * stage and the hold, and the tests then play fingers against time. Their presses put the time
 * needed between 1.2 and 1.75 s.
 */
#include "features/companionship/focus_hold.h"

#include <gtest/gtest.h>

#include "features/companionship/companion_timer.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/tree/scene_tree.h"

namespace {

struct Holding : testing::Test {
    Holding() {
        tree.root().make<CanvasStage>("CanvasStage");
        tree.resize({400, 800}, {400, 800});
        auto& layer = tree.root().make<CanvasLayer>("Hud", 10, CanvasLayer::Unit::POINTS);
        hold = &layer.make<FocusHold>("Hold");
        // Both callbacks say yes to any point, so where a finger lands decides nothing here.
        hold->may_hold = hold->on_nothing = [](Vec2) { return true; };
        hold->ended.connect([this] { ++ends; });
        hold->tapped_empty.connect([this](Vec2) { ++taps; });
    }
    void touch(int finger, Vec2 point, bool pressed) {
        InputEvent event{.kind = InputEvent::Kind::touch, .position = point, .index = finger};
        event.pressed = pressed;
        tree.dispatch(event);
    }
    void drag(int finger, Vec2 point) {
        InputEvent event{.kind = InputEvent::Kind::drag, .position = point, .index = finger};
        tree.dispatch(event);
    }
    void wait(float seconds) {
        // Rounded, because a float product such as 1.55f * 100 may land just under 155, and
        // cutting it off would lose a frame.
        for (int i = 0; i < std::lround(seconds * 100); ++i)
            tree.frame(0.01);
    }

    SceneTree tree;
    FocusHold* hold;
    int ends = 0, taps = 0;
    const Vec2 at{200, 400};
};

}  // namespace

TEST_F(Holding, EndsTheHourOnceAndOnlyWhenItLasts) {
    touch(0, at, true);
    wait(1.2f);
    touch(0, at, false);
    wait(1.0f);
    EXPECT_EQ(ends, 0) << "let go too soon";
    touch(0, at, true);
    wait(0.2f);
    drag(0, at + Vec2{2, 0});  // a finger trembles
    wait(1.55f);
    EXPECT_EQ(ends, 1);
    // Still held after the end: three more seconds must not count as a second hold.
    wait(3.0f);
    touch(0, at, false);
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(taps, 0);
}

TEST_F(Holding, ASecondFingerOrALongWayCallsItOff) {
    touch(0, at, true);
    wait(1.0f);
    touch(1, at + Vec2{80, 0}, true);
    wait(1.5f);
    touch(1, at + Vec2{80, 0}, false);
    // The first finger stays down for 4 s in all, but lifting the second does not take the hold up
    // again.
    wait(1.5f);
    touch(0, at, false);

    touch(0, at, true);
    wait(0.5f);
    drag(0, at + Vec2{0, 30});
    wait(2.0f);
    touch(0, at + Vec2{0, 30}, false);
    EXPECT_EQ(ends, 0);
    EXPECT_EQ(taps, 0);
}

TEST_F(Holding, AFingerThatLiftsUnderAPageIsNotWaitedFor) {
    touch(0, at, true);
    touch(1, at, true);
    hold->set_visible(false);
    touch(1, at, false);
    touch(0, at, false);
    hold->set_visible(true);
    // If the fingers lifted while it was hidden still counted, this one would be an extra finger
    // and call the hold off.
    touch(0, at, true);
    wait(2.0f);
    EXPECT_EQ(ends, 1);
}

TEST_F(Holding, AQuickTapIsSomethingElse) {
    touch(0, at, true);
    wait(0.1f);
    touch(0, at, false);
    EXPECT_EQ(taps, 1);
    hold->set_visible(false);
    touch(0, at, true);
    wait(2.0f);
    EXPECT_EQ(ends, 0);
}

TEST(FocusClockFace, WritesTheTime) {
    // Parts of a second are cut off, a negative time shows as zero, and hours appear when there
    // are some: 3725 = 3600 + 2 * 60 + 5.
    for (const auto& [seconds, text] : {std::pair{0.0, "00:00"},
                                        {-3.0, "00:00"},
                                        {59.9, "00:59"},
                                        {3599.0, "59:59"},
                                        {3725.0, "1:02:05"},
                                        {36000.0, "10:00:00"}})
        EXPECT_EQ(CompanionTimer::clock(seconds), text);
}
