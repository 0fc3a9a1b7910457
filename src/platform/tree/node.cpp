/*
 * Builds and rearranges an owning tree of nodes and keeps the scene tree's groups, listeners and
 * process order in step with it. A child put into a live tree is entered parent first, then made
 * ready children first; taking it out runs `leave` before the link is cut. Callbacks run in the
 * middle of this and may change the tree again, so loops go by index, and `tree_` and `ready_`
 * tell what is already done. Timers, tweens and sequences are created here and handed to the tree,
 * whose frame moves them on.
 */
#include "platform/tree/node.h"

#include <algorithm>
#include <cassert>

#include "platform/base/text.h"
#include "platform/tree/scene_tree.h"

namespace {

class Timer final : public Job {
public:
    Timer(double interval_s, bool repeats, std::function<void()> call)
        : interval_(interval_s), left_(interval_s), repeats_(repeats), call_(std::move(call)) {}

private:
    bool step(double dt) override {
        left_ -= dt;
        if (left_ > 0.0)
            return true;
        left_ += interval_;
        if (left_ <= 0.0)  // a long frame rings once, not once for every missed interval
            left_ = interval_;
        call_();
        return repeats_;
    }

    double interval_, left_;
    bool repeats_;
    std::function<void()> call_;
};

}  // namespace

struct Node::Extras {
    std::vector<std::string> groups;
    std::vector<std::pair<std::string, std::any>> meta;
};

Node::Node(std::string_view name) : name_(name) {}

Node::~Node() {
    assert(!tree_ && "take it out of the tree first, or use free_later");
    expire();
    while (!children_.empty()) {
        children_.back()->parent_ = nullptr;
        children_.pop_back();
    }
}

const std::string& Node::name() const {
    static unsigned nameless = 0;
    if (name_.empty())
        name_ = format("@%u", ++nameless);
    return name_;
}

std::string Node::path() const {
    return parent_ ? parent_->path() + "/" + name() : name();
}

void Node::insert(std::unique_ptr<Node> child, std::size_t place) {
    assert(child && !child->parent_ && !child->above(*this) && "a node that stands alone");
    Node& added = *child;
    added.parent_ = this;
    place = std::min(place, children_.size());
    children_.insert(children_.begin() + static_cast<std::ptrdiff_t>(place), std::move(child));
    if (tree_) {
        // `enter` runs callbacks that may free the child, and `added` would then dangle; the Ref
        // tells.
        const Ref<Node> still_there(&added);
        added.enter(*tree_);
        // While this node is not ready itself, its own `become_ready` reaches the child later,
        // which keeps the order children first.
        if (ready_ && still_there && added.inside_tree())
            added.become_ready();
        if (!still_there)
            return;
    }
    child_added.emit(added);
}

std::unique_ptr<Node> Node::take(Node& child) {
    assert(child.parent_ == this && "only its own children");
    // Leaves while still linked, so callbacks can use `parent` and `path`. They may also shift the
    // siblings, so the position is looked up only afterwards.
    if (child.tree_)
        child.leave();
    const auto found = std::ranges::find(children_, &child, &std::unique_ptr<Node>::get);
    std::unique_ptr<Node> taken = std::move(*found);
    children_.erase(found);
    taken->parent_ = nullptr;
    return taken;
}

void Node::move_to(Node& new_parent) {
    assert(parent_ && !above(new_parent) && this != &new_parent && "a place outside itself");
    if (parent_ == &new_parent)
        return;
    // Only a move within one tree can skip `leave`, which would end its jobs. Otherwise it is an
    // ordinary take and add.
    if (!tree_ || new_parent.tree_ != tree_) {
        new_parent.add(parent_->take(*this));
        return;
    }
    auto& siblings = parent_->children_;
    const auto found = std::ranges::find(siblings, this, &std::unique_ptr<Node>::get);
    std::unique_ptr<Node> self = std::move(*found);
    siblings.erase(found);
    parent_ = &new_parent;
    new_parent.children_.push_back(std::move(self));
    tree_->order_stale_ = tree_->listeners_stale_ = true;
    tell_moved();
    update_shown();
    new_parent.child_added.emit(*this);
}

// `place` is the index the child ends up at. With a, b, c, d, moving a to 2 rotates the first
// three into b, c, a, d; moving d to 1 rotates the last three into a, d, b, c.
void Node::move_child(Node& child, std::size_t place) {
    assert(child.parent_ == this && "only its own children");
    const std::size_t from = child.place();
    place = std::min(place, children_.size() - 1);
    const auto at = [&](std::size_t i) {
        return children_.begin() + static_cast<std::ptrdiff_t>(i);
    };
    if (from < place)
        std::rotate(at(from), at(from + 1), at(place + 1));
    else
        std::rotate(at(place), at(from), at(from + 1));
    if (tree_)
        tree_->order_stale_ = tree_->listeners_stale_ = true;
}

