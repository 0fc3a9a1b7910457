#pragma once

#include <memory>
#include <string_view>

#include "platform/figure/clip_mixer.h"
#include "platform/space/visual.h"

// The bones of a figure in the world. When everything else of a frame has moved, its clips pose
// it, the modifiers among its children bend the pose in their order, and what hangs on its bones
// follows.
class Skeleton final : public SpaceNode {
public:
    Skeleton(ModelRef model, const Skin& skin);

    [[nodiscard]] const Rig& rig() const { return rig_; }
    [[nodiscard]] ClipLibrary& clips() { return clips_; }
    [[nodiscard]] ClipMixer& mixer() { return mixer_; }
    [[nodiscard]] const RigPose& pose() const { return pose_; }
    [[nodiscard]] Transform bone_in_world(int bone) const {
        return global_transform() * pose_.at(bone);
    }
    [[nodiscard]] std::shared_ptr<const BonePalette> palette() const { return palette_; }

    void update_pose();  // now, without waiting for the end of the frame

    Signal<> posed;

    void process(double dt) override;

private:
    ModelRef model_;
    const Skin* skin_;
    Rig rig_;
    ClipLibrary clips_;
    ClipMixer mixer_;
    RigPose pose_;
    std::vector<int> bones_;  // of the skin's joints
    std::shared_ptr<BonePalette> palette_;
};

// Stays at a bone of the skeleton that it is a child of, and takes its children along.
class BoneNode final : public SpaceNode {
public:
    explicit BoneNode(int bone) : bone_(bone) {}
    void follow(const RigPose& pose) { set_transform(pose.at(bone_)); }

private:
    int bone_;
};

// A skinned model with all its meshes: those that a skin bends, and stiff ones that hang on bones.
// The skeleton bears the model's name for it. Null when the model has no skin.
std::unique_ptr<SpaceNode> make_figure(const ModelRef& model);
