#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>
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
    // The parts of the eye's picture, made of small squares, in which they fall on what stands
    // still. False when that is not known yet.
    template <typename Use>
    bool each_seen(const Use& use) const;
    // All places behind them that light came to.
    template <typename Use>
    void each_shadow(const Use& use) const;
    [[nodiscard]] bool falls_on(const Box& box) const;
    [[nodiscard]] bool falls_near(const Box& box) const;  // no: `falls_on` need not be asked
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

    template <typename Test>  // true ends it
    bool any_shadow_in(const Box& box, const Test& test) const;
    void find_farthest(const std::vector<LateAnswer::Cell>& cells);

    LateAnswer light_, seen_;
    int map_size_ = 0;
    std::vector<float> farthest_ = std::vector<float>(std::size_t{SIDE} * SIDE, 1.0f);
    Sight sight_;
    struct Square {                           // round all that is seen in it
        std::uint8_t left, low, right, high;  // cells
        float near, far;
    };
    std::vector<Square> squares_;  // none while they are not known
    static constexpr std::size_t ROW = 16;
    std::vector<Box> rows_;  // round so many squares, one after the other
    [[nodiscard]] bool falls_on(const Square& square) const;
    // What of each cell lies behind the shadows' casters, and from where on; empty: nothing.
    std::vector<Box> shadows_;
    Box all_shadows_;
    struct Cells {
        int left = SIDE, low = SIDE, right = -1, high = -1;  // the last ones belong to it
    } dark_;                                                 // there are none elsewhere
};

template <typename Use>
bool LightReach::each_seen(const Use& use) const {
    const auto across = static_cast<std::size_t>((sight_.width + SQUARE - 1) / SQUARE);
    std::size_t first = 0, count = 0;  // neighbours in a row
    const auto use_them = [&] {
        if (count == 0)
            return;
        const int left = static_cast<int>(first % across) * SQUARE,
                  low = static_cast<int>(first / across) * SQUARE;
        use(RedrawArea::Part{left, low, left + static_cast<int>(count) * SQUARE, low + SQUARE});
        count = 0;
    };
    for (std::size_t i = 0; i < squares_.size(); ++i) {
        const bool near = i % ROW != 0 || falls_near(rows_[i / ROW]);
        if (!near || first + count != i || i % across == 0) {
            use_them();
            first = i;
        }
        if (!near)
            i += ROW - 1;
        else if (falls_on(squares_[i]))
            ++count;
    }
    use_them();
    return !squares_.empty();
}

template <typename Use>
void LightReach::each_shadow(const Use& use) const {
    constexpr float FAR = std::numeric_limits<float>::infinity();
    each_shadow_in({Vec3::all(-FAR), Vec3::all(FAR)}, use);
}

template <typename Use>
void LightReach::each_shadow_in(const Box& box, const Use& use) const {
    (void)any_shadow_in(box, [&](const Box& shadow) {
        use(shadow);
        return false;
    });
}

template <typename Test>
bool LightReach::any_shadow_in(const Box& box, const Test& test) const {
    if (box.empty())
        return false;
    for (int y = std::max(cell(box.min.y), dark_.low); y <= std::min(cell(box.max.y), dark_.high);
         ++y) {
        for (int x = std::max(cell(box.min.x), dark_.left);
             x <= std::min(cell(box.max.x), dark_.right); ++x) {
            const auto at = static_cast<std::size_t>(y * SIDE + x);
            const Box& shadow = shadows_[at];
            const float begin = std::max(shadow.min.z, box.min.z),
                        end = std::min(farthest_[at], box.max.z);
            if (begin <= end &&
                test(Box{{shadow.min.x, shadow.min.y, begin}, {shadow.max.x, shadow.max.y, end}}))
                return true;
        }
    }
    return false;
}

inline bool LightReach::falls_on(const Square& square) const {
    for (int y = std::max<int>(square.low, dark_.low); y <= std::min<int>(square.high, dark_.high);
         ++y) {
        for (int x = std::max<int>(square.left, dark_.left);
             x <= std::min<int>(square.right, dark_.right); ++x) {
            const auto at = static_cast<std::size_t>(y * SIDE + x);
            if (std::max(shadows_[at].min.z, square.near) <= std::min(farthest_[at], square.far))
                return true;
        }
    }
    return false;
}
