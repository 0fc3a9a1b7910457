/*
 * Drives the node tree: `frame` moves time on, while `dispatch` and `notify` pass events to the
 * nodes. In a frame, nodes are processed first, then timers, tweens and sequences; last come
 * deferred calls, freeing and a scene change. Node code may add, move or free nodes along the way,
 * so new jobs wait in a fresh list, ended entries are nulled in place, and events go to copied
 * lists of Refs.
 */
#include "platform/tree/scene_tree.h"

#include <algorithm>
#include <cassert>

SceneTree::SceneTree() : root_(std::make_unique<Node>("root")) {
    root_->enter(*this);
    root_->become_ready();
}

SceneTree::~SceneTree() {
    root_->leave();
    root_->expire_all();
}

void SceneTree::frame(double dt) {
    ++frame_number_;
    time_ += dt;
    promote_jobs();
    process_all(dt);
    run_jobs(timers_, dt);
    run_jobs(tweens_, dt);
    run_jobs(sequences_, dt);
    // Each step can make work for the others, as when a leaving node defers a call, so they repeat
    // until nothing waits. The scene changes only when no deferred call is left, so those still
    // meet the old scene.
    do {
        drain_deferred();
        begin_tweens();
        free_waiting();
        if (scene_change_ && deferred_.empty())
            swap_scene();
    } while (!deferred_.empty() || !freed_.empty());
}

void SceneTree::process_all(double dt) {
    if (order_stale_)
        list_processing();
    // Who joins meanwhile starts with the next frame; who leaves turns null here.
    for (std::size_t i = 0; i < order_.size(); ++i) {
        Node* node = order_[i];
        if (node && node->processing_)
            node->process(dt);
    }
}

// The walk gives tree order, and the stable sort keeps it among equals: priorities 0, 5, 0, -1
// become -1, 0, 0, 5. Each node then notes its slot so that `leave` can empty it.
void SceneTree::list_processing() {
    order_stale_ = false;
    order_.clear();
    bool priorities = false;
    const auto list = [&](const auto& self, Node& node) -> void {
        order_.push_back(&node);
        priorities |= node.priority_ != 0;
        for (const auto& child : node.children_)
            self(self, *child);
    };
    list(list, *root_);
    if (priorities)
        std::ranges::stable_sort(order_, {}, &Node::priority_);
    for (std::uint32_t i = 0; i < order_.size(); ++i)
        order_[i]->order_ = i;
}

void SceneTree::list_listeners() {
    listeners_stale_ = false;
    raw_listeners_.clear();
    late_listeners_.clear();
    root_->visit([&](Node& node) {
        if (node.hears_input_)
            raw_listeners_.emplace_back(&node);
        if (node.hears_unhandled_)
            late_listeners_.emplace_back(&node);
    });
    std::ranges::reverse(raw_listeners_);
    std::ranges::reverse(late_listeners_);
}

// The raw listeners all hear the event, even a handled one. The control stage is skipped once it
// is handled, and the late listeners stop there too.
void SceneTree::dispatch(InputEvent& event) {
    input_s_ = time_;
    if (listeners_stale_)
        list_listeners();
    // Copies: an answer may add or free listeners.
    for (const Ref<Node>& listener : std::vector(raw_listeners_)) {
        if (listener && listener->inside_tree())
            listener->input(event);
    }
    if (!event.handled && control_stage_)
        control_stage_(event);
    for (const Ref<Node>& listener : std::vector(late_listeners_)) {
        if (event.handled)
            return;
        if (listener && listener->inside_tree())
            listener->unhandled_input(event);
    }
}

void SceneTree::set_control_stage(std::function<void(InputEvent&)> stage) {
    control_stage_ = std::move(stage);
}

void SceneTree::notify(Notice notice) {
    std::vector<Ref<Node>> all;
    root_->visit([&](Node& node) { all.emplace_back(&node); });
    for (const Ref<Node>& node : all) {
        if (node && node->inside_tree())
            node->notice(notice);
    }
}

void SceneTree::resize(Vec2 content_size, Vec2 window_pixels) {
    if (content_size == content_size_ && window_pixels == window_pixels_)
        return;
    content_size_ = content_size;
    window_pixels_ = window_pixels;
    notify(Notice::resized);
    resized.emit();
}

std::vector<Node*> SceneTree::group(std::string_view name) const {
    const auto found = groups_.find(name);
    return found == groups_.end() ? std::vector<Node*>() : found->second;
}