std::size_t Node::place() const {
    if (!parent_)
        return 0;
    const auto& all = parent_->children_;
    return static_cast<std::size_t>(std::ranges::find(all, this, &std::unique_ptr<Node>::get) -
                                    all.begin());
}

void Node::free_later() {
    if (freed_)
        return;
    assert(tree_ && "outside the tree its holder drops it");
    freed_ = true;
    tree_->freed_.emplace_back(this);
}

void Node::free_children() {
    for (const auto& child : children_)
        child->free_later();
}

// "../door/lock" goes to the parent, then to its child door, then to lock. An empty path gives the
// node itself; a missing name, or ".." above the root, gives null and ends the walk.
Node* Node::find(std::string_view path) const {
    const Node* at = this;
    while (!path.empty() && at) {
        const std::size_t end = path.find('/');
        const std::string_view step = path.substr(0, end);
        path = end == std::string_view::npos ? std::string_view() : path.substr(end + 1);
        if (step == "..") {
            at = at->parent_;
            continue;
        }
        const auto found = std::ranges::find_if(
            at->children_, [&](const auto& child) { return child->name_ == step; });
        at = found == at->children_.end() ? nullptr : found->get();
    }
    return const_cast<Node*>(at);
}

Node* Node::find_below(std::string_view name) const {
    for (const auto& child : children_) {
        if (matches_pattern(child->name_, name))
            return child.get();
        if (Node* found = child->find_below(name))
            return found;
    }
    return nullptr;
}

std::vector<Node*> Node::find_all_below(std::string_view name) const {
    std::vector<Node*> found;
    for (const auto& child : children_) {
        child->visit([&](Node& node) {
            if (matches_pattern(node.name_, name))
                found.push_back(&node);
        });
    }
    return found;
}

// The size is read anew each turn, so children that `call` appends are visited too. `call` must
// not destroy the node it is given, since its children are read next.
void Node::visit(const std::function<void(Node&)>& call) {
    call(*this);
    for (std::size_t i = 0; i < children_.size(); ++i)
        children_[i]->visit(call);
}

Node::Extras& Node::extras() {
    if (!extras_)
        extras_ = std::make_unique<Extras>();
    return *extras_;
}

void Node::join_group(std::string_view group) {
    if (in_group(group))
        return;
    extras().groups.emplace_back(group);
    if (tree_)
        tree_->groups_[std::string(group)].push_back(this);
}

void Node::leave_group(std::string_view group) {
    if (!in_group(group))
        return;
    std::erase(extras_->groups, group);
    // The entry exists here: joining inside the tree or entering it creates one, and emptied lists
    // stay in the map.
    if (tree_)
        std::erase(tree_->groups_.find(group)->second, this);
}

bool Node::in_group(std::string_view group) const {
    return extras_ && std::ranges::find(extras_->groups, group) != extras_->groups.end();
}

void Node::set_meta(std::string_view key, std::any value) {
    auto& all = extras().meta;
    const auto found = std::ranges::find(all, key, &std::pair<std::string, std::any>::first);
    if (found != all.end())
        found->second = std::move(value);
    else
        all.emplace_back(key, std::move(value));
}

// An empty std::any counts as no note. The pointer leads into the vector, so a later `set_meta`
// with a new key may leave it dangling.
const std::any* Node::meta(std::string_view key) const {
    if (!extras_)
        return nullptr;
    const auto& all = extras_->meta;
    const auto found = std::ranges::find(all, key, &std::pair<std::string, std::any>::first);
    return found != all.end() && found->second.has_value() ? &found->second : nullptr;
}

void Node::set_visible(bool visible) {
    if (visible_ == visible)
        return;
    visible_ = visible;
    update_shown();
    visible_set();
}

// If the result stays the same, nothing below can change either, so the walk stops: showing a
// child under a hidden parent ends here at once. Children signal before their parent, and outside
// the tree no signal goes out.
void Node::update_shown() {
    const bool shown = visible_ && (!parent_ || parent_->shown_);
    if (shown_ == shown)
        return;
    shown_ = shown;
    for (std::size_t i = 0; i < children_.size(); ++i)
        children_[i]->update_shown();
    if (tree_)
        shown_changed.emit(shown);
}

