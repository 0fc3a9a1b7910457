/*
 * Walks a lamp's nodes and gives the surfaces whose material name is in a small table one common
 * program, then drives its `glow`. Meshes, names and materials outside the table are left alone.
 */
#include "room/lamp_paint.h"

#include <algorithm>
#include <string_view>

#include "platform/space/visual.h"

namespace {

struct LampPaint {
    std::string_view material;
    Color off;
    float energy;  // when it is lit
};
constexpr LampPaint PAINTS[]{
    {"Shade", Color::hex(0xF2E8D5), 1.35f},       {"LampGlow", Color::hex(0xF2E8D5), 3.0f},
    {"Bulb", Color::hex(0xF2E8D5), 3.2f},         {"SconceLit", Color::hex(0x8FA583), 1.1f},
    {"GlobeWindow", Color::hex(0xFFD98A), 1.25f},
};
constexpr const char* PROGRAM = "materials/shaders/lamp_paint";

}  // namespace

void set_lamp_glow(Node& lamp, float level) {
    lamp.visit([&](Node& node) {
        const auto* mesh = as<MeshNode>(&node);
        if (!mesh || !mesh->mesh())
            return;
        for (std::size_t i = 0; i < mesh->mesh()->surfaces.size(); ++i) {
            const Surface& surface = mesh->mesh()->surfaces[i];
            const MaterialRef worn = mesh->active_material(i);
            // The name comes from the mesh, but the change lands in the material worn now, so the
            // lookup still works after a material was replaced.
            const auto paint = std::ranges::find(PAINTS, std::string_view(surface.material_name),
                                                 &LampPaint::material);
            if (paint == std::end(PAINTS) || !worn)
                continue;
            Material& look = *worn;
            // The program is also the mark that a material is set up: during a fade the later
            // calls write nothing but `glow`.
            if (look.program() != PROGRAM) {
                look.set_program(PROGRAM);
                look.set("off_color", paint->off);
                look.set("energy", paint->energy);
            }
            look.set("glow", level);
        }
    });
}
