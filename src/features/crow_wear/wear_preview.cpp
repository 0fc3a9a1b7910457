/*
 * Dresses a crow for display and places the camera by the slot of the thing it wears. The slot
 * picks a focus point in the crow's space, and the camera looks at it from a fixed direction,
 * mirrored by `side`.
 */
#include "features/crow_wear/wear_preview.h"

#include "features/crow_wear/crow_wardrobe.h"
#include "features/crow_wear/wearables.h"
#include "platform/space/camera.h"

namespace {

struct View {
    std::string_view slot;
    Vec3 focus;  // in the crow's space
    float side;
};
constexpr View VIEWS[] = {
    {"neck", {0.0f, 0.25f, 0.06f}, 1.0f},  // also for whatever has no view of its own
    {"hat", {0.0f, 0.34f, 0.03f}, 1.0f},
    {"body", {-0.02f, 0.22f, 0.08f}, -1.0f},
};
constexpr float AWAY_M = 1.2f;

}  // namespace

void wear_preview::dress(SpaceNode& crow, Camera& camera, const std::string& id) {
    crow.make<CrowWardrobe>("CrowWardrobe").wear(id);
    const Json* item = Wearables::find(id);
    // An unknown id or a slot without a view of its own stays with the first entry, so that one
    // must remain first.
    const View* view = VIEWS;
    for (const View& own : VIEWS)
        if (item && (*item)["slot"].to_text() == own.slot)
            view = &own;
    const Vec3 way = Vec3{0.5f * view->side, 0.32f, 0.85f}.normalized();
    camera.fov_deg = 30.0f;
    camera.set_global_transform(Transform::looking_at(crow.to_global(view->focus + way * AWAY_M),
                                                      crow.to_global(view->focus)));
}
