#pragma once

#include <cstdint>
#include <vector>

#include "platform/tree/input_event.h"

// Turns what a touch screen reports into touch and drag events: each finger gets the lowest free
// index while it is down, and moves carry its speed.
class Fingers {
public:
    // Puts an event behind those of this frame. A quick finger or mouse is seen many times in one:
    // its moves become a single one, so that who listens finds a frame's way in a frame's time.
    static void add(std::vector<InputEvent>& frame, InputEvent event);

    // `id` is the system's number for the finger; positions are in content units.
    InputEvent press(std::int64_t id, Vec2 position, double time_s);
    // Without a press before, these two return an event of index -1, to be dropped.
    InputEvent move(std::int64_t id, Vec2 position, double time_s);
    InputEvent lift(std::int64_t id, double time_s, bool cancelled = false);

    // For when the app loses the screen: lifts every finger, cancelled.
    std::vector<InputEvent> cancel_all(double time_s);

    [[nodiscard]] bool any() const { return !down_.empty(); }

    float double_tap_units = 60.0f;  // within which two taps are one gesture

private:
    struct Finger {
        std::int64_t id = 0;
        int index = 0;
        int taps = 1;
        Vec2 position;
        Vec2 velocity;
        Vec2 measured;  // where it was at `time_s`, from which its speed is taken
        double time_s = 0.0;
    };
    Finger* find(std::int64_t id);

    std::vector<Finger> down_;
    Vec2 last_tap_ = Vec2::none();
    double last_tap_s_ = 0.0;
    int last_taps_ = 0;
};
