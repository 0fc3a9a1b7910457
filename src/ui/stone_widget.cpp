/*
 * Shows a drop icon with a number beside it, kept left of the screen until there is something to
 * tell. Calls such as update_wallet, arrived, formed_one and spend only set goals, timers and the
 * number; process then moves fill level, position, glow and scale towards them frame by frame, and
 * draw and draw_over paint the result. The children that process and spend rely on are made in
 * ready, so that has to run first. Sparkles reported through arrived are remembered in counted_,
 * so the next update_wallet does not celebrate them twice; arrived therefore comes before the
 * wallet update that contains them.
 */
#include "ui/stone_widget.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "ui/tokens.h"

namespace {

constexpr float PEEK_S = 3.0f;
constexpr float WARM_HOLD_S = 0.7f, WARM_HOLD_FULL_S = 1.1f, WARM_FADE_S = 0.45f;
constexpr float BRIM_HOLD_S = 0.7f;
constexpr float HEIGHT = 44.0f, INSET = 4.0f, BREATH_S = 1.4f;
constexpr int TICK_GAP_MS = 70;

const IconPtr& drop_icon() {
    static const IconPtr icon = Icon::load("ui/icons/stone_counter");
    return icon;
}
const IconPtr& shine_icon() {
    static const IconPtr icon = Icon::load("ui/icons/stone_counter_shine");
    return icon;
}

// Moves in a straight line and stops on the target: min and max cut the last step, so a long frame
// cannot overshoot.
float approach(float value, float target, float step) {
    return value < target ? std::min(target, value + step) : std::max(target, value - step);
}
// Only an empty level maps to 0. Anything else lies between 0.06 and 0.90, so the first sparkle is
// visible at once and a level of 0.5 shows as 0.48.
float shown_level(float level) {
    return level <= 0.0f ? 0.0f : 0.06f + 0.84f * level;
}
Gradient fading(float alpha) {
    return {{0.0f, Tokens::GLOW.with_alpha(alpha)},
            {0.35f, Tokens::GLOW.with_alpha(0.55f * alpha)},
            {1.0f, Tokens::GLOW.with_alpha(0.0f)}};
}

}  // namespace

StoneWidget::StoneWidget() {
    set_pointer_mode(PointerMode::IGNORE);
    set_opacity(0.0f);
}

// A second call returns early, so the children exist once. Until the first call label_ is null,
// which layout and show_number check for.
void StoneWidget::ready() {
    if (fill_)
        return;
    fill_ = &make<Control>("Fill");
    fill_->set_pointer_mode(PointerMode::IGNORE);
    fill_->set_material(std::make_shared<Material>("ui/shaders/drop_fill"));
    fill_->on_draw = [this](Canvas& canvas) { canvas.icon(drop_icon(), {{}, fill_->size()}); };
    label_ = &make<Label>("Number", "0");
    label_->set_pointer_mode(PointerMode::IGNORE);
    label_->set_color(Tokens::ON_ROOM);
    label_->set_outline(1.5f, Tokens::SPEECH_OUTLINE.with_alpha(0.7f));  // also on a white sky
    label_->set_pivot({0.5f, 0.5f});
    layout();
}

// Both factors scale about one fixed middle, (20, 22) with an icon of 32, so a bump does not push
// the icon sideways. A lift_ of 1.22 makes the side 39.04.
Rect StoneWidget::icon_box(float grow) const {
    const float icon = Tokens::ICON.counter;
    const Vec2 middle{INSET + icon / 2.0f, HEIGHT / 2.0f};
    const float side = icon * grow * lift_;
    return {middle - Vec2{side, side} / 2.0f, {side, side}};
}

// Worked out from home and not from the current position, which slide changes each frame, so
// flying things keep one steady goal.
Vec2 StoneWidget::resting() const {
    return home + Vec2{23.0f, HEIGHT / 2.0f};
}

Vec2 StoneWidget::target_position() const {
    return CanvasLayer::of(*this)->to_screen(resting());
}

void StoneWidget::layout() {
    if (!label_)
        return;
    // The font size has to be set before natural_size measures the number. With an icon of 32 the
    // number starts at x = 38, and the width is at least 38 + 10 + 6 = 54, growing with the
    // digits.
    label_->set_font_size(Tokens::TYPE.secondary);
    label_->set_shadow(Tokens::ON_ROOM_SHADOW, {0.0f, 1.0f}, 1.0f, 2.0f);
    const float icon = Tokens::ICON.counter, gap = 2.0f;
    const float left = INSET + icon + gap;
    const float bottom = (HEIGHT + icon) / 2.0f + 3.0f;
    const Vec2 number = label_->natural_size();
    label_->set_rect({{left, bottom - number.y}, number});
    const float width = left + std::max(10.0f, number.x) + 6.0f;
    set_size({width, HEIGHT});
}

