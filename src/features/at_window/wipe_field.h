#pragma once

#include <array>
#include <vector>

#include "platform/base/random.h"
#include "platform/base/texture.h"
#include "platform/base/vec.h"

// Where and when the fog on the window was wiped. Points run from 0 to 1 over the whole window, up
// from its lower left corner; sizes are metres. Clear glass fogs over again from the rims inward.
class WipeField {
public:
    static constexpr float HOLD_S = 26.0f, GROW_S = 16.0f;
    static constexpr float TOP = 0.58f;  // no fog above this height
    static constexpr float NEVER = -1000.0f;
    struct Drip {
        Vec2 at;
        float left_m, speed, radius_m, fade, phase;
    };

    WipeField();

    void set_window(Vec2 size_m) { window_ = size_m; }
    void wipe(Vec2 at, float radius_m, float age_s = 0.0f);
    void wipe_line(Vec2 from, Vec2 to, float radius_m);
    bool add_drip(Vec2 at);  // false: there are enough
    void clear();
    void step(float seconds);

    [[nodiscard]] float clear_at(Vec2 at) const;     // 1 is clear glass
    [[nodiscard]] static float shape(float height);  // the share of fog that can form there
    [[nodiscard]] float now() const { return static_cast<float>(clock_); }
    [[nodiscard]] std::vector<Vec4> beads() const;  // of the drips: place, size, how much is left
    [[nodiscard]] const Drip* last_drip() const {
        return drips_.empty() ? nullptr : &drips_.back();
    }
    [[nodiscard]] const TextureRef& picture();  // for the program, as it is now

private:
    static constexpr int SIDE = 256;

    std::vector<float> wiped_;  // when each cell was
    TextureRef picture_;
    bool dirty_ = true;
    Vec2 window_{2.7f, 1.6f};
    double clock_ = 0.0;
    std::vector<Drip> drips_;
    Random random_;
};
