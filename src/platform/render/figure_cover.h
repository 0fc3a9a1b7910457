#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/render/mesh_store.h"
#include "platform/render/redraw_area.h"

// What a figure near the eye hides of itself: its far side, what head and wings lie over, and with
// them all of its ink line but the rim. Its own front tells, on a grid as fine as that line is
// wide: gaps that pass between its samples are filled by the lines along them. What has no line,
// like lids and creases, hides nothing.
class FigureCover {
public:
    struct View {
        int width = 0, height = 0;  // of the whole picture
        float metre_px = 0.0f;      // of a metre that is a metre away
        std::span<const RedrawArea::Part> drawn;
    };
    // `seen`: where figures are, on the screen.
    void begin(const View& view, const Box& seen, float line_px);
    // Triangles whose front the eye sees, a bit for each, and where their points are seen.
    void add(const GpuMesh& mesh, const GpuMesh::Patch& patch, std::span<const Four> points,
             std::uint32_t triangles);
    void settle();  // all have been added
    [[nodiscard]] bool any() const { return across_ > 0; }

    // Those of them that may show. `reach_m`: a program moves their points by so much.
    [[nodiscard]] std::uint32_t shown(const GpuMesh& mesh, const GpuMesh::Patch& patch,
                                      std::span<const Four> points, std::uint32_t triangles,
                                      float reach_m) const;

private:
    using Points = std::array<Four, 3 * GpuMesh::PATCH_TRIANGLES>;
    void place(std::span<const Four> points, Points& on_grid) const;
    void fill(Four a, Four b, Four c);
    [[nodiscard]] bool hides(Four low, Four high, float reach_m) const;

    // How near the figures are at each sample, as one divided by the distance. A cell lies between
    // three by three of them; of each, and of squares of 2 and 4 from the lower left one, the
    // least.
    std::vector<float> near_;
    std::vector<std::vector<float>> hidden_;
    int across_ = 0, up_ = 0, row_ = 0;
    Four scale_{}, shift_{};    // from the screen to the grid
    float metre_cells_ = 0.0f;  // of a metre that is a metre away
};
