/*
 * Stores linked programs in files named by a sum of their two texts, and makes programs from such
 * files again. `open` comes first, on the window's thread with its context current: it settles the
 * folder for this driver and version, and while `folder` is empty no program is read or written.
 * `take` answers 0 for whatever it cannot use, which leaves the caller to compile, call `announce`
 * before linking and `keep` after it. `has`, `take` and `keep` all reach a file through `file_of`.
 */
#include "platform/render/program_cache.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstring>
#include <thread>
#include <vector>

#include "platform/base/text.h"
#include "platform/device/files.h"
#include "platform/device/native.h"
#include "platform/render/mipmaps.h"

namespace {

constexpr std::size_t LARGEST = 8 << 20;  // bytes; anything longer is no program
constexpr std::size_t PIECE = 32'000;     // bytes
// Two starts for the same sum: the first names files, the second goes into their heads. Texts that
// happen to share a file name are still told apart by `Head::text`.
constexpr std::uint64_t FIRST = 0xcbf29ce484222325u, SECOND = 0x9ae16a3b2f90404fu;

std::string folder, driver;
std::string older;  // what the app's last version kept, in the first start of a new one
bool was_empty = true;
bool hurries = false;
std::atomic<bool> full = false;
std::thread::id window_thread;
int makers = 0;  // on that thread

// Whoever makes programs beside the window drops them again, and must not hold up its heap.
bool saves_memory() {
    return !hurries && processor_draws() && std::this_thread::get_id() == window_thread;
}

// Sums can be chained: the result of one piece is the start of the next. The cast keeps bytes from
// 128 up from being sign-extended, which would flip the upper bits too.
std::uint64_t sum_of(std::string_view bytes, std::uint64_t start) {
    std::uint64_t sum = start;
    for (const char c : bytes)
        sum = (sum ^ static_cast<unsigned char>(c)) * 0x100000001b3u;
    return sum;
}

// The separator marks where the first text ends, so that `ab` with `c` and `a` with `bc` differ.
std::uint64_t sum_of(std::string_view vertex, std::string_view fragment, std::uint64_t start) {
    return sum_of(fragment, sum_of("\n//\n", sum_of(vertex, start)));
}

// Asking for a name also moves the file over from `older` if this version has none yet, so
// programs that nobody asks for stay behind there.
std::string file_of(std::string_view vertex, std::string_view fragment) {
    const std::uint64_t sum = sum_of(vertex, fragment, FIRST);
    const std::string name = format("%016llx", static_cast<unsigned long long>(sum));
    const std::string file = join_path(folder, name);
    const Files files;
    if (!older.empty() && !files.exists(file) && files.exists(join_path(older, name)))
        files.rename(join_path(older, name), file, Files::Keep::SOON);
    return file;
}

std::string name_of_driver() {
    std::string all;
    for (const GLenum what : {GL_VENDOR, GL_RENDERER, GL_VERSION})
        if (const auto* name = reinterpret_cast<const char*>(glGetString(what)))
            all.append("\n").append(name);
    return all;
}

// The driver's bytes as a program, or 0.
GLuint program_of(GLenum format, std::string_view bytes) {
    const GLuint program = glCreateProgram();
    glProgramBinary(program, format, bytes.data(), static_cast<GLsizei>(bytes.size()));
    GLint fine = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &fine);
    if (fine)
        return program;
    glDeleteProgram(program);
    glGetError();  // an unknown format is one
    return 0;
}

// Attached shaders live as long as their program, with all that was made of their text.
void let_shaders_go(GLuint program) {
    GLuint shaders[2];
    GLsizei count = 0;
    glGetAttachedShaders(program, 2, &count, shaders);
    for (GLsizei i = 0; i < count; ++i)
        glDetachShader(program, shaders[i]);
}

// Stands before the driver's bytes.
struct Head {
    std::uint64_t text, bytes;  // sums of both
    std::uint32_t format, length;
};

}  // namespace

void ProgramCache::open(const std::string& place, std::string_view version) {
    window_thread = std::this_thread::get_id();
    folder.clear();
    older.clear();
    was_empty = true;
    full = false;
    GLint formats = 0;
    glGetIntegerv(GL_NUM_PROGRAM_BINARY_FORMATS, &formats);
    if (formats <= 0)
        return;
    driver = name_of_driver();
    const auto name = [](std::string_view of) {
        return format("%016llx", static_cast<unsigned long long>(sum_of(of, FIRST)));
    };
    const Files files;
    for (const std::string& other : files.list(place))
        if (other != name(driver))
            files.remove_all(join_path(place, other));
    const std::string of_driver = join_path(place, name(driver)),
                      own = join_path(of_driver, name(version));
    // Asked before the folder is made, or no start would count as the first. Going from version A
    // to B, the first start finds no B and takes A as `older`; the second finds B and removes A
    // with all that was not moved over.
    const bool first = !files.exists(own);
    for (const std::string& version_before : files.list(of_driver)) {
        const std::string before = join_path(of_driver, version_before);
        if (before == own)
            continue;
        if (first && older.empty())
            older = before;
        else
            files.remove_all(before);
    }
    if (files.make_folder(own))
        folder = own;
    was_empty = files.list(own).empty() && (older.empty() || files.list(older).empty());
}

