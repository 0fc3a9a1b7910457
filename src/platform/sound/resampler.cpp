/*
 * Computes samples between samples by weighting eight neighbours with a windowed sinc. The weights
 * are worked out once, during static initialization, for 256 places between two samples; `read`
 * blends linearly between the two nearest of these. `needed` follows the same arithmetic, so a
 * caller can ask it how much input a `read` with equal arguments touches.
 */
#include "platform/sound/resampler.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <numbers>

namespace resampler {
namespace {

// Tied to `fine >> 24` in `read`, which gives 0 to 255; one cannot change without the other.
constexpr int PHASES = 256;
using Four = float __attribute__((vector_size(16)));

// The modified Bessel function that a Kaiser window is made of.
double bessel(double x) {
    // A power series, each term made from the one before. For arguments up to BETA the terms left
    // out are negligible.
    double sum = 1.0, term = 1.0;
    for (int k = 1; k < 24; ++k) {
        term *= (x / (2.0 * k)) * (x / (2.0 * k));
        sum += term;
    }
    return sum;
}

struct Kernel {
    struct Phase {
        Four low, high;            // weights of the eight samples
        Four low_step, high_step;  // change to the next phase
    };
    std::array<Phase, PHASES> phases;

    Kernel() {
        // A sinc that ends a little under half the sample rate, under a Kaiser window.
        constexpr double PASS = 0.92;
        constexpr double BETA = 5.5;
        // One row more than there are phases, so that the last phase too has a next one to step
        // towards.
        std::array<std::array<float, TAPS>, PHASES + 1> rows;
        for (int p = 0; p <= PHASES; ++p) {
            std::array<double, TAPS> row;
            double sum = 0.0;
            for (int k = 0; k < TAPS; ++k) {
                // Distance of sample k from the wanted point. In phase 0 sample 3 lies right on
                // it; in phase 128 samples 3 and 4 lie half a sample to either side.
                const double x = k - BEFORE - static_cast<double>(p) / PHASES;
                const double edge = x / (TAPS / 2);
                const double window =
                    std::abs(edge) >= 1.0
                        ? 0.0
                        : bessel(BETA * std::sqrt(1.0 - edge * edge)) / bessel(BETA);
                const double turn = std::numbers::pi * PASS * x;
                row[k] = window * (std::abs(x) < 1e-9 ? 1.0 : std::sin(turn) / turn);
                sum += row[k];
            }
            // Weights that add up to one keep a constant signal at its level in every phase.
            for (int k = 0; k < TAPS; ++k)
                rows[p][k] = static_cast<float>(row[k] / sum);
        }
        for (int p = 0; p < PHASES; ++p)
            for (int k = 0; k < 4; ++k) {
                phases[p].low[k] = rows[p][k];
                phases[p].high[k] = rows[p][k + 4];
                phases[p].low_step[k] = rows[p + 1][k] - rows[p][k];
                phases[p].high_step[k] = rows[p + 1][k + 4] - rows[p][k + 4];
            }
    }
};

const Kernel KERNEL;

}  // namespace

void read(const float* in, double at, double step, float* out, int count) {
    // Places in 32 bits before and 32 behind the point.
    constexpr double ONE = 4294967296.0;
    // With `at` 0.5 and `step` 1.5 the places are 0.5, 2.0 and 3.5, so the windows begin at in[0],
    // in[2] and in[3]. For 0.5 `fine` is 0x80000000: phase 128, `part` 0.
    auto place = static_cast<uint64_t>(at * ONE);
    const auto stride = static_cast<uint64_t>(step * ONE);
    for (int i = 0; i < count; ++i, place += stride) {
        const float* from = in + (place >> 32);
        const auto fine = static_cast<uint32_t>(place);
        const Kernel::Phase& row = KERNEL.phases[fine >> 24];
        const float part = static_cast<float>(static_cast<int32_t>(fine & 0xffffff)) * 0x1p-24f;
        Four low, high;
        // Copied, because `from` need not be aligned for a vector.
        std::memcpy(&low, from, sizeof low);
        std::memcpy(&high, from + 4, sizeof high);
        const Four sum =
            low * (row.low + part * row.low_step) + high * (row.high + part * row.high_step);
        out[i] = (sum[0] + sum[2]) + (sum[1] + sum[3]);
    }
}

int needed(double at, double step, int count) {
    // The last window's first sample plus its length: for 0.5, 1.5 and three samples, 3 + 8 = 11.
    return static_cast<int>(at + (count - 1) * step) + TAPS;
}

}  // namespace resampler
