#pragma once

#include <cmath>
#include <numbers>

// A second-order low-pass or high-pass whose cutoff may move while it runs. What it stores is
// signal, not a history of coefficients, so a moving cutoff does not click.
class Filter {
public:
    enum class Kind { LOW_PASS, HIGH_PASS };

    Filter() = default;
    Filter(Kind kind, float cutoff_hz, float rate) : kind_(kind), bend_(bend(cutoff_hz, rate)) {}

    // Glides a part of the way to the wanted cutoff, then filters both sides in place.
    void run(float* left, float* right, int count, float cutoff_hz, float rate) {
        bend_ += (bend(cutoff_hz, rate) - bend_) * GLIDE;
        const Shape shape(bend_);
        Side l = left_, r = right_;
        if (kind_ == Kind::LOW_PASS) {
            for (int i = 0; i < count; ++i) {
                left[i] = l.step(left[i], shape).low;
                right[i] = r.step(right[i], shape).low;
            }
        } else {
            for (int i = 0; i < count; ++i) {
                left[i] = l.step(left[i], shape).high;
                right[i] = r.step(right[i], shape).high;
            }
        }
        left_ = l.settled();
        right_ = r.settled();
    }

private:
    static constexpr float GLIDE = 0.25f;  // per call: there in about 15 ms
    static constexpr float DAMPING = std::numbers::sqrt2_v<float>;

    struct Shape {
        float a1, a2, a3;
        explicit Shape(float bend)
            : a1(1.0f / (1.0f + bend * (bend + DAMPING))), a2(bend * a1), a3(bend * a2) {}
    };
    struct Out {
        float low, high;
    };
    struct Side {
        float one = 0.0f, two = 0.0f;

        Out step(float in, const Shape& s) {
            const float rest = in - two;
            const float mid = s.a1 * one + s.a2 * rest;
            const float low = two + s.a2 * one + s.a3 * rest;
            one = 2.0f * mid - one;
            two = 2.0f * low - two;
            return {low, in - DAMPING * mid - low};
        }
        // Numbers that fade without end slow some processors down a hundredfold.
        [[nodiscard]] Side settled() const {
            return {std::abs(one) < 1e-15f ? 0.0f : one, std::abs(two) < 1e-15f ? 0.0f : two};
        }
    };

    static float bend(float cutoff_hz, float rate) {
        const float within = std::fmin(std::fmax(cutoff_hz, 10.0f), 0.48f * rate);
        return std::tan(std::numbers::pi_v<float> * within / rate);
    }

    Kind kind_ = Kind::LOW_PASS;
    float bend_ = 0.0f;
    Side left_, right_;
};
