#pragma once

#include "platform/base/image.h"
#include "platform/render/gl.h"

[[nodiscard]] bool processor_draws();  // instead of a GPU

// Fills the smaller levels of the bound texture from its largest. `as_light`: colours are mixed as
// light is. For a processor that draws, which otherwise compiles a program for each kind of
// picture, and again in each start: that takes it 50 to 100 ms.
void add_mipmaps(const Image& largest, GLint inside, GLenum parts, bool as_light);

// The same for an RGBA texture that was drawn and is still the framebuffer, on any machine.
void make_mipmaps(int width, int height, bool as_light);
