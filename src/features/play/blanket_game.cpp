/*
 * Finds the level rectangle that a blanket game is played on, brings the crow to it, and maps a
 * finger on the screen to a place on it; find_blanket() must come first, as the others use its box
 * and height.
 */
#include "features/play/blanket_game.h"

#include <algorithm>
#include <cmath>

#include "features/crow/crow_behavior.h"
#include "features/household/household.h"
#include "platform/space/camera.h"
#include "platform/space/model_node.h"
#include "platform/space/space_world.h"

namespace {

constexpr float EDGE_M = 0.03f;   // a finger's point stays so far inside the blanket
constexpr float LEVEL_M = 0.03f;  // above or below it the crow is somewhere else

}  // namespace

void BlanketGame::find_blanket() {
    const Vec3 crow = gameplay.behavior->position();
    Box cloth;
    if (const auto* blanket = gameplay.world->find<SpaceNode>("ActivityBlanket"))
        cloth = global_bounds_of(*blanket);
    if (cloth.empty())
        cloth = Box::around(crow, {0.6f, 0.0f, 0.4f});
    // The height is taken before the box shrinks; later only its x and z limits are used.
    height_ = cloth.max.y;
    blanket_ = cloth.grown(-EDGE_M);
}

bool BlanketGame::crow_is_there() {
    CrowBehavior& crow = *gameplay.behavior;
    // Asked first, so that repeated calls do not order a new walk while one is under way.
    if (crow.is_moving())
        return false;
    if (std::abs(crow.position().y - height_) < LEVEL_M)
        return true;
    crow.move_to(within({(blanket_.min.x + blanket_.max.x) / 2.0f, height_,
                         (blanket_.min.z + blanket_.max.z) / 2.0f}));
    return false;
}

Vec3 BlanketGame::within(Vec3 point) const {
    return {std::clamp(point.x, blanket_.min.x, blanket_.max.x), height_,
            std::clamp(point.z, blanket_.min.z, blanket_.max.z)};
}

Vec3 BlanketGame::on_blanket(Vec2 point) const {
    const Camera* camera = SpaceWorld::of(*gameplay.world).camera();
    if (!camera)
        return Vec3::none();
    const Ray ray = camera->ray(point);
    const float far = (height_ - ray.from.y) / ray.direction.y;
    // From 1 m above the blanket, a ray with a downward part of 0.5 meets it at 2. A level ray, or
    // one leading away from it, gives none; a hit past the border is drawn back to it by within().
    return std::abs(ray.direction.y) > 0.0001f && far > 0.0f ? within(ray.at(far)) : Vec3::none();
}
