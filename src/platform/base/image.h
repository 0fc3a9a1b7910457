#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// A picture in memory: rows from the top, no padding, colours as authored, alpha not multiplied in.
struct Image {
    enum class Format : std::uint8_t { GRAY, RGB, RGBA, FLOAT };  // FLOAT: one float a pixel

    int width = 0, height = 0;
    Format format = Format::RGBA;
    std::vector<std::uint8_t> pixels;

    Image() = default;
    Image(int w, int h, Format f = Format::RGBA);  // all zero

    [[nodiscard]] bool empty() const { return pixels.empty(); }
    [[nodiscard]] int pixel_bytes() const;
    [[nodiscard]] std::uint8_t* at(int x, int y) {
        return pixels.data() + (static_cast<std::size_t>(y) * width + x) * pixel_bytes();
    }
    [[nodiscard]] const std::uint8_t* at(int x, int y) const {
        return const_cast<Image*>(this)->at(x, y);
    }
    [[nodiscard]] Image converted(Format to) const;  // between the 8-bit formats
    [[nodiscard]] Image cropped(int x, int y, int w, int h) const;
    [[nodiscard]] Image resized(int w, int h) const;  // smooth both ways (Lanczos), 8-bit formats
};

struct ImageSize {
    int width = 0, height = 0;
};
// Reads no more than the header; {0, 0} when it is no PNG, JPEG or WebP file.
[[nodiscard]] ImageSize image_size(std::string_view file);

// Decodes PNG, JPEG and WebP as RGBA, whatever the file claims to be called, and sets photos
// upright as their camera was held. Empty when the data
// is damaged or holds more than `max_pixels`, which is checked before memory is taken. With
// `covers` a JPEG is read at a half, a quarter or an eighth, as long as it still covers so many
// pixels.
[[nodiscard]] Image decode_image(std::string_view file, std::size_t max_pixels = 64'000'000,
                                 ImageSize covers = {});
[[nodiscard]] std::string encode_png(const Image& image);
[[nodiscard]] std::string encode_jpeg(const Image& image, float quality);  // quality 0 to 1

// For what ships with the app and for pictures of test runs.
[[nodiscard]] Image load_image(const std::string& path);
bool save_png(const Image& image, const std::string& path);
