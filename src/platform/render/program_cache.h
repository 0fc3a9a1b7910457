#pragma once

#include <string>
#include <string_view>

#include "platform/render/gl.h"

// Linked programs as this driver writes them down. Compiling one can take it a quarter of a second;
// with these only the app's first start waits for that. Nothing is lost when they are: a file that
// is missing, damaged or of another driver only means that the program is compiled again.
namespace ProgramCache {

// Until then nothing is kept. `version` is the app's: with another one, programs whose text is
// still the same are taken over in its first start. What another driver made goes at once.
void open(const std::string& folder, std::string_view version);

// For a tool that makes thousands of programs: from now on time matters more than memory.
void hurry();

// Nothing was kept from an earlier start: the driver has every program still to compile.
[[nodiscard]] bool found_empty();

// Programs are kept at all (the disk may be full), and that of these two texts is.
[[nodiscard]] bool keeps();
[[nodiscard]] bool has(std::string_view vertex, std::string_view fragment);
// This thread's context has the window's driver.
[[nodiscard]] bool same_driver();
// Lives while a program is made. A driver that draws on the processor sets aside a hundred pieces
// of 32 KB for each and writes to little of them: on fresh pages the rest takes no memory, and
// whatever it drops goes back at once.
struct Making {
    Making();
    ~Making();
    Making(const Making&) = delete;
    Making& operator=(const Making&) = delete;
};
// The program of these two texts, or 0.
[[nodiscard]] GLuint take(std::string_view vertex, std::string_view fragment);
// Before a program is linked that shall be kept, and after; then the one answered takes its place.
void announce(GLuint program);
[[nodiscard]] GLuint keep(GLuint program, std::string_view vertex, std::string_view fragment);

}  // namespace ProgramCache
