/*
 * Throws 20000 random events at a scrolled column of controls, as three fingers, a mouse and a
 * keyboard might send them. Some of the buttons rebuild the column when pressed, and the test
 * itself does so at intervals. Then it releases everything, lets the stage come to rest, and looks
 * for buttons still held and a list still pulled past its end.
 */
#include "platform/base/random.h"
#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/drop_down.h"
#include "platform/canvas/rich_text.h"
#include "platform/canvas/slider.h"
#include "platform/canvas/stage_fixture.h"
#include "platform/canvas/text_field.h"
#include "ui/touch_scroll.h"

namespace {

class RestlessPlayer : public StageTest {
protected:
    // Button 0 does nothing, button 1 clears the column, itself included, during its own press and
    // fills it again, and button 2 adds a second set below. i is copied because the loop ends long
    // before a press.
    void fill(Node& column) {
        for (int i = 0; i < 3; ++i) {
            auto& button = column.make<Button>("button", "按");
            button.pressed.connect([&, i] {
                if (i == 1)
                    column.free_children();
                if (i != 0)
                    fill(column);
            });
        }
        column.make<Toggle>("toggle", "开");
        column.make<Slider>("slider");
        column.make<TextField>("field");
        column.make<TextArea>("area");
        column.make<DropDown>("drop").set_items({"一", "二", "三"});
        column.make<RichText>("links").add_part({"《协议》", {}, 0, false, "terms"});
        ++filled;
    }
    int filled = 0;
};

}  // namespace

// Fast, twice, with several fingers, in the wrong order, while the page is rebuilt under them.
TEST_F(RestlessPlayer, LeavesNothingHeld) {
    auto& scroll = layer->make<TouchScroll>("scroll");
    scroll.fill_parent();
    auto& column = scroll.make<Column>("column");
    fill(column);
    // A fixed seed, so a failing run can be repeated.
    Random random(7);
    // Repeated entries are weights: 3 of 11 events are touches, 2 are drags. The bounds passed to
    // whole() below must follow the lengths of both arrays.
    constexpr InputEvent::Kind KINDS[] = {
        InputEvent::Kind::touch,        InputEvent::Kind::touch,        InputEvent::Kind::touch,
        InputEvent::Kind::drag,         InputEvent::Kind::drag,         InputEvent::Kind::wheel,
        InputEvent::Kind::mouse_button, InputEvent::Kind::mouse_motion, InputEvent::Kind::key,
        InputEvent::Kind::text,         InputEvent::Kind::composition};
    constexpr Key KEYS[] = {Key::enter,  Key::backspace,       Key::left, Key::up, Key::tab,
                            Key::escape, static_cast<Key>('Z')};
    // Kept from step to step about seven times in ten, so that a press and its release often meet
    // on the same control.
    Vec2 spot;
    for (int step = 0; step < 20000; ++step) {
        InputEvent event;
        event.kind = KINDS[random.whole(0, 10)];
        event.index = random.whole(0, 2);
        if (random.chance(0.3f))
            spot = {random.range(-20, 420), random.range(-20, 820)};
        event.position = spot;
        event.velocity = event.relative = {random.range(-9, 9), random.range(-900, 900)};
        event.pressed = random.chance(0.5f);
        event.cancelled = random.chance(0.1f);
        event.button = random.chance(0.5f) ? MouseButton::left : MouseButton::none;
        event.key = KEYS[random.whole(0, 6)];
        event.shift = random.chance(0.3f);
        event.control = random.chance(0.3f);
        event.text = "呀";
        tree.dispatch(event);
        if (step % 3 == 0)
            frames(1);
        // 997 is no multiple of 3, so the rebuild shifts against the frames: right after one at
        // step 0, one event later at 997, two at 1994.
        if (step % 997 == 0) {
            column.free_children();
            fill(column);
        }
    }
    // Released far outside, one call for each index used above, so that letting go presses nothing
    // new.
    for (int finger = 0; finger < 3; ++finger)
        lift({-100, -100}, finger);
    send(InputEvent::Kind::mouse_button, {-100, -100}, false);
    // Time for the list to spring back, as the overscroll is compared with exactly zero.
    frames(120);
    EXPECT_GT(filled, 20) << "it did press buttons";
    column.visit([](Node& node) {
        const auto* button = as<Button>(&node);
        EXPECT_FALSE(button && button->held());
    });
    EXPECT_EQ(scroll.overscroll(), 0.0f);
}
