#pragma once

#include <functional>

#include "features/entry/entry_moment.h"
#include "platform/canvas/control.h"

class Button;
class Camera;
class CanvasLayer;
class ColorBox;
class EntryStage;
class Label;
class Particles;
class PointLight;
class SpaceNode;
class SpaceView;
class TinBox;

// What the player sees of the arrival: the dark, the tin in a small world of its own, the light
// that comes out of it. It follows the moment that it is shown and decides nothing.
class EntryView final : public Node {
public:
    explicit EntryView(bool new_opening) : new_opening_(new_opening) {}

    void show(const EntryMoment& moment);
    // The picture of the box opens from the tin's mouth and lets the room through.
    void open_portal(float seconds, std::function<void()> done);

    Signal<const Pointer&> pointer_moved;
    Signal<> retry_pressed;

protected:
    void entered() override;
    void leaving() override;

private:
    void build_box();
    void find_mouth();
    void add_inner_light();
    void layout();
    void show_box();
    void pose_lid();
    void show_light();
    [[nodiscard]] float camera_height() const;  // metres that the near box's picture spans

    bool new_opening_;
    bool hides_room_ = false;
    EntryMoment now_;

    CanvasLayer* behind_ = nullptr;  // the talk
    ColorBox* dark_ = nullptr;
    Control* glow_ = nullptr;
    SpaceView* box_ = nullptr;

    Control* touch_ = nullptr;  // over it
    Control* light_ = nullptr;
    Label* hint_ = nullptr;
    Button* retry_ = nullptr;
    MaterialRef light_paint_;

    // In the box's own world.
    SpaceNode* group_ = nullptr;
    TinBox* tin_ = nullptr;
    SpaceNode* lid_ = nullptr;
    Camera* camera_ = nullptr;
    EntryStage* stage_ = nullptr;
    MaterialRef inner_glow_;
    PointLight* inner_light_ = nullptr;
    Particles* sparks_ = nullptr;

    Vec3 opening_at_{0.0f, 0.05f, 0.0f};  // the tin's mouth
    Vec3 hinge_;                          // from the lid's own place
    Vec2 mouth_{0.5f, 0.5f};              // on the screen, as a share of its size
};
