/*
 * Draws the line of words below the clock in one of several looks, which a setting picks. show()
 * lays the text out again when something has changed, and hang_below() fits the control to that
 * text, so it has to follow whenever show() brings new words or another look. Two children then
 * draw: one the glow, rim, shadow and icon, the other the letters and the lines beside them.
 */
#include "features/companionship/focus_caption.h"

#include <algorithm>

#include "core/setting.h"
#include "platform/canvas/canvas.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/icon.h"
#include "ui/tokens.h"

namespace {

constexpr Setting<std::string_view> LOOK{"ui", "focus_caption", "glass_lines"};

constexpr float UNDER_CLOCK = 4;  // the clock's line ends so far below its digits
constexpr float ICON_APART = 6, ICON_UP = 2;
constexpr float EDGE = 8;  // between a small window's edge and what stands beside the words

const Color SHADE = Color::hex(0x4a2c12);

}  // namespace

// Lengths are points, or shares of the words' height where they say so.
struct FocusCaption::Style {
    float size, large_size;
    float spacing = 0, large_spacing = 0;
    bool glass = false, icon = false;
    float rim = 0;  // white, around clear letters
    float ink = 1.0f;
    float lower = 0;
    struct Lines {
        float length = 0, apart = 0, thick = 0, at = 0.5f;  // `at`: a share of the height
        bool shares = false;                                // `length` and `apart` are shares
        float ink = 0;
    } lines;
};

const FocusCaption::Style& FocusCaption::style() const {
    using Tokens::TYPE;
    static constexpr Style::Lines GLASS_LINES{
        .length = 1.1f, .apart = 0.45f, .thick = 1.6f, .at = 0.54f, .shares = true, .ink = 0.9f};
    static constexpr Style::Lines THIN_LINES{
        .length = 22, .apart = 10, .thick = 1, .at = 0.52f, .ink = 0.7f};
    static constexpr Style GLASS{.size = 0.85f * TYPE.large,
                                 .large_size = 1.1f * TYPE.large,
                                 .spacing = 5,
                                 .large_spacing = 6,
                                 .glass = true,
                                 .rim = 0.7f,  // more would fill the narrow signs
                                 .lower = 2};
    static constexpr Style THIN{.size = TYPE.secondary,
                                .large_size = TYPE.body,
                                .spacing = 4,
                                .large_spacing = 5,
                                .ink = 0.9f,
                                .lower = 6};
    static constexpr Style OLD{.size = TYPE.secondary, .large_size = TYPE.secondary};
    static constexpr auto with = [](Style style, const Style::Lines& lines, bool icon) {
        style.lines = lines;
        style.icon = icon;
        return style;
    };
    // Indexed by Look, so the order must be that of LOOKS. A look added there without a style here
    // still compiles, but gets a text size of 0.
    static constexpr std::array<Style, LOOKS.size()> STYLES{with(GLASS, GLASS_LINES, false), OLD,
                                                            GLASS, with(THIN, THIN_LINES, false),
                                                            with(THIN, {}, true)};
    return STYLES[static_cast<std::size_t>(look_)];
}

FocusCaption::Look FocusCaption::chosen() {
    // An id that no row has, such as one stored for a look since removed, falls back to
    // GLASS_LINES.
    const auto* row = std::ranges::find_if(
        LOOKS, [id = LOOK.get()](const LookRow& look) { return look.id == id; });
    return row == LOOKS.end() ? Look::GLASS_LINES : static_cast<Look>(row - LOOKS.begin());
}

// Stores the id and not the index, so a stored choice survives a new order of LOOKS.
void FocusCaption::choose(Look look) {
    LOOK.set(LOOKS[static_cast<std::size_t>(look)].id);
}

FocusCaption::FocusCaption()
    : glass_(std::make_shared<Material>("features/ui/shaders/glass_digits")) {
    set_pointer_mode(PointerMode::IGNORE);
    // The middle of the upper edge stays put when hang_below() scales the line down, so it remains
    // centred and close to the digits.
    set_pivot({0.5f, 0.0f});
    const auto part = [this](const char* name, auto draw) -> Control& {
        auto& made = make<Control>(name);
        made.set_pointer_mode(PointerMode::IGNORE);
        made.fill_parent();
        made.on_draw = draw;
        return made;
    };
    // Two parts, because the glass material is set on the words alone and must not touch the glow
    // and shadow. The one behind is made first.
    part("Behind", [this](Canvas& canvas) { draw_behind(canvas); });
    front_ = &part("Words", [this](Canvas& canvas) { draw_words(canvas); });
}

