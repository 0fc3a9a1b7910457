#pragma once

#include <vector>

#include "platform/tree/node.h"

struct Household;
class MeshNode;
class SoftBeanbag;

struct BeanbagHandsTuning {
    double swipe_s = 0.26;         // a quicker touch may be a swipe,
    float swipe_pt = 40.0f;        // and is one from this way on
    float full_swipe_pt = 260.0f;  // this long it pokes with all its strength
    float least_poke = 0.25f;
    float first_press = 0.35f;
    float press_s = 1.1f;  // until a held finger has sunk in
};

// In the beanbag's close-up the player kneads it: a finger sinks in, a swipe sets it swaying, two
// fingers squeeze it.
class BeanbagHands final : public Node {
public:
    using Node::Node;
    void bind(Household& gameplay);

protected:
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    static constexpr int MOUSE = 99, NOBODY = -1;
    struct Finger {
        int index;
        Vec2 start, at;
        double down_s;
        Vec3 on_cloth;  // none(): beside it
    };

    [[nodiscard]] SoftBeanbag* focused();
    [[nodiscard]] Vec3 cloth_at(const SoftBeanbag& bag, Vec2 point) const;
    [[nodiscard]] Vec3 in_room(Vec2 way) const;  // a way across the screen, on the floor
    [[nodiscard]] float strength() const;
    [[nodiscard]] Finger* find_finger(int index);
    bool press(SoftBeanbag& bag, int index, Vec2 point);
    bool move(SoftBeanbag& bag, int index, Vec2 point);
    bool lift(SoftBeanbag& bag, int index);
    void let_go();

    BeanbagHandsTuning tuning_;
    Household* gameplay_ = nullptr;
    std::vector<Finger> fingers_;  // in the order they came down
    int pressing_ = NOBODY;
    bool squeezing_ = false;
    float pinch_from_ = 0.0f;
    double now_s_ = 0.0, pressed_s_ = 0.0;
};
