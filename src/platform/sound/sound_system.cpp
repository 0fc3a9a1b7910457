/*
 * Drives the mixer and brings it the files it needs. With a device, the output calls `mix` at its
 * own pace while a worker thread loads files and feeds the mixer; otherwise `update` does all of
 * this in the caller's thread, block by block. `play` asks for the file, starts the voice and
 * wakes the worker. `to_load_`, `hungry_` and `stop_` are shared with the worker and guarded by
 * `lock_`. Where a WAV file is wanted, mixed blocks go there too.
 */
#include "platform/sound/sound_system.h"

#include <algorithm>
#include <cassert>
#include <chrono>
#include <cmath>
#include <filesystem>
#include <utility>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/sound/sound_output.h"
#include "platform/sound/wav_writer.h"

namespace {

SoundSystem* the_system = nullptr;

// The longest the worker rests while something streams or a WAV file is written. The ring of
// `WavWriter` has to hold at least what is mixed in this time.
constexpr auto FEED_EVERY = std::chrono::milliseconds(100);

// While a frame is worked out a device plays on: what is to be exact begins so far ahead of it, a
// frame and one of its lumps. Both clocks part slowly, and at once when either stood still.
constexpr double AHEAD_S = 0.045, CATCHES_UP = 0.02, STOOD_STILL_S = 0.1;

}  // namespace

SoundSystem* SoundSystem::current() {
    return the_system;
}

SoundSystem::SoundSystem(SoundOptions options) : options_(std::move(options)) {
    assert(!the_system && "one room, one pair of ears");
    if (!options_.wav_file.empty()) {
        wav_ = std::make_unique<WavWriter>(options_.wav_file);
        if (!wav_->ok())
            log_error("Cannot write " + options_.wav_file);
    }
    if (!options_.log_file.empty()) {
        log_out_.open(options_.log_file, std::ios::trunc);
        if (!log_out_)
            log_error("Cannot write " + options_.log_file);
        log_out_ << "time_s\tsound\tplayer\tgain_db\theard_db\tpitch\tfrom_s\tloop\n";
    }
    // Both the worker and the device callback use `wav_`, so it has to be in place before either
    // begins.
    if (options_.pace == SoundOptions::Pace::DEVICE) {
        worker_ = std::thread([this] { work(); });
        output_ = std::make_unique<SoundOutput>([this](float* stereo, int frames) {
            mixer_.mix(stereo, frames);
            if (wav_)
                wav_->put(stereo, frames);
        });
    }
    the_system = this;
}

SoundSystem::~SoundSystem() {
    // Cleared first, so that players that outlive the system find none and do nothing. The output
    // goes before the worker, while the mixer and `wav_` that its callback uses still exist.
    the_system = nullptr;
    output_.reset();
    if (worker_.joinable()) {
        {
            const std::lock_guard lock(lock_);
            stop_ = true;
        }
        wanted_.notify_all();
        worker_.join();
    }
}

Sound SoundSystem::load(const std::string& name) {
    // Holds no sound alive: while somebody has the sound, the same name gives the same data, and
    // after that it is made anew. A name without a file leaves an empty entry, and the next call
    // looks on the disk again.
    std::weak_ptr<SoundData>& known = known_[name];
    if (auto data = known.lock())
        return {std::move(data)};
    const std::string file = options_.folder + "/" + name;
    std::error_code error;
    if (!std::filesystem::is_regular_file(file, error))
        return {};
    auto data = std::make_shared<SoundData>();
    data->name = name;
    data->file = file;
    known = data;
    return {std::move(data)};
}

std::vector<std::string> SoundSystem::list(const std::string& folder) const {
    std::vector<std::string> names;
    std::error_code error;
    for (const auto& entry :
         std::filesystem::directory_iterator(options_.folder + "/" + folder, error)) {
        const auto kind = entry.path().extension();
        if (kind == ".ogg" || kind == ".wav")
            names.push_back(entry.path().filename().string());
    }
    std::ranges::sort(names);
    return names;
}

