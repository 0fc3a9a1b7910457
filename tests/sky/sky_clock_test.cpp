/*
 * Checks which phase and weather the sky clock shows at a given time, and how the outside follows
 * it. The tests set the process's clock to a chosen local time, put a sky clock into a fresh tree
 * and let time pass in small steps, so nothing depends on the real hour. The weather comes from a
 * calendar of fixed draws, which story days, wishes and manual settings overrule. The later tests
 * add the vista, the atmosphere, the profile and the calm air around it.
 */
#include "sky/sky_clock.h"

#include <cmath>
#include <map>

#include <gtest/gtest.h>

#include "core/game_session.h"
#include "platform/device/clock.h"
#include "platform/device/folders.h"
#include "platform/tree/scene_tree.h"
#include "sky/atmosphere.h"
#include "sky/outside_vista.h"
#include "sky/outside_weather.h"
#include "sky/room_environment.h"
#include "sky/story_calendar.h"

namespace {

struct Story final : Node, StoryCalendar {
    [[nodiscard]] int content_day_today() const override { return day; }
    int day = 1;
};

// A room whose clocks move only when asked.
class SkyClockTest : public testing::Test {
protected:
    // Starts the clock at this local time in a zone 480 minutes, or eight hours, ahead of UTC, and
    // adds the sky clock after that. Both uses of 480 must agree, or the room would show another
    // hour.
    SkyClock& open_at(const DateTime& local) {
        Clock::start({.by_frames = true,
                      .set_start = true,
                      .start_unix = unix_time_of(local, 480),
                      .set_zone = true,
                      .zone_minutes = 480});
        return tree.root().add(std::make_unique<SkyClock>());
    }
    // Moves the clock before each frame, so that the frame sees the new time. Whole quarters of a
    // second pass: 0.3 becomes two steps, or 0.5 s.
    void pass(double seconds) {
        for (double left = seconds; left > 0.0; left -= 0.25) {
            Clock::advance(0.25);
            tree.frame(0.25);
        }
    }
    // A slot that is dry by rule, for weather that comes from elsewhere.
    static DateTime clear_noon(const SkyClock& sky) {
        // A day has eight slots of three hours, so 12:30 lies in slot 4.
        for (int day = 1; day < 30; ++day) {
            if (sky.rule_weather({{2026, 6, day}, 4}) == Weather::CLEAR_SKY)
                return {2026, 6, day, 12, 30};
        }
        return {};
    }

    SceneTree tree;
};

}  // namespace

TEST_F(SkyClockTest, PhasesFadeIntoEachOther) {
    using enum DayPhase;
    // The fade from day to dusk takes ten minutes around 17:30: at 17:27 two of them are gone, so
    // k is 0.2. From one half on, the new phase gives the name. A settled phase stands on both
    // sides with k at 0.
    constexpr struct {
        DateTime at;
        DayPhase from, to;
        float k;
        DayPhase name;
    } CASES[]{
        {{2026, 5, 31, 17, 24}, DAY, DAY, 0.0f, DAY},
        {{2026, 5, 31, 17, 27}, DAY, DUSK, 0.2f, DAY},
        {{2026, 5, 31, 17, 30}, DAY, DUSK, 0.5f, DUSK},
        {{2026, 5, 31, 17, 36}, DUSK, DUSK, 0.0f, DUSK},
        {{2026, 5, 31, 0, 0}, NIGHT, NIGHT, 0.0f, NIGHT},
        {{2026, 5, 31, 23, 59}, NIGHT, NIGHT, 0.0f, NIGHT},
    };
    for (const auto& c : CASES) {
        SCOPED_TRACE(c.at.hour * 100 + c.at.minute);
        SkyClock& sky = open_at(c.at);
        EXPECT_EQ(sky.state().time_from, c.from);
        EXPECT_EQ(sky.state().time_to, c.to);
        EXPECT_FLOAT_EQ(sky.state().time_k, c.k);
        EXPECT_EQ(sky.state().time, c.name);
        tree.root().take(sky);
    }
}

