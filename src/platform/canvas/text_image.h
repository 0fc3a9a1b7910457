#pragma once

#include "platform/base/image.h"
#include "platform/canvas/canvas.h"

// Text as a picture of its own, for surfaces in the 3D world. `scale` is pixels per unit. The
// margin around the text holds its outline.
struct TextImage {
    Image image;
    float margin_px = 0.0f;
};
[[nodiscard]] TextImage paint_text(const TextLayout& text, float scale, const TextPaint& paint);
