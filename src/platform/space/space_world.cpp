/*
 * Keeps the lists of what stands in a world and answers questions about them: what a ray hits,
 * which camera and environment hold, what changed since the last drawing. Nodes add themselves on
 * entering the tree and remove themselves on leaving, as the lists hold bare pointers. Changed
 * visuals wait in changes_, with listed_ as their mark, until take_changes() hands them over and
 * clears it.
 */
#include "platform/space/space_world.h"

#include <cmath>

#include "platform/tree/scene_tree.h"

double beat_at(double time_s) {
    constexpr double EARLY_S = 0.001;  // a frame that comes a little early still begins its beat
    // Beats last 0.2 s: 0.3995 s already counts as beat 2, while 0.398 s is still in beat 1.
    return std::floor((time_s + EARLY_S) / BEAT_S);
}

SpaceWorld& SpaceWorld::of(const Node& node) {
    auto* owner = node.first_above<WorldOwner>();
    return owner ? owner->own_world() : main(*node.tree());
}

SpaceWorld& SpaceWorld::main(SceneTree& tree) {
    using Shared = std::shared_ptr<SpaceWorld>;
    // The world hangs on the root as metadata, made at the first question, so each tree has its
    // own.
    auto world = tree.root().meta("space_world", Shared());
    if (!world)
        tree.root().set_meta("space_world", world = std::make_shared<SpaceWorld>());
    return *world;
}

PickHit SpaceWorld::pick(const Ray& ray, const PickQuery& query) const {
    PickHit nearest;
    float reach = query.reach;
    for (PickBox* box : boxes_) {
        if (!(box->layers & query.layers) || !box->visible_in_tree() ||
            std::ranges::find(query.except, box) != query.except.end())
            continue;
        if (const auto distance = box->hit(ray, reach)) {
            // The reach shrinks to each hit, so a later box must be nearer to replace it.
            reach = *distance;
            nearest = {box, ray.at(reach), reach};
        }
    }
    return nearest;
}

const Environment& SpaceWorld::environment() const {
    static const Environment plain;
    // The environment added last wins; when it leaves, the one before it holds again.
    return environments_.empty() ? plain : environments_.back()->environment;
}

std::vector<Visual*> SpaceWorld::take_changes() {
    for (Visual* visual : changes_) {
        visual->listed_ = false;
        visual->global_transform();  // only a known place reports its next change
    }
    return std::exchange(changes_, {});
}

void SpaceWorld::forget_drawn() {
    drawn.reset();
    // Those already listed are skipped, or they would stand in changes_ twice.
    for (Visual* visual : visuals_)
        if (!visual->listed_)
            mark(*visual);
}

void SpaceWorld::mark(Visual& visual) {
    visual.listed_ = true;
    changes_.push_back(&visual);
}

void SpaceWorld::add(Visual& visual) {
    visuals_.push_back(&visual);
    ++list_revision_;
}

void SpaceWorld::remove(Visual& visual) {
    std::erase(visuals_, &visual);
    // A visual may leave with a change still waiting; its pointer must not reach the next
    // take_changes().
    if (visual.listed_)
        std::erase(changes_, &visual);
    visual.listed_ = false;
    ++list_revision_;
}

void SpaceWorld::add(Camera& camera) {
    cameras_.push_back(&camera);
    // The first camera is taken without being asked for; later ones need set_camera(), or move up
    // when the current one leaves.
    if (!camera_)
        camera_ = &camera;
}

void SpaceWorld::remove(Camera& camera) {
    std::erase(cameras_, &camera);
    if (camera_ == &camera)
        camera_ = cameras_.empty() ? nullptr : cameras_.back();
}

void Light::entered() {
    world()->add(*this);
}

void Light::leaving() {
    world()->remove(*this);
}

void PickBox::entered() {
    world()->add(*this);
}

void PickBox::leaving() {
    world()->remove(*this);
}

std::optional<float> PickBox::hit(const Ray& ray, float reach) const {
    const Transform into = global_transform().inverse();
    const Box box = Box::around({}, size);
    const Vec3 from = into * ray.from;
    if (box.contains(from))
        return std::nullopt;
    // The ray is tested in the box's own space, where turns and scales drop out. A share of the
    // way is the same in both spaces, so it gives world metres: 0.25 of a reach of 40 is 10.
    const auto share = box.enter(from, into * ray.at(reach));
    return share ? std::optional(*share * reach) : std::nullopt;
}
