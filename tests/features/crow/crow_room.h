/*
 * Sets up the crow for tests without the game around it: a room with its solids, an anchor that
 * holds the scaled figure and its animator, and the behaviour bound to both. Tests step the time
 * by hand in frames of a sixtieth of a second, so a wait is a number of frames and not a time on
 * the wall clock.
 */
#pragma once

#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "platform/device/folders.h"
#include "platform/figure/skeleton.h"
#include "platform/space/mesh_shapes.h"
#include "platform/tree/scene_tree.h"
#include "room/room_solids.h"

// The crow on an endless level floor at height 0, with blocks that a test puts there.
class CrowRoom : public testing::Test {
protected:
    using Kind = CrowLocomotion::Kind;

    CrowRoom() {
        // Read once and shared by the rooms of later tests in the same run.
        static const ModelRef model = read_model(data_path("assets/generated/crow.glb"));
        room = &tree.root().make<SpaceNode>("Room");
        room->add(std::make_unique<RoomSolids>());
        auto& anchor = room->make<SpaceNode>("CrowAnchor");
        anchor.set_scale(CrowBoxes::NOMINAL_SCALE);
        auto& figure = anchor.make<SpaceNode>("Crow");
        figure.add(make_figure(model)).set_name("Model");
        auto& animator = figure.make<CrowAnimator>("CrowAnimator");
        animator.inserts_enabled = false;
        crow = &room->add(std::make_unique<CrowBehavior>());
        crow->bind(anchor, animator);
        run(0.1f);
    }

    SpaceNode& block(Vec3 middle, Vec3 size) {
        auto& thing = room->make<SpaceNode>("Block");
        thing.join_group(RoomSolids::GROUP);
        thing.make<MeshNode>("Mesh").set_mesh(make_box(size));
        thing.set_position(middle);
        // With this frame the room has taken in the block before a test asks about it.
        tree.frame(1.0 / 60.0);
        return thing;
    }
    void run(float seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60.0f); ++frame)
            tree.frame(1.0 / 60.0);
    }
    // Until it stands still; false when it never does.
    bool settle() {
        // At most 1200 frames, which is 20 s.
        for (int frame = 0; frame < 1200 && crow->is_moving(); ++frame)
            tree.frame(1.0 / 60.0);
        return !crow->is_moving();
    }

    // Owns the nodes that room and crow point to, so the two are good for as long as it lives.
    SceneTree tree;
    SpaceNode* room;
    CrowBehavior* crow;
};
