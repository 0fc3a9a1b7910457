/*
 * Turns the bytes of a picture file into what the collection stores: a JPEG, a smaller one and the
 * hash of the picked bytes. make() does this for a fresh pick, while kept() brings back just the
 * pixels of a stored one at the size wanted. Failures come back as a code in an otherwise empty
 * print, so callers have to check ok() first.
 */
#include "features/collection/photo_print.h"

#include <algorithm>
#include <cerrno>
#include <cmath>

#include "platform/device/digest.h"

namespace {

constexpr float QUALITY = 0.9f, QUALITY_THUMB = 0.85f;

// What is clear in a drawing or a screenshot lies on paper.
void lay_on_paper(Image& image) {
    constexpr int PAPER[]{0xff, 0xfb, 0xf5};
    if (image.format != Image::Format::RGBA)
        return;
    for (std::size_t i = 0; i < image.pixels.size(); i += 4) {
        std::uint8_t* pixel = &image.pixels[i];
        // Mixed by how opaque the pixel is: black with an alpha of 128 becomes 127, 125, 122.
        for (int c = 0; c < 3 && pixel[3] < 255; ++c)
            pixel[c] = static_cast<std::uint8_t>(
                (pixel[c] * pixel[3] + PAPER[c] * (255 - pixel[3])) / 255);
    }
}

Image within(const Image& image, int longest) {
    const int side = std::max(image.width, image.height);
    if (side <= longest)
        return image;
    const auto scaled = [&](int length) {
        // Keeps the proportions: 4000 by 3000 within 2048 gives 2048 by 1536. The short side of a
        // very thin picture could round to 0, hence at least 1.
        const double share = static_cast<double>(length) * longest / side;
        return std::max(1, static_cast<int>(std::lround(share)));
    };
    return image.resized(scaled(image.width), scaled(image.height));
}

}  // namespace

PhotoPrint PhotoPrint::make(const std::string& path, const Files& files) {
    if (!files.exists(path) || files.is_folder(path))
        return {"missing_image"};
    std::string bytes;
    if (const FileResult read = files.read(path, bytes, MOST_BYTES); !read)
        return {read.code == EFBIG ? "image_too_large" : "missing_image"};  // perhaps for now
    // Its header says how much memory it wants.
    const ImageSize size = image_size(bytes);
    if (size.width < 1 || size.height < 1)
        return {"invalid_image"};
    // Multiplied as std::size_t, because 60000 by 60000 would not fit a 32-bit int.
    if (static_cast<std::size_t>(size.width) * static_cast<std::size_t>(size.height) > MOST_PIXELS)
        return {"image_too_large"};
    Image image = decode_image(bytes, MOST_PIXELS);
    if (image.empty())
        return {"invalid_image"};
    // Has to come before the change to RGB, which drops the alpha it needs.
    lay_on_paper(image);
    image = within(image.converted(Image::Format::RGB), LONGEST);
    PhotoPrint print;
    print.width = image.width;
    print.height = image.height;
    print.sha256 = sha256_hex(bytes);
    print.full = encode_jpeg(image, QUALITY);
    print.thumb = encode_jpeg(within(image, LONGEST_THUMB), QUALITY_THUMB);
    print.image = std::move(image);
    return print;
}

PhotoPrint PhotoPrint::kept(const std::string& path, Vec2 covers, const Files& files) {
    std::string bytes;
    if (!files.read(path, bytes, MOST_BYTES))
        return {"missing_image"};
    const Image image = decode_image(
        bytes, MOST_PIXELS,
        {static_cast<int>(std::ceil(covers.x)), static_cast<int>(std::ceil(covers.y))});
    if (image.empty())
        return {"invalid_image"};
    const Vec2 share =
        covers / Vec2{static_cast<float>(image.width), static_cast<float>(image.height)};
    const auto side = static_cast<float>(std::max(image.width, image.height));
    PhotoPrint print;
    // The larger share makes both sides cover: 2048 by 1536 for 200 by 200 gives 267 by 200, where
    // the smaller would give 200 by 150.
    print.image = within(image, static_cast<int>(std::ceil(side * std::max(share.x, share.y))));
    return print;
}
