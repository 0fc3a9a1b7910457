#include "features/crow_anim/round_glyphs.h"

#include <cmath>
#include <vector>

#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"

namespace round_glyphs {

namespace {

// Half a circle's outline, from straight down (-90°) to straight up.
void add_arc(std::vector<Vec2>& outline, float radius, float middle, float from_deg, float to_deg) {
    constexpr int STEPS = 8;
    for (int i = 0; i <= STEPS; ++i) {
        const float angle = radians(lerp(from_deg, to_deg, static_cast<float>(i) / STEPS));
        outline.push_back({radius * std::cos(angle), middle + radius * std::sin(angle)});
    }
}

}  // namespace

const MeshRef& bang_mesh() {
    static const MeshRef mesh = [] {
        std::vector<Vec2> outline;
        add_arc(outline, 0.135f, -0.365f, -90.0f, 90.0f);  // the dot
        add_arc(outline, 0.1f, 0.04f, -90.0f, 0.0f);       // the bar, wider at its top
        add_arc(outline, 0.15f, 0.35f, 0.0f, 90.0f);
        return make_turned(outline, nullptr, 20);
    }();
    return mesh;
}

std::shared_ptr<Material> material(float alpha) {
    return Material::plain(WHITE.with_alpha(alpha), {.blend = Blend::ALPHA, .unshaded = true});
}

}  // namespace round_glyphs