TEST_F(SkyClockTest, TheRoomsOffsetMovesTheDateAndItsWeatherToo) {
    SkyClock& sky = open_at({2026, 12, 31, 23, 30});
    // 23:30 and 60 minutes make 0:30 on the next day, so the weather must come from slot 0 of 1
    // January 2027.
    sky.room_time_offset_minutes = 60;
    EXPECT_DOUBLE_EQ(sky.room_minutes(), 30.0);
    // Another seed gives other draws: one of them tells the two days apart.
    for (sky.save_seed = 0; sky.save_seed < 20; ++sky.save_seed)
        EXPECT_EQ(sky.current_weather(), sky.rule_weather({{2027, 1, 1}, 0}));
}

TEST_F(SkyClockTest, ItRainsAboutAQuarterOfTheTimeAndNeverSnowsInSummer) {
    const SkyClock sky;
    std::map<Weather, int> summer, winter;
    // Every month has 28 days, February too. With eight slots a day that makes 28 * 6 * 8 = 1344
    // draws for the summer and 28 * 3 * 8 = 672 for the winter, the divisors below.
    for (int day = 1; day <= 28; ++day) {
        for (const int month : {4, 5, 6, 7, 8, 9}) {
            for (const Weather weather : sky.day_forecast({2026, month, day}))
                ++summer[weather];
        }
        for (const int month : {12, 1, 2}) {
            for (const Weather weather : sky.day_forecast({2026, month, day}))
                ++winter[weather];
        }
    }
    EXPECT_EQ(summer[Weather::SNOW], 0);
    EXPECT_NEAR(summer[Weather::RAIN] / 1344.0, 0.22, 0.05);
    EXPECT_NEAR(winter[Weather::SNOW] / 672.0, 0.2, 0.05);
    EXPECT_EQ(SkyClock::previous_slot({{2026, 1, 1}, 0}).date, (SkyClock::Date{2025, 12, 31}));
}

// Each slot by the first letter of its weather. Whoever changes one changes a day that players have
// lived or read of: a new weather comes with a new period.
TEST_F(SkyClockTest, DaysThatPlayersKnowStayAsTheyWere) {
    constexpr struct {
        SkyClock::Date day;
        std::string_view weathers;
    } DAYS[]{{{2026, 12, 24}, "csoocscr"}, {{2027, 1, 1}, "coocsccc"},  {{2027, 1, 2}, "crsccrsc"},
             {{2027, 2, 14}, "cccococc"},  {{2027, 5, 31}, "coocrccr"}, {{2027, 8, 7}, "ooccoorr"}};
    for (const auto& [day, weathers] : DAYS) {
        std::string drawn;
        // The slots come in order from midnight: "csoocscr" is clear until 3:00, then snowy until
        // 6:00.
        for (const Weather weather : SkyClock().day_forecast(day))
            drawn += name_of(weather).front();
        EXPECT_EQ(drawn, weathers) << day.month << "/" << day.day;
    }
}

TEST_F(SkyClockTest, AWishFadesInQuicklyAndGoesSlowly) {
    SkyClock& sky = open_at(clear_noon({}));
    ASSERT_EQ(sky.state().weather, Weather::CLEAR_SKY);
    sky.set_wish(Weather::RAIN);
    // A wish needs about three seconds: half of it is there after 1.5 and all of it after 3.25.
    pass(1.5);
    EXPECT_NEAR(sky.state().weather_k, 0.5f, 0.1f);
    pass(1.75);
    EXPECT_EQ(sky.state().weather, Weather::RAIN);
    EXPECT_FLOAT_EQ(sky.state().weather_k, 1.0f);

    sky.set_wish({});
    // Without the wish the calendar's weather comes back in about two minutes, so 60 seconds are
    // half the way.
    pass(60.0);
    EXPECT_EQ(sky.state().weather_to, Weather::CLEAR_SKY);
    EXPECT_NEAR(sky.state().weather_k, 0.5f, 0.01f);

    // The sky is already on its way to clear, so this wish keeps the k of 0.5 and only quickens
    // the rest, which is done within two seconds.
    sky.set_wish(Weather::CLEAR_SKY);
    EXPECT_NEAR(sky.state().weather_k, 0.5f, 0.01f) << "the same is only hastened";
    pass(2.0);
    EXPECT_FLOAT_EQ(sky.state().weather_k, 1.0f);
    sky.set_wish({});
    EXPECT_FLOAT_EQ(sky.state().weather_k, 1.0f) << "what has come does not go and come again";
}

