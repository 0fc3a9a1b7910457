#include "platform/render/canvas_renderer.h"

#include <algorithm>
#include <cmath>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/canvas/glyph_atlas.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"

namespace {

constexpr const char* VERTEX = R"(#version 300 es
precision highp float;
uniform vec4 to_clip;
layout(location = 0) in vec2 at;
layout(location = 1) in vec2 place;
layout(location = 2) in vec4 tint;
layout(location = 3) in uvec4 kinds;
out vec2 v_pixel;
out vec2 v_place;
out vec4 v_tint;
flat out ivec3 v_kind;
void main() {
    v_pixel = at;
    v_place = place;
    v_tint = tint * 4.0;
    v_kind = ivec3(kinds.xyz);
    gl_Position = vec4(at * to_clip.xy + to_clip.zw, 0.0, 1.0);
}
)";

constexpr const char* FRAME = R"(#version 300 es
precision highp float;
precision highp int;
precision mediump sampler2DArray;
uniform sampler2DArray atlas;
uniform sampler2D picture;
uniform bool picture_linear;
uniform bool rounded;
uniform mat3 box;
uniform vec2 box_half;
uniform vec4 radius;
uniform float box_pixel;
uniform mat3 to_control;
uniform vec2 control_size;
uniform vec2 target_size;
uniform float time;
uniform sampler2D screen_copy;
uniform bool screen_up;
in vec2 v_pixel;
in vec2 v_place;
in vec4 v_tint;
flat in ivec3 v_kind;
out vec4 result;

vec3 to_srgb(vec3 c) {
    return mix(c * 12.92, 1.055 * pow(max(c, 1e-5), vec3(1.0 / 2.4)) - 0.055, step(0.0031308, c));
}
// What lies below on the screen. `blur` halves the sharpness with each whole step; it looks the
// same on small and large screens.
vec3 screen(vec2 uv, float blur) {
    if (screen_up)
        uv.y = 1.0 - uv.y;
    if (blur <= 0.0)
        return textureLod(screen_copy, uv, 0.0).rgb;
    blur = max(0.0, blur + log2(min(target_size.x, target_size.y) / 390.0));
    // Four soft reads, or the blocks of the small copies would show.
    float level = floor(blur);
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 2; ++i) {
        float lod = level + float(i);
        vec2 size = target_size / exp2(lod);
        vec2 t = uv * size - 0.5;
        vec2 f = fract(t);
        t -= f;
        vec2 w0 = (1.0 - f) * (1.0 - f) * (1.0 - f) / 6.0;
        vec2 w3 = f * f * f / 6.0;
        vec2 w1 = 2.0 / 3.0 - 0.5 * f * f * (2.0 - f);
        vec2 w2 = 1.0 - w0 - w1 - w3;
        vec2 ga = w0 + w1, gb = w2 + w3;
        vec2 a = (t - 0.5 + w1 / ga) / size, b = (t + 1.5 + w3 / gb) / size;
        vec3 c = (textureLod(screen_copy, a, lod).rgb * ga.x + textureLod(screen_copy, vec2(b.x, a.y), lod).rgb * gb.x) * ga.y +
                 (textureLod(screen_copy, vec2(a.x, b.y), lod).rgb * ga.x + textureLod(screen_copy, b, lod).rgb * gb.x) * gb.y;
        sum += c * (i == 0 ? 1.0 - fract(blur) : fract(blur));
    }
    return sum;
}
vec2 screen_place() { return v_pixel / target_size; }
)";

