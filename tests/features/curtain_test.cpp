/*
 * Blows a curtain in still air, rain and storm and checks that the cloth is drawn within the
 * bounds its node reports. Only the picture shows where the cloth really went, so the outermost
 * pixels that differ from the background are turned back into metres and compared with those
 * bounds.
 */
#include "features/window/curtain.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "features/window/curtain_styles.h"
#include "platform/device/window.h"
#include "platform/render/screen_image.h"
#include "platform/render/space_renderer.h"
#include "platform/space/model_node.h"
#include "platform/tree/scene_tree.h"

// Where it leaves them, neither the cloth nor its shadow is drawn again. Seen from the side, the
// room lies to the left.
TEST(CurtainTest, StaysWithinItsBoundsHoweverItBlows) {
    constexpr int SIDE = 256;
    // 3.2 m over 256 pixels makes 0.0125 m a pixel, which is also the slack in the comparisons
    // below.
    constexpr float HIGH_M = 3.2f, PIXEL_M = HIGH_M / SIDE;
    constexpr std::uint32_t CLOTH = 2;
    Window window;
    ASSERT_EQ(window.open("test", {SIDE, SIDE}, true), "");
    TextureStore textures;
    SpaceRenderer renderer(textures);
    SceneTree tree;
    auto& camera = tree.root().make<Camera>("Camera");
    camera.ortho_height = HIGH_M;
    camera.layers = CLOTH;
    camera.set_position({4.0f, 0.9f, 0.0f});
    camera.look_at({0.0f, 0.9f, 0.0f});
    SpaceNode& pair = tree.root().add(make_model("assets/generated/props/curtain_pair_02"));
    auto& cloth = *pair.find_below<MeshNode>("Cloth_right");
    cloth.set_layers(CLOTH);
    auto& curtain = pair.add(std::make_unique<Curtain>(pair, false));
    const auto linen = std::make_shared<Material>(CurtainStyle::PROGRAM);
    apply_curtain_style(*linen, CURTAIN_STYLES[0]);
    curtain.wear(linen, CURTAIN_STYLES[0]);
    curtain.set_amount(1.0f);

    const auto look = [&] {
        tree.frame(0.4);
        renderer.draw(SpaceWorld::main(tree), {.width = SIDE, .height = SIDE}, tree.time());
        const Image picture = read_screen(SIDE, SIDE);
        // If nothing is drawn, left stays at 256 and place gives -1.6 m; most then remains 0 and
        // the check on its growth fails.
        int left = SIDE, right = 0;
        for (int y = 0; y < SIDE; ++y) {
            for (int x = 0; x < SIDE; ++x) {
                // The corner pixel stands for the background, so the cloth must not reach it.
                // Three channels are compared and alpha is left out.
                if (!std::equal(picture.at(x, y), picture.at(x, y) + 3, picture.at(0, 0))) {
                    left = std::min(left, x);
                    right = std::max(right, x + 1);
                }
            }
        }
        // The camera looks along -x, so +z lies to the left: column 128 is z 0, and column 48 is
        // (128 - 48) * 0.0125 = 1 m.
        const auto place = [&](int x) { return static_cast<float>(SIDE / 2 - x) * PIXEL_M; };
        EXPECT_GE(place(right), cloth.global_bounds().min.z - PIXEL_M);
        EXPECT_LE(place(left), cloth.global_bounds().max.z + PIXEL_M);
        return place(left);
    };
    const Curtain::Air still, rain{.wind = 1.0f, .billow = 0.15f, .gust = 1.0f},
        storm{.wind = 2.2f, .billow = 0.35f, .gust = 1.8f, .storm_lift = 1.1f};
    float last = 0.0f;
    for (const Curtain::Air& air : {still, rain, storm}) {
        // Sixty steps of 1/15 s give the curtain four seconds to take up the new air before it is
        // measured.
        for (int i = 0; i < 60; ++i)
            curtain.hang(air, 1.0f / 15);
        float most = 0.0f;
        // Five pictures 0.4 s apart, as a single one might catch the cloth swinging back.
        for (int i = 0; i < 5; ++i)
            most = std::max(most, look());
        EXPECT_GT(most, last + 0.05f);
        last = most;
    }
}
