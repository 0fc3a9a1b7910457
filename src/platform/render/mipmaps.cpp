/*
 * Makes the smaller levels of a texture by averaging blocks of two by two pixels on the processor,
 * or leaves the work to OpenGL. make_mipmaps picks the way by processor_draws; on the processor's
 * way it reads the framebuffer back and passes it to add_mipmaps, which halves the picture again
 * and again and uploads each result. Both work on the texture that is bound to GL_TEXTURE_2D.
 */
#include "platform/render/mipmaps.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "platform/base/color.h"

namespace {

constexpr int FULL_LIGHT = (1 << 14) - 1;

struct Curve {
    std::array<std::uint16_t, 256> light{};
    std::array<std::uint8_t, FULL_LIGHT + 1> code{};

    Curve() {
        for (int i = 0; i < 256; ++i) {
            const float shade = static_cast<float>(i) / 255.0f;
            light[i] = static_cast<std::uint16_t>(
                std::lround(Color{shade, shade, shade}.to_linear().r * FULL_LIGHT));
        }
        for (int i = 0; i <= FULL_LIGHT; ++i) {
            const float shade = static_cast<float>(i) / FULL_LIGHT;
            code[i] = static_cast<std::uint8_t>(
                std::lround(Color{shade, shade, shade}.to_srgb().r * 255.0f));
        }
    }
};

// An odd last row or column is dropped: width 5 gives 2, from columns 0 to 3. A side of 1 stays 1
// and its pixel counts twice. Two black and two white pixels give 128 as plain codes, but about
// 188 when mixed as light. Alpha is averaged plainly in both cases.
Image halved(const Image& image, bool as_light) {
    static const Curve curve;
    Image half(std::max(1, image.width / 2), std::max(1, image.height / 2), image.format);
    const int channels = image.pixel_bytes();
    const int right = image.width > 1 ? channels : 0;
    for (int y = 0; y < half.height; ++y) {
        const std::uint8_t* above = image.at(0, 2 * y);
        const std::uint8_t* below = image.at(0, std::min(2 * y + 1, image.height - 1));
        std::uint8_t* out = half.at(0, y);
        for (int x = 0; x < half.width; ++x, above += 2 * right, below += 2 * right) {
            for (int c = 0; c < channels; ++c) {
                const std::array four{above[c], above[c + right], below[c], below[c + right]};
                // Starting at 2 rounds the division by 4. Four full lights make 65534, and 65534 /
                // 4 = 16383 is still the last index of the table.
                int sum = 2;
                if (as_light && c < 3) {
                    for (const std::uint8_t code : four)
                        sum += curve.light[code];
                    *out++ = curve.code[sum / 4];
                } else {
                    for (const std::uint8_t code : four)
                        sum += code;
                    *out++ = static_cast<std::uint8_t>(sum / 4);
                }
            }
        }
    }
    return half;
}

}  // namespace

bool processor_draws() {
    // Asked once and kept, so a context must be current at the first call.
    static const bool answer =
        std::strstr(reinterpret_cast<const char*>(glGetString(GL_RENDERER)), "llvmpipe") != nullptr;
    return answer;
}

void add_mipmaps(const Image& largest, GLint inside, GLenum parts, bool as_light) {
    GLint has_room = 0;
    glGetTexParameteriv(GL_TEXTURE_2D, GL_TEXTURE_IMMUTABLE_FORMAT, &has_room);
    // Rows are packed without padding; the default alignment of 4 would misread narrow levels of
    // three-byte pixels.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    Image last;
    const Image* from = &largest;
    for (int level = 1; from->width > 1 || from->height > 1; ++level) {
        // halved returns a new image before the assignment, so reading from `last` while replacing
        // it works.
        last = halved(*from, as_light);
        from = &last;
        // Immutable storage already has its levels, and glTexImage2D on it is an error.
        if (!has_room)
            glTexImage2D(GL_TEXTURE_2D, level, inside, last.width, last.height, 0, parts,
                         GL_UNSIGNED_BYTE, nullptr);
        glTexSubImage2D(GL_TEXTURE_2D, level, 0, 0, last.width, last.height, parts,
                        GL_UNSIGNED_BYTE, last.pixels.data());
    }
}

void make_mipmaps(int width, int height, bool as_light) {
    if (!processor_draws()) {
        glGenerateMipmap(GL_TEXTURE_2D);
        return;
    }
    Image drawn(width, height);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, drawn.pixels.data());
    add_mipmaps(drawn, GL_RGBA8, GL_RGBA, as_light);
}