constexpr const char* END = R"(
float inside_clip() {
    vec2 q = (box * vec3(v_pixel, 1.0)).xy;
    float r = q.y < 0.0 ? (q.x < 0.0 ? radius.x : radius.y) : (q.x < 0.0 ? radius.w : radius.z);
    vec2 d = abs(q) - box_half + r;
    float far = length(max(d, 0.0)) + min(max(d.x, d.y), 0.0) - r;
    return clamp(0.5 - far / box_pixel, 0.0, 1.0);
}
void main() {
    vec4 c = v_tint;
    if (v_kind.y == 2) {
        result = texture(picture, screen_up ? vec2(v_place.x, 1.0 - v_place.y) : v_place) * c.a;
        return;
    }
    if (v_kind.y == 0) {
        c.a *= texture(atlas, vec3(v_place, float(v_kind.x))).r;
    } else {
        vec4 p = texture(picture, v_place);
        c *= vec4(picture_linear ? to_srgb(p.rgb) : p.rgb, p.a);
    }
#ifdef HAS_PAINT
    c = paint(c, (to_control * vec3(v_pixel, 1.0)).xy);
#endif
    if (rounded)
        c.a *= inside_clip();
    result = vec4(c.rgb * c.a, v_kind.z > 0 ? 0.0 : c.a);
}
)";

GLuint compile(GLenum kind, const std::string& code, const std::string& file) {
    const GLuint shader = glCreateShader(kind);
    const char* text = code.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint fine = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &fine);
    if (!fine) {
        char why[2048] = "";
        glGetShaderInfoLog(shader, sizeof why, nullptr, why);
        log_entry({LogKind::shader, why, file, "", 0});
        glDeleteShader(shader);
        return 0;
    }
    return shader;
}

void set_matrix(GLint at, const Transform2D& t) {
    const float m[9] = {t.x.x, t.x.y, 0, t.y.x, t.y.y, 0, t.origin.x, t.origin.y, 1};
    glUniformMatrix3fv(at, 1, GL_FALSE, m);
}

enum Unit { ATLAS, PICTURE, SCREEN, OWN };

}  // namespace

CanvasRenderer::CanvasRenderer(TextureStore& textures) : textures_(textures) {
    array_ = GlVertexArray::make();
    vertices_ = GlBuffer::make();
    indices_ = GlBuffer::make();
    glBindVertexArray(array_);
    glBindBuffer(GL_ARRAY_BUFFER, vertices_);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_);
    constexpr GLsizei STRIDE = sizeof(Canvas::Vertex);
    const auto offset = [](std::size_t bytes) { return reinterpret_cast<const void*>(bytes); };
    for (GLuint i = 0; i < 4; ++i)
        glEnableVertexAttribArray(i);
    glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, STRIDE, offset(offsetof(Canvas::Vertex, x)));
    glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, STRIDE, offset(offsetof(Canvas::Vertex, u)));
    glVertexAttribPointer(2, 4, GL_UNSIGNED_SHORT, GL_TRUE, STRIDE, offset(offsetof(Canvas::Vertex, color)));
    glVertexAttribIPointer(3, 4, GL_UNSIGNED_BYTE, STRIDE, offset(offsetof(Canvas::Vertex, layer)));
    glBindVertexArray(0);
}

