#pragma once

struct ModelData;

// A model file knows a material's colour and texture, but not how its surface takes light: gloss,
// light that comes through leaves, lamps that glow. Those are noted here by the material's name.
void apply_material_notes(const ModelData& model);