void StoneWidget::show_number(int number) {
    number_ = std::max(0, number);
    if (label_)
        label_->set_text(std::to_string(number_));
    layout();
}

// What is told.

void StoneWidget::update_wallet(int drops, int sparkles, int per_drop) {
    // At least 1, since the next line divides by it.
    const int cost = std::max(1, per_drop);
    goal_ = std::clamp(static_cast<float>(sparkles) / static_cast<float>(cost), 0.0f, 1.0f);
    // Everything is compared in sparkles: 2 drops at 10 each and 3 sparkles make 23.
    const int total = drops * cost + sparkles;
    // Restates the old total at the new price. If the price goes from 10 to 12 with 2 drops and 3
    // sparkles, 23 becomes 27, which equals the new total, so no arrival is shown.
    if (last_total_ >= 0)  // another price alone brings nothing
        last_total_ += last_drops_ * (cost - last_cost_);
    last_cost_ = cost;
    // On the first call last_drops_ is -1 and nothing counts as new, so a wallet that already
    // holds drops causes no celebration.
    const int more = last_drops_ < 0 ? 0 : drops - last_drops_;
    // New drops are held back from the number until formed_one releases them. Once set_unformed
    // has been called, that count comes from outside instead.
    if (!core_owned_ && more > 0 && !spending_)
        waiting_ += more;
    // The drops passed in must not be negative, as clamp needs its bounds in order.
    waiting_ = std::clamp(waiting_, 0, drops);
    // The wallet catches up with a spend that is already shown. With 10 drops, spend(3) shows 7;
    // when the wallet falls to 7 the preview returns to 0 and the number stays 7.
    if (more < 0)
        spent_preview_ = std::max(0, spent_preview_ + more);
    show_number(drops - waiting_ - spent_preview_);

    if (last_total_ < 0) {
        // The first known state appears without an animation.
        level_ = settled_ = goal_;
    } else if (more > 0) {
        became_full.emit();
        warm(1.0f, WARM_HOLD_FULL_S);
        // Makes fill run up to the brim and rest there before it empties towards goal_, which
        // already belongs to the next drop.
        brim_s_ = BRIM_HOLD_S;
        stay_out(PEEK_S);
        tick(20);
        nudge(1.22f, false);
    } else if (const int unheard = total - last_total_ - counted_; unheard > 0) {
        // Only what arrived has not reported: if the total rises by 5 and counted_ is 3, 2 are
        // left to show.
        receive(unheard);
    }
    // Cleared whichever branch ran, so a count covers just one wallet update.
    counted_ = 0;
    last_total_ = total;
    last_drops_ = drops;
}

void StoneWidget::arrived(int count) {
    if (count <= 0)
        return;
    counted_ += count;
    receive(count);
}

void StoneWidget::receive(int count) {
    received.emit(count);
    stay_out(PEEK_S);
    // Warmth builds on what is left of the last arrival: 3 sparkles add 0.69, and warm caps the
    // sum at 1.
    warm(warmth_ + 0.45f + 0.08f * static_cast<float>(count), WARM_HOLD_S);
    wobble_ = std::min(1.0f, wobble_ + 0.5f);
    tick(12);
    nudge(1.08f + 0.015f * static_cast<float>(std::min(count, 8)), false);
}

void StoneWidget::set_speed(int tier) {
    speed_ = std::clamp(tier, 0, 3);
}

// Nothing sets core_owned_ back, so after the first call update_wallet and formed_one leave
// waiting_ to the caller, apart from the clamp to the drops held.
void StoneWidget::set_unformed(int count) {
    core_owned_ = true;
    waiting_ = std::max(0, count);
    if (last_drops_ >= 0 && !spending_)
        show_number(last_drops_ - waiting_);
}

void StoneWidget::formed_one() {
    // With an outside owner the number changes through set_unformed; counting here too would add
    // the same drop twice.
    if (!core_owned_) {
        waiting_ = std::max(0, waiting_ - 1);
        show_number(number_ + 1);
    }
    condensed.emit();
    stay_out(4.0f);
    warm(1.0f, WARM_HOLD_FULL_S);
    brim_s_ = BRIM_HOLD_S;
    wobble_ = 1.0f;
    tick(35);
    if (!reduce_motion) {
        ring_ = 0.0f;
        nudge(1.18f, true);
    }
}

