#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class Mesh;

// The points of a mesh in fewer triangles, for when it is seen small. What is left out lies within
// `off_m` of what is drawn instead. Few meshes have such forms, so they are kept beside them.
struct CoarserForm {
    std::vector<std::vector<std::uint32_t>> surfaces;  // indices, one list for each of the mesh's
    float off_m = 0.0f;
};
using CoarserForms = std::vector<CoarserForm>;  // the finest first

// Both are safe on any thread.
void keep_coarser_forms(const std::shared_ptr<Mesh>& mesh, CoarserForms forms);
[[nodiscard]] std::shared_ptr<const CoarserForms> coarser_forms(const Mesh& mesh);  // never null
