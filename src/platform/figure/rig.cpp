/*
 * Keeps bones in an order where parents come first, so one pass forward places them all. `RigPose`
 * stores local poses and works out places in the figure only when `at` asks. Changes go through
 * `set_local`, which marks what has to be worked out again.
 */
#include "platform/figure/rig.h"

#include <algorithm>
#include <cassert>

Rig::Rig(std::vector<Bone> bones) : bones_(std::move(bones)) {
    rests_.reserve(bones_.size());
    for (const Bone& bone : bones_) {
        assert(bone.parent < static_cast<int>(rests_.size()) && "parents stand first");
        const Transform own = bone.rest.transform();
        rests_.push_back(bone.parent < 0 ? own : rests_[bone.parent] * own);
    }
}

namespace {

std::vector<Bone> bones_of(const ModelData& model, const Skin& skin) {
    std::vector<int> nodes = skin.joints;
    std::ranges::sort(nodes);  // in a model, parents stand before their children

    std::vector<Bone> bones;
    for (const int node : nodes) {
        // Searches only the bones added so far. Joints 5, 2, 3 are sorted to 2, 3, 5, and node 3
        // under node 2 gets parent 0. A bone whose parent node is no joint becomes a root.
        const auto parent = std::ranges::find(bones, model.nodes[node].parent, &Bone::node);
        bones.push_back(
            {.name = model.nodes[node].name,
             .parent = parent == bones.end() ? -1 : static_cast<int>(parent - bones.begin()),
             .rest = model.nodes[node].pose,
             .node = node});
    }
    return bones;
}

}  // namespace

Rig::Rig(const ModelData& model, const Skin& skin) : Rig(bones_of(model, skin)) {}

int Rig::find(std::string_view name) const {
    const auto found = std::ranges::find(bones_, name, &Bone::name);
    return found == bones_.end() ? -1 : static_cast<int>(found - bones_.begin());
}

int Rig::of_node(int node) const {
    const auto found = std::ranges::find(bones_, node, &Bone::node);
    return found == bones_.end() ? -1 : static_cast<int>(found - bones_.begin());
}

RigPose::RigPose(const Rig& rig) : rig_(&rig), placed_(rig.size()) {
    locals_.reserve(rig.size());
    for (int bone = 0; bone < rig.size(); ++bone)
        locals_.push_back(rig[bone].rest);
}

void RigPose::set_local(int bone, const Pose& pose) {
    locals_[bone] = pose;
    // Children stand later, so all from this bone on may be stale: with 10 known, setting bone 4
    // leaves 0 to 3 valid.
    known_ = std::min(known_, bone);
}

const Transform& RigPose::at(int bone) const {
    for (; known_ <= bone; ++known_) {
        const int parent = (*rig_)[known_].parent;
        const Transform own = locals_[known_].transform();
        placed_[known_] = parent < 0 ? own : placed_[parent] * own;
    }
    return placed_[bone];
}

void RigPose::place(int bone, const Transform& in_figure) {
    const int parent = (*rig_)[bone].parent;
    // Local poses are against the parent, so its place is taken out first.
    const Transform own = parent < 0 ? in_figure : at(parent).inverse() * in_figure;
    set_local(
        bone,
        {.position = own.origin, .rotation = own.basis.rotation(), .scale = own.basis.scale()});
}

void RigPose::turn(int bone, Quat by) {
    const int parent = (*rig_)[bone].parent;
    Pose own = locals_[bone];
    if (parent >= 0) {
        // `by` is given in the figure's space, while the local rotation is against the parent;
        // this carries it over.
        const Quat above = at(parent).basis.rotation();
        by = above.inverse() * by * above;
    }
    own.rotation = (by * own.rotation).normalized();
    set_local(bone, own);
}

void RigPose::turn_about(int bone, Quat by, Vec3 point) {
    // Must be read before `turn`, which makes the bone's place stale. A half turn about the y axis
    // through the origin takes a bone from (1, 0, 0) to (-1, 0, 0).
    const Vec3 wanted = point + by * (at(bone).origin - point);
    turn(bone, by);
    const int parent = (*rig_)[bone].parent;
    Pose own = locals_[bone];
    own.position = parent < 0 ? wanted : at(parent).inverse() * wanted;
    set_local(bone, own);
}
