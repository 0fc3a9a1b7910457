#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// The contents of one sound file, shared by everything that plays it. Short sounds are unpacked
// once, in the background; long ones stay packed and are unpacked a little ahead of each voice.
struct SoundData {
    enum class State : int { LOADING, READY, BROKEN };

    std::string name;  // as asked for, and as the log shows it
    std::string file;  // where it lies
    std::atomic<State> state{State::LOADING};
    bool asked_for = false;  // the game's thread: it is read, or soon will be

    // Written before `state` becomes READY, never after.
    int channels = 1;
    int rate = 48000;
    int64_t frames = 0;
    std::vector<int16_t> samples;  // interleaved; empty for a long sound
    std::vector<uint8_t> packed;   // the Ogg file of a long sound

    // Reads and unpacks `file`; a file that cannot be read becomes BROKEN and stays silent.
    void load();
};

// A sound to play: shared data, and whether it starts over at its end. Empty when there is no file.
struct Sound {
    std::shared_ptr<SoundData> data;
    bool loop = false;

    explicit operator bool() const { return data != nullptr; }
    bool operator==(const Sound&) const = default;
    [[nodiscard]] Sound looping() const { return {data, true}; }
    [[nodiscard]] std::string name() const { return data ? data->name : std::string(); }
};
