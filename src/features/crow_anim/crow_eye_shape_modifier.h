#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/transform.h"
#include "platform/figure/pose_modifier.h"

class MeshNode;

// Eyelids without lids: each eye is cut by an upper and a lower plane, and what lies beyond is not
// drawn. The planes close, slant and open the eyes; widened eyes grow about their middle.
class CrowEyeShapeModifier final : public PoseModifier {
public:
    struct Lids {
        float top = 0.0f;       // 0 is open, 0.5 at the middle of the eye, 1 a radius below it
        float bottom = 0.0f;    // the same upwards
        float tilt_deg = 0.0f;  // of the upper lid, about the way the eye looks
        float scale = 1.0f;
    };
    struct Shape {
        std::string_view name;
        std::array<Lids, 2> eyes;  // left, right
    };
    static std::span<const Shape> shapes();
    [[nodiscard]] static bool known(std::string_view shape);

    void setup(Node& model);  // measures the eyes as they are now

    void set_shape(std::string_view name);  // an unknown name opens the eyes
    [[nodiscard]] std::string_view shape() const { return goal_->name; }

    void process(double dt) override;
    void modify(RigPose& pose) override;

    float blink = 0.0f;           // how far a blink has closed them
    float blink_top_lag = 0.45f;  // the lower lid leads by this share of the blink
    float ease_s = 0.18f;
    float line_share = 0.07f;  // width of the dark lid line, of the eye's radius

private:
    struct Cut {
        Vec3 center, top, bottom;  // in a part's own space; from the middle, as long as the radius
        float upper = -1.0f, lower = -1.0f, shut = 0.0f;
        bool lined = false;

        // In radii: how far it moved along with a gaze, and how far its lids did.
        [[nodiscard]] float moved_to(const Cut& next) const;
        [[nodiscard]] float closed_to(const Cut& next) const;
    };
    struct Part {
        Ref<MeshNode> mesh;
        Cut shown;
    };
    struct Eye {
        int bone = -1;
        Vec3 center;   // in the bone's own space, as is the rest
        Vec3 up, out;  // signed axes
        float radius = 0.0f;
        std::vector<Part> parts;
        Lids lids;
    };
    void measure(Eye& eye, Node& model, char side);
    void cut(Eye& eye, const Transform& bone) const;  // the bone's place in the world
    [[nodiscard]] Lids closed_by_blink(Lids lids) const;

    const Shape* goal_ = shapes().data();
    std::array<Eye, 2> eyes_;
};
