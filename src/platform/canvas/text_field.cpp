/*
 * Edits a text as code points with two marks, caret_ and anchor_, whose span is the selection.
 * Typing, pasting and deleting all end in replace(), which keeps the length limit, stores a step
 * for undo and tells the listeners; words still being composed wait in composed_ and enter only
 * the layout. Drawing, hit tests and the caret's place share the one layout kept by layout(),
 * moved by text_corner(). The scroll position follows the caret in draw(), while process() runs
 * the clocks for blinking and for a resting finger.
 */
#include "platform/canvas/text_field.h"

#include <algorithm>
#include <cctype>
#include <cmath>

#include "platform/base/text.h"
#include "platform/canvas/scroll_box.h"
#include "platform/device/device.h"
#include "platform/device/system_info.h"

namespace {

// One whole blink in seconds. The caret shows in the first half, 0.53 s, and move_caret() starts
// the clock again so that it is seen while it moves.
constexpr float BLINK_S = 1.06f;
constexpr std::size_t PAST_KEPT = 100;
// A finger that stays within SLOP local units for more than HOLD_S seconds counts as held; moving
// further calls that off.
constexpr float HOLD_S = 0.5f, SLOP = 10.0f;
constexpr float AROUND_CARET = 70.0f;  // units; often there are buttons below a field

// Neither a space nor a mark.
bool in_words(char32_t c) {
    if (c < 0x80)
        return std::isalnum(static_cast<int>(c)) != 0;
    const auto within = [c](char32_t from, char32_t to) { return c >= from && c <= to; };
    // The joiner inside emoji lies in the second range, so it is let through first; otherwise a
    // word would end in the middle of a joined picture.
    return c == 0x200D || !(within(0x80, 0xBF) || within(0x2000, 0x206F) ||
                            within(0x3000, 0x303F) || within(0xFF01, 0xFF20));
}

}  // namespace

std::function<void(TextField&)> TextField::held;

TextField::TextField(bool lines) : lines_(lines) {
    set_focusable(true);
}

// Replaces everything without `changed` and without the length limit. The undo steps go too, since
// they belong to the old text.
void TextField::set_text(std::string_view text) {
    text_ = to_code_points(text);
    composed_.clear();
    caret_ = anchor_ = static_cast<int>(text_.size());
    past_.clear();
    scroll_ = {};
    content_changed();
}

std::string TextField::text() const {
    return to_utf8(text_);
}

void TextField::set_placeholder(std::string_view text) {
    placeholder_ = text;
}

void TextField::set_align(Align align) {
    align_ = align;
    // layout() does not compare the alignment, so the kept layout is dropped here; otherwise the
    // old one would still be drawn.
    kept_ = {};
}

void TextField::select_all() {
    anchor_ = 0;
    caret_ = static_cast<int>(text_.size());
}

// Two taps take the word; Chinese has no spaces, so there it is all between two marks. Three take
// everything, as two do in a single line.
void TextField::select_tapped(int taps) {
    if (!lines_ || taps > 2)
        return select_all();
    // Caret and anchor start at the tapped spot and walk apart: in "hello world" a tap at 8 gives
    // anchor 6 and caret 11.
    while (anchor_ > 0 && in_words(text_[anchor_ - 1]))
        --anchor_;
    while (caret_ < static_cast<int>(text_.size()) && in_words(text_[caret_]))
        ++caret_;
}

std::string TextField::selected() const {
    const auto [from, to] = std::minmax(caret_, anchor_);
    return to_utf8(std::u32string_view(text_).substr(from, to - from));
}

const StyleBox& TextField::style() const {
    const ControlState state = read_only_    ? ControlState::DISABLED
                               : has_focus() ? ControlState::FOCUS
                                             : ControlState::NORMAL;
    return style_ ? *style_ : look().box[state];
}

float TextField::font_size() const {
    return font_size_.value_or(look().font_size > 0.0f ? look().font_size : theme().font_size);
}

