#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/space/model_data.h"

struct Bone {
    std::string name;
    int parent = -1;  // stands earlier in the rig
    Pose rest;        // against its parent
    int node = -1;    // of the model
};

// The bones of a skinned figure and how it stands at rest.
class Rig {
public:
    explicit Rig(std::vector<Bone> bones);
    Rig(const ModelData& model, const Skin& skin);

    [[nodiscard]] int size() const { return static_cast<int>(bones_.size()); }
    [[nodiscard]] const Bone& operator[](int bone) const { return bones_[bone]; }
    [[nodiscard]] int find(std::string_view name) const;  // -1: it has none
    [[nodiscard]] int of_node(int node) const;            // -1: no bone
    [[nodiscard]] const Transform& rest(int bone) const {
        return rests_[bone];
    }  // in its own space

private:
    std::vector<Bone> bones_;
    std::vector<Transform> rests_;
};

// Where every bone stands now. What hangs on a bone moves with it.
class RigPose {
public:
    explicit RigPose(const Rig& rig);  // keeps a reference; starts at rest

    [[nodiscard]] const Rig& rig() const { return *rig_; }
    [[nodiscard]] const Pose& local(int bone) const { return locals_[bone]; }
    void set_local(int bone, const Pose& pose);

    // In the figure's own space.
    [[nodiscard]] const Transform& at(int bone) const;
    void place(int bone, const Transform& in_figure);
    // Both leave the bone's own scale alone; the first also leaves its place.
    void turn(int bone, Quat by);
    void turn_about(int bone, Quat by, Vec3 point);

private:
    const Rig* rig_;
    std::vector<Pose> locals_;
    // Worked out when asked for: all before `known_` are right, because parents stand first.
    mutable std::vector<Transform> placed_;
    mutable int known_ = 0;
};
