#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "platform/base/box.h"
#include "platform/render/gl.h"
#include "platform/render/program_store.h"

// Where a lamp's light ends, in coarse cells of the room. A new shadow can only fall where there
// was light before, so this tells where it may show.
class LightReach {
public:
    LightReach() = default;
    ~LightReach();

    // Looks at a map of all that stands still. The answer comes some frames later, so that nobody
    // waits for the GPU; until then light may end anywhere. `near_share` is where the map begins,
    // as a share of its end; 1 when its rays run side by side.
    void measure(GLuint depth, int size, float near_share, ProgramStore& programs);
    void listen();  // once a frame

    // Boxes whose shadows changed. They, and all that follows, are seen from the lamp, between -1
    // and 1.
    void begin_shadows();
    void add_shadow(const Box& caster);
    // Or many small ones, whose shadows reach so far aside.
    void add_caster(const Box& seen);
    void spread(float aside);
    // The lit places behind them.
    template <typename Use>
    void each_shadow(const Use& use) const;
    [[nodiscard]] bool falls_on(const Box& box) const;
    // The places in a box of something that moves on which they may fall: no farther than light
    // gets past all that stands still.
    template <typename Use>
    void each_shadow_in(const Box& box, const Use& use) const;

private:
    static constexpr int SIDE = 256;
    // A share of the way from the lamp on. At its end, light has met nothing.
    struct Stretch {
        float from, to;
    };
    using Stretches = std::array<std::uint32_t, 4>;  // of a cell, as the program packs them
    static constexpr Stretches ANYWHERE{0xFFFF0000u, 0xFFFFu, 0xFFFFu, 0xFFFFu};
    template <typename Use>
    static void each(const Stretches& packed, const Use& use) {
        for (const std::uint32_t two : packed)
            if ((two & 0xFFFFu) <= two >> 16)
                use(Stretch{static_cast<float>(two & 0xFFFFu) / 65535.0f,
                            static_cast<float>(two >> 16) / 65535.0f});
    }
    [[nodiscard]] float depth_at(float way) const {
        return way / (near_share_ + way * (1.0f - near_share_)) * 2.0f - 1.0f;
    }
    // Where surfaces of a cell may be lit, in order.
    void find_lit(int cell, std::vector<Stretch>& lit) const;

    static constexpr float CELL = 2.0f / SIDE;
    static int cell(float at) {
        return static_cast<int>(std::clamp((at + 1.0f) / CELL, 0.0f, SIDE - 1.0f));
    }
    static float corner(int cell) { return static_cast<float>(cell) * CELL - 1.0f; }

    void find_farthest();

    std::vector<float> farthest_ = std::vector<float>(std::size_t{SIDE} * SIDE, 1.0f);
    // What of each cell lies behind the shadows' casters, and from where on; empty: nothing.
    std::vector<Box> shadows_;
    std::vector<Box> casters_;  // in each cell
    int first_caster_ = 0, last_caster_ = -1;
    int first_row_ = 0, last_row_ = -1;  // of cells with shadows
    std::vector<Stretches> cells_ = std::vector<Stretches>(std::size_t{SIDE} * SIDE, ANYWHERE);
    float near_share_ = 1.0f;
    GlTexture texture_;
    GlFramebuffer framebuffer_;
    GlBuffer answer_;
    GlVertexArray nothing_;
    GLsync asked_ = nullptr;
};

template <typename Use>
void LightReach::each_shadow(const Use& use) const {
    std::vector<Stretch> lit;
    for (int i = first_row_ * SIDE; i < (last_row_ + 1) * SIDE; ++i) {
        const Box& shadow = shadows_[static_cast<std::size_t>(i)];
        if (shadow.empty())
            continue;
        find_lit(i, lit);
        for (const Stretch& part : lit) {
            const float near = depth_at(part.from), far = depth_at(part.to);
            if (far >= shadow.min.z)
                use(Box{{shadow.min.x, shadow.min.y, std::max(near, shadow.min.z)},
                        {shadow.max.x, shadow.max.y, far}});
        }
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
