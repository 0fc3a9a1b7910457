#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

#include <SDL_audio.h>
#include <SDL_events.h>

// Keeps a sound device open and asks for sound at its pace. While there is none (unplugged, taken
// by another app, never there) it goes on asking at the pace of the clock, so that nothing that
// waits for the end of a sound waits for ever, and looks for a device again.
class SoundOutput {
public:
    using Mix = std::function<void(float* stereo, int frames)>;

    // `mix` is called from one thread at a time.
    explicit SoundOutput(Mix mix);
    ~SoundOutput();

    // A moment after `sleep` the device is paused and `mix` no longer called.
    void sleep();
    void wake();

    [[nodiscard]] bool has_device() const {
        return device_now_.load(std::memory_order_relaxed) != 0;
    }
    // How often a device was opened.
    [[nodiscard]] int openings() const { return openings_.load(std::memory_order_relaxed); }

private:
    static void on_device(void* self, Uint8* bytes, int size);
    static int on_event(void* self, SDL_Event* event);

    void run();
    void open();
    void close();
    void set(bool& flag, bool value);

    Mix mix_;
    // The keeper's own.
    bool audio_ready_ = false;
    SDL_AudioDeviceID device_ = 0;

    std::atomic<SDL_AudioDeviceID> device_now_{0};
    std::atomic<int> openings_{0};
    std::atomic<uint32_t> calls_{0};  // from the device

    std::mutex lock_;
    std::condition_variable changed_;
    bool stop_ = false;
    bool asleep_ = false;
    bool lost_ = false;
    bool look_ = true;  // a device may have appeared
    std::thread keeper_;
};
