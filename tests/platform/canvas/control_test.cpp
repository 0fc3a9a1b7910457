/*
 * Controls are driven by touches, mouse moves and frames on the simulated screen, and the tests
 * look at who got the event and where layout put things. An event goes through the tree to the
 * stage, and its handled flag tells whether a control took it or it is left to the room. Layout
 * runs late, so tests that read sizes or positions it computes call settle first. Several tests
 * change the tree in the middle of a touch, where stale presses and removed buttons matter.
 */
#include <gmock/gmock.h>

#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "platform/canvas/scroll_box.h"
#include "stage_fixture.h"

using testing::ElementsAre;

using ControlTest = StageTest;

TEST_F(ControlTest, HigherLayersAreAskedFirstAndTheRoomLast) {
    auto& low = layer->make<Button>("low", "低");
    low.set_rect({{0, 0}, {100, 100}});
    // Layer 20 lies above the fixture's layer 10 and high covers just the upper half of low. The
    // tap at y = 25 hits both and goes to high alone, the one at y = 75 to low.
    auto& high = tree.root().make<CanvasLayer>("high", 20).make<Button>("high", "高");
    high.set_rect({{0, 0}, {100, 50}});
    std::vector<std::string> heard;
    low.pressed.connect([&] { heard.push_back("low"); });
    high.pressed.connect([&] { heard.push_back("high"); });

    tap({50, 25});
    tap({50, 75});
    EXPECT_THAT(heard, ElementsAre("high", "low"));
    EXPECT_FALSE(press({300, 300})) << "beside all controls it is the room's";
}

TEST_F(ControlTest, ATouchStaysWithTheControlItBeganOn) {
    auto& button = layer->make<Button>("a", "按");
    button.set_rect({{0, 0}, {100, 100}});
    int presses = 0;
    button.pressed.connect([&] { ++presses; });

    EXPECT_TRUE(press({50, 50}));
    EXPECT_TRUE(button.held()) << "in the frame of the touch";
    // Outside its rectangle the button is no longer held, yet it still takes the finger's moves
    // and the lift, so the room does not see half a gesture.
    EXPECT_TRUE(move({300, 300}));
    EXPECT_FALSE(button.held());
    EXPECT_TRUE(lift({300, 300}));
    EXPECT_EQ(presses, 0);

    // A second finger neither presses twice nor ends the first one's press.
    press({50, 50}, 0);
    press({60, 50}, 1);
    lift({60, 50}, 1);
    // The second finger has come and gone while the first still rests, so nothing may have fired
    // yet.
    EXPECT_EQ(presses, 0);
    lift({50, 50}, 0);
    EXPECT_EQ(presses, 1);

    press({300, 300});
    // Ownership is settled when the finger goes down; sliding onto a button later does not hand it
    // the touch.
    EXPECT_FALSE(move({50, 50})) << "begun in the room, it stays the room's";
    EXPECT_FALSE(lift({50, 50}));
    EXPECT_EQ(presses, 1);
}

TEST_F(ControlTest, SwitchingAButtonOffAndOnForgetsItsPress) {
    auto& button = layer->make<Button>("a", "按");
    int presses = 0;
    button.pressed.connect([&] { ++presses; });
    // The button has no rectangle set by hand, so layout must run before its centre means
    // anything.
    stage->settle();
    const Vec2 middle = button.screen_rect().center();
    press(middle);
    // No frame passes between off and on, so the press has to be dropped by set_disabled itself
    // and not by a later look at the state.
    button.set_disabled(true);
    button.set_disabled(false);
    lift(middle);
    EXPECT_EQ(presses, 0);
    tap(middle);
    EXPECT_EQ(presses, 1);
}

