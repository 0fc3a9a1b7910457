/*
 * Drives the mix function from an audio device, or, while none is open, from its own thread into a
 * buffer nobody hears, so that mixing goes on in real time. That thread alone opens, pauses and
 * closes the device. Other threads set flags under `lock_` and wake it through `changed_`; `run`
 * then sleeps, watches the device, looks for one or mixes unheard. `mix_` must not run on two
 * threads at once, so a device is closed before unheard mixing begins.
 */
#include "platform/sound/sound_output.h"

#include <algorithm>
#include <array>
#include <chrono>

#include <SDL.h>

#include "platform/sound/mixer.h"

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr int DEVICE_FRAMES = 512;
constexpr int SILENT_FRAMES = 480;               // 10 ms
constexpr auto LOOK_AGAIN = milliseconds(5000);  // then ever more rarely: each time the system
constexpr auto LOOK_RARELY = std::chrono::minutes(10);  // writes ten lines to a terminal
constexpr auto FADE_OUT = milliseconds(150);
constexpr auto CHECK = milliseconds(1500);  // a device that asks for nothing this long is gone

}  // namespace

SoundOutput::SoundOutput(Mix mix) : mix_(std::move(mix)) {
    SDL_AddEventWatch(on_event, this);
    keeper_ = std::thread([this] { run(); });
}

SoundOutput::~SoundOutput() {
    // The watch goes first, so that no new event reaches an object that is being taken down; the
    // join then waits until the device is closed.
    SDL_DelEventWatch(on_event, this);
    set(stop_, true);
    keeper_.join();
}

void SoundOutput::sleep() {
    set(asleep_, true);
}
void SoundOutput::wake() {
    set(asleep_, false);
}

void SoundOutput::set(bool& flag, bool value) {
    {
        // Changing the flag under the lock keeps `run` from missing it between testing its
        // condition and falling asleep.
        const std::lock_guard lock(lock_);
        flag = value;
    }
    changed_.notify_all();
}

void SoundOutput::on_device(void* self, Uint8* bytes, int size) {
    auto& output = *static_cast<SoundOutput*>(self);
    // The sign of life that `run` looks for. A stereo frame of floats is 8 bytes, so 4096 bytes
    // ask for 512 frames.
    output.calls_.fetch_add(1, std::memory_order_relaxed);
    output.mix_(reinterpret_cast<float*>(bytes), size / static_cast<int>(2 * sizeof(float)));
}

// SDL may call this on another thread, so it compares with the atomic copy of the device's id and
// leaves the work to `run`.
int SoundOutput::on_event(void* self, SDL_Event* event) {
    auto& output = *static_cast<SoundOutput*>(self);
    if (event->type == SDL_AUDIODEVICEREMOVED && !event->adevice.iscapture &&
        event->adevice.which == output.device_now_.load(std::memory_order_relaxed))
        output.set(output.lost_, true);
    if (event->type == SDL_AUDIODEVICEADDED && !event->adevice.iscapture)
        output.set(output.look_, true);
    return 0;
}

void SoundOutput::open() {
    SDL_AudioSpec wanted{};
    wanted.freq = Mixer::RATE;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 2;
    wanted.samples = DEVICE_FRAMES;
    wanted.callback = on_device;
    wanted.userdata = this;
    // No changes to the format are allowed, so SDL converts for the device and the callback can
    // count on stereo floats at the mixer's rate.
    device_ = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
    device_now_.store(device_, std::memory_order_relaxed);
    if (device_ == 0)
        return;
    openings_.fetch_add(1, std::memory_order_relaxed);
    // A device opens paused; only now do the calls begin.
    SDL_PauseAudioDevice(device_, 0);
}

void SoundOutput::close() {
    device_now_.store(0, std::memory_order_relaxed);
    SDL_CloseAudioDevice(device_);  // waits for a call that is under way
    device_ = 0;
}

void SoundOutput::run() {
    // Finding the system's sound may take a while; the first picture does not wait for it.
    // An iPhone that is muted mutes the crow too, and other apps' music goes on.
    SDL_SetHint(SDL_HINT_AUDIO_CATEGORY, "AVAudioSessionCategoryAmbient");
    audio_ready_ = SDL_AudioInit(nullptr) == 0;
    std::array<float, 2 * SILENT_FRAMES> unheard;
    auto next_block = Clock::now();
    auto next_look = Clock::now();
    Clock::duration patience = LOOK_AGAIN;
    std::unique_lock lock(lock_);
    while (!stop_) {
        if (asleep_) {
            // The last sounds fade out first.
            if (changed_.wait_for(lock, FADE_OUT, [&] { return stop_ || !asleep_; }))
                continue;
            // The lock is free around SDL calls, since an event raised meanwhile makes `on_event`
            // take it.
            lock.unlock();
            if (device_)
                SDL_PauseAudioDevice(device_, 1);
            lock.lock();
            changed_.wait(lock, [&] { return stop_ || !asleep_; });
            lock.unlock();
            if (device_)
                SDL_PauseAudioDevice(device_, 0);
            // Otherwise unheard mixing would count the time asleep as a delay.
            next_block = Clock::now();
            lock.lock();
            continue;
        }
        if (device_) {
            const uint32_t before = calls_.load(std::memory_order_relaxed);
            const bool told =
                changed_.wait_for(lock, CHECK, [&] { return stop_ || asleep_ || lost_; });
            // A device is given up when an event says so, or when the whole wait passed without a
            // flag and without a call.
            if (lost_ || (!told && calls_.load(std::memory_order_relaxed) == before)) {
                lost_ = false;
                // Makes the next pass look for a device at once, whatever `next_look` says.
                look_ = true;
                lock.unlock();
                close();
                next_block = Clock::now();
                lock.lock();
            }
            continue;
        }
        if (audio_ready_ && (look_ || Clock::now() >= next_look)) {
            // Cleared before opening, so that an event arriving during it still counts afterwards.
            look_ = false;
            lost_ = false;
            lock.unlock();
            open();
            // While none opens, the waits grow 5, 10, 20 seconds and so on up to ten minutes; a
            // success sets them back to 5.
            next_look = Clock::now() + patience;
            patience = device_ ? LOOK_AGAIN : std::min<Clock::duration>(2 * patience, LOOK_RARELY);
            lock.lock();
            continue;
        }
        lock.unlock();
        mix_(unheard.data(), SILENT_FRAMES);
        // 480 frames are 10000 microseconds. Counting from the last due time, not from now, keeps
        // small delays from adding up.
        next_block += std::chrono::microseconds(1'000'000LL * SILENT_FRAMES / Mixer::RATE);
        if (const auto now = Clock::now(); now - next_block > milliseconds(200))
            next_block = now;  // the machine slept: the lost time is not made up for
        lock.lock();
        // `look_` counts only with audio ready; otherwise nothing would clear it and the loop
        // would spin without waiting.
        changed_.wait_until(lock, next_block,
                            [&] { return stop_ || asleep_ || (look_ && audio_ready_); });
    }
    lock.unlock();
    // The device must be closed before SDL's audio is shut down.
    if (device_)
        close();
    if (audio_ready_)
        SDL_AudioQuit();
}
