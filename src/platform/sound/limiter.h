#pragma once

#include <algorithm>
#include <cmath>

// Keeps peaks under a ceiling. It sees each block one block ahead and bends the level towards it in
// time, so a loud moment is turned down instead of cut off; below the ceiling nothing is changed.
template <int BLOCK>
class Limiter {
public:
    static constexpr float CEILING =
        0.89f;  // -1 dB: what a converter may overshoot between samples

    // Takes the next block and gives back the one before it.
    void run(float* left, float* right) {
        float peak = 0.0f;
        for (int i = 0; i < BLOCK; ++i)
            peak = std::max(peak, std::max(std::abs(left[i]), std::abs(right[i])));
        const float wanted = peak > CEILING ? CEILING / peak : 1.0f;

        // The level at the border between two blocks must suit both.
        const float recovered = level_ > 0.999f ? 1.0f : level_ + (1.0f - level_) * RECOVERY;
        const float next = std::min({wanted_, wanted, recovered});
        const float step = (next - level_) / BLOCK;
        for (int i = 0; i < BLOCK; ++i) {
            const float level = level_ + step * static_cast<float>(i);
            const float old_left = left_[i], old_right = right_[i];
            left_[i] = left[i];
            right_[i] = right[i];
            left[i] = old_left * level;
            right[i] = old_right * level;
        }
        level_ = next;
        wanted_ = wanted;
    }

private:
    static constexpr float RECOVERY = 0.03f;  // per block: back in about 0.2 s

    float left_[BLOCK] = {};
    float right_[BLOCK] = {};
    float level_ = 1.0f;
    float wanted_ = 1.0f;
};
