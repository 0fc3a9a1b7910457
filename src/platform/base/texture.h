#pragma once

#include <cstdint>
#include <functional>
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
    // With `again`, which reads the same picture once more, its pixels are kept only until they are
    // uploaded.
    explicit Texture(Image image, TextureOptions options = {}, std::function<Image()> again = {});
    // One that ships with the app; null when it cannot be read.
    static TextureRef of_file(const std::string& file, TextureOptions options = {});
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;

    std::string name;

    [[nodiscard]] int width() const { return image_.width; }
    [[nodiscard]] int height() const { return image_.height; }
    [[nodiscard]] Image::Format format() const { return image_.format; }
    [[nodiscard]] const Image& image() const;  // for the thread that draws
    [[nodiscard]] bool can_be_read_again() const { return again_ != nullptr; }
    void give_back_pixels() const;  // if it can
    [[nodiscard]] const TextureOptions& options() const { return options_; }
    [[nodiscard]] std::uint64_t revision() const { return revision_; }
    [[nodiscard]] std::uint64_t id() const { return id_; }  // never used twice in one run

    // Hands the picture over for changes, and counts as one.
    [[nodiscard]] Image& write();

private:
    mutable Image image_;  // without pixels while they lie in a file only
    std::function<Image()> again_;
    TextureOptions options_;
    std::uint64_t revision_ = 1;
    std::uint64_t id_;
};
