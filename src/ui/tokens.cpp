/*
 * Converts design points into the units of a node's screen or layer, and builds button styles,
 * whole themes and switch pictures from the constants in the header. Nearly all styles begin with
 * card, which rounds corners to whole pixels, and then add fill and border by state. make_theme
 * gathers them for paper, and make_panel_theme takes that result and replaces what differs.
 * Results depend on the node's scale when they are made, so they have to be made again after it
 * changes.
 */
#include "ui/tokens.h"

#include <algorithm>
#include <cmath>

#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/label.h"
#include "platform/canvas/points.h"
#include "platform/device/arguments.h"
#include "platform/device/device.h"
#include "platform/device/system_info.h"
#include "platform/tree/scene_tree.h"

namespace {

// The loops that fill styles walk this list; a state left out of it would get no box from them.
constexpr ControlState STATES[] = {ControlState::NORMAL,  ControlState::HOVER,
                                   ControlState::PRESSED, ControlState::HOVER_PRESSED,
                                   ControlState::FOCUS,   ControlState::DISABLED};

constexpr Vec2 SWITCH{46, 28};

// Hover and focus are not treated as pressed, so in the styles below they look like the normal
// state.
bool is_pressed(ControlState state) {
    return state == ControlState::PRESSED || state == ControlState::HOVER_PRESSED;
}

// What a scripted run may pretend about the screen.
template <typename T>
const T* pretended(const Node& node, const char* name) {
    // Null unless the node is in a tree and the run was started with --qa, so callers fall back to
    // the real screen.
    if (!node.tree() || !arguments().has("--qa"))
        return nullptr;
    // The pointer form of any_cast gives null for a different stored type and does not throw, so
    // qa_keyboard_height has to be stored as a double and not as a float.
    return std::any_cast<T>(node.tree()->root().meta(name));
}

Vec2 viewport(const Node& node) {
    return node.tree() ? node.tree()->content_size() : device().screen().viewport();
}

// Units of the screen's content that make one of those in which the node is laid out.
float layer_scale(const Node& node) {
    const CanvasLayer* layer = CanvasLayer::of(node);
    return layer ? layer->scale() : 1.0f;
}

// The same for lengths that are given in points wherever the node is.
float point_scale(const Node& node) {
    // On a layer its own scale counts, elsewhere the size of a point. Tokens::scale differs: it
    // gives 1 on a layer, where lengths are already in points.
    return CanvasLayer::of(node) ? layer_scale(node) : point_size(node);
}

// The off track's colour is painted into the pictures, so a theme with another colour needs its
// own set of four.
void set_switches(const Node& node, CheckTheme& check, Color off_track) {
    const auto mark = [&](bool on, bool disabled) {
        return Graphic(Tokens::switch_icon(node, on, disabled, off_track), SWITCH);
    };
    check.checked = mark(true, false);
    check.unchecked = mark(false, false);
    check.checked_disabled = mark(true, true);
    check.unchecked_disabled = mark(false, true);
}

float border(const Node& node, float points) {
    // Never thinner than one pixel. At a scale of 0.8, half a point is 0.4 pixels and would round
    // to 0; the lower bound gives 1.25 points, which is one pixel.
    return std::max(1.0f / point_scale(node), Tokens::pt_whole(node, points));
}

}  // namespace

float Tokens::scale(const Node& node) {
    return CanvasLayer::of(node) ? 1.0f : point_size(node);
}

float Tokens::pt_whole(const Node& node, float points) {
    const float unit = point_scale(node);
    // Rounds in pixels and converts back: 17 points at a scale of 1.3 are 22.1 pixels, become 22,
    // and return as about 16.92.
    return std::round(points * unit) / unit;
}

bool Tokens::regular(const Node& node) {
    const Screen& screen = device().screen();
    // A window of 1536 by 2048 at a device scale of 2 has a short side of 768 and counts as
    // regular. Taking the shorter side makes the answer the same after a rotation. A screen that
    // is not visible is judged by the viewport instead.
    const Vec2 size =
        screen.visible ? screen.window / std::max(1.0f, device_scale()) : viewport(node);
    return std::min(size.x, size.y) >= 600.0f;
}

