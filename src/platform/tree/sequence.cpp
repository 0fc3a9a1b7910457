/*
 * Runs a coroutine as a job: each step asks the current wait whether it is over and, if so,
 * resumes the innermost coroutine up to its next wait. Awaiting something leaves that wait in the
 * Course, which the job owns and the coroutines point to. The coroutine frame is destroyed only
 * while none of its code runs.
 */
#include "platform/tree/sequence.h"

SequenceJob::SequenceJob(Sequence sequence) : sequence_(std::move(sequence)) {
    course_.innermost = sequence_.handle_;
    if (sequence_.handle_)
        sequence_.handle_.promise().course = &course_;
}

void SequenceJob::begin() {
    go_on();
    if (!course_.innermost)
        stop();
}

bool SequenceJob::step(double dt) {
    // The wait itself may stop the sequence, which takes the wait away: hold on to it.
    Sequence::Wait wait = std::exchange(course_.wait, nullptr);
    if (wait && !wait(dt)) {
        if (running())
            course_.wait = std::move(wait);
        return running();
    }
    if (!running())
        return false;
    go_on();
    return static_cast<bool>(course_.innermost);
}

void SequenceJob::go_on() {
    inside_ = true;
    if (course_.innermost)
        course_.innermost.resume();
    inside_ = false;
    if (!running())
        ended();
}

void SequenceJob::ended() {
    // Destroying the frame under its running code would be undefined, so go_on() calls this again
    // once resume() has returned.
    if (inside_)
        return;  // it ends where it next waits
    course_.innermost = {};
    course_.wait = nullptr;
    sequence_.destroy();
}

void Seconds::await_suspend(Sequence::Handle waiting) {
    auto& course = *waiting.promise().course;
    // With 0.05 s overslept, seconds(0.2) starts with 0.15 left.
    const double start = std::exchange(course.spare, 0.0);
    course.wait = [&course, left = duration - start](double dt) mutable {
        left -= dt;
        if (left > 0.0)
            return false;
        course.spare = -left;
        return true;
    };
}

Pause frames(int count) {
    return {[count](double) mutable { return --count <= 0; }};
}

Pause until(std::function<bool()> condition) {
    return {[condition = std::move(condition)](double) { return condition(); }};
}

Pause finished(const std::shared_ptr<Tween>& tween) {
    return finished(Ticket(tween));
}

Pause finished(Ticket ticket) {
    return {[ticket](double) { return !ticket.running(); }};
}
