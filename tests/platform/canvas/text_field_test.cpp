/*
 * Drives a text field and a multi-line area through a staged scene with made-up touch, key and
 * text events, then reads back text, selection, caret and the state of the keyboard. Events enter
 * through the tree's dispatch, not through the field, so a test gives a control the focus before
 * it types. Positions depend on layout, which is why frames run or the stage settles before many
 * of the checks.
 */
#include "platform/canvas/text_field.h"

#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/scroll_box.h"
#include "platform/device/system_info.h"
#include "stage_fixture.h"

namespace {

class TextFieldTest : public StageTest {
protected:
    TextFieldTest() : field(layer->make<TextField>("field")) {
        field.set_size({200, 0});
        stage->settle();
    }
    // One call is one event, however long the text. A whole word thus arrives at once, while a
    // call for each letter imitates a keyboard that sends them singly.
    void type(const std::string& text, InputEvent::Kind kind = InputEvent::Kind::text) {
        InputEvent event;
        event.kind = kind;
        event.text = text;
        tree.dispatch(event);
    }
    // Only the press is sent, no release follows. Letters have no name here, so callers cast the
    // capital's character code to Key.
    void push(Key key, bool shift = false, bool control = false) {
        InputEvent event;
        event.kind = InputEvent::Kind::key;
        event.key = key;
        event.pressed = true;
        event.shift = shift;
        event.control = control;
        tree.dispatch(event);
    }
    TextField& field;
};

}  // namespace

TEST_F(TextFieldTest, ATouchBringsTheKeyboardAndATouchBesideItPutsItAway) {
    EXPECT_FALSE(stand_in.typing());
    tap(field);
    EXPECT_TRUE(stand_in.typing());
    auto& send = layer->make<Button>("send", "好");
    send.set_position({0, 300});
    tap(send);
    EXPECT_TRUE(stand_in.typing()) << "the button beside it leaves it open";
    tap({200, 700});
    EXPECT_FALSE(stand_in.typing());

    tap(field);
    // This closes the keyboard without the field taking part, so the next tap has to open it again
    // and not rely on an earlier opening.
    stand_in.stop_text_input();  // by the phone's own back gesture
    tap(field);
    EXPECT_TRUE(stand_in.typing());
    // Here the field vanishes while it is being written in, and the keyboard must go without any
    // tap beside it. The frame gives the stage time to notice.
    send.pressed.connect(&field, [this] { field.set_visible(false); });
    tap(send);
    frames(1);
    EXPECT_FALSE(stand_in.typing()) << "nothing is left to write in";
}

TEST_F(TextFieldTest, TellsWhereTheWordsStandAlsoWhenTheFieldArrivesLater) {
    struct : Device {
        // Keeps the latest report only, so after a frame it can be compared with where the field
        // stands now.
        void write_at(Vec2 position, Vec2 size) override { line = {position, size}; }
        Rect line;
    } told;
    use_device(&told);
    field.take_focus();
    type("小苔");
    // Nothing is typed between the two places, so a report sent only on edits would still name the
    // old one.
    for (const Vec2 place : {Vec2{0, 700}, Vec2{100, 300}}) {
        field.set_position(place);
        frames(1);
        EXPECT_TRUE(field.screen_rect().contains(told.line.center()));
    }
}

// Android types each letter, and takes all back for the finished word.
TEST_F(TextFieldTest, AWordComposedInAFullFieldTakesNothingOfTheOthers) {
    // The system info is shared beyond this test, so it is put back at the end.
    const SystemInfo before = system_info();
    set_system_info({.kind = SystemInfo::Kind::ANDROID});
    field.set_max_length(5);
    field.take_focus();
    type("小苔呀");
    for (const char* letter : {"n", "i", "h", "a", "o"})
        type(letter);
    // Three characters of five are taken, so only two of the five letters have room, yet five
    // backspaces come. The surplus must not eat into 小苔呀; then 你好 fills the field exactly.
    for (int i = 0; i < 5; ++i)
        push(Key::backspace);
    type("你好");
    EXPECT_EQ(field.text(), "小苔呀你好");
    // 吗 finds no room. Moving left puts the caret between 你 and 好, and from then on a backspace is
    // an ordinary one again: it takes 你.
    type("吗");
    push(Key::left);
    push(Key::backspace);
    EXPECT_EQ(field.text(), "小苔呀好") << "the caret is elsewhere by now";
    set_system_info(before);
}

