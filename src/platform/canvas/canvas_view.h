#pragma once

#include "platform/canvas/canvas.h"
#include "platform/tree/node.h"

// A canvas of its own that becomes a texture instead of lying on the screen: the pages of a
// calendar, cards in a tin. Its children are controls, laid out in pixels.
class CanvasView : public Node {
public:
    explicit CanvasView(Vec2 pixels);

    [[nodiscard]] const TextureRef& texture() const { return texture_; }
    [[nodiscard]] Vec2 size() const { return size_; }

    void redraw() { due_ = true; }          // once, before the next picture
    void set_live(bool on) { live_ = on; }  // before every picture

    // For whoever draws: takes down what it shows, if it is time.
    [[nodiscard]] bool take(Canvas& canvas);

protected:
    void entered() override;

private:
    Vec2 size_;
    TextureRef texture_;
    bool due_ = true, live_ = false;
};

inline constexpr const char* CANVAS_VIEWS = "canvas_view";  // their group
