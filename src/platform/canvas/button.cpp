/*
 * Turns touches, clicks and keys into presses, and draws a button's box, icon and text for its
 * current state. pointer() claims one finger, tells hold() whether it is still on the button, and
 * calls press() when it lifts there; key() goes to press() directly. Signal handlers may destroy
 * the button, so code that goes on after an emit checks a Ref first. measure() and draw_content()
 * work from the same icon, label and gap sizes and must stay in step. Toggle builds on both and
 * keeps room at the end for its switch.
 */
#include "platform/canvas/button.h"

#include <algorithm>
#include <cmath>

void Button::set_text(std::string_view text) {
    // The same text again costs no new layout, so this may be called every frame.
    if (text == text_)
        return;
    text_ = text;
    content_changed();
}

void Button::set_on(bool on) {
    on_ = on;
}

void Button::set_disabled(bool disabled) {
    disabled_ = disabled;
    // Drops the claimed finger too, so its later lift does not press even if the button is enabled
    // again by then.
    if (disabled)
        let_go();
}

void Button::press() {
    if (disabled_)
        return;
    // A handler of `toggled` may destroy the button; `still` is then empty and `pressed` stays
    // silent. `on_` flips before the signal, so handlers read the new value from is_on().
    const Ref<Button> still = this;
    if (toggle_) {
        on_ = !on_;
        toggled.emit(on_);
    }
    if (still)
        pressed.emit();
}

void Button::set_style(const StyleBox& style) {
    styles_.set_all(style);
    content_changed();
}
void Button::set_style(ControlState state, const StyleBox& style) {
    styles_[state] = style;
    content_changed();
}
void Button::set_text_color(Color color) {
    text_colors_.set_enabled(color);
}
void Button::set_icon_color(Color color) {
    icon_colors_.set_enabled(color);
}

void Button::set_outline(float width, Color color) {
    // Kept in `paint_`, which draw_content() copies for each drawing and completes with the color
    // of the state.
    paint_.outline = width;
    paint_.outline_color = color;
}

ControlState Button::state() const {
    // The order decides: disabled beats everything, down beats focus, and focus beats hover. A
    // toggle that is on shows HOVER_PRESSED under the pointer, but plain PRESSED while it is held.
    if (disabled_)
        return ControlState::DISABLED;
    if (held_ || on_)
        return hovered() && !held_ ? ControlState::HOVER_PRESSED : ControlState::PRESSED;
    if (has_focus())
        return ControlState::FOCUS;
    return hovered() ? ControlState::HOVER : ControlState::NORMAL;
}

const StyleBox& Button::style(ControlState state) const {
    // Static because a reference to it is returned. Flat also beats a style set on the button
    // itself.
    static const StyleBox none;
    if (flat_)
        return none;
    return styles_[state] ? *styles_[state] : look().box[state];
}

Color Button::text_color(ControlState state) const {
    return text_colors_[state].value_or(look().text[state]);
}

const TextLayout& Button::label() const {
    const Theme& all = theme();
    const ButtonTheme& own = look();
    // The button's own font comes first, then the one of its button theme, then the general one.
    // For the size, 0 in the button theme means it names none.
    const FontPtr& font = font_ ? font_ : own.font ? own.font : all.font;
    const float size = font_size_.value_or(own.font_size > 0.0f ? own.font_size : all.font_size);
    // Laying out text is repeated only when font, size or text differ from the kept ones. The
    // returned reference shows the new layout after such a change, so don't hold it across one.
    if (kept_.font != font || kept_.size != size || kept_.text != text_)
        kept_ = {text_, font, size, TextLayout(text_, font, size)};
    return kept_.layout;
}

Vec2 Button::icon_box() const {
    if (!icon_)
        return {};
    const Vec2 grid = icon_.size();
    // The longer side of the icon becomes `side` and the shorter keeps its proportion: a 24 by 12
    // icon at size 48 is scaled by 2 to 48 by 24. Without a set size it takes the label's height,
    // or its natural size when there is no text.
    const float side = icon_size_ > 0.0f ? icon_size_
                       : text_.empty()   ? std::max(grid.x, grid.y)
                                         : label().size().y;
    return grid * (side / std::max(grid.x, grid.y));
}

Vec2 Button::measure(float) const {
    const Vec2 icon = icon_box();
    const Vec2 text = text_.empty() ? Vec2{} : label().size();
    const float gap = icon_ && !text_.empty() ? gap_.value_or(look().gap) : 0.0f;
    const Vec2 content{icon.x + gap + text.x, std::max(icon.y, text.y)};
    // The margin is that of the normal state whatever the current one is, so hovering or pressing
    // doesn't change the measured size. Rounding up keeps the content from losing a fraction of a
    // unit.
    const Vec2 whole = content + style(ControlState::NORMAL).margin.size();
    return {std::ceil(whole.x), std::ceil(whole.y)};
}

void Button::draw(Canvas& canvas) {
    const ControlState now = state();
    const StyleBox& box = style(now);
    canvas.style(box, {{}, size()});
    draw_content(canvas, box.margin.inside({{}, size()}), now);
}

