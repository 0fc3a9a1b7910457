#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "platform/base/box.h"
#include "platform/render/gl.h"
#include "platform/render/late_answer.h"
#include "platform/render/program_store.h"
#include "platform/render/redraw_area.h"

// Where a lamp's new shadows may show. They end at what stands still, since there was no light
// behind it before; and of all that stands still, only what the eye sees matters. Both are told by
// the GPU some frames after it was asked; until then a shadow may fall anywhere on its way.
class LightReach {
public:
    int soft = 14;  // texels of its map that the programs look aside at most

    // A map of all that stands still, as the lamp sees it.
    void measure(GLuint depth, int size, ProgramStore& programs);
    // The same things as a resting eye sees them.
    struct Sight {
        Mat4 to_lamp;  // from the eye's picture
        int width = 0, height = 0;
        std::uint64_t still = 0;  // which things that are
    };
    void look(GLuint depth, const Sight& sight, ProgramStore& programs);
    [[nodiscard]] bool looked(const Sight& sight) const;
    void listen();  // once a frame

    // Boxes whose shadows changed. They, and all that follows, are seen from the lamp, between -1
    // and 1.
    void begin_shadows();
    void add_shadow(const Box& caster);
    // The small squares of the eye's picture in which `falls` says so of what stands still there.
    // False when that is not known yet.
    template <typename Falls, typename Use>
    bool each_seen(const Falls& falls, const Use& use) const;
    // All places behind them that light came to.
    template <typename Use>
    void each_shadow(const Use& use) const;
    [[nodiscard]] bool falls_on(const Box& box) const;
    // Those of them in a box of something that moves.
    template <typename Use>
    void each_shadow_in(const Box& box, const Use& use) const;

private:
    static constexpr int SIDE = 256;  // cells
    static constexpr int SQUARE = 8;  // pixels
    static constexpr float CELL = 2.0f / SIDE;
    static int cell(float at) {
        return static_cast<int>(std::clamp((at + 1.0f) / CELL, 0.0f, SIDE - 1.0f));
    }
    static float corner(int cell) { return static_cast<float>(cell) * CELL - 1.0f; }

    [[nodiscard]] bool comes_to(const Box& place) const;  // past all that stands still
    void find_farthest(const std::vector<LateAnswer::Cell>& cells);

    LateAnswer light_, seen_;
    int map_size_ = 0;
    std::vector<float> farthest_ = std::vector<float>(std::size_t{SIDE} * SIDE, 1.0f);
    Sight sight_;
    std::vector<Box> places_;  // in each square; none while they are not known
    // What of each cell lies behind the shadows' casters, and from where on; empty: nothing.
    std::vector<Box> shadows_;
    Box all_shadows_;
    int first_row_ = 0, last_row_ = -1;  // of cells with shadows
};

template <typename Falls, typename Use>
bool LightReach::each_seen(const Falls& falls, const Use& use) const {
    const int across = (sight_.width + SQUARE - 1) / SQUARE;
    for (std::size_t i = 0; i < places_.size(); ++i) {
        if (!falls(places_[i]) || !comes_to(places_[i]))
            continue;
        const int left = static_cast<int>(i) % across * SQUARE,
                  low = static_cast<int>(i) / across * SQUARE;
        use(RedrawArea::Part{left, low, left + SQUARE, low + SQUARE});
    }
    return !places_.empty();
}

template <typename Use>
void LightReach::each_shadow(const Use& use) const {
    for (int i = first_row_ * SIDE; i < (last_row_ + 1) * SIDE; ++i) {
        const Box& shadow = shadows_[static_cast<std::size_t>(i)];
        const float end = farthest_[static_cast<std::size_t>(i)];
        if (!shadow.empty() && shadow.min.z <= end)
            use(Box{shadow.min, {shadow.max.x, shadow.max.y, end}});
    }
}

template <typename Use>
void LightReach::each_shadow_in(const Box& box, const Use& use) const {
    for (int y = std::max(cell(box.min.y), first_row_);
         y <= std::min(cell(box.max.y), last_row_) && !box.empty(); ++y) {
        for (int x = cell(box.min.x); x <= cell(box.max.x); ++x) {
            const auto at = static_cast<std::size_t>(y * SIDE + x);
            const Box& shadow = shadows_[at];
            const float begin = std::max(shadow.min.z, box.min.z),
                        end = std::min(farthest_[at], box.max.z);
            if (!shadow.empty() && begin <= end)
                use(Box{{shadow.min.x, shadow.min.y, begin}, {shadow.max.x, shadow.max.y, end}});
        }
    }
}
