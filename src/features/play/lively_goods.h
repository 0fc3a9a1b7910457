#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/space/space_node.h"
#include "platform/tree/signal.h"

struct Household;
class OutsideWeather;
class PointLight;

// What the shop's small things do when they are touched: a duck rolls off and comes back, a bell
// rings, a globe turns. A lighthouse and a house shed a little light in the evening; a touch lights
// or darkens them until the next one.
class LivelyGoods final : public Node {
public:
    static constexpr const char* NODE = "LivelyGoods";
    struct Act;   // what a touch does
    struct Lamp;  // what shines

    void bind(Household& gameplay);
    bool touch(std::string_view id);  // false: it only stands there

    [[nodiscard]] bool still() const { return moves_.empty(); }

    Signal<const std::string&, float> hit;  // the sound it makes, how strongly

protected:
    void process(double dt) override;

private:
    static const Act ACTS[];
    static const Lamp LAMPS[];

    struct Move {
        const Act* act;
        Ref<SpaceNode> part;
        Transform rest;
        float s = 0.0f;
        float left_over = 0.0f;  // of the touch before; it fades
    };
    struct Light {
        const Lamp* lamp;
        Ref<PointLight> light;
        Ref<Node> flame;
        bool by_hand = false;
    };
    void start(const Act& act, SpaceNode& thing);
    static void place(const Move& move);
    void look_at_lamps();
    [[nodiscard]] SpaceNode* shown(std::string_view id) const;

    Household* gameplay_ = nullptr;
    Ref<Node> outside_;
    std::vector<Move> moves_;
    std::vector<Light> lights_;
    double look_left_s_ = 0.0;
    bool dark_ = false;
};
