#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>

#include "features/tea/tea_signals.h"
#include "platform/space/space_node.h"

class CameraRig;

// What the tea screen needs of the things that stand on the sill, and of the camera before them.

// The tea in one cup: a node below the cup's own.
class CupTea {
public:
    virtual ~CupTea() = default;
    virtual void add_flower(std::string_view kind, Vec2 spot) = 0;  // metres from the middle
    static constexpr float FLOWER_FALLS_S = 0.95f;
    // From above the rim: at the bottom of an empty cup nobody sees them.
    bool flowers_fall = false;

    // What it shall come to, 0 to 1; it gets there smoothly.
    float fill = 0.0f;
    float steam = 0.4f;
};

// Both cups and the pot, and all that one finger does with them.
class TeaTable : public SpaceNode {
public:
    static constexpr float POUR_BACK = 0.12f;  // metres from a cup to where the pot pours into it
    static constexpr float POT_SCALE = 0.82f;

    struct Layout {
        Vec3 crow_cup;  // from the player's cup, which stands at the table's origin
        float cup_scale = 1.0f, crow_cup_scale = 1.0f;
    };

    using SpaceNode::SpaceNode;

    [[nodiscard]] virtual TeaSessionSignals& signals() = 0;
    [[nodiscard]] virtual SpaceNode& cup(TeaCup which) = 0;
    [[nodiscard]] virtual SpaceNode& pot() = 0;  // the model, not what carries it
    [[nodiscard]] virtual Vec3 pot_centre() const = 0;

    // How the pot stands to pour into each cup, and where it rests. One that nobody holds goes
    // there at once.
    virtual void place_pot(const std::array<Transform, 2>& spots, const Transform& home) = 0;
    virtual void set_season(std::string_view season) = 0;

    // Points of the screen, in pixels.
    [[nodiscard]] virtual bool hit_pot(Vec2 point) const = 0;
    [[nodiscard]] virtual std::optional<TeaCup> cup_at(Vec2 point) const = 0;
    virtual void handle_input(const InputEvent& event) = 0;
    virtual void release() = 0;          // a carried pot glides home, a sip ends
    virtual void go_on(Vec2 point) = 0;  // with what was released, the finger is still there
    [[nodiscard]] virtual bool pot_held() const = 0;
    [[nodiscard]] virtual std::optional<TeaCup> pot_over() const = 0;

    [[nodiscard]] CupTea& tea(TeaCup which) { return *cup(which).first_below<CupTea>(); }
};

// The camera at the table: it glides there, follows the fingers, and glides back.
class TeaView {
public:
    virtual ~TeaView() = default;
    virtual void enter(CameraRig& rig, bool calm) = 0;  // holds the rig's pose from now on
    virtual void leave() = 0;
    virtual void step(float dt) = 0;
    [[nodiscard]] virtual bool gliding() const = 0;  // there or back

    virtual void begin_look(Vec2 point) = 0;
    virtual void look(Vec2 point) = 0;
    virtual void begin_pinch(float span, Vec2 middle) = 0;
    virtual void pinch(float span, Vec2 middle) = 0;
    virtual void wheel(float notches) = 0;  // up is nearer
};

// Who makes them.
struct TeaThings {
    std::function<std::unique_ptr<TeaTable>(const TeaTable::Layout&)> table;
    std::function<std::unique_ptr<SpaceNode>()> cup;  // one alone, with `CupTea` below it
    std::function<std::unique_ptr<TeaView>()> view;
};
