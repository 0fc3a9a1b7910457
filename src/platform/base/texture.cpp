/*
 * Holds a picture whose pixels can be dropped and fetched again through a stored reader. Asking
 * for the image reads dropped pixels back in, and giving them back does nothing without a reader.
 * Writing ends that cycle, because the source no longer matches.
 */
#include "platform/base/texture.h"

#include <atomic>

#include "platform/base/log.h"

Texture::Texture(Image image, TextureOptions options, std::function<Image()> again)
    : image_(std::move(image)), again_(std::move(again)), options_(options) {
    static std::atomic<std::uint64_t> last_id = 0;
    id_ = ++last_id;
}

TextureRef Texture::of_file(const std::string& file, TextureOptions options) {
    Image image = load_image(file);
    if (image.empty())
        return nullptr;
    auto texture =
        std::make_shared<Texture>(std::move(image), options, [file] { return load_image(file); });
    texture->name = file;
    return texture;
}

const Image& Texture::image() const {
    if (!again_ || !image_.empty())
        return image_;
    Image again = again_();
    // The size outlives the pixels; a picture of another size is replaced by a blank one of the
    // old size.
    if (again.width != width() || again.height != height()) {
        log_error("A picture is gone while the app runs: " + name);
        again = Image(width(), height(), format());
    }
    return image_ = std::move(again);
}

void Texture::give_back_pixels() const {
    if (can_be_read_again())
        image_.pixels = std::vector<std::uint8_t>();  // `{}` would keep the room
}

Image& Texture::write() {
    (void)image();
    // Must follow the read above, which may still need the reader.
    again_ = {};
    ++revision_;
    return image_;
}
