#pragma once

#include <string>
#include <string_view>

#include "platform/base/image.h"
#include "platform/base/vec.h"
#include "platform/device/files.h"

// A picked photo as the collection keeps it: upright, of a sensible size, with a small copy. Made
// on any thread; what it is given comes from anywhere and is trusted with nothing.
struct PhotoPrint {
    static constexpr std::size_t MOST_BYTES = 40 * 1024 * 1024;
    static constexpr std::size_t MOST_PIXELS = 50'000'000;
    static constexpr int LONGEST = 2048, LONGEST_THUMB = 256;

    std::string_view code;  // why there is none: "missing_image", "invalid_image" ...
    int width = 0, height = 0;
    std::string sha256;       // of the picked file
    std::string full, thumb;  // JPEG
    Image image;              // the full one as pixels, for who shows it at once
    std::string id;           // once its files are in the collection's folder

    [[nodiscard]] bool ok() const { return code.empty(); }

    static PhotoPrint make(const std::string& path, const Files& files = Files());
    // Just the pixels of one that the collection has, and no more than cover so many.
    static PhotoPrint kept(const std::string& path, Vec2 covers, const Files& files = Files());
};
