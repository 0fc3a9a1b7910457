#pragma once

#include "platform/base/color.h"
#include "platform/base/image.h"

// The framebuffer that the window shows. Not every system calls it 0.
void use_screen_buffer(unsigned buffer);
[[nodiscard]] unsigned screen_buffer();

// The picture that the window is about to show. All need its context.
void clear_screen(Color color);
void clear_picture(unsigned framebuffer, Color color);  // any other
[[nodiscard]] Image read_screen(int width, int height);
