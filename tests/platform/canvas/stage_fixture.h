#pragma once

#include <gtest/gtest.h>

#include "platform/canvas/canvas_stage.h"
#include "platform/device/device.h"
#include "platform/tree/scene_tree.h"

// A screen of 400 x 800 with one layer, touched as a player would.
class StageTest : public testing::Test {
protected:
    // The device is described and installed before the tree is sized or the stage made, so both
    // start out with this screen.
    StageTest() {
        Screen screen;
        screen.visible = false;  // a point is a unit
        stand_in.set_screen(screen);
        use_device(&stand_in);
        tree.resize({400.0f, 800.0f}, {400.0f, 800.0f});
        stage = &tree.root().make<CanvasStage>("stage");
        layer = &tree.root().make<CanvasLayer>("layer", 10);
    }

    // The body runs before the members are destroyed, so the global device is cleared while
    // stand_in still exists.
    ~StageTest() override { use_device(nullptr); }

    bool send(InputEvent::Kind kind, Vec2 at, bool pressed, int finger = 0, Vec2 velocity = {}) {
        InputEvent event;
        event.kind = kind;
        event.position = at;
        event.pressed = pressed;
        event.index = finger;
        event.velocity = velocity;
        if (kind == InputEvent::Kind::mouse_button)
            event.button = MouseButton::left;
        tree.dispatch(event);
        // Dispatch marks the event itself, so the answer is read from it afterwards.
        return event.handled;
    }
    bool press(Vec2 at, int finger = 0) { return send(InputEvent::Kind::touch, at, true, finger); }
    bool move(Vec2 to, int finger = 0, Vec2 velocity = {}) {
        return send(InputEvent::Kind::drag, to, false, finger, velocity);
    }
    // A lift is a touch that is no longer pressed; its finger must match the press it ends.
    bool lift(Vec2 at, int finger = 0) { return send(InputEvent::Kind::touch, at, false, finger); }
    void tap(Vec2 at) { press(at), lift(at); }
    void tap(const Control& control) {
        // The control's rectangle may be out of date after a change, so layout runs before the
        // centre is taken.
        stage->settle();
        tap(control.screen_rect().center());
    }

    void frames(int count) {
        for (int i = 0; i < count; ++i)
            tree.frame(1.0 / 60);
    }

    // Declared before the tree and so destroyed after it.
    Device stand_in;
    SceneTree tree;
    // Both point into the tree, which owns them, so they must not be deleted here.
    CanvasStage* stage;
    CanvasLayer* layer;
};
