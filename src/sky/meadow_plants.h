#pragma once

#include <vector>

#include "platform/space/batch_node.h"

// Plants grass and flowers on the meadow and round the house: the same ones on every start.
struct MeadowPlants {
    std::vector<BatchNode*> grass, flowers;  // in the order in which they were planted
    std::vector<BatchNode*> ring;            // those of both that stand round the house
    // Before the window, so seen only by who stands outside.
    BatchNode *ring_front = nullptr, *ring_band = nullptr;

    struct Materials {
        MaterialRef grass, flowers;
    };
    static MeadowPlants plant(Node& grass_into, Node& flowers_into, const Materials& materials,
                              bool low_quality);
};

namespace meadow {

// One thing drawn many times, with bounds set by hand.
BatchNode& batch(Node& parent, const std::string& name, MeshRef mesh, MaterialRef material,
                 const Box& bounds);
[[nodiscard]] MeshRef mesh_of(Surface surface);

}  // namespace meadow
