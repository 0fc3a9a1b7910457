#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/box.h"

struct PlacementRule;

// A thing in the room that the player can tap, look at closely and perhaps move. Points and sizes
// are in the space of its node, which has a child `Model`.
struct InspectionTarget {
    enum class Kind { OBJECT, WINDOW, CROW };

    std::string target_id;
    std::string display_name;
    int order_index = 0;    // place among the close-ups that the player leafs through
    std::string node_path;  // from the room
    Kind kind = Kind::OBJECT;
    std::shared_ptr<const PlacementRule> placement_rule;  // none: it cannot be moved
    bool allow_window_interaction = false;                // can be tapped while looking out
    bool focus_on_tap = true;
    bool placement_ignores = false;  // things may be put where it is

    Vec3 bounds_center, bounds_size = Vec3::all(1.0f);  // what a tap finds
    std::vector<Box> touch_boxes;  // instead, for a shape that leaves much of its bounds empty
    Vec3 obstacle_center, obstacle_size;  // what the crow keeps out of; see below

    // The close-up.
    Vec3 focus_point;
    Vec3 framing_size_override;             // zero: as large as its bounds
    Vec3 view_direction{0.0f, 0.8f, 1.0f};  // from the thing to the eye
    bool view_from_room = false;            // looks for a direction from which it is seen
    float framing_padding = 1.35f;
    float focus_zoom_max = 1.5f;

    // For those that look for their direction: first its own one, then its front.
    bool authored_view = false;
    bool front_view = false;
    bool front_back = false;        // the front faces -z
    std::optional<Vec3> front_dir;  // instead of a pitch above its front

    // A value that may differ on phones, held upright or sideways.
    struct ByScreen {
        std::optional<float> any, phone, phone_land;
    };
    ByScreen front_zoom;   // lens at the beginning; above 1 is wider
    ByScreen front_shift;  // moves the thing to the left, in widths of the picture
    ByScreen front_lift;   // moves it up, metres
    ByScreen front_pitch;  // degrees above its front

    [[nodiscard]] Box bounds() const { return Box::around(bounds_center, bounds_size); }
    [[nodiscard]] Box obstacle_box() const {
        const Vec3 size = obstacle_size;
        const bool own = size.x > 0.0f && size.y > 0.0f && size.z > 0.0f;
        return own ? Box::around(obstacle_center, size) : bounds();
    }
};
