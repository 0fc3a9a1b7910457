#pragma once

#include <string>
#include <vector>

#include "platform/space/visual.h"

// One of several plants that are modelled together, with meshes of its own. Places are the
// model's.
struct SplitPlant {
    struct Part {
        std::string name;
        MeshRef mesh;
        MaterialRef material, overlay;
        bool casts_shadow = true;
        std::uint32_t layers = LAYER_MAIN;
        Transform place;
    };
    Vec3 foot;  // on the earth
    std::vector<Part> parts;
};

// Takes a model apart into the plants that stand in it, from left to right. Their peanuts tell how
// many there are; what hangs together stays together, and a leaf goes with the stem it touches.
// Meshes are known by name: "shell" or "pod", "stem", and all others are leaves. Without the
// earth's height it is guessed from the roots.
std::vector<SplitPlant> split_plants(const SpaceNode& model, std::optional<float> earth = {});
