/*
 * Shows a session's time in glass digits with a name below, and on a tap opens a strip with two
 * buttons and, on request, the sound mix. show() picks the time to tell and the size of the
 * digits, then calls lay_out(), which places the digits, hangs the name from them and the strip
 * from the name. make_way() just notes what is covered; process() turns that into fades and runs
 * down the strip's time. Until the first show() there is no clock, and lay_out() does nothing.
 */
#include "features/companionship/companion_timer.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "features/audio/sound_mix_rows.h"
#include "features/companionship/focus_caption.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "ui/room_button.h"
#include "ui/sheet.h"
#include "ui/tokens.h"

namespace {

constexpr float STRIP_STAYS_S = 5.0f;
constexpr float DIGITS_BEHIND_WORDS = 0.25f;  // so much of them still shows

// Points.
constexpr float MARGIN = 16, STRIP_BELOW = 16, ITEMS_APART = 46, ROWS_WIDE = 340;
constexpr float ROWS_LEAST = 214;    // for their words
constexpr float ROWS_HIGH = 262;     // with the words below them, which tell how to end
constexpr float TIGHT_EDGE = 8;      // where they stand beside the buttons
constexpr float ROWS_SHARE = 0.56f;  // of an upright screen's width
constexpr float STANDBY_LEFT = 54, STANDBY_TOP = 40;
constexpr float STANDBY_SHARE = 0.62f;  // of the width, at most

const Color SHADE = Color::hex(0x4a2c12);

// The digits take up much of the sky. Only a tap is theirs: a finger that moves turns the view.
class Digits final : public Button {
public:
    Digits() {
        set_pointer_mode(PointerMode::PASS);
        set_style(StyleBox{});
        set_focusable(false);
    }

protected:
    // The way is measured from the press, not from event to event, so a slow drag passes the limit
    // too. It is checked before the button sees the event, so that a drag has lost its press by
    // the time the finger lifts.
    void pointer(InputEvent& event) override {
        constexpr float ROLLS = 10;
        const auto finger = pointer_of(event);
        if (finger && finger->phase == Pointer::Phase::PRESS) {
            start_ = finger->point;
        } else if (finger && distance(finger->point, start_) > Tokens::pt(*this, ROLLS)) {
            set_disabled(true);  // forgets its press
            set_disabled(false);
        }
        // Asked before Button::pointer(), which may let go of the press. The answer then replaces
        // the button's own: presses and moves stay unhandled and can still turn the view, and only
        // the lift of a tap is used up.
        const bool tapped = held() && finger && finger->phase == Pointer::Phase::LIFT;
        Button::pointer(event);
        event.handled = tapped;
    }

private:
    Vec2 start_;
};

}  // namespace

// Cuts fractions off and takes a negative time as 0, so 59.9 reads 00:59. 3725 gives 3725 / 3600 =
// 1, 62 % 60 = 2 and 5, so 1:02:05.
std::string CompanionTimer::clock(double seconds) {
    const int s = std::max(0, static_cast<int>(seconds));
    return s >= 3600 ? format("%d:%02d:%02d", s / 3600, s / 60 % 60, s % 60)
                     : format("%02d:%02d", s / 60, s % 60);
}

CompanionTimer::CompanionTimer(AmbienceAudio* ambience) : ambience_(ambience) {
    set_pointer_mode(PointerMode::IGNORE);
    caption_ = &make<FocusCaption>("Caption");
    press_ = &make<Digits>("CompanionTimer");
    press_->pressed.connect([this] { strip_open() ? close_strip() : open_strip(); });

    strip_ = &make<Control>("CompanionTimerCard");
    strip_->set_pointer_mode(PointerMode::IGNORE);
    strip_->set_visible(false);
    edit_ = &item("Edit", "edit", "调一下");
    edit_->pressed.connect([this] {
        close_strip();
        edit_asked.emit();
    });
    sound_ = &item("Sound", "sound", "声音");
    sound_->pressed.connect([this] { show_sound(); });
    // show_sound() dereferences ambience_, so without one its button must stay hidden. lay_out()
    // then drops the sideways shift that makes room for two.
    sound_->set_visible(ambience != nullptr);
}

