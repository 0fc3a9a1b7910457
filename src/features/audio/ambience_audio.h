#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/device_settings.h"
#include "features/audio/music_sources.h"
#include "features/window/opened_window.h"
#include "platform/base/random.h"
#include "platform/sound/sound_groups.h"
#include "platform/tree/node.h"
#include "sky/lightning.h"
#include "sky/outside_weather.h"

class Preferences;
class SoundPlayer;
class SpaceNode;
class VoicePool;

// The air of the room: rain, leaves, the night, wind and the house itself, as the weather, the hour
// and the window let them in. The player may hold rain, wind and room at a level of their own; that
// lasts as long as this weather and this day, or until it is released when it is pinned.
class AmbienceAudio final : public Node, public DuckedSound {
public:
    using Node::Node;

    void bind(Node& gameplay);

    void set_window_open(float amount);  // 0 to 1
    void set_duck(float level) override { duck_ = level; }
    void set_talk(bool on) override { rain_wanted_ = on ? RAIN_BEHIND_WORDS : 1.0f; }

    enum class MixState { FOLLOW, HELD, PINNED };
    struct MixRow {
        std::string id, name;
        float automatic = 0.0f;  // what it would be by itself
        float value = 0.0f;
        MixState state = MixState::FOLLOW;
    };
    // The layers that the player can hold: "rain", "wind", "room". Others are ignored.
    [[nodiscard]] std::vector<MixRow> mix_summary() const;
    void set_mix(std::string_view layer, float value,
                 DeviceSettings::Save when = DeviceSettings::Save::now);
    void release_mix(std::string_view layer);
    void pin_mix(std::string_view layer, bool pinned);
    [[nodiscard]] float mix_value(std::string_view layer) const;
    [[nodiscard]] MixState mix_state(std::string_view layer) const;
    [[nodiscard]] float auto_value(std::string_view layer) const;

    // What a timer wants to hear lies over the player's own levels until its hour is over. A layer
    // that the player moves, pins or releases meanwhile is theirs again.
    using Levels = std::vector<std::pair<std::string, double>>;
    void set_hour_mix(const Levels& levels);

    Signal<> mix_changed;  // also when a held level lapses

    void process(double dt) override;

private:
    static constexpr float RAIN_BEHIND_WORDS = 0.56f;  // 5 dB

    enum Layer { RAIN, RAIN_OPEN, LEAVES, NIGHT, WIND, ROOM, LAYERS };
    struct Held {
        float value = 0.0f;
        std::string weather, day;  // when it was set
        bool pinned = false;
    };
    struct Outside {
        std::string preset;
        Weather weather = Weather::CLEAR_SKY;
        float rain = 0.0f;
        float heavy_rain = 0.0f;
    };

    [[nodiscard]] Outside outside() const;
    [[nodiscard]] std::array<float, LAYERS> targets(const Outside& air) const;
    void make_players();
    void look_about();
    void read_sashes();
    [[nodiscard]] float background() const;
    void on_thunder(float strength);

    void load_held();
    void expire_held();
    void save_hour(DeviceSettings::Save when);
    void save(std::string_view layer, DeviceSettings::Save when = DeviceSettings::Save::now);

    Ref<Node> world_;
    Ref<OutsideWeather> sky_;
    Ref<Lightning> lightning_;
    Ref<OpenedWindow> window_;
    std::array<Ref<SpaceNode>, 2> hinges_;      // tell how far it is open until there is one
    const Preferences* preferences_ = nullptr;  // the gameplay node itself, above this one

    std::array<SoundPlayer*, LAYERS> players_{};
    std::array<float, LAYERS> level_{};
    VoicePool* thunder_ = nullptr;
    SoundGroups thunder_takes_;  // "far", "mid", "close"
    int bus_ = -1;
    Random random_;

    std::map<std::string, Held, std::less<>> held_;
    Json hour_;  // levels by layer, above them
    float duck_ = 1.0f, duck_now_ = 1.0f;
    float rain_wanted_ = 1.0f, rain_now_ = 1.0f;
    float window_open_ = 0.0f, window_now_ = 0.0f;
    float heavy_now_ = 0.0f;
    double since_look_s_ = 0.0;
};
