/*
 * Checks how a phase, a weather and a minute of the day become one look for room, paint and sky.
 * Three tests ask the shared presets alone, and one builds its own from a damaged copy of the data
 * and holds it against the shared ones. A look is composed either from a settled phase and weather
 * or from a sky state that is on its way between two phases.
 */
#include "sky/presets.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/base/log.h"
#include "platform/device/folders.h"
#include "sky/sky_clock.h"

using testing::HasSubstr;

namespace {

// Minutes since midnight: 750 is 12:30.
constexpr double NOON = 750.0, MIDNIGHT = 0.0;

float number(const ParameterGroup& group, const char* name) {
    const Parameter* value = value_of(group, name);
    return value ? std::get<float>(*value) : -1.0f;
}

}  // namespace

TEST(Presets, KnowWhatEachHourAndWeatherDoesToTheRoom) {
    const Presets& presets = Presets::shared();
    // The minute counts within a phase as well: a clear night has an ambient of 0.15 at 20:31
    // (1231) and of 0.09 at midnight. The lamp goes by the weather too: at noon it burns in rain
    // but not under an overcast sky.
    const struct {
        DayPhase time;
        Weather weather;
        double minutes;
        float ambient, spill;
        bool lamp;
    } cases[]{
        {DayPhase::DAY, Weather::CLEAR_SKY, NOON, 0.42f, 0.6f, false},
        {DayPhase::DAY, Weather::RAIN, NOON, 0.42f, 0.0f, true},
        {DayPhase::DAY, Weather::OVERCAST, NOON, 0.42f, 0.0f, false},
        {DayPhase::DAY, Weather::RAIN, 960.0, 0.42f, 0.0f, true},
        {DayPhase::DUSK, Weather::CLEAR_SKY, 1080.0, 0.26f, 0.8f, true},
        {DayPhase::DUSK, Weather::RAIN, 1080.0, 0.31135f, 0.28f, true},
        {DayPhase::DUSK, Weather::OVERCAST, 1080.0, 0.3095f, 0.28f, false},
        {DayPhase::EVENING, Weather::CLEAR_SKY, 1185.0, 0.24f, 0.0f, true},
        {DayPhase::NIGHT, Weather::CLEAR_SKY, 1231.0, 0.15f, 0.0f, true},
        {DayPhase::NIGHT, Weather::CLEAR_SKY, MIDNIGHT, 0.09f, 0.0f, true},
        {DayPhase::NIGHT, Weather::SNOW, MIDNIGHT, 0.14f, 0.0f, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(name_of(c.time)) + " " + std::string(name_of(c.weather)));
        const Look look = presets.compose(c.time, c.weather, c.minutes);
        EXPECT_NEAR(look.room.ambient, c.ambient, 2e-3f);
        EXPECT_NEAR(look.room.spill, c.spill, 1e-3f);
        EXPECT_EQ(look.room.lamp, c.lamp);
    }
}

// The sky of a new weather is made bit by bit, and the app runs meanwhile.
TEST(Presets, NameWhatIsMissingAndLookOvercastThere) {
    Json file = read_data("features/sky/looks.json");
    file.edit("looks").edit("Rain").edit("sky").erase("zenith");
    file.edit("clouded_day").erase("snow");
    std::string told;
    // The presets report their gaps while they are built, so the hook must be there before them.
    // It writes into `told` by reference and is taken off as soon as they stand.
    const int hook = add_log_hook([&](const LogEntry& entry) { told += entry.text + "\n"; });
    const Presets presets(file);
    remove_log_hook(hook);
    EXPECT_THAT(told, HasSubstr("Rain has no zenith"));
    EXPECT_THAT(told, HasSubstr("no day for snow"));
    const auto zenith = [](const Presets& of, Weather weather) {
        return std::get<Color>(*value_of(of.compose(DayPhase::DAY, weather, NOON).sky, "zenith"));
    };
    const Color overcast = zenith(Presets::shared(), Weather::OVERCAST);
    EXPECT_EQ(zenith(presets, Weather::RAIN), overcast);
    EXPECT_EQ(zenith(presets, Weather::SNOW), overcast);
}

// Nobody may see a leap: not at a phase's border, not at midnight, not in between.
TEST(Presets, FlowFromMinuteToMinuteAllDay) {
    const Presets& presets = Presets::shared();
    const auto at = [&](double minutes, Weather weather) {
        const auto blend = SkyClock::phase_blend(minutes);
        SkyState state = SkyState::settled(blend.from, weather);
        state.time_to = blend.to;
        state.time_k = static_cast<float>(blend.k);
        return presets.compose(state, minutes);
    };
    for (const Weather weather : ALL_WEATHERS) {
        // Begins with the last half minute of the day, so that the first step, from 1439.5 to 0,
        // crosses midnight. The limits hold for one step of half a minute: a clear day's ambient
        // of 0.42 needs at least eleven steps down to the 0.26 of dusk.
        Look last = at(1439.5, weather);
        for (double minutes = 0.0; minutes < 1440.0; minutes += 0.5) {
            const Look look = at(minutes, weather);
            ASSERT_NEAR(look.room.ambient, last.room.ambient, 0.015f) << minutes;
            ASSERT_NEAR(look.paint.light.sky.x, last.paint.light.sky.x, 0.02f) << minutes;
            const auto zenith = [](const Look& l) {
                return std::get<Color>(*value_of(l.sky, "zenith"));
            };
            ASSERT_NEAR(zenith(look).g, zenith(last).g, 0.03f) << minutes;
            ASSERT_NEAR(number(look.sky, "stars"), number(last.sky, "stars"), 0.06f) << minutes;
            last = look;
        }
    }
}

// Snow shines into a dark room, the moon a little, and rain swallows both.
TEST(Presets, LightTheRoomByEachWeatherOfTheNight) {
    const auto comes_in = [](Weather weather) {
        const PaintedLight light =
            Presets::shared().compose(DayPhase::NIGHT, weather, MIDNIGHT).paint.light;
        return light.window.y + light.sky.y;
    };
    // Together the two lines ask that snow gives more than 1.69 times the light of rain.
    EXPECT_GT(comes_in(Weather::SNOW), 1.3f * comes_in(Weather::CLEAR_SKY));
    EXPECT_GT(comes_in(Weather::CLEAR_SKY), 1.3f * comes_in(Weather::RAIN));
}
