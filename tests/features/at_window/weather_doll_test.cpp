/*
 * Taps the weather doll in a played room and checks that the wished weather comes and outlives a
 * restart, and that its words fit into an upright picture. The doll has to be owned, and the room
 * run on, before it is looked for and tapped.
 */
#include "features/at_window/weather_doll.h"

#include <gtest/gtest.h>

#include "platform/canvas/world_text.h"
#include "platform/space/space_world.h"
#include "sky/sky_clock.h"
#include "support/played_room.h"

class DollTest : public testing::Test, protected PlayedRoom {
protected:
    DollTest()
        : PlayedRoom({.switches = {"--qa", "--gameplay-qa", "--portrait"},
                      .tool_run = true,
                      .frame_s = 0.05,
                      .start_unix = 1780200000}) {}
};

TEST_F(DollTest, BringsItsWeatherAndKeepsTheWish) {
    run(1.0);
    own("weather_doll");
    run(1.5);
    auto& doll = *room->find<WeatherDoll>("WeatherDoll");
    ASSERT_TRUE(doll.visible());
    doll.tap();
    EXPECT_EQ(room->find<SkyClock>("SkyClock")->current_weather(), Weather::CLEAR_SKY);
    doll.tap();
    EXPECT_EQ(doll.current_wish(), "rain");
    run(4.0);
    // The sky is fetched anew in each round, since a reference from before the reopening could
    // belong to the former room.
    for (const bool reopened : {false, true}) {
        if (reopened)
            open_again();
        const SkyState& sky = room->find<SkyClock>("SkyClock")->state();
        EXPECT_EQ(sky.weather, Weather::RAIN) << (reopened ? "it is still there" : "it came");
        EXPECT_EQ(sky.weather_k, 1.0f);
    }
}

TEST_F(DollTest, SpeaksWithinAnUprightPicture) {
    run(1.0);
    own("weather_doll");
    run(1.5);
    auto& doll = *room->find<WeatherDoll>("WeatherDoll");
    doll.tap();
    run(0.5);
    const auto& words = *doll.first_below<WorldText>();
    // Half the width of the words along the camera's right axis: a text 0.6 wide gives 0.3 to
    // either side, and both ends must land on the screen.
    const Vec3 aside = SpaceWorld::main(*tree).camera()->global_transform().basis.x *
                       (words.mesh()->bounds().size().x * 0.5f);
    EXPECT_GE(on_screen(words.global_position() - aside).x, 0.0f);
    EXPECT_LE(on_screen(words.global_position() + aside).x, tree->content_size().x);
}
