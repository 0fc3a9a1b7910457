#pragma once

#include <memory>
#include <string>

#include "platform/space/model_data.h"
#include "platform/space/visual.h"

// Builds the nodes of a model under one root, with the file's names, places and looks. The root's
// note "source" holds the path that it came from. A missing model gives an empty root, so that the
// room stands whatever a file does; `models().exists` tells beforehand.
//
// A skinned mesh becomes a MeshNode that waits for `set_bones`; its note "skin" is the number of
// its skin in the model.
std::unique_ptr<SpaceNode> make_model(const std::string& path);
std::unique_ptr<SpaceNode> make_model(const ModelRef& model);
// Where a node, or the nearest above it that came from a file, has its source; "" for none.
[[nodiscard]] std::string source_of(const Node& node);

// The box around all meshes below a node, in the node's own space. Hidden ones count too.
[[nodiscard]] Box bounds_below(const Node& node, const Transform& into);
[[nodiscard]] Box bounds_of(const SpaceNode& node);         // in its own space
[[nodiscard]] Box global_bounds_of(const SpaceNode& node);  // in the world's
