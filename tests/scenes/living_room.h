#pragma once

#include <cmath>

#include <gtest/gtest.h>

#include "features/crow/crow_behavior.h"
#include "features/gameplay/gameplay.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/sound/sound_system.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"

// The whole room of a new player, with its crow in it, which nobody asks to talk.
class LivingRoom : public testing::Test {
protected:
    LivingRoom() {
        Files().remove_all(user_path("profiles"));
        Arguments quiet = before;
        quiet.headless = quiet.tool_run = true;
        set_arguments(quiet);
        tree.resize({844.0f, 390.0f}, {844.0f, 390.0f});
        tree.root().make<CanvasStage>("CanvasStage");
        tree.root().add(make_main_scene());
        run(0.1);
        gameplay = tree.root().find_below<Gameplay>("Gameplay");
        tree.root().find_below("CrowAnchor")->find("Crow")->set_visible(true);
    }
    ~LivingRoom() override { set_arguments(before); }

    void run(double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 30.0); ++frame) {
            tree.frame(1.0 / 30.0);
            sound.update(1.0 / 30.0);
        }
    }
    template <typename Condition>
    bool within(double seconds, Condition condition) {
        for (double t = 0.0; t < seconds; t += 0.1) {
            if (condition())
                return true;
            run(0.1);
        }
        return condition();
    }

    const Arguments before = arguments();
    SoundSystem sound{{.pace = SoundOptions::Pace::FRAMES}};
    SceneTree tree;
    Gameplay* gameplay;
};
