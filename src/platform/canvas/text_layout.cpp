/*
 * Turns spans of text into placed glyphs and lines. A Setter joins the spans into one row of code
 * points, chooses fonts and possible breaks, then takes each paragraph through writing levels,
 * shaping, wrapping and line building. The constructor takes over its results, aligns the lines
 * and turns places within a line into places within the layout; caret(), character_at() and
 * boxes() only read them. A character is an index into the joined code points throughout, and a
 * glyph keeps the one it came from, which ties the picture to the text.
 */
#include "platform/canvas/text_layout.h"

#include <hb.h>
#include <linebreak.h>

#include <algorithm>
#include <cassert>
#include <cmath>

#include "platform/base/text.h"
#include "platform/canvas/font_file.h"
#include "platform/canvas/writing_way.h"

namespace {

// At full width an opener is empty in its left half and a closer in its right one; tightening and
// overhang rest on that.
constexpr std::u32string_view OPENERS = U"“‘（《〈【「『〔［｛";
constexpr std::u32string_view CLOSERS = U"、。，．：；！？”’）》〉】」』〕］｝";
// Signs whose ink stands in the left half, so that a centred line seems to lean left.
constexpr std::u32string_view LEFT_HEAVY = U"、。，！？";
constexpr float LEAN_EM = 0.22f;
constexpr float EMOJI_SIZE = 0.86f;  // as high as the words around it

bool opens(char32_t c) {
    return OPENERS.find(c) != OPENERS.npos;
}
bool closes(char32_t c) {
    return CLOSERS.find(c) != CLOSERS.npos;
}
bool blank(char32_t c) {
    return c == U' ' || c == U'\t' || c == U'\n' || c == U'\u3000';
}

// Belongs to the sign before it.
bool joins_back(char32_t c) {
    // In order: the selector that asks for a picture, the joiner, the keycap ring, the skin tones
    // and the combining accents.
    return c == 0xFE0F || c == 0x200D || c == 0x20E3 || (c >= 0x1F3FB && c <= 0x1F3FF) ||
           (c >= 0x300 && c < 0x370);
}
// Marks that join signs or part them, and are never seen.
bool unseen(char32_t c) {
    return (c >= 0x200B && c <= 0x200F) || c == 0x2060 || c == 0xFEFF;
}
bool flag_half(char32_t c) {
    return c >= 0x1F1E6 && c <= 0x1F1FF;
}

// Two full-width signs in a row stand closer: the font knows which half of them is empty.
std::vector<hb_feature_t> tightened(std::u32string_view text, int from, int end) {
    std::vector<hb_feature_t> features;
    for (int i = from; i + 1 < end; ++i) {
        int narrow = -1;
        // The half that is given up lies between the two signs. In "。」" it is the right half of
        // the first; in "「『" it is the left half of the second. A closer gives way before an
        // opener too.
        if (closes(text[i]) && (closes(text[i + 1]) || opens(text[i + 1])))
            narrow = i;
        else if (opens(text[i]) && opens(text[i + 1]))
            narrow = i + 1;
        if (narrow >= 0)
            features.push_back({HB_TAG('h', 'a', 'l', 't'), 1, static_cast<unsigned>(narrow),
                                static_cast<unsigned>(narrow + 1)});
    }
    return features;
}

// Does the work of one layout: build it, call run() once, then move the public fields out. It
// keeps references to the spans and the flow, so both must outlive it, and each span needs a font.
class Setter {
public:
    Setter(const std::vector<TextSpan>& spans, const TextFlow& flow) : spans_(spans), flow_(flow) {
        for (std::size_t s = 0; s < spans.size(); ++s) {
            const std::u32string part = to_code_points(spans[s].text);
            text_ += part;
            span_of_.resize(text_.size(), static_cast<int>(s));
        }
        advances_.resize(text_.size());
        levels_.resize(text_.size());
        find_fonts();
        find_breaks();
    }

    void run() {
        int from = 0;
        const int size = static_cast<int>(text_.size());
        while (!full()) {
            int end = from;
            while (end < size && text_[end] != U'\n')
                ++end;
            set_paragraph(from, end);
            if (end >= size)
                return;
            from = end + 1;
        }
        // Reached only when the lines are used up while text is left. A text that ends in a line
        // break still gets its empty last line, as `from` then equals the size and is set once
        // more.
        cut_short = true;
    }

