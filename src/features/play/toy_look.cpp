/*
 * Repaints a toy's model and puts an outline around its parts. apply_toy_look() walks the tree
 * from the leaves up, swaps each suitable material for a warmer copy and then, if every surface of
 * the part was warmed and the part is not too fine, adds one child mesh that draws the line. Run
 * it once per model, since each pass multiplies the colours again.
 */
#include "features/play/toy_look.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <vector>

#include "platform/device/files.h"
#include "platform/space/visual.h"

namespace {

constexpr const char* LINE = "InkLine";
constexpr Color WARM{1.2f, 1.1f, 0.98f};
// What is as fine as a line itself takes none.
constexpr std::array FINE_PARTS{"String", "Wire", "Thread", "Cord", "Rope", "Pin", "Tooth", "Comb"};
constexpr float FINE_M = 0.004f, SMALL_M = 0.02f;

// Null for what keeps its own look.
MaterialRef warmed(const Material& material) {
    const bool toon = file_name_of(material.program()).starts_with("toon");
    // Besides toon programs just plain, solid materials are warmed; anything blended or with
    // another program gives null, which also denies its part a line.
    if (!toon && !(material.is_plain() && material.state.blend == Blend::SOLID))
        return nullptr;
    // A copy, because other models may share the material. A grey of 0.5 becomes 0.6, 0.55, 0.49.
    MaterialRef warm = material.copy();
    const char* paint = toon ? "lit_color" : "color";  // its shade follows
    warm->set(paint, material.parameters().color(paint) * WARM);
    return warm;
}

bool is_fine(const MeshNode& part) {
    const Vec3 size = part.mesh()->bounds().size();
    const float least = std::min({size.x, size.y, size.z}),
                most = std::max({size.x, size.y, size.z});
    // Fine is a small part that is thin in some direction, a rod thin in both x and z however
    // tall, or a part with one of the names anywhere in its own, in the same case.
    return (least < FINE_M && most < SMALL_M) || (size.x < FINE_M && size.z < FINE_M) ||
           std::ranges::any_of(FINE_PARTS, [&](const char* name) {
               return part.name().find(name) != std::string::npos;
           });
}

// Corners share one normal, or the line would gape there.
std::vector<Vec3> smooth_normals(const Surface& surface) {
    constexpr float APART_M = 1e-4f, NOWHERE = 1e-5f;
    std::map<std::array<int, 3>, Vec3> sums;
    const auto corner = [](Vec3 at) {
        // Positions are rounded to a grid of 0.1 mm, so that 0.05 m becomes 500 and corners split
        // for hard edges fall into one cell.
        const auto cell = [](float x) { return static_cast<int>(std::lround(x / APART_M)); };
        return std::array{cell(at.x), cell(at.y), cell(at.z)};
    };
    for (std::size_t i = 0; i < surface.positions.size(); ++i)
        sums[corner(surface.positions[i])] += surface.normals[i];
    std::vector<Vec3> normals = surface.normals;
    // The three faces at a cube's corner add up to (1, 1, 1) and give its diagonal. Where opposite
    // normals cancel out, the corner keeps its own, as there is no direction to normalise.
    for (std::size_t i = 0; i < normals.size(); ++i)
        if (const Vec3 sum = sums[corner(surface.positions[i])]; sum.length() > NOWHERE)
            normals[i] = sum.normalized();
    return normals;
}

// Round all of the part's colours in one draw.
void add_line(MeshNode& part) {
    static const auto ink = std::make_shared<Material>("features/play_toys/shaders/ink_outline");
    auto line = std::make_shared<Mesh>();
    Surface& all = line->surfaces.emplace_back();
    for (const Surface& from : part.mesh()->surfaces) {
        // smooth_normals() reads one normal per position, so a surface without them must be left
        // out.
        if (from.normals.size() != from.positions.size())
            continue;
        const auto first = static_cast<std::uint32_t>(all.positions.size());
        const std::vector<Vec3> normals = smooth_normals(from);
        all.positions.insert(all.positions.end(), from.positions.begin(), from.positions.end());
        all.normals.insert(all.normals.end(), normals.begin(), normals.end());
        // Indices count from the start of their own surface: after one of 24 corners, the next
        // surface's 0 becomes 24.
        for (const std::uint32_t corner : from.indices)
            all.indices.push_back(first + corner);
    }
    if (all.positions.empty())
        return;
    line->changed();
    auto& node = part.make<MeshNode>(LINE);
    node.set_mesh(line);
    node.set_material(ink);
    node.set_casts_shadow(false);
}

}  // namespace

void apply_toy_look(Node& model) {
    // Children come first, and this part's line is added after the loop, so the list does not
    // change while it is walked.
    for (const auto& child : model.children())
        if (child->name() != LINE)
            apply_toy_look(*child);
    auto* part = as<MeshNode>(&model);
    if (!part || !part->mesh())
        return;
    bool inked = true;
    for (std::size_t i = 0; i < part->mesh()->surfaces.size(); ++i) {
        const MaterialRef now = part->active_material(i), warm = now ? warmed(*now) : nullptr;
        // One surface that keeps its look is enough to spare the whole part the line, though its
        // other surfaces are still warmed.
        inked = inked && warm;
        if (warm)
            part->set_surface_material(i, warm);
    }
    if (inked && !is_fine(*part))
        add_line(*part);
}
