/*
 * Fills in how named materials take light, from a fixed table. Each material of the model is
 * looked up by its name; a match gets its gloss and back light as parameters and may be drawn from
 * both sides, while one without a match stays untouched. The model is const, but its materials are
 * reached through shared pointers, so whoever else holds one sees the change.
 */
#include "platform/space/material_notes.h"

#include <algorithm>
#include <string_view>

#include "platform/space/material.h"
#include "platform/space/model_data.h"

namespace {

// What a row leaves out is zero or false, and zeros are written too: Brass sets `back_light` to 0.
struct Note {
    std::string_view name;
    float specular = 0.0f;
    float back_light = 0.0f;
    bool both_faces = false;
};

// Names match whole and by case, so `LeafEdge` needs its own row beside `Leaf`. Of two rows with
// one name, the first would win.
constexpr Note NOTES[] = {
    {.name = "Leaf", .back_light = 0.45f, .both_faces = true},
    {.name = "LeafEdge", .back_light = 0.45f, .both_faces = true},
    {.name = "LeafLight", .back_light = 0.45f, .both_faces = true},
    {.name = "Foliage", .back_light = 0.45f, .both_faces = true},
    {.name = "Vine", .back_light = 0.45f, .both_faces = true},
    {.name = "LeafPaper", .back_light = 0.45f, .both_faces = true},
    {.name = "FabricTrim", .back_light = 0.10f, .both_faces = true},
    {.name = "Wax", .back_light = 0.30f, .both_faces = true},
    {.name = "StarPaper", .back_light = 0.5f, .both_faces = true},
    {.name = "StarPrint", .back_light = 0.5f, .both_faces = true},
    {.name = "RosePetal", .back_light = 0.7f, .both_faces = true},
    {.name = "ExteriorStem", .back_light = 0.7f, .both_faces = true},
    {.name = "ExteriorBlade", .back_light = 0.8f, .both_faces = true},
    {.name = "ExteriorFlowers", .back_light = 0.7f, .both_faces = true},
    {.name = "ExteriorHedge", .back_light = 0.7f, .both_faces = true},
    {.name = "ExteriorHedgeLight", .back_light = 0.8f, .both_faces = true},
    {.name = "CurtainCloth", .back_light = 0.8f, .both_faces = true},
    {.name = "Dyed", .both_faces = true},  // flat marks, wound either way
    {.name = "Ceramic", .specular = 0.55f},
    {.name = "Pot", .specular = 0.1f},
    {.name = "Saucer", .specular = 0.1f},
    {.name = "PotCream", .specular = 0.25f},
    {.name = "PotSage", .specular = 0.25f},
    {.name = "Sage", .specular = 0.35f},
    {.name = "DarkRed", .specular = 0.35f},
    {.name = "Brass", .specular = 0.5f},
    {.name = "LampMetal", .specular = 0.5f},
    {.name = "LampFoot", .specular = 0.4f},
    {.name = "Tea", .specular = 0.3f},
    {.name = "JarBlue", .specular = 0.45f},
    {.name = "TinBlue", .specular = 0.12f},
    {.name = "JugButter", .specular = 0.4f},
};

}  // namespace

void apply_material_notes(const ModelData& model) {
    // No entry may be null, since its name is read at once.
    for (const MaterialRef& material : model.materials) {
        const auto note = std::ranges::find(NOTES, std::string_view(material->name), &Note::name);
        if (note == std::end(NOTES))
            continue;
        material->set("specular", note->specular);
        material->set("back_light", note->back_light);
        // Without the flag the faces stay as they were, so a material already drawn from both
        // sides remains so.
        if (note->both_faces)
            material->state.faces = Faces::BOTH;
    }
}
