#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "features/audio/music_sources.h"
#include "features/record_player/music_source.h"
#include "features/record_player/record_catalog.h"
#include "platform/sound/sound_groups.h"
#include "platform/space/space_node.h"

class DeviceSettings;
struct Household;
class PlacedSoundPlayer;
class RecordSongs;
class RecordVisual;

struct RecordPlayerTuning {
    float music_gain = 0.7f;
    float turns_per_second = 20.0f / 60.0f;
    float spin_up_s = 0.4f, spin_down_s = 1.2f;
    float wind_down_s = 1.2f;
    float knob_click_step = 0.08f;  // of volume, between two sounds of the slot
};

// The turntable in the room. Each style is an album: its tracks play one after another, then the
// arm goes home by itself. It remembers style and volume, never whether it played.
class RecordPlayer final : public SpaceNode, public RecordMusic, public MusicSource {
public:
    static constexpr const char* NODE = "TempRecordPlayer";
    static constexpr const char* GROUP = "record_player";
    static constexpr const char* TARGET = "temp_record_player";

    RecordPlayer() = default;
    void bind(Household& gameplay);

    void toggle();  // starts or stops it, unless it is busy with that
    void start();
    void stop(bool wind_down = true);
    void select_style(std::string_view id);
    void next_style();
    void press_play_pause();  // the keys
    void press_next();
    void pause_music();
    void resume_music();

    void set_volume(float value, bool save_now = true);
    [[nodiscard]] float volume() const { return volume_; }
    void save_volume();

    [[nodiscard]] bool playing() const override { return playing_; }  // or about to
    [[nodiscard]] bool busy() const override { return busy_; }
    [[nodiscard]] bool paused() const { return paused_; }
    [[nodiscard]] const RecordCatalog& catalog() const { return catalog_; }
    [[nodiscard]] int style() const { return style_; }
    [[nodiscard]] std::string style_id() const;  // of the album
    [[nodiscard]] std::string manner() const override;
    [[nodiscard]] const RecordCatalog::Track* track() const;  // null: the style has none
    // Seconds into the track that is heard; nothing while none is.
    [[nodiscard]] std::optional<double> heard_at() const;
    [[nodiscard]] std::optional<Beat> beat() const override;
    [[nodiscard]] Vec3 place() const override { return global_position(); }
    [[nodiscard]] std::optional<Vec3> listening_place() const override;

    void wind_down() override { stop(true); }
    void set_music_selected(bool selected) override { selected_ = selected; }
    void set_dialogue_gain(float gain) override { dialogue_gain_ = gain; }

    [[nodiscard]] RecordVisual& visual() const { return *visual_; }
    // The strip of its records shows what plays; null: nobody does.
    RecordSongs* songs = nullptr;

    Signal<float> volume_changed;
    Signal<bool> paused_changed;

protected:
    void process(double dt) override;
    void notice(Notice what) override;

private:
    void add_listening_spot();
    Sequence starting();
    Sequence stopping(bool wind_down);
    Sequence changing(int style);
    std::shared_ptr<Tween> arm_to(bool on_record, float seconds);

    void play_track();
    void track_ended();
    void announce();
    void set_paused(bool paused);
    void hold_sounds();
    void turn_levels();
    enum class From { MECHANICS, TOUCH };
    void click(From from, std::string_view sound, float gain = 1.0f);

    [[nodiscard]] std::vector<const RecordCatalog::Track*> album() const;
    [[nodiscard]] int saved_style() const;
    // The device's, or those of a profile that is not the player's own.
    [[nodiscard]] std::shared_ptr<DeviceSettings> settings() const;

    RecordPlayerTuning tuning_;
    Household* gameplay_ = nullptr;
    RecordCatalog catalog_;
    RecordVisual* visual_ = nullptr;
    Ref<PlacedSoundPlayer> music_, crackle_, mechanics_, touch_;
    SoundGroups sounds_;
    Random random_;

    int style_ = 0, track_ = 0;
    bool playing_ = false, busy_ = false, paused_ = false, suspended_ = false;
    float volume_ = 1.0f, volume_mark_ = 1.0f;
    float music_level_ = 1.0f;
    bool selected_ = true;
    float dialogue_gain_ = 1.0f;

    Ticket course_;  // the start, stop or change that runs
    std::shared_ptr<Tween> arm_move_, fading_, swap_;
    float spin_ = 0.0f, phase_ = 0.0f;
};
