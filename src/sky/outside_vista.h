#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/space/space_node.h"
#include "room/material_binding.h"
#include "sky/lightning.h"
#include "sky/meadow_plants.h"
#include "sky/outside_weather.h"
#include "sky/weather_fields.h"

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

    static constexpr const char* MODEL = "assets/generated/props/outside";

    OutsideVista();
    // Everything there is to see. Without it there is only the weather.
    void build(bool low_quality = false);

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

    // How far the window stands open: no glass, no rain on it.
    void set_window_open(float amount);
    [[nodiscard]] float window_open() const { return window_open_; }
    void set_flower_palette(int index);  // goes round
    void next_flowers() { set_flower_palette(flowers_ + 1); }
    [[nodiscard]] const char* flower_colour() const;

    // What wears the light and air of the hour.
    [[nodiscard]] const std::vector<MaterialRef>& live_materials() const { return live_; }
    [[nodiscard]] MaterialRef material(std::string_view name) const;
    [[nodiscard]] const MeadowPlants& plants() const { return plants_; }
    [[nodiscard]] const WeatherFields& fields() const { return fields_; }

protected:
    void entered() override;
    void process(double dt) override;

private:
    struct Targets {
        Vec3 mix;
        float snowfall, daylight, night;
    };
    [[nodiscard]] Targets targets() const;
    void prepare_palette();
    void build_ground_round();
    void tell_ready() const;
    void apply_weather();
    void follow_camera();
    [[nodiscard]] bool sways(const MaterialRef& material) const;

    SkyState state_;
    const Pick* pick_ = nullptr;
    Vec3 weather_mix_;
    float snowfall_ = 0.0f, daylight_ = 1.0f, night_amount_ = 0.0f;
    float heavy_target_ = 0.0f, heavy_rain_ = 0.0f;
    double storm_clock_ = 0.0;
    float gusts_ = 0.0f, blown_s_ = -1.0f;  // in step with the air
    Lightning* lightning_ = nullptr;

    Palette palette_;
    std::vector<MaterialRef> live_;
    std::vector<MaterialRef> swaying_;  // those that the wind moves
    MeadowPlants plants_;
    WeatherFields fields_;
    bool built_ = false;
    MaterialRef frozen_;  // stands still for pictures that are compared
    float window_open_ = 0.0f;
    int flowers_ = 0;
    Vec3 camera_at_{0.0f, 1.4f, 1.8f};
};
