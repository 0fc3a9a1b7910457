/*
 * Checks the landscape outside the room: its noise, its ground, its plants and the mountains
 * around it. The first two tests ask plain functions for heights and densities at fixed points,
 * while the other two build whole nodes and walk through their copies and mesh points. The plants
 * are held against the same ground and house functions, so plants that no longer follow the ground
 * fail here.
 */
#include <gtest/gtest.h>

#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"
#include "sky/far_scenery.h"
#include "sky/meadow_distribution.h"
#include "sky/meadow_grid.h"
#include "sky/outside_vista.h"

using namespace meadow;

// The programs draw by the same lattice.
TEST(Meadow, HasTheSameLatticeEverywhere) {
    constexpr struct {
        Vec2 at;
        float value;
    } CASES[]{{{0, 0}, 0.0f},
              {{1, 0}, 0.257772f},
              {{0, 1}, 0.264012f},
              {{1, 1}, 0.156223f},
              {{-1, 0}, 0.083464f}};
    for (const auto& [at, value] : CASES) {
        EXPECT_NEAR(hash_value(at), value, 1e-6f);
        EXPECT_EQ(noise_value(at), hash_value(at));
    }
    // The middle of a cell is the mean of its four corners: (0 + 0.257772 + 0.264012 + 0.156223) /
    // 4 = 0.169502.
    EXPECT_NEAR(noise_value({0.5f, 0.5f}), 0.169502f, 1e-6f);
    EXPECT_NEAR(grass_density({0, -10}), 0.978f, 1e-3f);
    EXPECT_EQ(flower_density({0, -10}), 0.0f);
}

TEST(Meadow, GroundIsTheSurfaceOfItsMesh) {
    EXPECT_NEAR(ground_height(0, 0), -0.135f, 1e-3f);
    EXPECT_NEAR(ground_height(0, -4), raw_height(0, -4), 1e-6f);
    EXPECT_NEAR(ground_height(900, 50), ground_height(260, 50), 1e-5f);
    // Between the grid's corners it lies on the triangles, not on the waves.
    EXPECT_NEAR(ground_height(3, -145), (ground_height(0, -145) + ground_height(6, -145)) / 2,
                1e-5f);
}

TEST(Meadow, GrowsTheSameOnEveryStartAndLeavesTheHouseFree) {
    OutsideVista first, second;
    first.build();
    second.build();
    const auto each = [](const OutsideVista& outside, const auto& call) {
        for (const auto* batches : {&outside.plants().grass, &outside.plants().flowers}) {
            for (const BatchNode* batch : *batches)
                call(*batch);
        }
    };
    std::vector<Vec3> places;
    each(first, [&](const BatchNode& batch) {
        for (const BatchNode::Copy& copy : batch.copies()) {
            const Vec3 at = copy.place.origin;
            places.push_back(at);
            EXPECT_GE(house_gap(at.xz()), 0.08f) << batch.name();
            EXPECT_NEAR(at.y, ground_height(at.x, at.z), 1e-4f);
        }
    });
    EXPECT_GT(places.size(), 2000u);
    // `each` visits the grass before the flowers in both vistas, so one running index pairs their
    // copies. A changed order fails here just like a changed place.
    std::size_t i = 0;
    each(second, [&](const BatchNode& batch) {
        for (const BatchNode::Copy& copy : batch.copies())
            ASSERT_EQ(copy.place.origin, places[i++]);
    });
    first.find("Model")->visit([](Node& node) {
        if (const auto* mesh = as<MeshNode>(&node)) {
            EXPECT_FALSE(mesh->casts_shadow()) << "nothing out there may darken the room";
        }
    });
}

TEST(Mountains, CloseTheRingWithoutACrack) {
    const auto plain = std::make_shared<Material>();
    const FarScenery scenery({plain, plain, plain}, true, 0);
    for (const char* name : {"FarGrass", "MainRange", "FarRange"}) {
        const auto* range = scenery.find<MeshNode>(name);
        const std::vector<Vec3>& points = range->mesh()->surfaces[0].positions;
        const std::vector<Vec2>& uvs = range->mesh()->surfaces[0].uvs;
        Vec3 left;
        // The points must come row by row from u = 0 to u = 1, since `left` keeps the last point
        // seen with u = 0 and the end of the row is measured against it. Both are the same spot on
        // the ring, so a greater distance between them is a crack.
        for (std::size_t i = 0; i < points.size(); ++i) {
            if (uvs[i].x == 0.0f)
                left = points[i];
            if (uvs[i].x == 1.0f) {
                EXPECT_LT(distance(points[i], left), 0.05f) << name;
            }
            if (uvs[i].y == 0.0f) {
                EXPECT_LT(points[i].y, 0.0f) << "its foot lies below the ground";
            }
        }
    }
}
