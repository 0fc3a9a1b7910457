/*
 * Looks up a curtain's style by its id and copies a style's values into a cloth's material. The
 * lookup hands out references into the constant table, so two results can be compared by address,
 * as `CurtainWind::show_style` does.
 */
#include "features/window/curtain_styles.h"

#include <algorithm>

#include "platform/space/material.h"
#include "room/painted_pictures.h"

namespace {

constexpr float TOP_Y = 1.718f, FLOOR_Y = 0.02f;  // where a full cloth hangs, in the pair's space

}  // namespace

const CurtainStyle& curtain_style(std::string_view id) {
    const auto found = std::ranges::find(
        CURTAIN_STYLES, id, [](const CurtainStyle& s) { return std::string_view(s.id); });
    return found == std::end(CURTAIN_STYLES) ? CURTAIN_STYLES[0] : *found;
}

void apply_curtain_style(Material& cloth, const CurtainStyle& style) {
    cloth.set("pattern", static_cast<float>(style.pattern));
    cloth.set("linen", Color::hex(style.base));
    cloth.set("accent", Color::hex(style.accent));
    cloth.set("accent2", Color::hex(style.accent2));
    cloth.set("accent3", Color::hex(style.accent3));
    cloth.set("repeat_m", style.repeat_m);
    cloth.set("trim", style.trim);
    cloth.set("backlight", style.backlight);
    cloth.set("shadow_density", style.shadow);
    cloth.set("paint_tex", painted_picture(style.fabric.paint, PaintedAs::COLORS));
    cloth.set("cloth_sheen", style.fabric.sheen);
    cloth.set("print_back", style.fabric.print_back);
    // A length of 1 ends at FLOOR_Y; 0.5 ends at 1.718 - 1.698 * 0.5 = 0.869, half way up.
    cloth.set("hem_y", TOP_Y - (TOP_Y - FLOOR_Y) * style.length);
    cloth.set("hem_cut", style.length < 1.0f ? 1.0f : 0.0f);
}
