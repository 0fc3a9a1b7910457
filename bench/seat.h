/*
 * Builds the main scene in a real window for benchmarks and steps it by hand. The constructor sets
 * the arguments before it starts a clock that moves by frames, then opens the window and fills the
 * tree. If the window fails to open, it stops there with the reason in problem and with room and
 * renderer null, so a caller checks problem first.
 */
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/window.h"
#include "platform/render/gl.h"
#include "platform/render/space_renderer.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"
#include "support/own_folder.h"

// The room upright on a phone, seen from the player's seat.
struct Seat {
    static constexpr int WIDTH = 300, HEIGHT = 650;

    explicit Seat(const std::vector<std::string>& more = {}) {
        Arguments given;
        given.tool_run = true;
        given.user_dir = folder.path;
        given.user = {"--qa", "--portrait"};
        given.user.insert(given.user.end(), more.begin(), more.end());
        set_arguments(given);
        Clock::start({.by_frames = true});
        problem = window.open("bench", {WIDTH, HEIGHT}, true);
        if (!problem.empty())
            return;
        tree.root().make<CanvasStage>("CanvasStage");
        tree.resize({WIDTH, HEIGHT}, {WIDTH, HEIGHT});
        room = &tree.root().add(make_main_scene());
        renderer = std::make_unique<SpaceRenderer>(textures);
    }
    void frame() {
        Clock::advance(1.0 / 30);
        tree.frame(1.0 / 30);
        renderer->draw(SpaceWorld::main(tree), {.width = WIDTH, .height = HEIGHT}, tree.time());
        // Waits until the GL has carried out the frame, so that a timing holds the drawing and not
        // just its queuing.
        glFinish();
    }

    // Members go in reverse order: the tree first, then the renderer before the textures it was
    // given, and the window after them.
    OwnFolder folder{"bench"};
    Window window;
    std::string problem;
    TextureStore textures;
    std::unique_ptr<SpaceRenderer> renderer;
    SceneTree tree;
    Node* room = nullptr;
};
