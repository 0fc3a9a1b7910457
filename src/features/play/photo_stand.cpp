#include "features/play/photo_stand.h"

#include <algorithm>
#include <cmath>

#include "core/game_session.h"
#include "core/setting.h"
#include "platform/base/numbers.h"

namespace {

constexpr float LEAN = radians(-7.0f);     // backwards
constexpr float MAX_SKEW = radians(8.0f);  // to either side
constexpr float SKEW_PER_HEIGHT = 1.4f;    // of a finger's way across the screen
constexpr float OUT_M = 0.3f;              // from where a new picture comes
constexpr float STAY_S = 3.0f, FLICK_STAY_S = 1.2f;
constexpr float FAST_FLICK = 0.5f;
constexpr Setting<float> SKEW{"photo_stand", "skew", 0.0f};

}  // namespace

void PhotoStand::setup() {
    card_ = parent()->find_below<SpaceNode>("CardPivot");
    if (!card_)
        return;
    rest_ = card_->position();
    add_anchor("CrowApproach", {0.0f, 0.0f, 0.24f});
    add_anchor("CrowLookAt", {0.0f, 0.17f, 0.0f});
    skew_ = std::clamp(SKEW.get(), -MAX_SKEW, MAX_SKEW);
    pose();
}

void PhotoStand::bind(GameSession& session) {
    const auto photo = [&session] {
        return session.view("collection")["frame_bindings"][PhotoStand::CARRIER].to_text();
    };
    shown_ = photo();
    session.state_changed.connect(this, [this, photo](const auto&) {
        if (const std::string now = photo(); std::exchange(shown_, now) != now && !now.empty())
            slide_in();
    });
}

void PhotoStand::pose() {
    const float shiver = shiver_ * std::sin(30.0f * shiver_s_) * std::exp(-5.0f * shiver_s_);
    card_->set_rotation({0.0f, LEAN, skew_ + shiver});
    card_->set_position(rest_ + card_->transform().basis * UP * rise_m_);
}

void PhotoStand::slide_in() {
    if (!card_)
        return;
    const auto rise_to = [this](float height) {
        return [this, from = rise_m_, height](float t) {
            rise_m_ = lerp(from, height, t);
            pose();
        };
    };
    rise_m_ = OUT_M;
    pose();
    if (sliding_)
        sliding_->stop();
    sliding_ = tween();
    sliding_->run(0.3f, Ease::quad_in, rise_to(0.0f)).call([this] {
        tell("slide_in");
        haptic(8, 0.4f);
    });
    sliding_->run(0.16f, Ease::linear, [this](float t) {
        rise_m_ = 0.006f * std::sin(PI * t);
        pose();
    });
    stay_s_ = STAY_S;
    if (!active())
        begin(0.8f);
    set_processing(true);
}

void PhotoStand::flick(float strength) {
    if (!card_ || rise_m_ > 0.0f)
        return;
    shiver_ = radians(lerp(1.5f, 4.0f, strength));
    shiver_s_ = 0.0f;
    tell("flick", strength);
    haptic(6, 0.2f);
    stay_s_ = std::max(stay_s_, FLICK_STAY_S);
    if (!active())
        begin(strength);
    set_processing(true);
}

void PhotoStand::drag_begin(const ToyTouch&) {
    skew_before_ = skew_;
    dragging_ = true;
}

void PhotoStand::drag(const ToyTouch& touch) {
    if (!card_ || !dragging_)
        return;
    skew_ = std::clamp(skew_before_ - touch.total.x * SKEW_PER_HEIGHT, -MAX_SKEW, MAX_SKEW);
    pose();
}

void PhotoStand::drag_end(const ToyTouch& touch, bool cancelled) {
    if (!card_ || !std::exchange(dragging_, false))
        return;
    if (cancelled) {
        skew_ = skew_before_;
        pose();
        return;
    }
    if (touch.speed > FAST_FLICK)
        flick(std::clamp(touch.speed / 2.0f, 0.3f, 1.0f));
    SKEW.set(skew_);
}

void PhotoStand::process(double dt) {
    const auto step = static_cast<float>(dt);
    shiver_s_ += step;
    pose();
    stay_s_ -= step;
    if (stay_s_ > 0.0f)
        return;
    shiver_ = 0.0f;
    pose();
    set_processing(false);
    finish();
}

void PhotoStand::cancel(Reason reason) {
    if (reason == Reason::MODAL || !card_)
        return;
    if (sliding_)
        sliding_->stop();
    rise_m_ = shiver_ = stay_s_ = 0.0f;
    dragging_ = false;
    pose();
    set_processing(false);
    finish();
}
