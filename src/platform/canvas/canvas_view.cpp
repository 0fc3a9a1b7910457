/*
 * Keeps child controls as a picture of fixed pixel size, drawn anew only when asked for or live.
 */
#include "platform/canvas/canvas_view.h"

#include "platform/canvas/canvas_stage.h"

CanvasView::CanvasView(Vec2 pixels) : size_(pixels) {
    Image shape;  // its pixels live where it is drawn
    shape.width = static_cast<int>(pixels.x);
    shape.height = static_cast<int>(pixels.y);
    texture_ = std::make_shared<Texture>(std::move(shape), TextureOptions{true, true, true, false});
}

void CanvasView::entered() {
    join_group(CANVAS_VIEWS);
}

bool CanvasView::take(Canvas& canvas) {
    if (!due_ && !live_)
        return false;
    // Cleared before the drawing, so a redraw() that comes while the children settle or draw stays
    // due for the next picture.
    due_ = false;
    canvas.begin(size_, size_);
    CanvasStage::draw_below(*this, size_, canvas);
    return true;
}