// Shows the spend ahead of the wallet, which is not changed here. The lower number stays as a
// preview until update_wallet reports fewer drops or spend_undo takes it back.
void StoneWidget::spend(int count, Vec2 to, std::function<void()> then) {
    waiting_ = 0;
    spending_ = true;
    stay_out(1.5f);
    spent_preview_ = count;
    show_number(std::max(0, last_drops_) - count);
    nudge(1.0f, true);

    auto& less = make<Label>("Spent", format("−%d", count));
    less.set_pointer_mode(PointerMode::IGNORE);
    less.set_color(Tokens::GLOW);
    less.set_shadow(Tokens::ON_ROOM_SHADOW, {}, 1.0f, 2.0f);
    less.set_font_size(Tokens::TYPE.body);
    const Vec2 from = label_->rect().end() + Vec2{6.0f, -label_->size().y};
    less.set_rect({from, less.natural_size()});
    less.tween()->run(1.1f, Ease::quad_out,
                      [&less, from](float t) { less.set_position(from - Vec2{0.0f, 18.0f * t}); });
    less.fade_to(0.0f, 1.1f)->delay(0.4f).call([&less] { less.free_later(); });

    constexpr float SIDE = 30.0f, ARC = 80.0f;
    // Made on the parent, so that the widget's own sliding, scaling and fading do not carry it
    // along. Its coordinates are therefore those of home and resting.
    auto& flyer = parent()->make<Control>("SpentStone");
    flyer.set_pointer_mode(PointerMode::IGNORE);
    flyer.set_pivot({0.5f, 0.5f});
    flyer.on_draw = [](Canvas& canvas) { canvas.icon(drop_icon(), {{}, {SIDE, SIDE}}); };
    const Vec2 start = resting(), end = CanvasLayer::of(*this)->from_screen(to);
    // A sine lifts the straight path: halfway it is 80 above the line and 1.4 times as large, and
    // at both ends the lift is 0.
    const auto put = [&flyer, start, end](float t) {
        const float high = std::sin(PI * t);
        const Vec2 middle = lerp(start, end, t) - Vec2{0.0f, ARC * high};
        flyer.set_rect({middle - Vec2{SIDE, SIDE} / 2.0f, {SIDE, SIDE}});
        flyer.set_scale(1.0f + 0.4f * high);
    };
    // Placed once by hand, because with reduce_motion the flight never calls put and the stone
    // just fades where it starts.
    put(0.0f);
    auto flight = flyer.tween();
    if (reduce_motion)
        flight->wait(0.15f);
    else
        flight->run(0.6f, Ease::sine_in_out, put);
    flight->run(0.15f, Ease::linear, [&flyer](float t) { flyer.set_opacity(1.0f - t); });
    // spending_ falls before then runs, so the callback may start another spend without its flag
    // being cleared afterwards.
    flight->call([this, &flyer, then = std::move(then)] {
        flyer.free_later();
        spending_ = false;
        if (then)
            then();
    });
}

void StoneWidget::spend_undo() {
    if (spent_preview_ <= 0)
        return;
    // The exchange empties the preview as it is read, so a second call returns early and adds
    // nothing.
    show_number(number_ + std::exchange(spent_preview_, 0));
    stay_out(1.5f);
}

// What it does about it.

void StoneWidget::stay_out(float seconds) {
    // The longer time wins: a short peek cannot cut off one that still has more to run.
    peek_s_ = std::max(peek_s_, seconds);
}

void StoneWidget::warm(float amount, float hold_s) {
    warmth_ = std::min(1.0f, amount);
    warm_hold_s_ = hold_s;
}

// Pulses closer together than TICK_GAP_MS are dropped, not queued, so a stream of sparkles does
// not become one long buzz.
void StoneWidget::tick(int milliseconds) {
    const std::int64_t now = Clock::ticks_ms();
    if (now - last_tick_ms_ < TICK_GAP_MS)
        return;
    last_tick_ms_ = now;
    device().vibrate(milliseconds, 0.3f);
}