Button& CompanionTimer::item(const char* id, const char* icon, const char* word) {
    auto& button = strip_->make<RoomButton>(id, icon, 30);
    button.set_caption(word);
    return button;
}

void CompanionTimer::entered() {
    Control::entered();
    hear_input();
}

void CompanionTimer::visible_set() {
    if (!visible())
        close_strip();
}

// Made visible first, since lay_out() skips a closed strip. Each opening starts with the full time
// and without the sounds, even if they showed when it last closed.
void CompanionTimer::open_strip() {
    strip_->set_visible(true);
    strip_left_s_ = STRIP_STAYS_S;
    if (rows_)
        rows_->set_visible(false);
    lay_out();
}

void CompanionTimer::close_strip() {
    strip_->set_visible(false);
}

void CompanionTimer::show_sound() {
    // Infinity less dt is still infinity, so process() no longer closes the strip. That holds
    // after a second tap has hidden the rows, too, until open_strip() sets a finite time.
    strip_left_s_ = std::numeric_limits<float>::infinity();
    if (rows_) {
        rows_->set_visible(!rows_->visible());
    } else {
        rows_ =
            &strip_->make<SoundMixRows>("FocusSoundMix", *ambience_, SoundMixRows::Ground::ROOM);
    }
    lay_out();
}

// On a short screen even the strip's buttons lie there.
bool CompanionTimer::on_crow(float strip_top) const {
    constexpr float CROW_TOP = 0.48f;  // of the screen's height
    const Vec2 view = CanvasLayer::of(*this)->room();
    return view.x <= view.y && strip_top + RoomButton::LEAST_TOUCH > CROW_TOP * view.y;
}

bool CompanionTimer::needs_left_side() const {
    const Vec2 view = CanvasLayer::of(*this)->room();
    // Asks about the strip where lay_out() left it, perhaps already moved up, so this can be false
    // while tight_ is true.
    return visible_in_tree() && strip_open() && view.x <= view.y &&
           ((rows_ && rows_->visible()) || on_crow(strip_->position().y));
}

// Back closes it. So does a touch beside it, and does whatever else it does.
void CompanionTimer::input(InputEvent& event) {
    if (event.is_cancel() && strip_open()) {
        close_strip();
        event.handled = true;
        return;
    }
    const auto pointer = pointer_of(event);
    if (!pointer || pointer->phase != Pointer::Phase::PRESS || !strip_open())
        return;
    const auto on = [&](const Control& control) {
        return control.visible() && control.holds(pointer->point);
    };
    // The digits are excepted because their own tap toggles the strip: closed on the press, it
    // would open again on the lift.
    if (!on(*press_) && !on(*edit_) && !on(*sound_) && !(rows_ && on(*rows_)))
        close_strip();
}

void CompanionTimer::make_way(const Rect& words) {
    constexpr float NEAR = 60;      // the crow nods, and its words with it
    constexpr float EMPTY = 0.18f;  // of the digits' height, above and below them
    const CanvasLayer& layer = *CanvasLayer::of(*this);
    const Rect here{layer.from_screen(words.position), layer.from_screen(words.size)};
    // The name also goes when lay_out() has moved the strip up so far that it begins above the
    // name's lower edge.
    name_in_way_ = (words.size.x > 0 && here.grown(NEAR).overlaps(caption_->rect())) ||
                   (strip_open() && strip_->position().y < caption_->rect().end().y);
    // Negative growth shrinks the rectangle: digits 100 high lose 18 points at the top and at the
    // bottom, so words over that empty margin do not dim them.
    digits_in_way_ = here.overlaps(press_->rect().grown(-EMPTY * press_->size().y));
}

