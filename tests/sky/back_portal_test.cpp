/*
 * Puts a camera at four places in a room and checks from each whether the portal shows itself:
 * hidden where the look goes ahead, visible where it goes across or back.
 */
#include "sky/back_portal.h"

#include <gtest/gtest.h>

#include "platform/space/camera.h"
#include "platform/tree/scene_tree.h"

TEST(BackPortal, IsThereWhereverOneSeesTheOpenBack) {
    SceneTree tree;
    tree.resize({390, 844}, {390, 844});
    auto& camera = tree.root().make<Camera>("Camera");
    camera.make_current();
    const auto& portal = tree.root().add(std::make_unique<BackPortal>());
    const struct {
        const char* from;
        Vec3 eye, look;
        bool seen;
    } views[]{
        {"the seat", {0.0f, 1.46f, 1.8f}, {0.0f, 1.17f, 0.2f}, false},
        {"the seat, turned round", {0.0f, 1.46f, 1.8f}, {1.0f, 1.46f, 1.9f}, true},
        {"beside the window, across the room", {1.1f, 1.44f, -0.69f}, {0.0f, 0.85f, 0.27f}, true},
        {"above the desk, to the corner", {1.0f, 1.2f, 0.0f}, {-0.5f, 1.2f, -0.8f}, false},
    };
    for (const auto& [from, eye, look, seen] : views) {
        camera.set_global_transform(Transform::looking_at(eye, look));
        // The portal takes notice of the camera in a frame, so one has to run after each change of
        // view.
        tree.frame(1.0 / 60);
        EXPECT_EQ(portal.visible(), seen) << from;
    }
}
