#pragma once

#include <array>
#include <optional>
#include <vector>

#include "features/crow/crow_stone_watch.h"
#include "platform/base/random.h"
#include "platform/space/environment.h"
#include "platform/space/light.h"
#include "platform/space/particles.h"

// A stone is made: motes come out of the counter, close in over the crow's head, and become a drop
// of amber that rings, and flies home. It only shows; whoever plays it forms the stones.
class StoneRitual final : public SpaceNode, public StoneRitualView {
public:
    static constexpr int MOTES = 12;
    static constexpr float LENGTH_S = 4.6f, AFTER_S = 1.6f;

    struct Place {
        Vec3 at;                   // where the stone forms
        float desk_height = 0.0f;  // of what lies below it
        Vec2 counter;              // on the screen
    };
    enum class Form { DROP, GEM };  // smooth and larger, or cut
    Form form = Form::DROP;         // before it plays
    void play(const Place& place, int stones);
    void skip();

    [[nodiscard]] float clock() const override { return t_; }
    [[nodiscard]] bool arrived() const override { return arrived_; }
    [[nodiscard]] std::optional<Vec3> stone() const override;
    [[nodiscard]] std::vector<Vec3> flying_motes() const override;
    [[nodiscard]] Vec3 center() const override { return center_; }

    Signal<> stone_arrived;  // once for each
    Signal<> finished;

protected:
    void process(double dt) override;
    void leaving() override { dim_room(1.0f); }

private:
    struct Mote {
        Vec3 start, bend, at;
        float angle, delay, seed;
        Particles* trail;
    };
    struct Extra {  // a further stone, which pops up like corn
        MeshNode* body;
        Vec3 speed;
        float delay;
        bool home = false;
    };
    struct Held {  // a light's strength; others may change it while the room is dim
        float full, shown;
        void dim(float& energy, float share);
    };
    struct Lit {
        Ref<Light> light;
        Held held;
    };

    void build();
    void add_trail(Mote& mote);
    void remember_lights();
    void dim_room(float share);
    void move_motes();
    void move_stone();
    void move_extras();
    void ring();
    [[nodiscard]] Vec3 before_camera(Vec2 screen, float metres) const;
    [[nodiscard]] float flash() const;
    [[nodiscard]] float size() const;  // of the grown stone, in metres

    Place place_;
    int stones_ = 1;
    Vec3 center_;
    float t_ = -1.0f;
    bool arrived_ = false, rung_ = false;
    std::array<Mote, MOTES> motes_{};
    BatchNode* sparks_ = nullptr;  // the motes, and the core that they become
    PointLight* warmth_ = nullptr;
    MeshNode *stone_ = nullptr, *ripple_ = nullptr;
    MaterialRef amber_, ring_;
    Particles* dust_ = nullptr;
    std::vector<Extra> extras_;
    std::vector<Lit> lights_;
    Ref<EnvironmentNode> painted_;  // the light that no lamp gives
    Held ambient_{1.0f, 1.0f};
    Random random_;
};
