/*
 * Covers the surfaces that a thing may use with small coloured squares, one for each point tried,
 * and logs how many there are of each kind. `show` asks `evaluate` about the middle of each cell
 * and gathers the squares in a single mesh. Where the answer is READY, `closed_by` also sets the
 * thing there for a moment, lets the solids look again, tries the ways that were open, and puts it
 * back. `ways` must be filled before `show`, and the picture stays as it was until `show` is
 * called again.
 */
#include "room/placement_map.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "room/placement.h"
#include "room/room_solids.h"

namespace {

using Reason = PlacementEvaluation::Reason;

constexpr float CELL_M = 0.03f, LIFT_M = 0.006f;
// Trying the ways means moving the thing and looking at the solids twice, so it is done once for a
// square of 6 by 6 cm.
constexpr int BLOCK = 2;  // so many cells wide and deep share one look at the ways
constexpr Color CLOSES_A_WAY = Color::hex(0x3a3a44);

struct Shade {
    Reason reason;
    Color color;
    const char* name;
};
// A reason that is not listed leaves its cells uncoloured and uncounted. The log at the end looks
// names up here without a test, which works because only listed reasons are counted.
constexpr Shade SHADES[]{
    {Reason::READY, Color::hex(0x58c472), "green"},
    {Reason::EDGE, Color::hex(0xf0c93c), "yellow"},
    {Reason::TOO_CLOSE, Color::hex(0xe2553f), "red"},
    {Reason::KEEP_PLANTER_TIN, Color::hex(0x9a5fc0), "violet"},
    {Reason::ACTIVITY_AREA, Color::hex(0x4d8fe0), "blue"},
    {Reason::BLOCKED_FURNITURE, Color::hex(0x8a5a3a), "brown"},
    {Reason::SHELF_HEIGHT, Color::hex(0xf08a3c), "orange"},
    {Reason::CROW_NEAR, Color::hex(0xf27fb2), "pink"},
    {Reason::CROW_RESTS, Color::hex(0xf27fb2), "pink"},
    {Reason::ALREADY_OBJECT, Color::hex(0x3fb3b0), "teal"},
};

}  // namespace

PlacementMap::PlacementMap(const Placement& placement) : placement_(placement) {
    set_name(NODE);
    set_casts_shadow(false);
}

// The one that was closed last is asked first: it is often the same next door.
const PlacementMap::Way* PlacementMap::closed_by(SpaceNode& thing, const PlacementEvaluation& there,
                                                 std::vector<const Way*>& open) const {
    // Expects the room to have its solids and `there` to have a transform.
    auto* solids = placement_.parent()->find<RoomSolids>("RoomSolids");
    const Transform before = thing.transform();
    thing.set_position(there.transform->origin);
    thing.set_rotation(there.transform->basis.euler());
    // The ways are judged by the solids, which must first learn of the new place.
    solids->look_again();
    const auto closed = std::ranges::find_if(open, [](const Way* way) { return !way->open(); });
    // Moves the closed way to the front and keeps the order of the others: a, b, c with c closed
    // becomes c, a, b. `closed` now points at another way, but still not at the end, so the test
    // below holds.
    if (closed != open.end())
        std::rotate(open.begin(), closed, closed + 1);
    thing.set_transform(before);
    // Once more, or the solids would go on as if the thing stood at the point that was tried.
    solids->look_again();
    return closed != open.end() ? open.front() : nullptr;
}

void PlacementMap::show(const std::string& id) {
    id_ = id;
    const auto* thing = placement_.thing(id);
    set_visible(thing != nullptr);
    if (!thing)
        return;
    auto mesh = std::make_shared<Mesh>();
    Surface& cells = mesh->surfaces.emplace_back();
    cells.material = Material::plain(
        WHITE.with_alpha(0.62f), {.blend = Blend::ALPHA, .faces = Faces::BOTH, .unshaded = true});
    std::map<Reason, int> counts;
    std::vector<const Way*> open;
    for (const Way& way : ways) {
        // A way that is closed already cannot be blamed on this place, and the thing's own ways
        // move along with it.
        if (way.who != id && way.to != id && way.open())
            open.push_back(&way);
    }
    std::map<const Way*, int> closed;
    std::map<std::tuple<const void*, int, int>, const Way*> looked_at;
    for (const auto& surface : placement_.surfaces) {
        if (!thing->rule->allows(surface->surface_kind) || !placement_.surface_available(*surface))
            continue;
        const PlacementSurface::Frame frame = surface->frame(*placement_.parent());
        const Vec2 lo = surface->lo(), hi = surface->hi();
        // Cells are tried at their middles: on a surface that begins at -0.5 the first is at
        // -0.485.
        for (float u = lo.x + CELL_M / 2; u < hi.x; u += CELL_M) {
            for (float v = lo.y + CELL_M / 2; v < hi.y; v += CELL_M) {
                const PlacementEvaluation there = placement_.evaluate(
                    {.id = id, .surface_id = surface->surface_id, .uv = {u, v}});
                const Reason reason = there.reason;
                const auto shade = std::ranges::find(SHADES, reason, &Shade::reason);
                if (shade == std::end(SHADES))
                    continue;
                ++counts[reason];
                Color color = shade->color;
                if (reason == Reason::READY) {
                    // Rounds down rather than towards zero: -0.045 falls in block -1 and 0.045 in
                    // block 0. Cutting off would throw both into block 0 and make it twice as
                    // wide.
                    const auto block = [](float along) {
                        return static_cast<int>(std::floor(along / (CELL_M * BLOCK)));
                    };
                    // A new key starts with a null way, meaning that none is closed. The first
                    // READY cell of a block is tried for all the READY ones in it.
                    const auto [known, is_new] =
                        looked_at.try_emplace({surface.get(), block(u), block(v)});
                    if (is_new)
                        known->second = closed_by(*thing->node, there, open);
                    if (known->second) {
                        ++closed[known->second];
                        // Counted under the way instead of as green. READY may thus be logged with
                        // 0.
                        --counts[reason];
                        color = CLOSES_A_WAY;
                    }
                }
                const Color linear = color.to_linear();
                const auto first = static_cast<std::uint32_t>(cells.positions.size());
                // Squares of 27.6 mm in cells of 30, so that a thin gap shows between them.
                constexpr float HALF = CELL_M * 0.46f;
                for (const Vec2 corner :
                     {Vec2{-HALF, -HALF}, Vec2{HALF, -HALF}, Vec2{HALF, HALF}, Vec2{-HALF, HALF}}) {
                    cells.positions.push_back(frame.at(Vec2{u, v} + corner) + frame.n * LIFT_M);
                    cells.normals.push_back(frame.n);
                    cells.uvs.push_back({});
                    cells.colors.push_back({linear.r, linear.g, linear.b, 1.0f});
                }
                // Two triangles that share the diagonal from corner 0 to corner 2.
                for (const std::uint32_t corner : {0u, 1u, 2u, 0u, 2u, 3u})
                    cells.indices.push_back(first + corner);
            }
        }
    }
    mesh->changed();
    set_mesh(std::move(mesh));
    for (const auto& [reason, count] : counts)
        log_info(format("places for %s: %-6s %s %d", id.c_str(),
                        std::ranges::find(SHADES, reason, &Shade::reason)->name,
                        PlacementEvaluation::code_of(reason), count));
    for (const auto& [way, count] : closed)
        log_info(format("places for %s: dark   closes %s to %s %d", id.c_str(), way->who.c_str(),
                        way->to.c_str(), count));
}
