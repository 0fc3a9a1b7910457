/*
 * Maps progress from 0 to 1 onto a named curve. ease() clamps first, so the helpers see only 0..1;
 * the out curves mirror their in curves, as 1 - in(1 - t).
 */
#include "platform/base/easing.h"

#include "platform/base/numbers.h"

namespace {

constexpr float OVERSHOOT = 1.70158f;  // makes the back curves pass their end by a tenth

// Four arcs of one parabola. STEEP is SPAN squared, so the first reaches 1 at t = 1 / 2.75; the
// later ones dip to 0.75, 0.9375 and 0.984375 and come back to 1.
float bounce_out(float t) {
    constexpr float STEEP = 7.5625f, SPAN = 2.75f;
    if (t < 1.0f / SPAN)
        return STEEP * t * t;
    if (t < 2.0f / SPAN)
        return t -= 1.5f / SPAN, STEEP * t * t + 0.75f;
    if (t < 2.5f / SPAN)
        return t -= 2.25f / SPAN, STEEP * t * t + 0.9375f;
    return t -= 2.625f / SPAN, STEEP * t * t + 0.984375f;
}

float back_in(float t) {
    // Below zero until t is about 0.63 (OVERSHOOT / (OVERSHOOT + 1)), and exactly where it should
    // be at 1.
    return t * t * ((OVERSHOOT + 1.0f) * t - OVERSHOOT);
}

// The same curve run forwards to the middle and mirrored behind it.
template <typename In>
float both_ends(In in, float t) {
    // For the square, t = 0.75 gives in(0.5) = 0.25, hence 0.875; both halves meet at 0.5.
    return t < 0.5f ? in(2.0f * t) * 0.5f : 1.0f - in(2.0f - 2.0f * t) * 0.5f;
}

}  // namespace

float ease(Ease curve, float t) {
    t = std::clamp(t, 0.0f, 1.0f);
    const float left = 1.0f - t;
    switch (curve) {
        case Ease::linear:
            return t;
        case Ease::sine_in:
            return 1.0f - std::cos(t * PI * 0.5f);
        case Ease::sine_out:
            return std::sin(t * PI * 0.5f);
        case Ease::sine_in_out:
            return 0.5f - 0.5f * std::cos(t * PI);
        case Ease::quad_in:
            return t * t;
        case Ease::quad_out:
            return 1.0f - left * left;
        case Ease::quad_in_out:
            return both_ends([](float x) { return x * x; }, t);
        case Ease::cubic_in:
            return t * t * t;
        case Ease::cubic_out:
            return 1.0f - left * left * left;
        case Ease::cubic_in_out:
            return both_ends([](float x) { return x * x * x; }, t);
        case Ease::back_in:
            return back_in(t);
        case Ease::back_out:
            return 1.0f - back_in(left);
        case Ease::back_in_out:
            return both_ends(back_in, t);
        case Ease::elastic_out:
            // At 1 the formula would leave about 1.0005, so the ends are returned as they are.
            if (t == 0.0f || t == 1.0f)
                return t;
            return std::exp2(-10.0f * t) * std::sin((t * 10.0f - 0.75f) * TAU / 3.0f) + 1.0f;
        case Ease::bounce_out:
            return bounce_out(t);
    }
    return t;
}
