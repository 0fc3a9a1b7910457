#pragma once

#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/base/json.h"
#include "platform/space/environment.h"
#include "platform/space/material.h"
#include "sky/sky_state.h"

// Parameters of one kind of material outdoors. All looks have the same ones in the same order.
using ParameterGroup = std::vector<std::pair<std::string, Parameter>>;

// What it looks like outdoors and in the room at one hour and weather. Two of them can be mixed.
struct Look {
    ParameterGroup sky, cloud, mtn;
    ParameterGroup mood;  // of everything else out there

    // The lights of the room.
    struct Room {
        float ambient = 0.42f;
        Color ambient_color;
        float sun = 2.25f;  // the key light through the window
        Color sun_color;
        float spill = 0.0f, shafts = 0.0f;  // of the light that stands in the window
        float fill = 0.12f;
        Vec3 sun_rot{-34.0f, -152.0f, 0.0f};  // degrees
        bool lamp = false;                    // should the desk lamp burn?
        float lamp_energy = 2.0f;
    } room;

    // The same as the renderer's painted light.
    struct Paint {
        PaintedLight light;
        float exposure = 1.0f, glow = 0.14f, glow_from = 1.15f;
        Vec3 dark_tint, light_tint;
        float desk_bounce = 0.34f;
        float blanket = 1.75f;  // of the light over the blanket, where the sun does not reach it
        Color blanket_color;
    } paint;
};
[[nodiscard]] Look mix(const Look& from, const Look& to, float k);
[[nodiscard]] Look::Room mix(const Look::Room& from, const Look::Room& to, float k);
[[nodiscard]] Parameter mix(const Parameter& from, const Parameter& to, float k);
[[nodiscard]] const Parameter* value_of(const ParameterGroup& group, std::string_view name);

// The looks of every hour and weather, as `features/sky/looks.json` lists them.
class Presets {
public:
    static const Presets& shared();
    explicit Presets(const Json& file);

    // `minutes` of the room's day: a phase has a slow course of its own, and the night is deepest
    // in its middle.
    [[nodiscard]] Look compose(DayPhase time, Weather weather, double minutes) const;
    [[nodiscard]] Look compose(const SkyState& state, double minutes) const;
    // 0 by day and at the night's edges, 1 from 23:30 to 2:30.
    [[nodiscard]] static float night_depth_at(double minutes);

    // What each material of the model outdoors wears: its program's name and own parameters.
    [[nodiscard]] const Json& palette() const { return palette_; }

private:
    struct Stop {
        double minute;
        Look look;
    };
    using Course = std::vector<Stop>;
    struct Night {
        Look bright, dark;
    };
    class Book;
    [[nodiscard]] static Look at(const Course& course, double minutes);
    [[nodiscard]] static Look at(const Night& night, double minutes);

    std::map<DayPhase, Course> clear_day_;
    Night clear_night_;
    std::map<Weather, Course> clouded_day_;
    std::map<Weather, Night> clouded_night_;
    float day_tint_ = 0.0f;
    Json palette_;
};
