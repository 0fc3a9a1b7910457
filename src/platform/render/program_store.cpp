/*
 * Turns a material's path and a set of use bits into a linked GL program. On a miss, `get` has
 * `source` read and parse the material, `text_of` put both stages together from shared parts and
 * the material's own code, and `link` ask ProgramCache before it compiles. `make` then looks up
 * the uniforms and ties blocks and textures to their fixed slots. Sources and shared parts stay in
 * maps as long as the store does, while a program's GL object may be let go and made again by
 * `use`. What compiles, binds or deletes needs the GL context to be current.
 */
#include "platform/render/program_store.h"

#include <charconv>
#include <utility>

#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/render/mipmaps.h"
#include "platform/render/program_cache.h"

namespace {

// Worn by whatever has a broken program.
constexpr const char* LOUD =
    "void surface(inout Surface s) { s.color = vec3(2.0, 0.0, 1.6); s.alpha = 1.0; }\n";

// A failed read is only logged. `source` takes an empty text for a program that could not be read.
std::string read_text(const std::string& file) {
    std::string text;
    if (const FileResult result = Files().read(file, text); !result)
        log_warning(result.error);
    return text;
}

// Both "sky" and "materials/sky" lead to materials/sky.glsl.
std::string file_of(const std::string& path) {
    return data_path((path.starts_with("materials/") ? "" : "materials/") + path + ".glsl");
}

void report(const std::string& file, int line, std::string_view text) {
    log_entry({.kind = LogKind::shader,
               .text = std::string(text),
               .file = file,
               .function = {},
               .line = line});
}

// The text that a shader is put together from. Each piece keeps its own line numbers.
class Pieces {
public:
    // The head comes before the first `#line` and is not counted as a piece.
    explicit Pieces(std::string head) : text_(std::move(head)) {}
    void add(const std::string& file, const std::string& text) {
        text_ += "#line 1 " + std::to_string(files_.size()) + "\n" + text;
        files_.push_back(file);
    }

    [[nodiscard]] const std::string& text() const { return text_; }

    // Gives a shader that the caller has to delete, or 0 after reporting each line of the driver's
    // log by itself, so that each finds its own file and line.
    GLuint compile(GLenum kind) const {
        const GLuint shader = glCreateShader(kind);
        const char* text = text_.c_str();
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        GLint fine = 0;
        glGetShaderiv(shader, GL_COMPILE_STATUS, &fine);
        if (fine)
            return shader;
        char log[4000] = "";
        glGetShaderInfoLog(shader, sizeof log, nullptr, log);
        for (const std::string_view line : split(log, '\n'))
            if (!trim(line).empty())
                explain(line);
        glDeleteShader(shader);
        return 0;
    }

private:
    // Drivers write "piece:line" somewhere at the front.
    void explain(std::string_view message) const {
        const auto start = message.find_first_of("0123456789");
        std::size_t piece = files_.size();
        int line = 0;
        if (start != std::string_view::npos) {
            const char* end = message.data() + message.size();
            const auto first = std::from_chars(message.data() + start, end, piece);
            if (first.ptr != end && *first.ptr == ':')
                std::from_chars(first.ptr + 1, end, line);
        }
        report(piece < files_.size() ? files_[piece] : "shader", line, message);
    }