VoiceId SoundSystem::play(const Mixer::Start& how, float gain, const std::string& player) {
    if (!how.sound)
        return {};
    // Without an output this loads the file on the spot, so it is done before the voice starts.
    read(how.sound.data);
    const VoiceId voice = mixer_.start(how);
    if (voice.slot < 0) {
        log_warning("All voices are busy: " + how.sound.name() + " stays silent");
        return voice;
    }
    {
        // Set under the lock, so that the worker cannot miss it between its last look at the flag
        // and falling asleep.
        const std::lock_guard lock(lock_);
        hungry_ = true;
    }
    wanted_.notify_one();
    // A start without a set time has an `at_s` of 0, so the clock wins; one that is put off is
    // logged with the time it is due.
    if (keep_log_ || log_out_.is_open())
        write_down({std::max(mixer_.clock_s(), how.at_s), how.sound.name(), player, gain,
                    std::max(how.left, how.right), how.pitch, how.from_s, how.sound.loop});
    return voice;
}

void SoundSystem::write_down(const PlayedSound& played) {
    if (keep_log_)
        log_.push_back(played);
    if (!log_out_.is_open())
        return;
    const auto db = [](float level) { return level > 1e-4f ? 20.0 * std::log10(level) : -80.0; };
    log_out_ << format("%.3f\t%s\t%s\t%.1f\t%.1f\t%.3f\t%.3f\t%s\n", played.time_s,
                       played.name.c_str(), played.player.c_str(), db(played.gain),
                       db(played.heard), static_cast<double>(played.pitch), played.from_s,
                       played.loop ? "loop" : "once")
             << std::flush;
}

void SoundSystem::update(double dt) {
    mixer_.tidy();
    if (output_) {
        // The frame clock moves by `dt` and then takes 2% of what parts it from its target: 10 ms
        // off is mended by 0.2 ms in this frame. More than 0.1 s off is made up in one step.
        const double off = mixer_.clock_s() + AHEAD_S - (frame_s_ += dt);
        frame_s_ += std::abs(off) > STOOD_STILL_S ? off : off * CATCHES_UP;
        return;
    }
    if (asleep_)
        return;
    frames_due_ += dt * Mixer::RATE;
    float block[2 * Mixer::BLOCK];
    // Only whole blocks are mixed. The rest stays in `frames_due_` for the next call and is added
    // to the mixer's clock below, so no time is lost to rounding.
    while (frames_due_ >= Mixer::BLOCK) {
        mixer_.feed();
        mixer_.mix(block, Mixer::BLOCK);
        frames_due_ -= Mixer::BLOCK;
        if (wav_)
            wav_->put(block, Mixer::BLOCK);
    }
    frame_s_ = mixer_.clock_s() + frames_due_ / Mixer::RATE;
    if (wav_)
        wav_->flush();
}

void SoundSystem::sleep() {
    asleep_ = true;
    mixer_.set_awake(false);
    if (output_)
        output_->sleep();
}

void SoundSystem::wake() {
    asleep_ = false;
    mixer_.set_awake(true);
    if (output_)
        output_->wake();
}

bool SoundSystem::has_device() const {
    return output_ && output_->has_device();
}

int SoundSystem::device_openings() const {
    return output_ ? output_->openings() : 0;
}

void SoundSystem::read(const std::shared_ptr<SoundData>& data) {
    // Only the first play of a sound gets past this, so the same data is not queued twice.
    if (std::exchange(data->asked_for, true))
        return;
    if (!output_) {
        data->load();
        return;
    }
    const std::lock_guard lock(lock_);
    to_load_.push_back(data);
}

void SoundSystem::work() {
    std::unique_lock lock(lock_);
    while (!stop_) {
        if (!to_load_.empty()) {
            // The worker's own share keeps the data alive while it loads without the lock, even if
            // all players let go of it.
            const std::shared_ptr<SoundData> next = std::move(to_load_.front());
            to_load_.pop_front();
            lock.unlock();
            next->load();
            if (next->state.load(std::memory_order_relaxed) == SoundData::State::BROKEN)
                log_warning("Cannot read the sound " + next->file);
            lock.lock();
            // A long sound that was waiting for its file gets its first samples at once.
            if (!hungry_)
                continue;
        }
        // Cleared before feeding: a voice that starts during `feed` sets it again, and the wait
        // below then ends at once.
        hungry_ = false;
        lock.unlock();
        const bool streaming = mixer_.feed();
        if (wav_)
            wav_->flush();
        lock.lock();
        const auto wanted = [this] { return stop_ || hungry_ || !to_load_.empty(); };
        if (streaming || wav_)
            wanted_.wait_for(lock, FEED_EVERY, wanted);
        else
            wanted_.wait(lock, wanted);
    }
}
