#include "features/window/curtain_wind.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "sky/outside_vista.h"

namespace {

constexpr float WIND_M = 0.02f;  // how far the cloth swings out of its mesh
constexpr float OPENS_S = 3.0f;
constexpr float OPEN_DEG[]{27.0f, -82.0f};  // left, right
constexpr float WIND_SHUT = 0.04f, WIND_OPEN = 0.35f;

void dress(Material& cloth) {
    cloth.set("paint_tex", cloth.parameters().texture("picture"));
    cloth.set_program("features/window_fx/curtain_cloth");
}

}  // namespace

void CurtainWind::ready() {
    outside_ = parent()->find<OutsideVista>("OutsideVista");
    hinges_ = {parent()->find_below<SpaceNode>("Hinge_left"),
               parent()->find_below<SpaceNode>("Hinge_right")};
    for (Node* node : parent()->find_all_below("Cloth_*")) {
        auto* cloth = as<MeshNode>(node);
        if (!cloth || !cloth->mesh())
            continue;
        for (const Surface& surface : cloth->mesh()->surfaces) {
            if (surface.material && surface.material_name == "CurtainCloth")
                dress(*surface.material);
        }
        cloth->set_bounds(cloth->mesh()->bounds().grown(WIND_M));
        cloth->set_instance("side", cloth->name() == "Cloth_left" ? -1.0f : 1.0f);
        cloths_.emplace_back(cloth);
    }
    show();
}

void CurtainWind::process(double dt) {
    if (!outside_)
        return;
    const bool dry = outside_->weather_mix().z < 0.2f && outside_->snowfall() < 0.2f;
    const float wanted = dry && outside_->night_amount() < 0.4f ? 1.0f : 0.0f;
    if (open_ == wanted)
        return;
    open_ = move_toward(open_, wanted, static_cast<float>(dt) / OPENS_S);
    show();
}

void CurtainWind::show() {
    const float eased = smoothstep(0.0f, 1.0f, open_);
    for (std::size_t side = 0; side < hinges_.size(); ++side) {
        if (hinges_[side])
            hinges_[side]->set_yaw(radians(OPEN_DEG[side] * eased));
    }
    for (const Ref<MeshNode>& cloth : cloths_) {
        if (cloth)
            cloth->set_instance("wind", lerp(WIND_SHUT, WIND_OPEN, eased));
    }
    if (outside_)
        outside_->set_window_open(eased);
}
