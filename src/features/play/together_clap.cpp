/*
 * Runs a clapping game on a layer of its own. start() shows a catcher over the whole parent and
 * asks for an input lease; each press then goes to clap(), which squeezes the hands, draws a ring
 * and has the crow answer. process() measures the silence and hands over to finish(), a sequence
 * that may let confetti fall and then calls close(). During that ending running_ is already false,
 * while a held lease_ still keeps start() from beginning a new game.
 */
#include "features/play/together_clap.h"

#include <algorithm>

#include "core/input_coordinator.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_switch_blend.h"
#include "features/household/household.h"
#include "features/play/confetti.h"
#include "platform/figure/skeleton.h"
#include "platform/tree/scene_tree.h"
#include "ui/room_button.h"
#include "ui/tokens.h"

namespace {

constexpr float HANDS = 56.0f;  // points
constexpr float ABOVE_EDGE = 64.0f;
constexpr float FADE_S = 0.25f;

}  // namespace

TogetherClap::TogetherClap(Household& gameplay)
    : CanvasLayer(Tokens::LAYERS.dialogue + 1, Unit::POINTS), gameplay_(gameplay) {
    set_name("TogetherClap");
}

void TogetherClap::ready() {
    catcher_ = &make<Control>("ClapCatcher");
    catcher_->fill_parent();
    catcher_->set_visible(false);
    // A press counts once: the moves and the release of the same finger add no claps.
    catcher_->touched.connect(this, [this](InputEvent& event) {
        const auto pointer = pointer_of(event);
        if (pointer && pointer->phase == Pointer::Phase::PRESS)
            clap();
    });
    hands_ = &catcher_->make<RoomButton>("ClapHands", "clap", HANDS);
    hands_->set_pointer_mode(PointerMode::IGNORE);  // every press anywhere is a clap
    hands_->set_pivot({0.5f, 0.5f});
    tree()->resized.connect(this, &TogetherClap::lay_out);
    hear_unhandled_input();
}

void TogetherClap::lay_out() {
    const Vec2 screen = room();
    const Sides safe = Tokens::safe_insets(*catcher_);
    // A low, wide screen has the hands at its right edge: 800 by 400 is wide, as 800 > 480 and 400
    // < 600. At 1200 by 800 they stay at the bottom, because the height is not below 600.
    const bool wide = screen.x > 1.2f * screen.y && screen.y < 600.0f;
    const Vec2 middle = wide ? Vec2{screen.x - safe.right - ABOVE_EDGE, screen.y / 2.0f}
                             : Vec2{screen.x / 2.0f, screen.y - safe.bottom - ABOVE_EDGE};
    hands_->set_rect(Rect::around(middle, {HANDS, HANDS}));
}

bool TogetherClap::start() {
    if (running_ || lease_ != 0)
        return false;
    running_ = true;
    claps_ = 0;
    quiet_s_ = 0.0f;
    catcher_->set_visible(true);
    if (auto* input = gameplay_.world->find<InputCoordinator>(InputCoordinator::NODE))
        lease_ = input->acquire(this, "clap");
    lay_out();
    hands_->set_opacity(0.0f);
    hands_->fade_to(1.0f, FADE_S);
    return true;
}

void TogetherClap::clap() {
    if (!running_)
        return;
    ++claps_;
    quiet_s_ = 0.0f;
    // A quick second clap stops the squeeze still under way, or two tweens would set the scale at
    // once. The new one shrinks the hands to 0.86 and springs them back to 1.
    if (squeeze_)
        squeeze_->stop();
    squeeze_ = hands_->tween();
    squeeze_->run(0.06f, Ease::linear, [this](float t) { hands_->set_scale(1.0f - 0.14f * t); })
        .run(0.14f, Ease::back_out, [this](float t) { hands_->set_scale(0.86f + 0.14f * t); });
    ripple();
    clapped.emit();
    answer();
}

// The wings meet when the hands do: they begin nearly closed, and without the usual fade.
void TogetherClap::answer() {
    constexpr const char* CLIP = "wing_clap_tap";
    constexpr float SPEED = 1.6f, NEARLY_CLOSED_S = 0.09f;
    CrowAnimator* const crow = gameplay_.animator;
    // If the crow refuses, or shows another clip after all, the mixer must be left alone:
    // advancing it would push some other motion forward.
    if (!crow || !crow->play(CLIP, SPEED, true) || crow->current() != CLIP)
        return;
    crow->skeleton_node()->mixer().advance(NEARLY_CLOSED_S);
    crow->switch_blend()->mark(0.0f);
}

void TogetherClap::ripple() {
    auto& ring = catcher_->make<Control>("Ripple");
    ring.set_pointer_mode(PointerMode::IGNORE);
    ring.set_rect(hands_->rect().grown(4.0f));
    ring.set_pivot({0.5f, 0.5f});
    ring.on_draw = [&ring](Canvas& canvas) {
        canvas.ring(ring.size() / 2.0f, ring.size().x / 2.0f, 1.5f,
                    Tokens::ON_ROOM.with_alpha(0.85f));
    };
    // Each ring frees itself when its half second is over, so fast claps may have several on the
    // screen, growing to 1.9 times their size.
    ring.tween()
        ->run(0.5f, Ease::cubic_out,
              [&ring](float t) {
                  ring.set_scale(1.0f + 0.9f * t);
                  ring.set_opacity(0.55f * (1.0f - t));
              })
        .call([&ring] { ring.free_later(); });
}

void TogetherClap::process(double dt) {
    if (!running_)
        return;
    quiet_s_ += static_cast<float>(dt);
    // With the default tuning the ending comes 2 s after the last clap, or after 12 s if there was
    // none.
    if (quiet_s_ < (claps_ > 0 ? tuning_.quiet_s : tuning_.no_clap_s))
        return;
    // This falls before the sequence starts, so that the next frame cannot start a second ending
    // and late presses no longer count.
    running_ = false;
    Node::start(ending_, finish());
}

Sequence TogetherClap::finish() {
    hands_->fade_to(0.0f, FADE_S);
    if (claps_ > 0) {
        auto& rain = make<CanvasLayer>("ConfettiRain", Tokens::LAYERS.dialogue - 1, Unit::POINTS);
        const bool calm = gameplay_.reduce_motion();
        rain.add(std::make_unique<Confetti>(room(), calm)).fill_parent();
        // The confetti removes itself by its own timer, since close() comes after hold_s and does
        // not wait for it.
        rain.after(Confetti::LIFE_S + 0.1, [&rain] { rain.free_later(); });
        burst.emit();
        co_await seconds(tuning_.hold_s);
    } else {
        co_await seconds(FADE_S);
    }
    close();
}

// The lease first, then the word: whoever hears it may begin at once.
void TogetherClap::close() {
    running_ = false;
    catcher_->set_visible(false);
    if (auto* input = gameplay_.world->find<InputCoordinator>(InputCoordinator::NODE))
        input->release(std::exchange(lease_, 0));
    finished.emit(claps_);
}

void TogetherClap::stop() {
    // In the ending running_ is false, and a held lease_ is what tells that there is still
    // something to stop.
    if (lease_ == 0 && !running_)
        return;
    // The sequence is cancelled first, or it would wake later and call close() a second time.
    ending_.stop();
    close();
}

// Back leaves at any moment.
void TogetherClap::unhandled_input(InputEvent& event) {
    if (running_ && event.is_cancel()) {
        event.handled = true;
        stop();
    }
}
