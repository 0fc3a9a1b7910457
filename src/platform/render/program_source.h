#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/space/material.h"

// The text of a shader program, taken apart. docs/materials.md tells how one is written.

enum class ParameterType { NUMBER, VEC2, VEC3, VEC4, COLOR, MATRIX, LIST, TEXTURE };

struct ProgramParameter {
    enum class Role {
        OWN,    // read by name
        PAINT,  // multiplies the mesh's paint, and can be baked into it
        GLOSS,
        BACK_LIGHT,
    };
    std::string name;
    ParameterType type = ParameterType::NUMBER;
    int count = 1;    // of a list
    int offset = -1;  // floats from the start of the block
    Parameter fallback;
    Role role = Role::OWN;
    std::string per;     // handed over as a share of this other parameter
    bool reach = false;  // how far its program moves points, at scale 1
    float shadow_step =
        0.0f;  // of an instance value: the shadow waits until it has changed by more
};

// How often a program that reads the time moves on.
struct ProgramPace {
    float hz = 0.0f;  // 0: never

    // As `seconds()` in data/materials/frame.glsl counts its steps.
    [[nodiscard]] int step(float time_s) const { return static_cast<int>(time_s * hz + 0.01f); }
    [[nodiscard]] bool moves(float from_s, float to_s) const { return step(from_s) != step(to_s); }
};

struct ProgramSource {
    std::string path;  // as materials name it
    std::string file;
    std::vector<ProgramParameter> parameters;
    std::vector<ProgramParameter> instance;  // each object has its own
    std::optional<DrawState> state;          // what the program insists on
    std::string like;                        // the program whose text this one takes over
    std::vector<std::string> uses;           // texts of data/materials/parts that come before it
    bool reads_scene = false;
    bool reads_blurred = false;  // on the canvas: only ever blurred, and so painted coarsely
    bool reads_depth = false;
    bool reads_here = false;            // both only where it lies, and close by
    float stays_m = 0.0f;               // it moves points, but none farther than this; 0: who knows
    std::vector<std::string> moved_by;  // unless one of these parameters is set, it moves none
    bool falls = false;                 // rain or snow, see docs/materials.md
    ProgramPace pace, shadow_pace;      // the picture's and the shadow's
    bool has_vertex = false;
    bool has_place = false;
    bool has_surface = false;
    bool has_light = false;
    bool plain_paint = false;   // a point's colour is all that it needs of mesh and object
    bool does_without = false;  // a picture: then it is made without one
    bool moves_points = false;  // without telling how far
    std::string code;           // GLSL with the lines where they were
    int block_floats = 0;

    [[nodiscard]] const ProgramParameter* find(std::string_view name) const;
    // How a material with this program is drawn.
    [[nodiscard]] DrawState state_for(const Material& material) const;
    // Declarations of parameters, textures and instance values.
    [[nodiscard]] std::string declarations() const;
    // The block's content for these values, four floats a row.
    void pack(const Parameters& values, std::vector<float>& block) const;
};

struct ProgramError {
    int line = 0;
    std::string text;
};

// Nothing and an error when a line is not understood.
std::optional<ProgramSource> parse_program(std::string_view text, ProgramError& error);
