/*
 * Times the mixer on one second of 40 voices and sets beside it a plain loop that only scales and
 * adds the same samples. Both take their voices from hum(), so the gap between the two results is
 * what filters, pitch and bookkeeping cost.
 */
#include <benchmark/benchmark.h>

#include <algorithm>
#include <vector>

#include "platform/sound/mixer.h"

namespace {

constexpr int VOICES = 40;

// One second of a sawtooth, made in memory and marked READY by hand since nothing loads it. Voice
// 0 climbs by 13 a sample: sample 123 is 1599 - 800 = 799, and sample 124 wraps to 12 - 800 =
// -788.
Sound hum(int voice) {
    auto data = std::make_shared<SoundData>();
    data->frames = data->rate;
    for (int64_t i = 0; i < data->frames; ++i)
        data->samples.push_back(static_cast<int16_t>((i * (13 + voice)) % 1600 - 800));
    data->state = SoundData::State::READY;
    return {data, true};
}

// Processor time for one second of sound: 40 voices over two filtered buses, each moving, as the
// crow's do, at a pitch of its own.
void sound_40_voices(benchmark::State& state) {
    Mixer mixer;
    int buses[2];
    for (int bus = 0; bus < 2; ++bus) {
        buses[bus] = mixer.add_bus(bus ? "TempRecordPlayer" : "Ambience");
        mixer.add_filter(buses[bus], Filter::Kind::LOW_PASS, 8000.0f);
        mixer.add_filter(buses[bus], Filter::Kind::HIGH_PASS, 110.0f);
    }
    const bool shifted = state.range(0) != 0;
    // Even voices go to the first bus and odd ones to the second, 20 each. Shifted pitches run
    // from 0.9 to 0.9 + 0.005 * 39 = 1.095.
    for (int voice = 0; voice < VOICES; ++voice)
        mixer.start({.sound = hum(voice),
                     .bus = buses[voice % 2],
                     .pitch = shifted ? 0.9f + 0.005f * static_cast<float>(voice) : 1.0f});
    std::vector<float> second(2 * Mixer::RATE);
    for (auto _ : state) {
        mixer.mix(second.data(), Mixer::RATE);
        benchmark::DoNotOptimize(second.data());
    }
}
BENCHMARK(sound_40_voices)->ArgName("shifted")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// The least that any mixer must do for the same second: read each sample and add it to two ears.
void sound_limit_40_sums(benchmark::State& state) {
    std::vector<Sound> sounds;
    for (int voice = 0; voice < VOICES; ++voice)
        sounds.push_back(hum(voice));
    constexpr int BLOCK = Mixer::BLOCK;
    std::vector<float> second(2 * Mixer::RATE);
    for (auto _ : state) {
        // Each block fills 2 * BLOCK floats, all of the left ear and then all of the right. A rest
        // shorter than a block is left out.
        for (int block = 0; block + BLOCK <= Mixer::RATE; block += BLOCK) {
            float* left = &second[2 * block];
            float* right = left + BLOCK;
            std::fill_n(left, 2 * BLOCK, 0.0f);
            for (const Sound& sound : sounds) {
                // Read without wrapping round, so a sound needs at least as many samples as the
                // blocks cover.
                const int16_t* from = &sound.data->samples[block];
                for (int i = 0; i < BLOCK; ++i) {
                    const float sample = static_cast<float>(from[i]) * (1.0f / 32768.0f);
                    left[i] += sample * 0.7f;
                    right[i] += sample * 0.6f;
                }
            }
        }
        benchmark::DoNotOptimize(second.data());
    }
}
BENCHMARK(sound_limit_40_sums)->Unit(benchmark::kMillisecond);

}  // namespace
