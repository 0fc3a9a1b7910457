/*
 * Turns the text of a program into a `ProgramSource`: lines that begin with certain words describe
 * parameters, drawing state, pace and the like, and the rest is GLSL. `parse_program` gives the
 * parameters of the uniform block their offsets; `declarations` then writes that block and `pack`
 * fills it with a material's values. The three must agree on order, sizes and alignment, or the
 * shader reads the wrong floats. Further flags come from searching the code as plain text,
 * comments included.
 */
#include "platform/render/program_source.h"

#include <algorithm>
#include <cstring>

#include "platform/base/text.h"
#include "platform/space/draw_words.h"

namespace {

constexpr float USUAL_PACE_HZ = 10.0f;

struct TypeName {
    std::string_view word;
    ParameterType type;
    std::string_view glsl;
    // In floats, by the rules of std140: a vec3 starts on a multiple of 4 but fills only 3, so a
    // float may follow in the fourth place. For a list both are those of one item.
    int floats, align;
};
constexpr TypeName TYPES[] = {
    {"float", ParameterType::NUMBER, "float", 1, 1}, {"vec2", ParameterType::VEC2, "vec2", 2, 2},
    {"vec3", ParameterType::VEC3, "vec3", 3, 4},     {"vec4", ParameterType::VEC4, "vec4", 4, 4},
    {"color", ParameterType::COLOR, "vec4", 4, 4},   {"mat4", ParameterType::MATRIX, "mat4", 16, 4},
    {"list", ParameterType::LIST, "vec4", 4, 4},     {"texture", ParameterType::TEXTURE, "", 0, 1},
};

// Relies on a row for each type: without one this would read past the table's end.
const TypeName& type_of(ParameterType type) {
    return *std::ranges::find(TYPES, type, &TypeName::type);
}

// The words point into `line`. A `\r` counts as a blank, so Windows line ends vanish. Only a `//`
// at the start of a word ends the line: `a//b` remains one word.
std::vector<std::string_view> words_of(std::string_view line) {
    std::vector<std::string_view> words;
    std::size_t at = 0;
    while ((at = line.find_first_not_of(" \t\r", at)) != std::string_view::npos) {
        const std::size_t end = std::min(line.find_first_of(" \t\r", at), line.size());
        if (line.substr(at, 2) == "//")
            break;
        words.push_back(line.substr(at, end - at));
        at = end;
    }
    return words;
}

std::optional<float> number(std::string_view word) {
    double value = 0.0;
    return is_number(word, value) ? std::optional(static_cast<float>(value)) : std::nullopt;
}

Parameter fallback_of(ParameterType type, const std::vector<float>& v) {
    // Numbers left out are 0, but a colour's alpha is then 1, and a colour with no numbers at all
    // is white: `1 0 0` becomes an opaque red.
    const auto at = [&](std::size_t i, float missing = 0.0f) {
        return i < v.size() ? v[i] : missing;
    };
    switch (type) {
        case ParameterType::NUMBER:
            return at(0);
        case ParameterType::VEC2:
            return Vec2{at(0), at(1)};
        case ParameterType::VEC3:
            return Vec3{at(0), at(1), at(2)};
        case ParameterType::VEC4:
            return Vec4{at(0), at(1), at(2), at(3)};
        case ParameterType::COLOR:
            return v.empty() ? WHITE : Color{at(0), at(1), at(2), at(3, 1.0f)};
        case ParameterType::MATRIX:
            return Mat4{};
        case ParameterType::LIST:
            return std::vector<Vec4>{};
        case ParameterType::TEXTURE:
            break;
    }
    return TextureRef{};
}

// param TYPE NAME = 1 2 3 as paint per other
bool parse_parameter(const std::vector<std::string_view>& words, ProgramParameter& to,
                     std::string& error) {
    if (words.size() < 3)
        return error = "a parameter needs a type and a name", false;
    std::string_view type = words[1];
    // `vec4[8]` becomes a list: the bracket is at 4 of 7 characters, so `substr(5, 1)` gives the
    // 8. A length that is no number counts as 0 and is refused below.
    if (const auto bracket = type.find('[');
        bracket != std::string_view::npos && type.ends_with(']')) {
        to.count = static_cast<int>(
            number(type.substr(bracket + 1, type.size() - bracket - 2)).value_or(0));
        type = "list";
    }
    const auto known = std::ranges::find(TYPES, type, &TypeName::word);
    if (known == std::end(TYPES) || to.count < 1)
        return error = "unknown type " + std::string(words[1]), false;
    to.type = known->type;
    to.name = words[2];
    std::vector<float> values;
    // What follows the name may come in any order. A word that needs another after it but stands
    // last falls through to the error at the end.
    for (std::size_t i = 3; i < words.size(); ++i) {
        const std::string_view word = words[i];
        if (word == "=")
            continue;
        if (word.starts_with('#')) {
            const Color c = Color::parse(word);
            values = {c.r, c.g, c.b, c.a};
        } else if (const auto value = number(word)) {
            values.push_back(*value);
        } else if (word == "shadow" && i + 1 < words.size()) {
            to.shadow_step = number(words[++i]).value_or(0.0f);
        } else if (word == "reach") {
            to.reach = true;
        } else if (word == "per" && i + 1 < words.size()) {
            to.per = words[++i];
        } else if (word == "as" && i + 1 < words.size()) {
            const std::string_view role = words[++i];
            to.role = role == "paint"   ? ProgramParameter::Role::PAINT
                      : role == "gloss" ? ProgramParameter::Role::GLOSS
                      : role == "back"  ? ProgramParameter::Role::BACK_LIGHT
                                        : ProgramParameter::Role::OWN;
            if (to.role == ProgramParameter::Role::OWN)
                return error = "unknown role " + std::string(role), false;
        } else {
            return error = "what does " + std::string(word) + " mean here?", false;
        }
    }
    // Only after the loop, as numbers may also stand behind the other words.
    to.fallback = fallback_of(to.type, values);
    return true;
}

// A value of another type than the parameter's writes nothing, so the fallback that `pack` put
// there before stays.
void write_floats(const ProgramParameter& parameter, const Parameter& value, float* to) {
    const auto put = [&](auto... all) {
        std::size_t i = 0;
        ((to[i++] = all), ...);
    };
    switch (parameter.type) {
        case ParameterType::NUMBER:
            if (const auto* v = std::get_if<float>(&value))
                put(*v);
            return;
        case ParameterType::VEC2:
            if (const auto* v = std::get_if<Vec2>(&value))
                put(v->x, v->y);
            return;
        case ParameterType::VEC3:
            if (const auto* v = std::get_if<Vec3>(&value))
                put(v->x, v->y, v->z);
            return;
        case ParameterType::VEC4:
            if (const auto* v = std::get_if<Vec4>(&value))
                put(v->x, v->y, v->z, v->w);
            return;
        case ParameterType::COLOR:
            if (const auto* v = std::get_if<Color>(&value)) {
                const Color linear = v->to_linear();
                put(linear.r, linear.g, linear.b, linear.a);
            }
            return;
        case ParameterType::MATRIX:
            if (const auto* v = std::get_if<Mat4>(&value))
                std::memcpy(to, v->data(), sizeof(Mat4));
            return;
        case ParameterType::LIST:
            // Copies at most `count` items: with a count of 8, ten given lose two, while three
            // fill 12 floats and leave the other 20 at zero.
            if (const auto* v = std::get_if<std::vector<Vec4>>(&value); v && !v->empty())
                std::memcpy(
                    to, v->data(),
                    std::min(v->size(), static_cast<std::size_t>(parameter.count)) * sizeof(Vec4));
            return;
        case ParameterType::TEXTURE:
            return;
    }
}

// Both as authored: a shade given as 0.8 of the colour is 0.8, whatever the colour.
void write_share(const ProgramParameter& part, const ProgramParameter& whole,
                 const Parameters& values, float* to) {
    const auto color = [&](const ProgramParameter& p) {
        const auto* usual = std::get_if<Color>(&p.fallback);
        return values.color(p.name, usual ? *usual : WHITE);
    };
    if (!values.has(part.name))  // then its fallback is the share already
        return;
    const Color a = color(part), b = color(whole);
    // The lower limit keeps a black whole from dividing by zero: 0.2 over it becomes 200. These
    // three floats replace the linear colour and alpha stays, so `per` needs a parameter with room
    // for three.
    to[0] = a.r / std::max(b.r, 1e-3f);
    to[1] = a.g / std::max(b.g, 1e-3f);
    to[2] = a.b / std::max(b.b, 1e-3f);
}

}  // namespace

