#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/base/random.h"
#include "platform/space/visual.h"

struct CrowZzzSettings {
    float spawn_interval_s = 1.2f;
    float run_pause_s = 1.4f;  // after three of them
    float lifespan_s = 4.6f;
    Vec3 origin{0.06f, 0.42f, 0.05f};  // where they begin without a head
    float rise_m = 0.32f, drift_m = 0.13f;
    float z_height_m = 0.085f;
};

// Three times "Z", small, medium, large, and then a pause: the crow sleeps. What has risen stays in
// the air, wherever the crow goes. Lengths are those of a crow of scale 1.
class CrowZzz final : public SpaceNode {
public:
    explicit CrowZzz(const CrowZzzSettings& settings = {}) : settings_(settings) {}

    void set_active(bool on);
    [[nodiscard]] bool active() const { return active_; }

    std::function<Vec3()> head_point;  // in the world

    void process(double dt) override;

private:
    struct Mark {
        Ref<MeshNode> mesh;
        float age_s;
        Vec3 start, side;  // in the world; the crow's left
        float crow, size, tilt;
    };
    void emit_mark(int step);
    void place(const Mark& mark) const;

    CrowZzzSettings settings_;
    bool active_ = false;
    float timer_s_ = 0.0f, gap_s_ = 0.0f;
    int run_ = 0;
    std::vector<Mark> marks_;
    Random random_;
};
