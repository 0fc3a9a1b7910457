#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/space/space_node.h"

// Says of a thing what the crow can do with it. Unlike a `CrowSpot` it is nowhere to rest.
class ActivitySpot final : public SpaceNode {
public:
    static constexpr const char* GROUP = "mossglade_activity_spot";

    ActivitySpot() { join_group(GROUP); }

    std::string spot_id;
    std::string object_id;
    std::string surface = "desk";
    std::vector<std::string> activities;
};

// Where the crow stands to use a thing, what it looks at and what it touches: `CrowApproach`,
// `StudyLookAt` and `StudyContact`, below a prop whose front is its +z.
namespace station_anchors {

// A child of that path, else what its `Model` brings; null without either.
[[nodiscard]] SpaceNode* find(const SpaceNode& prop, std::string_view id);

// Marks the places that it lacks by the size of its meshes, and adds a `CrowSpot` that names its
// activities. Does nothing for a thing without any, and no more when asked again.
void install(SpaceNode& prop, std::string_view asset_id);
void install(SpaceNode& prop);  // its model's file is named after the asset

}  // namespace station_anchors