std::unique_ptr<CanvasRenderer::Program> CanvasRenderer::build(const std::string& path) {
    auto program = std::make_unique<Program>();
    std::string fragment = FRAME;
    std::string file = "canvas";
    if (!path.empty()) {
        file = path + ".glsl";
        std::string text;
        ProgramError error;
        if (!Files().read(data_path(file), text)) {
            log_error("no program: " + file);
        } else if (auto source = parse_program(text, error)) {
            program->source = std::move(*source);
            fragment += program->source.declarations() + "#line 1\n" + program->source.code +
                        "#define HAS_PAINT\n";
        } else {
            log_entry({LogKind::shader, error.text, file, "", error.line});
        }
    }
    const GLuint vertex = compile(GL_VERTEX_SHADER, VERTEX, file);
    const GLuint pixel = compile(GL_FRAGMENT_SHADER, fragment + END, file);
    if (!vertex || !pixel)
        return path.empty() ? std::move(program) : build("");
    const GLuint gl = glCreateProgram();
    glAttachShader(gl, vertex);
    glAttachShader(gl, pixel);
    glLinkProgram(gl);
    glDeleteShader(vertex);
    glDeleteShader(pixel);

    Program& p = *program;
    p.gl = gl;
    const auto place = [gl](const char* name) { return glGetUniformLocation(gl, name); };
    p.to_clip = place("to_clip");
    p.box = place("box");
    p.half = place("box_half");
    p.radius = place("radius");
    p.pixel = place("box_pixel");
    p.rounded = place("rounded");
    p.picture_linear = place("picture_linear");
    p.to_control = place("to_control");
    p.control_size = place("control_size");
    p.target_size = place("target_size");
    p.time = place("time");
    p.screen_up = place("screen_up");
    glUseProgram(gl);
    glUniform1i(place("atlas"), ATLAS);
    glUniform1i(place("picture"), PICTURE);
    glUniform1i(place("screen_copy"), SCREEN);
    int unit = OWN;
    for (const ProgramParameter& parameter : p.source.parameters)
        if (parameter.type == ParameterType::TEXTURE)
            glUniform1i(place(parameter.name.c_str()), unit++);
    p.block = glGetUniformBlockIndex(gl, "Parameters");
    if (p.block != GL_INVALID_INDEX)
        glUniformBlockBinding(gl, p.block, 0);
    return program;
}

CanvasRenderer::Program& CanvasRenderer::program_for(const Material* material) {
    std::unique_ptr<Program>& program = programs_[material ? material->program() : std::string()];
    if (!program)
        program = build(material ? material->program() : std::string());
    return *program;
}

void CanvasRenderer::upload_atlas() {
    auto& layers = GlyphAtlas::shared().layers();
    glActiveTexture(GL_TEXTURE0 + ATLAS);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    const int count = static_cast<int>(layers.size());
    constexpr int SIDE = GlyphAtlas::SIDE;
    if (count > atlas_layers_) {
        atlas_layers_ = count + 1;
        atlas_ = GlTexture::make();
        glBindTexture(GL_TEXTURE_2D_ARRAY, atlas_);
        glTexImage3D(GL_TEXTURE_2D_ARRAY, 0, GL_R8, SIDE, SIDE, atlas_layers_, 0, GL_RED, GL_UNSIGNED_BYTE, nullptr);
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        for (GlyphAtlas::Layer& layer : layers)
            layer.changed_from = 0, layer.changed_to = SIDE;
    }
    glBindTexture(GL_TEXTURE_2D_ARRAY, atlas_);
    for (int i = 0; i < count; ++i) {
        GlyphAtlas::Layer& layer = layers[i];
        const int rows = layer.changed_to - layer.changed_from;
        if (rows > 0)
            glTexSubImage3D(GL_TEXTURE_2D_ARRAY, 0, 0, layer.changed_from, i, SIDE, rows, 1, GL_RED,
                            GL_UNSIGNED_BYTE,
                            &layer.pixels[static_cast<std::size_t>(layer.changed_from) * SIDE]);
        layer.changed_from = layer.changed_to = 0;
    }
}

CanvasRenderer::Group& CanvasRenderer::group(std::size_t depth, const Target& target) {
    if (groups_.size() <= depth)
        groups_.resize(depth + 1);
    Group& layer = groups_[depth];
    if (layer.width != target.width || layer.height != target.height) {
        layer.width = target.width, layer.height = target.height;
        layer.texture = GlTexture::make();
        glActiveTexture(GL_TEXTURE0 + PICTURE);
        glBindTexture(GL_TEXTURE_2D, layer.texture);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, target.width, target.height);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        layer.framebuffer = GlFramebuffer::make();
        glBindFramebuffer(GL_FRAMEBUFFER, layer.framebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, layer.texture, 0);
    }
    return layer;
}