Sides Tokens::safe_insets(const Node& node) {
    const float unit = layer_scale(node);
    // Pretended margins are given in the content's units, so only the layer's scale has to be
    // divided out.
    if (const auto* insets = pretended<Sides>(node, "qa_safe_insets"))
        return {insets->left / unit, insets->top / unit, insets->right / unit,
                insets->bottom / unit};
    const Screen& screen = device().screen();
    // Besides other platforms this stops a window without a size, by which the ratio below would
    // divide.
    if (!system_info().mobile() || screen.window.x <= 0.0f || screen.window.y <= 0.0f)
        return {};
    // From window pixels to the content's units, then to the layer's. With a window 1170 wide, a
    // viewport of 390 and a layer scale of 1.5, a margin of 90 pixels becomes 20.
    const Vec2 ratio = viewport(node) / screen.window / unit;
    return {std::max(0.0f, screen.unsafe.left) * ratio.x,
            std::max(0.0f, screen.unsafe.top) * ratio.y,
            std::max(0.0f, screen.unsafe.right) * ratio.x,
            std::max(0.0f, screen.unsafe.bottom) * ratio.y};
}

float Tokens::keyboard_height(const Node& node) {
    if (const auto* height = pretended<double>(node, "qa_keyboard_height"))
        return static_cast<float>(*height) / layer_scale(node);
    const Screen& screen = device().screen();
    // The same conversion as in safe_insets, for height alone; the lower bound of 1 avoids
    // dividing by an empty window.
    return screen.keyboard_height * viewport(node).y / std::max(1.0f, screen.window.y) /
           layer_scale(node);
}

void Tokens::set_size_on_room(Label& words, float points) {
    constexpr float MOST = 1.4f;
    const float on_layer = point_scale(words) / point_size(words);  // one that is read has grown
    // Only the growth that the layer has not already given is added, and never a shrinking. With a
    // reading growth of 1.5 on a layer grown by 1.2, 12 points become 15; beyond 1.4 times it
    // stops.
    const float size = points * std::clamp(reading_growth(words) / on_layer, 1.0f, MOST);
    // May be called repeatedly: an unchanged size is not set again.
    if (words.font_size() != size)
        words.set_font_size(size);
}

// The radius is rounded to pixels, while the margin is used as it is given.
StyleBox Tokens::card(const Node& node, Color color, float radius, float margin) {
    StyleBox box;
    box.fill = color;
    box.margin = Sides::all(margin);
    return box.set_radius(pt_whole(node, radius));
}

// Each kind returns from its own case except secondary, which leaves the switch for the code after
// it. A new kind without a return or break would run on into the next case.
StyleBox Tokens::button_style(const Node& node, Kind kind, ControlState state) {
    const bool pressed = is_pressed(state), disabled = state == ControlState::DISABLED;
    StyleBox box;
    switch (kind) {
        case Kind::primary:
            box = card(node, SURFACE.with_alpha(0.0f), RADIUS.pill, 12);
            if (pressed)
                box.fill = TEXT.with_alpha(0.06f);
            // A disabled primary button loses its ring, while panel_primary keeps a border and
            // only changes its colour.
            if (!disabled)
                box.set_border(border(node, 1.5f), PRIMARY_RING_PAPER);
            return box;
        case Kind::panel:
            return card(node,
                        pressed    ? PANEL_TILE_ON
                        : disabled ? PANEL_TILE.with_alpha(0.2f)
                                   : PANEL_TILE,
                        RADIUS.sm, 12);
        case Kind::panel_primary:
            box = card(node, pressed ? PANEL_TILE_ON : PANEL_TILE.with_alpha(0.0f), RADIUS.sm, 12);
            return box.set_border(border(node, 1.5f), disabled ? PANEL_LINE : ACCENT);
        case Kind::chrome:
            box = card(node, SURFACE.with_alpha(pressed ? 0.82f : 0.62f), RADIUS.pill, 12);
            return box.set_border(border(node, 0.5f), GLASS_HAIRLINE);
        case Kind::glass:
            box = card(node, pressed ? SURFACE_SUNKEN : SURFACE_GLASS, RADIUS.pill, 12);
            return box.set_border(border(node, 0.5f), GLASS_HAIRLINE);
        case Kind::secondary:
            break;
    }
    box = card(node, SURFACE_SUNKEN, RADIUS.md, 12);
    if (pressed)
        box.fill = SURFACE_SUNKEN.darkened(0.06f);
    if (disabled)
        box.fill = SURFACE_SUNKEN.with_alpha(0.45f);
    return box.set_border(border(node, 1.0f), DIVIDER);
}

