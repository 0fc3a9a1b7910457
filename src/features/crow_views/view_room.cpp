#include "features/crow_views/view_room.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "room/room_solids.h"

bool ViewRoom::free(const Node& world, Vec3 eye, Vec3 aim) {
    constexpr float LENS_M = 0.02f;
    if (!WALLS.contains(eye))
        return false;
    auto* room = world.find<RoomSolids>("RoomSolids");
    if (!room)
        return true;
    const Vec3 halfway = lerp(eye, aim, 0.5f);
    return std::ranges::none_of(room->solids(), [&](const RoomSolids::Solid& solid) {
        return solid.box.grown(LENS_M).enter(eye, halfway).has_value();
    });
}
