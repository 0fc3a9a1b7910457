/*
 * Plays a list of steps in moments, a moment being one step and the parallel ones that follow it.
 * Each frame adds its time to the moment's clock, and run_moment() brings the steps up to that
 * clock. When all of them are done, their length is taken off and the rest goes to the next moment
 * or round, so one frame may pass through several.
 */
#include "platform/tree/tween.h"

#include <algorithm>
#include <cassert>

void Tween::add(Step step) {
    // The first step has nothing to join, so with() before it has no effect.
    step.parallel = std::exchange(join_next_, false) && !steps_.empty();
    steps_.push_back(std::move(step));
}

Tween& Tween::run(float seconds, Ease curve, std::function<void(float)> apply) {
    add({.seconds = std::max(seconds, 0.0f), .curve = curve, .apply = std::move(apply)});
    return *this;
}

Tween& Tween::wait(float seconds) {
    add({.seconds = std::max(seconds, 0.0f)});
    return *this;
}

Tween& Tween::call(std::function<void()> action) {
    add({.action = std::move(action)});
    return *this;
}

Tween& Tween::with() {
    join_next_ = true;
    return *this;
}

Tween& Tween::delay(float seconds) {
    assert(!steps_.empty() && "a step to delay");
    steps_.back().delay = std::max(seconds, 0.0f);
    return *this;
}

Tween& Tween::loop(int times) {
    endless_ = times <= 0;
    loops_ = std::max(times, 1);
    return *this;
}

std::optional<double> Tween::run_moment(std::size_t first, std::size_t last) {
    double length = 0.0;
    bool all_done = true;
    for (std::size_t i = first; i < last && running(); ++i) {
        Step& step = steps_[i];
        // The longest step counts: 0.3 s after a delay of 0.2 beside one of 0.4 gives 0.5.
        length = std::max(length, static_cast<double>(step.delay) + step.seconds);
        if (step.done)
            continue;
        const double since = time_ - step.delay;
        if (since < 0.0) {
            all_done = false;
            continue;
        }
        // Progress 0 comes first even if the frame overshoots the whole step, since to() reads its
        // starting value then.
        if (step.apply && !std::exchange(step.begun, true))
            step.apply(0.0f);
        // A step of no length is done at once, which also keeps the division below from meeting
        // zero.
        step.done = since >= step.seconds;
        all_done &= step.done;
        if (step.apply && running() && (since > 0.0 || step.done))
            step.apply(step.done ? 1.0f
                                 : ease(step.curve, static_cast<float>(since / step.seconds)));
        if (step.done && step.action)
            step.action();
    }
    if (!all_done || !running())
        return std::nullopt;
    return length;
}

bool Tween::step(double dt) {
    if (paused_)
        return true;
    time_ += dt;
    double spent = 0.0;
    while (at_ < steps_.size()) {
        std::size_t last = at_ + 1;
        while (last < steps_.size() && steps_[last].parallel)
            ++last;
        const auto length = run_moment(at_, last);
        if (!length)
            return running();
        at_ = last;
        time_ -= *length;
        spent += *length;
        if (at_ < steps_.size())
            continue;
        if (!endless_ && --loops_ <= 0)
            break;
        for (Step& step : steps_)
            step.begun = step.done = false;
        at_ = 0;
        // Without this, an endless loop of nothing but calls would never leave the while.
        if (spent <= 0.0)  // a loop that takes no time turns once a frame
            return true;
        spent = 0.0;
    }
    stop();
    finished.emit();
    return false;
}
