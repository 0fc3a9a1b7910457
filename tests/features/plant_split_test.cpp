/*
 * Checks how a model of many loose meshes is divided into single plants, each with a foot and its
 * parts. The first tests build small models from boxes, where the outcome can be worked out by
 * hand; the last takes the real planter and compares index counts before and after.
 */
#include "features/garden/plant_split.h"

#include <gtest/gtest.h>

#include "platform/space/mesh_shapes.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"

namespace {

struct SplitModel : testing::Test {
    // The node belongs to the model; the reference is returned so that a test can still move it.
    MeshNode& add(const char* name, Vec3 middle, Vec3 size) {
        auto& node = model.make<MeshNode>(name);
        node.set_mesh(make_box(size));
        node.set_position(middle);
        return node;
    }
    [[nodiscard]] static std::vector<std::string> names(const SplitPlant& plant) {
        std::vector<std::string> all;
        for (const SplitPlant::Part& part : plant.parts)
            all.push_back(part.name);
        return all;
    }

    SceneTree tree;
    // Built from the tree, so it has to be declared after it.
    SpaceNode& model = tree.root().make<SpaceNode>("Stage4");
};

}  // namespace

TEST_F(SplitModel, GivesEveryPieceToThePlantItBelongsTo) {
    const Vec3 small = Vec3::all(0.01f), stalk{0.01f, 0.1f, 0.01f};
    add("Shell_a", {0.1f, 0.0f, 0.0f}, small);
    // 0.115 less 0.1 is 1.5 cm, so both pieces count as one plant, whose foot lies midway at
    // 0.1075.
    add("Pod_b", {0.115f, 0.0f, 0.0f}, small);  // the same plant's: less than 2 cm on
    add("Pod_c", {-0.1f, 0.0f, 0.0f}, small);
    add("Stem_left", {-0.1f, 0.05f, 0.0f}, stalk);
    add("Stem_right", {0.1f, 0.05f, 0.0f}, stalk);
    // The second position replaces the first. Moved 5 mm to the right, the bar spans -0.095 to
    // 0.105 and reaches both stems, yet must go to the right plant.
    add("Far", {0.0f, 0.1f, 0.0f}, {0.2f, 0.004f, 0.004f}).set_position({0.005f, 0.1f, 0.0f});
    add("Floats", {0.06f, 0.3f, 0.0f}, small);
    const std::vector<SplitPlant> plants = split_plants(model, 0.02f);
    ASSERT_EQ(plants.size(), 2u);
    EXPECT_NEAR(plants[0].foot.x, -0.1f, 0.001f) << "from left to right";
    EXPECT_NEAR(plants[1].foot.x, 0.1075f, 0.001f);
    // The foot's height is the one handed to split_plants; without it, 0.03 is expected, as the
    // next test shows.
    EXPECT_FLOAT_EQ(plants[1].foot.y, 0.02f);
    EXPECT_EQ(names(plants[0]), (std::vector<std::string>{"Pod_c", "Stem_left"}));
    EXPECT_EQ(names(plants[1]),
              (std::vector<std::string>{"Shell_a", "Pod_b", "Stem_right", "Far", "Floats"}));
}

TEST_F(SplitModel, CountsTheFeetOfStemsWhereNoPeanutsShow) {
    EXPECT_TRUE(split_plants(model).empty());
    add("stem", {0.0f, 0.05f, 0.0f}, {0.004f, 0.1f, 0.004f});
    add("stem", {0.1f, 0.05f, 0.0f}, {0.004f, 0.1f, 0.004f});
    // Runs from 0.1 to 0.2 in height, while the two others start at 0, so it is no plant of its
    // own.
    add("stem", {0.05f, 0.15f, 0.0f}, {0.004f, 0.1f, 0.004f});  // a twig
    const std::vector<SplitPlant> plants = split_plants(model);
    ASSERT_EQ(plants.size(), 2u);
    EXPECT_NEAR(plants[0].foot.y, 0.03f, 0.0001f);
}

TEST_F(SplitModel, TakesThePlanterApartAndLosesNoTriangle) {
    auto& planter = tree.root().add(make_model("assets/generated/props/peanut_planter"));
    // Searched below the planter, because the fixture's own empty model is called Stage4 too.
    const auto* ripe = planter.find_below<SpaceNode>("Stage4");
    std::size_t before = 0, after = 0;
    for (Node* part : ripe->find_all_below("*")) {
        if (const auto* mesh = as<MeshNode>(part))
            for (const Surface& surface : mesh->mesh()->surfaces)
                before += surface.indices.size();
    }
    const std::vector<SplitPlant> plants = split_plants(*ripe);
    ASSERT_EQ(plants.size(), 3u);
    for (const SplitPlant& plant : plants) {
        EXPECT_GE(plant.parts.size(), 3u);
        // Only the first surface is counted, so each part has to carry its triangles there for the
        // sums to agree.
        for (const SplitPlant::Part& part : plant.parts)
            after += part.mesh->surfaces[0].indices.size();
    }
    EXPECT_EQ(after, before);
}
