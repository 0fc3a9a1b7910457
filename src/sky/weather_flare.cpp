/*
 * Draws an additive flare on the window's glass, as strong as the sun is bright and near to the
 * glass on the screen. Each frame look() projects the sun and the four corners of the glass, hands
 * them to the material and returns the strength, by which process() shows or hides the quad.
 */
#include "sky/weather_flare.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "sky/atmosphere.h"
#include "sky/outside_vista.h"

namespace {

// The window's glass.
constexpr Vec3 MIDDLE{0.0f, 1.75f, -1.21f};
constexpr float HALF_WIDE = 1.13f, HALF_HIGH = 0.71f;
constexpr float SUN_FAR_M = 500.0f;
constexpr float UNSEEN = 0.002f;

}  // namespace

WeatherFlare::WeatherFlare(const Atmosphere& sky)
    : SpaceNode("WeatherFlare"),
      sky_(sky),
      quad_(&make<MeshNode>("Quad")),
      glass_(std::make_shared<Material>("features/window_fx/flare",
                                        DrawState{.blend = Blend::ADD, .faces = Faces::BOTH})) {
    quad_->set_mesh(make_quad({1.0f, 1.0f}, glass_));
    // The mesh is a unit quad at the origin, while look() gives the material the corners of the
    // glass, so the bounds have to name the glass.
    quad_->set_bounds(Box::around(MIDDLE, {2 * HALF_WIDE, 2 * HALF_HIGH, 0.02f}));
    quad_->set_casts_shadow(false);
    quad_->set_visible(false);
}

void WeatherFlare::process(double) {
    sun_ = look();
    quad_->set_visible(sun_ > UNSEEN);
    glass_->set("sun", sun_);
}

float WeatherFlare::look() {
    const Camera* camera = SpaceWorld::of(*this).camera();
    const auto* outside = parent()->find<OutsideVista>("OutsideVista");
    const Vec3 to_sun = sky_.sun_to();
    // A product, so any one factor at 0 puts the flare out: dim day, bad weather, a low sun or one
    // that is not towards -z. A sun with y 0.325 passes half of the height term.
    const float bright = outside ? smoothstep(0.75f, 1.0f, outside->daylight()) *
                                       (1.0f - outside->weather_mix().z) *
                                       smoothstep(0.2f, 0.45f, to_sun.y) *
                                       smoothstep(0.0f, 0.35f, -to_sun.z) * sky_.sun_day()
                                 : 0.0f;
    // Returning early leaves old values in the material, which does no harm as a strength of 0
    // hides the quad.
    if (!camera || bright <= UNSEEN)
        return 0.0f;
    const Vec2 view = tree()->content_size();
    // Measured from the camera, so that only the direction counts and walking about does not shift
    // the sun.
    const Vec3 sun = camera->global_position() + to_sun * SUN_FAR_M;
    if (camera->behind(sun))
        return 0.0f;
    const Vec2 sun_at = camera->project(sun) / view;
    Vec2 low{1e6f, 1e6f}, high{-1e6f, -1e6f};
    constexpr std::array CORNERS{std::pair{"c0", Vec2{-1, 1}}, std::pair{"c1", Vec2{1, 1}},
                                 std::pair{"c2", Vec2{1, -1}}, std::pair{"c3", Vec2{-1, -1}}};
    for (const auto& [name, corner] : CORNERS) {
        const Vec3 at = MIDDLE + Vec3{corner.x * HALF_WIDE, corner.y * HALF_HIGH, 0.0f};
        // A point behind the camera has no place on the screen, and one such corner would spoil
        // the whole shape.
        if (camera->behind(at))
            return 0.0f;
        const Vec2 seen = camera->project(at) / view;
        glass_->set(name, seen);
        low = min(low, seen);
        high = max(high, seen);
    }
    const float aspect = view.x / view.y;
    glass_->set("sun_at", sun_at * Vec2{aspect, 1.0f});
    glass_->set("aspect", aspect);
    // How far the sun is from the box round the glass, in parts of the screen, and 0 within it. A
    // sun at x 1.8 beside a box that ends at 0.8 is 1.0 away, which leaves half the strength.
    const float away = distance(sun_at, max(low, min(sun_at, high)));
    return bright * (1.0f - smoothstep(0.5f, 1.5f, away));
}
