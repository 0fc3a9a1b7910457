#pragma once

#include <vector>

#include "platform/base/random.h"
#include "platform/space/batch_node.h"

class Button;
class Control;
struct Household;
class Label;
struct GardenResult;

// What golden water has done for the plant: gold winks among the leaves while the next harvest will
// bring more, and a peanut with as many pluses tells how much. Mint rises from a plant that grew.
class PotBoosts final : public SpaceNode {
public:
    static constexpr int MOST = 3;  // pluses
    static constexpr const char* SWITCH = "--boost";

    void bind(Household& gameplay);
    void toggle_tip();  // what the pluses mean

protected:
    void process(double dt) override;

private:
    struct Glint {
        Vec3 at;  // in the planter
        float age = 0.0f, life = 1.0f, phase = 0.0f;
        float there = 1.0f;  // falls to 0 once it is one too many
    };
    struct Mote {
        Vec3 at, speed;
        float age, life, size;
    };

    void add_badge();
    void count();
    void measure_leaves();
    void watered(const GardenResult& result);
    void draw_glints(float dt);
    void draw_motes(float dt);
    void place_badge();
    void pop_badge();
    [[nodiscard]] Vec3 any_leaf();

    Household* gameplay_ = nullptr;
    Control* place_ = nullptr;
    Button* badge_ = nullptr;
    Label* tip_ = nullptr;
    float tip_s_ = 0.0f;  // so long it still shows
    int forced_ = -1;     // so many pluses, whatever the garden holds
    BatchNode *glint_batch_ = nullptr, *mote_batch_ = nullptr;
    int pluses_ = 0;
    std::vector<Vec3> leaves_;  // points of them, in the planter
    std::vector<Glint> glints_;
    std::vector<Mote> motes_;
    float clock_s_ = 0.0f;
    Random random_;
};