TEST_F(TextFieldTest, WritesByCharactersNotBytes) {
    field.set_max_length(4);
    field.take_focus();
    std::string sent;
    field.submitted.connect([&](const std::string& text) { sent = text; });
    type("ni", InputEvent::Kind::composition);
    EXPECT_EQ(field.text(), "") << "not yet typed";
    push(Key::backspace);
    // The line feed is dropped and the fifth character, 呀, exceeds the limit of four. Counted in
    // UTF-8 bytes, not even two of these characters would fit.
    type("你好\n小苔呀");
    EXPECT_EQ(field.text(), "你好小苔");

    // The caret steps between 小 and 苔, so the backspace takes 小, and Control+Z brings it back.
    push(Key::left);
    push(Key::backspace);
    EXPECT_EQ(field.text(), "你好苔");
    push(static_cast<Key>('Z'), false, true);
    EXPECT_EQ(field.text(), "你好小苔");
    push(Key::enter);
    EXPECT_EQ(sent, "你好小苔");
}

TEST_F(TextFieldTest, AFamilyGoesAsOneSign) {
    // The family is three emoji held together by two joiners, the heart a sign with a variation
    // selector. One backspace therefore has to remove two code points, the next one five.
    field.set_text("好👨‍👩‍👧❤️");
    field.take_focus();
    push(Key::backspace);
    EXPECT_EQ(field.text(), "好👨‍👩‍👧");
    push(Key::backspace);
    EXPECT_EQ(field.text(), "好");
}

TEST_F(TextFieldTest, WhatIsSelectedIsReplacedOrCarriedAway) {
    field.set_text("窗外下雨");
    field.take_focus();
    // Shift keeps the selection's other end at the end of the text, so two steps left select the
    // last two characters.
    push(Key::left, true);
    push(Key::left, true);
    EXPECT_EQ(field.selected(), "下雨");
    push(static_cast<Key>('X'), false, true);
    EXPECT_EQ(field.text(), "窗外");
    push(Key::home);
    push(static_cast<Key>('V'), false, true);
    EXPECT_EQ(field.text(), "下雨窗外");
}

TEST_F(TextFieldTest, TwoTapsTakeTheWordAndThreeEverything) {
    auto& area = layer->make<TextArea>("area");
    area.set_position({0, 200});
    area.set_size({380, 100});
    area.set_text("今天下雨，like always.");
    // The number of taps travels inside the event, so no real time has to pass between taps. Press
    // and release are both sent, and the selection is read afterwards.
    const auto tap_times = [&](Vec2 at, int taps) {
        for (const bool pressed : {true, false}) {
            InputEvent event;
            event.kind = InputEvent::Kind::mouse_button;
            event.button = MouseButton::left;
            event.position = at;
            event.pressed = pressed;
            event.taps = taps;
            tree.dispatch(event);
        }
        return area.selected();
    };
    const Vec2 start = area.screen_rect().position + Vec2{20, 15};
    stage->settle();
    EXPECT_EQ(tap_times(start, 1), "");
    EXPECT_EQ(tap_times(start, 2), "今天下雨");
    EXPECT_EQ(tap_times(start, 3), area.text());
    push(Key::end);
    // After the end key the caret stands behind the full stop; 25 units to its left lies "always".
    // The caret's place is local to the area and must be turned into screen coordinates for the
    // event.
    EXPECT_EQ(tap_times(area.to_screen() * area.caret_rect().center() - Vec2{25, 0}, 2), "always");
}

TEST_F(TextFieldTest, ShowsTheCaretAlsoWhereACentredLineGrowsTooLong) {
    field.set_align(Align::CENTER);
    field.set_size({100, 40});
    field.take_focus();
    // Twelve letters outgrow the 100 units somewhere on the way. Checking after each one covers
    // the line while it still fits, the change, and the overflow.
    for (int letter = 0; letter < 12; ++letter) {
        type("雨");
        Canvas canvas;
        canvas.begin({400, 800}, {400, 800});
        stage->draw(canvas);
        EXPECT_TRUE(Rect({}, field.size()).contains(field.caret_rect().center())) << letter;
    }
}

TEST_F(TextFieldTest, WhateverScrollsAroundItKeepsTheLineBeingWrittenInSight) {
    auto& window = layer->make<ScrollBox>("window");
    window.set_size({200, 300});
    auto& page = window.make<Column>("page");
    page.make<Control>("picture").set_min_size({0, 250});
    auto& area = page.make<TextArea>("area");
    // Ten frames let the scrolling finish before the window is asked whether it holds the caret's
    // centre.
    const auto seen = [&] {
        frames(10);
        return window.holds(area.to_screen() * area.caret_rect().center());
    };
    area.take_focus();
    for (int line = 0; line < 40; ++line)
        type("雨\n");
    EXPECT_TRUE(seen());
    window.set_size({200, 120});
    EXPECT_TRUE(seen()) << "the keyboard has come";
    // Scrolling back is no edit, so the caret may stay out of sight for these ten frames; the next
    // typed character fetches it again.
    window.set_offset({});
    EXPECT_FALSE(seen()) << "the player reads what stands above";
    type("停");
    EXPECT_TRUE(seen());
}
