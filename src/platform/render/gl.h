#pragma once

#ifdef __APPLE__  // phones link the functions themselves
#include <OpenGLES/ES3/gl.h>
#include <OpenGLES/ES3/glext.h>
// No iPhone has the extension.
inline void glFramebufferTexture2DMultisampleEXT(GLenum, GLenum, GLenum, GLuint, GLint, GLsizei) {}
inline void glRenderbufferStorageMultisampleEXT(GLenum, GLsizei, GLenum, GLsizei, GLsizei) {}
#else
#include <epoxy/gl.h>
#endif

#include <string_view>
#include <utility>

// OpenGL ES 3.0 is all that this folder uses: the same on phones and desktop.

// The time of all programs begins anew after so long: 2000 pi, where every wave whose speed has at
// most three decimals is back at its start, so that nothing jumps.
inline constexpr double PROGRAM_TIME_S = 6283.185307179586;

[[nodiscard]] inline bool has_gl_extension(std::string_view name) {
    GLint count = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &count);
    for (GLuint i = 0; i < static_cast<GLuint>(count); ++i)
        if (name == reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, i)))
            return true;
    return false;
}

enum class GlKind { texture, buffer, framebuffer, renderbuffer, vertex_array, sampler };

// Owns one GL object. An empty one has the number 0.
template <GlKind kind>
class GlObject {
public:
    GlObject() = default;
    static GlObject make() {
        GlObject made;
        if constexpr (kind == GlKind::texture)
            glGenTextures(1, &made.id_);
        else if constexpr (kind == GlKind::buffer)
            glGenBuffers(1, &made.id_);
        else if constexpr (kind == GlKind::framebuffer)
            glGenFramebuffers(1, &made.id_);
        else if constexpr (kind == GlKind::renderbuffer)
            glGenRenderbuffers(1, &made.id_);
        else if constexpr (kind == GlKind::vertex_array)
            glGenVertexArrays(1, &made.id_);
        else
            glGenSamplers(1, &made.id_);
        return made;
    }
    GlObject(GlObject&& other) noexcept : id_(std::exchange(other.id_, 0)) {}
    GlObject& operator=(GlObject&& other) noexcept {
        std::swap(id_, other.id_);
        return *this;
    }
    ~GlObject() {
        if (!id_)
            return;
        if constexpr (kind == GlKind::texture)
            glDeleteTextures(1, &id_);
        else if constexpr (kind == GlKind::buffer)
            glDeleteBuffers(1, &id_);
        else if constexpr (kind == GlKind::framebuffer)
            glDeleteFramebuffers(1, &id_);
        else if constexpr (kind == GlKind::renderbuffer)
            glDeleteRenderbuffers(1, &id_);
        else if constexpr (kind == GlKind::vertex_array)
            glDeleteVertexArrays(1, &id_);
        else
            glDeleteSamplers(1, &id_);
    }

    operator GLuint() const { return id_; }

private:
    GLuint id_ = 0;
};

using GlTexture = GlObject<GlKind::texture>;
using GlBuffer = GlObject<GlKind::buffer>;
using GlFramebuffer = GlObject<GlKind::framebuffer>;
using GlRenderbuffer = GlObject<GlKind::renderbuffer>;
using GlVertexArray = GlObject<GlKind::vertex_array>;
using GlSampler = GlObject<GlKind::sampler>;
