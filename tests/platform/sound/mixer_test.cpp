/*
 * Feeds computed tones, ramps and constant levels into a mixer and judges the samples that come
 * out. Time passes for a mixer here only while listen() pulls samples, so each test sets up its
 * voices, listens past the onset where that matters, acts, and listens again. The helpers above
 * the tests turn a stretch of samples into one number: the sharpest bend, the peak, the strength
 * of one frequency or the overall power. Expected starting places include Mixer::BLOCK, the delay
 * between a voice's start and its first sample in the output.
 */
#include "platform/sound/mixer.h"

#include <algorithm>
#include <complex>
#include <fstream>
#include <iterator>
#include <numeric>

#include <gtest/gtest.h>

#include "platform/sound/made_sound.h"

namespace {

// How sharply the wave bends: a click stands far above what a low tone can do by itself.
float sharpest_bend(const std::vector<float>& x) {
    // The second difference of a straight line is 0 and that of a sine is about its amplitude
    // times (2 pi hz / RATE) squared, so low tones stay tiny while a jump shows at nearly full
    // height.
    float most = 0.0f;
    for (size_t i = 2; i < x.size(); ++i)
        most = std::max(most, std::abs(x[i] - 2.0f * x[i - 1] + x[i - 2]));
    return most;
}

float peak(const std::vector<float>& x) {
    float most = 0.0f;
    for (const float v : x)
        most = std::max(most, std::abs(v));
    return most;
}

// Amplitude of one frequency, measured over a Hann window.
double strength(const std::vector<float>& x, double hz) {
    std::complex<double> sum = 0.0;
    const auto n = static_cast<double>(x.size());
    for (size_t i = 0; i < x.size(); ++i) {
        const double window =
            0.5 - 0.5 * std::cos(2.0 * std::numbers::pi * static_cast<double>(i) / n);
        sum += static_cast<double>(x[i]) * window *
               std::polar(1.0, -2.0 * std::numbers::pi * hz * static_cast<double>(i) / Mixer::RATE);
    }
    // A sine of amplitude A adds up to A/2 times n, and the window's mean of 0.5 halves that
    // again, so the sum is A * n / 4 and the factor 4 / n gives A back.
    return 4.0 * std::abs(sum) / n;
}

double rms(const std::vector<float>& x) {
    return std::sqrt(std::inner_product(x.begin(), x.end(), x.begin(), 0.0) /
                     static_cast<double>(x.size()));
}

Sound long_tone() {
    return made_sound(2.0, [](double t) { return 0.5 * tone(150, t); }).looping();
}

}  // namespace

TEST(Mixer, PlaysAnUnchangedSoundExactlyAndThenEnds) {
    Mixer mixer;
    const Sound sound =
        made_sound(0.1, [](double t) { return 0.6 * tone(3000, t) + 0.2 * tone(17000, t); });
    const VoiceId voice = mixer.start({.sound = sound});
    const std::vector<float> heard = listen(mixer, 0.2);
    const auto& samples = sound.data->samples;
    // Equality is exact on purpose: at pitch 1 and full level the samples must pass through
    // without resampling or gain touching them, even the 17000 Hz part.
    for (size_t i = 0; i < samples.size(); ++i)
        ASSERT_EQ(heard[i + Mixer::BLOCK], static_cast<float>(samples[i]) / 32768.0f) << i;
    EXPECT_EQ(peak({heard.begin() + static_cast<long>(samples.size()) + Mixer::BLOCK, heard.end()}),
              0.0f);
    EXPECT_FALSE(mixer.sounding(voice));
}

TEST(Mixer, BeginsAtTheSampleThatItWasToldAlsoAtAnotherPitch) {
    const Sound sound = made_sound(0.1, [](double) { return 0.5; });
    for (const float pitch : {0.7f, 1.0f, 1.6f}) {
        SCOPED_TRACE(pitch);
        Mixer mixer;
        mixer.start({.sound = sound, .pitch = pitch, .at_s = 0.0501});
        const std::vector<float> heard = listen(mixer, 0.1);
        // The sound is a constant 0.5, so the first sample above half of that marks the start,
        // even if the edge is smoothed by resampling.
        const auto begins = std::ranges::find_if(heard, [](float x) { return x > 0.25f; });
        EXPECT_NEAR(begins - heard.begin(), 0.0501 * Mixer::RATE + Mixer::BLOCK, 1.5);
    }
}

