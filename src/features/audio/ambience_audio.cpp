/*
 * Plays six looping layers and the thunder on one bus, and works out each layer's loudness anew in
 * every frame. process() eases the window, the ducking and the rain towards their goals, takes the
 * wanted levels from targets() and weighs them by how far the window is open. For rain, wind and
 * room a timer's level goes before the player's own, and that before the weather's. Changes to
 * these levels are stored in the device settings and announced by mix_changed. bind() has to come
 * first; without a sky process() does nothing.
 */
#include "features/audio/ambience_audio.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "core/device_settings.h"
#include "core/preferences.h"
#include "core/sound_mix.h"
#include "platform/base/numbers.h"
#include "platform/device/clock.h"
#include "platform/sound/sound_player.h"
#include "platform/sound/voice_pool.h"
#include "platform/tree/scene_tree.h"
#include "sky/weather.h"

namespace {

struct LayerSound {
    const char* name;
    const char* file;
    float gain;
};
// Indexed by Layer, so the rows must keep the order of that enum.
constexpr LayerSound SOUNDS[] = {
    {"Rain", "amb_rain", 0.65f},         {"RainOpen", "amb_rain_open", 0.55f},
    {"Leaves", "amb_day_leaves", 0.12f}, {"Night", "amb_night_insects", 0.17f},
    {"Wind", "amb_wind", 0.3f},          {"Room", "amb_room", 0.25f},
};

struct MixLayer {
    const char* id;
    const char* name;
};
// Only these ids can be held or set by a timer; leaves and night follow the sky alone.
constexpr MixLayer MIX_LAYERS[] = {{"rain", "雨"}, {"wind", "风"}, {"room", "屋里的底噪"}};

constexpr float FADE_S = 2.5f;  // for the whole way from silence
constexpr float WINDOW_FADE_S = 0.8f;
constexpr float DUCK_FADE_S = 1.5f;
constexpr float WORDS_FADE_S = 0.6f;
constexpr float HEAVY_FADE_S = 2.0f;
// A layer at or below this is stopped rather than played on unheard.
constexpr float FLOOR = 0.001f;
constexpr float LATEST_START_S = 10.0f;
constexpr double LOOK_S = 1.0;

constexpr float CUTOFF_CLOSED_HZ = 4200.0f;
constexpr float CUTOFF_OPEN_HZ = 18000.0f;
constexpr float SASH_OPEN_DEG = 100.0f;

constexpr float HEAVY_BOOST = 1.0f;
constexpr float HEAVY_OPEN_SHARE = 0.55f;  // heard through the panes all the same

constexpr float THUNDER_CLOSED = 0.6f;

constexpr std::string_view SETTINGS = "sound_mix", HOUR = "hour";

bool mixable(std::string_view layer) {
    return std::ranges::any_of(MIX_LAYERS, [&](const MixLayer& mix) { return layer == mix.id; });
}

std::string today() {
    return date_text(date_time(Clock::unix_time(), Clock::zone_minutes()));
}

std::string key(std::string_view layer, const char* what) {
    return std::string(layer) + what;
}

}  // namespace

void AmbienceAudio::bind(Node& gameplay) {
    world_ = gameplay.parent();
    preferences_ = as<Preferences>(&gameplay);
    if (world_)
        sky_ = world_->find<OutsideWeather>("OutsideVista");
    if (!sky_) {
        // process() tests world_ alone, so clearing it keeps everything there from running without
        // a sky.
        world_ = {};
        return;
    }
    // The players come first, since look_about() may connect the lightning to on_thunder(), which
    // needs thunder_.
    make_players();
    load_held();
    look_about();
}

void AmbienceAudio::make_players() {
    SoundSystem* sounds = SoundSystem::current();
    if (sounds) {
        Mixer& mixer = sounds->mixer();
        bus_ = mixer.add_bus("Ambience");
        // The bus may already have its filter from an earlier call; a second low-pass would dull
        // the sound twice.
        if (mixer.filter_count(bus_) == 0)
            mixer.add_filter(bus_, Filter::Kind::LOW_PASS, CUTOFF_CLOSED_HZ);
        mixer.set_cutoff(bus_, 0, CUTOFF_CLOSED_HZ);
    }
    for (int layer = 0; layer < LAYERS; ++layer) {
        players_[layer] = &make<SoundPlayer>(SOUNDS[layer].name);
        players_[layer]->set_bus("Ambience");
        players_[layer]->set_gain(0.0f);
        if (sounds) {
            const std::string file = SOUNDS[layer].file;
            players_[layer]->set_sound(
                sounds->load("features/audio/ambience/" + file + ".ogg").looping());
        }
    }
    thunder_ = &make<VoicePool>("Thunder", 2, VoicePool::WhenBusy::CUT_OLDEST, "Ambience");
}

