#pragma once

#include <cstdint>
#include <span>
#include <string_view>

class Material;

// The curtains that the window can have. The first belongs to every room.
struct CurtainStyle {
    static constexpr const char* PROGRAM = "features/window_fx/curtain_cloth";
    enum class Pattern { LINEN = 0, LACE = 6, STAR_GINGHAM = 8 };  // as the cloth's program counts
    struct Fabric {
        const char* model;  // its two cloths, as they fold; null: those of the pair
        const char* paint;
        float sheen = 0.0f, print_back = 0.0f;
    };

    const char* id;
    const char* name;
    int price;  // 0: not sold
    const char* description;

    Pattern pattern;
    const Fabric& fabric;
    std::uint32_t base, accent, accent2, accent3 = 0xD9A84E;
    float repeat_m;  // of the pattern
    float trim = 0.0f;
    float backlight;      // how much light comes through
    float block = 1.0f;   // of the window's light, when drawn
    float weight = 1.0f;  // light cloth moves more
    float shadow = 0.55f;
    float length = 1.0f;  // of the full drop

    const char* tie = nullptr;  // a model; without one it hangs free
    float tie_x = 1.56f, tie_y = 0.734f;
    bool hook = true;  // on the wall behind the tie
    bool valance = false;
};

inline constexpr CurtainStyle::Fabric LINEN_CLOTH{nullptr, "curtain_paint_linen"},
    VOILE_CLOTH{"curtain_cloth_voile_star", "curtain_paint_voile", 0.06f, 0.5f},
    LACE_CLOTH{"curtain_cloth_lace", "curtain_paint_lace", 0.04f};

inline constexpr CurtainStyle CURTAIN_STYLES[]{
    {.id = "linen_natural",
     .name = "亚麻原色",
     .price = 0,
     .description = "本色亚麻，阳光透进来是暖的。",
     .pattern = CurtainStyle::Pattern::LINEN,
     .fabric = LINEN_CLOTH,
     .base = 0xF2E8D5,
     .accent = 0xD8C19C,
     .accent2 = 0xB07C4F,
     .repeat_m = 0.012f,
     .backlight = 0.35f,
     .tie = "tieback_rope_01"},
    {.id = "star_gingham",
     .name = "星星格纹",
     .price = 55,
     .description = "淡奶黄的薄纱，稀疏的灰格子里散着芥末黄小星星，阳光透进来软软的。",
     .pattern = CurtainStyle::Pattern::STAR_GINGHAM,
     .fabric = VOILE_CLOTH,
     .base = 0xF4E7C4,
     .accent = 0xBBBEBE,
     .accent2 = 0xA3A9AC,
     .accent3 = 0xE8BE4C,
     .repeat_m = 0.17f,
     .trim = 5.0f,
     .backlight = 0.6f,
     .block = 0.6f,
     .weight = 0.85f,
     .shadow = 0.4f,
     .tie = "tieback_band_01",
     .tie_x = 1.6f,
     .tie_y = 0.16f,
     .hook = false,
     .valance = true},
    {.id = "lace_sheer",
     .name = "镂空蕾丝",
     .price = 80,
     .description = "薄薄的镂空蕾丝，阳光会在桌上落成一片小花。",
     .pattern = CurtainStyle::Pattern::LACE,
     .fabric = LACE_CLOTH,
     .base = 0xF2E8D5,
     .accent = 0xF2E8D5,
     .accent2 = 0xD8C19C,
     .repeat_m = 0.075f,
     .trim = 3.0f,
     .backlight = 0.7f,
     .block = 0.5f,
     .weight = 0.7f,
     .shadow = 0.4f,
     .tie = "tieback_jute_01"},
    {.id = "cafe_lace",
     .name = "短帘·蕾丝",
     .price = 45,
     .description = "半截的蕾丝短帘，乌鸦站在窗边也看得见外面。",
     .pattern = CurtainStyle::Pattern::LACE,
     .fabric = LACE_CLOTH,
     .base = 0xF2E8D5,
     .accent = 0xF2E8D5,
     .accent2 = 0xD8C19C,
     .repeat_m = 0.065f,
     .trim = 3.0f,
     .backlight = 0.7f,
     .block = 0.3f,
     .weight = 0.65f,
     .shadow = 0.4f,
     .length = 0.5f},
};

// An unknown id is the first one's.
[[nodiscard]] const CurtainStyle& curtain_style(std::string_view id);
void apply_curtain_style(Material& cloth, const CurtainStyle& style);
