/*
 * Turns the camera to the floor while a floor-only thing is placed, by focusing on an anchor node
 * that lives from begin() to end().
 */
#include "features/edit_mode/floor_view.h"

#include "features/household/household.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/placement.h"

namespace {

constexpr Vec3 MIDDLE{0.0f, 0.0f, 1.25f}, SEEN{2.8f, 0.2f, 2.1f}, FROM{0.0f, 1.5f, 1.0f};
constexpr const char* FLOOR = "floor_room";
constexpr Vec2 FIRST_PLACE{0.0f, -0.6f};  // on the floor, in the view's middle

}  // namespace

bool FloorView::begin(Household& gameplay) {
    Placement& placement = *gameplay.placement;
    const auto* thing = placement.thing(placement.selected_id);
    // A set anchor_ means the view is on already. The lists must be equal, so a thing allowed on
    // the floor and elsewhere is left out.
    if (anchor_ || !thing ||
        thing->rule->allowed_surface_kinds != std::vector<std::string>{"floor"})
        return false;
    anchor_ = &gameplay.world->make<SpaceNode>("FloorView");
    anchor_->set_position(MIDDLE);
    InspectionTarget view;
    view.target_id = "floor_placement_view";
    view.bounds_size = view.framing_size_override = SEEN;
    view.view_direction = FROM;
    gameplay.inspection->rig().focus_target(view, *anchor_);
    // A thing with a placement keeps it; a new one starts where it can be seen.
    if (!thing->placement)
        placement.set_candidate(
            placement.evaluate({.id = thing->id, .surface_id = FLOOR, .uv = FIRST_PLACE}));
    return true;
}

void FloorView::end(Household& gameplay) {
    if (!anchor_)
        return;
    if (gameplay.inspection->active_id.empty())  // else a close-up has taken over
        gameplay.inspection->rig().return_to_room();
    // Clearing the anchor lets begin() work again.
    anchor_->free_later();
    anchor_ = nullptr;
}