FontPtr TextField::font() const {
    return font_ ? font_ : look().font ? look().font : theme().font;
}

std::u32string TextField::seen_text() const {
    // The composed words stand at the caret, so indexes up to caret_ mean the same in the layout
    // as in text_; later ones are shifted by their length.
    std::u32string all = text_;
    return all.insert(caret_, composed_);
}

// The result refers into kept_ and holds until a call with another text, font, size, width or
// spacing builds a new one. Whoever keeps the reference must ask for the same width meanwhile, as
// draw() does through text_corner().
const TextLayout& TextField::layout(float width) const {
    Kept set{seen_text(), font(), font_size(), width, line_spacing_, {}};
    if (kept_.text != set.text || kept_.font != set.font || kept_.size != set.size ||
        kept_.width != set.width || kept_.spacing != set.spacing) {
        TextFlow flow;
        flow.wrap = lines_;
        flow.width = lines_ || align_ != Align::START ? width : ANY;
        flow.align = align_;
        flow.line_spacing = line_spacing_;
        set.layout = TextLayout(to_utf8(set.text), set.font, set.size, flow);
        // A centred line wider than the field would begin left of it, where a scroll that stops at
        // 0 cannot reach: 140 units in 100 would start at -20.
        if (!lines_ && align_ != Align::START && set.layout.size().x > width) {  // then it scrolls
            flow.align = Align::START;
            flow.width = ANY;
            set.layout = TextLayout(to_utf8(set.text), set.font, set.size, flow);
        }
        kept_ = std::move(set);
    }
    return kept_.layout;
}

Vec2 TextField::measure(float width) const {
    const Vec2 around = style().margin.size();
    const float line = font() ? font()->line_height() * font_size() : font_size();
    const float height = lines_ ? std::max(line, layout(width - around.x).size().y) : line;
    return {around.x + 4.0f * font_size(), std::ceil(around.y + height)};
}

Vec2 TextField::text_corner() const {
    const Rect inner = room();
    // A single line stands in the middle of the height, an area begins at the top. Drawing adds
    // this corner and character_at() takes it off, so the two agree.
    const float spare = lines_ ? 0.0f : (inner.size.y - layout(inner.size.x).size().y) * 0.5f;
    return inner.position + Vec2{0.0f, spare} - scroll_;
}

void TextField::keep_caret_in_sight() {
    const Rect inner = room();
    const TextLayout& text = layout(inner.size.x);
    const Rect at = text.caret(caret_ + static_cast<int>(composed_.size()));
    const auto follow = [](float scroll, float from, float to, float window, float all) {
        // First the least scroll that shows the caret's end, then at most the one that shows its
        // beginning, which wins in a window too small for both. With a window of 100, a text of
        // 152 and a caret from 150 to 152, a scroll of 0 becomes 52.
        scroll = std::min(std::max(scroll, to - window), from);
        return std::clamp(scroll, 0.0f, std::max(0.0f, all - window));
    };
    const float pen = font_size() * 0.12f;
    scroll_.x = lines_ ? 0.0f
                       : follow(scroll_.x, at.position.x, at.position.x + pen, inner.size.x,
                                text.size().x + pen);
    scroll_.y =
        lines_ ? follow(scroll_.y, at.position.y, at.end().y, inner.size.y, text.size().y) : 0.0f;
}

Rect TextField::caret_rect() const {
    const Rect at = layout(room().size.x).caret(caret_ + static_cast<int>(composed_.size()));
    return {text_corner() + at.position, at.size};
}

// Once for each place of the caret and each size of the window: in between the player may look
// elsewhere.
void TextField::show_caret_around() {
    for (Control* above = parent_control(); above; above = above->parent_control()) {
        auto* box = as<ScrollBox>(above);
        if (!box)
            continue;
        // The caret's place is in the field's own units, so scrolling the box does not make it a
        // new one and the player is not pulled back.
        const Sight now{caret_rect(), box->size()};
        if (std::exchange(shown_, now) == now)
            return;
        // At most a third of the free height: a window of 80 with a caret of 20 gives 20 units,
        // one of 400 the full 70.
        const float spare = std::max(0.0f, (now.window.y - now.caret.size.y) / 3.0f);
        box->show_gently(*this, now.caret, std::min(AROUND_CARET, spare));
        return;
    }
}

