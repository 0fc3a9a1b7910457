#pragma once

#include <memory>
#include <utility>

#include "platform/tree/object.h"

class Node;

// Something that goes on over several frames for an object: a timer, a tween, a sequence. It ends
// when the object leaves the tree.
class Job {
public:
    virtual ~Job() = default;

    void stop() {
        if (!std::exchange(stopped_, true))
            ended();
    }
    [[nodiscard]] bool running() const { return !stopped_ && owner_; }

protected:
    // One frame. False when it is over.
    virtual bool step(double dt) = 0;
    // Over, stopped, or its object is leaving: time to let go of things. May come during `step`.
    virtual void ended() {}

private:
    friend class SceneTree;
    Ref<Node> owner_;
    bool stopped_ = false;
    bool shown_ = false;  // has had its first step
};

// Holds on to a job to stop it or to ask whether it still runs. Letting go of the ticket leaves
// the job alone.
class Ticket {
public:
    Ticket() = default;
    explicit Ticket(std::shared_ptr<Job> job) : job_(std::move(job)) {}

    void stop() {
        if (job_)
            job_->stop();
        job_.reset();
    }
    [[nodiscard]] bool running() const { return job_ && job_->running(); }

private:
    std::shared_ptr<Job> job_;
};
