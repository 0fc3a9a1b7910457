/*
 * Holds the loose earth and the holes of a harvest while they last. Crumbs and puffs are plain
 * values with an age and a life, drawn through one batch each; a hole only points to a child node,
 * which clear_holes frees.
 */
#pragma once

#include <vector>

#include "platform/base/random.h"
#include "platform/space/batch_node.h"
#include "platform/space/light.h"

struct Household;
class HarvestPop;

// The earth answers a pulled plant: crumbs fly, dust rises, a hole stays until the crop is in; then
// the holes close in a warm glow.
class HarvestFX final : public SpaceNode {
public:
    static constexpr std::size_t MAX_CRUMBS = 40, MAX_DUST = 24;

    void bind(Household& gameplay);

    void pop(Vec3 at);
    // Has no effect without holes or while they are closing.
    void smooth();

    [[nodiscard]] std::size_t crumbs() const { return crumbs_.size(); }
    [[nodiscard]] std::size_t holes() const { return holes_.size(); }

protected:
    void process(double dt) override;

private:
    struct Crumb {
        Vec3 at, speed, size;
        Quat turn;
        Vec3 axis;
        float spin = 0.0f;
        Vec3 color;
        float age = 0.0f, life = 1.0f, floor = 0.0f;
        bool rests = false;
    };
    struct Puff {
        Vec3 at, speed;
        float age = 0.0f, life = 1.0f, size = 0.0f;
    };
    struct Hole {
        MeshNode* square;
        float age = 0.0f;
    };

    void fall(float dt);
    void drift(float dt);
    void keep_holes(float dt);
    void clear_holes();
    [[nodiscard]] float soil_height(float otherwise) const;
    [[nodiscard]] Vec3 any_way();  // level, length 1

    Household* gameplay_ = nullptr;
    BatchNode *crumb_batch_ = nullptr, *dust_batch_ = nullptr;
    PointLight* glow_ = nullptr;
    std::vector<Crumb> crumbs_;
    std::vector<Puff> dust_;
    std::vector<Hole> holes_;
    float since_pull_s_ = 0.0f;
    // Below 0: the holes are open or opening. From 0 on: seconds since smooth began to close them.
    float closing_s_ = -1.0f;
    Random random_;
};