void TextField::process(double dt) {
    // Below 0 the clock stands still. It is set back as soon as the time is up, so one rest calls
    // `held` once.
    if (rests_s_ >= 0.0f && (rests_s_ += static_cast<float>(dt)) > HOLD_S) {
        rests_s_ = -1.0f;
        finger_.reset();  // its lift sets no caret any more
        take_focus();
        // A selection stays as it is, so that the menu can still copy it; only a bare caret moves
        // to the finger.
        if (caret_ == anchor_)
            move_caret(character_at(press_), false);
        if (held)
            held(*this);
    }
    if (!has_focus())
        return;
    blink_ = std::fmod(blink_ + static_cast<float>(dt), BLINK_S);
    show_caret_around();
    // The field may still be on its way. Choices stay where the composed words begin.
    const Rect line = layout(room().size.x).caret(caret_);
    const Vec2 top = text_corner() + line.position, end = top + line.size;
    device().write_at(to_screen() * top, to_screen() * end - to_screen() * top);
}

void TextField::draw(Canvas& canvas) {
    canvas.style(style(), {{}, size()});
    if (has_focus())
        keep_caret_in_sight();
    const Rect inner = room();
    canvas.push_clip(inner.grown(font_size() * 0.12f));
    const TextLayout& text = layout(inner.size.x);
    const Vec2 corner = text_corner();
    TextPaint paint;
    if (text_.empty() && composed_.empty()) {
        paint.color = placeholder_color_.value_or(look().placeholder);
        TextFlow flow;
        flow.width = inner.size.x;
        flow.wrap = lines_;
        flow.align = align_;
        canvas.text(TextLayout(placeholder_, font(), font_size(), flow), corner, paint);
    } else {
        const auto [from, to] = std::minmax(caret_, anchor_);
        if (from != to && has_focus())
            for (const Rect& part : text.boxes(from, to))
                canvas.rect({part.position + corner, part.size}, look().selection);
        paint.color = text_color_.value_or(look().text);
        canvas.text(text, corner, paint);
        for (const Rect& part : text.boxes(caret_, caret_ + static_cast<int>(composed_.size()))) {
            const float thin = std::max(1.0f, font_size() * 0.06f);
            canvas.rect(
                {{part.position.x + corner.x, part.end().y + corner.y - thin}, {part.size.x, thin}},
                paint.color);
        }
    }
    if (has_focus() && !read_only_ && blink_ < BLINK_S * 0.5f) {
        const Rect at = text.caret(caret_ + static_cast<int>(composed_.size()));
        // Measured by the font, not by the line: at size 20 the caret is 24 high and 2 wide,
        // centred on its line.
        const float height = font_size() * 1.2f, width = std::max(1.5f, font_size() * 0.1f);
        const Vec2 top = corner + Vec2{at.position.x, at.center().y - height * 0.5f};
        canvas.round_rect({top, {width, height}}, width * 0.5f,
                          caret_color_.value_or(look().caret));
    }
    canvas.pop();
}

void TextField::move_caret(int to, bool select) {
    caret_ = std::clamp(to, 0, static_cast<int>(text_.size()));
    // A moved caret ends the count of refused signs, so insert() has to save the number before it
    // comes here.
    refused_ = 0;
    if (!select)
        anchor_ = caret_;
    blink_ = 0.0f;
}