TEST(Mixer, NothingThatTheGameDoesClicks) {
    struct Case {
        const char* what;
        std::function<void(Mixer&, VoiceId)> act;
    };
    // These are made before any mixer exists, so they name the bus as 1 and its filter as 0 and
    // depend on the loop below adding just that one bus and filter.
    const Case cases[] = {
        {"nothing", [](Mixer&, VoiceId) {}},
        {"stop", [](Mixer& m, VoiceId v) { m.stop(v); }},
        {"pause", [](Mixer& m, VoiceId v) { m.hold(v, true); }},
        {"louder", [](Mixer& m, VoiceId v) { m.set_levels(v, 1.6f, 0.0f); }},
        {"off", [](Mixer& m, VoiceId v) { m.set_levels(v, 0.0f, 0.0f); }},
        {"slower", [](Mixer& m, VoiceId v) { m.set_pitch(v, 0.05f); }},
        {"higher", [](Mixer& m, VoiceId v) { m.set_pitch(v, 2.0f); }},
        {"another from its middle",
         [](Mixer& m, VoiceId v) {
             m.stop(v);
             // A 150 Hz wave lasts 6.67 ms, so 0.00167 s is a quarter of it and the new voice
             // starts at its crest of 0.5. Without a fade in, that step alone would be 200 times
             // the limit below.
             m.start({.sound = long_tone(), .from_s = 0.00167});
         }},
        {"a filter", [](Mixer& m, VoiceId) { m.set_cutoff(1, 0, 100.0f); }},
        {"the bus", [](Mixer& m, VoiceId) { m.set_bus_level(1, 0.0f); }},
        {"sleep", [](Mixer& m, VoiceId) { m.set_awake(false); }},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        Mixer mixer;
        const int bus = mixer.add_bus("Ambience");
        mixer.add_filter(bus, Filter::Kind::LOW_PASS, 18000.0f);
        const VoiceId voice = mixer.start({.sound = long_tone(), .bus = bus});
        listen(mixer, 0.2103);
        c.act(mixer, voice);
        EXPECT_LT(sharpest_bend(listen(mixer, 0.3)), 0.0025f);
    }
}

TEST(Mixer, ChangesPitchCleanly) {
    for (const float pitch : {0.35f, 0.94f, 1.06f, 1.9f, 3.45f}) {
        SCOPED_TRACE(pitch);
        Mixer mixer;
        mixer.start({.sound = made_sound(4.0, [](double t) { return 0.5 * tone(1000, t); }),
                     .pitch = pitch});
        listen(mixer, 0.05);
        // Together with the 0.05 s skipped before, 0.55 s at pitch 3.45 uses about 1.9 s of the 4
        // s tone, so it cannot end while it is measured.
        std::vector<float> heard = listen(mixer, 0.5);
        const double wanted = 1000.0 * static_cast<double>(pitch);
        const double found = strength(heard, wanted);
        EXPECT_NEAR(found, 0.5, 0.01);
        // What is not the tone lies 60 dB under it.
        const double rest = rms(heard) * rms(heard) - found * found / 2.0;
        EXPECT_LT(std::abs(rest) / (found * found / 2.0), 1e-3);
    }
}

TEST(Mixer, ALongSoundUnpackedOnTheWayIsTheSameAsAWholeOne) {
    const auto whole = std::make_shared<SoundData>();
    whole->file = "data/features/audio/crow/crow_wang_1.ogg";
    whole->load();
    ASSERT_EQ(whole->state, SoundData::State::READY);
    const auto packed = std::make_shared<SoundData>();
    std::ifstream in(whole->file, std::ios::binary);
    packed->packed = {std::istreambuf_iterator<char>(in), {}};
    // No samples are filled in here, just the file's bytes and its length. The voice therefore
    // depends on feed() unpacking enough before each listen(), and gaps() must stay 0 to show that
    // it kept up.
    packed->frames = whole->frames;
    packed->state = SoundData::State::READY;

    for (const bool loop : {false, true}) {
        Mixer one, other;
        one.start({.sound = {whole, loop}, .pitch = 1.3f, .from_s = 0.1});
        const VoiceId voice = other.start({.sound = {packed, loop}, .pitch = 1.3f, .from_s = 0.1});
        for (int i = 0; i < 40; ++i) {
            other.feed();
            ASSERT_EQ(listen(one, 0.05), listen(other, 0.05)) << i;
        }
        EXPECT_EQ(other.sounding(voice), loop);
        EXPECT_EQ(other.gaps(), 0);
    }
}

