/*
 * Checks that linked GL programs put into a cache on disk come back only for the same texts and
 * from an undamaged file. The test links a real program in a window's context, keeps it, then
 * spoils the file or opens the cache under another version and asks again. A miss is a take that
 * gives 0, after which the entry has to be kept anew.
 */
#include "platform/render/program_cache.h"

#include <gtest/gtest.h>

#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/window.h"

namespace {

constexpr const char* VERTEX = "#version 300 es\nvoid main() { gl_Position = vec4(0.); }\n";
constexpr const char* FRAGMENT =
    "#version 300 es\nprecision highp float;\nuniform float of_mine;\nout vec4 c;\n"
    "void main() { c = vec4(of_mine); }\n";

// Announcing comes before glLinkProgram, because hints on a GL program count only from its next
// link. The shaders can be deleted while attached: GL frees them once no program holds them.
GLuint link_anew() {
    const GLuint program = glCreateProgram();
    for (const auto& [kind, text] :
         {std::pair{GL_VERTEX_SHADER, VERTEX}, std::pair{GL_FRAGMENT_SHADER, FRAGMENT}}) {
        const GLuint shader = glCreateShader(static_cast<GLenum>(kind));
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        glDeleteShader(shader);
    }
    ProgramCache::announce(program);
    glLinkProgram(program);
    return program;
}

// The program is linked from FRAGMENT whatever the argument says; the argument is only the text it
// is filed under, so it need not compile.
void keep(const char* fragment) {
    const GLuint program = ProgramCache::keep(link_anew(), VERTEX, fragment);
    EXPECT_GE(glGetUniformLocation(program, "of_mine"), 0) << "it is not what was kept";
}

}  // namespace

TEST(ProgramCache, KeepsWhatIsWholeAndOfThisDriverAndApp) {
    Window window;
    ASSERT_EQ(window.open("test", {16, 16}, true), "");
    const std::string place = user_path("cache/programs");
    const Files files;
    // Goes down through the first entry of each folder until it meets a file, so the cache must
    // hold at least one.
    const auto only_file = [&] {
        std::string file = place;
        while (files.is_folder(file))
            file = join_path(file, files.list(file).at(0));
        return file;
    };
    ProgramCache::open(place, "1.0");
    if (!files.exists(place))
        GTEST_SKIP() << "this driver gives no programs away";
    EXPECT_EQ(ProgramCache::take(VERTEX, FRAGMENT), 0u);
    keep(FRAGMENT);

    const GLuint kept = ProgramCache::take(VERTEX, FRAGMENT);
    ASSERT_NE(kept, 0u);
    EXPECT_GE(glGetUniformLocation(kept, "of_mine"), 0);
    EXPECT_EQ(ProgramCache::take(VERTEX, "another text"), 0u);

    std::string whole;
    ASSERT_TRUE(files.read(only_file(), whole));
    // Flipping the lowest bit changes a byte whatever its value. The first, middle and last byte
    // are tried, and each round ends by keeping the program again, so the next one starts from a
    // whole file.
    for (const std::size_t spoilt : {std::size_t{0}, whole.size() / 2, whole.size() - 1}) {
        std::string content = whole;
        content[spoilt] = static_cast<char>(content[spoilt] ^ 1);
        ASSERT_TRUE(files.write(only_file(), content));
        EXPECT_EQ(ProgramCache::take(VERTEX, FRAGMENT), 0u) << "byte " << spoilt;
        keep(FRAGMENT);
    }
    ASSERT_TRUE(files.write(only_file(), whole.substr(0, 20)));  // the disk was full
    EXPECT_EQ(ProgramCache::take(VERTEX, FRAGMENT), 0u);

    keep(FRAGMENT);
    keep("a text that the next version will not have");
    ProgramCache::open(place, "1.1");
    EXPECT_FALSE(ProgramCache::found_empty());
    EXPECT_NE(ProgramCache::take(VERTEX, FRAGMENT), 0u) << "its text is still the same";
    // Two entries were kept under 1.0 and only one was taken under 1.1, so this second opening
    // must leave a single file.
    ProgramCache::open(place, "1.1");
    EXPECT_NE(ProgramCache::take(VERTEX, FRAGMENT), 0u);
    const std::string of_driver = join_path(place, files.list(place).at(0));
    ASSERT_EQ(files.list(of_driver).size(), 1u) << "what nobody took over has gone";
    EXPECT_EQ(files.list(join_path(of_driver, files.list(of_driver)[0])).size(), 1u);
}
