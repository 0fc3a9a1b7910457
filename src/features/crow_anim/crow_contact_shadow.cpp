/*
 * Keeps a soft dark decal on the ground beneath the crow. The factory finds the anchor and the
 * crow in the world, ready() sets up the decal with one shared picture, and process() then places
 * it from both transforms. Two rounded corrections, for the light's direction and for how upright
 * the body is, shift it sideways. The decal has to exist before the first process(), which uses it
 * without asking.
 */
#include "features/crow_anim/crow_contact_shadow.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/base/image.h"
#include "platform/base/numbers.h"
#include "platform/figure/skeleton.h"

namespace {

constexpr Vec2 SIZE{0.27f, 0.25f};  // metres under a crow of the scale below
constexpr float SCALE = 0.52f;
constexpr float ABOVE_M = 0.045f, BELOW_M = 0.03f;             // how far it reaches from the ground
constexpr std::array<std::uint8_t, 3> DARK{0x52, 0x32, 0x3E};  // shade here is rose, not grey
constexpr float OPACITY = 0.6f;
constexpr float FADE = 0.4f;
constexpr float LEANS_M = 0.032f;  // away from where the light comes in

TextureRef soft_dark() {
    constexpr int SIDE = 64;
    Image image(SIDE, SIDE);
    for (int y = 0; y < SIDE; ++y)
        for (int x = 0; x < SIDE; ++x) {
            // Pixel centres run from -0.984 to 0.984, so every border pixel has r above 0.95 and
            // alpha 0: no square edge shows on the ground.
            const Vec2 at =
                (Vec2{static_cast<float>(x), static_cast<float>(y)} + Vec2{0.5f, 0.5f}) /
                    (SIDE / 2.0f) -
                Vec2{1.0f, 1.0f};
            const float r = at.length();
            const float alpha = 1.0f - smoothstep(0.1f, 0.95f, r);
            std::uint8_t* pixel = image.at(x, y);
            std::ranges::copy(DARK, pixel);
            pixel[3] = static_cast<std::uint8_t>(std::lround(alpha * 255.0f));
        }
    return std::make_shared<Texture>(std::move(image));
}

}  // namespace

CrowContactShadow* CrowContactShadow::make(Node& world) {
    auto* anchor = world.find<SpaceNode>("CrowAnchor");
    if (!anchor)
        return nullptr;
    auto shadow = std::make_unique<CrowContactShadow>();
    shadow->set_name("CrowContactShadow");
    shadow->anchor_ = anchor;
    shadow->crow_ = anchor->find<SpaceNode>("Crow");
    return &world.add(std::move(shadow));
}

TextureRef CrowContactShadow::picture() {
    static const TextureRef soft = soft_dark();
    return soft;
}

void CrowContactShadow::ready() {
    dark_ = &Node::make<Decal>("Dark");
    dark_->set_top_level(true);
    dark_->set_picture(picture());
    dark_->set_color(WHITE.with_alpha(OPACITY));
    dark_->set_fades(FADE, FADE);
}

// In whole millimetres: the sun creeps, and what stands still is not drawn again.
Vec3 CrowContactShadow::lean() {
    if (!light_)
        light_ = parent()->find<SunLight>("LightingRig/WindowLight");
    if (!light_)
        return {};
    // Flattened only after normalizing, so a steep light leans the shadow less: at 60 degrees
    // below the horizon 0.032 m becomes 0.016 m.
    const Vec3 away = -light_->global_transform().basis.z.normalized().flat() * LEANS_M;
    return {std::round(away.x * 1000.0f) / 1000.0f, 0.0f, std::round(away.z * 1000.0f) / 1000.0f};
}

// 0 on its back: low as it is, it throws no shadow before it. In quarters, for it sways.
float CrowContactShadow::upright() {
    if (!skeleton_ && crow_)
        skeleton_ = crow_->first_below<Skeleton>();
    const int body = skeleton_ ? skeleton_->rig().find("body") : -1;
    if (body < 0)
        return 1.0f;
    // Taking out the rest pose leaves the body's own turn. Tilted by 40 degrees it gives 0.766,
    // which times 4 rounds to 3, so 0.75.
    const Transform turned = skeleton_->bone_in_world(body) * skeleton_->rig().rest(body).inverse();
    return std::round(4.0f * std::max(dot(turned.basis.y.normalized(), UP), 0.0f)) / 4.0f;
}

void CrowContactShadow::process(double) {
    if (!anchor_) {
        free_later();
        return;
    }
    dark_->set_visible(anchor_->visible_in_tree() && (!crow_ || crow_->visible_in_tree()));
    const float k = crow_ ? crow_->global_transform().basis.x.length() / SCALE : 1.0f;
    const Transform& place = anchor_->global_transform();
    const Vec3 ahead = place.basis.z.flat();
    // A crow facing straight up or down has no heading on the ground, and yaw falls back to 0.
    const float yaw = ahead.length() < 0.01f ? 0.0f : std::atan2(ahead.x, ahead.z);
    dark_->set_size({SIZE.x * k, (ABOVE_M + BELOW_M) * k, SIZE.y * k});
    // Raising the centre by 0.0075 makes the box reach from 0.03 below the anchor to 0.045 above
    // it, times k. The lean is added in world axes, so it does not turn with the crow.
    const Transform there{
        Quat::axis_angle(UP, yaw),
        place.origin + (lean() * upright() + UP * ((ABOVE_M - BELOW_M) / 2.0f)) * k};
    if (there != dark_->global_transform())  // laid anew only when it moved
        dark_->set_global_transform(there);
}