    std::vector<TextLayout::Glyph> glyphs;
    std::vector<TextLayout::Line> lines;
    std::vector<FontPtr> stand_ins;  // that the glyphs point to
    bool cut_short = false;
    [[nodiscard]] int character_count() const { return static_cast<int>(text_.size()); }

private:
    [[nodiscard]] bool full() const {
        return flow_.max_lines > 0 && static_cast<int>(lines.size()) >= flow_.max_lines;
    }

    // Another font for signs that the text's own does not have, and for those that ask to be drawn
    // as a picture.
    void find_fonts() {
        constexpr char32_t EVERY_FONT_HAS = 0x7F;
        stand_in_.resize(text_.size());
        for (std::size_t i = 0; i < text_.size(); ++i) {
            const char32_t c = text_[i];
            const bool asked = i + 1 < text_.size() && text_[i + 1] == 0xFE0F;
            const bool picture = i > 0 && text_[i - 1] == 0x200D && stand_in_[i - 1];
            if (joins_back(c) || unseen(c) || picture)
                stand_in_[i] = i > 0 ? stand_in_[i - 1] : nullptr;
            else if (asked || (c > EVERY_FONT_HAS && !spans_[span_of_[i]].font->has(c)))
                stand_in_[i] = Font::for_sign(c, asked);
            // Glyphs hold bare pointers, so the fonts are kept alive here. Only neighbours are
            // compared, and a font may be listed more than once.
            if (stand_in_[i] && (stand_ins.empty() || stand_ins.back() != stand_in_[i]))
                stand_ins.push_back(stand_in_[i]);
        }
    }

    void find_breaks() {
        static const bool ready = (init_linebreak(), true);
        (void)ready;
        breaks_.resize(text_.size());
        static_assert(sizeof(char32_t) == sizeof(utf32_t));
        if (!flow_.wrap)
            return;
        // The library is older than emoji and stops the app at half a flag: it sees an ideograph
        // for each of them, and marks for what belongs to it.
        std::u32string known = text_;
        // Goes from sign to sign and keeps the length, so breaks_ still fits text_. A flag of two
        // halves becomes an ideograph and an accent, between which no line ends.
        for (int i = 0; i < character_count(); i = sign_after(text_, i)) {
            if (known[i] >= 0x1F000 && known[i] < 0x20000)
                known[i] = U'一';
            else if (known[i] == 0xFFFF)
                known[i] = 0xFFFD;
            for (int k = i + 1; k < sign_after(text_, i); ++k)
                known[k] = 0x300;
        }
        set_linebreaks_utf32(reinterpret_cast<const utf32_t*>(known.data()), known.size(), "zh",
                             breaks_.data());
        // "25 分 · 歇 5 分": the dot parts two things of one line and begins none.
        for (std::size_t dot = text_.find(U'·'); dot != text_.npos; dot = text_.find(U'·', dot + 1))
            for (std::size_t i = dot; i > 0; --i) {
                // Works backwards from the dot: in "分 · 歇" it forbids a break after the space and
                // then after "分", where it stops. A line may still end behind the dot.
                breaks_[i - 1] = LINEBREAK_NOBREAK;
                if (!blank(text_[i - 1]))
                    break;
            }
    }

