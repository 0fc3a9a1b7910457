#pragma once

#include <cstdint>
#include <deque>
#include <map>

#include "platform/tree/node.h"

// The one tree of living objects, and its frame:
//
//     input (as it comes) -> process -> timers -> tweens -> sequences -> deferred calls -> frees
//
// The deferred calls form one queue, emptied within the frame, calls added meanwhile included.
class SceneTree {
public:
    SceneTree();
    ~SceneTree();
    SceneTree(const SceneTree&) = delete;
    SceneTree& operator=(const SceneTree&) = delete;

    [[nodiscard]] Node& root() const { return *root_; }

    void frame(double dt);
    [[nodiscard]] std::uint64_t frame_number() const { return frame_number_; }
    [[nodiscard]] double time() const { return time_; }  // seconds of frames so far

    // One event through all stages: raw hooks (each sees every event), controls, the rest.
    void dispatch(InputEvent& event);
    [[nodiscard]] double since_input() const { return time_ - input_s_; }  // seconds
    // The canvas takes its place between the two kinds of listeners.
    void set_control_stage(std::function<void(InputEvent&)> stage);
    void notify(Notice notice);

    // The view: what the game lays out in, and the window's own pixels.
    void resize(Vec2 content_size, Vec2 window_pixels);
    [[nodiscard]] Vec2 content_size() const { return content_size_; }
    [[nodiscard]] Vec2 window_pixels() const { return window_pixels_; }
    Signal<> resized;

    // Groups, in the order of joining.
    [[nodiscard]] std::vector<Node*> group(std::string_view name) const;
    [[nodiscard]] Node* first(std::string_view group) const;
    template <typename T>
    [[nodiscard]] T* first(std::string_view group) const {
        return as<T>(first(group));
    }
    // For every member that offers `T`.
    template <typename T, typename Call>
    void tell(std::string_view group, Call call) const {
        for (Ref<Node> member : group_refs(group)) {
            if (T* listener = as<T>(member))
                call(*listener);
        }
    }

    // The scene that is played. A change happens at the end of the frame, after the deferred
    // calls: the old scene goes, then the new one is made and added below the root.
    using MakeScene = std::function<std::unique_ptr<Node>()>;
    [[nodiscard]] Node* current_scene() const { return scene_.get(); }
    void set_current_scene(Node* scene) { scene_ = scene; }
    void change_scene(MakeScene make);
    void reload_scene();

    void defer(Node* owner, std::function<void()> call);  // null: for nobody, runs in any case
    void quit(int exit_code = 0);
    [[nodiscard]] bool quitting() const { return quitting_; }
    [[nodiscard]] int exit_code() const { return exit_code_; }

    Signal<Node&> node_added;  // it is inside, and `ready` has not run yet
    Signal<Node&> node_removed;

private:
    friend class Node;

    struct Deferred {
        Ref<Node> owner;
        bool owned;
        std::function<void()> call;
    };
    struct Jobs {
        std::vector<std::shared_ptr<Job>> running;
        std::vector<std::shared_ptr<Job>> fresh;  // time counts for them from the next frame
    };

    void add_job(Jobs& jobs, Node& owner, std::shared_ptr<Job> job);
    void run_jobs(Jobs& jobs, double dt);
    void begin_tweens();
    void promote_jobs();
    void end_jobs(const Node& owner);
    void process_all(double dt);
    void list_processing();
    void list_listeners();
    void drain_deferred();
    void free_waiting();
    void swap_scene();
    [[nodiscard]] std::vector<Ref<Node>> group_refs(std::string_view name) const;

    std::unique_ptr<Node> root_;
    std::uint64_t frame_number_ = 0;
    double time_ = 0.0, input_s_ = -1e9;

    std::vector<Node*> order_;  // all nodes as `process` runs through them; gone ones are null
    bool order_stale_ = true;
    std::vector<Ref<Node>> raw_listeners_, late_listeners_;
    bool listeners_stale_ = true;
    std::function<void(InputEvent&)> control_stage_;

    std::map<std::string, std::vector<Node*>, std::less<>> groups_;
    Jobs timers_, tweens_, sequences_;
    std::deque<Deferred> deferred_;
    std::vector<Ref<Node>> freed_;

    Ref<Node> scene_;
    MakeScene make_scene_;
    bool scene_change_ = false;
    Vec2 content_size_, window_pixels_;
    bool quitting_ = false;
    int exit_code_ = 0;
};