void CompanionTimer::process(double dt) {
    // A whole fade from 0 to 1 takes Tokens::MOTION.hud, and one that is reversed halfway goes on
    // from the opacity it has reached.
    const auto fade = [&](Control& what, bool in_way, float least) {
        const auto step = static_cast<float>(in_way ? -dt : dt) / Tokens::MOTION.hud;
        const float seen = std::clamp(what.opacity() + step, least, 1.0f);
        if (seen != what.opacity())
            what.set_opacity(seen);
    };
    fade(*caption_, name_in_way_, 0.0f);
    if (clock_)
        fade(*clock_, digits_in_way_, DIGITS_BEHIND_WORDS);
    if (strip_open() && (strip_left_s_ -= static_cast<float>(dt)) <= 0.0f)
        close_strip();
}

void CompanionTimer::show(const CompanionSession::Context& now, std::string_view name, bool plain) {
    const std::string text = clock(now.resting         ? now.rest_left_s
                                   : now.plan.count_up ? now.elapsed_s
                                                       : now.segment_left_s);
    // Another number of digits, or another screen, may need another size.
    const Vec2 view = CanvasLayer::of(*this)->room();
    const bool small = std::min(view.x, view.y) < Sheet::SHORT;
    const bool lies = view.x > view.y;
    const FocusCaption::Look look = FocusCaption::chosen();
    const bool says_all = look == FocusCaption::Look::OLD && plain;
    caption_->show(says_all ? "专注 · " + std::string(name) : std::string(name), now.mode, !small,
                   look);
    const Sides safe = Tokens::safe_insets(*this);
    const float edge = std::max(MARGIN, std::max(safe.left, safe.right) + 8);
    // Must match the standby position in lay_out(), or the room measured here is not the room the
    // digits get. With a width of 800 and left at 54, that room is 496 - 54 = 442.
    const float left = std::max(STANDBY_LEFT, safe.left + 16);
    const float room = small && lies ? view.x * STANDBY_SHARE - left : view.x - 2 * edge;
    // In a window lower than any phone it would cover the crow.
    const float highest = std::floor((lies ? 0.32f : 0.2f) * view.y);
    const float usual = std::min(small ? Tokens::TYPE.clock : Tokens::TYPE.clock_large, highest);
    // Measured with zeros for digits, so the size depends on how many there are and not on which;
    // otherwise it could change from one second to the next.
    std::string widest = text;
    std::ranges::replace_if(widest, [](char c) { return c != ':'; }, '0');
    const float width = text_width(widest, Font::load(Tokens::FONT_UI), usual);
    const float fitting = width > room ? std::floor(usual * room / width) : usual;
    // The clock gets its size when it is made, so another size needs another clock. It takes over
    // the shade and goes to the front of the child list, before the caption, the button and the
    // strip, which are older.
    if (!clock_ || fitting != size_) {
        size_ = fitting;
        if (clock_)
            clock_->free_later();
        clock_ = &make<GlassClock>("Clock", fitting);
        clock_->set_shade(shade_);
        move_child(*clock_, 0);
    }
    clock_->set_time(text);
    lay_out();
}

void CompanionTimer::set_shade(const GlassClock::Shade& shade) {
    shade_ = shade;
    if (clock_)
        clock_->set_shade(shade);
}

// Zero or less is dropped and the last real height stays in use, so the digits do not jump when
// the buttons hide.
void CompanionTimer::keep_above(float buttons_top) {
    if (buttons_top > 0 && std::exchange(buttons_top_, buttons_top) != buttons_top)
        lay_out();
}