    void shape(int from, int end) {
        // One buffer serves every layout and is emptied for each run, so two threads must not set
        // text at the same time.
        static hb_buffer_t* buffer = hb_buffer_create();
        static const hb_language_t chinese = hb_language_from_string("zh-Hans", -1);
        const FontPtr& stand_in = stand_in_[from];
        TextSpan span{{}, spans_[span_of_[from]].font, spans_[span_of_[from]].size};
        if (stand_in) {
            span.font = stand_in;
            span.size *= stand_in == Font::emoji() ? EMOJI_SIZE : 1.0f;
        }
        const std::uint8_t level = levels_[from];
        hb_buffer_reset(buffer);
        // The whole text goes in with the run marked by offset and length. Clusters then count
        // from the start of text_, as the ranges from tightened() do, and the shaper sees what
        // stands around the run.
        hb_buffer_add_utf32(buffer, reinterpret_cast<const std::uint32_t*>(text_.data()),
                            static_cast<int>(text_.size()), from, end - from);
        hb_buffer_set_direction(buffer, level % 2 ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
        if (!stand_in)
            hb_buffer_set_script(buffer, HB_SCRIPT_HAN);
        hb_buffer_set_language(buffer, chinese);
        // Fills in only what has not been set, so a run in its span's own font stays Han.
        hb_buffer_guess_segment_properties(buffer);  // the script, where it is not known
        const auto features = tightened(text_, from, end);
        hb_shape(span.font->file().shaper, buffer, features.data(),
                 static_cast<unsigned>(features.size()));

        unsigned count = 0;
        const hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
        const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer, &count);
        const float scale = span.size / span.font->file().units_per_em;
        for (unsigned n = 0; n < count; ++n) {
            // HarfBuzz returns a leftward run from left to right, its last character first.
            // Reading it backwards keeps shaped_ in order of characters, which set_paragraph()
            // needs to cut it into lines.
            const unsigned i = level % 2 ? count - 1 - n : n;  // in reading order
            const int character = static_cast<int>(infos[i].cluster);
            float advance = static_cast<float>(places[i].x_advance) * scale;
            float shift = static_cast<float>(places[i].x_offset) * scale;
            // Fonts without such a feature: half of the sign is empty all the same.
            const bool tight = std::ranges::any_of(features, [&](const hb_feature_t& feature) {
                return feature.start == static_cast<unsigned>(character);
            });
            // An advance this wide means that the font did not narrow the sign itself. At size 20
            // an opener of 20 moves left by 10 and keeps 10; a closer only loses its right half.
            if (tight && advance > 0.9f * span.size) {
                shift -= opens(text_[character]) ? advance * 0.5f : 0.0f;
                advance *= 0.5f;
            }
            if (text_[character] == U'·' && advance > 0.9f * span.size) {
                // The Chinese middle dot tears "25 分 · 歇 5 分" apart at its full width.
                shift -= advance * 0.25f;
                advance *= 0.5f;
            }
            advance += span.font->spacing() * span.size;
            shaped_.push_back({span.font.get(),
                               infos[i].codepoint,
                               span.size,
                               {shift, -static_cast<float>(places[i].y_offset) * scale},
                               advance,
                               character,
                               span_of_[from],
                               level});
            // Added up, since one character may have several glyphs. One that has melted into its
            // neighbour's glyph keeps 0.
            advances_[character] += advance;
        }
    }

    // The part of a character that may stand beyond the line's end.
    [[nodiscard]] float overhang(int i) const {
        if (blank(text_[i]))
            return advances_[i];
        const float em = spans_[span_of_[i]].size;
        // Half a full-width closer is empty and may hang over: at size 20 a line can be 10 units
        // too long and still hold its full stop. One already narrowed gets nothing.
        return closes(text_[i]) && advances_[i] > 0.9f * em ? 0.5f * em : 0.0f;
    }

    void set_paragraph(int from, int end) {
        shaped_.clear();
        std::ranges::copy(writing_levels(std::u32string_view(text_).substr(from, end - from)),
                          levels_.begin() + from);
        for (int start = from; start < end;) {
            int stop = start + 1;
            while (stop < end && span_of_[stop] == span_of_[start] &&
                   stand_in_[stop] == stand_in_[start] && levels_[stop] == levels_[start])
                ++stop;
            shape(start, stop);
            start = stop;
        }
        std::vector<int> ends = flow_.wrap ? wrapped(from, end) : std::vector<int>{end};
        if (ends.size() > 1)
            mend_lonely_end(from, ends);
        int start = from;
        std::size_t glyph = 0;
        for (const int stop : ends) {
            if (full()) {
                cut_short = true;
                break;
            }
            std::size_t last = glyph;
            while (last < shaped_.size() && shaped_[last].character < stop)
                ++last;
            add_line(start, stop, glyph, last);
            glyph = last;
            start = stop;
        }
        const int last = lines.empty() ? 0 : lines.back().end_character - 1;
        // Only wrapped text lets its last character hang over. An empty text has no last
        // character, hence the test for -1.
        const float over = flow_.wrap && last >= 0 ? overhang(last) : 0.0f;
        const bool too_wide = !lines.empty() && lines.back().width - over > flow_.width + 0.01f;
        // The last condition foresees what run() notices only after this call: the lines are used
        // up and another paragraph follows.
        if (flow_.ellipsis && (too_wide || cut_short || (full() && end < character_count())))
            shorten();
    }

