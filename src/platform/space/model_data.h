#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/base/texture.h"
#include "platform/base/transform.h"
#include "platform/space/mesh.h"

// What a glTF file holds, with all its names: the game looks nodes, materials, bones, clips and
// shapes up by them. Bones are ordinary nodes that a skin lists.

// A place as the file gives it, because clips move its three parts apart from each other.
struct Pose {
    Vec3 position;
    Quat rotation;
    Vec3 scale = Vec3::all(1.0f);

    [[nodiscard]] Transform transform() const { return {rotation, position, scale}; }
    constexpr bool operator==(const Pose&) const = default;
};

struct ModelNode {
    std::string name;
    int parent = -1;  // a parent always stands before its children
    std::vector<int> children;
    Pose pose;
    int mesh = -1;
    int skin = -1;
};

struct Skin {
    std::string name;
    std::vector<int> joints;               // nodes
    std::vector<Transform> inverse_binds;  // model space to the joint's, one for each
};

// Keys of one part of one node. Each track has its own times; a still one has a key or two.
template <typename T>
struct Track {
    std::vector<float> times;  // seconds, rising
    std::vector<T> values;
    bool stepped = false;

    [[nodiscard]] bool empty() const { return times.empty(); }
    // Held before the first key and after the last.
    [[nodiscard]] T at(float time) const;
};

struct NodeTracks {
    int node = -1;
    Track<Vec3> position;
    Track<Quat> rotation;
    Track<Vec3> scale;
    std::vector<Track<float>> shapes;  // weights of the node's mesh
};

struct Clip {
    std::string name;
    float length = 0.0f;  // seconds
    std::vector<NodeTracks> nodes;
};

struct ModelData {
    std::string path;
    std::vector<ModelNode> nodes;
    std::vector<int> roots;
    std::vector<MeshRef> meshes;
    std::vector<std::shared_ptr<Material>> materials;
    std::vector<TextureRef> textures;
    std::vector<Skin> skins;
    std::vector<Clip> clips;

    [[nodiscard]] int find_node(const std::string& name) const;  // -1: none
    [[nodiscard]] const Clip* find_clip(const std::string& name) const;
    // From a node's own space to the model's, in the pose of the file.
    [[nodiscard]] Transform rest(int node) const;
};

using ModelRef = std::shared_ptr<const ModelData>;

// Where meshes come from, in the file's order.
struct ModelFile {
    std::string path;
    std::vector<std::weak_ptr<Mesh>> meshes;
};

// Reads a .glb or .gltf file. Safe on any thread. A broken file gives nothing and an error text.
ModelRef read_model(const std::string& file, std::string* error = nullptr);
