/*
 * Simple nodes that answer the interfaces for preferences, record music, spoken words and weather
 * from public fields. A test sets the fields, and the code under test reads them through the
 * interface. What that code sets on the record can be read back from the same fields.
 */
#pragma once

#include <map>
#include <string>

#include "core/preferences.h"
#include "features/audio/music_sources.h"
#include "features/dialogue/spoken_words.h"
#include "platform/tree/node.h"
#include "sky/lightning.h"
#include "sky/outside_weather.h"

// Stand-ins for what stands around the sounds in the room.

class StageGameplay final : public Node, public Preferences {
public:
    [[nodiscard]] Json preference(std::string_view key, const Json& fallback) const override {
        const auto found = chosen.find(key);
        return found != chosen.end() ? found->second : fallback;
    }
    // std::less<> lets find() take the string_view key without making a string of it.
    std::map<std::string, Json, std::less<>> chosen;
};

class StageRecord final : public Node, public RecordMusic {
public:
    [[nodiscard]] bool playing() const override { return is_playing; }
    [[nodiscard]] bool busy() const override { return is_busy; }
    // Leaves the record busy, as if it were still running down. Nothing here ends that, so a test
    // has to clear is_busy itself.
    void wind_down() override { is_playing = false, is_busy = true; }
    void set_music_selected(bool on) override { selected = on; }
    void set_dialogue_gain(float value) override { gain = value; }
    bool is_playing = false, is_busy = false, selected = false;
    float gain = 0.0f;
};

class StageWords final : public Node, public SpokenWords {
public:
    [[nodiscard]] Line shown_line() const override { return line; }
    [[nodiscard]] bool saying() const override { return is_saying; }
    // The line is set before the signal goes out, so a listener that asks for shown_line() gets
    // the new words. is_saying stays as the test left it.
    void speak(const Line& words, const std::string& tone = "say") {
        line = words;
        line_spoken.emit(tone, false);
    }
    Line line;
    bool is_saying = false;
};

class StageSky final : public Node, public OutsideWeather {
public:
    [[nodiscard]] std::string weather_preset() const override { return preset; }
    [[nodiscard]] Weather weather() const override { return word; }
    [[nodiscard]] DayPhase time_of_day() const override { return DayPhase::DAY; }
    [[nodiscard]] Vec3 weather_mix() const override { return {0.0f, 0.0f, rain}; }
    [[nodiscard]] float heavy_rain() const override { return heavy; }
    [[nodiscard]] float night_amount() const override { return 0.0f; }
    [[nodiscard]] Lightning* lightning() override { return &bolt; }
    std::string preset = "Sunny";
    Weather word = Weather::CLEAR_SKY;
    float rain = 0.0f, heavy = 0.0f;
    // A child of this node, which owns it. The reference only spares the tests a search.
    Lightning& bolt = add(std::make_unique<Lightning>());
};
