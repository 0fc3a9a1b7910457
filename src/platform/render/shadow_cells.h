#pragma once

#include "platform/render/gl.h"
#include "platform/render/program_store.h"
#include "platform/render/redraw_area.h"

// What a shadow map holds round each of its cells of a few texels. Nearly everywhere this alone
// tells that a place is lit or dark, and the many reads for a soft edge are spared.
class ShadowCells {
public:
    struct Light {
        float softness = 0.0f;  // texels that an edge widens for each unit of depth before it
        float least = 0.0f;     // texels that it has at any rate
        bool operator==(const Light&) const = default;
    };

    void resize(int map_size);
    // Follows these parts of the map.
    void renew(GLuint depth, const RedrawArea& area, const Light& light, ProgramStore& programs);
    void bind(int unit) const;

private:
    static constexpr int CELL = 8, REACH = 2;  // as in the programs
    struct Layer {
        GlTexture texture;
        GlFramebuffer framebuffer;
    };
    void fill(const Layer& layer, const RedrawArea& area, int reach) const;

    Layer own_, round_;  // of each cell, and of all that a pixel in it may read
    GlVertexArray nothing_;
    int size_ = 0;  // cells on each side
    Light light_;
};
