#pragma once

#include "platform/space/mesh.h"

// Soft signs that float around the crow. They are one unit high and as deep as wide: whoever shows
// one scales its depth by FLAT.
namespace round_glyphs {

inline constexpr float FLAT = 0.04f;

[[nodiscard]] const MeshRef& z_mesh();     // "Z"
[[nodiscard]] const MeshRef& bang_mesh();  // "!"
[[nodiscard]] const MeshRef& bang_rim();   // wider, to lie dark behind it
// White, whatever the light. Each has its own, so that it fades alone.
[[nodiscard]] std::shared_ptr<Material> material(float alpha = 1.0f);

}  // namespace round_glyphs
