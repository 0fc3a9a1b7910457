#pragma once

// The curtains that the window can have. The first belongs to every room.
struct CurtainStyle {
    const char* id;
    const char* name;
    int price;  // 0: not sold
    const char* description;
};

inline constexpr CurtainStyle CURTAIN_STYLES[]{
    {"linen_natural", "亚麻原色", 0, "本色亚麻，阳光透进来是暖的。"},
    {"star_gingham", "星星格纹", 55,
     "淡奶黄的薄纱，稀疏的灰格子里散着芥末黄小星星，阳光透进来软软的。"},
    {"lace_sheer", "镂空蕾丝", 80, "薄薄的镂空蕾丝，阳光会在桌上落成一片小花。"},
    {"cafe_lace", "短帘·蕾丝", 45, "半截的蕾丝短帘，乌鸦站在窗边也看得见外面。"},
};
