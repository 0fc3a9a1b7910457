/*
 * Follows each finger from press() over move() to lift() and builds an InputEvent at each step.
 * down_ holds the fingers that touch now; the last press is remembered apart from it, so that a
 * double tap is known after the first finger has gone. The caller supplies the time in seconds,
 * from one clock for all calls. add() uses none of this state and only packs the events of a
 * frame.
 */
#include "platform/device/fingers.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double DOUBLE_TAP_S = 0.35;
constexpr double SPEED_MEMORY_S = 0.04;  // a flick is judged by its last few moves
constexpr double REST_S = 0.1;           // a finger that paused this long has no speed left

}  // namespace

Fingers::Finger* Fingers::find(std::int64_t id) {
    const auto found = std::ranges::find(down_, id, &Finger::id);
    return found == down_.end() ? nullptr : &*found;
}

void Fingers::add(std::vector<InputEvent>& frame, InputEvent event) {
    const auto moves = [](const InputEvent& one) {
        return one.kind == InputEvent::Kind::drag || one.kind == InputEvent::Kind::mouse_motion;
    };
    // The search goes back over the moves at the end of the frame and stops at any other event, so
    // a move never slips in front of a press or a lift. `relative` adds up, 3 units and then 2
    // make 5, while the rest is taken from the newer event.
    for (auto before = frame.rbegin(); moves(event) && before != frame.rend(); ++before) {
        if (!moves(*before))
            break;
        if (before->kind != event.kind || before->index != event.index ||
            before->button != event.button)
            continue;
        event.relative += before->relative;
        *before = std::move(event);
        return;
    }
    frame.push_back(std::move(event));
}

InputEvent Fingers::press(std::int64_t id, Vec2 position, double time_s) {
    // If the lift of this id was never reported, its old entry would stand beside the new one and
    // keep an index taken.
    std::erase_if(down_, [id](const Finger& finger) { return finger.id == id; });
    Finger finger{.id = id, .position = position, .measured = position, .time_s = time_s};
    while (std::ranges::find(down_, finger.index, &Finger::index) != down_.end())
        ++finger.index;
    // Time and place are compared from press to press, and only while no other finger is down. A
    // third quick tap in the same place gives 3.
    if (down_.empty() && time_s - last_tap_s_ < DOUBLE_TAP_S &&
        distance(position, last_tap_) < double_tap_units)
        finger.taps = last_taps_ + 1;
    last_tap_ = position;
    last_tap_s_ = time_s;
    last_taps_ = finger.taps;
    down_.push_back(finger);

    InputEvent event;
    event.kind = InputEvent::Kind::touch;
    event.position = position;
    event.index = finger.index;
    event.taps = finger.taps;
    event.pressed = true;
    return event;
}

InputEvent Fingers::move(std::int64_t id, Vec2 position, double time_s) {
    InputEvent event;
    event.kind = InputEvent::Kind::drag;
    event.index = -1;
    Finger* finger = find(id);
    if (!finger)
        return event;
    event.index = finger->index;
    event.position = position;
    event.relative = position - finger->position;
    const double passed = time_s - finger->time_s;
    if (passed > REST_S)
        finger->velocity = {};
    // Two reports with the same time would divide by zero. `measured` then stays behind, so the
    // next later report still counts the whole way.
    if (passed > 0.0) {
        // The longer the step, the more its speed counts: after 0.01 s the weight is about 0.22,
        // after 0.04 s about 0.63.
        const auto weight = static_cast<float>(1.0 - std::exp(-passed / SPEED_MEMORY_S));
        const Vec2 speed = (position - finger->measured) / static_cast<float>(passed);
        finger->velocity += (speed - finger->velocity) * weight;
        finger->measured = position;
        finger->time_s = time_s;
    }
    finger->position = position;
    event.velocity = finger->velocity;
    return event;
}

InputEvent Fingers::lift(std::int64_t id, double time_s, bool cancelled) {
    InputEvent event;
    event.kind = InputEvent::Kind::touch;
    event.index = -1;
    const Finger* finger = find(id);
    if (!finger)
        return event;
    event.index = finger->index;
    event.taps = finger->taps;
    event.position = finger->position;
    // A resting finger may send no moves, so the stored speed can be older than the rest.
    event.velocity = time_s - finger->time_s > REST_S ? Vec2{} : finger->velocity;
    event.cancelled = cancelled;
    // `finger` points into down_, so its distance from the start is the place to erase; it is not
    // valid afterwards.
    down_.erase(down_.begin() + (finger - down_.data()));
    return event;
}

std::vector<InputEvent> Fingers::cancel_all(double time_s) {
    std::vector<InputEvent> events;
    // lift() takes the finger out of down_, which is what ends this loop.
    while (!down_.empty())
        events.push_back(lift(down_.back().id, time_s, true));
    return events;
}
