/*
 * Clears the window's framebuffer, or another, to one opaque colour and reads the window's back as
 * an image with its top row first, by a number that has to be set beforehand when it is not 0.
 */
#include "platform/render/screen_image.h"

#include <algorithm>

#include "platform/render/gl.h"

namespace {

GLuint shown_buffer = 0;

}  // namespace

void use_screen_buffer(unsigned buffer) {
    shown_buffer = buffer;
}

unsigned screen_buffer() {
    return shown_buffer;
}

void clear_screen(Color color) {
    clear_picture(shown_buffer, color);
}

void clear_picture(unsigned framebuffer, Color color) {
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    // A clear keeps to the scissor and the colour mask, so a leftover of either would spare parts
    // of the picture.
    glDisable(GL_SCISSOR_TEST);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glClearColor(color.r, color.g, color.b, 1.0f);
    glClear(GL_COLOR_BUFFER_BIT);
}

Image read_screen(int width, int height) {
    Image image(width, height);
    glBindFramebuffer(GL_FRAMEBUFFER, shown_buffer);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
    // The bottom row comes first, and the screen has no alpha of its own.
    const int row = width * image.pixel_bytes();
    for (int y = 0; y < height / 2; ++y)
        std::swap_ranges(image.at(0, y), image.at(0, y) + row, image.at(0, height - 1 - y));
    for (std::size_t i = 3; i < image.pixels.size(); i += 4)
        image.pixels[i] = 255;
    return image;
}
