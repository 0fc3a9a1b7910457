/*
 * Lays out short texts at a fixed size and checks the outcome: where lines break, how wide signs
 * run, what an ellipsis leaves, and in which order glyphs stand. Widths are given in ems, so a
 * case can be read as a number of full-width characters. Lines, carets and glyphs refer to the
 * text by character index, not by byte.
 */
#include "platform/canvas/text_layout.h"

#include <gtest/gtest.h>

#include "platform/base/text.h"
#include "platform/device/native.h"

namespace {

constexpr float SIZE = 20.0f;

// The lines as a reader sees them.
std::vector<std::string> lines(const std::string& text, float ems, TextFlow flow = {}) {
    flow.width = ems * SIZE;
    flow.wrap = true;
    const TextLayout layout(text, Font::standard(), SIZE, flow);
    const std::u32string all = to_code_points(text);
    std::vector<std::string> result;
    for (const TextLayout::Line& line : layout.lines())
        result.push_back(to_utf8(std::u32string_view(all).substr(
            line.first_character, line.end_character - line.first_character)));
    return result;
}

using Lines = std::vector<std::string>;

}  // namespace

TEST(TextLayout, BreaksAsChineseTypesettingDoes) {
    struct Case {
        const char* why;
        const char* text;
        float ems;
        Lines expected;
    };
    // In the first case seven ems would hold everything up to 了 and leave the stop to begin the
    // next line, so 了 moves down with it. With half an em more, the stop stays. In the case of
    // nine characters at eight ems, 呀 would stand alone, so 照 joins it.
    const Case cases[] = {
        {"a full stop never begins a line",
         "它在窗边睡着了。外面下雨",
         7,
         {"它在窗边睡着", "了。外面下雨"}},
        {"a stop may hang half over the end",
         "它在窗边睡着了。外面下雨",
         7.5f,
         {"它在窗边睡着了。", "外面下雨"}},
        {"an opening bracket never ends a line",
         "它说起那年（冬天）的事",
         6,
         {"它说起那年", "（冬天）的事"}},
        {"words stay whole", "它在读 Moby-Dick 呢喃", 6, {"它在读 ", "Moby-Dick ", "呢喃"}},
        {"too long a word breaks where it must",
         "Mississippimudpie",
         4,
         {"Mississi", "ppimud", "pie"}},
        {"nobody stands alone at the end", "今天也请多多关照呀", 8, {"今天也请多多关", "照呀"}},
        {"a flag and a family stay whole",
         "出发去🇨🇳看👨‍👩‍👧的家",
         4.5f,
         {"出发去🇨🇳", "看👨‍👩‍👧的家"}},
        {"line feeds hold", "一\n\n二", 8, {"一", "", "二"}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(lines(c.text, c.ems), c.expected) << c.why;
}

TEST(TextLayout, NeighbouringSignsMoveTogether) {
    const float apart =
        text_width("。", Font::standard(), SIZE) + text_width("”", Font::standard(), SIZE);
    // The pair closes up by half an em, 10 units at this size.
    EXPECT_NEAR(text_width("。”", Font::standard(), SIZE), apart - SIZE / 2, 0.1f);
}

TEST(TextLayout, EllipsisFitsTheRoom) {
    TextFlow flow;
    flow.width = 6 * SIZE;
    flow.ellipsis = true;
    const TextLayout cut("今天也请多多关照呀", Font::standard(), SIZE, flow);
    EXPECT_TRUE(cut.cut_short());
    EXPECT_EQ(cut.glyphs().size(), 6u);
    EXPECT_LE(cut.size().x, flow.width + 0.1f);

    // The same flow goes on with its ellipsis: 18 characters meet two lines of six ems, so the
    // text must be cut again.
    flow.wrap = true;
    flow.max_lines = 2;
    const TextLayout two("今天也请多多关照呀，明天也请多多关照", Font::standard(), SIZE, flow);
    EXPECT_EQ(two.lines().size(), 2u);
    EXPECT_TRUE(two.cut_short());
}

TEST(TextLayout, CaretAndTouchAgree) {
    TextFlow flow;
    flow.width = 5 * SIZE;
    flow.wrap = true;
    const TextLayout layout("窗外的云，像一只 sleeping 鲸鱼", Font::standard(), SIZE, flow);
    for (int i = 0; i < layout.character_count(); ++i) {
        const Rect caret = layout.caret(i);
        // A caret lies on the border of two characters; half a unit to the right is clearly inside
        // the one that follows it.
        EXPECT_EQ(layout.character_at({caret.position.x + 0.5f, caret.center().y}), i);
    }
}

TEST(TextLayout, OtherScriptsAreWrittenWithTheSystemsFontsAndTheirOwnWay) {
    class System final : public Native {
    public:
        std::vector<std::string> font_folders() override { return {"tests/platform/canvas/fonts"}; }
    } system;  // it has boxes for two letters, 0.6 and 0.4 wide
    // The layout looks for fonts through this local object, so it is withdrawn before the object
    // ends.
    use_native(&system);
    const TextLayout layout("雨مر م12雨", Font::standard(), SIZE);
    use_native(nullptr);
    std::string order;
    for (const TextLayout::Glyph& glyph : layout.glyphs())
        order += std::to_string(glyph.character);
    // The right-to-left run holds characters 1 to 6. Seen from the left it starts with its last
    // part, the number 5 6 in its own order, then 4 3 2 1; the characters 0 and 7 frame it.
    EXPECT_EQ(order, "05643217") << "the number in it runs as numbers do";
    EXPECT_NEAR(layout.glyphs()[3].advance, 0.6f * SIZE, 0.1f);
    EXPECT_NEAR(layout.caret(1).position.x, layout.caret(7).position.x, 0.1f)
        << "whoever writes on begins at its right";
}
