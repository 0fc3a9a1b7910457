#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/box.h"
#include "platform/canvas/font.h"

enum class Align { START, CENTER, END };

// A stretch of text that is written in one way.
struct TextSpan {
    std::string text;
    FontPtr font;
    float size = 16.0f;
};

struct TextFlow {
    float width = std::numeric_limits<float>::infinity();
    bool wrap = false;          // otherwise only at line feeds
    bool ellipsis = false;      // what does not fit ends in "…"; otherwise it runs on
    int max_lines = 0;          // 0: as many as it takes
    float line_spacing = 0.0f;  // added between lines; may be negative
    Align align = Align::START;
};

// Text set in lines. Wrapping follows the rules for Chinese: no sign stands where it may not, two
// signs in a row move together, and no line ends a paragraph with a single character.
// Characters are counted in code points of all spans together.
class TextLayout {
public:
    struct Glyph {
        const Font* font;
        std::uint32_t id;
        float size;
        Vec2 place;  // of its pen, on the baseline
        float advance;
        int character;
        int span;
        std::uint8_t level;  // odd: it runs leftwards
    };
    struct Line {
        int first_glyph, end_glyph;
        int first_character, end_character;
        float top, height, baseline;
        float left, width;
        bool leftwards;  // some of it
    };

    TextLayout() = default;
    TextLayout(std::vector<TextSpan> spans, const TextFlow& flow);
    TextLayout(std::string_view text, FontPtr font, float size, const TextFlow& flow = {});

    [[nodiscard]] const std::vector<Glyph>& glyphs() const { return glyphs_; }
    [[nodiscard]] const std::vector<Line>& lines() const { return lines_; }
    [[nodiscard]] Vec2 size() const { return size_; }
    [[nodiscard]] int character_count() const { return character_count_; }
    [[nodiscard]] bool cut_short() const { return cut_short_; }  // it ended in "…"

    // Where a caret before this character stands: a box of no width, as high as its line.
    [[nodiscard]] Rect caret(int character) const;
    // The caret place nearest to a point.
    [[nodiscard]] int character_at(Vec2 point) const;
    [[nodiscard]] int line_of(int character) const;
    // The boxes that a stretch of characters covers, one a line.
    [[nodiscard]] std::vector<Rect> boxes(int from, int to) const;

private:
    [[nodiscard]] float edge(const Line& line, int character) const;

    std::vector<FontPtr> fonts_;  // keeps what the glyphs point to
    std::vector<Glyph> glyphs_;
    std::vector<Line> lines_;
    Vec2 size_;
    int character_count_ = 0;
    bool cut_short_ = false;
};

// The place before or after the sign at a caret. A sign may be several characters long: a face with
// its skin, a family, a flag.
[[nodiscard]] int sign_before(std::u32string_view text, int caret);
[[nodiscard]] int sign_after(std::u32string_view text, int caret);

// The width of one line.
[[nodiscard]] float text_width(std::string_view text, const FontPtr& font, float size);
