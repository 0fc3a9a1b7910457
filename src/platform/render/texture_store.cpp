/*
 * Hands out GL names for textures and keeps one entry per texture id. `get` uploads when the
 * revision in the entry differs from the texture's, but a name given to `adopt` is passed on as it
 * is and nothing is uploaded over it. The byte count moves with each upload and shrinks when an
 * entry leaves, through `let_go` or `drop_unused`. An upload changes what is bound to unit 0, so
 * callers bind what they need after `get`, not before.
 */
#include "platform/render/texture_store.h"

#include <algorithm>
#include <bit>

#include "platform/render/mipmaps.h"

namespace {

struct Format {
    GLint inside;
    GLenum parts, type;
};

// Only colours get an sRGB format, which makes the GPU turn them to linear as it reads. Grey and
// float pictures pass through unchanged, whatever `to_linear` says.
Format format_of(const Texture& texture) {
    const bool linear = texture.options().to_linear;
    switch (texture.format()) {
        case Image::Format::GRAY:
            return {GL_R8, GL_RED, GL_UNSIGNED_BYTE};
        case Image::Format::FLOAT:
            return {GL_R32F, GL_RED, GL_FLOAT};
        case Image::Format::RGB:
            return {linear ? GL_SRGB8 : GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE};
        case Image::Format::RGBA:
            break;
    }
    return {linear ? GL_SRGB8_ALPHA8 : GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE};
}

}  // namespace

GLuint TextureStore::get(const TextureRef& texture) {
    if (!texture) {
        // Made on first need and held by the store itself, so it does not expire in `drop_unused`.
        // The call below comes back with a real texture and so goes no deeper.
        if (!white_) {
            Image dot(1, 1);
            std::ranges::fill(dot.pixels, 255);
            const TextureOptions simplest{
                .to_linear = false, .smooth = false, .mipmaps = false, .repeat = true};
            white_ = std::make_shared<Texture>(std::move(dot), simplest);
        }
        return get(white_);
    }
    Entry& entry = entries_[texture->id()];
    if (entry.drawn)
        return entry.drawn;
    if (entry.revision != texture->revision()) {
        entry.texture = texture;
        upload(entry, *texture);
    }
    return entry.gl;
}

bool TextureStore::has(const TextureRef& texture) const {
    // Null stands for the white dot. For it, and for what is drawn, an entry is enough; an
    // uploaded picture must also have the current revision, or `get` would upload it again.
    const auto entry = entries_.find(texture ? texture->id() : white_ ? white_->id() : 0);
    return entry != entries_.end() &&
           (entry->second.drawn || !texture || entry->second.revision == texture->revision());
}

void TextureStore::adopt(const TextureRef& texture, GLuint drawn) {
    Entry& entry = entries_[texture->id()];
    entry.texture = texture;
    // A plain number that the entry does not own: whoever drew it keeps it alive for as long as it
    // may be bound.
    entry.drawn = drawn;
    entry.gl = {};
}

std::uint64_t TextureStore::revision(const TextureRef& texture) const {
    if (!texture)
        return 0;
    const auto entry = entries_.find(texture->id());
    // Either counter moving on changes the sum: a picture at revision 3 that was drawn over twice
    // gives 5.
    return texture->revision() + (entry == entries_.end() ? 0 : entry->second.drawings);
}

void TextureStore::upload(Entry& entry, const Texture& texture) {
    const Format format = format_of(texture);
    const TextureOptions& options = texture.options();
    // Floats cannot be mixed on every phone; whoever stores them reads single pixels.
    const bool smooth = options.smooth && texture.format() != Image::Format::FLOAT;
    // What has no pixels is still to be drawn elsewhere: until then a clear dot stands for it.
    const Image dot(1, 1, texture.format());
    const Image& image = texture.image().empty() ? dot : texture.image();
    // GLES makes none for RGB.
    const bool mipmaps = options.mipmaps && smooth && image.format != Image::Format::RGB;
    const std::size_t size = image.pixels.size();
    // Storage made by glTexStorage2D cannot change its size, so another number of bytes needs a
    // new GL texture. With the same number only the pixels are replaced, and wrapping and filters
    // stay as they were set.
    const bool fresh = !entry.gl || entry.bytes != size;
    if (fresh)
        entry.gl = GlTexture::make();
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, entry.gl);
    // Rows lie close together. An RGB row of 3 pixels has 9 bytes, where GL by default would
    // expect the next row after 12.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    if (fresh) {
        const unsigned side = static_cast<unsigned>(std::max(image.width, image.height));
        // The bit width of the longer side is the number of levels down to one pixel: 256 by 64
        // gives 9, from 256 to 1.
        glTexStorage2D(GL_TEXTURE_2D, mipmaps ? std::bit_width(side) : 1,
                       static_cast<GLenum>(format.inside), image.width, image.height);
        const GLint wrap = options.repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE;
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, smooth ? GL_LINEAR : GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                        mipmaps  ? GL_LINEAR_MIPMAP_LINEAR
                        : smooth ? GL_LINEAR
                                 : GL_NEAREST);
        // A processor that draws needs three times as long for slanted reads.
        static const bool slanted =
            has_gl_extension("GL_EXT_texture_filter_anisotropic") && !processor_draws();
        if (mipmaps && slanted)
            glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_MAX_ANISOTROPY_EXT, 4.0f);
    }
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, image.width, image.height, format.parts, format.type,
                    image.pixels.data());
    // The smaller levels come from the new pixels, so they are made anew after each upload, not
    // just the first.
    if (mipmaps && processor_draws())
        add_mipmaps(image, format.inside, format.parts,
                    options.to_linear && format.parts != GL_RED);
    else if (mipmaps)
        glGenerateMipmap(GL_TEXTURE_2D);
    // Unsigned, but right for a smaller picture too: from 100 bytes to 40 the difference wraps
    // round, and so does the sum, which ends 60 lower.
    bytes_ += size - entry.bytes;
    entry.bytes = size;
    entry.revision = texture.revision();
    // Last, since `image` may refer to the texture's own pixels, which must stay until GL and the
    // mipmaps have read them.
    texture.give_back_pixels();
}

void TextureStore::let_go(const TextureRef& texture) {
    // Null takes the way of an unknown texture, so the test below returns before it looks into
    // `texture`.
    const auto entry = texture ? entries_.find(texture->id()) : entries_.end();
    if (entry == entries_.end() || !texture->can_be_read_again())
        return;
    bytes_ -= entry->second.bytes;
    entries_.erase(entry);
}

std::size_t TextureStore::drop_unused() {
    const std::size_t before = bytes_;
    std::erase_if(entries_, [this](const auto& item) {
        const Entry& entry = item.second;
        if (!entry.texture.expired())
            return false;
        bytes_ -= entry.bytes;
        return true;
    });
    return before - bytes_;
}
