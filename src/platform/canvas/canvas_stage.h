#pragma once

#include <string>
#include <vector>

#include "platform/canvas/control.h"

// Controls that lie together on the screen. Higher layers are drawn above and asked first.
class CanvasLayer : public Node {
public:
    enum class Unit {
        POINTS,   // as large on every screen: 44 are a fingertip
        READING,  // points that grow for players who have the system write larger
    };
    explicit CanvasLayer(int layer = 1, Unit unit = Unit::POINTS) : layer_(layer), unit_(unit) {}

    // The one that a node lies on; none in the 3D world and on textures.
    [[nodiscard]] static const CanvasLayer* of(const Node& node);

    void set_layer(int layer) { layer_ = layer; }
    [[nodiscard]] int layer() const { return layer_; }

    [[nodiscard]] Unit unit() const { return unit_; }
    [[nodiscard]] float scale() const;  // units of the screen's content that make one of its own
    [[nodiscard]] Vec2 room() const;    // the whole screen, in its own unit
    // For what a finger touches and a camera projects.
    [[nodiscard]] Vec2 from_screen(Vec2 at) const { return at / scale(); }
    [[nodiscard]] Vec2 to_screen(Vec2 at) const { return at * scale(); }

protected:
    void entered() override;

private:
    int layer_;
    Unit unit_;
};

// Everything on the screen: lays the layers out, draws them and hands on what the player does.
// The app adds one to the tree's root.
//
// A touch that began on a control stays with it until it lifts, wherever it goes; what begins
// beside all controls is left to the room. Where a press has taken its button away, a second tap
// reaches nobody: it was meant for the button.
class CanvasStage : public Node {
public:
    static CanvasStage* of(const Node& node);

    void draw(Canvas& canvas);
    void settle();  // places what waits for it, now
    // Draws the controls below a node that is no layer, in a room of this size.
    static void draw_below(Node& parent, Vec2 room, Canvas& canvas);

    // The topmost control that would hear a touch here.
    [[nodiscard]] Control* control_at(Vec2 point) const;

    // The control that this finger moves lets nothing around it take it over.
    [[nodiscard]] bool keeps_finger(int finger) const;

    void set_focus(Control* control);
    [[nodiscard]] Control* focus() const { return focus_.get(); }

protected:
    void entered() override;
    void process(double dt) override;

private:
    struct Hold {
        int finger;
        Ref<Control> control;
        bool kept;  // the room hears nothing of it
        Vec2 at;    // where it came down
    };
    struct LastPress {  // of a button
        Ref<Control> button;
        std::string name;
        Vec2 at;
        double lifted_s = -1.0;
    };

    [[nodiscard]] std::vector<CanvasLayer*> layers() const;
    static void settle_below(const Node& parent, Vec2 room);
    void hear(InputEvent& event);
    void hear_pointer(InputEvent& event, const Pointer& pointer);
    [[nodiscard]] bool taps_on(Vec2 point) const;
    void hover(Vec2 point);
    void set_hovered(Control* now);
    void draw_tooltip(Canvas& canvas) const;
    void hear_key(InputEvent& event);
    void leave_hidden();
    void next_focus(bool backwards);
    // To the control and on to its parents, until one keeps it.
    bool deliver(Control* control, InputEvent& event);

    std::vector<Hold> holds_;
    LastPress last_press_;
    Ref<Control> focus_, hovered_;
    float resting_s_ = 0.0f;  // the mouse, where it is
};
