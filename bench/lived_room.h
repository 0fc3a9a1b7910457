#pragma once

#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"
#include "support/own_folder.h"

// The whole room on a phone held upright, half a second after it opened, without a picture.
class LivedRoom {
public:
    LivedRoom() {
        Arguments given;
        given.user_dir = folder.path;
        given.user = {"--qa", "--gameplay-qa"};
        set_arguments(given);
        tree.root().make<CanvasStage>("CanvasStage");
        tree.resize({900, 1950}, {900, 1950});
        room = &tree.root().add(make_main_scene());
        live(30);
    }
    void live(int frames = 1) {
        for (int i = 0; i < frames; ++i)
            tree.frame(1.0 / 60);
    }

    OwnFolder folder{"bench"};
    SceneTree tree;
    Node* room = nullptr;
};