    std::string text_;
    std::vector<std::string> files_;
};

// Takes out functions that begin in the first column. Their lines stay, empty.
std::string without(const std::string& code, std::initializer_list<std::string_view> functions) {
    // A function is skipped from its first line until the braces are level again. All braces are
    // counted, those in comments too, so they have to balance.
    std::string kept;
    int depth = 0;
    bool inside = false, opened = false;
    for (const std::string_view line : split(code, '\n')) {
        for (const std::string_view function : functions)
            inside |= depth == 0 && line.starts_with(function);
        for (const char c : line)
            depth += c == '{' ? 1 : c == '}' ? -1 : 0;
        // The opening brace may stand on a later line than the name. Depth is still 0 until then,
        // and without `opened` the skipping would end at once.
        opened |= inside && line.find('{') != std::string_view::npos;
        if (!inside)
            kept += line;
        kept += '\n';
        if (opened && depth == 0)
            inside = opened = false;
    }
    return kept;
}

// Gives 0 when a stage or the linking fails. Both stages are compiled before either is tested, so
// one attempt reports the errors of both.
GLuint link(const Pieces& vertex_text, const Pieces& fragment_text, const std::string& file) {
    const ProgramCache::Making making;
    if (const GLuint kept = ProgramCache::take(vertex_text.text(), fragment_text.text()))
        return kept;
    const GLuint vertex = vertex_text.compile(GL_VERTEX_SHADER),
                 fragment = fragment_text.compile(GL_FRAGMENT_SHADER);
    GLuint program = 0;
    if (vertex && fragment) {
        program = glCreateProgram();
        glAttachShader(program, vertex);
        glAttachShader(program, fragment);
        ProgramCache::announce(program);
        glLinkProgram(program);
        GLint fine = 0;
        glGetProgramiv(program, GL_LINK_STATUS, &fine);
        if (fine) {
            // The name that the cache hands back is the one to use from here on.
            program = ProgramCache::keep(program, vertex_text.text(), fragment_text.text());
        } else {
            char log[4000] = "";
            glGetProgramInfoLog(program, sizeof log, nullptr, log);
            report(file, 0, log);
            glDeleteProgram(program);
            program = 0;
        }
    }
    // An attached shader lives on until its program lets go of it, and GL ignores 0, so this is
    // right after success and failure alike.
    glDeleteShader(vertex);
    glDeleteShader(fragment);
    return program;
}

// glUniform1i writes to the program in use, so `program` must be current. A name that the shader
// lacks has location -1, which GL ignores.
void bind_unit(GLuint program, const char* name, int unit) {
    glUniform1i(glGetUniformLocation(program, name), unit);
}

void bind_block(GLuint program, const char* name, GLuint slot) {
    // A block that the program does not use has no index, and binding it would be a GL error.
    const GLuint block = glGetUniformBlockIndex(program, name);
    if (block != GL_INVALID_INDEX)
        glUniformBlockBinding(program, block, slot);
}

}  // namespace

// Made without a GL call, so that `kept` can ask the cache about a program without compiling it.
struct ProgramStore::Text {
    Pieces vertex, fragment;
};

ProgramStore::~ProgramStore() {
    // One that was let go has the name 0, which GL ignores.
    for (const auto& [key, program] : programs_)
        if (program)  // it may still have been waiting for its turn
            glDeleteProgram(program->gl);
    for (const auto& [name, program] : posts_)
        glDeleteProgram(program);
}

// Reads each file once; a failed read is remembered too. Map entries do not move, so the reference
// outlasts later additions.
const std::string& ProgramStore::part(const std::string& name) {
    const auto [found, fresh] = parts_.try_emplace(name);
    if (fresh)
        found->second = read_text(data_path("materials/" + name));
    return found->second;
}

// The result stays at its address, as each GpuProgram points to it. A broken or absent file gets
// the loud program under its own path and file, and so is reported only once.
const ProgramSource& ProgramStore::source(const std::string& path) {
    std::unique_ptr<ProgramSource>& kept = sources_[path];
    if (kept)
        return *kept;
    const std::string file = file_of(path);
    ProgramError error;
    const std::string text = read_text(file);
    auto read = text.empty() ? std::nullopt : parse_program(text, error);
    if (read && !read->like.empty())
        read = parse_program(read_text(file_of(read->like)) + "#line 1\n" + text, error);
    if (!read) {
        // For an empty text `read_text` has had its chance to warn, and there is no line to point
        // to.
        if (!text.empty())
            report(file, error.line, error.text);
        read = parse_program(LOUD, error);
    }
    read->path = path;
    read->file = file;
    kept = std::make_unique<ProgramSource>(std::move(*read));
    return *kept;
}