void StoneWidget::nudge(float lift, bool number_too) {
    // With reduce_motion a bump of the icon alone is left out; one that includes the number still
    // runs, but with 1.0 as its goal.
    if (reduce_motion && !number_too)
        return;
    if (!inside_tree())
        return;
    // Two bumps at once would both write lift_ and number_lift_.
    if (bump_)
        bump_->stop();
    bump_ = tween();
    bump_->to(0.12f, Ease::sine_out, &lift_, reduce_motion ? 1.0f : lift);
    if (number_too)
        bump_->with().to(0.14f, Ease::back_out, &number_lift_, reduce_motion ? 1.0f : 1.35f);
    bump_->to(0.28f, Ease::sine_in_out, &lift_, 1.0f);
    bump_->with().to(0.28f, Ease::sine_in_out, &number_lift_, 1.0f);
}

void StoneWidget::pointer(InputEvent& event) {
    const auto pointer = pointer_of(event);
    if (!pointer || waiting_ <= 0)
        return;
    // While drops wait, every phase of the touch is taken, but only lifting inside the widget asks
    // for forming. The count itself does not change here.
    event.handled = true;
    if (pointer->phase == Pointer::Phase::LIFT && holds(pointer->point))
        form_requested.emit();
}

void StoneWidget::fill(float dt) {
    if (brim_s_ > 0.0f) {
        level_ = reduce_motion ? 1.0f : std::min(1.0f, level_ + 3.0f * dt);
        // The hold runs down only once the level is full. From 0.4 it climbs for 0.2 s, rests for
        // 0.7 s, then drops to 0 and rises again to goal_.
        if (level_ >= 1.0f && (brim_s_ -= dt) <= 0.0f)
            level_ = 0.0f;
    } else {
        level_ = reduce_motion ? goal_ : approach(level_, goal_, 2.0f * dt);
    }
    wobble_ = std::max(0.0f, wobble_ - 1.6f * dt);
    // Trails level_: it follows a fall at once, but climbs by only 0.05 a second while the glow is
    // warm and by 1 a second afterwards. The gap between the two is the newly added part.
    settled_ = reduce_motion || settled_ > level_
                   ? level_
                   : approach(settled_, level_, (warmth_ > 0.15f ? 0.05f : 1.0f) * dt);
    Material& paint = *fill_->material();
    paint.set("level", waiting_ > 0 ? 1.0f : shown_level(level_));
    paint.set("fresh", waiting_ > 0 ? 1.0f : shown_level(settled_));
    paint.set("wobble", reduce_motion ? 0.0f : wobble_);
}

void StoneWidget::slide(float dt) {
    // Renewed each frame, so the widget stays for PEEK_S after the last sparkle has landed.
    if (incoming > 0)
        stay_out(PEEK_S);
    peek_s_ = std::max(0.0f, peek_s_ - dt);
    const bool wanted = pinned || spending_ || peek_s_ > 0.0f || (waiting_ > 0 && !patient);
    const float speed = wanted ? 3.0f : 1.8f;
    out_ =
        reduce_motion ? (wanted ? 1.0f : 0.0f) : approach(out_, wanted ? 1.0f : 0.0f, speed * dt);
    const bool busy =
        spending_ || incoming > 0 || (peek_s_ > 0.0f && (warmth_ > 0.05f || brim_s_ > 0.0f));
    const bool small = reduce_motion || (pinned && !spending_) || !busy;
    const float goal = small ? 1.0f : 1.45f;
    grow_ = approach(grow_, goal, (grow_ < goal ? 2.6f : 1.2f) * dt);
    // Smoothstep: out_ moves evenly while e starts and ends gently, so 0.25 becomes about 0.16 and
    // 0.5 stays 0.5.
    const float e = out_ * out_ * (3.0f - 2.0f * out_);
    // At e = 0 this puts x at minus the scaled width minus 12, wherever home is. The growth is
    // included because a larger widget has further to go.
    const float hidden = home.x + size().x * std::max(1.0f, grow_) + 12.0f;
    set_position(home - Vec2{hidden * (1.0f - e), 0.0f});
    set_opacity(std::min(1.0f, 4.0f * e));
    set_scale(grow_);
}