void CompanionTimer::lay_out() {
    if (!clock_)
        return;
    const Vec2 view = CanvasLayer::of(*this)->room();
    const Sides safe = Tokens::safe_insets(*this);
    const bool small = std::min(view.x, view.y) < Sheet::SHORT;
    const bool lies = view.x > view.y;
    const bool standby = small && lies;
    const Vec2 digits = clock_->natural_size();
    Vec2 at = standby ? Vec2{std::max(STANDBY_LEFT, safe.left + 16),
                             std::max(STANDBY_TOP, safe.top) + 0.08f * view.y}
                      : Vec2{(view.x - digits.x) / 2,
                             std::max(safe.top + 12, (small ? 0.14f : 0.11f) * view.y)};
    // Hangs the name once just to learn where it would end, then lifts the digits by what runs
    // past the buttons, but not beyond the safe edge. With the name's end at 330, buttons at 310
    // and digits at 70, they go to 50; if safe.top is 60, to 60.
    if (standby && buttons_top_ > 0) {
        caption_->hang_below({at.x + digits.x / 2, at.y + digits.y});
        const float over = caption_->rect().end().y - buttons_top_;
        at.y = std::max(at.y - std::max(over, 0.0f), std::min(at.y, safe.top));
    }
    clock_->set_rect({at, digits});
    press_->set_rect({at, digits});
    const float middle = at.x + digits.x / 2;
    caption_->hang_below({middle, at.y + digits.y});
    if (!strip_open())
        return;
    float below = caption_->position().y + caption_->size().y + STRIP_BELOW;
    // Decided before the strip moves and not asked again, because it also puts the rows beside the
    // buttons. The strip then rises until ROWS_HIGH fits above the room's buttons: from 300 to 520
    // - 262 = 258.
    tight_ = on_crow(below);
    if (tight_ && buttons_top_ > 0)
        below = std::min(below, buttons_top_ - ROWS_HIGH);
    // The middles of the two buttons lie 2 * half apart, so when tight they touch, and the right
    // one ends TIGHT_EDGE from the screen's edge.
    const float half = ((tight_ ? 0 : ITEMS_APART) + RoomButton::LEAST_TOUCH) / 2;
    const float centre = tight_ ? view.x - TIGHT_EDGE - RoomButton::LEAST_TOUCH
                                : std::clamp(standby ? middle : view.x / 2, MARGIN + ROWS_WIDE / 2,
                                             view.x - MARGIN - ROWS_WIDE / 2);
    strip_->set_rect({{0, below}, {view.x, view.y - below}});
    const float shift = sound_->visible() ? half : 0;
    edit_->set_position({centre - shift - RoomButton::LEAST_TOUCH / 2, 0});
    sound_->set_position({centre + shift - RoomButton::LEAST_TOUCH / 2, 0});
    if (rows_) {
        const float right = view.x - std::max(MARGIN, safe.right + 8);
        const float beside = right - at.x - digits.x - MARGIN;
        // Upright, 56% of the width, kept between 214 and 340: a width of 360 gives 201.6 and so
        // 214, 500 gives 280, 700 gives 392 and so 340.
        const float wide = std::min(ROWS_WIDE, standby ? beside
                                               : lies  ? view.x - 2 * MARGIN
                                                       : std::max(ROWS_LEAST, ROWS_SHARE * view.x));
        // The height follows from the width, so the width must be settled first. In standby the
        // rows are centred on the screen's height; `below` is taken off because they are placed
        // within the strip.
        const float high = rows_->natural_size(wide).y;
        // Where a phone lies there is no room for them below.
        rows_->set_rect({standby
                             ? Vec2{right - wide, (view.y - high) / 2 - below}
                             : Vec2{lies ? centre - wide / 2
                                         : std::max(tight_ ? TIGHT_EDGE : MARGIN, safe.left + 8),
                                    tight_ ? 0 : RoomButton::LEAST_TOUCH + 32},
                         {wide, high}});
    }
}

void CompanionTimer::draw(Canvas& canvas) {
    if (!strip_open())
        return;
    Rect items =
        Rect{edit_->position(), edit_->size()}.merged({sound_->position(), sound_->size()});
    if (rows_ && rows_->visible()) {
        const Rect rows{rows_->position(), rows_->size()};
        items = tight_ ? rows : items.merged(rows);
    }
    // Moves the glow 40 to the left and cuts its added width from 60 to 40.
    const float beside = needs_left_side() ? 40.0f : 0.0f;  // so far it stays off the crow
    canvas.glow(strip_->position() + items.center() + Vec2{-beside, 10},
                items.size * 0.65f + Vec2{60 - beside / 2, 40},
                {{0.0f, SHADE.with_alpha(0.72f)},
                 {0.6f, SHADE.with_alpha(0.6f)},
                 {1.0f, SHADE.with_alpha(0.0f)}});
}
