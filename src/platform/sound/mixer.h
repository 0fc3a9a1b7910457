#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sound/filter.h"
#include "platform/sound/limiter.h"
#include "platform/sound/resampler.h"
#include "platform/sound/sound.h"

class StreamFeed;

// One sounding of a sound. Stays valid to ask about after it has ended.
struct VoiceId {
    int slot = -1;
    uint32_t serial = 0;
};

// Mixes voices over buses into stereo.
//
// Three threads meet here and none waits for another. The game's thread starts voices and turns
// their knobs; the mix thread calls `mix` and neither locks, allocates nor touches a file; a worker
// calls `feed` to unpack long sounds ahead. Every jump of a level is spread over some milliseconds.
class Mixer {
public:
    static constexpr int RATE = 48000;
    static constexpr int BLOCK = 128;
    static constexpr int VOICES = 128;
    static constexpr int BUSES = 16;
    static constexpr int FILTERS = 4;
    static constexpr int MAIN = 0;

    struct Start {
        Sound sound;
        int bus = MAIN;
        float left = 1.0f;
        float right = 1.0f;
        float pitch = 1.0f;
        double from_s = 0.0;
        float fade_in_s = 0.0f;
        double at_s = 0.0;  // of `clock_s`, to the sample; what has passed is at once
    };

    Mixer();
    ~Mixer();

    // The game's thread.
    VoiceId start(const Start& how);  // an empty id when the sound is empty or all voices are busy
    void stop(VoiceId voice, float fade_s = 0.0f);
    void hold(VoiceId voice, bool held);
    void set_levels(VoiceId voice, float left, float right);
    void set_pitch(VoiceId voice, float pitch);
    [[nodiscard]] bool sounding(VoiceId voice) const;
    [[nodiscard]] double position_s(VoiceId voice) const;

    [[nodiscard]] int find_bus(std::string_view name) const;  // -1 when there is none
    int add_bus(std::string_view name);  // at the end; gives the one that exists
    void set_bus_level(int bus, float level);
    int add_filter(int bus, Filter::Kind kind, float cutoff_hz);
    void set_cutoff(int bus, int filter, float cutoff_hz);
    [[nodiscard]] int filter_count(int bus) const;
    [[nodiscard]] float cutoff(int bus, int filter) const;

    void set_awake(bool awake);  // fades everything out, or in again
    void tidy();                 // once a frame: lets go of the data of voices that have ended

    // The worker's thread.
    bool feed();  // false when nothing long is playing

    // The mix thread.
    void mix(float* stereo, int frames);

    // Any thread.
    [[nodiscard]] double clock_s() const {
        return static_cast<double>(mixed_.load(std::memory_order_relaxed)) / RATE;
    }
    [[nodiscard]] int gaps() const {
        return gaps_.load(std::memory_order_relaxed);
    }  // blocks that came too late

private:
    enum class Phase : int { FREE, SOUNDING, ENDED };

    struct Voice {
        // The game's thread.
        uint32_t serial = 0;
        std::shared_ptr<SoundData> data;
        std::shared_ptr<StreamFeed> feed;

        // Set before `phase` says SOUNDING.
        const SoundData* source = nullptr;
        StreamFeed* stream = nullptr;
        bool loop = false;
        int bus = MAIN;
        double from_s = 0.0;
        bool fades_in = false;
        int64_t begins_at = 0;  // as `mixed_` counts

        // Knobs, turned by one thread and read by the other.
        std::atomic<Phase> phase{Phase::FREE};
        std::atomic<float> left{0.0f};
        std::atomic<float> right{0.0f};
        std::atomic<float> pitch{1.0f};
        std::atomic<float> fade_step{1.0f};  // each block
        std::atomic<bool> stopped{false};
        std::atomic<bool> held{false};
        std::atomic<double> position_s{0.0};

        // The mix thread.
        bool begun = false;
        int64_t frame = 0;  // next one to take
        int lead = 0;       // silent ones before it
        double at = 0.0;    // between two samples
        double step = 1.0;
        float now_left = 0.0f;
        float now_right = 0.0f;
        float fade = 1.0f;
        int kept = 0;      // samples left from the block before
        int past_end = 0;  // of these, how many lie behind the end of the sound
        std::array<std::array<float, 16>, 2> rest{};
    };

    struct Bus {
        std::string name;
        std::atomic<float> level{1.0f};
        std::atomic<int> filters{0};
        std::array<std::atomic<float>, FILTERS> cutoff_hz{};
        std::array<Filter, FILTERS> filter{};
        float now_level = 1.0f;
        int idle_blocks = 0;
        bool used = false;
        std::array<std::array<float, BLOCK>, 2> samples{};
    };

    Voice* find(VoiceId id);
    [[nodiscard]] const Voice* find(VoiceId id) const;

    void mix_block();
    void mix_voice(Voice& voice);
    static double wanted_step(const Voice& voice);
    void begin(Voice& voice);
    int take(Voice& voice, int offset, int count);
    const float* resampled(const Voice& voice, int channel);
    void mix_bus(Bus& bus);

    std::array<Voice, VOICES> voices_;
    std::array<Bus, BUSES> buses_;
    std::atomic<int> bus_count_{1};

    std::mutex feeds_lock_;  // between the game's thread and the worker
    std::vector<std::shared_ptr<StreamFeed>> feeds_;

    std::atomic<bool> awake_{true};
    std::atomic<int64_t> mixed_{0};
    std::atomic<int> gaps_{0};

    // The mix thread.
    static constexpr int MOST_STEP = 6;
    static constexpr int WINDOW = BLOCK * MOST_STEP + 2 * resampler::TAPS;
    float master_ = 1.0f;
    int left_over_ = 0;  // frames of the last block that nobody has asked for yet
    Limiter<BLOCK> limiter_;
    std::array<std::array<float, WINDOW>, 2> window_{};
    std::array<int16_t, 2 * WINDOW> packed_window_{};
    std::array<float, BLOCK> read_{};
    std::array<float, 2 * BLOCK> out_{};
};
