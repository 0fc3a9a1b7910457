/*
 * Shows short messages one at a time in a single pill. toast() shows a text or queues it;
 * process() counts its time down, takes the next from the queue and fades the pill, and while it
 * is seen lay_out() works out its place from the sheet, the keyboard and the press it answers.
 * crow_speaks and player_arrives are called unchecked, so they must be set before the first
 * message or frame.
 */
#include "features/ui/toasts.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "ui/tokens.h"

namespace {

constexpr float WIDEST = 440, WIDEST_SHARE = 0.8f, LEAST_BESIDE = 180, ABOVE_BOTTOM = 150;
constexpr double READ_S = 1.0;
constexpr float FINGER = 34;  // from what was pressed, which stays in sight
constexpr float RISE = 10, COMES_S = 0.18f, GOES_S = 0.22f;

}  // namespace

Toasts::Toasts() : CanvasLayer(Tokens::LAYERS.toast, Unit::READING) {
    pill = &make<Panel>("Toast");
    pill->set_pointer_mode(PointerMode::IGNORE);
    message = &pill->make<Label>("Message");
    message->set_wrap(true);
    message->set_align(Align::CENTER, Align::CENTER);
    message->set_color(Tokens::TEXT);
    message->set_font_size(Tokens::TYPE.body);
    StyleBox paper = Tokens::card(*pill, Tokens::SURFACE_GLASS, Tokens::RADIUS.pill, 12);
    paper.shadow = Color::hex(0x1c1612, 0.16f);
    paper.shadow_size = 16;
    paper.shadow_offset = {0, 4};
    pill->set_style(paper);
    pill->set_visible(false);
}

void Toasts::entered() {
    CanvasLayer::entered();
    hear_input();
}

void Toasts::input(InputEvent& event) {
    if (const auto pointer = pointer_of(event); pointer && pointer->phase == Pointer::Phase::PRESS)
        pressed_ = pointer->point;
}

void Toasts::toast(std::string_view text) {
    if (text.empty())
        return;
    if (left_s_ <= 0.0 && !crow_speaks() && !player_arrives()) {
        show(std::string(text));
        // After show(), which clears it: a message from the queue comes too late to belong to a
        // press, this one does.
        answers_ = pressed_;
    } else {
        waiting_.emplace_back(text);
    }
}

void Toasts::toast_now(std::string_view text) {
    waiting_.clear();
    left_s_ = 0.0;
    toast(text);
}

void Toasts::goes_on() {
    constexpr double SEEN_S = 0.5;  // what has come since then is about what they do now
    // With 3 s in all, a message is dropped once fewer than 2.5 s are left; one with 2.7 left is
    // new and stays.
    if (left_s_ < SHOWN_S - SEEN_S)
        left_s_ = 0.0;
}

void Toasts::show(const std::string& text) {
    message->set_text(text);
    left_s_ = SHOWN_S;
    answers_ = Vec2::none();
}

void Toasts::process(double dt) {
    const bool speaks = crow_speaks();
    // A message cut off by the crow after its first second counts as read. One with 2.4 s left
    // keeps them, since the clock stands still during the talk, and shows again afterwards.
    if (speaks && left_s_ > 0.0 && left_s_ < SHOWN_S - READ_S)
        left_s_ = 0.0;  // it need not come back after the talk
    if (!speaks) {
        left_s_ -= dt;
        if (left_s_ <= 0.0 && !waiting_.empty()) {
            show(waiting_.front());
            waiting_.pop_front();
        }
    }
    const bool wanted = left_s_ > 0.0 && !speaks && !player_arrives();
    const float step = static_cast<float>(dt) / (wanted ? COMES_S : GOES_S);
    // A pill that was wholly gone is put straight at its place; one still in sight glides there
    // instead.
    const bool comes = seen_ <= 0.0f;
    seen_ = std::clamp(seen_ + (wanted ? step : -step), 0.0f, 1.0f);
    pill->set_visible(seen_ > 0.0f);
    if (seen_ > 0.0f)
        lay_out(comes ? 1.0f : smooth_weight(14.0f, dt));
}

void Toasts::lay_out(float along) {
    const Vec2 view = room();
    const Sides safe = Tokens::safe_insets(*this);
    const float covered = std::max(safe.bottom, Tokens::keyboard_height(*this));
    float width = std::min(view.x * WIDEST_SHARE, WIDEST);
    float height = pill->natural_size(width).y;
    // Above a sheet, or beside it, and never on its title.
    const Vec2 sheet = free ? free() : view;
    const float above = sheet.y - height - 12;
    const bool beside = sheet.y < view.y && above < safe.top + 8;
    const bool full = sheet.y <= 0 && sheet.x >= view.x;
    float wide = view.x;
    if (beside && !full && sheet.x >= LEAST_BESIDE + 32) {
        wide = sheet.x;
        // A sheet that starts at 300 leaves a strip of 300, so the pill narrows to 268 with 16 at
        // either side. Narrower text may need more lines, hence the second measuring.
        width = std::min(width, wide - 32);
        height = pill->natural_size(width).y;
    }
    const float top = full                ? safe.top + 12
                      : sheet.y >= view.y ? view.y - covered - ABOVE_BOTTOM
                      : beside            ? view.y - covered - height - 16
                                          : above;
    // The sheet may go while a message stands above it.
    Vec2 place{(wide - width) / 2, top};
    if (const Vec2 pressed = from_screen(answers_);
        Rect{place, {width, height}}.grown(FINGER).contains(pressed))
        place.y = std::max(safe.top + 12, pressed.y - FINGER - height);
    place_ = lerp(place_, place, along);
    const float low = RISE * (1.0f - ease(Ease::cubic_out, seen_));
    pill->set_rect({place_ + Vec2{0, low}, {width, height}});
    pill->set_opacity(seen_);
}
