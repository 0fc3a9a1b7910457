#pragma once

#include <cmath>
#include <numbers>

// A second-order low-pass or high-pass whose cutoff may move while it runs.
// Its two stores hold the signal, not its coefficients' history, so a moving cutoff does not click.
class Filter {
public:
    enum class Kind { LOW_PASS, HIGH_PASS };

    Filter() = default;
    Filter(Kind kind, float cutoff_hz, float rate) : kind_(kind), bend_(bend(cutoff_hz, rate)) {}

    // Glides a part of the way to the wanted cutoff, then filters in place.
    void run(float* samples, int count, int channel, float cutoff_hz, float rate) {
        if (channel == 0)
            bend_ += (bend(cutoff_hz, rate) - bend_) * GLIDE;
        constexpr float K = std::numbers::sqrt2_v<float>;
        const float a1 = 1.0f / (1.0f + bend_ * (bend_ + K));
        const float a2 = bend_ * a1;
        const float a3 = bend_ * a2;
        float one = one_[channel], two = two_[channel];
        for (int i = 0; i < count; ++i) {
            const float in = samples[i];
            const float rest = in - two;
            const float mid = a1 * one + a2 * rest;
            const float low = two + a2 * one + a3 * rest;
            one = 2.0f * mid - one;
            two = 2.0f * low - two;
            samples[i] = kind_ == Kind::LOW_PASS ? low : in - K * mid - low;
        }
        // Numbers that fade without end slow some processors down a hundredfold.
        one_[channel] = std::abs(one) < 1e-15f ? 0.0f : one;
        two_[channel] = std::abs(two) < 1e-15f ? 0.0f : two;
    }

private:
    static constexpr float GLIDE = 0.25f;  // per call: there in about 15 ms

    static float bend(float cutoff_hz, float rate) {
        return std::tan(std::numbers::pi_v<float> *
                        std::fmin(std::fmax(cutoff_hz, 10.0f), 0.48f * rate) / rate);
    }

    Kind kind_ = Kind::LOW_PASS;
    float bend_ = 0.0f;
    float one_[2] = {};
    float two_[2] = {};
};
