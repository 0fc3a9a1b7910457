#pragma once

#include <memory>
#include <unordered_map>

#include "platform/base/texture.h"
#include "platform/render/gl.h"

// The GPU's copies of textures. A picture goes up when it is first drawn or has changed, and
// leaves when nobody else holds it any more.
class TextureStore {
public:
    // The GL name, ready for binding. `texture` may be null: that is plain white.
    GLuint get(const TextureRef& texture);
    [[nodiscard]] bool has(const TextureRef& texture) const;  // so that `get` costs nothing
    // A texture that is drawn rather than uploaded: its pixels live on the GPU only.
    void adopt(const TextureRef& texture, GLuint drawn);
    void redrawn(const TextureRef& texture) { ++entries_[texture->id()].drawings; }
    // Moves on whenever the picture shows something else.
    [[nodiscard]] std::uint64_t revision(const TextureRef& texture) const;

    // What can be read from its file again, until somebody draws with it.
    void let_go(const TextureRef& texture);
    std::size_t drop_unused();  // now and then, between frames; so many bytes have left
    [[nodiscard]] std::size_t bytes() const { return bytes_; }

private:
    struct Entry {
        std::weak_ptr<Texture> texture;
        GlTexture gl;
        GLuint drawn = 0;
        std::uint64_t revision = 0, drawings = 0;
        std::size_t bytes = 0;
    };
    void upload(Entry& entry, const Texture& texture);

    std::unordered_map<std::uint64_t, Entry> entries_;
    TextureRef white_;
    std::size_t bytes_ = 0;
};