void CanvasRenderer::copy_screen(const Target& target) {
    glActiveTexture(GL_TEXTURE0 + SCREEN);
    if (screen_width_ != target.width || screen_height_ != target.height) {
        screen_width_ = target.width, screen_height_ = target.height;
        screen_ = GlTexture::make();
        glBindTexture(GL_TEXTURE_2D, screen_);
        const int levels = 1 + static_cast<int>(std::log2(std::max(target.width, target.height)));
        glTexStorage2D(GL_TEXTURE_2D, levels, GL_RGBA8, target.width, target.height);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        screen_buffer_ = GlFramebuffer::make();
        glBindFramebuffer(GL_FRAMEBUFFER, screen_buffer_);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, screen_, 0);
    }
    glDisable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, target.framebuffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, screen_buffer_);
    glBlitFramebuffer(0, 0, target.width, target.height, 0, 0, target.width, target.height,
                      GL_COLOR_BUFFER_BIT, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    glEnable(GL_SCISSOR_TEST);
    glBindTexture(GL_TEXTURE_2D, screen_);
    glGenerateMipmap(GL_TEXTURE_2D);
}

void CanvasRenderer::set_values(Program& program, const Material& material) {
    const Parameters& values = material.parameters();
    if (program.block != GL_INVALID_INDEX) {
        Block& block = blocks_[material.id()];
        if (block.revision != values.revision()) {
            block.revision = values.revision();
            if (!block.buffer)
                block.buffer = GlBuffer::make();
            std::vector<float> floats;
            program.source.pack(values, floats);
            // The canvas blends colours as authored.
            for (const ProgramParameter& p : program.source.parameters) {
                if (p.type != ParameterType::COLOR || p.offset < 0)
                    continue;
                float* c = &floats[static_cast<std::size_t>(p.offset)];
                const Color color = Color{c[0], c[1], c[2], c[3]}.to_srgb();
                c[0] = color.r, c[1] = color.g, c[2] = color.b;
            }
            glBindBuffer(GL_UNIFORM_BUFFER, block.buffer);
            glBufferData(GL_UNIFORM_BUFFER, static_cast<GLsizeiptr>(floats.size() * sizeof(float)),
                         floats.data(), GL_DYNAMIC_DRAW);
        }
        glBindBufferBase(GL_UNIFORM_BUFFER, 0, block.buffer);
    }
    int unit = OWN;
    for (const ProgramParameter& parameter : program.source.parameters) {
        if (parameter.type != ParameterType::TEXTURE)
            continue;
        const GLuint texture = textures_.get(values.texture(parameter.name));
        glActiveTexture(GL_TEXTURE0 + unit++);
        glBindTexture(GL_TEXTURE_2D, texture);
    }
}

