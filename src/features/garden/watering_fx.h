#pragma once

#include <array>
#include <vector>

#include "features/garden/wet_soil.h"
#include "platform/base/random.h"
#include "platform/space/batch_node.h"
#include "platform/space/light.h"

struct Household;
class PouringCan;
class WateringMode;

// What watering looks like: the can, golden drops that fall and splash, earth that turns dark, and
// leaves that give way. When it is done, a band of gold runs through the wet earth.
class WateringFX final : public SpaceNode {
public:
    void bind(Household& gameplay);

protected:
    void process(double dt) override;

private:
    struct Spark {
        Vec3 at, speed;
        float life = 0.0f, size = 0.0f, gravity = 0.0f;
        float age = 0.0f;
    };
    struct Ring {
        Vec3 at;
        float age = 0.0f;
    };

    BatchNode* batch(const char* name, float shape);
    void splash(Vec3 at);
    void wet_earth(float dt);
    void paint_mask();
    void draw_drops();
    void draw_sparks(float dt);
    void draw_rings(float dt);
    void run_sweep(float dt);
    void nod(bool on);
    void move_leaves(float dt);

    Household* gameplay_ = nullptr;
    WateringMode* watering_ = nullptr;
    PouringCan* can_ = nullptr;
    BatchNode *drops_ = nullptr, *sparks_batch_ = nullptr, *rings_batch_ = nullptr;
    std::vector<Spark> sparks_;
    std::vector<Ring> rings_;
    Random random_;

    MaterialRef earth_look_;
    MaterialRef under_;  // what lay on the earth before
    Ref<MeshNode> earth_;
    TextureRef mask_;
    float painted_ = 0.0f;  // how wet the earth is on the mask
    std::array<float, WetSoil::QUARTERS> flashes_{};

    float sweep_s_ = -1.0f;  // since the band began to run
    int sweep_sparks_ = 0;
    PointLight* glow_ = nullptr;

    struct Leaf {
        Ref<MeshNode> mesh;
        std::size_t surface;
        MaterialRef look;
    };
    std::vector<Leaf> leaves_;  // those that wear a look of their own for now
    Vec3 spray_at_;
    float spray_ = 0.0f;
};