// The timer waits in the fresh list until a frame begins, so even a delay of zero does not ring in
// the current one.
Ticket Node::after(double delay_s, std::function<void()> call) {
    assert(tree_ && "time passes only inside the tree");
    auto timer = std::make_shared<Timer>(delay_s, false, std::move(call));
    tree_->add_job(tree_->timers_, *this, timer);
    return Ticket(timer);
}

Ticket Node::every(double interval_s, std::function<void()> call) {
    assert(tree_ && "time passes only inside the tree");
    auto timer = std::make_shared<Timer>(interval_s, true, std::move(call));
    tree_->add_job(tree_->timers_, *this, timer);
    return Ticket(timer);
}

std::shared_ptr<Tween> Node::tween() {
    assert(tree_ && "time passes only inside the tree");
    auto tween = std::make_shared<Tween>();
    tree_->add_job(tree_->tweens_, *this, tween);
    return tween;
}

Ticket Node::start(Sequence sequence) {
    assert(tree_ && "time passes only inside the tree");
    auto job = std::make_shared<SequenceJob>(std::move(sequence));
    // Listed before it begins, so that if its first stretch takes the owner out of the tree,
    // `end_jobs` finds it and stops it.
    tree_->add_job(tree_->sequences_, *this, job);
    job->begin();
    return Ticket(job);
}

void Node::start(Ticket& ticket, Sequence sequence) {
    ticket.stop();
    ticket = start(std::move(sequence));
}

void Node::defer(std::function<void()> call) {
    assert(tree_ && "frames end only inside the tree");
    tree_->defer(this, std::move(call));
}

void Node::set_process_priority(int priority) {
    priority_ = priority;
    if (tree_)
        tree_->order_stale_ = true;
}

void Node::hear_input() {
    hears_input_ = true;
    if (tree_)
        tree_->listeners_stale_ = true;
}

void Node::hear_unhandled_input() {
    hears_unhandled_ = true;
    if (tree_)
        tree_->listeners_stale_ = true;
}

void Node::enter(SceneTree& tree) {
    tree_ = &tree;
    tree.order_stale_ = true;
    tree.listeners_stale_ |= hears_input_ || hears_unhandled_;
    shown_ = visible_ && (!parent_ || parent_->shown_);
    if (extras_) {
        for (const std::string& group : extras_->groups)
            tree.groups_[group].push_back(this);
    }
    moved();
    entered();
    tree.node_added.emit(*this);
    // What `entered` added is inside already.
    for (std::size_t i = 0; i < children_.size(); ++i) {
        if (!children_[i]->tree_)
            children_[i]->enter(tree);
    }
}

void Node::become_ready() {
    for (std::size_t i = 0; i < children_.size(); ++i) {
        if (!children_[i]->ready_)
            children_[i]->become_ready();
    }
    // Set before `ready` is called, so a child added there is made ready at once by `insert`.
    // `was_ready_` survives leaving, so a node that comes back does not run `ready` a second time.
    ready_ = true;
    if (!std::exchange(was_ready_, true))
        ready();
}

void Node::leave() {
    for (std::size_t i = children_.size(); i-- > 0;) {
        if (i < children_.size() && children_[i]->tree_)
            children_[i]->leave();
    }
    leaving();
    leaving_tree.emit();
    SceneTree& tree = *tree_;
    tree.node_removed.emit(*this);
    // Comes after the callbacks, so that work started in `leaving` ends as well.
    if (has_jobs_)
        tree.end_jobs(*this);
    if (extras_) {
        for (const std::string& group : extras_->groups)
            std::erase(tree.groups_[group], this);
    }
    // `process_all` may be walking the list now, so the slot is emptied, not erased. The
    // comparison matters: a node not listed yet still has `order_` 0, which may be the root's
    // slot.
    if (order_ < tree.order_.size() && tree.order_[order_] == this)
        tree.order_[order_] = nullptr;
    tree.listeners_stale_ |= hears_input_ || hears_unhandled_;
    tree_ = nullptr;
    ready_ = false;
}

void Node::tell_moved() {
    moved();
    for (std::size_t i = 0; i < children_.size(); ++i)
        children_[i]->tell_moved();
}

// The whole branch loses its Refs before any of it is destroyed, so destructors meet no live
// handle to a node about to go.
void Node::expire_all() {
    expire();
    for (const auto& child : children_)
        child->expire_all();
}

bool Node::above(const Node& other) const {
    for (const Node* node = other.parent_; node; node = node->parent_) {
        if (node == this)
            return true;
    }
    return false;
}
