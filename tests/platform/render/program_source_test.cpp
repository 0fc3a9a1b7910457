/*
 * Parses small program texts and checks what comes out: the layout of the parameter block, the
 * pace at which a picture must be drawn again, and the line number in an error. The texts are
 * written inline, and no window is opened.
 */
#include "platform/render/program_source.h"

#include <gtest/gtest.h>

TEST(ProgramSource, PacksWhatAMaterialSetsAndIgnoresTheRest) {
    ProgramError error;
    const auto source = parse_program(
        "draw alpha both_faces\n"
        "param vec3 wind = 1 0 0\n"
        "param float gust = .5   // shares the vector's last place\n"
        "param color tint = #ff8000\n"
        "param color shade = .5 .5 .5 per tint\n"
        "param texture mask\n"
        "param vec4[2] drops\n"
        "void surface(inout Surface s) {}\n",
        error);
    ASSERT_TRUE(source) << error.text;
    Material material("x");
    material.set("gust", 0.25f);
    material.set("tint", Color{1.0f, 0.5f, 0.5f});
    material.set("shade", Color{0.5f, 0.4f, 0.25f});
    material.set("drops", std::vector<Vec4>{{1, 2, 3, 4}, {5, 6, 7, 8}, {9, 9, 9, 9}});
    material.set("unknown", 3.0f);
    std::vector<float> block;
    // The 20 floats are wind and gust in 0 to 3, tint from 4, shade from 8 and two drops from 12.
    // The texture takes no place, wind keeps its default, and the third drop and the unknown name
    // are dropped.
    source->pack(material.parameters(), block);
    ASSERT_EQ(block.size(), 20u);
    EXPECT_EQ(std::vector(block.begin(), block.begin() + 4), (std::vector<float>{1, 0, 0, 0.25f}));
    EXPECT_NEAR(block[5], 0.214f, 0.001f);  // linear
    // Shade is divided by tint before any change to linear: green is 0.4 / 0.5 = 0.8.
    EXPECT_NEAR(block[9], 0.8f, 0.001f);    // a share, as authored
    EXPECT_EQ(block[19], 8.0f);
    EXPECT_EQ(source->state_for(material).blend, Blend::ALPHA);
    EXPECT_TRUE(source->has_surface);
}

TEST(ProgramSource, MovesOnAtItsOwnPace) {
    // Counts the moves in ten seconds cut into 100 steps; the member pointer picks which of the
    // two paces is asked.
    const auto steps = [](const char* text, ProgramPace ProgramSource::* pace) {
        ProgramError error;
        const auto source = parse_program(text, error);
        int count = 0;
        for (int tenth = 1; source && tenth <= 100; ++tenth)
            count += ((*source).*pace)
                         .moves(static_cast<float>(tenth - 1) / 10.0f,
                                static_cast<float>(tenth) / 10.0f);
        return count;
    };
    const char *still = "pace 5\n", *usual = "float t = seconds();\n",
               *slow = "pace 5 .5\nfloat t = seconds();\n";
    // A text that never reads seconds() has nothing to move, whatever its pace. One without a pace
    // moves at every step, and "pace 5 .5" gives 5 * 10 = 50 moves for the picture and 0.5 * 10 =
    // 5 for shadows.
    EXPECT_EQ(steps(still, &ProgramSource::pace), 0);
    EXPECT_EQ(steps(usual, &ProgramSource::pace), 100);
    EXPECT_EQ(steps(slow, &ProgramSource::pace), 50);
    EXPECT_EQ(steps(slow, &ProgramSource::shadow_pace), 5);
}

TEST(ProgramSource, NamesTheLineThatItDoesNotUnderstand) {
    for (const char* line : {"param colour tint", "param float", "draw sideways",
                             "param float a = 1 as hat", "pace slowly"}) {
        ProgramError error;
        // The empty line and the remark count as lines, so the wrong one is the third.
        EXPECT_FALSE(parse_program(std::string("\n// fine\n") + line, error)) << line;
        EXPECT_EQ(error.line, 3) << line;
    }
}
