/*
 * Replaces a model's materials by name, surface by surface, with those of a palette.
 */
#include "room/material_binding.h"

#include "platform/space/visual.h"

void apply_materials(Node& top, const Palette& palette, bool casts_shadows) {
    top.visit([&](Node& node) {
        auto* mesh = as<MeshNode>(&node);
        if (!mesh || !mesh->mesh())
            return;
        // Set even where the palette names none of the mesh's surfaces, so a call for a part alone
        // also decides about that part's shadows.
        mesh->set_casts_shadow(casts_shadows);
        const std::vector<Surface>& surfaces = mesh->mesh()->surfaces;
        for (std::size_t i = 0; i < surfaces.size(); ++i) {
            const auto found = palette.find(surfaces[i].material_name);
            if (found != palette.end())
                mesh->set_surface_material(i, found->second);
        }
    });
}
