#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "features/record_player/record_catalog.h"
#include "platform/space/camera.h"
#include "platform/space/space_node.h"

// What is seen of the turntable, and what lies under a finger on it. It moves the parts of the
// model beside it and plays nothing.
class RecordVisual final : public Node {
public:
    enum class Part { NONE, BODY, VOLUME, PLAY, NEXT };

    RecordVisual() : Node("Visual") {}
    void setup(SpaceNode& model, const RecordCatalog& catalog);

    [[nodiscard]] Part part_at(const Ray& ray) const;
    // Where the ray meets the volume's slot, 0 to 1; -1 when it misses the plane of the slot.
    [[nodiscard]] float volume_at(const Ray& ray) const;

    void set_volume_knob(float value);
    void set_spin_phase(float radians);
    struct ArmPose {
        float swing = 0.0f;  // 1 is over the record
        float lift = 0.0f;
    };
    void set_arm_pose(ArmPose pose);
    [[nodiscard]] ArmPose arm_pose() const { return arm_; }
    void set_switch(bool on);
    void press_key(Part key);
    void set_paused(bool paused);  // the key stays a little lower
    // The record itself, while it is changed: 1 is its size, 0.01 nothing.
    void set_record_size(float size);

    // The sleeve in the lid sinks and comes back with the new front. False for an unknown style.
    bool set_selected_style(std::string_view id);

    // Where the parts are; null when the model lacks one.
    [[nodiscard]] SpaceNode* anchor(std::string_view name) const;

    Signal<> arm_down, arm_up;

private:
    struct Key {
        Ref<SpaceNode> node;
        Vec3 top;
        float rest_m = 0.0f, dip_m = 0.0f;  // below it
    };
    static void place(const Key& key);
    void show_sleeve();
    void show_cover(std::string_view style);

    Ref<SpaceNode> model_;
    const RecordCatalog* catalog_ = nullptr;
    Ref<SpaceNode> platter_, arm_yaw_, arm_lift_, switch_, knob_, sleeve_;
    Vec3 knob_rest_, sleeve_rest_;
    Key play_key_, next_key_;
    MaterialRef cover_, label_;
    ArmPose arm_;
    bool needle_down_ = false;
    std::string selected_, shown_;
    std::shared_ptr<Tween> sleeve_move_;
};