void CanvasRenderer::draw(const Canvas& canvas, const Target& target, double time_s) {
    draw_calls_ = 0;
    if (canvas.batches().empty() || target.width <= 0 || target.height <= 0)
        return;
    upload_atlas();
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    glViewport(0, 0, target.width, target.height);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glDepthMask(GL_FALSE);
    glEnable(GL_BLEND);
    glBlendEquation(GL_FUNC_ADD);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glEnable(GL_SCISSOR_TEST);
    glBindVertexArray(array_);
    glBindBuffer(GL_ARRAY_BUFFER, vertices_);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(canvas.vertices().size() * sizeof(Canvas::Vertex)),
                 canvas.vertices().data(), GL_STREAM_DRAW);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices_);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(canvas.indices().size() * sizeof(std::uint32_t)),
                 canvas.indices().data(), GL_STREAM_DRAW);

    const Vec2 size{static_cast<float>(target.width), static_cast<float>(target.height)};
    const Vec2 zoom = size / max(canvas.pixels(), Vec2{1.0f, 1.0f});
    int copied_layer = -1;
    std::size_t depth = 0;  // of open groups
    const auto draw_into = [&] {
        glBindFramebuffer(GL_FRAMEBUFFER, depth > 0 ? GLuint{groups_[depth - 1].framebuffer} : target.framebuffer);
    };
    const Program* used = nullptr;
    for (const Canvas::Batch& batch : canvas.batches()) {
        const Rect clip = batch.clip.pixels;
        const auto x0 = static_cast<GLint>(std::floor(clip.position.x * zoom.x + 0.5f));
        const auto y0 = static_cast<GLint>(std::floor(clip.position.y * zoom.y + 0.5f));
        const auto x1 = static_cast<GLint>(std::floor(clip.end().x * zoom.x + 0.5f));
        const auto y1 = static_cast<GLint>(std::floor(clip.end().y * zoom.y + 0.5f));
        const bool empty = x1 <= x0 || y1 <= y0;
        if (batch.step == Canvas::Batch::Step::OPEN_GROUP) {
            group(depth++, target);
            draw_into();
            if (!empty)
                glScissor(x0, target.window ? target.height - y1 : y0, x1 - x0, y1 - y0);
            glClearColor(0.0f, 0.0f, 0.0f, 0.0f);
            glClear(GL_COLOR_BUFFER_BIT);
            continue;
        }
        const bool closes = batch.step == Canvas::Batch::Step::CLOSE_GROUP;
        if (closes) {
            --depth;
            draw_into();
        }
        if (batch.count == 0 || empty)
            continue;
        Program& program = program_for(batch.material.get());
        if (!program.gl)
            continue;
        if (program.source.reads_scene && copied_layer != batch.layer) {
            copy_screen(target);
            draw_into();
            copied_layer = batch.layer;
        }
        glScissor(x0, target.window ? target.height - y1 : y0, x1 - x0, y1 - y0);
        if (used != &program) {
            used = &program;
            glUseProgram(program.gl);
            const Vec2 step = Vec2{2.0f, 2.0f} / canvas.pixels();
            if (target.window)
                glUniform4f(program.to_clip, step.x, -step.y, -1.0f, 1.0f);
            else
                glUniform4f(program.to_clip, step.x, step.y, -1.0f, -1.0f);
            glUniform2f(program.target_size, canvas.pixels().x, canvas.pixels().y);
            glUniform1f(program.time, static_cast<float>(std::fmod(time_s, 3600.0)));
            glUniform1i(program.screen_up, target.window);
        }
        glUniform1i(program.rounded, batch.clip.rounded);
        if (batch.clip.rounded) {
            const auto& radius = batch.clip.radius;
            set_matrix(program.box, batch.clip.to_box);
            glUniform2f(program.half, batch.clip.half.x, batch.clip.half.y);
            glUniform4f(program.radius, radius[0], radius[1], radius[2], radius[3]);
            glUniform1f(program.pixel, batch.clip.pixel);
        }
        if (batch.material) {
            set_matrix(program.to_control, batch.to_control);
            glUniform2f(program.control_size, batch.control_size.x, batch.control_size.y);
            set_values(program, *batch.material);
        }
        const GLuint picture = closes ? GLuint{groups_[depth].texture} : textures_.get(batch.texture);
        glActiveTexture(GL_TEXTURE0 + PICTURE);
        glBindTexture(GL_TEXTURE_2D, picture);
        glUniform1i(program.picture_linear, batch.texture && batch.texture->options().to_linear &&
                                                batch.texture->image().format != Image::Format::GRAY);
        glActiveTexture(GL_TEXTURE0 + ATLAS);
        glBindTexture(GL_TEXTURE_2D_ARRAY, atlas_);
        glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(batch.count), GL_UNSIGNED_INT,
                       reinterpret_cast<const void*>(static_cast<std::size_t>(batch.first) * sizeof(std::uint32_t)));
        ++draw_calls_;
    }
    glBindVertexArray(0);
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_BLEND);
    glDepthMask(GL_TRUE);
}
