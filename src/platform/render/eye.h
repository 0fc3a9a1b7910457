#pragma once

#include <array>
#include <optional>
#include <vector>

#include "platform/render/frame_block.h"
#include "platform/render/redraw_area.h"
#include "platform/render/scene_list.h"

inline const Box WHOLE_SCREEN{{-1.0f, -1.0f, 0.0f}, {1.0f, 1.0f, 0.0f}};
[[nodiscard]] Box common(const Box& a,
                         const Box& b);  // on the screen; empty where they do not meet

// Where the camera stands, and what can be seen in the part of its picture that is drawn.
struct Eye {
    Transform place;
    Vec2 half;  // of the whole view, at one metre
    std::uint32_t layers = 0;
    bool flat = false;
    // From inside the room the outdoors are seen only through these, each on the screen.
    bool inside = false;
    std::vector<Box> openings;

    // Writes down for the programs where it stands.
    void look(const Camera& camera, Vec2 size, double time_s, FrameBlock& frame);
    void find_openings(const std::optional<SpaceWorld::Outlook>& outlook, const Mat4& view);

    // Of the whole picture only this part will be drawn.
    void aim(const RedrawArea::Part& part, const RedrawArea::Part& whole);
    RedrawArea::Part drawn, open;  // all pixels of that, and those that its openings lie in
    [[nodiscard]] bool sees_outdoors() const { return through_.has_value(); }
    [[nodiscard]] bool sees(const Thing& thing) const {
        return thing.shown && sees(thing, thing.bounds);
    }
    [[nodiscard]] bool sees(const Thing& thing, const Box& at) const;  // were it there and shown

private:
    using Planes = std::array<Vec3, 5>;  // sides and front of what is drawn, through the eye
    [[nodiscard]] Planes planes_round(const Box& seen) const;
    void add_opening(const Box& hole, const Mat4& view);

    Planes planes_{};
    std::optional<Planes> through_;  // round the openings in what is drawn
};
