/*
 * Judges where a camera may stand to look at the crow, by running lines against the solids of the
 * room. Two tests look at the stretch before the lens, one counts hidden points of the crow's
 * body, and one looks for a narrow thing that ends just above its head. The search over angles
 * joins the lens test with the body test. Nothing is kept between calls, and a world without
 * RoomSolids counts as having nothing in the way.
 */
#include "features/crow_views/view_room.h"

#include <algorithm>

#include "platform/base/numbers.h"
#include "room/room_solids.h"

namespace {

// Whether a lens gets from there to there.
bool clear(const Node& world, Vec3 from, Vec3 to) {
    constexpr float LENS_M = 0.02f;
    auto* room = world.find<RoomSolids>("RoomSolids");
    return !room || !room->between(from, to, LENS_M);
}

}  // namespace

bool ViewRoom::free(const Node& world, Vec3 eye, Vec3 aim) {
    // The nearer half of the way must be open; what stands in the farther half is left to
    // shows_crow().
    return WALLS.contains(eye) && clear(world, eye, lerp(eye, aim, 0.5f));
}

bool ViewRoom::sees(const Node& world, Vec3 eye, Vec3 aim) {
    constexpr float BEFORE_M = 0.12f;
    return clear(world, eye, eye + (aim - eye).normalized() * BEFORE_M);
}

bool ViewRoom::shows_crow(const Node& world, Vec3 eye, Vec3 crow, float scale, int but) {
    constexpr Vec3 BODY[]{
        {0, 0.08f, 0}, {0, 0.16f, 0}, {0, 0.25f, 0}, {0.08f, 0.16f, 0}, {-0.08f, 0.16f, 0}};
    constexpr float SKIN = 0.05f;  // of the way: what the crow stands in is not before it
    auto* room = world.find<RoomSolids>("RoomSolids");
    if (!room)
        return true;
    const auto hidden = [&](Vec3 point) {
        // The line ends 5% short of the point: with the eye 2 m away, the last 0.1 m is not looked
        // at.
        return room->between(eye, lerp(crow + point * scale, eye, SKIN));
    };
    return std::ranges::count_if(BODY, hidden) <= but;
}

bool ViewRoom::crowned(const Node& world, Vec3 eye, Vec3 crow, float scale) {
    constexpr float CREST = 0.47f, HAND = 0.2f;    // times its scale: its top, and the air above
    constexpr float BEHIND_M = 1.8f, WIDE = 0.6f;  // a wall or a curtain is no crown
    auto* room = world.find<RoomSolids>("RoomSolids");
    if (!room)
        return false;
    const Vec3 aside = cross(crow - eye, UP).normalized() * (0.1f * scale);
    const auto behind = [&](float height) {
        std::vector<bool> hit(room->things().size());
        // Three lines side by side, 0.1 times the scale apart, go on from the crow away from the
        // eye.
        for (const float share : {-1.0f, 0.0f, 1.0f}) {
            const Vec3 from = crow + UP * (height * scale) + aside * share;
            const Vec3 to = from + (from - eye).normalized() * BEHIND_M;
            for (const RoomSolids::Solid& solid : room->solids())
                if (solid.box.enter(from, to))
                    hit[static_cast<std::size_t>(solid.thing)] = true;
        }
        return hit;
    };
    const std::vector<bool> low = behind(CREST), high = behind(CREST + HAND);
    for (std::size_t i = 0; i < low.size(); ++i) {
        // A thing counts when it is met at the crest but no longer a little higher, so its top
        // lies between the two heights.
        if (!low[i] || high[i])
            continue;
        // A thing may be made of several solids, so its width is taken from the box round them
        // all.
        Box all;
        for (const RoomSolids::Solid& solid : room->solids())
            if (solid.thing == static_cast<int>(i))
                all.add(solid.box);
        if (std::max(all.size().x, all.size().z) < WIDE)
            return true;
    }
    return false;
}

float ViewRoom::clear_yaw(const Node& world, Vec3 crow, float scale, float yaw,
                          const std::function<Vec3(float yaw)>& eye_at, const Search& search) {
    constexpr float STEP_DEG = 10.0f, STEP = radians(STEP_DEG);
    // Whole steps: 105 degrees gives 10 steps, so the search ends 100 degrees to either side.
    const int steps = static_cast<int>(search.most_deg / STEP_DEG);
    const Vec3 aim = crow + UP * (0.21f * scale);
    const float to_front = yaw > 0.0f ? -STEP : STEP;
    for (int step = 0; step <= steps; ++step) {
        // The side towards the front goes first at each distance: from 30 degrees it tries 30, 20,
        // 40, 10, 50 and so on.
        for (const float way : {to_front, -to_front}) {
            const float turned = yaw + way * static_cast<float>(step);
            const Vec3 eye = eye_at(turned);
            if (free(world, eye, aim) && shows_crow(world, eye, crow, scale, search.but))
                return turned;
        }
    }
    return yaw;
}
