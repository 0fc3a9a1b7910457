#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/base/gradient.h"
#include "platform/base/transform.h"
#include "platform/canvas/icon.h"
#include "platform/canvas/style_box.h"
#include "platform/canvas/text_layout.h"
#include "platform/space/material.h"

// How text looks beyond its font. Widths are in the units of the control.
struct TextPaint {
    Color color = WHITE;
    float outline = 0.0f;
    Color outline_color = BLACK;
    Color shadow = CLEAR;  // without an offset it is a glow
    Vec2 shadow_offset;
    float shadow_outline = 0.0f;
    float shadow_blur = 0.0f;
    int first_characters = -1;                        // show only so many; -1: all
    const std::vector<Color>* span_colors = nullptr;  // instead of `color`, one a span
};

struct IconShade {
    Color color = BLACK;
    Vec2 offset;
    float grow = 1.0f, blur = 0.0f;
};

// Takes down what controls draw in a frame. Everything has smooth edges, whatever the scale.
// Coordinates are those of the control that draws; the renderer gets pixels.
class Canvas {
public:
    struct Vertex {
        float x, y;
        float u, v;
        std::uint16_t color[4];  // 0 to 4, so that tints can brighten
        std::uint8_t layer, kind, add, spare;
    };
    enum Kind : std::uint8_t { COVERAGE, TEXTURE, GROUP };

    // Everything outside is hidden: a rectangle of pixels and, within it, a rounded box.
    struct Clip {
        Rect pixels;
        bool rounded = false;
        Transform2D to_box;  // from pixels, origin in the box's centre
        Vec2 half;
        std::array<float, 4> radius{};
        float pixel = 1.0f;  // one pixel in units of the box
        bool operator==(const Clip&) const = default;
    };
    struct Batch {
        enum class Step : std::uint8_t {
            DRAW,
            OPEN_GROUP,   // what follows goes into a picture of its own
            CLOSE_GROUP,  // which is now laid over what was there
        };
        std::uint32_t first = 0, count = 0;  // indices
        Clip clip;
        TextureRef texture;
        MaterialRef material;
        Transform2D to_control;  // from pixels to 0..1 across the control that has the program
        Vec2 control_size;
        int layer = 0;
        Step step = Step::DRAW;
    };

    // `size` in units, `pixels` of the target.
    void begin(Vec2 size, Vec2 pixels);
    // Programs that read the screen see what lay on it when their layer began to need it. `unit`:
    // what one of the layer's own units is in those of `begin`.
    void begin_layer(float unit = 1.0f);

    // A stack: what is pushed holds until the matching pop.
    void push(const Transform2D& place, Color tint = WHITE);
    void push_clip(const Rect& box, const std::array<float, 4>& radius = {});
    void push_program(MaterialRef material, Vec2 control_size);
    void pop();
    // Everything until `close_group` becomes one picture, seen through as a whole.
    void open_group();
    void close_group(float opacity);
    [[nodiscard]] const Transform2D& to_pixels() const { return now().to_pixels; }
    [[nodiscard]] float pixels_per_unit() const { return now().scale; }
    [[nodiscard]] bool can_see(const Rect& box) const;

    void set_additive(bool on) { add_ = on; }  // what follows adds its light

    void rect(const Rect& box, Color color);
    void gradient(const Rect& box, const Gradient& colors, bool across = false);
    void round_rect(const Rect& box, float radius, Color color);
    void style(const StyleBox& look, const Rect& box);

    void circle(Vec2 center, float radius, Color color);
    void glow(Vec2 center, Vec2 radius, const Gradient& colors);  // from the middle outward
    void arc(Vec2 center, float radius, float from, float to, float width, Color color);
    void ring(Vec2 center, float radius, float width, Color color);
    void line(Vec2 from, Vec2 to, float width, Color color);
    // One stroke with round joins and ends; see-through colours do not pile up.
    void polyline(std::span<const Vec2> points, float width, Color color, bool closed = false);
    void polyline(std::initializer_list<Vec2> points, float width, Color color,
                  bool closed = false) {
        polyline(std::span(points.begin(), points.size()), width, color, closed);
    }
    // Any outline that does not cross itself. `colors`: one a point, or one for all.
    void polygon(std::span<const Vec2> points, std::span<const Color> colors);
    void polygon(std::span<const Vec2> points, Color color) { polygon(points, {&color, 1}); }
    void polygon(std::initializer_list<Vec2> points, Color color) {
        polygon(std::span(points.begin(), points.size()), color);
    }

    void texture(const TextureRef& picture, const Rect& box, Color tint = WHITE);
    void texture(const TextureRef& picture, const Rect& box, const Rect& part, Color tint);
    void icon(const IconPtr& icon, const Rect& box, Color tint = WHITE);
    // Its shape alone, drawn with a pen so much fatter and softened: the shadow it casts on a
    // window, or the light around it. An offset belongs into the box.
    void icon_shade(const IconPtr& icon, const Rect& box, Color color, float grow, float blur);
    void graphic(const Graphic& what, const Rect& box, Color tint = WHITE);
    void text(const TextLayout& text, Vec2 corner, const TextPaint& paint);
    // One line, its corner at the top left.
    void text(std::string_view text, Vec2 corner, float size, Color color,
              const FontPtr& font = {});

    // What the renderer takes. The first six indices are the whole target, for programs that are
    // painted apart.
    [[nodiscard]] const std::vector<Vertex>& vertices() const { return vertices_; }
    [[nodiscard]] const std::vector<std::uint32_t>& indices() const { return indices_; }
    [[nodiscard]] const std::vector<Batch>& batches() const { return batches_; }
    [[nodiscard]] Vec2 pixels() const { return pixels_; }

private:
    struct State {
        Transform2D to_pixels;
        Color tint = WHITE;
        Clip clip;
        MaterialRef material;
        Transform2D to_control;
        Vec2 control_size;
        float scale = 1.0f;
        bool upright = true;   // neither turned nor scaled since the screen
        bool own_size = true;  // not scaled, but perhaps turned
    };
    struct Edge {  // a point of an outline and the way out of the shape
        Vec2 at, out;
    };

    [[nodiscard]] const State& now() const { return states_.back(); }
    void use(const TextureRef& texture);
    std::uint32_t vertex(Vec2 at, Color color, float strength = 1.0f);
    std::uint32_t textured(Vec2 pixel, Vec2 uv, Color color, int layer, Kind kind);
    void triangle(std::uint32_t a, std::uint32_t b, std::uint32_t c);
    void quad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d);
    void fill(std::span<const Edge> outline, Vec2 middle, Color color);
    void between(std::span<const Edge> outer, std::span<const Edge> inner, Color color);
    void shade(const StyleBox& look, const Rect& box, std::span<const Edge> outline);
    void outline_of(const Rect& box, std::array<float, 4> radius, int parts,
                    std::vector<Edge>& to) const;
    void draw_glyphs(const TextLayout& text, Vec2 corner, float grow, float blur, Color color,
                     const TextPaint& paint);
    void stamp_icon(const Icon& icon, const Rect& box, Color color, IconLook look);
    // The size at which signs are painted: exact, or one of a few while something grows.
    [[nodiscard]] float paint_size(float pixels) const;
    [[nodiscard]] Rect snapped(const Rect& box) const;

    std::vector<State> states_;
    std::vector<Vertex> vertices_;
    std::vector<std::uint32_t> indices_;
    std::vector<Batch> batches_;
    std::vector<Edge> edge_a_, edge_b_;
    Vec2 size_, pixels_;
    int layer_ = 0;
    bool add_ = false;
    bool fresh_batch_ = true;
};
