#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/render/gl.h"
#include "platform/render/program_source.h"

// What a compiled program was made for, besides its text.
enum ProgramUse : unsigned {
    USE_SKINNED = 1,
    USE_INSTANCED = 2,
    USE_BAKED = 4,
    USE_SHADOW = 8,
    USE_CUT_OUT = 16,
    USE_SHEER = 32,
    USE_UNSHADED = 64,
    USE_FAR = 128,
    USE_ALPHA = 256,
    USE_ADD = 512,
    USE_MULTIPLY = 1024,
    USE_BARE = 2048,  // the material has no picture
};
struct ProgramUseName {
    ProgramUse bit;
    std::string_view name;  // defined in its text
};
inline constexpr ProgramUseName PROGRAM_USES[] = {
    {USE_SKINNED, "SKINNED"},
    {USE_INSTANCED, "INSTANCED"},
    {USE_BAKED, "BAKED"},
    {USE_SHADOW, "SHADOW"},
    {USE_CUT_OUT, "CUT_OUT"},
    {USE_SHEER, "SHEER"},
    {USE_UNSHADED, "UNSHADED"},
    {USE_FAR, "FAR"},
    {USE_ALPHA, "BLEND_ALPHA"},
    {USE_ADD, "BLEND_ADD"},
    {USE_MULTIPLY, "BLEND_MULTIPLY"},
    {USE_BARE, "BARE"},
};

// Texture units that keep their meaning from draw to draw; a material's own begin at OWN.
enum TextureUnit {
    UNIT_SCRATCH,
    UNIT_SUN,
    UNIT_SPOT,
    UNIT_SUN_DEPTH,
    UNIT_SUN_CELLS,
    UNIT_SCENE,
    UNIT_DEPTH,
    UNIT_OWN
};
enum UniformSlot { SLOT_FRAME, SLOT_PARAMETERS, SLOT_BONES };

struct ProgramOptions {
    bool half_float = false;
    bool soft_shadows = true;
    bool film_grain = false;
    bool half_colors = false;  // `mediump` means it: twice as fast on phones, slower elsewhere
    bool operator==(const ProgramOptions&) const = default;
};

struct GpuProgram {
    GLuint gl = 0;  // 0 while it is let go
    const ProgramSource* source = nullptr;
    unsigned use = 0;
    ProgramOptions options;
    GLint object = -1;  // vec4[5]
    GLint shadow_view = -1;
    std::vector<GLint> instance;  // in the order of the source's instance values
    std::uint64_t number = 0;     // in the order in which they were first asked for
    std::uint64_t picture = 0;    // the last whole one that it had a part in
};

// Compiles the programs of the 3D world when they are first needed. One that does not compile is
// reported with file and line and draws in a colour that nobody misses.
class ProgramStore {
public:
    using Options = ProgramOptions;

    const ProgramSource& source(const std::string& path);
    GpuProgram& get(const std::string& path, unsigned use);
    // Whoever draws with a program says so: it may have been let go.
    void use(GpuProgram& program) {
        program.picture = pictures_;
        if (!program.gl && program.source)
            make(program);
    }
    void begin_whole_picture() { ++pictures_; }
    // Where a processor draws, each program holds a megabyte: it is made when it first draws.
    [[nodiscard]] static bool holds_few();
    // Then what had no part in the last whole picture nor since goes, and is read again from the
    // disk when it is needed.
    void let_go_of_idle();
    static void let_go(GpuProgram& program);
    // An earlier start has made it. Asks the disk, not the GPU.
    [[nodiscard]] bool kept(const std::string& path, unsigned use);
    // A program that fills the screen: a file of data/materials/post.
    GLuint post(const std::string& name);

    // From now on `get` makes one new program, and more only before that time. Who comes later gets
    // an empty one and has to ask again: `missed`.
    void ration(std::int64_t until_us) {
        until_us_ = until_us;
        made_one_ = missed_ = false;
    }
    void end_ration() { until_us_.reset(); }
    [[nodiscard]] bool made_one() const { return made_one_; }
    [[nodiscard]] bool missed() const { return missed_; }

    // What `get` and `post` make from now on. Views of other quality keep theirs.
    void set_options(const Options& options) { options_ = options; }
    ~ProgramStore();

private:
    [[nodiscard]] unsigned option_bits() const {
        return (options_.half_colors ? 1u << 28 : 0u) | (options_.film_grain ? 1u << 29 : 0u) |
               (options_.half_float ? 1u << 30 : 0u) | (options_.soft_shadows ? 1u << 31 : 0u);
    }
    struct Text;
    Text text_of(const ProgramSource& source, unsigned use);
    GLuint compile(const ProgramSource& source, unsigned use);
    void make(GpuProgram& program);
    [[nodiscard]] std::string head() const;            // of every program
    const std::string& part(const std::string& name);  // a file that all programs share

    Options options_;
    std::uint64_t pictures_ = 1, asked_for_ = 0;
    std::optional<std::int64_t> until_us_;
    bool made_one_ = false, missed_ = false;
    GpuProgram none_;
    std::map<std::string, std::unique_ptr<ProgramSource>> sources_;
    std::map<std::pair<std::string, unsigned>, std::unique_ptr<GpuProgram>> programs_;
    std::map<std::pair<std::string, bool>, GLuint> posts_;
    std::map<std::string, std::string> parts_;
};