    std::vector<int> wrapped(int from, int end) const {
        std::vector<int> ends;
        int start = from, allowed = -1;
        float width = 0.0f;
        for (int i = from; i < end; ++i) {
            width += advances_[i];
            // A line takes at least one character, however narrow the room; otherwise the loop
            // would add empty lines without end.
            if (width - overhang(i) > flow_.width + 0.01f && i > start) {
                // Ends at the last allowed place, or right before this character if there is none.
                // With signs 10 wide and room for 35, "ab cdef" ends at 3, 6 and 7: "ab ", "cde",
                // "f". The width then starts again with what has moved down.
                const int stop = allowed > start ? allowed : i;
                ends.push_back(stop);
                start = stop;
                allowed = -1;
                width = 0.0f;
                for (int k = start; k <= i; ++k)
                    width += advances_[k];
            }
            if (breaks_[i] == LINEBREAK_ALLOWBREAK)
                allowed = i + 1;
        }
        ends.push_back(end);
        return ends;
    }

    // A last line of a single character looks forgotten: it gets company from the line above.
    void mend_lonely_end(int from, std::vector<int>& ends) const {
        const int last = ends[ends.size() - 2];
        int letters = 0;
        for (int i = last; i < ends.back(); ++i)
            letters += !closes(text_[i]) && !blank(text_[i]);
        const int above = ends.size() > 2 ? ends[ends.size() - 3] : from;
        if (letters != 1 || last - above < 5)
            return;
        // Looks backwards for the nearest place to break. The first try moves one character down,
        // and the bound leaves at least four in the line above.
        for (int i = last - 2; i > above + 2; --i) {
            if (breaks_[i] == LINEBREAK_ALLOWBREAK) {
                ends[ends.size() - 2] = i + 1;
                return;
            }
        }
    }

    void add_line(int from, int end, std::size_t first, std::size_t last) {
        TextLayout::Line line{};
        line.first_character = from;
        line.end_character = end;
        line.first_glyph = static_cast<int>(glyphs.size());
        float pen = 0.0f, ink = 0.0f, ascent = 0.0f, descent = 0.0f;
        const auto reach = [&](const TextSpan& span) {
            ascent = std::max(ascent, span.font->ascent() * span.size);
            descent = std::max(descent, span.font->descent() * span.size);
        };
        std::vector<std::uint8_t> levels;
        for (std::size_t i = first; i < last; ++i)
            levels.push_back(shaped_[i].level);
        line.leftwards = std::ranges::any_of(levels, [](std::uint8_t level) { return level % 2; });
        // From here the glyphs stand in the order seen from left to right, no longer in that of
        // the characters; in a line with leftward text the two differ.
        for (const std::size_t i : from_left(levels)) {
            TextLayout::Glyph glyph = shaped_[first + i];
            glyph.place.x += pen;
            pen += glyph.advance;
            if (!blank(text_[glyph.character]))
                ink = pen;
            reach(spans_[glyph.span]);
            glyphs.push_back(glyph);
        }
        if (first == last) {
            // An empty line has no glyph to measure, so it is as high as the character at its
            // place, or the last one behind a final line break. An empty text goes by its first
            // span.
            const int near = std::min(from, character_count() - 1);
            reach(spans_[near >= 0 ? span_of_[near] : 0]);
        }
        line.end_glyph = static_cast<int>(glyphs.size());
        line.width = ink;
        line.height = ascent + descent;
        line.top =
            lines.empty() ? 0.0f : lines.back().top + lines.back().height + flow_.line_spacing;
        line.baseline = line.top + ascent;
        lines.push_back(line);
    }

