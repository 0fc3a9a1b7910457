#pragma once

#include <vector>

#include "platform/space/visual.h"

// Sky, mountains all round and a few clouds that drift past: built once, of the three materials
// that the hours colour.
class FarScenery final : public SpaceNode {
public:
    struct Materials {
        MaterialRef sky, mountains, clouds;
    };
    // `day` arranges the clouds anew; -1: today.
    FarScenery(const Materials& materials, bool low_quality, int day = -1);
    static void shape_ahead(bool low_quality);  // the mountains, on a thread of their own

    void drift(double seconds);  // to where the clouds are so long after the start
    [[nodiscard]] float day_own() const { return day_own_; }  // 0 to 1, another one each day

private:
    void build_ranges(const MaterialRef& material, bool low_quality);
    void build_clouds(const MaterialRef& material, bool low_quality, int day);

    struct Drift {
        MeshNode* cloud;
        float angle, speed, radius;  // radians to the right of the view out, metres a second
    };
    std::vector<Drift> clouds_;
    float day_own_ = 0.0f;
};
