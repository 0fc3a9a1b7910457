#pragma once

#include <condition_variable>
#include <deque>
#include <fstream>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <unordered_map>
#include <vector>

#include "platform/device/folders.h"
#include "platform/sound/mixer.h"

class SoundOutput;
class WavWriter;

// What was played, for those who want to prove it.
struct PlayedSound {
    double time_s = 0.0;  // of the sound's own clock
    std::string name;
    std::string player;
    float gain = 1.0f;   // as asked for
    float heard = 1.0f;  // louder ear, after distance
    float pitch = 1.0f;
    double from_s = 0.0;
    bool loop = false;
};

struct SoundOptions {
    enum class Pace {
        DEVICE,  // what a player hears
        FRAMES,  // no device: sound moves on by the time given to `update`, as fast as that comes
    };

    Pace pace = Pace::DEVICE;
    std::string folder = data_folder();  // the names of sounds count from here
    std::string wav_file;                // everything that sounds goes here as well
    std::string log_file;                // one line for each sound
};

// Everything that sounds, and the threads behind it. The app owns one; players find it through
// `current`.
class SoundSystem {
public:
    explicit SoundSystem(SoundOptions options = {});
    ~SoundSystem();

    [[nodiscard]] static SoundSystem* current();

    // Empty when there is no such file. It is read in the background once somebody plays it: of the
    // hundreds that a room may make, an hour hears a few.
    Sound load(const std::string& name);
    // The sound files in a folder, by name.
    [[nodiscard]] std::vector<std::string> list(const std::string& folder) const;

    void update(double dt);  // once a frame
    // On the mixer's clock, when this frame begins to be heard. It moves as evenly as the frames,
    // although a device takes its samples in lumps.
    [[nodiscard]] double frame_s() const { return frame_s_; }

    // When the app goes out of sight and comes back.
    void sleep();
    void wake();

    Mixer& mixer() { return mixer_; }
    [[nodiscard]] const Mixer& mixer() const { return mixer_; }
    [[nodiscard]] bool has_device() const;
    [[nodiscard]] int device_openings() const;  // more than one when it was pulled out or changed

    VoiceId play(const Mixer::Start& how, float gain, const std::string& player);
    void keep_log(bool on) { keep_log_ = on; }
    [[nodiscard]] const std::vector<PlayedSound>& log() const { return log_; }

private:
    void work();
    void read(const std::shared_ptr<SoundData>& data);
    void write_down(const PlayedSound& played);

    SoundOptions options_;
    Mixer mixer_;
    std::unique_ptr<WavWriter> wav_;
    std::ofstream log_out_;
    std::vector<PlayedSound> log_;
    bool keep_log_ = false;
    double frames_due_ = 0.0;
    double frame_s_ = 0.0;
    bool asleep_ = false;

    std::unordered_map<std::string, std::weak_ptr<SoundData>> known_;

    std::mutex lock_;
    std::condition_variable wanted_;
    std::deque<std::shared_ptr<SoundData>> to_load_;
    bool stop_ = false;
    bool hungry_ = false;  // a voice has just started
    std::thread worker_;
    std::unique_ptr<SoundOutput> output_;
};
