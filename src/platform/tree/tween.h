#pragma once

#include <deque>
#include <functional>
#include <optional>

#include "platform/base/easing.h"
#include "platform/base/numbers.h"
#include "platform/tree/job.h"
#include "platform/tree/signal.h"

// Steps that change values over time, one after another:
//
//     node.tween()->to(0.3f, Ease::cubic_out, &alpha_, 1.0f)
//                 .with().run(0.3f, Ease::back_out, [this](float t) { set_scale(t); })
//                 .wait(2.0f)
//                 .call([this] { free_later(); });
//
// Time left over at the end of a step goes into the next, so a tween lasts the same at every
// frame rate.
class Tween final : public Job {
public:
    // `apply` gets the eased progress, 0 to 1; the last call is exactly the end.
    Tween& run(float seconds, Ease curve, std::function<void(float)> apply);

    // From wherever the value is when the step begins.
    template <typename T>
    Tween& to(float seconds, Ease curve, T* value, std::type_identity_t<T> target) {
        return to(
            seconds, curve, target, [value] { return *value; },
            [value](const T& v) { *value = v; });
    }
    template <typename T, typename Get, typename Set>
    Tween& to(float seconds, Ease curve, T target, Get get, Set set) {
        return run(seconds, curve, [from = std::optional<T>(), target, get, set](float t) mutable {
            if (t == 0.0f || !from)
                from = get();
            set(t == 1.0f ? target : lerp(*from, target, t));
        });
    }

    Tween& wait(float seconds);
    Tween& call(std::function<void()> action);

    Tween& with();                // the next step begins together with the last one
    Tween& delay(float seconds);  // the last step begins so much later
    Tween& loop(int times = 0);   // 0: for ever

    void pause() { paused_ = true; }
    void resume() { paused_ = false; }
    [[nodiscard]] bool paused() const { return paused_; }

    Signal<> finished;  // not when it was stopped

private:
    struct Step {
        float seconds = 0.0f;
        float delay = 0.0f;
        Ease curve = Ease::linear;
        std::function<void(float)> apply;
        std::function<void()> action;
        bool parallel = false;
        bool begun = false;
        bool done = false;
    };

    bool step(double dt) override;
    // Runs the steps of one moment up to `time_`; the length of the moment when all are done.
    std::optional<double> run_moment(std::size_t first, std::size_t last);
    void add(Step step);

    std::deque<Step> steps_;  // their places hold while a callback adds more
    std::size_t at_ = 0;      // first step of the moment that runs
    double time_ = 0.0;       // since the moment began
    int loops_ = 1;
    bool endless_ = false;
    bool join_next_ = false;
    bool paused_ = false;
};