void TextField::replace(int from, int to, std::u32string_view with) {
    if (read_only_)
        return;
    if (max_length_ > 0) {
        // What is removed makes room: with a limit of 10, 10 signs and 3 of them selected, 3 new
        // ones fit. After a longer set_text() the number can be below 0, and then none do.
        const int free = max_length_ - static_cast<int>(text_.size()) + (to - from);
        with = with.substr(0, std::max(0, free));
    }
    if (from == to && with.empty())
        return;
    past_.push_back({text_, caret_});
    if (past_.size() > PAST_KEPT)
        past_.erase(past_.begin());
    // The text changes before the caret, because move_caret() clamps to the length it finds.
    text_.replace(from, to - from, with);
    move_caret(from + static_cast<int>(with.size()), false);
    content_changed();
    changed.emit(text());
}

void TextField::insert(std::string_view typed) {
    std::u32string fresh;
    for (const char32_t c : to_code_points(typed)) {
        // Line breaks pass only in an area, other control signs in neither: a pasted "a\r\nb"
        // becomes "ab" in a single line.
        if (c == U'\n' ? lines_ : c >= 32 && c != 127)
            fresh += c;
    }
    // std::minmax gives references, so `from` and `to` change with caret_ and anchor_: what needs
    // the old selection is worked out before replace().
    const auto [from, to] = std::minmax(caret_, anchor_);
    composed_.clear();
    // The length there would be without a limit. With a limit of 5, "abcd" and three more signs
    // give 7 against 5: 2 are refused, and the next two backspaces take nothing.
    const std::size_t whole = text_.size() - static_cast<std::size_t>(to - from) + fresh.size(),
                      refused = refused_;
    replace(from, to, fresh);
    // Android types the letters of a word that is still being composed, and takes all of them back
    // for the finished one: none of the text before them may go for those that found no room.
    if (system_info().kind == SystemInfo::Kind::ANDROID)
        refused_ = refused + whole - text_.size();
}

int TextField::character_at(Vec2 point) const {
    return layout(room().size.x).character_at(to_local(point) - text_corner());
}

void TextField::pointer(InputEvent& event) {
    if (event.kind == InputEvent::Kind::wheel && lines_) {
        const float most = std::max(0.0f, layout(room().size.x).size().y - room().size.y);
        const float next =
            std::clamp(scroll_.y - event.relative.y * font_size() * 3.0f, 0.0f, most);
        // Once it can scroll no further, the field leaves the wheel to whatever lies around it.
        event.handled = next != scroll_.y;
        scroll_.y = next;
        return;
    }
    const auto pointer = pointer_of(event);
    if (!pointer || pointer->finger < Pointer::MOUSE)
        return;
    event.handled = true;
    const auto spot = [&] { return character_at(pointer->point); };
    switch (pointer->phase) {
        case Pointer::Phase::PRESS:
            if (finger_)
                return;
            finger_ = pointer->finger;
            // A finger may be about to scroll: it sets the caret when it lifts.
            press_ = pointer->point;
            if (pointer->finger != Pointer::MOUSE) {
                rests_s_ = read_only_ ? -1.0f : 0.0f;
                return;
            }
            take_focus();
            move_caret(spot(), event.shift);
            if (pointer->taps >= 2) {
                select_tapped(pointer->taps);
                finger_.reset();  // a hand that trembles takes nothing back
            }
            return;
        case Pointer::Phase::MOVE:
            if (way_to_local(pointer->point - press_).length() > SLOP)
                rests_s_ = -1.0f;
            if (finger_ == pointer->finger && has_focus() && pointer->finger == Pointer::MOUSE)
                move_caret(spot(), true);
            return;
        case Pointer::Phase::LIFT:
            rests_s_ = -1.0f;
            if (finger_ == pointer->finger && pointer->finger != Pointer::MOUSE &&
                holds(pointer->point)) {
                if (has_focus() && !read_only_)
                    device().start_text_input();  // a phone may have put its keyboard away itself
                take_focus();
                move_caret(spot(), false);
                if (pointer->taps >= 2)
                    select_tapped(pointer->taps);
            }
            [[fallthrough]];
        case Pointer::Phase::CANCEL:
            rests_s_ = -1.0f;
            if (finger_ == pointer->finger)
                finger_.reset();
    }
}

