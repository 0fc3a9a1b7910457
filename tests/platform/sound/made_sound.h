/*
 * Builds sounds in memory from formulas and pulls a mixer's output back as plain samples, so that
 * tests can compare what went in with what came out.
 */
#pragma once

#include <cmath>
#include <functional>
#include <numbers>
#include <vector>

#include "platform/sound/mixer.h"

// A short sound written by a formula instead of read from a file.
inline Sound made_sound(double seconds, const std::function<double(double)>& wave,
                        int channels = 1) {
    auto data = std::make_shared<SoundData>();
    data->name = "made";
    data->channels = channels;
    data->frames = std::llround(seconds * data->rate);
    // The wave has to stay within -1 to 1, or the scaled value no longer fits 16 bits. With
    // several channels the same value is stored once for each, side by side.
    for (int64_t i = 0; i < data->frames; ++i)
        for (int channel = 0; channel < channels; ++channel)
            data->samples.push_back(static_cast<int16_t>(
                std::lrint(32767.0 * wave(static_cast<double>(i) / data->rate))));
    data->state = SoundData::State::READY;
    return {data};
}

inline double tone(double hz, double t) {
    return std::sin(2.0 * std::numbers::pi * hz * t);
}

// Left ear of the next `seconds`.
inline std::vector<float> listen(Mixer& mixer, double seconds) {
    // Left and right alternate in the buffer, so the even places are the left ear.
    std::vector<float> both(2 * static_cast<size_t>(std::lround(seconds * Mixer::RATE))), left;
    mixer.mix(both.data(), static_cast<int>(both.size() / 2));
    for (size_t i = 0; i < both.size(); i += 2)
        left.push_back(both[i]);
    return left;
}