    void shorten() {
        TextLayout::Line& line = lines.back();
        const TextSpan& span = spans_[line.end_glyph > line.first_glyph ? glyphs.back().span : 0];
        const float mark_width = text_width("…", span.font, span.size);
        float width = line.width;
        while (line.end_glyph > line.first_glyph) {
            const TextLayout::Glyph& last = glyphs.back();
            const bool trailing = blank(text_[last.character]) || closes(text_[last.character]);
            width = last.place.x + last.advance;
            // Drops glyphs until the mark fits, and blanks and closers even if it would, so that
            // no comma stands before it. With glyphs and mark 20 wide and room for 100, six glyphs
            // shrink to four.
            if (width + mark_width <= flow_.width + 0.01f && !trailing)
                break;
            width = last.place.x;
            glyphs.pop_back();
            --line.end_glyph;
        }
        // The mark stands for the first character that was dropped, so a tap on its left half
        // leads there.
        const int character =
            line.end_glyph > line.first_glyph ? glyphs.back().character + 1 : line.first_character;
        hb_codepoint_t mark = 0;
        hb_font_get_nominal_glyph(span.font->file().shaper, U'…', &mark);
        glyphs.push_back({span.font.get(),
                          mark,
                          span.size,
                          {width, 0.0f},
                          mark_width,
                          std::min(character, std::max(character_count() - 1, 0)),
                          glyphs.empty() ? 0 : glyphs.back().span,
                          0});
        ++line.end_glyph;
        line.width = width + mark_width;
        cut_short = true;
    }

    const std::vector<TextSpan>& spans_;
    const TextFlow& flow_;
    std::u32string text_;
    std::vector<int> span_of_;
    std::vector<FontPtr> stand_in_;  // null: its span's own font
    WritingLevels levels_;
    std::vector<float> advances_;            // of each character
    std::vector<char> breaks_;               // whether a line may end after it
    std::vector<TextLayout::Glyph> shaped_;  // of the paragraph; `place` holds offsets
};

}  // namespace

TextLayout::TextLayout(std::vector<TextSpan> spans, const TextFlow& flow) {
    // Spans without a font vanish with their text, so the indexes count only what is left.
    std::erase_if(spans, [](const TextSpan& span) { return !span.font; });
    if (spans.empty())
        return;
    Setter setter(spans, flow);
    setter.run();
    glyphs_ = std::move(setter.glyphs);
    lines_ = std::move(setter.lines);
    cut_short_ = setter.cut_short;
    character_count_ = setter.character_count();
    fonts_ = std::move(setter.stand_ins);
    for (const TextSpan& span : spans)
        fonts_.push_back(span.font);

    for (const Line& line : lines_)
        size_.x = std::max(size_.x, line.width);
    size_.y = lines_.empty() ? 0.0f : lines_.back().top + lines_.back().height;

    // Without a limit to the width, lines are aligned within the widest of them.
    const float room = std::isfinite(flow.width) ? flow.width : size_.x;
    for (Line& line : lines_) {
        if (flow.align == Align::END)
            line.left = room - line.width;
        else if (flow.align == Align::CENTER)
            line.left = (room - line.width) * 0.5f;
        if (flow.align == Align::CENTER && line.end_glyph > line.first_glyph) {
            const Glyph& last = glyphs_[line.end_glyph - 1];
            hb_codepoint_t glyph = 0;
            for (const char32_t sign : LEFT_HEAVY) {
                hb_font_get_nominal_glyph(last.font->file().shaper, sign, &glyph);
                if (glyph == last.id && last.advance > 0.9f * last.size)
                    line.left += LEAN_EM * last.size;
            }
        }
        // Until now places were relative to the line and its baseline, as shorten() needs them.
        // This must happen once, after the last change to line.left.
        for (int i = line.first_glyph; i < line.end_glyph; ++i) {
            glyphs_[i].place.x += line.left;
            glyphs_[i].place.y += line.baseline;
        }
    }
}

TextLayout::TextLayout(std::string_view text, FontPtr font, float size, const TextFlow& flow)
    : TextLayout({{std::string(text), std::move(font), size}}, flow) {}

int TextLayout::line_of(int character) const {
    // Searched from the end, so a character at the seam of a wrapped line belongs to the later
    // one.
    for (int i = static_cast<int>(lines_.size()) - 1; i > 0; --i)
        if (character >= lines_[i].first_character)
            return i;
    return 0;
}

