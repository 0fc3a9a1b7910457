#pragma once

#include <string>
#include <vector>

#include "features/room_set/beanbag.h"
#include "platform/space/visual.h"

class BeanbagSounds;

// Makes a beanbag soft: it dents where it is pressed, holds a resting crow, wobbles when poked and
// settles in step with the crow's clips. Strengths run from 0 to 1, points are in the world.
class SoftBeanbag final : public Node, public Beanbag {
public:
    static constexpr const char* GROUP = "mossglade_beanbag";

    void setup(SpaceNode& piece);
    void set_colour(Color colour);  // of its cloth, and of the cloth in the shade
    [[nodiscard]] Color colour() const;

    [[nodiscard]] bool soft() const override { return bag_ && bag_->inside_tree(); }
    [[nodiscard]] MeshNode* cloth() const { return bag_.get(); }
    [[nodiscard]] Vec3 seat_point() const override { return on_bag({0.0f, 0.117f, 0.05f}); }
    [[nodiscard]] Vec3 back_point() const { return on_bag({0.0f, 0.18f, -0.025f}); }
    [[nodiscard]] Vec3 lip_point() const { return on_bag({0.0f, 0.125f, 0.11f}); }

    void play(const std::string& action) override;  // others than its own few are ignored
    void rest_at(Vec3 point, float weight) override;
    void rest_release() override;
    void press_at(Vec3 point, float strength = 1.0f);
    void release();
    void poke(Vec3 direction, float strength = 1.0f);
    void squeeze(float amount, Vec3 axis = {});

    void process(double dt) override;

private:
    struct Spring {
        float x = 0.0f, v = 0.0f, to = 0.0f;
        void step(float stiffness, float damping, float dt) {
            v += (stiffness * (to - x) - damping * v) * dt;
            x += v * dt;
        }
        [[nodiscard]] bool still(float slack) const {
            return std::abs(x - to) <= slack && std::abs(v) <= 2.0f * slack;
        }
    };
    [[nodiscard]] Vec3 on_bag(Vec3 point) const { return bag_ ? bag_->to_global(point) : Vec3{}; }
    void tell(const std::function<void(BeanbagSounds&)>& call) const;
    void follow_track(float dt);
    void show();
    [[nodiscard]] bool settled() const;

    Ref<MeshNode> bag_;
    MaterialRef cloth_;
    int track_ = -1;
    float track_s_ = 0.0f;
    Spring dent_, squash_, rest_;
    Vec3 sway_, sway_speed_;
    Vec3 drag_, drag_speed_, drag_to_;
    Vec3 press_at_{0.0f, 0.2f, 0.0f}, rest_at_{0.0f, 0.2f, 0.0f};
    Vec2 squeeze_axis_;
    bool pressing_ = false;
    float pressed_s_ = 0.0f;  // since the press last moved
};
