#pragma once

#include "platform/base/gradient.h"
#include "platform/base/noise.h"
#include "platform/base/random.h"
#include "platform/space/batch_node.h"

// How a swarm of small things lives. Metres and seconds.
struct ParticleLook {
    int count = 16;
    float life_s = 2.0f;
    float life_spread = 0.3f;  // share by which lives differ

    Vec3 box;                  // where they begin: anywhere in a box of this size
    std::vector<Vec3> points;  // or at one of these
    Vec3 direction = UP;
    float spread_deg = 20.0f;
    float speed_from = 0.1f, speed_to = 0.2f;
    Vec3 gravity;
    float drag = 0.0f;        // share of the speed lost in a second
    float turbulence = 0.0f;  // metres per second that the air adds
    float swirl_m = 0.3f;     // size of its eddies

    float size_from = 0.01f, size_to = 0.01f;
    Curve size_over_life;  // empty: always full
    Gradient color_over_life;
    float spin = 0.0f;   // radians per second, either way
    TextureRef picture;  // none: a soft round dot
    MeshRef mesh;        // instead of a picture that faces the camera
    Blend blend = Blend::ALPHA;
    float brightness = 1.0f;

    float before_s = 0.0f;     // begins as if it had run for so long
    bool once = false;         // a burst instead of a steady stream
    bool stays_behind = true;  // keeps its place in the world when the node moves on
};

class Particles : public BatchNode {
public:
    explicit Particles(ParticleLook look = {});

    [[nodiscard]] const ParticleLook& look() const { return look_; }
    void set_look(ParticleLook look);

    void set_emitting(bool on) { emitting_ = on; }  // those that live finish their lives
    [[nodiscard]] bool emitting() const { return emitting_; }
    void restart();                                  // a burst begins anew
    void set_share(float share) { share_ = share; }  // of the count, 0 to 1
    void set_speed(float speed) { speed_ = speed; }  // of time
    [[nodiscard]] int alive() const { return alive_; }

protected:
    void process(double dt) override;
    void ready() override;

private:
    struct Particle {
        Vec3 position, velocity;
        float age = 0.0f, life = 0.0f;  // life 0: not born
        float size = 0.0f, angle = 0.0f, spin = 0.0f;
    };
    void advance(float dt);
    void emit(Particle& particle);
    void show();

    ParticleLook look_;
    std::vector<Particle> particles_;
    Random random_;
    Noise air_;
    float due_ = 0.0f;
    double time_ = 0.0;
    float share_ = 1.0f, speed_ = 1.0f;
    int alive_ = 0, born_ = 0;
    bool emitting_ = true;
};