// As when the hand of the room's clock runs through a whole day.
TEST_F(SkyClockTest, AWeatherThatHasHardlyBegunIsNeverSeen) {
    SkyClock& sky = open_at(clear_noon({}));
    sky.set_wish(Weather::SNOW);
    sky.set_wish(Weather::RAIN);
    EXPECT_EQ(sky.state().weather_from, Weather::CLEAR_SKY);
    // One second of rain is about a third of the fade. Taking the wish back swaps its two ends, so
    // k becomes 1 - 0.33 = 0.67 and the picture does not jump.
    pass(1.0);
    sky.set_wish({});
    EXPECT_EQ(sky.state().weather, Weather::CLEAR_SKY);
    EXPECT_NEAR(sky.state().weather_k, 0.67f, 0.1f) << "it turns back on its way";
}

TEST_F(SkyClockTest, WhoeverStandsHigherDecides) {
    auto& story = tree.root().make<Story>("DialogueDirector");
    SkyClock& sky = open_at({2026, 6, 10, 12});
    // From the calendar up: each overrules the one before.
    const SkyClock::Date other{2026, 1, 5};
    sky.set_preview(5.0 * 60.0, other);
    EXPECT_EQ(sky.current_weather(), sky.rule_weather({other, 1}));
    story.day = 4;
    EXPECT_EQ(sky.current_weather(), Weather::CLEAR_SKY);
    story.day = 5;
    EXPECT_EQ(sky.current_weather(), Weather::CLEAR_SKY) << "the rest of the day stays sunny";
    sky.set_wish(Weather::SNOW);
    EXPECT_EQ(sky.current_weather(), Weather::SNOW);
    sky.set_manual(DayPhase::NIGHT, Weather::RAIN);
    EXPECT_EQ(sky.current_weather(), Weather::RAIN);
    EXPECT_EQ(sky.state().time, DayPhase::NIGHT);
}

TEST_F(SkyClockTest, ADevelopersHourStandsStill) {
    // The arguments hold for the whole process, so the old ones are put back at the end for the
    // tests that follow.
    const Arguments before = arguments();
    for (const auto& [word, minutes] : {std::pair("7:30", 450.0), {"7", 420.0}, {"soon", 0.0}}) {
        Arguments given = before;
        given.user = {std::string("--clock=") + word};
        set_arguments(given);
        SkyClock& sky = open_at({2026, 6, 10, 12});
        pass(60.0);
        EXPECT_EQ(sky.room_minutes(), minutes) << word;
        tree.root().take(sky);
    }
    set_arguments(before);
}

TEST_F(SkyClockTest, TheOutsideEasesAfterTheClockAndKeepsAPick) {
    auto& outside = tree.root().add(std::make_unique<OutsideVista>());
    tree.root().add(std::make_unique<Atmosphere>());
    Clock::start({.by_frames = true});
    tree.frame(0.1);  // makes the clock
    auto* sky = tree.root().find<SkyClock>("SkyClock");
    ASSERT_NE(sky, nullptr);

    outside.set_weather("a storm of frogs", true);
    EXPECT_EQ(outside.picked(), nullptr);
    outside.set_weather("RAIN_night", true);
    EXPECT_EQ(outside.weather_preset(), "Rain");
    EXPECT_FLOAT_EQ(outside.weather_mix().z, 1.0f);
    EXPECT_FLOAT_EQ(outside.night_amount(), 1.0f);

    outside.set_weather("sunny");
    pass(4.0);
    EXPECT_LT(outside.weather_mix().z, 0.4f);
    EXPECT_GT(outside.weather_mix().z, 0.0f);
    pass(10.0);
    EXPECT_NEAR(outside.daylight(), 1.0f, 0.01f);
}

