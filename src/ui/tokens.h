#pragma once

#include "platform/canvas/button.h"
#include "platform/canvas/points.h"
#include "platform/canvas/theme.h"

class Label;

// How the app's screens look: colours, sizes, layers and the styles made of them. Lengths are
// design points, in which every layer is laid out.
namespace Tokens {

inline constexpr const char* FONT_UI = "assets/fonts/NotoSansSC-Regular.ttf";
inline constexpr const char* FONT_VOICE = FONT_UI;
inline constexpr const char* FONT_HAND = "assets/fonts/MossHand-Regular.ttf";  // the player's

// Paper.
inline constexpr Color TEXT = Color::hex(0x3a3030);
inline constexpr Color TEXT_SECONDARY = Color::hex(0x5f514d);
inline constexpr Color TEXT_TERTIARY = Color::hex(0x6b5c58);
inline constexpr Color SURFACE = Color::hex(0xfffbf5);
inline constexpr Color SURFACE_SUNKEN = Color::hex(0xf3ece2);
inline constexpr Color SURFACE_GLASS = Color::hex(0xfffbf5, 0.86f);
inline constexpr Color GLASS_HAIRLINE = Color::hex(0xffffff, 0.28f);
inline constexpr Color FROST = WHITE;
inline constexpr Color DIVIDER = Color::hex(0x3a3030, 0.12f);
inline constexpr Color SCRIM = Color::hex(0x1c1612, 0.28f);

// The ring of the one thing to press.
inline constexpr Color PRIMARY_RING_ROOM = WHITE;
inline constexpr Color PRIMARY_RING_HALO = Color::hex(0x3a3030, 0.18f);
inline constexpr Color PRIMARY_RING_PAPER = Color::hex(0x3a3030, 0.55f);

inline constexpr Color ACCENT = Color::hex(0xd9a84e);
inline constexpr Color ACCENT_PRESSED = Color::hex(0xc18f3a);
inline constexpr Color DANGER = Color::hex(0xa8483c);
inline constexpr Color SUCCESS = Color::hex(0x4f6e44);

// Over the room.
inline constexpr Color ON_ROOM = WHITE;
inline constexpr Color ON_ROOM_SHADOW = Color::hex(0x000000, 0.4f);
inline constexpr Color ON_ROOM_DISABLED = Color::hex(0xffffff, 0.35f);
inline constexpr Color SHADOW = BLACK;
// Below words: black would turn a golden afternoon into slate.
inline constexpr Color ROOM_SHADE = Color::hex(0x422610);
inline constexpr Color SPEECH = WHITE;
inline constexpr Color SPEECH_OUTLINE = Color::hex(0x4a3728);
inline constexpr Color CURRENCY = Color::hex(0xffc857);
inline constexpr Color GLOW = Color::hex(0xffe9a8);
inline constexpr Color PEANUT = Color::hex(0xb9824f);
inline constexpr Color COUNTER_EMPTY = Color::hex(0xb8ad9f);
inline constexpr Color ENTRY_DARK = Color::hex(0x0e0b09);
inline constexpr Color ENTRY_GLOW{1.0f, 0.75f, 0.35f};
inline constexpr Color NO_TINT = WHITE;
inline constexpr Color BRIGHTEN{1.3f, 1.2f, 0.92f};  // the top of a highlight's pulse

// Cocoa glass.
inline constexpr Color PANEL_INK = Color::hex(0xfff8f2);
inline constexpr Color PANEL_INK2 = Color::hex(0xfff8f2, 0.72f);
inline constexpr Color PANEL_INK3 = Color::hex(0xfff8f2, 0.58f);
inline constexpr Color PANEL_LINE = Color::hex(0xfff8f2, 0.22f);
inline constexpr Color PANEL_TILE = Color::hex(0x120d0c, 0.38f);
inline constexpr Color PANEL_TILE_ON = Color::hex(0xfff8f2, 0.16f);
inline constexpr Color PANEL_DANGER = Color::hex(0xf19a8c);
inline constexpr Color MENU_BG = Color::hex(0x221b19, 0.62f);
inline constexpr Color MENU_BG_SHORT = Color::hex(0x221b19, 0.54f);
inline constexpr Color LOG_BG = Color::hex(0x1e1816, 0.66f);
inline constexpr Color SETTINGS_BG = Color::hex(0x1e1816, 0.92f);
inline constexpr Color DIALOG_BG = Color::hex(0x2c2421);  // no word shows through a question
inline constexpr Color DEV_PANEL_BG{0.11f, 0.086f, 0.07f, 0.86f};
inline constexpr Color DEV_PANEL_TEXT = Color::hex(0xffffff, 0.85f);

// The names under which the speech bubble knows them.
inline constexpr Color PAPER = SURFACE, PAPER_DEEP = SURFACE_SUNKEN, LINE = DIVIDER;
inline constexpr Color INK = TEXT, INK_SOFT = TEXT_SECONDARY, INK_FAINT = TEXT_TERTIARY;
inline constexpr Color AMBER = ACCENT, AMBER_PRESS = ACCENT_PRESSED, GOLD = CURRENCY;
inline constexpr Color LEAF = SUCCESS, BERRY = DANGER;
inline constexpr Color CHROME = GLASS_HAIRLINE, GLASS = SURFACE_GLASS;

struct TypeSizes {
    float small = 12, caption = 13, secondary = 15, body = 17, title = 17, large = 28, display = 72,
          clock = 112, clock_large = 168;
};
inline constexpr TypeSizes TYPE{};
struct IconSizes {
    float small = 17, standard = 24, counter = 32, tile = 44, large = 30;
};
inline constexpr IconSizes ICON{};
struct Gaps {
    float xs = 4, sm = 8, md = 12, lg = 16, xl = 24, xxl = 32, xxxl = 48;
};
inline constexpr Gaps SPACE{};
struct Corners {
    float sm = 10, md = 16, lg = 28, card = 18, popover = 20, pill = 999;
};
inline constexpr Corners RADIUS{};
struct Durations {  // seconds
    float press = 0.08f, hud = 0.2f, panel = 0.24f, toast_in = 0.18f, toast_out = 0.22f,
          reward = 0.6f;
};
inline constexpr Durations MOTION{};

// Canvas layers by role: higher ones lie above and hear touches first.
struct Layers {
    int markers = 5, hud = 10, placement = 20, camera = 30, barrier = 90, panel = 100,
        confirmation = 105, toast = 108, dialogue = 110, system = 120;
};
inline constexpr Layers LAYERS{};

using ::android_scale;
using ::device_scale;
using ::scale_for;
// The screen's units for a point, for those who follow fingers in the room; 1 on a layer.
float scale(const Node& node);
inline float pt(const Node& node, float points) {
    return points * scale(node);
}
float pt_whole(const Node& node, float points);  // to whole pixels, as fonts and corners are
bool regular(const Node& node);                  // a screen of a tablet's size
// The screen's margins that notches and home bars take.
Sides safe_insets(const Node& node);
float keyboard_height(const Node& node);
// Words on the room itself grow as what is read does, as far as its drawings leave them room.
void set_size_on_room(Label& words, float points);

enum class Kind { secondary, primary, panel, panel_primary, chrome, glass };

StyleBox card(const Node& node, Color color = SURFACE, float radius = RADIUS.lg, float margin = 24);
StyleBox button_style(const Node& node, Kind kind = Kind::secondary,
                      ControlState state = ControlState::NORMAL);
StyleBox white_button_style(const Node& node, ControlState state = ControlState::NORMAL);
void make_white_button(const Node& node, Button& button, float font_size, float min_height = 52);
StyleBox& ring_room(const Node& node, StyleBox& style);
StyleBox round_style(const Node& node, bool on_room = false,
                     ControlState state = ControlState::NORMAL);
// All five looks of a kind at once.
void style_button(const Node& node, Button& button, Kind kind);

const FontPtr& bold_font();  // the voice: headings, and whatever can be pressed
std::shared_ptr<Theme> make_theme(const Node& node);        // for paper
std::shared_ptr<Theme> make_panel_theme(const Node& node);  // for cocoa glass
TextureRef switch_icon(const Node& node, bool on, bool disabled,
                       Color off_track = PANEL_INK.with_alpha(0.22f));

}  // namespace Tokens