StyleBox Tokens::white_button_style(const Node& node, ControlState state) {
    const Color fill = is_pressed(state)                 ? PAPER_DEEP
                       : state == ControlState::DISABLED ? PAPER.with_alpha(0.6f)
                                                         : PAPER;
    StyleBox box = card(node, fill, RADIUS.pill, 12);
    // Wider at the sides than the 12 above and below, to suit the round ends.
    box.margin.left = box.margin.right = 22;
    box.shadow = Color::hex(0x281c14, 0.16f);
    box.shadow_size = pt_whole(node, 10);
    box.shadow_offset = {0.0f, 4};
    return box.set_border(border(node, 1.0f), LINE);
}

void Tokens::make_white_button(const Node& node, Button& button, float font_size,
                               float min_height) {
    button.set_flat(false);
    for (const ControlState state : STATES)
        button.set_style(state, white_button_style(node, state));
    button.set_text_color(INK);
    button.set_text_color(ControlState::DISABLED, INK_FAINT);
    button.set_outline(0.0f, CLEAR);
    button.set_font_size(pt_whole(node, font_size));
    // Replaces the least height but keeps the least width that the button already had.
    button.set_min_size({button.min_size().x, min_height});
}

// Changes the style it is given and returns that same one, so the caller's box is altered even if
// the result is ignored.
StyleBox& Tokens::ring_room(const Node& node, StyleBox& style) {
    style.set_border(border(node, 1.5f), PRIMARY_RING_ROOM);
    style.shadow = PRIMARY_RING_HALO;
    style.shadow_size = border(node, 1.0f);
    return style;
}

StyleBox Tokens::round_style(const Node& node, bool on_room, ControlState state) {
    const Color idle = on_room ? SURFACE.with_alpha(0.62f) : SURFACE_SUNKEN.with_alpha(0.9f);
    const Color pressed = on_room ? SURFACE.with_alpha(0.82f) : SURFACE_SUNKEN.darkened(0.06f);
    StyleBox box = card(node, is_pressed(state) ? pressed : idle, 15, 0);
    box.grow = -6;
    return box.set_border(1.0f, GLASS_HAIRLINE);
}

void Tokens::style_button(const Node& node, Button& button, Kind kind) {
    for (const ControlState state : STATES)
        button.set_style(state, button_style(node, kind, state));
}

const FontPtr& Tokens::bold_font() {
    // Loaded on the first call and kept for the whole run. If loading fails, the null pointer is
    // kept as well and later calls do not try again.
    static const FontPtr font = [] {
        const FontPtr voice = Font::load(FONT_VOICE);
        return voice ? voice->bold(0.6f) : voice;
    }();
    return font;
}

std::shared_ptr<Theme> Tokens::make_theme(const Node& node) {
    auto theme = std::make_shared<Theme>();
    const float body = pt_whole(node, TYPE.body);
    theme->font = Font::load(FONT_UI);
    theme->font_size = body;
    theme->label.color = TEXT;
    // Lines of 16, 18, 22 and 26 points for text of 12, 13, 15 and 17.
    theme->label.line_spacing = -8;
    // Together with the -8, a line comes to twice the font size less 8, whatever the font's own
    // height: 2 * 15 - 8 = 22. The 1.45 stands in when no font could be loaded.
    theme->label.line_spacing_em = 2.0f - (theme->font ? theme->font->line_height() : 1.45f);
    theme->scroll_bar = TEXT.with_alpha(0.22f);
    theme->scroll_bar_width = 3;

    theme->button.font = bold_font();
    theme->button.font_size = body;
    theme->button.text.set_enabled(TEXT);
    theme->button.text[ControlState::DISABLED] = TEXT_TERTIARY;
    // A copy, so it has to follow both text colours; later changes to the text do not reach the
    // icon.
    theme->button.icon = theme->button.text;
    theme->button.gap = 6;
    for (const ControlState state : STATES)
        theme->button.box[state] = button_style(node, Kind::secondary, state);

    // Copies just the part that a check shares with a button and leaves its switch pictures alone.
    // The lines after it then undo what should differ, such as the box, so they must stay below.
    static_cast<ButtonTheme&>(theme->check) = theme->button;
    theme->check.font = theme->font;
    theme->check.box.set_all(StyleBox{});
    theme->check.gap = SPACE.md;
    set_switches(node, theme->check, TEXT.with_alpha(0.18f));

    FieldTheme& field = theme->line_field;
    field.text = field.caret = TEXT;
    field.placeholder = TEXT_TERTIARY;
    field.selection = ACCENT.with_alpha(0.35f);
    field.box.set_all(card(node, SURFACE_SUNKEN, RADIUS.md, 12));
    // Copied once the field is complete; anything set on line_field later would be missing here.
    theme->text_area = field;

    theme->slider = {3, 22, TEXT.with_alpha(0.16f), ACCENT, SURFACE, Color::hex(0x241d22), WHITE};
    theme->panel = card(node);
    return theme;
}