void StoneWidget::process(double step) {
    const auto dt = static_cast<float>(step);
    fill(dt);
    slide(dt);
    if (warm_hold_s_ > 0.0f)
        warm_hold_s_ -= dt;
    else
        warmth_ = std::max(0.0f, warmth_ - dt / WARM_FADE_S);
    ring_ = std::min(1.0f, ring_ + dt / 0.8f);
    breath_s_ = waiting_ > 0 ? breath_s_ + dt : 0.0f;
    if (waiting_ > 0) {
        warmth_ = std::max(warmth_, 0.75f);
        warm_hold_s_ = std::max(warm_hold_s_, 0.2f);
        // Breathes between 1.10 and 1.18 every 1.4 s, starting from the low end because breath_s_
        // is 0 when the wait begins.
        if (!reduce_motion)
            lift_ = 1.14f - 0.04f * std::cos(2.0f * PI * breath_s_ / BREATH_S);
    } else if (!bump_ || !bump_->running()) {
        // Only without a running bump, whose value would otherwise be overwritten in each frame.
        lift_ = 1.0f;
    }
    // Takes touches only while there is something to tap for; otherwise they go to what lies
    // below.
    set_pointer_mode(waiting_ > 0 ? PointerMode::STOP : PointerMode::IGNORE);
    // Set after lift_ has its value for this frame, so the fill matches the outline that draw
    // paints from the same box.
    fill_->set_rect(icon_box());
    label_->set_scale(number_lift_);
}

// Painted from back to front: glow, opening ring, shadow, outline, then the empty drop.
void StoneWidget::draw(Canvas& canvas) {
    const Rect icon = icon_box();
    const float side = icon.size.x;
    if (warmth_ > 0.0f) {
        const float size = side * 1.1f * (reduce_motion ? 0.9f : 0.8f + 0.9f * warmth_);
        canvas.glow(icon.center() - Vec2{0.0f, side * 0.05f}, {size, size},
                    fading(0.6f * std::min(1.0f, 1.4f * warmth_)));
    }
    if (ring_ < 1.0f)
        canvas.ring(icon.center(), side * 0.64f * lerp(0.6f, 2.4f, ring_), side * 0.14f,
                    Tokens::GLOW.with_alpha(0.9f * (1.0f - ring_)));
    const Rect shadow = icon_box(1.08f);
    const Vec2 aside{-0.04f * side, -0.04f * side + 1.5f};
    canvas.icon_shade(drop_icon(), {shadow.position + aside, shadow.size},
                      Tokens::SHADOW.with_alpha(0.32f), 0.0f, 1.0f);
    // Beside the planter white flowers stand behind it.
    canvas.icon_shade(drop_icon(), icon, Tokens::SPEECH_OUTLINE.with_alpha(0.7f), 1.2f, 1.5f);
    canvas.icon_shade(drop_icon(), icon, Tokens::COUNTER_EMPTY, 0.0f, 0.0f);
}

void StoneWidget::draw_over(Canvas& canvas) {
    const Rect icon = icon_box();
    canvas.icon(shine_icon(), icon, Tokens::ON_ROOM.with_alpha(0.55f));
    const float level = shown_level(level_);
    if (waiting_ == 0 && level > 0.02f && level < 0.99f && warmth_ > 0.0f) {
        // Height counts from the icon's lower edge: a shown level of 0.48 in an icon of 32 puts
        // the glow 15.36 above it.
        const Vec2 surface{icon.center().x, icon.end().y - level * icon.size.y};
        canvas.glow(surface, {0.6f * icon.size.x, std::max(3.5f, 0.1f * icon.size.y)},
                    fading(std::min(1.0f, 1.3f * warmth_)));
    }
    if (speed_ > 0)
        draw_speed(canvas);
}

void StoneWidget::draw_speed(Canvas& canvas) const {
    const Rect icon = icon_box();
    const Vec2 corner{icon.end().x - 3.0f, icon.position.y - 9.0f};
    constexpr float WIDTH = 11.0f, HIGH = 20.0f, LINE = 0.17f * WIDTH;
    for (int tier = 0; tier < speed_; ++tier) {
        // Each further tier sits 4.4 higher, at 18.13, 13.73 and 9.33. As y grows downwards, the
        // middle point at a smaller y makes the mark point up.
        const float y = HIGH - LINE - static_cast<float>(tier) * 0.4f * WIDTH;
        const auto stroke = [&](float lower, float thick, Color color) {
            const Vec2 at = corner + Vec2{0.0f, lower};
            canvas.polyline({at + Vec2{0.6f * LINE, y}, at + Vec2{WIDTH / 2.0f, y - 0.36f * WIDTH},
                             at + Vec2{WIDTH - 0.6f * LINE, y}},
                            thick, color);
        };
        stroke(1.0f, LINE + 1.2f, Tokens::ON_ROOM_SHADOW.with_alpha(0.35f));
        stroke(0.0f, LINE, Tokens::ON_ROOM);
    }
}
