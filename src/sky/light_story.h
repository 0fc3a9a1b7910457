#pragma once

#include <vector>

#include "platform/space/batch_node.h"
#include "platform/space/light.h"
#include "sky/presets.h"

// How the day comes in through the window: shafts that stand in the air, dust that drifts in
// them, and a warm light that spills onto the desk. Drawn curtains take most of it.
class LightStory final : public SpaceNode {
public:
    explicit LightStory(const SunLight& sun);

    void apply_room(const Look::Room& room);
    void set_cover(float share);  // of the window, by curtains, 0 to 1

protected:
    void process(double dt) override;

private:
    struct Beam {
        MeshNode* mesh;
        MaterialRef look;
        float gain, width_m;
    };
    void apply();
    void drift(float air_s);
    void follow_sun();

    const SunLight& sun_;
    std::vector<Beam> beams_;
    BatchNode* dust_;
    MaterialRef dust_look_;
    float drifted_s_ = -1.0f;
    SpotLight* spill_light_;
    Vec3 beam_axis_;
    float spill_ = 0.0f, shafts_ = 0.0f, cover_ = 0.0f;
};