// `#version` has to be the very first line, so every define follows it.
std::string ProgramStore::head() const {
    std::string text = "#version 300 es\n";
    if (options_.half_float)
        text += "#define HALF_FLOAT\n";
    if (!options_.half_colors)
        text += "#define mediump highp\n";
    return text;
}

// The cache is asked by this text, so whatever makes two programs differ must show in it. It
// depends on `options_`, which `make` swaps for a while.
ProgramStore::Text ProgramStore::text_of(const ProgramSource& source, unsigned use) {
    std::string head = this->head();
    const auto define = [&](bool on, std::string_view name) {
        if (on)
            head.append("#define ").append(name).append("\n");
    };
    define(options_.soft_shadows, "SOFT_SHADOWS");
    define(options_.film_grain, "FILM_GRAIN");
    for (const auto& [bit, name] : PROGRAM_USES)
        define(use & bit, name);
    define(source.falls, "FALLS");
    // The shadow can have a pace of its own. Three decimals make 10 into "10.000", which GLSL ES
    // needs, as it does not turn an int into a float by itself.
    if (const float hz = (use & USE_SHADOW ? source.shadow_pace : source.pace).hz; hz > 0.0f)
        head += format("#define PACE %.3f\n", static_cast<double>(hz));
    define(source.has_vertex, "HAS_VERTEX");
    define(source.has_place, "HAS_PLACE");
    define(source.has_surface, "HAS_SURFACE");
    define(source.has_light, "HAS_LIGHT");

    Pieces vertex(head + "#define IN_VERTEX\n"), fragment(head);
    vertex.add("frame.glsl", part("frame.glsl"));
    vertex.add("parameters", source.declarations());
    vertex.add("vertex.glsl", part("vertex.glsl"));
    fragment.add("frame.glsl", part("frame.glsl"));
    fragment.add("parameters", source.declarations());
    fragment.add("light.glsl", part("light.glsl"));
    for (const std::string& used : source.uses) {
        const std::string file = "parts/" + used + ".glsl";
        vertex.add(file, part(file));
        fragment.add(file, part(file));
    }
    // Each stage loses the entry functions of the other, while helpers beside them stay in both.
    // The main piece comes last, since GLSL wants functions declared before they are called.
    vertex.add(source.file, without(source.code, {"void surface(", "vec3 light("}));
    vertex.add("vertex_main.glsl", part("vertex_main.glsl"));
    fragment.add(source.file, without(source.code, {"void vertex(", "void place("}));
    fragment.add("surface_main.glsl", part("surface_main.glsl"));
    return {std::move(vertex), std::move(fragment)};
}

GLuint ProgramStore::compile(const ProgramSource& source, unsigned use) {
    const auto [vertex, fragment] = text_of(source, use);
    return link(vertex, fragment, source.file);
}

bool ProgramStore::kept(const std::string& path, unsigned use) {
    const auto [vertex, fragment] = text_of(source(path), use);
    return ProgramCache::has(vertex.text(), fragment.text());
}

GpuProgram& ProgramStore::get(const std::string& path, unsigned use) {
    // Uses end at bit 11 and options begin at bit 28, so they share the key without touching.
    // Other options lead to another entry and leave the old one as it is.
    std::unique_ptr<GpuProgram>& program = programs_[{path, use | option_bits()}];
    if (program)
        return *program;
    const bool waits = holds_few();  // for its first draw
    // The order of these tests matters. The first new program of a ration passes whatever the
    // time: with a limit of 5000, one asked for at 6000 is made, and the next at 6001 is turned
    // away. Without a ration `made_one_` is not touched.
    if (!waits && until_us_ && std::exchange(made_one_, true) && Clock::real_us() >= *until_us_) {
        missed_ = true;
        // The map keeps an empty slot, so the next `get` tries again. `none_` has no source, and
        // `use` therefore leaves it alone.
        return none_;
    }
    program = std::make_unique<GpuProgram>();
    program->source = &source(path);
    program->use = use;
    program->options = options_;
    program->number = ++asked_for_;
    // Counts as used now, or `let_go_of_idle` could take it before its first draw.
    program->picture = pictures_;
    if (!waits)
        make(*program);
    return *program;
}

