/*
 * Turns the pose that the clips give into matrices for skinned meshes and into places for what
 * hangs on bones. A frame's process moves the mixer on at once and defers the rest; update_pose
 * then writes the pose, lets active modifiers change it, and hands it to the bone nodes and to the
 * palette that skinned meshes share. make_figure builds the tree and poses it once, so it is right
 * before its first frame.
 */
#include "platform/figure/skeleton.h"

#include "platform/figure/pose_modifier.h"

Skeleton::Skeleton(ModelRef model, const Skin& skin)
    : model_(std::move(model)),
      skin_(&skin),
      rig_(*model_, skin),
      clips_(model_, rig_),
      mixer_(clips_),
      pose_(rig_),
      palette_(std::make_shared<BonePalette>()) {
    for (const int joint : skin.joints)
        bones_.push_back(rig_.of_node(joint));
    palette_->joints.resize(bones_.size());
}

void Skeleton::process(double dt) {
    mixer_.advance(static_cast<float>(dt));
    defer([this] { update_pose(); });
}

void Skeleton::update_pose() {
    mixer_.write(pose_);
    for (const auto& child : children())
        if (auto* modifier = as<PoseModifier>(child.get()); modifier && modifier->active)
            modifier->modify(pose_);
    for (const auto& child : children())
        if (auto* hung = as<BoneNode>(child.get()))
            hung->follow(pose_);

    // The palette goes by the skin's joints, not by the rig's bones, so bones_ and inverse_binds
    // share one index. The revision rises after the matrices are written.
    for (std::size_t joint = 0; joint < bones_.size(); ++joint)
        palette_->joints[joint] = pose_.at(bones_[joint]) * skin_->inverse_binds[joint];
    ++palette_->revision;
    posed.emit();
}

std::unique_ptr<SpaceNode> make_figure(const ModelRef& model) {
    if (!model || model->skins.empty())
        return nullptr;
    auto figure = std::make_unique<SpaceNode>();
    figure->set_meta("source", model->path);
    const Skin& skin = model->skins.front();
    Skeleton& skeleton = figure->make<Skeleton>(skin.name, model, skin);

    std::vector<BoneNode*> hooks(static_cast<std::size_t>(skeleton.rig().size()));
    for (const ModelNode& node : model->nodes) {
        if (node.mesh < 0)
            continue;
        Node* above = &skeleton;
        if (const int bone = skeleton.rig().of_node(node.parent); bone >= 0 && node.skin < 0) {
            // Stiff meshes on one bone share a hook. It is a direct child of the skeleton, since
            // update_pose looks no deeper.
            BoneNode*& hook = hooks[static_cast<std::size_t>(bone)];
            if (!hook)
                hook = &skeleton.make<BoneNode>("At " + skeleton.rig()[bone].name, bone);
            above = hook;
        }
        MeshNode& mesh = above->make<MeshNode>(node.name);
        mesh.set_mesh(model->meshes[static_cast<std::size_t>(node.mesh)]);
        if (node.skin >= 0)
            mesh.set_bones(skeleton.palette());
        else
            mesh.set_transform(node.pose.transform());
    }
    skeleton.update_pose();
    return figure;
}
