/*
 * Shows the selected text on a button and, when pressed, builds a list in a layer of its own.
 * `list_` tells whether that list is open. Pressing an item selects it, closes the list and then
 * emits `chosen`; a press beside the list only closes it.
 */
#include "platform/canvas/drop_down.h"

#include <algorithm>

#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/scroll_box.h"
#include "platform/tree/scene_tree.h"

DropDown::DropDown() {
    set_align(Align::START);
    pressed.connect([this] { open(); });
}

void DropDown::set_items(std::vector<std::string> items) {
    items_ = std::move(items);
    // The items must be in place first, as `select` reads them. A selection of 4 among three new
    // items becomes 2, and -1 becomes 0.
    select(items_.empty() ? -1 : std::clamp(selected_, 0, static_cast<int>(items_.size()) - 1));
}

void DropDown::select(int index) {
    selected_ = index;
    set_text(index >= 0 && index < static_cast<int>(items_.size()) ? items_[index] : "");
}

Vec2 DropDown::measure(float width) const {
    const Vec2 own = Button::measure(width);
    // Leaves room for the arrow: with a label 20 high, 16 more units for an arrow about 7 wide.
    return {own.x + label().size().y * 0.8f, own.y};
}

void DropDown::draw(Canvas& canvas) {
    Button::draw(canvas);
    const float side = label().size().y * 0.18f;
    const Vec2 at{size().x - style(state()).margin.right - side, size().y * 0.5f};
    canvas.polyline({at + Vec2{-side, -side * 0.5f}, at + Vec2{0.0f, side * 0.5f},
                     at + Vec2{side, -side * 0.5f}},
                    side * 0.35f, text_color(state()));
}

void DropDown::open() {
    const auto* own = first_above<CanvasLayer>();
    if (list_ || items_.empty() || !own)
        return;
    // The same number, but younger: it lies above what holds this control.
    auto& layer = make<CanvasLayer>("List", own->layer(), own->unit());
    list_ = &layer;
    auto& beside = layer.make<Control>("Beside");
    // Covers the whole layer beneath the panel and so receives the presses that miss the list.
    beside.fill_parent();
    beside.touched.connect([this](InputEvent& event) {
        const auto pointer = pointer_of(event);
        if (pointer && pointer->phase == Pointer::Phase::PRESS)
            close();
    });

    auto& panel = layer.make<Panel>("Panel");
    // Themes are looked up through parent controls, and the layer is none, so the list gets a copy
    // of this control's theme.
    const auto look = std::make_shared<Theme>(theme());
    panel.set_theme(look);
    StyleBox back = look->panel;
    back.fill = style(ControlState::NORMAL).fill;
    back.fill.a = 1.0f;
    back.margin = Sides::all(4.0f);
    back.shadow = BLACK.with_alpha(0.25f);
    back.shadow_size = label().size().y;
    panel.set_style(back.set_radius(style(ControlState::NORMAL).radius[0]));
    auto& scroll = panel.make<ScrollBox>("Scroll");
    auto& column = scroll.make<Column>("Column");
    for (int i = 0; i < static_cast<int>(items_.size()); ++i) {
        auto& item = column.make<Button>("Item", items_[i]);
        item.set_align(Align::START);
        item.set_toggle(true);
        item.set_on(i == selected_);
        // `chosen` comes last, so its listeners find the new selection set and the list already
        // let go.
        item.pressed.connect([this, i] {
            select(i);
            close();
            chosen.emit(i);
        });
    }

    // Below the button, or above it where there is more room.
    const Rect on_screen = screen_rect();
    const Rect at{layer.from_screen(on_screen.position), layer.from_screen(on_screen.size)};
    const Vec2 view = layer.room();
    const Vec2 wanted = column.natural_size() + back.margin.size();
    // The 8 units are a gap of 4 at the button and 4 left at the edge of the view.
    const float under = view.y - at.end().y - 8.0f, over = at.position.y - 8.0f;
    // In a view 600 high, with the button from 500 to 540 and a list of 300, `under` is 52 and
    // `over` 492. The list goes up, at full height, with its top at 500 - 4 - 300 = 196.
    const bool down = under >= std::min(wanted.y, 200.0f) || under >= over;
    const Vec2 size{std::max(at.size.x, wanted.x), std::min(wanted.y, down ? under : over)};
    // The inner maximum keeps the clamp's upper bound from falling below zero when the panel is
    // wider than the view; it then starts at the left edge.
    const float left = std::clamp(at.position.x, 0.0f, std::max(0.0f, view.x - size.x));
    panel.set_rect({{left, down ? at.end().y + 4.0f : at.position.y - 4.0f - size.y}, size});
}

// Runs inside the `pressed` signal of an item in the list, so the list is freed later and not
// under its own caller.
void DropDown::close() {
    if (list_)
        list_->free_later();
    list_ = nullptr;
}
