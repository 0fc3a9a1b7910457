/*
 * Keeps a texture as large as the view appears on the screen and shows it as a control. Whoever
 * renders calls take(): true means that the texture fits and a new picture is due, and draw() then
 * puts it on the canvas.
 */
#include "platform/canvas/space_view.h"

#include <cmath>

#include "platform/tree/scene_tree.h"

SpaceView::SpaceView() {
    set_pointer_mode(PointerMode::IGNORE);
    join_group(SPACE_VIEWS);
}

bool SpaceView::take() {
    // These early ways out leave due_ set, so a redraw asked for while the view is hidden is not
    // lost.
    if (!visible_in_tree() || (!live_ && !due_) || !world_.camera())
        return false;
    // Units become pixels: 200 of 1000 units in a window 2000 pixels wide are 400.
    const Vec2 pixels = screen_rect().size * tree()->window_pixels() /
                        max(tree()->content_size(), Vec2{1.0f, 1.0f});
    const int width = static_cast<int>(std::lround(pixels.x)),
              height = static_cast<int>(std::lround(pixels.y));
    if (width <= 0 || height <= 0)
        return false;
    if (!texture_ || texture_->width() != width || texture_->height() != height) {
        Image shape;  // its pixels live where it is drawn
        shape.width = width;
        shape.height = height;
        texture_ =
            std::make_shared<Texture>(std::move(shape), TextureOptions{false, true, false, false});
    }
    world_.view_size = size();
    due_ = false;
    return true;
}

void SpaceView::draw(Canvas& canvas) {
    if (shown_here_)
        canvas.texture(texture_, {{}, size()});
}