std::shared_ptr<Theme> Tokens::make_panel_theme(const Node& node) {
    auto theme = make_theme(node);
    theme->label.color = PANEL_INK;
    theme->scroll_bar = PANEL_LINE;
    // The check holds its own copy of the button's colours, so both have to be changed.
    for (ButtonTheme* button : {&theme->button, static_cast<ButtonTheme*>(&theme->check)}) {
        button->text.set_enabled(PANEL_INK);
        button->text[ControlState::DISABLED] = PANEL_INK3;
        // Copied again, since the icons still have the paper theme's colours.
        button->icon = button->text;
    }
    for (const ControlState state : STATES)
        theme->button.box[state] = button_style(node, Kind::panel, state);

    // Replaces the four pictures that make_theme painted with the paper's track colour.
    set_switches(node, theme->check, PANEL_INK.with_alpha(0.22f));

    FieldTheme& field = theme->line_field;
    field.text = PANEL_INK;
    field.placeholder = PANEL_INK3;
    field.caret = ACCENT;
    field.box.set_all(card(node, PANEL_TILE, RADIUS.sm, 12));
    // The text area still holds the paper field, so it needs the new copy too.
    theme->text_area = field;
    theme->slider.line = PANEL_LINE;
    theme->panel = StyleBox{};
    return theme;
}

// Paints a pill-shaped track with a round knob, pixel by pixel. Each call makes a new image; at a
// scale of 2 it is 92 by 56 pixels, which set_switches shows at 46 by 28 points.
TextureRef Tokens::switch_icon(const Node& node, bool on, bool disabled, Color off_track) {
    const float unit = point_scale(node);
    const Vec2 pixels = SWITCH * unit;
    Image image(static_cast<int>(std::lround(pixels.x)), static_cast<int>(std::lround(pixels.y)));
    const float w = static_cast<float>(image.width), h = static_cast<float>(image.height);
    const float r = h / 2;
    Color track = on ? ACCENT : off_track;
    if (disabled)
        track.a *= 0.45f;
    const Color frost = FROST.with_alpha(disabled ? 0.6f : 1.0f);
    // The knob's middle lies half a height from its end, so it shares the centre of the track's
    // round end and keeps an even rim of 3 points.
    const Vec2 knob{on ? w - r : r, r};
    const float knob_radius = r - 3 * unit;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            // Measured from the pixel's middle, which keeps the shape symmetrical.
            const Vec2 p{static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f};
            // Distance to the nearest point of the line between the centres of both round ends, so
            // one formula covers the straight middle and the curves.
            const float far = distance(p, {std::clamp(p.x, r, w - r), r});
            // Gives an edge one pixel wide: a pixel whose middle lies exactly on the outline is
            // half covered, and half a pixel further out it is 0.
            const float cover = std::clamp(r - far + 0.5f, 0.0f, 1.0f);
            const float k = std::clamp(knob_radius - distance(p, knob) + 0.5f, 0.0f, 1.0f);
            Color c = lerp(track, frost, k);
            // Multiplied by cover last, so the track's outer edge fades out whatever the colour
            // beneath it.
            c.a = (k == 0.0f ? track.a : std::max(c.a, k)) * cover;
            const float channels[4] = {c.r, c.g, c.b, c.a};
            // Adding 0.5 rounds to the nearest step, as the cast alone would cut off: 0.5 becomes
            // 128. The channels have to lie between 0 and 1 to fit a byte.
            for (int i = 0; i < 4; ++i)
                image.at(x, y)[i] = static_cast<std::uint8_t>(channels[i] * 255.0f + 0.5f);
        }
    }
    return std::make_shared<Texture>(std::move(image), TextureOptions{false, true, false, false});
}