void ProgramStore::make(GpuProgram& program) {
    // A program that was let go may be made again when the store has other options by then. It has
    // to come out as it was first asked for.
    const Options others = std::exchange(options_, program.options);
    program.gl = compile(*program.source, program.use);
    if (!program.gl) {
        // The source is replaced as well, so that the instance values and textures below are those
        // of the text that was really compiled.
        static const ProgramSource loud = [] {
            ProgramError error;
            return *parse_program(LOUD, error);
        }();
        program.source = &loud;
        program.gl = compile(loud, program.use | USE_UNSHADED);
    }
    options_ = others;
    const GLuint gl = program.gl;
    // Needed by `bind_unit`; the program stays current afterwards.
    glUseProgram(gl);
    program.object = glGetUniformLocation(gl, "object_");
    program.shadow_view = glGetUniformLocation(gl, "shadow_view_");
    // A program made again starts with a fresh list, or the old locations would stay in front.
    program.instance.clear();
    for (const ProgramParameter& p : program.source->instance)
        program.instance.push_back(glGetUniformLocation(gl, p.name.c_str()));
    bind_block(gl, "Frame", SLOT_FRAME);
    bind_block(gl, "Parameters", SLOT_PARAMETERS);
    bind_block(gl, "Bones", SLOT_BONES);
    bind_unit(gl, "sun_map", UNIT_SUN);
    bind_unit(gl, "spot_map", UNIT_SPOT);
    bind_unit(gl, "sun_depth", UNIT_SUN_DEPTH);
    bind_unit(gl, "sun_cells", UNIT_SUN_CELLS);
    bind_unit(gl, "scene_copy", UNIT_SCENE);
    bind_unit(gl, "depth_copy", UNIT_DEPTH);
    // Textures are numbered in the order of their declaration, others skipped: a colour and two
    // textures give units 7 and 8. Whoever binds them has to count the same way.
    int unit = UNIT_OWN;
    for (const ProgramParameter& p : program.source->parameters)
        if (p.type == ParameterType::TEXTURE)
            bind_unit(gl, p.name.c_str(), unit++);
}

bool ProgramStore::holds_few() {
    // Without the cache, a program let go would have to be compiled again.
    return processor_draws() && ProgramCache::keeps();
}

void ProgramStore::let_go_of_idle() {
    if (!holds_few())
        return;
    for (const auto& [key, program] : programs_) {
        // Shadows are drawn when the sun moves, not with the picture.
        if (program->picture == pictures_ || program->use & USE_SHADOW)
            continue;
        let_go(*program);
    }
}

void ProgramStore::let_go(GpuProgram& program) {
    // Only the GL object goes. The record keeps source, use and options, from which `make`
    // restores it, and references to it stay valid.
    glDeleteProgram(std::exchange(program.gl, 0));
}

// Not subject to the ration. A failed link is kept as 0, so it is reported once and not tried
// again.
GLuint ProgramStore::post(const std::string& name) {
    const auto [found, fresh] = posts_.try_emplace({name, options_.half_float});
    if (!fresh)
        return found->second;
    Pieces vertex(head() + (name == "grade" ? "#define IN_TILES\n" : "")), fragment(head());
    vertex.add("frame.glsl", part("frame.glsl"));
    vertex.add("screen.glsl", part("post/screen.glsl"));
    fragment.add("frame.glsl", part("frame.glsl"));
    const std::string file = "post/" + name + ".glsl";
    fragment.add(file, part(file));
    found->second = link(vertex, fragment, file);
    glUseProgram(found->second);
    bind_block(found->second, "Frame", SLOT_FRAME);
    return found->second;
}
