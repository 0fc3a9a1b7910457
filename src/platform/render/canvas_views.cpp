#include "platform/render/canvas_views.h"

#include "platform/canvas/canvas_view.h"
#include "platform/render/mipmaps.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr const char* WHOLE = R"(#version 300 es
void main() {
    gl_Position = vec4(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0, 0.0, 1.0);
}
)";

// The canvas blends as authored, with its alpha multiplied in. A texture holds neither: the GPU
// turns the linear colours back while it writes.
constexpr const char* UNDO = R"(#version 300 es
precision highp float;
uniform sampler2D drawn;
out vec4 result;
void main() {
    vec4 c = texelFetch(drawn, ivec2(gl_FragCoord.xy), 0);
    vec3 s = c.rgb / max(c.a, 0.004);
    result = vec4(mix(s / 12.92, pow((s + 0.055) / 1.055, vec3(2.4)), step(0.04045, s)), c.a);
}
)";

GLuint make_program() {
    const GLuint program = glCreateProgram();
    for (const auto& [kind, text] :
         {std::pair{GL_VERTEX_SHADER, WHOLE}, {GL_FRAGMENT_SHADER, UNDO}}) {
        const GLuint shader = glCreateShader(static_cast<GLenum>(kind));
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    return program;
}

void make_layer(GlTexture& texture, GlFramebuffer& buffer, GLenum format, int levels,
                const Texture& shape) {
    texture = GlTexture::make();
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexStorage2D(GL_TEXTURE_2D, levels, format, shape.width(), shape.height());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                    levels > 1 ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    buffer = GlFramebuffer::make();
    glBindFramebuffer(GL_FRAMEBUFFER, buffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
}

}  // namespace

CanvasViews::~CanvasViews() {
    if (program_)
        glDeleteProgram(program_);
}

CanvasViews::View& CanvasViews::view_of(const TextureRef& texture) {
    View& view = views_[texture->id()];
    if (!view.drawn) {
        int levels = 1;
        while (std::max(texture->width(), texture->height()) >> levels)
            ++levels;
        glActiveTexture(GL_TEXTURE0);
        make_layer(view.drawn, view.drawn_buffer, GL_RGBA8, 1, *texture);
        make_layer(view.finished, view.finished_buffer, GL_SRGB8_ALPHA8, levels, *texture);
        view.texture = texture;
        textures_.adopt(texture, view.finished);
    }
    return view;
}

bool CanvasViews::draw(const SceneTree& tree, bool patient) {
    std::erase_if(views_, [](const auto& entry) { return entry.second.texture.expired(); });
    for (Node* node : tree.group(CANVAS_VIEWS)) {
        auto* source = as<CanvasView>(node);
        if (!source || !source->take(canvas_))
            continue;
        const TextureRef& texture = source->texture();
        const View& view = view_of(texture);
        glBindFramebuffer(GL_FRAMEBUFFER, view.drawn_buffer);
        glDisable(GL_SCISSOR_TEST);
        glClearColor(0.0f, 0.0f, 0.0f, 0.0f);
        glClear(GL_COLOR_BUFFER_BIT);
        renderer_.draw(canvas_, {view.drawn_buffer, texture->width(), texture->height(), false},
                       tree.time());
        finish(view, texture->width(), texture->height());
        textures_.redrawn(texture);
        if (patient)
            return true;
    }
    return false;
}

void CanvasViews::finish(const View& view, int width, int height) {
    if (!program_) {
        program_ = make_program();
        nothing_ = GlVertexArray::make();
    }
    glBindFramebuffer(GL_FRAMEBUFFER, view.finished_buffer);
    glViewport(0, 0, width, height);
    glDisable(GL_BLEND);
    glDisable(GL_DEPTH_TEST);
    glUseProgram(program_);
    glBindVertexArray(nothing_);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, view.drawn);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
    glBindTexture(GL_TEXTURE_2D, view.finished);
    make_mipmaps(width, height, true);
}
