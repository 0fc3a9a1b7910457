#pragma once

#include <gtest/gtest.h>

#include "features/crow_anim/crow_animator.h"
#include "platform/device/folders.h"
#include "platform/figure/skeleton.h"
#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"

// The real crow, alone on a floor, without a picture.
class CrowStage : public testing::Test {
protected:
    static constexpr float SCALE = 0.6f;

    CrowStage() {
        static const ModelRef model = read_model(data_path("assets/generated/crow.glb"));
        auto standing = std::make_unique<SpaceNode>();
        standing->set_scale(SCALE);
        auto figure = make_figure(model);
        figure->set_name("Model");
        standing->add(std::move(figure));
        anchor = &tree.root().make<SpaceNode>("CrowAnchor");
        standing->set_name("Crow");
        crow = &anchor->add(std::move(standing));
        animator = &crow->make<CrowAnimator>("CrowAnimator");
        animator->inserts_enabled = false;
    }

    // In frames of a sixtieth of a second.
    void run(float seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60.0f); ++frame)
            tree.frame(1.0 / 60.0);
    }
    // Runs until the condition holds; false when it never does within ten seconds.
    template <typename Condition>
    bool run_until(Condition reached) {
        for (int frame = 0; frame < 600 && !reached(); ++frame)
            tree.frame(1.0 / 60.0);
        return reached();
    }
    [[nodiscard]] Transform bone(std::string_view name) const {
        const Skeleton& skeleton = *animator->skeleton_node();
        return skeleton.bone_in_world(skeleton.rig().find(name));
    }

    SceneTree tree;
    SpaceNode* anchor;
    SpaceNode* crow;
    CrowAnimator* animator;
};
