#pragma once

#include <coroutine>
#include <functional>
#include <memory>
#include <type_traits>

#include "platform/tree/job.h"
#include "platform/tree/signal.h"
#include "platform/tree/tween.h"

// A course of events that waits in between, written as one function:
//
//     Sequence Box::open() {
//         lid_tween_ = raise_lid();
//         co_await finished(lid_tween_);
//         co_await seconds(0.35);
//         co_await peek();            // another Sequence
//     }
//     ...
//     start(open());
//
// It ends early when its object leaves the tree or its ticket is stopped or reused; whatever
// stands in its scope is then destroyed as usual. Take parameters by value, and never write one
// as a lambda that captures: both would be gone after the first wait.
class [[nodiscard]] Sequence {
public:
    struct promise_type;
    using Handle = std::coroutine_handle<promise_type>;

    Sequence(Sequence&& other) noexcept : handle_(std::exchange(other.handle_, {})) {}
    Sequence& operator=(Sequence&&) = delete;
    ~Sequence() { destroy(); }

    // What a frame of waiting looks like from outside. True: go on.
    using Wait = std::function<bool(double dt)>;

    struct Course {  // one running sequence with everything that it awaits
        Handle innermost;
        Wait wait;
        double spare = 0.0;  // what the last wait overslept: the next one begins that much earlier
    };

    struct promise_type {
        Course* course = nullptr;
        Handle caller;

        Sequence get_return_object() { return Sequence(Handle::from_promise(*this)); }
        std::suspend_always initial_suspend() noexcept { return {}; }
        struct Return {
            bool await_ready() noexcept { return false; }
            std::coroutine_handle<> await_suspend(Handle done) noexcept {
                const Handle next = done.promise().caller;
                done.promise().course->innermost = next;
                if (next)
                    return next;
                return std::noop_coroutine();
            }
            void await_resume() noexcept {}
        };
        Return final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { std::terminate(); }
    };

    // Awaiting a sequence runs it to its end first.
    struct Inner {
        Handle inner;
        bool await_ready() { return !inner; }
        std::coroutine_handle<> await_suspend(Handle caller) {
            inner.promise().course = caller.promise().course;
            inner.promise().caller = caller;
            caller.promise().course->innermost = inner;
            return inner;
        }
        void await_resume() {}
    };
    Inner operator co_await() && { return {handle_}; }

private:
    friend class SequenceJob;
    explicit Sequence(Handle handle) : handle_(handle) {}
    void destroy() {
        if (handle_)
            std::exchange(handle_, {}).destroy();
    }

    Handle handle_;
};

class SequenceJob final : public Job {
public:
    explicit SequenceJob(Sequence sequence);
    void begin();  // runs it up to its first wait

private:
    bool step(double dt) override;
    void ended() override;
    void go_on();

    Sequence sequence_;
    Sequence::Course course_;
    bool inside_ = false;  // its own code runs right now
};

// What a sequence can wait for.
struct Pause {
    Sequence::Wait wait;

    bool await_ready() { return false; }
    void await_suspend(Sequence::Handle waiting) {
        auto& course = *waiting.promise().course;
        course.spare = 0.0;
        course.wait = std::move(wait);
    }
    void await_resume() {}
};

struct Seconds {
    double duration;

    bool await_ready() { return false; }
    void await_suspend(Sequence::Handle waiting);
    void await_resume() {}
};
inline Seconds seconds(double duration) {
    return {duration};
}

Pause frames(int count);                       // frames(1) goes on in the next frame
Pause until(std::function<bool()> condition);  // asked once a frame, first in the next one
// The end of a tween, timer or other sequence, also when it was stopped.
Pause finished(const std::shared_ptr<Tween>& tween);
Pause finished(Ticket ticket);

// The next emission; goes on in the frame in which it comes, or in the next one when it comes
// after that frame's sequences.
template <typename... Arguments>
Pause next(Signal<Arguments...>& signal) {
    struct Ear final : Object {
        bool heard = false;
    };
    auto ear = std::make_shared<Ear>();
    signal.connect_once(ear.get(), [e = ear.get()](Arguments...) { e->heard = true; });
    return {[ear](double) { return ear->heard; }};
}
