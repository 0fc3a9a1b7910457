/*
 * Builds the programs that colour the canvas. text_of puts a fragment shader together from a
 * common head, the declarations, parts and code of a program's file, and a common tail; the same
 * text is the key to the program cache. build_canvas_program takes a kept program or compiles one,
 * falls back to the common one if that fails, and then looks up the uniforms and ties samplers to
 * texture units. That numbering of units must agree with what the renderer binds.
 */
#include "platform/render/canvas_program.h"

#include "platform/base/log.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/render/program_cache.h"

namespace {

// The tint arrives as fractions of 0 to 1 and is multiplied by 4, so colours brighter than 1 fit
// into it. to_clip holds a scale and then an offset, which lets the renderer turn the picture over
// without other vertices.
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

// The common head, with helpers that a program's paint may call. In screen, 390 is the shorter
// side at which blur counts as given: at 780, log2(2) = 1 is added and blur 3 becomes 4. Level 0
// of the copy already stands for copy_level, so with copy_level 2 this is read at lod 2. Two
// neighbouring levels are mixed by the fraction of blur. The weights are those of a cubic
// B-spline, joined in pairs so that four linear reads do the work of sixteen.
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
uniform float copy_level;  // each halves its size
uniform bool coarse;  // the copy holds what a program has painted already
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
    blur = max(copy_level, blur + log2(min(target_size.x, target_size.y) / 390.0));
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
        lod -= copy_level;
        vec3 c = (textureLod(screen_copy, a, lod).rgb * ga.x + textureLod(screen_copy, vec2(b.x, a.y), lod).rgb * gb.x) * ga.y +
                 (textureLod(screen_copy, vec2(a.x, b.y), lod).rgb * ga.x + textureLod(screen_copy, b, lod).rgb * gb.x) * gb.y;
        sum += c * (i == 0 ? 1.0 - fract(blur) : fract(blur));
    }
    return sum;
}
vec2 screen_place() { return v_pixel / target_size; }
)";

// The common tail. Kind 0 takes its cover from the atlas; kind 2 is a picture already multiplied
// by its alpha, which therefore only fades; others tint a picture. The result is premultiplied,
// and where the third kind is above 0 its alpha becomes 0, so that blending adds light and hides
// nothing below. inside_clip measures the distance to a rounded box and gives 0.5 exactly on its
// edge.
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
    if (coarse) {
        vec4 painted = texture(screen_copy, v_pixel / target_size);
        c = vec4(painted.rgb, painted.a * c.a);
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

// The text of its fragment half; `source` is what stands in its file.
std::string text_of(const std::string& path, ProgramSource& source) {
    std::string fragment = FRAME;
    if (!path.empty()) {
        const std::string file = path + ".glsl";
        std::string text;
        ProgramError error;
        if (!Files().read(data_path(file), text)) {
            log_error("no program: " + file);
        } else if (auto read = parse_program(text, error)) {
            source = std::move(*read);
            fragment += source.declarations();
            for (const std::string& used : source.uses) {
                // Emptied first, or a read that fails could leave the former part to be added a
                // second time.
                text.clear();
                if (!Files().read(data_path("materials/parts/" + used + ".glsl"), text))
                    log_error(file + " uses an unknown part: " + used);
                fragment += text;
            }
            // Counting starts anew here, so the driver's messages name lines of the program's own
            // file. HAS_PAINT comes last and makes the tail call paint, which that code has to
            // define. After a failed read or parse neither is added, and the text is that of the
            // common program.
            fragment += "#line 1\n" + source.code + "#define HAS_PAINT\n";
        } else {
            log_entry({LogKind::shader, error.text, file, "", error.line});
        }
    }
    return fragment + END;
}

}  // namespace

bool canvas_program_kept(const std::string& path, ProgramSource& source) {
    // Asks with the very text that build_canvas_program would use; any difference between the two
    // would miss the kept program.
    return ProgramCache::has(VERTEX, text_of(path, source));
}

std::unique_ptr<CanvasProgram> build_canvas_program(const std::string& path) {
    auto program = std::make_unique<CanvasProgram>();
    const std::string file = path.empty() ? "canvas" : path + ".glsl";
    const std::string fragment = text_of(path, program->source);
    const ProgramCache::Making making;
    GLuint gl = ProgramCache::take(VERTEX, fragment);
    if (!gl) {
        const GLuint vertex = compile(GL_VERTEX_SHADER, VERTEX, file);
        const GLuint pixel = compile(GL_FRAGMENT_SHADER, fragment, file);
        // A program with a path gives way to the common one. If even that fails, it is returned
        // with gl 0, which ends the recursion and which callers must check before drawing.
        if (!vertex || !pixel)
            return path.empty() ? std::move(program) : build_canvas_program("");
        gl = glCreateProgram();
        glAttachShader(gl, vertex);
        glAttachShader(gl, pixel);
        ProgramCache::announce(gl);
        glLinkProgram(gl);
        // Deleting only marks attached shaders; they live on as long as the program needs them.
        glDeleteShader(vertex);
        glDeleteShader(pixel);
        gl = ProgramCache::keep(gl, VERTEX, fragment);
    }

    CanvasProgram& p = *program;
    p.gl = gl;
    // A uniform that the program does not use gets -1, and GL ignores values set there, so no
    // caller has to ask first. The renderer also tells by time whether a program changes by
    // itself.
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
    p.copy_level = place("copy_level");
    p.coarse = place("coarse");
    // Samplers can only be set on the program in use. Left at unit 0, the atlas and the picture
    // would be samplers of different types on one unit, with which GL refuses to draw.
    glUseProgram(gl);
    glUniform1i(place("atlas"), UNIT_ATLAS);
    glUniform1i(place("picture"), UNIT_PICTURE);
    glUniform1i(place("screen_copy"), UNIT_SCREEN);
    // Own textures take the units from UNIT_OWN_FIRST on, in the order of the parameters.
    // CanvasRenderer::set_values counts in the same way, and both must change together.
    int unit = UNIT_OWN_FIRST;
    for (const ProgramParameter& parameter : p.source.parameters)
        if (parameter.type == ParameterType::TEXTURE)
            glUniform1i(place(parameter.name.c_str()), unit++);
    p.block = glGetUniformBlockIndex(gl, "Parameters");
    if (p.block != GL_INVALID_INDEX)
        glUniformBlockBinding(gl, p.block, 0);
    return program;
}
