/*
 * Builds the paper on which a diary record is written or read: a shaded sheet behind a margin,
 * with rows for caption, photo and words. The constructor settles once, from the room it is given,
 * whether photo and words stand side by side or one below the other. Photo and words then join one
 * content box in the order in which they are added, so the photo has to come before the words.
 * Writing and reading share one way of making the text field, which keeps the lines in the same
 * place in both.
 */
#include "features/collection/diary_paper.h"

#include <algorithm>

#include "features/collection/blank_print.h"
#include "features/collection/collection_service.h"
#include "features/household/household.h"
#include "platform/base/text.h"
#include "platform/canvas/label.h"
#include "sky/outside_weather.h"
#include "ui/sheet.h"
#include "ui/tokens.h"

namespace {

constexpr float SHADOW = 20;  // room around the sheet
constexpr float GAP = 12;
constexpr Sides EDGES{20, 14, 20, 10};
constexpr float RULE_BELOW = 5;  // the line of text above it
constexpr int LEAST_LINES = 3;
constexpr float BESIDE = 0.55f;      // so large is a photo that lies beside the words
constexpr float AROUND_PHOTO = 112;  // the page's head, and the paper's edge with its date
constexpr Vec2 STEPS_ROOM{84, 74};   // from the lower right corner to the middle of the footprints
constexpr float STEPS_INK = 0.5f, STEPS_FADE = 18;  // bytes of text
constexpr Color PAPER = Color::hex(0xf8f0df), BY_LAMP = Color::hex(0xe2d2b4),
                RULE = Color::hex(0x8a6f55, 0.32f), CARET = Color::hex(0xb0562f);

}  // namespace

PaperSheet::PaperSheet(const Household& home, const Sides& edges)
    : Margin(edges), sheet_(&make<Control>("Sheet")) {
    const auto* outside = home.world->find<OutsideWeather>("OutsideVista");
    const auto paper = std::make_shared<Material>("ui/shaders/photo_card");
    paper->set("margin", SHADOW);
    paper->set("opening", Vec4{});
    // The light is read once, here: a sheet that stays open keeps its shade, and without an
    // outside view it has its daytime colour.
    paper->set("paper", lerp(PAPER, BY_LAMP, outside ? outside->night_amount() : 0.0f));
    paper->set("lift", 0.1f);
    paper->set("round", 4.0f);
    sheet_->set_pointer_mode(PointerMode::IGNORE);
    sheet_->set_material(paper);
    sheet_->on_draw = [this](Canvas& canvas) { canvas.rect({{}, sheet_->size()}, WHITE); };
}

// The sheet is placed after the margin has arranged its children, because it has to reach beyond
// them. Paper of 300 by 200 gets a sheet of 340 by 240 at (-20, -20), which leaves the shader room
// for the shadow.
void PaperSheet::arrange() {
    Margin::arrange();
    sheet_->material()->set("size", size());
    place_child(*sheet_, {{-SHADOW, -SHADOW}, size() + Vec2{2 * SHADOW, 2 * SHADOW}});
}

Label& PaperSheet::words(Node& parent, std::string_view text) {
    auto& words = parent.make<Label>("Words", text);
    words.set_font(Font::load(Tokens::FONT_HAND));
    words.set_font_size(WORDS);
    words.set_color(Tokens::INK);
    words.set_wrap(true);
    return words;
}

// The initialisers run in the order of the header's fields: content_ needs both lies_ and rows_,
// so those must stay declared before it.
DiaryPaper::DiaryPaper(const Household& home, Vec2 room)
    : PaperSheet(home, EDGES),
      room_(room),
      lies_(room.y < Sheet::SHORT && room.x > room.y),
      rows_(&make<Column>("Rows")),
      content_(lies_ ? static_cast<LineBox*>(&rows_->make<Row>("Content"))
                     : &rows_->make<Column>("Content")) {
    rows_->set_gap(GAP);
    content_->set_gap(lies_ ? 20.0f : GAP);
    content_->set_stretch(0, 1);
}

