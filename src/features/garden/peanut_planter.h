#pragma once

#include <array>

#include "platform/space/material.h"
#include "platform/space/space_node.h"

// The pot on the window sill. Its model holds the plant in every stage; one of them shows.
class PeanutPlanter final : public SpaceNode {
public:
    static constexpr int STAGES = 5;

    void show_growth(int stage, bool is_planted = true);

    void find_stages();  // again after its model was exchanged

    void come_up();  // slowly, to the size of the stage that it has just reached

    void set_glow(bool on, bool calm = false);  // it wants to be touched

    [[nodiscard]] int growth_stage() const { return growth_stage_; }
    [[nodiscard]] bool planted() const { return planted_; }
    [[nodiscard]] SpaceNode* stage_node(int stage) const { return stage_nodes_[stage]; }

    Signal<int, bool> presentation_changed;  // stage, planted

protected:
    void ready() override;

private:
    void refresh();

    std::array<SpaceNode*, STAGES> stage_nodes_{};  // parts of its own model
    MaterialRef glow_;                              // laid over all of its meshes
    std::shared_ptr<Tween> pulse_;
    int growth_stage_ = 0;
    bool planted_ = true;
};
