/*
 * Builds eight materials once and hands the same set to all who ask. wear() walks a model and
 * replaces each surface's material with the one that bears the same name, taking the surface's
 * colour along; set() writes one parameter to all eight. As they are reached through shared
 * pointers, a change shows at once on each mesh already dressed in them.
 */
#include "features/crow_anim/crow_materials.h"

#include "platform/space/visual.h"

namespace {

constexpr float INK_M = 0.0022f;  // width of the line round the feathers

struct Paint {
    std::string_view name;
    Vec3 middle, dark;  // shares of the lit colour
    float sun_rim;
    float ink_m;
};

MaterialRef feathered(const Paint& paint) {
    auto material = std::make_shared<Material>("materials/crow");
    // find() compares against this name, so it must equal the material name that the model's
    // surfaces carry.
    material->name = paint.name;
    material->set("middle", paint.middle);
    material->set("dark", paint.dark);
    material->set("sun_rim", paint.sun_rim);
    material->next_pass = std::make_shared<Material>("materials/crow_ink");
    material->next_pass->set("width", paint.ink_m);
    return material;
}

MaterialRef eye(std::string_view name, float glow) {
    auto material = std::make_shared<Material>("materials/crow_eye");
    material->name = name;
    material->set("glow", glow);
    return material;
}

CrowMaterials make() {
    CrowMaterials all{
        .crow =
            feathered({"crow", {0.474f, 0.474f, 0.540f}, {0.183f, 0.196f, 0.235f}, 0.8f, INK_M}),
        .bag = feathered({"bag", {0.91f, 0.77f, 0.67f}, {0.60f, 0.40f, 0.52f}, 0.3f, INK_M * 0.7f}),
        .bag_lace =
            feathered({"bag_lace", Vec3::all(0.87f), {0.64f, 0.54f, 0.57f}, 0.0f, INK_M * 0.5f}),
        .wear_cloth = feathered(
            {"wear_cloth", {0.80f, 0.69f, 0.70f}, {0.54f, 0.43f, 0.53f}, 0.3f, INK_M * 0.7f}),
        .eye_white = eye("eye_white", 0.35f),
        .eye_black = eye("eye_black", 0.45f),
        .eye_glint = eye("eye_glint", 0.8f),
        .eye_line = eye("eye_line", 0.4f)};
    all.eye_white->set("stroke", 0.09f);
    return all;
}

}  // namespace

// The set is made on the first call; later calls return the same object, so the pointers in it
// stay the same for the whole run.
const CrowMaterials& CrowMaterials::shared() {
    static const CrowMaterials materials = make();
    return materials;
}

MaterialRef CrowMaterials::find(std::string_view name) const {
    for (const MaterialRef& material :
         {crow, bag, bag_lace, wear_cloth, eye_white, eye_black, eye_glint, eye_line})
        if (material->name == name)
            return material;
    return nullptr;
}

void CrowMaterials::wear(Node& model) const {
    model.visit([this](Node& node) {
        auto* mesh = as<MeshNode>(&node);
        if (!mesh || !mesh->mesh())
            return;
        for (std::size_t surface = 0; surface < mesh->mesh()->surfaces.size(); ++surface) {
            const Surface& own = mesh->mesh()->surfaces[surface];
            // A surface whose name is not among the eight keeps the material it came with.
            if (const MaterialRef worn = find(own.material_name)) {
                // The colour goes into the shared material. Where two surfaces bear one name, the
                // one visited last decides the colour for both.
                if (own.material)
                    worn->set_color(own.material->color());
                mesh->set_surface_material(surface, worn);
            }
        }
    });
}

// Const holds for the pointers, not for the materials behind them, which do change here.
void CrowMaterials::set(std::string_view parameter, const Parameter& value) const {
    for (const MaterialRef& material :
         {crow, bag, bag_lace, wear_cloth, eye_white, eye_black, eye_glint, eye_line})
        material->set(parameter, value);
}
