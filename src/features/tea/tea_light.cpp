/*
 * Lights the table with two point lamps whose shared brightness eases towards strength. Each frame
 * places both around centre: one above it, the other on the camera's side. Once the brightness is
 * almost gone both are hidden and left where they are.
 */
#include "features/tea/tea_light.h"

#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"

namespace {

constexpr Color WARM{1.0f, 0.78f, 0.52f};
constexpr float EASE_PER_S = 0.8f;
constexpr float RADIUS_M = 0.35f;

struct Energy {
    float pool, fill;
};
constexpr Energy energy_of(TeaLight::Look look) {
    return look == TeaLight::Look::POOL ? Energy{0.6f, 0.35f} : Energy{0.25f, 0.7f};
}

}  // namespace

TeaLight::TeaLight(Look look) : look_(look) {
    set_top_level(true);
    const auto lamp = [this](const char* name, float range) {
        auto& made = make<PointLight>(name);
        made.color = WARM;
        made.range = range;
        made.attenuation = 1.6f;
        made.specular = 0.3f;
        made.set_visible(false);
        return &made;
    };
    pool_ = lamp("Pool", RADIUS_M);
    fill_ = lamp("Fill", 1.3f * RADIUS_M);
}

void TeaLight::process(double dt) {
    shown_ = move_toward(shown_, strength, EASE_PER_S * static_cast<float>(dt));
    const bool on = shown_ > 0.001f;
    pool_->set_visible(on);
    fill_->set_visible(on);
    if (!on)
        return;
    const Energy energy = energy_of(look_);
    pool_->energy = energy.pool * shown_;
    pool_->set_position(centre + Vec3{0.0f, 0.22f, 0.04f});
    const Camera* camera = world()->camera();
    Vec3 viewer = camera ? (camera->global_position() - centre).flat().normalized() : Vec3{};
    // A camera straight above gives no flat direction, nor does a missing one, so +z stands in.
    if (viewer == Vec3{})
        viewer = {0.0f, 0.0f, 1.0f};
    fill_->energy = energy.fill * shown_;
    // For a viewer at +z this is centre + (-0.06, 0.12, 0.26): nearer, higher and a little to the
    // viewer's left.
    fill_->set_position(centre + viewer * 0.26f + UP * 0.12f + cross(viewer, UP) * 0.06f);
}