void TextField::key(InputEvent& event) {
    if (event.kind == InputEvent::Kind::text) {
        insert(event.text);
        event.handled = true;
        return;
    }
    if (event.kind == InputEvent::Kind::composition) {
        composed_ = read_only_ ? std::u32string() : to_code_points(event.text);
        blink_ = 0.0f;
        event.handled = true;
        return;
    }
    if (!event.pressed || event.is_cancel())
        return;
    if (!composed_.empty()) {
        event.handled = true;  // the input method's own business
        return;
    }
    const auto [from, to] = std::minmax(caret_, anchor_);
    // Nothing is being composed from here on, so the layout's indexes are those of text_.
    const TextLayout& text = layout(room().size.x);
    const auto line_step = [&](float lines) {
        const Rect at = text.caret(caret_);
        // One line's height from the middle of the caret. The column is taken from the caret anew
        // at each step, so a short line on the way changes it.
        return text.character_at({at.position.x, at.center().y + lines * at.size.y});
    };
    event.handled = true;
    switch (event.key) {
        case Key::backspace:
            if (refused_ > 0)
                --refused_;
            else
                replace(from == to ? sign_before(text_, from) : from, to, {});
            break;
        case Key::del:
            replace(from, from == to ? sign_after(text_, to) : to, {});
            break;
        case Key::left:
            // Without Shift a selection collapses to its edge on the arrow's side instead of
            // moving a sign further.
            move_caret(from != to && !event.shift ? from : sign_before(text_, caret_), event.shift);
            break;
        case Key::right:
            move_caret(from != to && !event.shift ? to : sign_after(text_, caret_), event.shift);
            break;
        case Key::up:
            move_caret(lines_ ? line_step(-1.0f) : 0, event.shift);
            break;
        case Key::down:
            move_caret(lines_ ? line_step(1.0f) : static_cast<int>(text_.size()), event.shift);
            break;
        case Key::home:
            move_caret(
                text.lines().empty() ? 0 : text.lines()[text.line_of(caret_)].first_character,
                event.shift);
            break;
        case Key::end:
            move_caret(text.lines().empty() ? 0 : text.lines()[text.line_of(caret_)].end_character,
                       event.shift);
            break;
        case Key::enter:
            if (lines_)
                insert("\n");
            else if (!event.repeated)
                submitted.emit(this->text());
            break;
        case Key::tab:
            event.handled = false;
            break;
        default:
            if (event.control)
                command(event);
    }
}

void TextField::copy() const {
    if (caret_ != anchor_)
        device().set_clipboard(selected());
}

void TextField::cut() {
    copy();
    // Comes after copy(), since it ends the selection. In a read-only field replace() does
    // nothing, and cutting only copies.
    replace(std::min(caret_, anchor_), std::max(caret_, anchor_), {});
}

void TextField::paste() {
    insert(device().clipboard());
}

void TextField::command(InputEvent& event) {
    switch (static_cast<int>(event.key)) {
        case 'A':
            select_all();
            break;
        case 'C':
            copy();
            break;
        case 'X':
            cut();
            break;
        case 'V':
            paste();
            break;
        case 'Z':
            if (!past_.empty() && !read_only_) {
                // Taken out before pop_back() destroys it. Nothing is stored in exchange, so an
                // undone step cannot be brought back.
                const Moment before = std::move(past_.back());
                past_.pop_back();
                text_ = before.text;
                move_caret(before.caret, false);
                content_changed();
                changed.emit(text());
            }
            break;
        default:
            break;
    }
}

void TextField::focus_moved(bool has_it) {
    blink_ = 0.0f;
    // Forgotten, so that the caret is scrolled into sight again even if it has not moved since the
    // last focus.
    shown_.reset();
    composed_.clear();
    if (has_it && !read_only_)
        device().start_text_input();
    else
        device().stop_text_input();
}