// ---- what it hears of the room

AmbienceAudio::Outside AmbienceAudio::outside() const {
    return {.preset = sky_->weather_preset(),
            .weather = sky_->weather(),
            .rain = sky_->weather_mix().z,
            .heavy_rain = sky_->heavy_rain()};
}

// What may come later than this node, or come anew.
void AmbienceAudio::look_about() {
    // The lightning may turn up long after bind(). Once it is held, later looks do not connect it
    // again.
    if (!lightning_) {
        lightning_ = sky_->lightning();
        if (lightning_) {
            if (!thunder_takes_.has("far"))
                thunder_takes_.gather("features/audio/thunder/", "thunder_");
            lightning_->thunder.connect(this, &AmbienceAudio::on_thunder);
        }
    }
    if (window_)
        return;
    window_ = tree()->first<OpenedWindow>("mossglade_window");
    if (window_) {
        window_->open_changed.connect(this, &AmbienceAudio::set_window_open);
        // Connecting tells nothing of the present state, so the amount is read once here.
        set_window_open(window_->open_amount());
    } else if (!hinges_[0]) {
        hinges_ = {world_->find_below<SpaceNode>("Hinge_left"),
                   world_->find_below<SpaceNode>("Hinge_right")};
    }
}

void AmbienceAudio::read_sashes() {
    float widest = 0.0f;
    for (const Ref<SpaceNode>& hinge : hinges_) {
        // With a hinge missing, the last known amount stays.
        if (!hinge)
            return;
        widest = std::max(widest, std::abs(hinge->rotation().y));
    }
    // The wider sash decides: 20 and 50 degrees give 0.5, and set_window_open() caps what goes
    // beyond 100.
    set_window_open(widest / radians(SASH_OPEN_DEG));
}

void AmbienceAudio::set_window_open(float amount) {
    window_open_ = std::clamp(amount, 0.0f, 1.0f);
}

float AmbienceAudio::background() const {
    return sound_mix::level(preferences_, "background") * duck_now_;
}

// ---- what is heard of it

std::array<float, AmbienceAudio::LAYERS> AmbienceAudio::targets(const Outside& air) const {
    // A preset in neither list silences both leaves and insects. Rain takes away from either: at
    // 0.3 they are wanted at 0.7.
    const bool day = air.preset == "Sunny" || air.preset == "Sunset" || air.preset == "Overcast";
    const bool night = air.preset == "Night" || air.preset == "BlueHour";
    std::array<float, LAYERS> wanted{};
    // Both recordings want the same level; process() divides the rain between them by the window.
    wanted[RAIN] = wanted[RAIN_OPEN] = mix_value("rain");
    wanted[LEAVES] = day ? 1.0f - air.rain : 0.0f;
    wanted[NIGHT] = night ? 1.0f - air.rain : 0.0f;
    wanted[WIND] = mix_value("wind");
    wanted[ROOM] = mix_value("room");
    return wanted;
}

