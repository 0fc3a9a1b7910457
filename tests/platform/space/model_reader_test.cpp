/*
 * Writes small glTF models to a temporary folder and reads them back, whole, damaged or through
 * the library. leaf_file() puts the geometry and animation into one buffer, describes it with
 * views and accessors, and embeds it as base64 text, so that each model is a single file. The
 * numbers in the checks follow from that one leaf: its node tree, its three keys and its material.
 * Damaged files are made from the same text by a bad index or an early cut.
 */
#include <filesystem>
#include <fstream>

#include <gtest/gtest.h>

#include "platform/space/material.h"
#include "platform/space/model_data.h"
#include "platform/space/model_library.h"

namespace {

std::string base64(const std::string& bytes) {
    const char* letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string text;
    // Three bytes become four letters of 6 bits: "Man" is 77, 97, 110, which gives 19, 22, 5, 46
    // and so "TWFu". Missing bytes count as 0 and no "=" is written, so the length must be a
    // multiple of 3 for a correct result.
    for (std::size_t i = 0; i < bytes.size(); i += 3) {
        std::uint32_t group = 0;
        for (std::size_t k = 0; k < 3; ++k)
            group =
                group << 8 | (i + k < bytes.size() ? static_cast<unsigned char>(bytes[i + k]) : 0u);
        for (int k = 0; k < 4; ++k)
            text += letters[group >> (18 - 6 * k) & 63];
    }
    return text;
}

// A leaf on a two-boned stem. Its clip moves one bone with three keys and turns it with one.
std::string leaf_file(const std::string& indices = "0,1,2") {
    std::string bytes, views, accessors;
    int count = 0;
    // Adds one view and one accessor with the same number, so the order of the calls below sets
    // the numbers that the JSON refers to. The offset is taken before the bytes are appended.
    // Component type 5126 is float, and 5121 further down is an unsigned byte.
    const auto add = [&](std::vector<float> values, int width, const char* type) {
        const std::string comma = count++ ? "," : "";
        views += comma + R"({"buffer":0,"byteOffset":)" + std::to_string(bytes.size()) +
                 R"(,"byteLength":)" + std::to_string(values.size() * 4) + "}";
        accessors += comma + R"({"bufferView":)" + std::to_string(count - 1) +
                     R"(,"componentType":5126,"count":)" + std::to_string(values.size() / width) +
                     R"(,"type":")" + type + "\"}";
        bytes.append(reinterpret_cast<const char*>(values.data()), values.size() * 4);
    };
    add({0, 0, 0, 1, 0, 0, 0, 1, 0}, 3, "VEC3");     // 0 positions
    add({0, 1, 2}, 1, "SCALAR");                     // 1 times
    add({0, 0, 0, 0, 1, 0, 0, 4, 0}, 3, "VEC3");     // 2 moves
    add({0.5f}, 1, "SCALAR");                        // 3 one time
    add({0, 0, 0.7071068f, 0.7071068f}, 4, "VEC4");  // 4 one turn
    add({0, 0, 0, 0, 0, 1, 0, 0, 1}, 3, "VEC3");     // 5 blend shape
    views += R"(,{"buffer":0,"byteOffset":)" + std::to_string(bytes.size()) + R"(,"byteLength":3})";
    accessors += R"(,{"bufferView":6,"componentType":5121,"count":3,"type":"SCALAR"})";
    // Each index is a single digit and becomes one byte. They come last because their 3 bytes
    // would put any floats after them off a 4-byte boundary.
    for (char c : indices)
        if (c != ',')
            bytes += static_cast<char>(c - '0');
    // The 35 floats take 140 bytes and the indices 3, and (143 + 2) / 3 * 3 makes that 144.
    bytes.resize((bytes.size() + 2) / 3 * 3);  // so that the text needs no filling
    // Nodes are listed with children before parents: 0 is the tip, 1 the stem, 2 the root. A
    // reader that fills in parents while going through the list once would fail here.
    return R"({"asset":{"version":"2.0"},"scene":0,"scenes":[{"nodes":[2]}],"nodes":[
        {"name":"tip","translation":[0,2,0],"mesh":0},{"name":"stem","children":[0],"scale":[2,2,2]},
        {"name":"Leaf_01","children":[1]}],
        "materials":[{"name":"LeafLight","pbrMetallicRoughness":{"baseColorFactor":[0.5,0.5,0.5,1]},
        "extras":{"back_light":0.45}}],
        "meshes":[{"name":"blade","extras":{"targetNames":["Curl"]},
        "primitives":[{"attributes":{"POSITION":0},"indices":6,"material":0,"targets":[{"POSITION":5}]}]}],
        "skins":[{"name":"Bones","joints":[1,0]}],
        "animations":[{"name":"sway","channels":[{"sampler":0,"target":{"node":1,"path":"translation"}},
        {"sampler":1,"target":{"node":1,"path":"rotation"}}],
        "samplers":[{"input":1,"output":2},{"input":3,"output":4}]}],
        "accessors":[)" +
           accessors + R"(],"bufferViews":[)" + views + R"(],"buffers":[{"byteLength":)" +
           std::to_string(bytes.size()) + R"(,"uri":"data:application/octet-stream;base64,)" +
           base64(bytes) + "\"}]}";
}

