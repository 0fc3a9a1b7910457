#pragma once

#include <map>
#include <string>

#include "core/preferences.h"
#include "features/audio/neighbours.h"
#include "platform/tree/node.h"

// Stand-ins for what stands around the sounds in the room.

class StageGameplay final : public Node, public Preferences {
public:
    [[nodiscard]] Json preference(std::string_view key, const Json& fallback) const override {
        const auto found = chosen.find(key);
        return found != chosen.end() ? found->second : fallback;
    }
    std::map<std::string, Json, std::less<>> chosen;
};

class StageRecord final : public Node, public RecordMusic {
public:
    [[nodiscard]] bool playing() const override { return is_playing; }
    [[nodiscard]] bool busy() const override { return is_busy; }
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
    void speak(const Line& words, const std::string& tone = "say") {
        line = words;
        line_spoken.emit(tone, false);
    }
    Line line;
    bool is_saying = false;
};
