#include "platform/base/texture.h"

#include <atomic>

Texture::Texture(Image image, TextureOptions options)
    : image_(std::move(image)), options_(options) {
    static std::atomic<std::uint64_t> last_id = 0;
    id_ = ++last_id;
}

Image& Texture::write() {
    ++revision_;
    return image_;
}