const ProgramParameter* ProgramSource::find(std::string_view name) const {
    const auto found = std::ranges::find(parameters, name, &ProgramParameter::name);
    return found == parameters.end() ? nullptr : &*found;
}

DrawState ProgramSource::state_for(const Material& material) const {
    return state ? insist(material.state, *state) : material.state;
}

// Members come in the order in which `parse_program` gave out offsets, since std140 places them by
// order and type. Textures cannot be in a block and get uniforms of their own; a parameter without
// an offset, such as one with a role, is not declared.
std::string ProgramSource::declarations() const {
    std::string block, rest;
    for (const ProgramParameter& p : parameters) {
        if (p.type == ParameterType::TEXTURE) {
            rest += "uniform sampler2D " + p.name + ";\n";
        } else if (p.offset >= 0) {
            block += "    " + std::string(type_of(p.type).glsl) + " " + p.name;
            block += p.type == ParameterType::LIST ? "[" + std::to_string(p.count) + "];\n" : ";\n";
        }
    }
    for (const ProgramParameter& p : instance)
        rest += "uniform " + std::string(type_of(p.type).glsl) + " " + p.name + ";\n";
    // GLSL allows no block without members.
    if (!block.empty())
        block = "layout(std140) uniform Parameters {\n" + block + "};\n";
    return block + rest;
}

