#pragma once

#include <vector>

#include "platform/base/random.h"
#include "platform/space/decal.h"

// Tears that swell at the crow's eyes, fall and leave marks that dry. A child of the crow.
class TearDrip final : public Node {
public:
    // 0 is none, 1 is much.
    void set_strength(float value, float seconds = 0.0f);
    [[nodiscard]] float strength() const { return strength_; }
    [[nodiscard]] bool is_crying() const;

    Signal<> stopped;  // the last mark has dried

    void process(double dt) override;

protected:
    void entered() override;

private:
    struct Drop {
        Ref<MeshNode> mesh;
        std::size_t eye;
        float age_s = 0.0f;
        Vec3 velocity;
        bool falling = false;
    };
    struct Mark {
        Ref<Decal> decal;
        float age_s = 0.0f;
    };
    struct Spot {
        Vec3 at, out;
    };
    [[nodiscard]] bool eyes_closed() const;
    [[nodiscard]] Spot eye_spot(std::size_t eye) const;
    [[nodiscard]] std::size_t pick_eye();
    [[nodiscard]] float floor() const;
    void spawn();
    void form(Drop& drop) const;
    bool fall(Drop& drop, float dt);  // true when it has landed
    void leave_mark(Vec3 at);
    void dry(float dt);

    Ref<SpaceNode> crow_;
    std::vector<Ref<MeshNode>> eyes_, closed_;
    float strength_ = 0.0f, wait_s_ = 0.0f;
    bool spell_ = false;  // some drop has come since it was last dry
    std::vector<Drop> drops_;
    std::vector<Mark> marks_;
    std::shared_ptr<Tween> fading_;
    Random random_;
};