void DiaryPaper::set_caption(std::string_view text) {
    auto& caption = rows_->make<Label>("Caption", text);
    // The content box has been there since the constructor, so a new label would stand below it
    // without this move.
    rows_->move_child(caption, 0);
    caption.set_font_size(Tokens::TYPE.caption);
    caption.set_color(Tokens::INK_FAINT);
    caption.set_wrap(true);
}

void DiaryPaper::add_photo(PrintedPhoto::Source photo, PrintedPhoto::Look look, std::size_t seed) {
    // Height for each unit of width. In a room 390 high, a share of 1.25 allows (390 - 112) / 1.25
    // = 222 points of width; a widest of 400 gives 400 * 0.55 = 220, and the smaller one counts.
    const float share = photo.upright ? look.upright.y : look.wide.y;
    if (lies_)  // all of it is seen at once
        look.widest = std::min(look.widest * BESIDE, (room_.y - AROUND_PHOTO) / share);
    content_->make<PrintedPhoto>("RecordPicture", std::move(photo), look, seed);
}

TextArea& DiaryPaper::add_words() {
    auto& field = content_->make<TextArea>("RecordWords");
    const FontPtr font = Font::load(Tokens::FONT_HAND);
    field.set_font(font);
    // The font's own line height at this size. What is missing to LINE becomes spacing, so that
    // text and rules keep the same step whatever the font.
    const float own = font ? font->line_height() * WORDS : WORDS;
    StyleBox bare;
    bare.margin.bottom = LINE - own;  // each line has its rule, the last one too
    field.set_style(bare);
    field.set_font_size(WORDS);
    field.set_line_spacing(LINE - own);
    field.set_text_color(Tokens::INK);
    field.set_caret_color(CARET);
    field.set_min_size({0, LEAST_LINES * LINE});
    field.set_stretch(1, 1);
    // With an own height of 25 the rules lie at 30, 63 and 96, and three lines fill 99 points, so
    // the third rule still fits.
    field.on_draw = [&field, own](Canvas& canvas) {
        for (float y = own + RULE_BELOW; y < field.size().y; y += LINE)
            canvas.line({0, y}, {field.size().x, y}, 0.75f, RULE);  // smooth, also in flight
    };
    return field;
}

TextArea& DiaryPaper::write() {
    TextArea& field = add_words();
    field.set_max_length(static_cast<int>(CollectionService::LONGEST_TEXT));
    // On an empty page somebody was first. With the first words that fades.
    auto& steps = field.make<Control>("Steps");
    steps.fill_parent();
    steps.set_pointer_mode(PointerMode::IGNORE);
    // The ink falls with the bytes written: 9 of 18 leave 0.25 of the 0.5, and six characters of
    // three bytes each leave none. A field at its least height, 99 points, is too low for the
    // footprints, which need more than 148.
    steps.on_draw = [&field, &steps](Canvas& canvas) {
        const float written = static_cast<float>(field.text().size()) / STEPS_FADE;
        if (written < 1.0f && steps.size().y > STEPS_ROOM.y * 2)
            draw_footprints(canvas, steps.size() - STEPS_ROOM, STEPS_INK * (1.0f - written));
    };
    return field;
}

void DiaryPaper::tell_length(LineBox& foot, TextArea& field) {
    auto& length = foot.make<Label>("Length");
    length.set_font_size(Tokens::TYPE.caption);
    length.set_align(Align::CENTER, Align::CENTER);
    length.set_stretch(1, 1);
    const auto tell = [&length](const std::string& text) {
        constexpr std::size_t FULL = CollectionService::LONGEST_TEXT, NEARLY = FULL - 50;
        // Counted in code points, not bytes, so a Chinese character counts as one. The label stays
        // empty until 50 are left, yet keeps its stretch between the buttons.
        const std::size_t written = code_point_count(text);
        length.set_text(written < NEARLY ? "" : format("%zu/%zu", written, FULL));
        length.set_color(written < FULL ? Tokens::PANEL_INK3 : Tokens::AMBER);
    };
    field.changed.connect(&length, tell);
    // Told once by hand, since a text that is already long has not changed yet.
    tell(field.text());
}

void DiaryPaper::read(std::string_view words) {
    TextArea& field = add_words();
    field.set_text(words);
    field.set_read_only(true);
    field.set_focusable(false);
    field.set_pointer_mode(PointerMode::IGNORE);
}
