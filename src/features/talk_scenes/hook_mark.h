#pragma once

#include "platform/canvas/canvas_stage.h"
#include "platform/space/visual.h"

class CameraRig;
class RoomDirector;

// The "!" over the crow's head while it has something to tell. It stands in the room at the crow's
// own depth; a tap on it opens the talk.
class HookMark final : public CanvasLayer {
public:
    explicit HookMark(RoomDirector& director);

    [[nodiscard]] bool wanted() const;
    void set_shown(bool on);
    void on_pressed();  // also when the player taps the crow instead
    [[nodiscard]] bool shown() const { return shown_; }

    // Further reasons to stay away: an open panel, a close-up.
    std::function<bool()> allowed;
    bool reduce_motion = false;

    Signal<> tapped;

protected:
    void entered() override;
    void process(double dt) override;
    void input(InputEvent& event) override;

private:
    void place_glyph(Vec2 head);
    [[nodiscard]] CameraRig* rig() const;

    RoomDirector& director_;
    Control* area_ = nullptr;  // what a finger may hit; it carries the sign
    Ref<MeshNode> glyph_;
    std::shared_ptr<Material> paint_, rim_;
    std::shared_ptr<Tween> fade_;
    bool shown_ = false;
    double clock_s_ = 0.0;
    double words_s_ = 0.0;  // until the last words over the crow's head have faded

    struct Press {
        bool on = false, far = false;
        Vec2 point;
    };
    Press press_;
    bool touch_seen_ = false;  // mouse events are then only echoes
};
