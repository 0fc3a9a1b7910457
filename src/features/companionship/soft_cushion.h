#pragma once

#include <memory>

#include "features/crow/neighbours.h"
#include "platform/space/visual.h"

// The crow's cushion: soft under a resting crow and under the player's hand.
class SoftCushion final : public SpaceNode, public RestingCushion {
public:
    static constexpr const char* ID = "cushion_nest_01";
    static constexpr const char* TOP = "RestTop";  // the middle of its upper side

    [[nodiscard]] bool occupied() const override { return occupied_; }
    void set_occupied(bool occupied) override;
    void set_compression(float amount);  // 0 to 1
    void pat() override;
    void reset_pose();

    Signal<float> compression_changed;

protected:
    void ready() override;

private:
    void settle(float amount);

    Ref<MeshNode> soft_;
    std::shared_ptr<Tween> patting_;
    bool occupied_ = false;
};
