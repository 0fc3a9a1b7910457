/*
 * Works out how a material is drawn from its own state and the `draw` lines of its program.
 * `drawn_state` has `state_of` read the program's file on first use, keeps the result by program
 * name for the rest of the run, and lets `insist` lay it over the material's state. Nothing here
 * reads the file again after that.
 */
#include "platform/space/draw_words.h"

#include <map>

#include "platform/base/text.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"

namespace {

// Those of a program and of the one that it begins with.
DrawState state_of(const std::string& program) {
    DrawState state;
    std::string text, error;
    const std::string file = (program.starts_with("materials/") ? "" : "materials/") + program;
    // A file that cannot be read leaves the usual state, which changes nothing in `insist`.
    if (!Files().read(data_path(file + ".glsl"), text))
        return state;
    for (const std::string_view line : split(text, '\n')) {
        const auto words = split(trim(line), ' ');
        // `like` replaces the whole state, so `draw` lines count only when they come after it.
        if (words.front() == "like" && words.size() == 2)
            state = state_of(std::string(words[1]));
        else if (words.front() == "draw")
            read_draw_words(words, state, error);
    }
    return state;
}

}  // namespace

// The words before an unknown one have already changed `state` when this returns false. `priority`
// takes the word after it, and becomes 0 if that is not a number; as the last word it counts as
// unknown.
bool read_draw_words(std::span<const std::string_view> words, DrawState& state,
                     std::string& error) {
    for (std::size_t i = 1; i < words.size(); ++i) {
        const std::string_view word = words[i];
        double value = 0.0;
        if (word == "solid")
            state.blend = Blend::SOLID;
        else if (word == "cut_out")
            state.blend = Blend::CUT_OUT;
        else if (word == "alpha")
            state.blend = Blend::ALPHA;
        else if (word == "add")
            state.blend = Blend::ADD;
        else if (word == "multiply")
            state.blend = Blend::MULTIPLY;
        else if (word == "both_faces")
            state.faces = Faces::BOTH;
        else if (word == "back_faces")
            state.faces = Faces::BACK;
        else if (word == "unshaded")
            state.unshaded = true;
        else if (word == "no_depth_test")
            state.depth_test = false;
        else if (word == "depth_always")
            state.depth_always = true;
        else if (word == "priority" && i + 1 < words.size())
            state.priority = is_number(words[++i], value) ? static_cast<int>(value) : 0;
        else
            return error = "unknown state " + std::string(word), false;
    }
    return true;
}

// The program wins only where it differs from the default, so a default it spells out changes
// nothing. Priority goes the other way: the program's is taken only while the material's is still
// the default.
DrawState insist(DrawState material, const DrawState& program) {
    const DrawState usual;
    const auto take = [&](auto DrawState::* field) {
        if (program.*field != usual.*field)
            material.*field = program.*field;
    };
    take(&DrawState::blend);
    take(&DrawState::faces);
    take(&DrawState::depth_always);
    take(&DrawState::depth_test);
    take(&DrawState::unshaded);
    if (material.priority == usual.priority)
        material.priority = program.priority;
    return material;
}

DrawState drawn_state(const Material& material) {
    if (material.is_plain())
        return material.state;
    static std::map<std::string, DrawState, std::less<>> known;
    auto found = known.find(material.program());
    if (found == known.end())
        found = known.emplace(material.program(), state_of(material.program())).first;
    return insist(material.state, found->second);
}
