/*
 * Draws a graphic over its control's area: stretched, whole and centred, or, for textures only,
 * filling it with the overhang cut off.
 */
#include "platform/canvas/picture_box.h"

#include <algorithm>

void PictureBox::draw(Canvas& canvas) {
    const Vec2 own = what_.size();
    if (own.x <= 0.0f || own.y <= 0.0f || size().x <= 0.0f || size().y <= 0.0f)
        return;
    const Vec2 ratio = size() / own;
    if (fill_ == Fill::STRETCH) {
        canvas.graphic(what_, {{}, size()}, color_);
    } else if (fill_ == Fill::CONTAIN || !what_.texture) {
        canvas.graphic(what_, Rect::around(size() * 0.5f, own * std::min(ratio.x, ratio.y)),
                       color_);
    } else {
        // The visible share of the texture: a square one in a 200 by 100 box shows 1 by 0.5.
        const Vec2 seen = size() / (own * std::max(ratio.x, ratio.y));
        canvas.texture(what_.texture, {{}, size()}, Rect::around({0.5f, 0.5f}, seen), color_);
    }
}
