#include "sky/outside_vista.h"

#include <algorithm>
#include <cctype>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/device/arguments.h"
#include "sky/sky_clock.h"

namespace {

constexpr OutsideVista::Pick PICKS[]{
    {"Sunny", DayPhase::DAY, Weather::CLEAR_SKY},
    {"Sunset", DayPhase::DUSK, Weather::CLEAR_SKY},
    {"BlueHour", DayPhase::EVENING, Weather::CLEAR_SKY},
    {"Night", DayPhase::NIGHT, Weather::CLEAR_SKY},
    {"Overcast", DayPhase::DAY, Weather::OVERCAST},
    {"Rain", DayPhase::DAY, Weather::RAIN},
    {"Snow", DayPhase::DAY, Weather::SNOW},
    {"RainNight", DayPhase::NIGHT, Weather::RAIN},
    {"SnowNight", DayPhase::NIGHT, Weather::SNOW},
};

constexpr float FOLLOW = 1.6f;  // share of the way a second, about
constexpr float HEAVY_FADE_S = 4.0f;

struct PhaseLight {
    float sun, night;
};
PhaseLight light_of(DayPhase phase) {
    switch (phase) {
        case DayPhase::DAWN:
            return {0.45f, 0.5f};
        case DayPhase::DAY:
        case DayPhase::DUSK:
            return {1.0f, 0.0f};
        case DayPhase::EVENING:
            return {0.0f, 0.5f};
        case DayPhase::NIGHT:
            return {0.0f, 1.0f};
    }
    return {1.0f, 0.0f};
}

// Wetness, snow that lies, falling rain.
Vec3 weather_vector(Weather weather) {
    if (weather == Weather::RAIN)
        return {0.75f, 0.0f, 1.0f};
    if (weather == Weather::SNOW)
        return {0.15f, 0.9f, 0.0f};
    return {0.1f, 0.0f, 0.0f};
}

// Without capitals, spaces and underscores.
std::string plain(std::string_view name) {
    std::string text;
    for (const char c : name) {
        if (c != ' ' && c != '_')
            text += static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    }
    return text;
}

}  // namespace

std::span<const OutsideVista::Pick> OutsideVista::picks() {
    return PICKS;
}

const OutsideVista::Pick* OutsideVista::pick_named(std::string_view name) {
    const auto found =
        std::ranges::find(PICKS, plain(name), [](const Pick& pick) { return plain(pick.name); });
    return found == std::end(PICKS) ? nullptr : found;
}

OutsideVista::OutsideVista()
    : SpaceNode("OutsideVista"), lightning_(&add(std::make_unique<Lightning>())) {
    apply_sky(state_, true);
}

void OutsideVista::entered() {
    if (arguments().has("--heavy-rain"))
        set_heavy_rain(1.0f, true);
    if (const auto name = arguments().value("--weather="))
        set_weather(*name, true);
}

void OutsideVista::apply_sky(const SkyState& state, bool immediate) {
    state_ = state;
    if (!immediate)
        return;
    const Targets now = targets();
    weather_mix_ = now.mix;
    snowfall_ = now.snowfall;
    daylight_ = now.daylight;
    night_amount_ = now.night;
}

void OutsideVista::set_weather(std::string_view name, bool immediate) {
    const Pick* const pick = pick_named(name);
    if (!pick && plain(name) != plain(AUTO))
        return;
    pick_ = pick;
    auto* clock = parent() ? parent()->find<SkyClock>("SkyClock") : nullptr;
    if (clock && pick)
        clock->set_manual(pick->time, pick->weather, immediate);
    else if (clock)
        clock->clear_manual();
    else if (pick)
        apply_sky(SkyState::settled(pick->time, pick->weather), immediate);
}

std::string OutsideVista::weather_preset() const {
    const bool dark = state_.time == DayPhase::EVENING || state_.time == DayPhase::NIGHT;
    switch (state_.weather) {
        case Weather::RAIN:
            return "Rain";
        case Weather::SNOW:
            return "Snow";
        case Weather::OVERCAST:
            return dark ? "Night" : "Overcast";
        case Weather::CLEAR_SKY:
            break;
    }
    switch (state_.time) {
        case DayPhase::DAWN:
        case DayPhase::EVENING:
            return "BlueHour";
        case DayPhase::DUSK:
            return "Sunset";
        case DayPhase::NIGHT:
            return "Night";
        case DayPhase::DAY:
            break;
    }
    return "Sunny";
}

OutsideVista::Targets OutsideVista::targets() const {
    const SkyState& s = state_;
    const auto blend = [&](Weather weather) {
        return lerp(s.weather_from == weather ? 1.0f : 0.0f, s.weather_to == weather ? 1.0f : 0.0f,
                    s.weather_k);
    };
    const PhaseLight from = light_of(s.time_from), to = light_of(s.time_to);
    return {.mix = lerp(weather_vector(s.weather_from), weather_vector(s.weather_to), s.weather_k),
            .snowfall = blend(Weather::SNOW),
            .daylight = lerp(from.sun, to.sun, s.time_k) * blend(Weather::CLEAR_SKY),
            .night = lerp(from.night, to.night, s.time_k)};
}

void OutsideVista::set_heavy_rain(float level, bool immediate) {
    heavy_target_ = std::clamp(level, 0.0f, 1.0f);
    if (immediate)
        heavy_rain_ = heavy_target_;
}

float OutsideVista::storm_swell() const {
    const double t = storm_clock_;
    return static_cast<float>(0.35 * std::sin(0.21 * t) + 0.2 * std::sin(0.53 * t + 1.3));
}

void OutsideVista::process(double dt) {
    const auto seconds = static_cast<float>(dt);
    const float response = 1.0f - std::exp(-FOLLOW * seconds);
    const Targets wanted = targets();
    weather_mix_ = lerp(weather_mix_, wanted.mix, response);
    heavy_rain_ = move_toward(heavy_rain_, heavy_target_, seconds / HEAVY_FADE_S);
    storm_clock_ += dt;
    snowfall_ = lerp(snowfall_, wanted.snowfall, response);
    daylight_ = lerp(daylight_, wanted.daylight, response);
    night_amount_ = lerp(night_amount_, wanted.night, response);
}
