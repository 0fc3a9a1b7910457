#include "features/at_window/weather_doll.h"

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "features/gameplay/gameplay.h"
#include "features/shop/shop_service.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/tree/scene_tree.h"
#include "scenes/main_scene.h"
#include "sky/sky_clock.h"

TEST(WeatherDoll, BringsItsWeatherAndKeepsTheWish) {
    const Arguments before = arguments();
    Arguments given = before;
    given.tool_run = true;
    given.user = {"--qa", "--gameplay-qa"};
    set_arguments(given);
    Clock::start({.by_frames = true, .set_start = true, .start_unix = 1780200000.0});
    Files().remove_all(user_path("profiles/qa"));
    for (const bool first : {true, false}) {
        SceneTree tree;
        tree.root().make<CanvasStage>("CanvasStage");
        tree.resize({1600, 900}, {1600, 900});
        Node& room = tree.root().add(make_main_scene());
        const auto pass = [&](float seconds) {
            for (float left = seconds; left > 0.0f; left -= 0.05f) {
                Clock::advance(0.05);
                tree.frame(0.05);
            }
        };
        pass(1.0f);
        auto& doll = *room.find<WeatherDoll>("WeatherDoll");
        const auto& sky = *room.find<SkyClock>("SkyClock");
        if (first) {
            GameSession& session = *room.find<GameSession>("GameSession");
            Json inventory = session.section("inventory");
            inventory.set("weather_doll", Json::object({{"owned", true}, {"displayed", true}}));
            ASSERT_TRUE(session.commit_sections({{"inventory", inventory}})) << session.last_error;
            pass(1.5f);
            ASSERT_TRUE(doll.visible());
            doll.tap();
            EXPECT_EQ(sky.current_weather(), Weather::CLEAR_SKY);
            doll.tap();
            EXPECT_EQ(doll.current_wish(), "rain");
            pass(4.0f);
        }
        EXPECT_EQ(sky.state().weather, Weather::RAIN) << (first ? "it came" : "it is still there");
        EXPECT_EQ(sky.state().weather_k, 1.0f);
    }
    Clock::start({});
    set_arguments(before);
}
