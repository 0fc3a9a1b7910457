/*
 * Finds how many units of the screen's content make one design point, and how far text may grow.
 * point_size() picks the content size and the device's scale and hands both to scale_for();
 * reading_growth() builds on it to measure the view in points.
 */
#include "platform/canvas/points.h"

#include <algorithm>

#include "platform/device/arguments.h"
#include "platform/device/device.h"
#include "platform/device/system_info.h"
#include "platform/tree/scene_tree.h"

// The window's pixels over the device scale give its height in points: 2400 pixels at scale 3 are
// 800, so a viewport 1080 high has 1.35 units a point.
float scale_for(Vec2 viewport, Vec2 window, float device_scale) {
    return viewport.y / std::max(1.0f, window.y / std::max(1.0f, device_scale));
}

float device_scale() {
    const Screen& screen = device().screen();
    return system_info().kind == SystemInfo::Kind::ANDROID ? android_scale(screen.dpi)
                                                           : screen.scale;
}

float android_scale(float dpi) {
    return dpi >= 80.0f ? dpi / 160.0f : 1.0f;
}

float reading_growth(const Node& node) {
    constexpr float NARROWEST = 280.0f;  // points that a page needs
    if (!node.tree())
        return 1.0f;
    // On a view 350 points across its shorter side, growth stops at 350 / 280 = 1.25. The floor of
    // 1 keeps the clamp's bounds in order on narrower views.
    const Vec2 view = node.tree()->content_size() / point_size(node);
    const float most = std::max(1.0f, std::min(view.x, view.y) / NARROWEST);
    return std::clamp(device().screen().text_scale, 1.0f, most);
}

float point_size(const Node& node) {
    // What a scripted run may pretend about the screen.
    if (node.tree() && arguments().has("--qa"))
        if (const auto* scale = std::any_cast<double>(node.tree()->root().meta("qa_ui_scale")))
            return static_cast<float>(*scale);
    const Screen& screen = device().screen();
    const Vec2 view = node.tree() ? node.tree()->content_size() : screen.viewport();
    if (!screen.visible || view.y <= 0.0f)
        return 1.0f;
    return scale_for(view, screen.window, device_scale());
}
