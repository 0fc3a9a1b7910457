#pragma once

#include "platform/base/color.h"
#include "platform/base/image.h"

// The picture that the window is about to show. Both need its context.
void clear_screen(Color color);
[[nodiscard]] Image read_screen(int width, int height);