TEST_F(ControlTest, AButtonPutOutOfReachUnderAFingerCanBePressedLater) {
    auto& button = layer->make<Button>("a", "按");
    button.set_rect({{100.0f, 100.0f}, {80.0f, 40.0f}});
    int pressed = 0;
    button.pressed.connect([&] { ++pressed; });
    const Vec2 at{140.0f, 120.0f};
    press(at, 1);
    button.set_pointer_mode(PointerMode::IGNORE);  // another finger has closed its menu
    // The lift comes while the button ignores pointers. If the button still believed finger 1 was
    // holding it, the tap with finger 0 below would not count.
    lift(at, 1);
    EXPECT_EQ(pressed, 0);
    button.set_pointer_mode(PointerMode::STOP);
    tap(at);
    EXPECT_EQ(pressed, 1);
}

TEST_F(ControlTest, AMouseThatRestsLeavesTheButtonThatGoes) {
    auto& button = layer->make<Button>("a", "收下");
    stage->settle();
    send(InputEvent::Kind::mouse_motion, button.screen_rect().center(), false);
    EXPECT_TRUE(button.hovered());
    button.set_visible(false);
    // No further mouse event arrives, so the frame itself must notice that the button under the
    // pointer is gone.
    frames(1);
    EXPECT_FALSE(button.hovered()) << "its tooltip would stay without it";
}

TEST_F(ControlTest, APressMayRebuildTheColumnThatHoldsTheButton) {
    auto& column = layer->make<Column>("column");
    int built = 0;
    // A std::function, since the lambda has to name itself to connect the new button to the same
    // rebuild.
    std::function<void()> rebuild = [&] {
        // On a tap this takes out the very button whose signal is still being sent, so sending
        // must survive the loss of its sender.
        while (!column.children().empty())
            column.take(*column.children().front());
        column.make<Button>("again", "再来").pressed.connect(rebuild);
        ++built;
    };
    rebuild();
    // The button is looked up anew for each tap because the one before has been replaced. One
    // direct call and two taps make three.
    tap(*column.find<Control>("again"));
    tap(*column.find<Control>("again"));
    EXPECT_EQ(built, 3);
}

TEST_F(ControlTest, ASecondTapIsMeantForTheButtonThatHasJustGone) {
    auto& close = layer->make<Button>("close", "×");
    auto& menu = layer->make<Button>("menu", "≡");
    int opened = 0;
    menu.pressed.connect([&] { ++opened; });
    for (Button* button : {&close, &menu})
        button->set_rect({{300, 0}, {44, 44}});
    menu.set_visible(false);
    close.pressed.connect([&] {
        close.set_visible(false);
        menu.set_visible(true);
    });
    tap({320, 20});
    // Three frames are 50 ms, quick enough for the second half of a double tap. The 20 further
    // frames, about a third of a second, let the next tap through to the menu button.
    frames(3);
    tap({322, 24});
    EXPECT_EQ(opened, 0);
    frames(20);
    tap({322, 24});
    EXPECT_EQ(opened, 1);
    menu.pressed.connect([&] { menu.free_later(); });
    tap({322, 24});
    frames(2);
    // The place stays guarded after the button is freed, when no control is left there, so the
    // guard cannot depend on the button still existing. A touch elsewhere is unaffected.
    EXPECT_TRUE(press({322, 24})) << "nor does the room behind it hear that";
    EXPECT_TRUE(lift({322, 24}));
    EXPECT_FALSE(press({200, 300})) << "but all the rest";
}

TEST_F(ControlTest, ColumnsGiveWrappedTextItsHeight) {
    auto& column = layer->make<Column>("column");
    // Width comes from the column and height from the text wrapped to that width, so the label
    // must know its width before its height can be measured.
    column.set_size({200, 0});
    column.set_gap(10);
    auto& text = column.make<Label>("text", "今天的雨下得真久，它在窗边睡着了。外面的花都低着头。");
    text.set_wrap(true);
    auto& below = column.make<Button>("below", "好");
    stage->settle();
    EXPECT_FLOAT_EQ(text.size().x, 200);
    EXPECT_GE(text.line_count(), 2);
    // The button follows the label's height plus the gap of 10, and does so again when the shorter
    // text needs one line.
    EXPECT_FLOAT_EQ(below.position().y, text.size().y + 10);

    text.set_text("短");
    stage->settle();
    EXPECT_EQ(text.line_count(), 1);
    EXPECT_FLOAT_EQ(below.position().y, text.size().y + 10);

    text.set_visible(false);
    stage->settle();
    // A hidden child gives up its gap as well as its height; otherwise the button would sit at 10.
    EXPECT_FLOAT_EQ(below.position().y, 0);
}

