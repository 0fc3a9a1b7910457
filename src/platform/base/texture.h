#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

enum class PixelFormat {
    RGBA8,
    R8,
    R32F,
};

[[nodiscard]] int bytes_per_pixel(PixelFormat format);

struct TextureOptions {
    bool color = true;  // holds sRGB colours; false for data such as masks and times
    bool smooth = true;
    bool mipmaps = true;
    bool repeat = true;
};

// A picture that materials and the canvas read. The pixels stay here, top row first; whoever draws
// uploads them again when `revision` has moved on.
class Texture {
public:
    Texture(int width, int height, PixelFormat format = PixelFormat::RGBA8,
            TextureOptions options = {});
    virtual ~Texture() = default;
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;

    [[nodiscard]] int width() const { return width_; }
    [[nodiscard]] int height() const { return height_; }
    [[nodiscard]] PixelFormat format() const { return format_; }
    [[nodiscard]] const TextureOptions& options() const { return options_; }

    [[nodiscard]] const std::vector<std::uint8_t>& pixels() const { return pixels_; }
    [[nodiscard]] std::uint64_t revision() const { return revision_; }
    [[nodiscard]] std::uint64_t id() const { return id_; }  // never used twice in one run

    // Gives the pixels for writing and marks them as changed.
    [[nodiscard]] std::vector<std::uint8_t>& write();
    void set_pixel(int x, int y, std::uint8_t r, std::uint8_t g, std::uint8_t b,
                   std::uint8_t a = 255);

    std::string name;

protected:
    void resize(int width, int height);

private:
    int width_, height_;
    PixelFormat format_;
    TextureOptions options_;
    std::vector<std::uint8_t> pixels_;
    std::uint64_t revision_ = 1;
    std::uint64_t id_;
};

using TextureRef = std::shared_ptr<Texture>;