// Where the reader comes to a character: at the right of one that runs leftwards.
float TextLayout::edge(const Line& line, int character) const {
    const Glyph *next = nullptr, *last = nullptr;
    for (int i = line.first_glyph; i < line.end_glyph; ++i) {
        const Glyph& glyph = glyphs_[i];
        // Glyphs may stand in any order here, so the whole line is searched for the nearest
        // character at or after the wanted one. If there is none, the caret goes to the far side
        // of the last: its left if that runs leftwards.
        if (glyph.character >= character && (!next || glyph.character < next->character))
            next = &glyph;
        if (!last || glyph.character > last->character)
            last = &glyph;
    }
    if (next)
        return next->place.x + (next->level % 2 ? next->advance : 0.0f);
    return last ? last->place.x + (last->level % 2 ? 0.0f : last->advance) : line.left;
}

Rect TextLayout::caret(int character) const {
    if (lines_.empty())
        return {};
    const Line& line = lines_[line_of(character)];
    if (line.leftwards)
        return {{edge(line, character), line.top}, {0.0f, line.height}};
    float x = line.left;
    // The caret stands behind the last glyph that begins before the character. Inside a glyph made
    // of several letters that is the glyph's right edge.
    for (int i = line.first_glyph; i < line.end_glyph && glyphs_[i].character < character; ++i)
        x = glyphs_[i].place.x + glyphs_[i].advance;
    return {{x, line.top}, {0.0f, line.height}};
}

int TextLayout::character_at(Vec2 point) const {
    if (lines_.empty())
        return 0;
    std::size_t at = 0;
    while (at + 1 < lines_.size() && point.y >= lines_[at].top + lines_[at].height)
        ++at;
    const Line& line = lines_[at];
    if (line.leftwards) {
        int nearest = line.first_character;
        for (int i = line.first_character; i <= line.end_character; ++i)
            if (std::abs(edge(line, i) - point.x) < std::abs(edge(line, nearest) - point.x))
                nearest = i;
        return nearest;
    }
    // The middle of a glyph decides: its left half gives the character itself, its right half the
    // next one.
    for (int i = line.first_glyph; i < line.end_glyph; ++i)
        if (point.x < glyphs_[i].place.x + glyphs_[i].advance * 0.5f)
            return glyphs_[i].character;
    // The end of a wrapped line is the start of the next: stay on this one.
    const bool wrapped =
        at + 1 < lines_.size() && lines_[at + 1].first_character == line.end_character;
    // If characters 0 to 9 fill this line and the next starts at 10, a tap at the far right gives
    // 9, since line_of(10) is the next line. Before a real line break the end itself is returned.
    return wrapped && line.end_character > line.first_character ? line.end_character - 1
                                                                : line.end_character;
}

std::vector<Rect> TextLayout::boxes(int from, int to) const {
    std::vector<Rect> result;
    for (const Line& line : lines_) {
        float left = std::numeric_limits<float>::infinity(), right = -left;
        for (int i = line.first_glyph; i < line.end_glyph; ++i) {
            const Glyph& glyph = glyphs_[i];
            if (glyph.character >= from && glyph.character < to) {
                left = std::min(left, glyph.place.x);
                right = std::max(right, glyph.place.x + glyph.advance);
            }
        }
        // One box for each line, from the leftmost chosen glyph to the rightmost. Lines without a
        // chosen glyph still have their infinite bounds and give none.
        if (right > left)
            result.push_back({{left, line.top}, {right - left, line.height}});
    }
    return result;
}

int sign_before(std::u32string_view text, int caret) {
    int at = std::max(0, caret - 1);
    // Steps back over marks and joiners to the sign's beginning: a picture of two emoji and a
    // joiner, 0 to 2, is left from 3 to 0 in one step.
    while (at > 0 && (joins_back(text[at]) || text[at - 1] == 0x200D))
        --at;
    if (at > 0 && flag_half(text[at]) && flag_half(text[at - 1]))
        --at;
    return at;
}

int sign_after(std::u32string_view text, int caret) {
    const int size = static_cast<int>(text.size());
    int at = std::min(size, caret + 1);
    // Takes the second half of a flag before the marks. The result lies beyond the caret unless
    // the text has ended, which find_breaks() relies on to get ahead.
    if (at < size && flag_half(text[at]) && flag_half(text[at - 1]))
        ++at;
    while (at < size && (joins_back(text[at]) || text[at - 1] == 0x200D))
        ++at;
    return at;
}

float text_width(std::string_view text, const FontPtr& font, float size) {
    // Blanks at the end do not count, since a line's width stops at its last visible glyph.
    // Without a font the width is 0.
    return TextLayout(text, font, size).size().x;
}
