#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "platform/render/frame_block.h"
#include "platform/render/redraw_area.h"
#include "platform/render/scene_list.h"

inline const Box WHOLE_SCREEN{{-1.0f, -1.0f, 0.0f}, {1.0f, 1.0f, 0.0f}};
[[nodiscard]] Box common(const Box& a,
                         const Box& b);  // on the screen; empty where they do not meet

// Where the camera stands, and what can be seen in the parts of its picture that are drawn.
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

    // Of the whole picture only these parts will be drawn.
    void aim(std::span<const RedrawArea::Part> parts, const RedrawArea::Part& whole);
    void aim(const RedrawArea::Part& part, const RedrawArea::Part& whole) {
        aim(std::span(&part, 1), whole);
    }
    RedrawArea::Part drawn, open;  // round all of them, and round the openings that lie in them
    [[nodiscard]] bool sees_outdoors() const { return open.pixels() > 0; }
    [[nodiscard]] bool sees(const Thing& thing) const {
        return thing.shown && sees(thing, thing.bounds);
    }
    [[nodiscard]] bool sees(const Thing& thing, const Box& at) const;  // were it there and shown
    [[nodiscard]] bool draws(const Box& on_screen) const;

private:
    using Planes = std::array<Vec3, 5>;  // sides and front of what is drawn, through the eye
    struct View {
        Box part;  // of the screen
        Planes planes;
        std::optional<Planes> through;  // round the openings in what is drawn
    };
    [[nodiscard]] Planes planes_round(const Box& seen) const;
    void add_opening(const Box& hole, const Mat4& view);

    std::vector<View> views_;  // by part
    float wall_m_ = 0.0f;      // how far ahead the nearest opening lies
};
