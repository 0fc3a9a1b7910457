#pragma once

#include <any>
#include <concepts>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/tree/input_event.h"
#include "platform/tree/object.h"
#include "platform/tree/sequence.h"
#include "platform/tree/signal.h"
#include "platform/tree/tween.h"

class SceneTree;

// What the system tells every object, in tree order.
enum class Notice { paused, resumed, focus_lost, focus_gained, close_request, resized };

// A named object of the game's tree. It owns its children.
//
// Entering the tree runs parent first: `entered`. Then, once in a life, children first:
// `ready`. Leaving runs children first: `leaving`. Fields may be set before an object is added.
class Node : public Object {
public:
    explicit Node(std::string_view name = {});
    ~Node() override;

    [[nodiscard]] const std::string& name() const;  // a nameless node invents one when asked
    void set_name(std::string_view name) { name_ = name; }
    [[nodiscard]] std::string path() const;  // from the root, for messages

    // Structure.
    [[nodiscard]] Node* parent() const { return parent_; }
    [[nodiscard]] SceneTree* tree() const { return tree_; }  // null outside
    [[nodiscard]] bool inside_tree() const { return tree_ != nullptr; }
    [[nodiscard]] std::span<const std::unique_ptr<Node>> children() const { return children_; }

    template <std::derived_from<Node> T>
    T& add(std::unique_ptr<T> child) {
        T& added = *child;
        insert(std::move(child), children_.size());
        return added;
    }
    template <std::derived_from<Node> T, typename... Arguments>
    T& make(std::string_view name, Arguments&&... arguments) {
        auto child = std::make_unique<T>(std::forward<Arguments>(arguments)...);
        child->set_name(name);
        return add(std::move(child));
    }
    void insert(std::unique_ptr<Node> child, std::size_t place);
    // Takes it out with all below it and hands it over; dropping the result frees it now.
    std::unique_ptr<Node> take(Node& child);
    // Stays in the tree throughout: nothing that it started ends.
    void move_to(Node& new_parent);
    void move_child(Node& child, std::size_t place);
    [[nodiscard]] std::size_t place() const;  // among its siblings
    // Goes at the end of the frame, after the deferred calls.
    void free_later();
    [[nodiscard]] bool freed() const { return freed_; }  // free_later has been asked
    void free_children();                                // each by free_later

    // Look-ups. A path goes by names, ".." is the parent; of equal names the first one counts.
    [[nodiscard]] Node* find(std::string_view path) const;
    // The first in tree order, at any depth; `*` and `?` in the name are wild.
    [[nodiscard]] Node* find_below(std::string_view name) const;
    [[nodiscard]] std::vector<Node*> find_all_below(std::string_view name) const;
    template <typename T>
    [[nodiscard]] T* find(std::string_view path) const {
        return as<T>(find(path));
    }
    template <typename T>
    [[nodiscard]] T* find_below(std::string_view name) const {
        return as<T>(find_below(name));
    }
    template <typename T>
    [[nodiscard]] T* first_below() const {
        for (const auto& child : children_) {
            if (T* found = as<T>(child.get()))
                return found;
            if (T* found = child->template first_below<T>())
                return found;
        }
        return nullptr;
    }
    template <typename T>
    [[nodiscard]] T* first_above() const {
        for (Node* node = parent_; node; node = node->parent_) {
            if (T* found = as<T>(node))
                return found;
        }
        return nullptr;
    }
    // Calls it for this node and all below, parents first.
    void visit(const std::function<void(Node&)>& call);

    // Groups are kept while outside; the tree lists only who is inside.
    void join_group(std::string_view group);
    void leave_group(std::string_view group);
    [[nodiscard]] bool in_group(std::string_view group) const;

    // Notes that others leave on the object. Reading asks for the type that was written.
    void set_meta(std::string_view key, std::any value);
    [[nodiscard]] const std::any* meta(std::string_view key) const;
    template <typename T>
    [[nodiscard]] T meta(std::string_view key, T fallback) const {
        const std::any* found = meta(key);
        const T* value = found ? std::any_cast<T>(found) : nullptr;
        return value ? *value : fallback;
    }

    // Its own wish, and whether everything above it agrees.
    void set_visible(bool visible);
    [[nodiscard]] bool visible() const { return visible_; }
    [[nodiscard]] bool visible_in_tree() const { return inside_tree() && shown_; }

    // Work over time. All of it ends when the object leaves the tree; it must be inside.
    Ticket after(double delay_s, std::function<void()> call);
    Ticket every(double interval_s, std::function<void()> call);
    std::shared_ptr<Tween> tween();
    Ticket start(Sequence sequence);                // runs at once up to its first wait
    void start(Ticket& ticket, Sequence sequence);  // ends what ran under this ticket before
    // At the end of this frame, in the order asked; not if the object is gone by then.
    void defer(std::function<void()> call);

    void set_processing(bool on) { processing_ = on; }
    [[nodiscard]] bool processing() const { return processing_; }
    // Lower runs earlier; equal ones run in tree order.
    void set_process_priority(int priority);

    // Joins a stage of the input: `input` hears everything before the controls do,
    // `unhandled_input` what they left. The last in tree order hears first.
    void hear_input();
    void hear_unhandled_input();

    Signal<> leaving_tree;
    Signal<Node&> child_added;
    Signal<bool> shown_changed;  // visible_in_tree changed

protected:
    virtual void entered() {}
    virtual void ready() {}
    virtual void process(double /*dt*/) {}
    virtual void leaving() {}
    virtual void moved() {}  // it or something above it has a new parent; also on entering
    virtual void notice(Notice) {}
    virtual void visible_set() {}  // its own wish has changed
    virtual void input(InputEvent&) {}
    virtual void unhandled_input(InputEvent&) {}

private:
    friend class SceneTree;

    void enter(SceneTree& tree);
    void become_ready();
    void leave();
    void tell_moved();
    void update_shown();
    void expire_all();
    [[nodiscard]] bool above(const Node& other) const;

    mutable std::string name_;
    Node* parent_ = nullptr;
    SceneTree* tree_ = nullptr;
    std::vector<std::unique_ptr<Node>> children_;

    struct Extras;
    std::unique_ptr<Extras> extras_;  // few objects have any
    Extras& extras();

    std::uint32_t order_ = 0;  // place in the tree's process list
    int priority_ = 0;
    bool visible_ = true;
    bool shown_ = true;
    bool processing_ = true;
    bool ready_ = false;
    bool was_ready_ = false;
    bool freed_ = false;
    bool has_jobs_ = false;
    bool hears_input_ = false;
    bool hears_unhandled_ = false;
};
