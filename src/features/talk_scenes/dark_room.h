#pragma once

#include <vector>

#include "platform/space/environment.h"
#include "platform/space/light.h"
#include "platform/space/visual.h"

class Camera;

// Turns the room to night for a scene: lights sink, what glows goes out, only the whites of the
// crow's eyes are left. Gives everything back at its end, however that comes.
class DarkRoom final : public Node {
public:
    void enter(float seconds = 1.2f, float depth = 1.0f);  // less than 1: dim
    void exit(float seconds = 1.0f);                       // and goes

    [[nodiscard]] std::vector<Vec2> eye_screen_points(const Camera& camera) const;
    [[nodiscard]] float darkness() const { return k_; }

    Signal<> entered_dark;
    Signal<> exited;

    void process(double dt) override;

protected:
    void entered() override;
    void leaving() override;

private:
    struct Dimmed {
        Ref<Light> light;
        float base, written;
    };
    struct Glowing {
        Ref<SpaceNode> thing;
        bool shown;
    };
    void collect(Node& world);
    void go(float to, float seconds);
    void arrive();
    void apply();
    void show_eyes(bool on);

    float k_ = 0.0f;  // 1 is dark
    float goal_ = 0.0f;
    Ref<EnvironmentNode> environment_;
    float ambient_base_ = 1.0f, ambient_written_ = 1.0f;
    std::vector<Dimmed> lights_;
    std::vector<Glowing> glowing_;
    std::vector<Ref<MeshNode>> eyes_;
    MaterialRef glow_;  // of the eyes: lids still cut it
    float eyes_glowed_ = 0.0f;
    std::shared_ptr<Tween> turning_;
};
