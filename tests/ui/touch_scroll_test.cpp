/*
 * Checks when a finger on a list is a tap, a drag of the list or somebody else's, and how the list
 * moves after it is let go. Each test builds its list with list(), sends touches in screen points
 * and reads the position or the stretch beyond the end. Frames pass only where a test asks for
 * them, so a fling or a return can be looked at half way.
 */
#include "ui/touch_scroll.h"

#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/stage_fixture.h"

namespace {

class TouchScrollTest : public StageTest {
protected:
    // A window of 400 x 200 on a column of buttons, 50 high each.
    TouchScroll& list(int buttons) {
        auto& scroll = layer->make<TouchScroll>("scroll");
        scroll.set_rect({{0, 0}, {400, 200}});
        auto& column = scroll.make<Column>("column");
        for (int i = 0; i < buttons; ++i) {
            auto& button = column.make<Button>("button", "按");
            button.set_min_size({0, 50});
            button.pressed.connect([this] { ++presses; });
        }
        // The heights must be known before a touch: 20 buttons make 1000 points in a window of
        // 200, while 2 make 100 and leave nothing to scroll.
        stage->settle();
        return scroll;
    }
    int presses = 0;
};

}  // namespace

TEST_F(TouchScrollTest, ADragThatBeganOnAButtonScrollsAndPressesNothing) {
    TouchScroll& scroll = list(20);
    press({200, 150});
    EXPECT_TRUE(move({200, 145}));  // still the button's
    lift({200, 145});
    EXPECT_EQ(presses, 1);

    press({200, 150});
    move({200, 138});  // here the drag begins
    move({200, 78});
    // Counted from where the drag began, not from the press: 138 - 78 = 60.
    EXPECT_FLOAT_EQ(scroll.position_now(), 60);
    lift({200, 78});
    EXPECT_EQ(presses, 1);
}

TEST_F(TouchScrollTest, ASidewaysSwipeAndASecondFingerAreNotItsOwn) {
    TouchScroll& scroll = list(20);
    press({100, 150});
    // 15 sideways against 2 up settles that the swipe is not the list's; the long way up after it
    // changes nothing.
    move({115, 148});
    move({115, 20});
    EXPECT_FLOAT_EQ(scroll.position_now(), 0);
    lift({115, 20});

    press({100, 150}, 1);
    press({300, 150}, 2);
    // The first finger rests on the list, so the second one cannot drag it.
    move({300, 20}, 2);
    EXPECT_FLOAT_EQ(scroll.position_now(), 0);
    EXPECT_FALSE(scroll.dragging());
}

TEST_F(TouchScrollTest, AListThatClosedUnderAFingerScrollsAgain) {
    TouchScroll& scroll = list(20);
    press({100, 150}, 1);
    // Hidden while finger 1 is down. Had the list kept that finger, the next press, by another
    // one, would count as a second finger and move nothing.
    scroll.set_visible(false);
    lift({100, 150}, 1);
    scroll.set_visible(true);
    stage->settle();
    press({100, 150});
    move({100, 138});
    move({100, 78});
    EXPECT_FLOAT_EQ(scroll.position_now(), 60);
}

TEST_F(TouchScrollTest, ACardAboveItKeepsItsOwnTouches) {
    TouchScroll& scroll = list(20);
    auto& card = tree.root().make<CanvasLayer>("above", 20).make<Control>("card");
    card.set_rect({{100, 50}, {200, 100}});
    stage->settle();
    press({200, 140});
    // The touch stays the card's even after the finger has left it at the top, at 50.
    move({200, 100});
    move({200, 20});
    EXPECT_FLOAT_EQ(scroll.position_now(), 0);
}

TEST_F(TouchScrollTest, ShortContentStretchesAndComesBack) {
    TouchScroll& scroll = list(2);
    press({200, 150});
    move({200, 165});
    move({200, 265});
    // The content gives way by less than the finger goes: 100 points beyond the start of the drag
    // stretch it by 40.
    EXPECT_FLOAT_EQ(scroll.overscroll(), 40);
    EXPECT_FLOAT_EQ(scroll.content()->position().y, 40);
    stage->settle();
    EXPECT_FLOAT_EQ(scroll.content()->position().y, 40) << "the layout leaves it stretched";

    // Caught half way back, it goes on from where it is drawn.
    lift({200, 265});
    frames(3);
    const float half_way = scroll.overscroll();
    press({200, 100});
    move({200, 112});
    // The 12 points that begin the drag add nothing, so the content does not jump under the
    // finger.
    EXPECT_NEAR(scroll.overscroll(), half_way, 0.01f);
    lift({200, 112});
    frames(60);
    EXPECT_EQ(scroll.overscroll(), 0.0f);
}

TEST_F(TouchScrollTest, AFlingBouncesAtTheEndByItsSpeedUpToALimit) {
    struct Case {
        float speed, bounce;
    };
    for (const Case& c : {Case{500, 10}, Case{1000, 14}}) {
        TouchScroll& scroll = list(20);
        press({200, 150});
        move({200, 165});
        move({200, 160}, 0, {0, c.speed});
        // Puts the list exactly at its start, so that the whole speed goes into the bounce.
        scroll.apply(0);
        lift({200, 160});
        frames(1);
        // Twice the speed gives 14 and not 20: here the limit holds.
        EXPECT_FLOAT_EQ(scroll.overscroll(), c.bounce);
        layer->free_children();
        frames(1);
    }
}

TEST_F(TouchScrollTest, AFingerStopsAFling) {
    TouchScroll& scroll = list(200);
    press({200, 150});
    move({200, 130});
    move({200, 100}, 0, {0, -3000});
    lift({200, 100});
    frames(5);
    const float moving = scroll.position_now();
    // The finger itself moved it by no more than 30 or 50; the rest is the fling.
    EXPECT_GT(moving, 100);
    press({200, 100});
    frames(5);
    EXPECT_FLOAT_EQ(scroll.position_now(), moving);
    lift({200, 100});
    EXPECT_EQ(presses, 0) << "it did not aim at a button";
    tap({200, 100});
    EXPECT_EQ(presses, 1);
}

TEST_F(TouchScrollTest, AFingerThatRestedThrowsNothing) {
    TouchScroll& scroll = list(200);
    press({200, 150});
    move({200, 130});
    move({200, 100}, 0, {0, -3000});
    frames(10);
    lift({200, 100});
    frames(30);
    // The same throw as above, but ten frames of rest use up its speed. What stays is the drag
    // itself: 130 - 100 = 30.
    EXPECT_FLOAT_EQ(scroll.position_now(), 30);
}
