#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/render/gl.h"
#include "platform/render/program_source.h"

// What colours the pixels of the canvas: the common program, or one that a control brings.
struct CanvasProgram {
    GLuint gl = 0;
    ProgramSource source;
    GLint to_clip = -1, box = -1, half = -1, radius = -1, pixel = -1, rounded = -1;
    GLint picture_linear = -1, to_control = -1, control_size = -1, target_size = -1, time = -1;
    GLint screen_up = -1, copy_level = -1, coarse = -1;
    std::vector<GLint> textures;  // in the order of the source's texture parameters
    GLuint block = GL_INVALID_INDEX;
};

// Texture units: the program's own textures follow the last.
enum CanvasUnit { UNIT_ATLAS, UNIT_PICTURE, UNIT_SCREEN, UNIT_OWN_FIRST };

// Without a path: the common one. A program that does not compile is reported with file and line
// and replaced by the common one.
std::unique_ptr<CanvasProgram> build_canvas_program(const std::string& path);
// Whether an earlier start has made it; and reads what stands in its file.
bool canvas_program_kept(const std::string& path, ProgramSource& source);
