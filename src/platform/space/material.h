#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/base/color.h"
#include "platform/base/texture.h"
#include "platform/base/transform.h"

class Material;
using MaterialRef = std::shared_ptr<Material>;

// Colours are kept as authored and turn linear on their way to the GPU.
using Parameter = std::variant<std::monostate, float, Vec2, Vec3, Vec4, Color, Mat4,
                               std::vector<Vec4>, TextureRef>;

// Parameters by name. Any name may be set; a program takes those that it declares.
class Parameters {
public:
    // In the source: whoever knows a material would otherwise compile them, which takes long.
    Parameters();
    Parameters(const Parameters&);
    Parameters(Parameters&&) noexcept;
    Parameters& operator=(const Parameters&);
    Parameters& operator=(Parameters&&) noexcept;
    ~Parameters();

    void set(std::string_view name, Parameter value);
    [[nodiscard]] const Parameter* find(std::string_view name) const;
    [[nodiscard]] bool has(std::string_view name) const { return find(name) != nullptr; }
    [[nodiscard]] float number(std::string_view name, float fallback = 0.0f) const;
    [[nodiscard]] Vec3 vector(std::string_view name, Vec3 fallback = {}) const;
    [[nodiscard]] Color color(std::string_view name, Color fallback = WHITE) const;
    [[nodiscard]] TextureRef texture(std::string_view name) const;

    [[nodiscard]] std::uint64_t revision() const { return revision_; }
    [[nodiscard]] bool empty() const;

private:
    struct Named;
    std::vector<Named> values_;
    std::uint64_t revision_ = 1;
};

// How a surface meets what is already drawn.
enum class Blend {
    SOLID,
    CUT_OUT,  // solid where alpha is above one half
    ALPHA,
    ADD,
    MULTIPLY,
};
enum class Faces { FRONT, BACK, BOTH };

struct DrawState {
    Blend blend = Blend::SOLID;
    Faces faces = Faces::FRONT;
    bool depth_always = false;  // hides what lies behind it even when blended
    bool depth_test = true;
    bool sheer = false;     // lets half of the sun through, as thin curtains do
    bool unshaded = false;  // keeps its own colour whatever the light
    int priority = 0;       // among blended ones: higher is drawn later
    bool operator==(const DrawState&) const = default;
};

// A program with its parameters. Without a path it is the plain painted surface, which reads:
//   color, picture         multiplied with the mesh's paint
//   specular               a soft highlight
//   brightness, emission, emission_energy
//   back_light             share of the light that comes through from behind (leaves, cloth)
class Material {
public:
    static inline const std::string PLAIN = "materials/shaders/plain";

    explicit Material(std::string program = PLAIN, DrawState state = {});
    static MaterialRef plain(Color color, DrawState state = {});
    [[nodiscard]] MaterialRef copy() const;

    std::string name;  // the model's name for it; the game looks it up
    DrawState state;
    MaterialRef next_pass;  // drawn after it over the same mesh, as outlines are

    [[nodiscard]] const std::string& program() const { return program_; }
    void set_program(std::string path);
    [[nodiscard]] bool is_plain() const { return program_ == PLAIN; }

    void set(std::string_view parameter, Parameter value);
    [[nodiscard]] const Parameters& parameters() const { return parameters_; }
    [[nodiscard]] Color color() const { return parameters_.color("color"); }
    void set_color(Color color);

    [[nodiscard]] std::uint64_t id() const { return id_; }  // never used twice in one run

private:
    std::string program_;
    Parameters parameters_;
    std::uint64_t id_;
};
