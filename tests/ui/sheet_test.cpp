/*
 * Drives an open sheet with fingers, a mouse and a keyboard, and checks who gets each movement:
 * the sheet itself, its list or a control in it. The fixture opens the sheet, lets it come to rest
 * and notes that place as home; the tests then measure how far it stands below it. Presses of the
 * list's buttons and the sheet's pulled_away signal are noted in the fixture, so that a test can
 * also tell that nothing else happened.
 */
#include "ui/sheet.h"

#include "platform/canvas/button.h"
#include "platform/canvas/slider.h"
#include "platform/canvas/stage_fixture.h"

namespace {

// An open sheet on a screen of 400 x 800 points, with a list that is longer than itself.
class SheetTest : public StageTest {
protected:
    SheetTest() : sheet(layer->make<Sheet>("sheet")) {
        // Thirty buttons of 50 make 1500 points, more than the whole screen, so the list has
        // somewhere to scroll.
        for (int i = 0; i < 30; ++i) {
            auto& button = sheet.column->make<Button>("button", "按");
            button.set_min_size({0, 50});
            button.pressed.connect([this] { ++presses; });
        }
        sheet.pulled_away.connect([this] { gone = true; });
        sheet.lay_out({.tall = true});
        sheet.rise(false);
        stage->settle();  // as the first picture does
        frames(60);
        // Read after the sixty frames, when the sheet has stopped gliding; earlier it would be a
        // place on the way.
        home = sheet.position().y;
    }
    // Positive is further down the screen.
    [[nodiscard]] float lowered() const { return sheet.position().y - home; }

    Sheet& sheet;
    int presses = 0;
    bool gone = false;
    float home = 0.0f;
    const Vec2 head{200, 170}, list{200, 500};
};

}  // namespace

TEST_F(SheetTest, OnlyItsHeadPullsItDownAndAwayWhereItMay) {
    struct Case {
        const char* what;
        bool draggable;
        Vec2 from, way;
        float lowered;
        bool goes;
    };
    // The long pull must stay last: gone is never set back, so a case after it would find it true.
    // Let go at 60 the sheet stays, at 90 it goes.
    const Case cases[] = {
        {"a short pull", true, head, {0, 60}, 60, false},
        {"up", true, head, {0, -90}, 0, false},
        {"sideways", true, head, {150, 0}, 0, false},
        {"by its list", true, list, {0, 130}, 0, false},
        {"another page", false, head, {0, 130}, 0, false},
        {"a long pull", true, head, {0, 90}, 90, true},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        sheet.set_draggable(c.draggable);
        press(c.from);
        move(c.from + c.way);
        EXPECT_FLOAT_EQ(lowered(), c.lowered);
        lift(c.from + c.way);
        EXPECT_EQ(gone, c.goes);
        EXPECT_EQ(presses, 0);
        frames(60);
        // Holds after the long pull too: the signal only tells, and as nobody here closes the
        // sheet, it glides home.
        EXPECT_FLOAT_EQ(lowered(), 0);
    }
}

TEST_F(SheetTest, ItsListFollowsEveryPointOfAFingerAndOfTheMouse) {
    press(list);
    move(list - Vec2{0, 12});
    lift(list - Vec2{0, 12});
    // All 12 points count, also those by which the finger showed that it was dragging.
    EXPECT_FLOAT_EQ(sheet.scroll->position_now(), 12);
    send(InputEvent::Kind::mouse_button, list, true);
    InputEvent motion;
    motion.kind = InputEvent::Kind::mouse_motion;
    motion.button = MouseButton::left;
    motion.position = list - Vec2{0, 30};
    tree.dispatch(motion);
    send(InputEvent::Kind::mouse_button, list - Vec2{0, 30}, false);
    // The mouse goes on from where the finger left the list: 12 + 30 = 42.
    EXPECT_FLOAT_EQ(sheet.scroll->position_now(), 42);
    EXPECT_EQ(presses, 0);
}

TEST_F(SheetTest, AFingerOnASliderMovesNothingElse) {
    sheet.column->free_children();
    auto& slider = sheet.column->make<Slider>("slider");
    frames(1);
    // The slider needs its place before its centre can be read.
    stage->settle();
    const Vec2 eye = slider.screen_rect().center();
    press(eye);
    move(eye + Vec2{8, 2});
    // Far more down than sideways by now, yet the slider took the finger first and keeps it.
    move(eye + Vec2{20, 60});
    EXPECT_GT(slider.value(), 0.4);
    EXPECT_FLOAT_EQ(lowered(), 0);
    lift(eye + Vec2{20, 60});

    send(InputEvent::Kind::mouse_button, eye, true);
    InputEvent motion{.kind = InputEvent::Kind::mouse_motion};
    motion.button = MouseButton::left;
    motion.position = eye + Vec2{-30, -60};  // a quick hand on a slow machine
    tree.dispatch(motion);
    EXPECT_LT(slider.value(), 0.48);
    EXPECT_FLOAT_EQ(sheet.scroll->position_now(), 0);
}

TEST_F(SheetTest, StandsOnTheKeyboardAndStaysOnTheScreen) {
    Screen screen = stand_in.screen();
    screen.window = {400, 800};
    // The sheet's lower edge is the keyboard's upper one: 44 + 656 = 700 = 800 - 100, and 12 + 488
    // = 500 = 800 - 300. The higher keyboard also costs it height, because its top stops 12 below
    // the screen's.
    for (const auto& [keyboard, place] :
         {std::pair{100.0f, Rect{{0, 44}, {400, 656}}}, {300.0f, Rect{{0, 12}, {400, 488}}}}) {
        screen.keyboard_height = keyboard;
        stand_in.set_screen(screen);
        sheet.lay_out({.tall = true});
        EXPECT_FLOAT_EQ(lowered(), 0) << "it glides there";
        frames(60);
        EXPECT_EQ(sheet.rect(), place);
        // The next keyboard's glide starts from here, so lowered() has to count from here.
        home = place.position.y;
    }
    // Over the whole screen its list ends there, so that a field can be brought above the keys.
    sheet.lay_out({.form = Sheet::Form::WHOLE, .tall = true});
    stage->settle();
    EXPECT_FLOAT_EQ(sheet.scroll->screen_rect().end().y, 800 - 300 - 12);
}

TEST_F(SheetTest, ALongNameInItsHeadPushesNoButtonOffTheScreen) {
    auto& save = sheet.header->make<Button>("Save", "保存");
    sheet.heading->set_text("写东西作业之前先看十分钟书然后再看十分钟书还要写一会儿");
    sheet.lay_out({.tall = true});
    frames(60);
    stage->settle();
    EXPECT_LE(save.screen_rect().end().x, 400);
    // Staying on the screen is not enough: the button must not be squeezed to nothing either.
    EXPECT_GT(save.screen_rect().size.x, 30);
}
