/*
 * Draws small one-coloured pictures by name from circles, lines and polygons. A table ties each
 * name to a colour and a drawing function; draw() looks the name up, moves and scales the canvas
 * to the icon's own frame, and hands the function a Pen with canvas, colour and line width. The
 * functions keep no state and know nothing of the final size. A new icon needs a function and a
 * row in the table.
 */
#include "features/crow_anim/thought_icons.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/base/numbers.h"

namespace thought_icons {

namespace {

// Draws in a frame in which the icon reaches from -1 to 1, y down.
struct Pen {
    Canvas& canvas;
    Color color;
    // In the icon's units, so the canvas scale enlarges it along with the shape.
    float width;

    void dot(Vec2 at, float radius) const { canvas.circle(at, radius, color); }
    void line(std::initializer_list<Vec2> points) const { canvas.polyline(points, width, color); }
    void line(const std::vector<Vec2>& points) const { canvas.polyline(points, width, color); }
    void fill(const std::vector<Vec2>& points) const { canvas.polygon(points, color); }
    // A stroke that begins at a distance from its centre, which leaves a gap around a bulb or a
    // sun.
    void ray(Vec2 from, float angle, float near, float far) const {
        const Vec2 way{std::cos(angle), std::sin(angle)};
        line({from + way * near, from + way * far});
    }
};

Vec2 around(float angle, float radius) {
    return {std::cos(angle) * radius, std::sin(angle) * radius};
}

void star(const Pen& pen) {
    std::vector<Vec2> points;
    for (int i = 0; i < 10; ++i)
        points.push_back(
            around(radians(-90.0f + 36.0f * static_cast<float>(i)), i % 2 ? 0.48f : 0.95f));
    pen.fill(points);
    // Small dots on the five tips round them off.
    for (int i = 0; i < 10; i += 2)
        pen.dot(points[i], 0.3f * pen.width);
}

void heart(const Pen& pen) {
    std::vector<Vec2> points;
    for (int i = 0; i < 32; ++i) {
        const float u = TAU * static_cast<float>(i) / 32.0f;
        // The curve is 17 units deep at its point, so the division brings it to 1. The minus turns
        // it upright for a y that points down: at u = 0 the notch lies at -0.29, at half a turn
        // the point lies at 1.
        points.push_back(Vec2{16.0f * std::pow(std::sin(u), 3.0f),
                              -(13.0f * std::cos(u) - 5.0f * std::cos(2.0f * u) -
                                2.0f * std::cos(3.0f * u) - std::cos(4.0f * u))} /
                         17.0f);
    }
    pen.fill(points);
}

void note(const Pen& pen) {
    pen.dot({-0.32f, 0.52f}, 0.25f);
    pen.line({{-0.1f, 0.5f}, {-0.1f, -0.62f}, {0.42f, -0.42f}});
}

void question(const Pen& pen) {
    std::vector<Vec2> hook;
    for (int i = 0; i <= 10; ++i) {
        // Runs from 198 degrees over the top to -27 degrees, from the left end of the hook round
        // to the right. The last point then leads back to the middle, above the dot.
        const float angle = PI * (1.1f - 0.125f * static_cast<float>(i));
        hook.push_back(Vec2{std::cos(angle), -std::sin(angle)} * 0.4f + Vec2{0.0f, -0.3f});
    }
    hook.push_back({0.0f, 0.2f});
    pen.line(hook);
    pen.dot({0.0f, 0.62f}, 0.75f * pen.width);
}

void exclaim(const Pen& pen) {
    pen.line({{0.0f, -0.65f}, {0.0f, 0.22f}});
    pen.dot({0.0f, 0.62f}, 0.75f * pen.width);
}

void bulb(const Pen& pen) {
    const Vec2 middle{0.0f, -0.2f};
    pen.dot(middle, 0.48f);
    pen.canvas.round_rect({{-0.22f, 0.25f}, {0.44f, 0.32f}}, 0.08f, pen.color);
    for (const float aside : {-0.75f, 0.0f, 0.75f})
        pen.ray(middle, -PI / 2.0f + aside, 0.78f, 0.92f);
}

void moon(const Pen& pen) {
    // Three arcs open to the left, each smaller, thinner and further left than the one before.
    // They overlap along the inside and so read as one crescent, thick in the middle.
    for (int k = 0; k < 3; ++k) {
        const auto inward = static_cast<float>(k);
        std::vector<Vec2> arc;
        for (int i = 0; i < 24; ++i)
            arc.push_back(around(radians(lerp(-115.0f, 115.0f, static_cast<float>(i) / 23.0f)),
                                 0.5f - 0.06f * inward) -
                          Vec2{0.08f * inward, 0.0f});
        pen.canvas.polyline(arc, pen.width * (1.4f - 0.35f * inward), pen.color);
    }
}

void sun(const Pen& pen) {
    pen.dot({}, 0.4f);
    for (int i = 0; i < 8; ++i)
        pen.ray({}, PI / 4.0f * static_cast<float>(i), 0.62f, 0.82f);
}

void flower(const Pen& pen) {
    for (int i = 0; i < 5; ++i)
        pen.dot(around(radians(-90.0f + 72.0f * static_cast<float>(i)), 0.4f), 0.28f);
    // Drawn last, or the petals would cover it.
    pen.canvas.circle({}, 0.2f, pen.color.lightened(0.5f));
}

void cloud(const Pen& pen) {
    for (const Vec2 puff : {Vec2{-0.36f, 0.12f}, {0.0f, -0.16f}, {0.36f, 0.12f}})
        pen.dot(puff, 0.34f);
    // Fills the space between the puffs and ends at 0.46, as low as the outer two, which gives a
    // flat base.
    pen.canvas.round_rect({{-0.36f, 0.1f}, {0.72f, 0.36f}}, 0.05f, pen.color);
}

void drop(const Pen& pen) {
    std::vector<Vec2> points;
    // The arc leaves out the upper quarter of the circle; the point added after it closes that gap
    // with two straight sides.
    for (int i = 0; i <= 16; ++i)
        points.push_back(around(radians(-45.0f + 270.0f * static_cast<float>(i) / 16.0f), 0.42f) +
                         Vec2{0.0f, 0.2f});
    points.push_back({0.0f, -0.75f});
    pen.fill(points);
}

void sparkle(const Pen& pen) {
    pen.line({{-0.8f, 0.0f}, {0.8f, 0.0f}});
    pen.line({{0.0f, -0.8f}, {0.0f, 0.8f}});
    pen.dot({0.62f, -0.62f}, 0.6f * pen.width);
}

void zzz(const Pen& pen) {
    for (int k = 0; k < 3; ++k) {
        const auto up = static_cast<float>(k);
        const Vec2 at{-0.42f + 0.34f * up, 0.32f - 0.36f * up};
        // Each letter stands higher and further right than the last and is smaller: 0.2, 0.17,
        // then 0.14.
        const float r = 0.2f - 0.03f * up;
        pen.canvas.polyline(
            {at + Vec2{-r, -r}, at + Vec2{r, -r}, at + Vec2{-r, r}, at + Vec2{r, r}},
            pen.width * 0.6f, pen.color);
    }
}

void book(const Pen& pen) {
    pen.fill({{0.0f, -0.32f},
              {-0.75f, -0.48f},
              {-0.75f, 0.45f},
              {0.0f, 0.58f},
              {0.75f, 0.45f},
              {0.75f, -0.48f}});
    // The fold in the middle needs a darker shade, as the page's own colour would not show on it.
    pen.canvas.line({0.0f, -0.3f}, {0.0f, 0.55f}, pen.width / 2.0f, pen.color.darkened(0.25f));
}

void leaf(const Pen& pen) {
    std::vector<Vec2> points;
    for (int i = 0; i <= 32; ++i) {
        // Goes down one side to the tip at i = 16 and back up the other. The step at 32 would
        // repeat the first point, so it is left out.
        const float u = static_cast<float>(i <= 16 ? i : 32 - i) / 16.0f;
        const float side = i <= 16 ? 1.0f : -1.0f;
        if (i < 32)
            points.push_back(
                Vec2{std::sin(u * PI) * 0.32f * side, -0.78f + 1.56f * u}.rotated(-0.5f));
    }
    pen.fill(points);
}

void peanut(const Pen& pen) {
    pen.dot({0.0f, -0.3f}, 0.34f);
    pen.dot({0.0f, 0.3f}, 0.34f);
    pen.dot({}, 0.26f);
}

// A dab of paint, for a colour.
std::vector<Vec2> dab_edge() {
    std::vector<Vec2> points;
    for (int i = 0; i < 28; ++i) {
        const float angle = TAU * static_cast<float>(i) / 28.0f;
        // Two waves of different count make the edge uneven but still closed, since both fit a
        // whole number of times into the turn. The radius stays between 0.55 and 0.77.
        points.push_back(around(
            angle, 0.66f + 0.07f * std::sin(3.0f * angle + 0.6f) + 0.04f * std::sin(5.0f * angle)));
    }
    return points;
}

void dab(const Pen& pen) {
    pen.fill(dab_edge());
    pen.dot({0.72f, 0.66f}, 0.13f);
}

void pale_dab(const Pen& pen) {
    std::vector<Vec2> edge = dab_edge();
    // The filling has a fixed pale colour; the icon's own colour only draws the edge and the
    // splash.
    pen.canvas.polygon(edge, Color{1.0f, 0.99f, 0.94f});
    // A polyline does not close by itself, so the first point comes again at the end.
    edge.push_back(edge.front());
    pen.canvas.polyline(edge, 0.6f * pen.width, pen.color);
    pen.dot({0.72f, 0.66f}, 0.13f);
}

void ball(const Pen& pen) {
    pen.dot({}, 0.68f);
}

void block(const Pen& pen) {
    pen.canvas.round_rect({{-0.62f, -0.62f}, {1.24f, 1.24f}}, 0.1f, pen.color);
}

void stick(const Pen& pen) {
    pen.canvas.polyline({{-0.78f, 0.5f}, {0.78f, -0.5f}}, 1.5f * pen.width, pen.color);
}

void pillow(const Pen& pen) {
    std::vector<Vec2> points;
    for (int i = 0; i < 32; ++i) {
        const float angle = TAU * static_cast<float>(i) / 32.0f;
        // The radius is 0.6 along the axes and 0.74 on the diagonals, which gives four soft
        // corners.
        const float round = 0.6f + 0.14f * std::abs(std::sin(2.0f * angle));
        points.push_back({std::cos(angle) * round * 1.1f, std::sin(angle) * round * 0.9f});
    }
    pen.fill(points);
    pen.canvas.circle({}, 0.1f, pen.color.darkened(0.25f));
}

void pinwheel(const Pen& pen) {
    for (int i = 0; i < 4; ++i) {
        const float angle = PI / 2.0f * static_cast<float>(i);
        // Each blade covers 0.75 radians, about 43 of its 90 degrees; the rest stays open, so that
        // a turn can be seen.
        pen.fill({{}, around(angle, 0.8f), around(angle + 0.75f, 0.55f)});
    }
    pen.canvas.circle({}, 0.12f, pen.color.darkened(0.25f));
}

void lines(const Pen& pen) {
    // Each pair is a height and a right end, not a point. All lines start at the same left edge
    // and end sooner further down.
    for (const auto& [y, end] : {Vec2{-0.45f, 0.62f}, Vec2{0.0f, 0.5f}, Vec2{0.45f, 0.1f}})
        pen.line({{-0.62f, y}, {end, y}});
}

struct Icon {
    std::string_view name;
    Color pastel;
    // Takes everything from the Pen, so one function can serve several names in different colours.
    void (*draw)(const Pen&);
};
// The names are what callers pass in and must match exactly. If two rows had the same name, only
// the first would be found.
constexpr Icon ICONS[] = {
    {"star", {0.96f, 0.76f, 0.36f}, star},       {"heart", {0.93f, 0.55f, 0.58f}, heart},
    {"note", {0.55f, 0.6f, 0.78f}, note},        {"question", {0.6f, 0.62f, 0.7f}, question},
    {"exclaim", {0.93f, 0.55f, 0.45f}, exclaim}, {"bulb", {0.97f, 0.8f, 0.4f}, bulb},
    {"moon", {0.95f, 0.84f, 0.5f}, moon},        {"sun", {0.97f, 0.74f, 0.38f}, sun},
    {"flower", {0.93f, 0.62f, 0.68f}, flower},   {"cloud", {0.7f, 0.78f, 0.88f}, cloud},
    {"drop", {0.55f, 0.72f, 0.88f}, drop},       {"sparkle", {0.96f, 0.78f, 0.4f}, sparkle},
    {"zzz", {0.62f, 0.66f, 0.8f}, zzz},          {"book", {0.6f, 0.72f, 0.6f}, book},
    {"feather", {0.5f, 0.5f, 0.56f}, leaf},      {"leaf", {0.56f, 0.74f, 0.5f}, leaf},
    {"peanut", {0.82f, 0.64f, 0.44f}, peanut},   {"red", {0.86f, 0.42f, 0.34f}, dab},
    {"green", {0.52f, 0.68f, 0.42f}, dab},       {"white", {0.8f, 0.68f, 0.5f}, pale_dab},
    {"round", {0.62f, 0.65f, 0.76f}, ball},      {"square", {0.62f, 0.65f, 0.76f}, block},
    {"long", {0.62f, 0.65f, 0.76f}, stick},      {"soft", {0.93f, 0.7f, 0.7f}, pillow},
    {"turns", {0.93f, 0.62f, 0.5f}, pinwheel},   {"words", {0.6f, 0.62f, 0.7f}, lines},
};

const Icon* find(std::string_view name) {
    const auto* found = std::ranges::find(ICONS, name, &Icon::name);
    // The result points into the constant table, so it stays valid and nobody has to free it.
    return found == std::end(ICONS) ? nullptr : found;
}

}  // namespace

bool known(std::string_view icon) {
    return find(icon) != nullptr;
}

void draw(Canvas& canvas, std::string_view name, Vec2 middle, float size, float turn) {
    const Icon* icon = find(name);
    // An unknown name draws nothing. A size of zero has to stop here too, as the pen's width is
    // divided by it.
    if (!icon || size <= 0.0f)
        return;
    constexpr float LEAST_PEN = 2.5f;  // or small icons lose their lines
    // The size is half the icon's width, since the frame runs from -1 to 1. The push needs its pop
    // below, or later drawing would stay in this frame.
    canvas.push(Transform2D::at(middle, turn, {size, size}));
    // At size 10 the pen is 0.25 units, which is 2.5 on the canvas. Above 12.5 the 0.2 takes over
    // and lines grow with the icon: at size 40 they are 8 wide.
    icon->draw({canvas, icon->pastel, std::max(LEAST_PEN / size, 0.2f)});
    canvas.pop();
}

}  // namespace thought_icons
