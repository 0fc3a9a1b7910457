/*
 * Paints each canvas view that has something new into a texture with mipmaps. A canvas is first
 * drawn into a passing RGBA8 layer, with blending done on the colours as authored; a second pass
 * over the whole texture divides the alpha out again and writes linear colours into a lasting sRGB
 * layer. Lasting layers are kept by texture id, adopted by the TextureStore when they are made,
 * and dropped once their texture has expired.
 */
#include "platform/render/canvas_views.h"

#include "platform/canvas/canvas_view.h"
#include "platform/render/mipmaps.h"
#include "platform/render/program_cache.h"
#include "platform/tree/scene_tree.h"

namespace {

// Needs no vertex buffer: ids 0, 1 and 2 give (-1, -1), (3, -1) and (-1, 3), one triangle that
// covers all of clip space.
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

// Kept like all others: with it a later start compiles nothing, and the driver's compiler, which
// takes 7 MB in some, never wakes.
GLuint make_program() {
    const ProgramCache::Making making;
    if (const GLuint kept = ProgramCache::take(WHOLE, UNDO))
        return kept;
    const GLuint program = glCreateProgram();
    for (const auto& [kind, text] :
         {std::pair{GL_VERTEX_SHADER, WHOLE}, {GL_FRAGMENT_SHADER, UNDO}}) {
        const GLuint shader = glCreateShader(static_cast<GLenum>(kind));
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        // While attached, a shader is only marked for deletion; it goes with its program.
        glDeleteShader(shader);
    }
    ProgramCache::announce(program);
    glLinkProgram(program);
    return ProgramCache::keep(program, WHOLE, UNDO);
}

}  // namespace

CanvasViews::~CanvasViews() {
    if (program_)
        glDeleteProgram(program_);
}

// Leaves the new framebuffer bound, and `paint` counts on that when it clears.
CanvasViews::Layer CanvasViews::make_layer(GLenum format, int levels, const Texture& shape) {
    Layer layer{GlTexture::make(), GlFramebuffer::make()};
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, layer.texture);
    glTexStorage2D(GL_TEXTURE_2D, levels, format, shape.width(), shape.height());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                    levels > 1 ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glBindFramebuffer(GL_FRAMEBUFFER, layer.buffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, layer.texture, 0);
    return layer;
}

CanvasViews::View& CanvasViews::view_of(const TextureRef& texture) {
    View& view = views_[texture->id()];
    if (!view.finished.texture) {
        int levels = 1;
        // Counts down to a single pixel: 256 x 100 gives 9 levels, since 256 >> 8 is 1 and 256 >>
        // 9 is 0.
        while (std::max(texture->width(), texture->height()) >> levels)
            ++levels;
        view.finished = make_layer(GL_SRGB8_ALPHA8, levels, *texture);
        view.texture = texture;
        textures_.adopt(texture, view.finished.texture);
    }
    return view;
}

bool CanvasViews::draw(const SceneTree& tree, bool patient) {
    std::erase_if(views_, [](const auto& entry) { return entry.second.texture.expired(); });
    for (Node* node : tree.group(CANVAS_VIEWS)) {
        auto* source = as<CanvasView>(node);
        if (!source || !source->take(canvas_))
            continue;
        paint(canvas_, source->texture(), tree.time());
        if (patient)
            return true;
    }
    return false;
}

void CanvasViews::paint(const Canvas& canvas, const TextureRef& texture, double time_s) {
    // Comes before `drawn` is made, because a new view binds a framebuffer too and the clear below
    // must hit `drawn`.
    const View& view = view_of(texture);
    const Layer drawn = make_layer(GL_RGBA8, 1, *texture);  // most are drawn once
    // A clear obeys the scissor, and fresh storage holds undefined pixels, so one left on would
    // let them show.
    glDisable(GL_SCISSOR_TEST);
    glClearColor(0.0f, 0.0f, 0.0f, 0.0f);
    glClear(GL_COLOR_BUFFER_BIT);
    renderer_.draw(canvas, {drawn.buffer, texture->width(), texture->height(), false}, time_s);
    finish(view, drawn, texture->width(), texture->height());
    textures_.redrawn(texture);
}

void CanvasViews::finish(const View& view, const Layer& drawn, int width, int height) {
    if (!program_) {
        program_ = make_program();
        nothing_ = GlVertexArray::make();
    }
    glBindFramebuffer(GL_FRAMEBUFFER, view.finished.buffer);
    glViewport(0, 0, width, height);
    // The result carries its own alpha and has to replace what the texture held, not mix with it.
    // Half-covered white arrives as 0.5 in all four channels and leaves as 1.0 with alpha 0.5.
    glDisable(GL_BLEND);
    glDisable(GL_DEPTH_TEST);
    glUseProgram(program_);
    glBindVertexArray(nothing_);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, drawn.texture);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    glBindVertexArray(0);
    // `make_mipmaps` is told only the size, so the finished texture has to be the bound one, with
    // its first level already written.
    glBindTexture(GL_TEXTURE_2D, view.finished.texture);
    make_mipmaps(width, height, true);
}
