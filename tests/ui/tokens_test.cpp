/*
 * Checks how sizes, safe edges and borders follow from the screen. Tokens reads both the device's
 * screen and the tree's size, so a test first sets the two together with show(), and then changes
 * the edges or the kind of system where it needs to.
 */
#include "ui/tokens.h"

#include <gtest/gtest.h>

#include "platform/device/device.h"
#include "platform/device/system_info.h"
#include "platform/tree/scene_tree.h"

namespace {

class TokensTest : public testing::Test {
protected:
    // Starts from a fresh Screen, which drops unsafe edges set before; set_unsafe() therefore has
    // to come after it.
    void show(Vec2 window, float scale, Vec2 content) {
        Screen screen;
        screen.window = window;
        screen.scale = scale;
        screen.content = content;
        device().set_screen(screen);
        tree.resize(content, window);
    }
    void be(SystemInfo::Kind kind) {
        // Copies what is there, so that nothing but the kind changes.
        SystemInfo other = system_info();
        other.kind = kind;
        set_system_info(other);
    }
    void set_unsafe(const Screen::Edges& edges) {
        Screen screen = device().screen();
        screen.unsafe = edges;
        device().set_screen(screen);
    }

    SceneTree tree;
    Node& node = tree.root();
};

}  // namespace

TEST_F(TokensTest, APointIsAsLargeOnEveryScreen) {
    struct Case {
        Vec2 window;
        float device_scale;
        Vec2 content;
        float ten_points;
        bool regular;
    };
    // Ten points are 10 x scale in window pixels, then brought to the content's units: 30 x 640 /
    // 900 = 21.33. Whether a screen is regular goes by its width in points: 390 is not, 768 is.
    const Case cases[] = {
        {{400, 900}, 3.0f, {400, 900}, 30.0f, false},
        {{400, 900}, 3.0f, {284, 640}, 21.33f, false},
        {{1170, 2532}, 3.0f, {1170, 2532}, 30.0f, false},  // 390 points wide
        {{1536, 2048}, 2.0f, {1536, 2048}, 20.0f, true},   // 768
        {{800, 600}, 0.5f, {800, 600}, 10.0f, true},       // less than one counts as one
    };
    for (const Case& c : cases) {
        show(c.window, c.device_scale, c.content);
        EXPECT_NEAR(Tokens::pt(node, 10), c.ten_points, 0.01f) << c.window.x;
        EXPECT_EQ(Tokens::regular(node), c.regular) << c.window.x;
    }
    EXPECT_FLOAT_EQ(Tokens::android_scale(480), 3.0f);
    // 480 / 160 is 3; 60 / 160 would be less than one and is held at 1.
    EXPECT_FLOAT_EQ(Tokens::android_scale(60), 1.0f);
}

TEST_F(TokensTest, OnlyPhonesKeepClearOfTheirEdgesAndNeverByLessThanNothing) {
    show({1000, 2000}, 2.0f, {500, 1000});
    set_unsafe({-20, 100, 0, 60});
    be(SystemInfo::Kind::LINUX);
    EXPECT_EQ(Tokens::safe_insets(node), Sides{});
    be(SystemInfo::Kind::IOS);
    // The content is half the window's size, so 100 becomes 50 and 60 becomes 30, while -20 is
    // held at 0. The outer brackets keep the macro from splitting the value at its commas.
    EXPECT_EQ(Tokens::safe_insets(node), (Sides{0, 50, 0, 30}));
}

TEST_F(TokensTest, BordersAreWholeUnitsAndNeverVanish) {
    show({400, 900}, 1.0f, {400, 900});
    EXPECT_FLOAT_EQ(Tokens::button_style(node, Tokens::Kind::primary).border.left, 2.0f);
    EXPECT_FLOAT_EQ(Tokens::button_style(node, Tokens::Kind::glass).border.left, 1.0f);
}
