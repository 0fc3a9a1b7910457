/*
 * Checks where a shadow map changes between two calls of follow, using a flat sheet moved by whole
 * texels. Each call is compared with the one before, so the order of moves matters: a resting
 * sheet changes nothing, and one that came or went changes all it shades.
 */
#include "platform/render/shadow_rim.h"

#include <gtest/gtest.h>

// A square sheet, 100 texels wide, that throws its shadow down a map.
class SheetsShadow : public testing::Test {
protected:
    static constexpr int MAP = 512, SOFT = 8;
    // The map spans -1 to 1, so a texel is 2 / 512.
    static constexpr float TEXEL = 2.0f / MAP;

    void move_to(float x, float depth = 0.0f) {
        const float left = x * TEXEL, half = 50 * TEXEL;
        const ShadowRim::Shape sheet{triangles,
                                     {{left - half, -half, depth},
                                      {left + half, -half, depth},
                                      {left + half, half, depth},
                                      {left - half, half, depth}}};
        rim.follow(MAP, SOFT, {&sheet, 1});
    }
    bool changes(float x, float depth) const {
        return rim.falls_on(Box::around({x * TEXEL, 0, depth}, Vec3::all(TEXEL)));
    }

    const std::vector<std::uint32_t> triangles{0, 1, 2, 0, 2, 3};
    ShadowRim rim;
};

TEST_F(SheetsShadow, ChangesOnlyAlongItsRimAndWhereTheSheetIs) {
    move_to(0);
    EXPECT_TRUE(changes(0, 0.5f)) << "it has come";
    move_to(0);
    EXPECT_FALSE(changes(50, 0.5f)) << "it rests";
    move_to(1, 0.1f);
    // The sheet went from -50..50 to -49..51 and from depth 0 to 0.1. Places within about SOFT
    // texels of an edge change: 57 is 6 away, 62 is 11. The middle stays shaded at 0.5, but 0.05
    // lies between the two depths, and -0.2 is in front of both.
    constexpr struct {
        float x, depth;
        bool changes;
    } PLACES[]{{0, 0.5f, false},  {-35, 0.5f, false}, {-47, 0.5f, true},
               {-56, 0.5f, true}, {-62, 0.5f, false}, {57, 0.5f, true},
               {62, 0.5f, false}, {0, 0.05f, true},   {50, -0.2f, false}};
    for (const auto& place : PLACES)
        EXPECT_EQ(changes(place.x, place.depth), place.changes) << place.x << " " << place.depth;
    rim.follow(MAP, SOFT, {});
    EXPECT_TRUE(changes(0, 0.5f)) << "it has gone";
    rim.follow(MAP, SOFT, {});
    EXPECT_FALSE(changes(0, 0.5f));
    EXPECT_TRUE(rim.where().empty());
}

TEST_F(SheetsShadow, IsUnknownWhileTheLampCutsTheSheet) {
    // Two corners lie at depth -2, outside the -1 to 1 of the map, so the outline cannot be told
    // and even a place 200 texels away counts as changed. Two known shapes in a row are needed
    // before it is ruled out again.
    const ShadowRim::Shape slanted{triangles,
                                   {{-0.1f, 0, 0}, {0.1f, 0, 0}, {0.1f, 0.1f, -2}, {0, 0.1f, -2}}};
    rim.follow(MAP, SOFT, {&slanted, 1});
    EXPECT_TRUE(changes(200, 0.5f));
    move_to(0);
    EXPECT_TRUE(changes(200, 0.5f)) << "what it was before is not known";
    move_to(1);
    EXPECT_FALSE(changes(200, 0.5f));
}
