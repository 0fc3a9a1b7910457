#include "features/dialogue/speech_layout.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/base/text.h"
#include "platform/canvas/text_layout.h"

namespace dialogue {

std::string balanced(const std::string& text, const FontPtr& font, float size, float width) {
    constexpr std::size_t SHORTEST = 4;
    constexpr float TWO_ROWS = 1.9f;
    constexpr float FOR_A_PAUSE = 4.0f;  // in font sizes
    const std::u32string_view pauses = U"，。、！？…～,.!? ", closing = U"，。、！？…～”）,.!?";
    const std::u32string signs = to_code_points(text);
    if (width <= 0.0f || !font || signs.size() < SHORTEST || text.find('\n') != std::string::npos)
        return text;
    const float full = text_width(text, font, size);
    if (full <= width || full > TWO_ROWS * width)
        return text;

    std::size_t best = 0;
    float lowest = std::numeric_limits<float>::max();
    for (std::size_t i = 2; i + 2 <= signs.size(); ++i) {
        const float left = text_width(to_utf8(std::u32string_view(signs).substr(0, i)), font, size);
        const float right = full - left;
        if (left > width || right > width || closing.find(signs[i]) != std::u32string_view::npos)
            continue;
        float score = std::abs(left - right);
        if (pauses.find(signs[i - 1]) != std::u32string_view::npos)
            score -= FOR_A_PAUSE * size;
        if (score < lowest) {
            lowest = score;
            best = i;
        }
    }
    return best == 0 ? text
                     : to_utf8(std::u32string_view(signs).substr(0, best)) + "\n" +
                           to_utf8(std::u32string_view(signs).substr(best));
}

float fitting_size(const std::string& text, const FontPtr& font, float size, float width,
                   int rows) {
    constexpr float SMALLEST = 0.5f, STEP = 0.94f;
    float fitting = size;
    const auto fits = [&] {
        const TextLayout set(text, font, fitting, {.width = width, .wrap = true});
        return static_cast<int>(set.lines().size()) <= rows;
    };
    while (!fits() && fitting > SMALLEST * size)
        fitting *= STEP;
    return fitting;
}

MutterPlace mutter_layout(Vec2 view, Vec2 size, const HeadPoint& head, float margin, float gap) {
    const Vec2 edge{margin, margin};
    if (head.on_screen && !head.behind) {
        const Vec2 above = head.point - Vec2{size.x / 2.0f, gap + size.y};
        const float under = head.point.y + head.face + gap;
        const bool below =
            head.face > 0.0f && above.y < margin && under + size.y <= view.y - margin;
        const Vec2 wanted{above.x, below ? under : above.y};
        const Vec2 position = max(edge, min(wanted, view - edge - size));
        const float tail = std::clamp(head.point.x, position.x + margin,
                                      std::max(position.x + margin, position.x + size.x - margin));
        return {position, false, below, tail, {}};
    }
    const Vec2 middle = view / 2.0f;
    Vec2 toward = head.behind ? middle - head.point : head.point - middle;
    if (toward.length() < 1.0f)
        toward = {0.0f, 1.0f};
    const Vec2 half = max(middle - edge - size / 2.0f, Vec2{});
    const float reach = std::min(half.x / std::max(std::abs(toward.x), 0.001f),
                                 half.y / std::max(std::abs(toward.y), 0.001f));
    return {middle + toward * reach - size / 2.0f, true, false, 0.0f, toward.normalized()};
}

}  // namespace dialogue