TEST_F(ControlTest, RowsShareWhatIsLeftByWeight) {
    auto& row = layer->make<Row>("row");
    row.set_size({300, 40});
    // The first number is the least width the cell accepts, the second its share of the width left
    // over; weight 0 takes no share.
    const auto cell = [&](float least, float weight) -> Control& {
        auto& control = row.make<Control>("cell");
        control.set_min_size({least, 10});
        control.set_stretch(weight, 0);
        return control;
    };
    Control& fixed = cell(60, 0);
    Control& one = cell(10, 1);
    Control& two = cell(10, 2);
    stage->settle();
    EXPECT_FLOAT_EQ(fixed.size().x, 60);
    // 300 less the fixed 60 leaves 240, shared 1 to 2 as 80 and 160. The minimum of 10 is part of
    // the share, not added to it.
    EXPECT_FLOAT_EQ(one.size().x, 80);
    EXPECT_FLOAT_EQ(two.size().x, 160);
    two.set_min_size({200, 10});
    stage->settle();
    // A share of 160 is below the new minimum of 200, so two gets its 200 first and one is left
    // with 300 - 60 - 200 = 40.
    EXPECT_FLOAT_EQ(one.size().x, 40) << "nobody gets less than it needs";
}

TEST_F(ControlTest, TurnedAndGrownControlsAreTouchedWhereTheyAreSeen) {
    auto& button = layer->make<Button>("a", "按");
    button.set_rect({{100, 100}, {100, 20}});
    button.set_pivot({0.5f, 0.5f});
    button.set_rotation(PI / 2);
    button.set_scale(2.0f);
    stage->settle();
    // Around its centre (150, 110) the 100 by 20 button becomes 40 wide and 200 high, covering x
    // 130 to 170 and y 10 to 210. The point (110, 110) is inside the rectangle as set but outside
    // what is seen.
    EXPECT_EQ(stage->control_at({150, 30}), &button);
    EXPECT_EQ(stage->control_at({110, 110}), nullptr);
}

TEST_F(ControlTest, ALayerInPointsIsAsLargeAndAsSharpOnADenseScreen) {
    Screen screen;
    screen.window = {1200, 2400};
    screen.scale = 3;
    // Replaces the fixture's screen. The tree is resized as well so that its size agrees with the
    // new window.
    stand_in.set_screen(screen);
    tree.resize({1200, 2400}, {1200, 2400});
    auto& page = tree.root().make<CanvasLayer>("page", 20, CanvasLayer::Unit::POINTS);
    auto& ground = page.make<Control>("ground");
    ground.fill_parent();
    auto& button = ground.make<Button>("button", "按");
    button.set_rect({{100, 100}, {44, 44}});
    stage->settle();
    EXPECT_EQ(ground.size(), (Vec2{400, 800}));
    // Three pixels to a point: 100 becomes 300 and 44 becomes 132. Pixel 431 is therefore still
    // inside the button, which ends at 432.
    EXPECT_EQ(button.screen_rect(), (Rect{{300, 300}, {132, 132}}));
    EXPECT_EQ(stage->control_at({431, 431}), &button);
    // A way is a difference, so it is scaled to 30 / 3 = 10 but not shifted by the button's
    // position.
    EXPECT_EQ(button.way_to_local({30, 0}), (Vec2{10, 0}));

    // A list there moves by pixels, not by points.
    auto& scroll = ground.make<ScrollBox>("scroll");
    scroll.set_rect({{0, 200}, {400, 100}});
    scroll.make<Control>("long").set_min_size({0, 500});
    stage->settle();
    // 10.4 points are 31.2 pixels; rounded to 31 pixels, the offset becomes 31 / 3 = 10.333
    // points.
    scroll.set_offset({0, 10.4f});
    EXPECT_NEAR(scroll.offset().y, 10.333f, 0.01f);
}
