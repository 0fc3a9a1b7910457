#pragma once

// Reads a sound at any speed through an eight-point band-limited window.
namespace resampler {

constexpr int TAPS = 8;
constexpr int BEFORE = TAPS / 2 - 1;  // samples of the window that lie before the point it gives

// out[i] is the signal at in[BEFORE + at + i * step], for 0 <= at < 1.
// `in` must hold `needed(at, step, count)` samples.
void read(const float* in, double at, double step, float* out, int count);
int needed(double at, double step, int count);

}  // namespace resampler
