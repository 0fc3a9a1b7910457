#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/space/space_node.h"
#include "sky/lightning.h"
#include "sky/outside_weather.h"

// All that lies beyond the window, and what the weather is like there. `SkyClock` tells it the
// time and the weather; it eases towards them.
class OutsideVista final : public SpaceNode, public OutsideWeather {
public:
    // A developer's weather; "Auto" follows the clock.
    struct Pick {
        std::string_view name;
        DayPhase time;
        Weather weather;
    };
    static constexpr std::string_view AUTO = "Auto";
    [[nodiscard]] static std::span<const Pick> picks();
    // "RainNight", "rain night" and RAIN_NIGHT are the same.
    [[nodiscard]] static const Pick* pick_named(std::string_view name);

    OutsideVista();

    void apply_sky(const SkyState& state, bool immediate = false);
    void set_weather(std::string_view pick, bool immediate = false);
    [[nodiscard]] const Pick* picked() const { return pick_; }  // null: follows the clock

    [[nodiscard]] std::string weather_preset() const override;
    [[nodiscard]] Weather weather() const override { return state_.weather; }
    [[nodiscard]] DayPhase time_of_day() const override { return state_.time; }
    [[nodiscard]] Vec3 weather_mix() const override { return weather_mix_; }
    [[nodiscard]] float heavy_rain() const override { return heavy_rain_; }
    [[nodiscard]] float night_amount() const override { return night_amount_; }
    [[nodiscard]] Lightning* lightning() override { return lightning_; }
    [[nodiscard]] float daylight() const { return daylight_; }  // 0 in all but clear weather
    [[nodiscard]] float snowfall() const { return snowfall_; }

    // 0 to 1; shows only while it rains, and takes four seconds.
    void set_heavy_rain(float level, bool immediate = false);
    [[nodiscard]] float heavy_rain_wanted() const { return heavy_target_; }
    // A slow swell of the storm, about -0.55 to 0.55.
    [[nodiscard]] float storm_swell() const;
    [[nodiscard]] double storm_clock() const { return storm_clock_; }

protected:
    void entered() override;
    void process(double dt) override;

private:
    struct Targets {
        Vec3 mix;
        float snowfall, daylight, night;
    };
    [[nodiscard]] Targets targets() const;

    SkyState state_;
    const Pick* pick_ = nullptr;
    Vec3 weather_mix_;
    float snowfall_ = 0.0f, daylight_ = 1.0f, night_amount_ = 0.0f;
    float heavy_target_ = 0.0f, heavy_rain_ = 0.0f;
    double storm_clock_ = 0.0;
    Lightning* lightning_ = nullptr;
};
