#include "features/at_window/weather_doll.h"

#include <gtest/gtest.h>

#include "sky/sky_clock.h"
#include "support/played_room.h"

class DollTest : public testing::Test, protected PlayedRoom {
protected:
    DollTest() : PlayedRoom({.tool_run = true, .frame_s = 0.05, .start_unix = 1780200000}) {}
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
    for (const bool reopened : {false, true}) {
        if (reopened)
            open_again();
        const SkyState& sky = room->find<SkyClock>("SkyClock")->state();
        EXPECT_EQ(sky.weather, Weather::RAIN) << (reopened ? "it is still there" : "it came");
        EXPECT_EQ(sky.weather_k, 1.0f);
    }
}