Node* SceneTree::first(std::string_view group) const {
    const auto found = groups_.find(group);
    return found == groups_.end() || found->second.empty() ? nullptr : found->second.front();
}

std::vector<Ref<Node>> SceneTree::group_refs(std::string_view name) const {
    const auto members = group(name);
    return {members.begin(), members.end()};
}

void SceneTree::change_scene(MakeScene make) {
    make_scene_ = std::move(make);
    scene_change_ = true;
}

void SceneTree::reload_scene() {
    assert(make_scene_ && "a scene that came by change_scene");
    scene_change_ = true;
}

// The flag is cleared first, so a change asked for while the new scene is made or entered stays
// pending. The old scene is destroyed at the end of the inner block, before the new one is made.
void SceneTree::swap_scene() {
    scene_change_ = false;
    if (scene_) {
        const std::unique_ptr<Node> old = scene_->parent()->take(*scene_);
        old->expire_all();
    }
    scene_ = nullptr;
    // A copy, since the scene being made may call `change_scene` and replace `make_scene_` while
    // it runs.
    const MakeScene make = make_scene_;
    std::unique_ptr<Node> scene = make();
    scene_ = scene.get();
    root_->add(std::move(scene));
}

void SceneTree::defer(Node* owner, std::function<void()> call) {
    deferred_.push_back({owner, owner != nullptr, std::move(call)});
}

void SceneTree::quit(int exit_code) {
    quitting_ = true;
    exit_code_ = exit_code;
}

void SceneTree::add_job(Jobs& jobs, Node& owner, std::shared_ptr<Job> job) {
    job->owner_ = &owner;
    owner.has_jobs_ = true;
    jobs.fresh.push_back(std::move(job));
}

void SceneTree::run_jobs(Jobs& jobs, double dt) {
    for (std::size_t i = 0; i < jobs.running.size(); ++i) {
        const std::shared_ptr<Job> job = jobs.running[i];  // holds it through its own end
        if (!job)
            continue;
        job->shown_ = true;
        // Tested again after the step, which may have stopped the job or lost its owner. `stop`
        // calls `ended` just once, however the job came to its end.
        if (!job->running() || !job->step(dt) || !job->running()) {
            job->stop();
            jobs.running[i] = nullptr;
        }
    }
    std::erase(jobs.running, nullptr);
}

// A tween made in this frame shows its first value in this frame, though its time starts later.
void SceneTree::begin_tweens() {
    for (std::size_t i = 0; i < tweens_.fresh.size(); ++i) {
        const std::shared_ptr<Job> job = tweens_.fresh[i];
        // `shown_` lets this run several times in a frame while a fresh tween gets its zero step
        // once.
        if (job && job->running() && !std::exchange(job->shown_, true) && !job->step(0.0))
            job->stop();
    }
}

void SceneTree::promote_jobs() {
    for (Jobs* jobs : {&timers_, &tweens_, &sequences_}) {
        std::erase(jobs->fresh, nullptr);
        std::ranges::move(jobs->fresh, std::back_inserter(jobs->running));
        jobs->fresh.clear();
    }
}

void SceneTree::end_jobs(const Node& owner) {
    for (Jobs* jobs : {&timers_, &tweens_, &sequences_}) {
        for (auto* list : {&jobs->running, &jobs->fresh}) {
            for (std::shared_ptr<Job>& job : *list) {
                if (job && job->owner_ == &owner) {
                    job->stop();
                    job = nullptr;
                }
            }
        }
    }
}

void SceneTree::drain_deferred() {
    while (!deferred_.empty()) {
        // Taken off the queue before it runs, because the call may defer more, which this same
        // loop then runs. `owned` tells a call that had no owner from one whose owner is gone.
        const Deferred next = std::move(deferred_.front());
        deferred_.pop_front();
        if (!next.owned || next.owner)
            next.call();
    }
}

void SceneTree::free_waiting() {
    // Swapped out first, so nodes freed by a `leaving` callback wait for the next round. If a
    // parent and its child both wait and the parent comes first, the child goes with it and its
    // Ref is empty by its turn.
    const auto waiting = std::exchange(freed_, {});
    for (const Ref<Node>& node : waiting) {
        if (!node || !node->parent_)
            continue;
        const std::unique_ptr<Node> gone = node->parent_->take(*node);
        gone->expire_all();
    }
}
