/*
 * Holds materials/first_uses.txt against the shader files of the data folder, in both directions.
 * Each listed use has to name a program that parses and carry as many pictures as that program
 * reads in this kind of use. Each .glsl file that counts has to be listed or named here as an
 * exception. Both tests read the real data, so a changed shader can make them fail without any
 * change to the code.
 */
#include "platform/render/first_use.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include <gtest/gtest.h>

#include "platform/base/text.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/render/program_store.h"

namespace {

std::string text_of(const std::string& file) {
    std::string text;
    EXPECT_TRUE(Files().read(data_path(file), text)) << file;
    return text;
}

// Lines that cannot be read or name no program are passed over without a failure. If such a line
// was the only one for its program, the second test reports the file as missing.
std::vector<FirstUse> listed() {
    std::vector<FirstUse> uses;
    const std::string text = text_of("materials/first_uses.txt");
    for (const std::string_view line : split(text, '\n'))
        if (const auto use = FirstUse::read(line); use && !use->program.empty())
            uses.push_back(*use);
    return uses;
}

// The file below the data folder.
std::string file_of(const FirstUse& use) {
    // Screen programs are named from the data folder, others from materials/ unless they already
    // say so. "shaders/mist" becomes materials/shaders/mist.glsl, and "features/window_fx/lens" on
    // the screen stays features/window_fx/lens.glsl.
    const bool whole = use.on_screen || use.program.starts_with("materials/");
    return (whole ? "" : "materials/") + use.program + ".glsl";
}

}  // namespace

TEST(FirstUses, StillFitTheirPrograms) {
    for (const FirstUse& use : listed()) {
        SCOPED_TRACE(use.line());
        const std::string text = text_of(file_of(use));
        ProgramError error;
        auto source = parse_program(text, error);
        // A program that is like another is parsed again with the other's text put before its own.
        if (source && !source->like.empty())
            source = parse_program(text_of("materials/" + source->like + ".glsl") + text, error);
        ASSERT_TRUE(source) << error.text;
        // These uses are expected to list no pictures at all; a shadow has them only together with
        // USE_CUT_OUT.
        const bool reads_none =
            use.use & USE_BARE || (use.use & USE_SHADOW && !(use.use & USE_CUT_OUT));
        const auto own =
            std::ranges::count(source->parameters, ParameterType::TEXTURE, &ProgramParameter::type);
        // A use on the screen has one picture more than the program's own textures: two textures
        // make three.
        EXPECT_EQ(std::ssize(use.pictures), reads_none ? 0 : own + use.on_screen);
    }
}

// A new program is first used in the middle of the game, where its making is felt.
TEST(FirstUses, NameEveryProgramThatPlayersSee) {
    std::set<std::string> known{
        // What others are put together from,
        "materials/frame.glsl", "materials/light.glsl", "materials/vertex.glsl",
        "materials/vertex_main.glsl", "materials/surface_main.glsl",
        "materials/shaders/outdoors.glsl",
        // what stands in for a missing model,
        "materials/features/tea/flower_card.glsl",
        // and what only developers see.
        "materials/shaders/mist.glsl", "materials/shaders/glass_ball.glsl",
        "materials/shaders/toon_double.glsl", "materials/features/back_portal/picture.glsl",
        "materials/features/entry/mouth_glow.glsl", "features/entry/entry_glow.glsl",
        "features/window_fx/lens.glsl"};
    for (const FirstUse& use : listed())
        known.insert(file_of(use));
    for (const auto& found : std::filesystem::recursive_directory_iterator(data_path(""))) {
        // Made relative to the data folder, so that it compares with the names from file_of().
        const std::string file = found.path().lexically_relative(data_path(""));
        const bool counts = file.ends_with(".glsl") && !file.starts_with("materials/post/") &&
                            !file.starts_with("materials/parts/");
        EXPECT_TRUE(!counts || known.contains(file))
            << file << " is missing in first_uses.txt: play with --note-first-uses";
    }
}
