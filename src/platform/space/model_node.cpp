/*
 * Turns the plain data of a model into a tree of nodes, and measures such trees. `make_model`
 * takes the data from the shared library and hands each root to `build`, which follows the child
 * numbers down and gives every node to its parent. The path is noted on the root alone, so
 * `source_of` climbs until it meets one. The bounds functions walk down instead, and differ just
 * in the space they measure in.
 */
#include "platform/space/model_node.h"

#include "platform/space/model_library.h"

namespace {

std::unique_ptr<SpaceNode> build(const ModelRef& model, int index) {
    const ModelNode& from = model->nodes[static_cast<std::size_t>(index)];
    std::unique_ptr<SpaceNode> made;
    if (from.mesh >= 0) {
        auto mesh = std::make_unique<MeshNode>();
        mesh->set_mesh(model->meshes[static_cast<std::size_t>(from.mesh)]);
        mesh->mesh()->read_again();  // who builds it may look at its points
        if (from.skin >= 0)
            mesh->set_meta("skin", from.skin);
        made = std::move(mesh);
    } else {
        made = std::make_unique<SpaceNode>();
    }
    made->set_name(from.name);
    if (from.skin < 0)  // a skinned mesh stands where its bones say
        made->set_transform(from.pose.transform());
    for (const int child : from.children)
        made->add(build(model, child));
    return made;
}

}  // namespace

std::unique_ptr<SpaceNode> make_model(const std::string& path) {
    auto root = make_model(models().get(path));
    // An empty root gets its note here too, as the other overload returns before it writes one.
    root->set_meta("source", path);
    return root;
}

std::unique_ptr<SpaceNode> make_model(const ModelRef& model) {
    auto root = std::make_unique<SpaceNode>("Model");
    if (!model)
        return root;
    root->set_meta("source", model->path);
    for (const int node : model->roots)
        root->add(build(model, node));
    return root;
}

std::string source_of(const Node& node) {
    for (const Node* at = &node; at; at = at->parent()) {
        if (const std::string source = at->meta("source", std::string()); !source.empty())
            return source;
    }
    return "";
}

Box bounds_below(const Node& node, const Transform& into) {
    Box box;
    // With the inverse of a node at x = 10 as `into`, an unturned mesh at x = 12 reaching from -1
    // to 1 counts as 1 to 3.
    if (const auto* visual = as<const Visual>(&node); visual && !visual->local_bounds().empty())
        box.add((into * visual->global_transform()) * visual->local_bounds());
    for (const auto& child : node.children()) {
        if (const Box below = bounds_below(*child, into); !below.empty())
            box.add(below);
    }
    return box;
}

Box bounds_of(const SpaceNode& node) {
    return bounds_below(node, node.global_transform().inverse());
}

Box global_bounds_of(const SpaceNode& node) {
    return bounds_below(node, {});
}