void AmbienceAudio::process(double dt) {
    if (!world_)
        return;
    const auto seconds = static_cast<float>(dt);
    since_look_s_ += dt;
    // Searching the tree and comparing dates once a second is enough, so a held level may outlast
    // its weather by about that long.
    if (since_look_s_ >= LOOK_S) {
        since_look_s_ = 0.0;
        look_about();
        expire_held();
    }
    if (!window_)
        read_sashes();

    const Outside air = outside();
    // Goals may jump; these values follow in a straight line, the window from shut to wide open in
    // 0.8 seconds.
    window_now_ = move_toward(window_now_, window_open_, seconds / WINDOW_FADE_S);
    duck_now_ = move_toward(duck_now_, duck_, seconds / DUCK_FADE_S);
    rain_now_ = move_toward(rain_now_, rain_wanted_, seconds / WORDS_FADE_S);
    heavy_now_ = move_toward(heavy_now_, air.heavy_rain, seconds / HEAVY_FADE_S);
    if (SoundSystem* sounds = SoundSystem::current(); sounds && bus_ >= 0) {
        const float range = CUTOFF_OPEN_HZ - CUTOFF_CLOSED_HZ;
        // The exponent opens the filter early: half open, 0.5 to the power 0.6 is 0.66, which
        // gives about 13300 Hz where a straight line would give 11100.
        sounds->mixer().set_cutoff(bus_, 0, CUTOFF_CLOSED_HZ + range * std::pow(window_now_, 0.6f));
    }

    const float heavier = 1.0f + HEAVY_BOOST * heavy_now_;
    std::array<float, LAYERS> share;
    share.fill(1.0f);
    share[RAIN] = (1.0f - window_now_) * heavier * rain_now_;
    // With the window shut and the heaviest rain, this recording still gets 0.55 * 2 = 1.1 beside
    // the closed one's 2.
    share[RAIN_OPEN] = std::max(window_now_, HEAVY_OPEN_SHARE * heavy_now_) * heavier * rain_now_;
    share[WIND] = 0.45f + 0.55f * window_now_;
    share[ROOM] = 1.0f - 0.4f * window_now_;

    // A wide open window doubles the master, so the room, though its share falls to 0.6, ends at
    // 1.2 times its loudness behind a closed one.
    const float master = background() * (1.0f + window_now_);
    const std::array<float, LAYERS> wanted = targets(air);
    for (int layer = 0; layer < LAYERS; ++layer) {
        // Only the wanted level is eased here. The shares are built from values that are eased
        // already and act at once.
        level_[layer] = move_toward(level_[layer], wanted[layer], seconds / FADE_S);
        SoundPlayer& player = *players_[layer];
        const float amount = level_[layer] * SOUNDS[layer].gain * master * share[layer];
        if (amount > FLOOR) {
            player.set_gain(amount);
            // A random place within the first ten seconds keeps the loop from beginning the same
            // way each time.
            if (!player.playing())
                player.play(random_.range(0.0f, LATEST_START_S));
        } else if (player.playing()) {
            player.stop();
        }
    }
}

void AmbienceAudio::on_thunder(float strength) {
    // The limits belong to the nearer group: 0.55 is already "mid" and 0.85 already "close".
    const char* const near = strength < 0.55f ? "far" : strength < 0.85f ? "mid" : "close";
    float gain = background() * (THUNDER_CLOSED + (1.0f - THUNDER_CLOSED) * window_now_);
    // Rain that is held low softens the thunder too: 0.25 halves it, 0.5 and above leave it as it
    // is. While rain follows the weather, a light one does not weaken it.
    if (mix_state("rain") != MixState::FOLLOW)
        gain *= std::clamp(2.0f * mix_value("rain"), 0.0f, 1.0f);
    const float pitch = random_.range(0.96f, 1.04f);
    // The pool is given semitones, so a factor of 1.04 becomes about 0.68.
    thunder_->play(thunder_takes_.draw(near, random_), gain, 12.0f * std::log2(pitch));
}

// ---- the player's own mix

std::vector<AmbienceAudio::MixRow> AmbienceAudio::mix_summary() const {
    std::vector<MixRow> rows;
    for (const MixLayer& layer : MIX_LAYERS)
        rows.push_back(
            {layer.id, layer.name, auto_value(layer.id), mix_value(layer.id), mix_state(layer.id)});
    return rows;
}

float AmbienceAudio::auto_value(std::string_view layer) const {
    const Outside air = outside();
    if (layer == "rain")
        return air.rain;
    if (layer == "room")
        return row_of(air.weather).house_heard;
    return layer == "wind" ? row_of(air.weather).wind_heard : 0.0f;
}

float AmbienceAudio::mix_value(std::string_view layer) const {
    // A timer's levels are kept as they were given, so the limits are applied on reading.
    if (const Json* hour = hour_.find(layer))
        return std::clamp(hour->to_float(), 0.0f, 1.0f);
    const auto held = held_.find(layer);
    return held != held_.end() ? held->second.value : auto_value(layer);
}

AmbienceAudio::MixState AmbienceAudio::mix_state(std::string_view layer) const {
    // A timer's level counts as HELD even when a pinned one lies beneath it.
    if (hour_.contains(layer))
        return MixState::HELD;
    const auto held = held_.find(layer);
    if (held == held_.end())
        return MixState::FOLLOW;
    return held->second.pinned ? MixState::PINNED : MixState::HELD;
}

