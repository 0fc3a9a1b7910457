/*
 * Round trips through PNG and JPEG check the image code against pictures built in memory, so no
 * picture files are needed. Encoded files are also altered as strings, by cutting them short or
 * splicing bytes in, before they go back to the decoder. Refusal shows as an empty image rather
 * than an exception. The rest covers reading at reduced size and shrinking with transparency.
 */
#include "platform/base/image.h"

#include <algorithm>
#include <cstdlib>

#include <gtest/gtest.h>

namespace {

// Colour changes along both axes, so swapped or mirrored axes would show in a comparison. Division
// comes last to keep whole numbers exact: at x = 39 of 40, 39 * 255 / 40 gives 248. Alpha stays
// 255 because JPEG cannot store it and the round trip compares all four channels.
Image ramp(int w, int h) {
    Image image(w, h);
    for (int y = 0; y < h; ++y) {
        for (int x = 0; x < w; ++x) {
            std::uint8_t* p = image.at(x, y);
            p[0] = static_cast<std::uint8_t>(x * 255 / w);
            p[1] = static_cast<std::uint8_t>(y * 255 / h);
            p[2] = 90;
            p[3] = 255;
        }
    }
    return image;
}

}  // namespace

TEST(Image, ComesBackFromItsFile) {
    const Image image = ramp(40, 30);
    const Image png = decode_image(encode_png(image));
    EXPECT_EQ(png.pixels, image.pixels);

    // JPEG is lossy, so each channel may be off by up to 15. The sizes are asserted first because
    // the loop indexes both pixel arrays.
    const Image jpeg = decode_image(encode_jpeg(image, 0.95f));
    ASSERT_EQ(jpeg.pixels.size(), image.pixels.size());
    for (std::size_t i = 0; i < jpeg.pixels.size(); ++i)
        ASSERT_LT(std::abs(jpeg.pixels[i] - image.pixels[i]), 16) << i;
}

TEST(Image, PhotosStandUprightHoweverTheCameraWasHeld) {
    // A white corner at the top left of a picture 64 wide and 32 high, as a camera stores it.
    Image stored(64, 32);
    for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 64; ++x)
            std::fill_n(stored.at(x, y), 4, static_cast<std::uint8_t>(x < 16 && y < 16 ? 255 : 0));
    const std::string file = encode_jpeg(stored, 0.9f);
    struct Case {
        char turn;
        bool lying, right, bottom;  // where the corner belongs
    };
    for (const Case& c : {Case{1, false, false, false},
                          {3, false, true, true},
                          {6, true, true, false},
                          {8, true, false, true},
                          {2, false, true, false}}) {
        // The braced list keeps the zero bytes, at which a plain string literal would end. Only
        // c.turn differs between the cases.
        const std::string tag{'\xff', '\xe1', 0, 34, 'E', 'x',    'i', 'f', 0, 0,    'M', 'M',
                              0,      42,     0, 0,  0,   8,      0,   1,   1, 0x12, 0,   3,
                              0,      0,      0, 1,  0,   c.turn, 0,   0,   0, 0,    0,   0};
        // The tag goes in right behind the two-byte marker that opens a JPEG; the rest of the file
        // follows unchanged.
        const Image seen = decode_image(file.substr(0, 2) + tag + file.substr(2));
        ASSERT_EQ(seen.width, c.lying ? 32 : 64) << int(c.turn);
        // Five pixels in from the edges lies well inside the 16-pixel corner. For turn 6 the
        // picture is 32 wide, so the probe is at (27, 5).
        const int x = c.right ? seen.width - 5 : 5, y = c.bottom ? seen.height - 5 : 5;
        EXPECT_GT(seen.at(x, y)[0], 200) << int(c.turn);
    }
}

TEST(Image, DamagedOrOversizedFilesGiveNothing) {
    for (const std::string& file : {encode_png(ramp(40, 30)), encode_jpeg(ramp(40, 30), 0.9f)}) {
        EXPECT_EQ(image_size(file).width, 40);
        // The picture has 1200 pixels and the limit is 1199, so one pixel too many is enough for
        // refusal.
        EXPECT_TRUE(decode_image(file, 40 * 30 - 1).empty());
        EXPECT_TRUE(decode_image(file.substr(0, 20)).empty());
    }
    EXPECT_TRUE(decode_image("no picture").empty());
}

TEST(Image, PhotosAreReadNoFinerThanTheyAreShown) {
    const std::string photo = encode_jpeg(Image(100, 80, Image::Format::RGB), 0.9f);
    const struct {
        ImageSize covers;
        // The photo is 100 by 80. Half size, 50 by 40, serves only if it covers both sides asked
        // for: 51 across or 41 down already needs the full size. For {1, 1} the width is an
        // eighth, 12.5 rounded up to 13.
        int width;
    } cases[]{{{}, 100}, {{51, 20}, 100}, {{20, 41}, 100}, {{50, 40}, 50}, {{1, 1}, 13}};
    for (const auto& c : cases)
        EXPECT_EQ(decode_image(photo, 10'000, c.covers).width, c.width) << c.covers.width;
}

TEST(Image, ClearPixelsLeaveNoFringeWhenShrunk) {
    Image image(64, 64);  // the clear half is black underneath
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 32; ++x)
            for (int c = 0; c < 4; ++c)
                image.at(x, y)[c] = 255;
    // Shrinking 64 to 9 makes a pixel span about 7.1 old ones, so column 4 straddles the edge at
    // 32. Averaging colour without regard to alpha would turn it grey there.
    const Image small = image.resized(9, 9);
    for (int x = 0; x < 9; ++x) {
        // Almost clear pixels are passed over, since their colour is hardly seen.
        if (small.at(x, 4)[3] > 8) {
            EXPECT_GT(small.at(x, 4)[0], 240) << x;
        }
    }
}
