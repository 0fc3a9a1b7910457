#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "platform/base/image.h"

struct TextureOptions {
    // Materials work in linear light and want colours turned so when read. The canvas blends as
    // authored and wants none of it; neither do masks and other data.
    bool to_linear = true;
    bool smooth = true;
    bool mipmaps = true;
    bool repeat = true;
};

class Texture;
using TextureRef = std::shared_ptr<Texture>;

// A picture that materials and the canvas read. Whoever draws uploads it again when `revision`
// has moved on.
class Texture {
public:
    explicit Texture(Image image, TextureOptions options = {});
    // One that ships with the app; null when it cannot be read. As it can be read again, its pixels
    // are kept only until they are uploaded.
    static TextureRef of_file(const std::string& file, TextureOptions options = {});
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;

    std::string name;

    [[nodiscard]] int width() const { return image_.width; }
    [[nodiscard]] int height() const { return image_.height; }
    [[nodiscard]] Image::Format format() const { return image_.format; }
    [[nodiscard]] const Image& image() const;  // for the thread that draws
    [[nodiscard]] bool can_be_read_again() const { return !file_.empty(); }
    void give_back_pixels() const;  // if it can
    [[nodiscard]] const TextureOptions& options() const { return options_; }
    [[nodiscard]] std::uint64_t revision() const { return revision_; }
    [[nodiscard]] std::uint64_t id() const { return id_; }  // never used twice in one run

    // Hands the picture over for changes, and counts as one.
    [[nodiscard]] Image& write();

private:
    mutable Image image_;  // without pixels while they lie in the file only
    std::string file_;
    TextureOptions options_;
    std::uint64_t revision_ = 1;
    std::uint64_t id_;
};
