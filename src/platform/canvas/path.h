#pragma once

#include <string_view>
#include <vector>

#include "platform/base/vec.h"

// A drawing of lines and curves.
struct Path {
    enum class Kind { MOVE, LINE, CURVE, CLOSE };
    struct Step {
        Kind kind;
        Vec2 to;
        Vec2 out, in;  // of a curve: where it leaves for, where it comes from
    };
    std::vector<Step> steps;

    Path& move(Vec2 to);
    Path& line(Vec2 to);
    Path& curve(Vec2 out, Vec2 in, Vec2 to);
    Path& bend(Vec2 over, Vec2 to);  // a curve with one handle
    Path& close();
    Path& circle(Vec2 center, float radius);

    // The language of SVG's `d`.
    static Path parse(std::string_view text);

    // As straight pieces, one list of points for each stretch. `step` is their usual length.
    struct Stretch {
        std::vector<Vec2> points;
        bool closed = false;
    };
    [[nodiscard]] std::vector<Stretch> flat(float step) const;
};