// Each step writes over the one before: zeros, the fallback, the material's value, then the share
// of another parameter. Gaps left by alignment and the unused end of a list keep their zeros.
void ProgramSource::pack(const Parameters& values, std::vector<float>& block) const {
    block.assign(static_cast<std::size_t>(block_floats), 0.0f);
    for (const ProgramParameter& p : parameters) {
        if (p.offset < 0)
            continue;
        float* to = &block[static_cast<std::size_t>(p.offset)];
        write_floats(p, p.fallback, to);
        if (const Parameter* value = values.find(p.name))
            write_floats(p, *value, to);
        if (const ProgramParameter* other = find(p.per))
            write_share(p, *other, values, to);
    }
}

std::optional<ProgramSource> parse_program(std::string_view text, ProgramError& error) {
    ProgramSource out;
    const auto fail = [&](int line, std::string why) {
        error = {line, std::move(why)};
        return std::nullopt;
    };
    int number_of_line = 0;
    for (const std::string_view line : split(text, '\n')) {
        ++number_of_line;
        const auto words = words_of(line);
        const std::string_view first = words.empty() ? "" : words[0];
        std::string why;
        if (first == "param" || first == "instance") {
            ProgramParameter p;
            if (!parse_parameter(words, p, why))
                return fail(number_of_line, why);
            (first == "param" ? out.parameters : out.instance).push_back(std::move(p));
        } else if (first == "draw") {
            out.state.emplace();
            if (!read_draw_words(words, *out.state, why))
                return fail(number_of_line, why);
        } else if (first == "like" && words.size() == 2) {
            out.like = words[1];
        } else if (first == "pace") {
            // `pace 10` holds for shadows too, `pace 10 2` gives them 2. Zero is refused, as it
            // means further down that no pace was named.
            const auto hz = words.size() > 1 ? number(words[1]) : std::nullopt;
            const auto shadow_hz = words.size() > 2 ? number(words[2]) : hz;
            if (!hz || !shadow_hz || *hz <= 0.0f || *shadow_hz <= 0.0f)
                return fail(number_of_line, "a pace is a number of steps a second");
            out.pace.hz = *hz;
            out.shadow_pace.hz = *shadow_hz;
        } else if (first == "stays") {
            // `stays 2 wind` sets 2 metres and puts `wind` in `moved_by`. Skipping two words stays
            // within bounds because a number was found in the second.
            const auto metres = words.size() > 1 ? number(words[1]) : std::nullopt;
            if (!metres || *metres <= 0.0f)
                return fail(number_of_line, "what stays within so many metres names them");
            out.stays_m = *metres;
            out.moved_by.assign(words.begin() + 2, words.end());
        } else if (first == "falls") {
            out.falls = true;
        } else if (first == "uses") {
            out.uses.assign(words.begin() + 1, words.end());
        } else if (first == "reads") {
            for (const std::string_view word : words) {
                out.reads_scene |= word == "scene";
                out.reads_blurred |= word == "blurred";
                out.reads_depth |= word == "depth";
                out.reads_here |= word == "here";
            }
        } else {
            out.code += line;
            // Found only at the very start of a line and in this spelling; an indented function
            // does not count.
            out.has_vertex |= line.starts_with("void vertex(");
            out.has_place |= line.starts_with("void place(");
            out.has_surface |= line.starts_with("void surface(");
            out.has_light |= line.starts_with("vec3 light(");
        }
        // Lines that were descriptions leave an empty one behind, so line numbers in `code` match
        // those of the text.
        out.code += '\n';
    }
    for (ProgramParameter& p : out.parameters) {
        if (p.type == ParameterType::TEXTURE || p.role != ProgramParameter::Role::OWN)
            continue;
        const TypeName& type = type_of(p.type);
        // Rounds up to the type's alignment. With a float, a vec3 and a float, the first is at 0,
        // the vec3 moves from 1 up to 4 and ends at 7, where the last one fits, which makes 8 in
        // all.
        out.block_floats = (out.block_floats + type.align - 1) / type.align * type.align;
        p.offset = out.block_floats;
        out.block_floats += type.floats * p.count;
    }
    // A std140 block is filled up to whole vec4s: 5 floats become 8.
    out.block_floats = (out.block_floats + 3) / 4 * 4;
    // Code that does not ask for the time has no pace, whatever its `pace` line said; code that
    // asks without naming one gets the usual.
    if (out.code.find("seconds()") == std::string::npos)
        out.pace = out.shadow_pace = {};
    else if (out.pace.hz == 0.0f)
        out.pace.hz = out.shadow_pace.hz = USUAL_PACE_HZ;
    out.does_without = out.code.find("picture_at(") != std::string::npos;
    out.moves_points = (out.has_vertex || out.has_place) &&
                       std::ranges::none_of(out.parameters, &ProgramParameter::reach);
    const bool painted = std::ranges::any_of(
        out.parameters, [](const auto& p) { return p.role == ProgramParameter::Role::PAINT; });
    // Leans towards false: a mere mention of `.paint` or `object_`, even in a comment, rules it
    // out.
    out.plain_paint = painted && !out.has_vertex && !out.has_place && !out.has_light &&
                      out.code.find(".paint") == std::string::npos &&
                      out.code.find("object_") == std::string::npos;
    return out;
}