void Button::draw_content(Canvas& canvas, const Rect& room, ControlState now) const {
    const Vec2 icon = icon_box();
    const Vec2 text = text_.empty() ? Vec2{} : label().size();
    const float gap = icon_ && !text_.empty() ? gap_.value_or(look().gap) : 0.0f;
    // The share of the spare width that goes to the left: with 100 of room and 60 of content,
    // centered content starts 20 in and END starts 40 in.
    const float share = align_ == Align::START ? 0.0f : align_ == Align::CENTER ? 0.5f : 1.0f;
    const float left = room.position.x + (room.size.x - icon.x - gap - text.x) * share;
    const Vec2 icon_at{left, room.position.y + (room.size.y - icon.y) * 0.5f},
        text_at{left + icon.x + gap, room.position.y + (room.size.y - text.y) * 0.5f};
    if (icon_) {
        const Rect place{icon_at, icon};
        // Only the drawn icon shrinks, about its center. The text is placed by the unscaled size
        // and stays put during the squeeze.
        const Rect seen = Rect::around(place.center(), icon * icon_scale_);
        for (const IconShade& shade : icon_shades_)
            canvas.icon_shade(icon_.icon, {seen.position + shade.offset, seen.size}, shade.color,
                              shade.grow, shade.blur);
        // A picture keeps its own colors unless one was set; other icons take the theme's color
        // for the state.
        const Color tint = icon_colors_[now].value_or(icon_.texture ? WHITE : look().icon[now]);
        // The material covers the icon alone: shades come before the push and the text after the
        // pop.
        if (icon_material_)
            canvas.push_program(icon_material_, size());
        canvas.graphic(icon_, seen, tint);
        if (icon_material_)
            canvas.pop();
    }
    if (!text_.empty()) {
        TextPaint paint = paint_;
        paint.color = text_color(now);
        canvas.text(label(), text_at, paint);
    }
}

void Button::hold(bool on) {
    // Moves repeat the same answer many times; `held_changed` goes out only when it changes.
    if (held_ == on)
        return;
    held_ = on;
    if (inside_tree() && icon_ && text_.empty()) {
        // The icon gives way under the finger and springs back.
        squeeze_.stop();
        const auto move = tween();
        if (on)
            move->to(0.08f, Ease::quad_out, &icon_scale_, 0.92f);
        else
            move->to(0.16f, Ease::back_out, &icon_scale_, 1.0f);
        squeeze_ = Ticket(move);
    }
    held_changed.emit(on);
}

void Button::let_go() {
    // Released before hold() emits, so a handler already finds the button without a finger.
    finger_.reset();
    hold(false);
}

void Button::leaving() {
    // Resets the fields directly instead of through hold(): no signal goes out, no tween starts,
    // and the icon is at full size when the button returns.
    finger_.reset();
    held_ = false;
    icon_scale_ = 1.0f;
    Control::leaving();
}

void Button::pointer(InputEvent& event) {
    const auto pointer = pointer_of(event);
    if (!pointer)
        return;
    if (pointer->finger < Pointer::MOUSE)
        return;
    // Set before the checks below, so a disabled button or a second finger also uses up the event.
    event.handled = pointer_mode() == PointerMode::STOP;
    if (pointer->phase == Pointer::Phase::PRESS) {
        if (!disabled_ && !finger_) {
            finger_ = pointer->finger;
            hold(true);
        }
        return;
    }
    // An empty `finger_` equals no finger, so after let_go() the rest of the gesture is ignored
    // here.
    if (finger_ != pointer->finger)
        return;
    // A finger rolls a little while it presses.
    const float slack = pointer->finger >= 0 ? size().y * 0.5f : 0.0f;
    const bool inside =
        holds(pointer->point) || Rect{{}, size()}.grown(slack).contains(to_local(pointer->point));
    if (pointer->phase == Pointer::Phase::MOVE) {
        // Sliding off only lifts the look. The finger stays claimed, so sliding back holds the
        // button again.
        hold(inside);
        return;
    }
    // A phase other than a lift ends the hold without pressing. `inside` is worked out before
    // let_go(), whose signal may destroy the button.
    const bool acts = inside && pointer->phase == Pointer::Phase::LIFT;
    const Ref<Button> still = this;
    let_go();
    if (acts && still)
        press();
}

void Button::key(InputEvent& event) {
    const bool push =
        event.kind == InputEvent::Kind::key && (event.key == Key::enter || event.key == Key::space);
    if (!push)
        return;
    // Releases and repeats are used up as well, but only the first push acts, so a key kept down
    // presses once.
    event.handled = true;
    if (event.pressed && !event.repeated)
        press();
}

void disarm_buttons(Node& branch, Vec2 point) {
    branch.visit([point](Node& node) {
        auto* button = as<Button>(&node);
        if (button && !button->disabled() && button->visible_in_tree() && button->holds(point)) {
            // Disabling is what forgets the press. Buttons already disabled are passed over, or
            // this would enable them.
            button->set_disabled(true);
            button->set_disabled(false);
        }
    });
}

const Graphic& Toggle::mark() const {
    const CheckTheme& marks = theme().check;
    return is_on() ? (disabled() ? marks.checked_disabled : marks.checked)
                   : (disabled() ? marks.unchecked_disabled : marks.unchecked);
}

Vec2 Toggle::measure(float width) const {
    const Vec2 own = Button::measure(width), switch_size = mark().size();
    // This gap separates the text from the switch and comes on top of the one between icon and
    // text.
    const float gap = text().empty() ? 0.0f : look().gap;
    return {own.x + switch_size.x + gap, std::max(own.y, switch_size.y)};
}

void Toggle::draw(Canvas& canvas) {
    const ControlState now = state();
    canvas.style(style(now), {{}, size()});
    Rect room = style(now).margin.inside({{}, size()});
    const Vec2 side = mark().size();
    const float gap = text().empty() ? 0.0f : look().gap;
    const Vec2 at{room.end().x - side.x, room.position.y + (room.size.y - side.y) * 0.5f};
    canvas.graphic(mark(), {at, side});
    // Takes the switch and its gap off the right end, so draw_content() lays out the rest clear of
    // them.
    room.size.x -= side.x + gap;
    draw_content(canvas, room, now);
}