TEST_F(SkyClockTest, ComingBackAfterHoursShowsThatHourAtOnce) {
    const SkyClock rules;
    SkyClock::Date day{2026, 6, 1};
    // Looks for a day in June that is clear at 17:00, in slot 17 / 3 = 5, and rainy at 22:00, in
    // slot 7. The test stops if there is none up to the 30th.
    while (rules.rule_weather({day, 17 / SkyClock::SLOT_HOURS}) != Weather::CLEAR_SKY ||
           rules.rule_weather({day, 22 / SkyClock::SLOT_HOURS}) != Weather::RAIN)
        ASSERT_LT(++day.day, 31);
    auto& outside = tree.root().add(std::make_unique<OutsideVista>());
    auto& atmosphere = tree.root().add(std::make_unique<Atmosphere>());
    Clock::start({.by_frames = true,
                  .set_start = true,
                  .start_unix = unix_time_of({day.year, day.month, day.day, 17}, 480),
                  .set_zone = true,
                  .zone_minutes = 480});
    pass(1.0);
    const SkyClock& sky = *tree.root().find<SkyClock>("SkyClock");
    ASSERT_EQ(sky.state().weather, Weather::CLEAR_SKY);

    Clock::advance(5 * 3600.0);  // a computer that slept tells nobody
    // These two frames are far too short for the usual easing, so the sky, the vista and the
    // atmosphere must have leapt to 22:00.
    pass(0.3);
    EXPECT_EQ(sky.state(), SkyState::settled(DayPhase::NIGHT, Weather::RAIN));
    EXPECT_FLOAT_EQ(outside.night_amount(), 1.0f);
    EXPECT_FLOAT_EQ(outside.weather_mix().z, 1.0f);
    EXPECT_NEAR(atmosphere.sun_minutes(), 22 * 60.0, 1.0);
}

TEST_F(SkyClockTest, TheProfileKeepsHowFarTheRoomGoesAhead) {
    SkyClock& sky = open_at({2026, 6, 10, 12});
    auto& session = tree.root().make<GameSession>("GameSession");
    session.initialize(user_path("sky_clock/profile.json"));
    Json metadata = session.section("metadata");
    metadata.set("weather_override", Json::object({{"kind", "rain"}, {"until", 0}}));
    ASSERT_TRUE(session.commit_sections({{"metadata", metadata}}));
    auto& gameplay = tree.root().make<Node>("Gameplay");
    auto& room = gameplay.make<RoomEnvironment>("RoomEnvironment");
    room.bind(gameplay);
    EXPECT_FALSE(session.view("metadata").contains("weather_override"));

    // 1441 is one minute more than a day has, and is refused.
    EXPECT_FALSE(room.set_room_time_offset_minutes(1441));
    EXPECT_TRUE(room.set_room_time_offset_minutes(-60));
    EXPECT_NEAR(sky.room_minutes(), 11 * 60.0, 0.1);
    EXPECT_TRUE(room.reset_room_time());
    EXPECT_NEAR(sky.room_minutes(), 12 * 60.0, 0.1);
}

TEST_F(SkyClockTest, WhoWorksCalmsTheWindWithoutAJump) {
    Clock::start({.by_frames = true});
    Clock::advance(100.0);
    const double step = 0.21;
    // The air's time begins anew after a while. The remainder takes the short way round, so a new
    // beginning between two readings does not look like a huge leap backwards.
    const auto passed = [before = air_seconds()] {  // on the air's round hour
        return std::remainder(air_seconds() - before, AIR_BEGINS_ANEW_S);
    };
    {
        // While this object lives the air runs at half speed, 5 seconds in 10. Neither its making
        // nor its end may shift the air's time, so each is followed by a check before the clock
        // moves on. The last 10 seconds count in full again: 5 + 10 = 15.
        const CalmAir calm;
        EXPECT_NEAR(passed(), 0.0, step);
        Clock::advance(10.0);
        EXPECT_NEAR(passed(), 5.0, step);
    }
    EXPECT_NEAR(passed(), 5.0, step);
    Clock::advance(10.0);
    EXPECT_NEAR(passed(), 15.0, step);
}
