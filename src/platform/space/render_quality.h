#pragma once

// What a weak phone may go without.
struct RenderQuality {
    float scale = 1.0f;  // share of the window's width and height at which the world is drawn
    // On denser screens the world gets softer while texts stay sharp. 0: no limit.
    int most_pixels = 0;
    int samples = 4;  // 1: edges are smoothed afterwards, which costs fine lines
    int shadow_size = 2048;
    bool soft_shadows = true;  // softer with distance; otherwise the same everywhere
    bool half_float = false;   // costs twice the memory traffic and is hardly seen
    bool operator==(const RenderQuality&) const = default;
};

struct RenderCounts {
    int draw_calls = 0;
    int shadow_calls = 0;  // of these
    int triangles = 0;     // shadows and outlines included
    float redrawn = 0.0f;  // share of the picture that was drawn again
};