void AmbienceAudio::set_mix(std::string_view layer, float value, DeviceSettings::Save when) {
    if (!mixable(layer))
        return;
    // Makes the entry if there is none. An existing pin survives the new value unless a timer's
    // level lay over it.
    Held& held = held_[std::string(layer)];
    if (hour_.erase(layer))
        held.pinned = false;  // as it has just shown
    held.value = std::clamp(value, 0.0f, 1.0f);
    // expire_held() compares these two, so each change starts the hold afresh under the present
    // weather and day.
    held.weather = name_of(outside().weather);
    held.day = today();
    save(layer, when);
    mix_changed.emit();
}

void AmbienceAudio::pin_mix(std::string_view layer, bool pinned) {
    // The timer's level becomes the player's own before it is pinned. This write may wait, because
    // the save below asks for one at once.
    if (hour_.contains(layer))
        set_mix(layer, mix_value(layer), DeviceSettings::Save::later);
    const auto held = held_.find(layer);
    // A layer that merely follows the weather has no level to pin.
    if (held == held_.end())
        return;
    held->second.pinned = pinned;
    save(layer);
    mix_changed.emit();
}

void AmbienceAudio::release_mix(std::string_view layer) {
    // Both are erased before either result is looked at; joined by || in one condition, the second
    // could be skipped.
    const bool of_hour = hour_.erase(layer), own = held_.erase(std::string(layer)) > 0;
    if (!of_hour && !own)
        return;
    save(layer);
    mix_changed.emit();
}

void AmbienceAudio::set_hour_mix(const Levels& levels) {
    if (levels.empty() && hour_.empty())
        return;
    // The new list replaces the old one whole. Layers it does not name fall back to the player's
    // level or the weather's, and an empty list ends the hour.
    hour_ = {};
    for (const auto& [layer, level] : levels) {
        if (mixable(layer))
            hour_.set(layer, level);
    }
    save_hour(DeviceSettings::Save::now);
    mix_changed.emit();
}

void AmbienceAudio::save_hour(DeviceSettings::Save when) {
    DeviceSettings::shared().set_value(SETTINGS, HOUR, hour_.empty() ? Json() : hour_, when);
}

// All four keys go into the file together; a released layer has none.
void AmbienceAudio::save(std::string_view layer, DeviceSettings::Save when) {
    const auto found = held_.find(layer);
    const Held* held = found != held_.end() ? &found->second : nullptr;
    const auto write = [&](const char* what, Json value, DeviceSettings::Save saved) {
        DeviceSettings::shared().set_value(SETTINGS, key(layer, what),
                                           held ? std::move(value) : Json(), saved);
    };
    // Stands in for a released layer, so that the values below can be read without a null check;
    // write() then stores an empty Json instead of them.
    const Held none;
    const Held& now = held ? *held : none;
    // The timer's levels go along, because the caller may just have taken this layer out of them.
    save_hour(DeviceSettings::Save::later);
    write("_v", now.value, DeviceSettings::Save::later);
    write("_weather", now.weather, DeviceSettings::Save::later);
    write("_day", now.day, DeviceSettings::Save::later);
    write("_pin", now.pinned, when);
}

// Whether it still holds is seen at the first look: only then is the room's weather known.
void AmbienceAudio::load_held() {
    const DeviceSettings& settings = DeviceSettings::shared();
    for (const MixLayer& layer : MIX_LAYERS) {
        if (!settings.has_value(SETTINGS, key(layer.id, "_v")))
            continue;
        const auto read = [&](const char* what) {
            return settings.get_value(SETTINGS, key(layer.id, what));
        };
        held_[layer.id] = {.value = std::clamp(read("_v").to_float(0.0f), 0.0f, 1.0f),
                           .weather = read("_weather").to_text(),
                           .day = read("_day").to_text(),
                           .pinned = read("_pin").to_bool(false)};
    }
    // Unlike held levels, these carry no weather or day, so expire_held() leaves them alone.
    hour_ = settings.get_value(SETTINGS, HOUR);
}

void AmbienceAudio::expire_held() {
    if (held_.empty())
        return;
    const std::string weather(name_of(outside().weather)), day = today();
    // Walks the fixed list and not held_, so that erasing an entry does not disturb the loop.
    for (const MixLayer& layer : MIX_LAYERS) {
        const auto held = held_.find(layer.id);
        if (held == held_.end() || held->second.pinned ||
            (held->second.weather == weather && held->second.day == day))
            continue;
        // Erased before save(), which clears the stored keys only when it finds no entry.
        held_.erase(held);
        save(layer.id);
        mix_changed.emit();
    }
}
