#include "room/placement_map.h"

#include <algorithm>
#include <map>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "room/placement.h"

namespace {

using Reason = PlacementEvaluation::Reason;

constexpr float CELL_M = 0.03f, LIFT_M = 0.006f;

struct Shade {
    Reason reason;
    Color color;
    const char* name;
};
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
    set_casts_shadow(false);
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
    for (const auto& surface : placement_.surfaces) {
        if (!thing->rule->allows(surface->surface_kind) || !placement_.surface_available(*surface))
            continue;
        const PlacementSurface::Frame frame = surface->frame(*placement_.parent());
        const Vec2 lo = surface->lo(), hi = surface->hi();
        for (float u = lo.x + CELL_M / 2; u < hi.x; u += CELL_M) {
            for (float v = lo.y + CELL_M / 2; v < hi.y; v += CELL_M) {
                const Reason reason =
                    placement_.evaluate({.id = id, .surface_id = surface->surface_id, .uv = {u, v}})
                        .reason;
                const auto shade = std::ranges::find(SHADES, reason, &Shade::reason);
                if (shade == std::end(SHADES))
                    continue;
                ++counts[reason];
                const Color linear = shade->color.to_linear();
                const auto first = static_cast<std::uint32_t>(cells.positions.size());
                constexpr float HALF = CELL_M * 0.46f;
                for (const Vec2 corner :
                     {Vec2{-HALF, -HALF}, Vec2{HALF, -HALF}, Vec2{HALF, HALF}, Vec2{-HALF, HALF}}) {
                    cells.positions.push_back(frame.at(Vec2{u, v} + corner) + frame.n * LIFT_M);
                    cells.normals.push_back(frame.n);
                    cells.uvs.push_back({});
                    cells.colors.push_back({linear.r, linear.g, linear.b, 1.0f});
                }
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
}