void ProgramCache::hurry() {
    hurries = true;
}

bool ProgramCache::found_empty() {
    return was_empty;
}

// A full disk only ends the writing: `take` and `has` go on with what is there.
bool ProgramCache::keeps() {
    return !folder.empty() && !full;
}

bool ProgramCache::has(std::string_view vertex, std::string_view fragment) {
    return !folder.empty() && Files().exists(file_of(vertex, fragment));
}

bool ProgramCache::same_driver() {
    return name_of_driver() == driver;
}

ProgramCache::Making::Making() {
    if (!saves_memory())
        return;
    // They may be nested: only the outermost changes the limit, and the last to go sets it back.
    if (makers++ == 0)
        Native::give_pages_from(PIECE);
    native().give_back_memory();
}

// Asks the same question as the constructor, so it must end on the thread where it began.
ProgramCache::Making::~Making() {
    if (saves_memory() && --makers == 0)
        Native::give_pages_from(Native::LARGE_BLOCK);
}

GLuint ProgramCache::take(std::string_view vertex, std::string_view fragment) {
    if (folder.empty())
        return 0;
    const Files files;
    const std::string file = file_of(vertex, fragment);
    std::string content;
    if (!files.exists(file) || !files.read(file, content, LARGEST))
        return 0;
    Head head{};
    // A file no longer than the head leaves it zeroed and `bytes` empty, which the check below
    // turns down. The `min` is for shorter ones: `substr` throws when it starts past the end.
    if (content.size() > sizeof head)
        std::memcpy(&head, content.data(), sizeof head);
    const std::string_view bytes =
        std::string_view(content).substr(std::min(content.size(), sizeof head));
    // Drivers may crash over bytes that are not theirs.
    if (!bytes.empty() && head.length == bytes.size() && head.bytes == sum_of(bytes, SECOND) &&
        head.text == sum_of(vertex, fragment, SECOND)) {
        if (const GLuint program = program_of(head.format, bytes))
            return program;
    }
    // Damaged or refused by the driver, it is of no more use; once it is gone the caller compiles
    // and `keep` writes a new one.
    files.remove(file);
    return 0;
}

void ProgramCache::announce(GLuint program) {
    if (!folder.empty())
        glProgramParameteri(program, GL_PROGRAM_BINARY_RETRIEVABLE_HINT, GL_TRUE);
}

// The caller must go on with the answer alone, since the program handed in may be deleted. Where
// nothing can be kept it comes back as it was, only without its shaders.
GLuint ProgramCache::keep(GLuint program, std::string_view vertex, std::string_view fragment) {
    let_shaders_go(program);
    GLint length = 0;
    if (keeps())
        glGetProgramiv(program, GL_PROGRAM_BINARY_LENGTH, &length);
    if (length <= 0)
        return program;
    std::string content(sizeof(Head) + static_cast<std::size_t>(length), '\0');
    GLenum kind = 0;
    GLsizei written = 0;
    glGetProgramBinary(program, length, &written, &kind, content.data() + sizeof(Head));
    if (written <= 0)
        return program;
    // The driver may write less than it announced, so the unused tail goes before the sum and the
    // length are taken.
    content.resize(sizeof(Head) + static_cast<std::size_t>(written));
    const Head head{.text = sum_of(vertex, fragment, SECOND),
                    .bytes = sum_of(std::string_view(content).substr(sizeof(Head)), SECOND),
                    .format = kind,
                    .length = static_cast<std::uint32_t>(written)};
    std::memcpy(content.data(), &head, sizeof head);
    // Half a file is told by its sum, so nobody waits for the disk.
    const Files files;
    if (const std::string file = file_of(vertex, fragment); !files.write(file, content)) {
        files.remove(file);
        full = true;  // and asked no further
    }
    // Such a driver holds on to what it made on the way; of its own bytes it makes only the
    // program.
    if (!processor_draws() || hurries)
        return program;
    if (saves_memory())
        native().give_back_memory();
    const GLuint lean = program_of(kind, std::string_view(content).substr(sizeof(Head)));
    if (!lean)
        return program;
    // Only now that the lean one is linked may the first go; until here it was the one to fall
    // back on.
    glDeleteProgram(program);
    return lean;
}
