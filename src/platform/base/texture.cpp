#include "platform/base/texture.h"

#include <atomic>
#include <cassert>

int bytes_per_pixel(PixelFormat format) {
    return format == PixelFormat::R8 ? 1 : 4;
}

Texture::Texture(int width, int height, PixelFormat format, TextureOptions options)
    : width_(width),
      height_(height),
      format_(format),
      options_(options),
      pixels_(static_cast<size_t>(width) * height * bytes_per_pixel(format)) {
    static std::atomic<std::uint64_t> last_id = 0;
    id_ = ++last_id;
}

std::vector<std::uint8_t>& Texture::write() {
    ++revision_;
    return pixels_;
}

void Texture::set_pixel(int x, int y, std::uint8_t r, std::uint8_t g, std::uint8_t b,
                        std::uint8_t a) {
    assert(format_ == PixelFormat::RGBA8 && x >= 0 && y >= 0 && x < width_ && y < height_);
    std::uint8_t* to = &write()[(static_cast<size_t>(y) * width_ + x) * 4];
    to[0] = r, to[1] = g, to[2] = b, to[3] = a;
}

void Texture::resize(int width, int height) {
    width_ = width, height_ = height;
    ++revision_;
}