class ModelReader : public testing::Test {
protected:
    ModelReader() { std::filesystem::create_directories(folder); }
    ~ModelReader() override { std::filesystem::remove_all(folder); }
    void save(const std::string& name, const std::string& text) {
        std::ofstream(folder / name) << text;
    }

    // Seed and test name are part of the path, so tests that run side by side do not delete each
    // other's files. It is set before the constructor's body creates the folder.
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() /
        ("models" + std::to_string(testing::UnitTest::GetInstance()->random_seed()) +
         testing::UnitTest::GetInstance()->current_test_info()->name());
};

}  // namespace

TEST_F(ModelReader, KeepsNamesPlacesAndTracksOfDifferentLengths) {
    save("leaf.gltf", leaf_file());
    std::string error;
    const ModelRef model = read_model(folder / "leaf.gltf", &error);
    ASSERT_TRUE(model) << error;

    const int stem = model->find_node("stem"), tip = model->find_node("tip");
    EXPECT_EQ(model->nodes[tip].parent, stem);
    // The tip sits 2 above the stem, and the stem's scale of 2 doubles that.
    EXPECT_EQ(model->rest(tip) * Vec3{}, (Vec3{0, 4, 0}));
    EXPECT_EQ(model->skins[0].joints, (std::vector{stem, tip}));

    const Mesh& mesh = *model->meshes[0];
    EXPECT_EQ(mesh.shape("Curl"), 0);
    EXPECT_EQ(mesh.surfaces[0].material_name, "LeafLight");
    // The file's linear 0.5 becomes 1.055 * 0.5^(1/2.4) - 0.055 = 0.735 in sRGB.
    EXPECT_NEAR(mesh.surfaces[0].material->color().r, 0.735f, 0.01f);  // files hold linear colours
    // The file has no normals, so this one is worked out from the triangle.
    EXPECT_EQ(mesh.surfaces[0].normals[0], (Vec3{0, 0, 1}));
    EXPECT_EQ(mesh.bounds(), (Box{{0, 0, 0}, {1, 1, 0}}));

    const Clip& sway = *model->find_clip("sway");
    EXPECT_FLOAT_EQ(sway.length, 2.0f);
    const NodeTracks& track = sway.nodes[0];
    EXPECT_EQ(track.node, stem);
    // Halfway between the keys 1 at 1 s and 4 at 2 s lies 2.5. Past the last key the value holds,
    // and the rotation's single key at 0.5 s, a quarter turn, holds for the whole clip.
    EXPECT_FLOAT_EQ(track.position.at(1.5f).y, 2.5f);
    EXPECT_FLOAT_EQ(track.position.at(9.0f).y, 4.0f);
    EXPECT_NEAR(track.rotation.at(1.5f).angle(), 1.5708f, 1e-3f);
}

TEST_F(ModelReader, SurvivesDamagedFiles) {
    // Index 7 points past the three corners, which must be caught while reading and not when the
    // mesh is drawn.
    save("corner.gltf", leaf_file("0,1,7"));
    save("half.gltf", leaf_file().substr(0, 600));
    save("empty.glb", "");
    for (const char* name : {"corner.gltf", "half.gltf", "empty.glb", "missing.glb"}) {
        std::string error;
        EXPECT_FALSE(read_model(folder / name, &error)) << name;
        EXPECT_NE(error.find(name), std::string::npos) << error;
    }
}

TEST_F(ModelReader, LibraryReadsAheadAndHandsOutOneCopy) {
    save("a.gltf", leaf_file());
    save("b.gltf", leaf_file());
    ModelLibrary library(folder);
    EXPECT_EQ(library.progress(), 1.0f);
    for (const char* path : {"a.gltf", "b.gltf", "missing"})
        library.request(path);
    // Asked for right after the request, so get() has to wait for a read that may still be going
    // on. A later get() must return the same model, not a second copy.
    const ModelRef a = library.get("a.gltf");
    ASSERT_TRUE(a);
    EXPECT_EQ(a, library.get("a.gltf"));
    EXPECT_FALSE(library.get("missing"));
    EXPECT_TRUE(library.get("b.gltf"));
    // A file that could not be read counts as done too, or a loading screen would wait for it
    // forever.
    EXPECT_EQ(library.progress(), 1.0f);
    EXPECT_GT(a->materials[0]->parameters().number("back_light"), 0.0f);
}
