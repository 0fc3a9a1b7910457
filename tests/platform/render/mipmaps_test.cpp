/*
 * Uploads stripes of 6 by 3 pixels, lets add_mipmaps() fill the smaller levels and reads one pixel
 * of each back through a framebuffer. The window comes first, as it brings the GL context.
 */
#include "platform/render/mipmaps.h"

#include <array>

#include <gtest/gtest.h>

#include "platform/device/window.h"

TEST(Mipmaps, MixColoursAsLightDownToOnePixelOfAnyShape) {
    Window window;
    ASSERT_EQ(window.open("test", {16, 16}, true), "");
    Image stripes(6, 3);  // black and white, half clear
    for (int y = 0; y < stripes.height; ++y)
        for (int x = 0; x < stripes.width; ++x)
            for (int c = 0; c < 4; ++c)
                stripes.at(x, y)[c] = c == 3 ? 128 : x % 2 ? 255 : 0;
    const auto framebuffer = GlFramebuffer::make();
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    for (const bool as_light : {false, true}) {
        SCOPED_TRACE(as_light);
        const auto texture = GlTexture::make();
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 6, 3, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                     stripes.pixels.data());
        add_mipmaps(stripes, GL_RGBA8, GL_RGBA, as_light);
        for (const int level : {1, 2}) {  // 3 by 1, 1 by 1
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture,
                                   level);
            std::array<std::uint8_t, 4> pixel{};
            glReadPixels(0, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel.data());
            // Black and white mix to about 128 as plain numbers. Mixed as light, half of full
            // brightness is about 0.735 in sRGB, which is 188 of 255. Alpha is no colour and stays
            // 128 both ways.
            EXPECT_NEAR(pixel[1], as_light ? 188 : 128, 1);
            EXPECT_NEAR(pixel[3], 128, 1);
        }
    }
}