TEST(Mixer, PausesAndGoesOnWhereItWas) {
    Mixer mixer;
    // The wave rises from 0 to 1 in one second, so the level heard is the position: after 0.4 s, a
    // pause and another 0.1 s it must be near 0.5. The final 0.55 s passes the end at 1.0.
    const VoiceId voice = mixer.start({.sound = made_sound(1.0, [](double t) { return t; })});
    listen(mixer, 0.4);
    mixer.hold(voice, true);
    listen(mixer, 5.0);
    EXPECT_TRUE(mixer.sounding(voice));
    EXPECT_NEAR(mixer.position_s(voice), 0.41, 0.01);
    mixer.hold(voice, false);
    EXPECT_NEAR(listen(mixer, 0.1).back(), 0.5f, 0.02f);
    listen(mixer, 0.55);
    EXPECT_FALSE(mixer.sounding(voice));
}

TEST(Mixer, TwentyLoudVoicesAreTurnedDownNotCutOff) {
    Mixer mixer;
    for (int i = 0; i < 20; ++i)
        mixer.start({.sound = made_sound(1.0, [&](double t) { return 0.9 * tone(210, t); })});
    const std::vector<float> heard = listen(mixer, 0.9);
    EXPECT_LE(peak(heard), 0.891f);
    // The first 9600 samples are left out so that the gain has settled. Cutting the tops off a 210
    // Hz wave would add its third harmonic, which is why 630 Hz is measured below.
    const std::vector<float> settled(heard.begin() + 9600, heard.end());
    EXPECT_GT(strength(settled, 210), 0.75);
    EXPECT_LT(strength(settled, 630), 0.01);
}

TEST(Mixer, BusesKeepTheirFiltersInOrder) {
    Mixer mixer;
    const int bus = mixer.add_bus("TempRecordPlayer");
    EXPECT_EQ(mixer.add_bus("TempRecordPlayer"), bus);
    EXPECT_EQ(mixer.find_bus("Ambience"), -1);
    mixer.add_filter(bus, Filter::Kind::LOW_PASS, 8000.0f);
    mixer.add_filter(bus, Filter::Kind::HIGH_PASS, 110.0f);
    mixer.start(
        {.sound = made_sound(
             1.0, [](double t) { return 0.2 * (tone(27.5, t) + tone(1000, t) + tone(16000, t)); }),
         .bus = bus});
    listen(mixer, 0.3);
    const std::vector<float> heard = listen(mixer, 0.5);
    // The 1000 Hz tone lies between both corners and keeps its 0.2. The one at 27.5 Hz is two
    // octaves under 110 and must fall to a tenth, and 16000 is an octave above 8000.
    EXPECT_NEAR(strength(heard, 1000), 0.2, 0.01);
    EXPECT_LT(strength(heard, 27.5), 0.02);
    EXPECT_LT(strength(heard, 16000), 0.06);
}

TEST(Mixer, FullOfVoicesItRefusesAndRecovers) {
    Mixer mixer;
    const Sound sound = made_sound(0.05, [](double) { return 0.0; });
    for (int i = 0; i < Mixer::VOICES; ++i)
        ASSERT_GE(mixer.start({.sound = sound}).slot, 0);
    // A full mixer answers with a negative slot and drops no running voice for the newcomer. Slots
    // come back once the 0.05 s sounds have run out.
    EXPECT_LT(mixer.start({.sound = sound}).slot, 0);
    listen(mixer, 0.1);
    EXPECT_GE(mixer.start({.sound = sound}).slot, 0);
}