void FocusCaption::show(std::string_view words, std::string_view mode, bool large, Look look) {
    if (words == words_ && mode == mode_ && large == large_ && look == look_)
        return;
    words_ = words;
    mode_ = mode;
    large_ = large;
    look_ = look;
    const Style& now = style();
    const float size = large ? now.large_size : now.size;
    gap_ = large ? now.large_spacing : now.spacing;
    FontPtr font = Font::load(Tokens::FONT_UI);
    // The font takes its spacing as a share of the text size, hence the division.
    if (font && gap_ > 0.0f)
        font = font->spaced(gap_ / size);
    text_ = TextLayout(words, font, size);
    front_->set_material(now.glass ? glass_ : nullptr);
    content_changed();
}

Vec2 FocusCaption::words_at() const {
    // The laid-out text ends with a gap after its last letter, which must not count when centring.
    // In a control 300 wide, a text of 105 with a gap of 5 starts at 100, and its letters run to
    // 200, around the middle at 150.
    return {(size().x - text_.size().x + gap_) / 2, 0};
}

void FocusCaption::hang_below(Vec2 clock_foot) {
    // Wide enough for what stands beside the words.
    const float high = text_.size().y, beside = 2 * high + 32;
    // Half the icon's width and half of ICON_APART: this moves the words right so that icon and
    // words are centred together. It must change along with the icon's size in draw_behind().
    const float icon = style().icon ? 1.15f * high / 2 + 3 : 0.0f;
    const Vec2 all{text_.size().x + 2 * beside, high};
    set_rect({{clock_foot.x - all.x / 2 + icon, clock_foot.y - UNDER_CLOCK + style().lower}, all});
    // Room is counted from the clock's middle to the nearer screen edge, as the line grows evenly
    // to both sides. With 180 there and 215 needed, the scale is (180 - 8) / 215 = 0.8; it never
    // goes above 1.
    const float room = std::min(clock_foot.x, CanvasLayer::of(*this)->room().x - clock_foot.x);
    const float wide = text_.size().x / 2 + lines_reach();
    set_scale(std::min(1.0f, (room - EDGE) / wide));
}

float FocusCaption::lines_reach() const {
    // How far a line's outer end lies from the words: 1.1 + 0.45 = 1.55 text heights for the glass
    // lines, 22 + 10 = 32 points for the thin ones.
    const Style::Lines& lines = style().lines;
    return (lines.apart + lines.length) * (lines.shares ? text_.size().y : 1.0f);
}

void FocusCaption::draw_behind(Canvas& canvas) const {
    if (words_.empty())
        return;
    const Style& now = style();
    const Vec2 words = text_.size();
    canvas.glow(size() / 2, words * Vec2{1.0f, 1.1f},
                {{0.0f, SHADE.with_alpha(0.4f)},
                 {0.5f, SHADE.with_alpha(0.24f)},
                 {1.0f, SHADE.with_alpha(0.0f)}});
    // The letters themselves are fully clear here, so only their rim and shadow appear;
    // draw_words() puts the ink on top.
    TextPaint rim;
    rim.color = WHITE.with_alpha(0.0f);
    rim.outline = now.rim;
    rim.outline_color = WHITE.with_alpha(0.6f);
    rim.shadow = SHADE.with_alpha(0.85f);
    rim.shadow_offset = {0, 1};
    rim.shadow_blur = 8;
    canvas.text(text_, words_at(), rim);
    if (now.icon) {
        const float side = 1.15f * words.y;
        const Vec2 corner{words_at().x - ICON_APART - side, (words.y - side) / 2 - ICON_UP};
        const IconPtr icon =
            Icon::load(mode_ == "relax" ? "ui/icons/drawn/relax" : "ui/icons/drawn/study");
        if (icon)
            canvas.icon(icon, {corner, {side, side}}, WHITE.with_alpha(now.ink));
    }
}

void FocusCaption::draw_words(Canvas& canvas) const {
    const Style& now = style();
    TextPaint ink;
    ink.color = WHITE.with_alpha(now.ink);
    canvas.text(text_, words_at(), ink);
    const Style::Lines& lines = now.lines;
    if (lines.length <= 0.0f || words_.empty())
        return;
    const float length = lines.length * (lines.shares ? text_.size().y : 1.0f);
    const float left = words_at().x - lines_reach();
    // Leaves out the gap after the last letter, or the right line would stand farther off than the
    // left. With letters from 100 to 200 and thin lines, they run from 68 to 90 and from 210 to
    // 232.
    const float right = words_at().x + text_.size().x - gap_ + lines_reach() - length;
    const float top = text_.size().y * lines.at - lines.thick / 2;
    for (const float x : {left, right})
        canvas.rect({{x, top}, {length, lines.thick}}, WHITE.with_alpha(lines.ink));
}
