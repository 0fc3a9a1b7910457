#include "ui/glass_clock.h"

#include "ui/tokens.h"

namespace {

constexpr float RIM = 2, EDGE = 4, EDGE_BLUR = 5;
const Color GLOW = Color::hex(0x4a2c12);

}  // namespace

GlassClock::GlassClock(float font_size)
    : font_size_(font_size),
      font_(Font::load(Tokens::FONT_UI)),
      line_(font_ ? font_->line_height() : 1.0f) {
    set_pointer_mode(PointerMode::IGNORE);
    const auto glass = std::make_shared<Material>("features/ui/shaders/glass_digits");
    const auto add = [this](const char* name, MaterialRef material, auto draw) {
        auto& part = make<Control>(name);
        part.set_pointer_mode(PointerMode::IGNORE);
        part.fill_parent();
        part.set_material(std::move(material));
        part.on_draw = draw;
    };
    // The glass shows what lay on the screen when it was first asked for: a speck of it, before the
    // white rim is there.
    add("Speck", glass, [](Canvas& canvas) { canvas.rect({{}, {1, 1}}, WHITE.with_alpha(0.01f)); });
    add("Rim", nullptr, [this](Canvas& canvas) {
        // A soft shade all around, and a narrow one close to the glass: light digits need both
        // before snow and white sills.
        TextPaint edge;
        edge.color = WHITE.with_alpha(0.0f);
        edge.shadow = GLOW.with_alpha(shade_.edge);
        edge.shadow_outline = EDGE;
        edge.shadow_blur = EDGE_BLUR;
        write(canvas, edge);
        TextPaint rim;
        rim.color = WHITE.with_alpha(0.0f);
        rim.outline = RIM;
        rim.outline_color = WHITE.with_alpha(0.75f);
        rim.shadow = GLOW.with_alpha(shade_.shadow);
        rim.shadow_offset = {0, 1};
        rim.shadow_blur = shade_.blur;
        write(canvas, rim);
    });
    add("Glass", glass, [this](Canvas& canvas) { write(canvas, {}); });
}

void GlassClock::set_time(std::string_view digits) {
    if (digits == digits_)
        return;
    digits_ = digits;
    signs_.clear();
    width_ = 0.0f;
    for (const char digit : digits) {
        TextLayout text(std::string_view(&digit, 1), font_, font_size_);
        const float room = digit == ':' ? text.size().x : text_width("0", font_, font_size_);
        const float left = width_ + (room - text.size().x) / 2;
        signs_.push_back({std::move(text), left});
        width_ += room;
    }
    content_changed();
}

void GlassClock::write(Canvas& canvas, const TextPaint& paint) const {
    for (const Sign& sign : signs_)
        canvas.text(sign.text, {sign.left, 0}, paint);
}

// A warm shade sets the glass off from the sky.
void GlassClock::draw(Canvas& canvas) {
    const auto shade = [this](float share) { return GLOW.with_alpha(share * shade_.glow); };
    canvas.glow(
        size() / 2, size() * Vec2{0.66f, 0.72f},
        {{0.0f, shade(1.0f)}, {0.45f, shade(0.73f)}, {0.78f, shade(0.27f)}, {1.0f, shade(0)}});
}
