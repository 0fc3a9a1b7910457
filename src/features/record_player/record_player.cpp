/*
 * Runs the record player: which style lies on it, which track plays, the arm, the sounds and the
 * turning of the record. Starting, stopping and changing are coroutines on the one ticket course_.
 * busy_ is set while the mechanics move and keeps most requests out, whereas playing_ says that
 * the player is meant to play and is already true while the arm swings in. bind must run first,
 * since it loads the catalog and makes the visual and the sound players that the rest uses.
 * process keeps levels and spin up to date, and beat and manner tell the crow how to dance.
 */
#include "features/record_player/record_player.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "core/sound_mix.h"
#include "features/audio/music_coordinator.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow/crow_station_resolver.h"
#include "features/household/household.h"
#include "features/record_player/record_songs.h"
#include "features/record_player/record_visual.h"
#include "features/talk_scenes/room_director.h"
#include "features/ui/world_ui.h"
#include "platform/base/numbers.h"
#include "platform/device/folders.h"
#include "platform/sound/sound_player.h"
#include "room/placement.h"

namespace {

constexpr const char* FOLDER = "features/audio/record/";
constexpr const char* BUS = "TempRecordPlayer";
constexpr float LOW_PASS_HZ = 8000.0f, HIGH_PASS_HZ = 110.0f;  // a small horn
constexpr float UNIT_M = 1.6f, REACH_M = 10.0f;
constexpr float SILENCE = 0.0001f;
constexpr float LATEST_CRACKLE_S = 10.0f;
constexpr float SWAPPED_OUT = 0.01f;  // a size; nothing can be drawn at none

constexpr std::string_view SETTINGS = "record";
// Older settings kept the number of a style.
constexpr std::array OLD_STYLES{"jazz_1920s", "lounge_jazz",     "swing_jazz",   "bossa_nova",
                                "old_waltz",  "classical_piano", "ragtime_piano"};

}  // namespace

void RecordPlayer::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    join_group(GROUP);
    join_group(MusicSource::GROUP);
    catalog_ = RecordCatalog::load();
    // Needs the catalog, as the saved id is turned into an index into its styles.
    style_ = saved_style();
    volume_ = volume_mark_ =
        std::clamp(settings()->get_value(SETTINGS, "volume", 1.0).to_float(1.0f), 0.0f, 1.0f);

    visual_ = &add(std::make_unique<RecordVisual>());
    auto* model = find<SpaceNode>("Model");
    if (model)
        visual_->setup(*model, catalog_);
    visual_->set_selected_style(style_id());
    visual_->set_volume_knob(volume_);
    volume_changed.connect(visual_, &RecordVisual::set_volume_knob);
    paused_changed.connect(visual_, &RecordVisual::set_paused);

    if (SoundSystem* system = SoundSystem::current()) {
        Mixer& mixer = system->mixer();
        const int bus = mixer.add_bus(BUS);
        // Filters are added only to a bus that has none, so that binding again does not put a
        // second pair on it.
        if (mixer.filter_count(bus) == 0) {
            mixer.add_filter(bus, Filter::Kind::LOW_PASS, LOW_PASS_HZ);
            mixer.add_filter(bus, Filter::Kind::HIGH_PASS, HIGH_PASS_HZ);
        }
    }
    sounds_.gather(FOLDER);
    SpaceNode* const horn = visual_->anchor("SpeakerPoint");
    // Without a horn in the model the sounds come from the player itself.
    SpaceNode& place = horn ? *horn : *this;
    const auto player = [&place](const char* name) {
        return Ref(&place.make<PlacedSoundPlayer>(name, UNIT_M, REACH_M));
    };
    music_ = player("Music");
    crackle_ = player("Crackle");
    mechanics_ = player("Mechanics");
    touch_ = player("Touch");
    mechanics_->set_overlap(2);  // the arm does not wait for the record
    music_->set_bus(BUS);
    crackle_->set_bus(BUS);
    crackle_->set_sound(sounds_.take("record_crackle_loop").looping());
    music_->finished.connect(this, &RecordPlayer::track_ended);
    add_listening_spot();
}

// Where the crow likes to sit, also while nothing plays. It is on the desk, before a player that
// stands a little higher; one that was moved elsewhere may have none.
void RecordPlayer::add_listening_spot() {
    constexpr const char* ID = "record.listen";
    constexpr double LOOKS_EVERY_S = 5.0;
    constexpr float SAME_HEIGHT_M = 0.02f;
    SpaceNode* const place = visual_->anchor("CrowListen");
    if (!place || !gameplay_->placement)
        return;
    auto& spot = place->add(
        std::make_unique<CrowSpot>(ID, TARGET, "desk", std::vector<std::string>{"stare", "sit"}));
    spot.set_name("CrowSpot");
    spot.kind = "perch";
    const auto stand_on_desk = [this, place, &spot] {
        const PlacementSurface* desk = gameplay_->placement->surface("desk");
        if (!desk)
            return spot.set_visible(false);
        const PlacementSurface::Frame frame = desk->frame(*gameplay_->world);
        const Vec3 at = place->global_position();
        const Vec2 uv = frame.uv_of(at);
        // The spot shows if the anchor is within 2 cm of the height of the desk and also lies
        // inside its rectangle. It is checked again every few seconds, because the player or the
        // desk's surface may change. The position is then taken from the desk, not from the
        // anchor, so the crow stands on the surface.
        spot.set_visible(std::abs(at.y - frame.origin.y) < SAME_HEIGHT_M &&
                         Rect{desk->lo(), desk->hi() - desk->lo()}.contains(uv));
        spot.set_global_position(frame.at(uv) + UP * StationResolver::FIT_LIFT_M);
    };
    stand_on_desk();
    every(LOOKS_EVERY_S, stand_on_desk);
    defer([this] {  // it may have sat here when the app was left
        if (gameplay_->session->view("metadata")["crow_state"]["spot_id"].to_text() == ID)
            gameplay_->behavior->brain->restore_resting_pose();
    });
}

// ---- what it remembers

std::shared_ptr<DeviceSettings> RecordPlayer::settings() const {
    const GameSession* session = gameplay_->session;
    if (session && session->storage &&
        (session->profile_kind == "qa" || session->profile_kind == "trial")) {
        const std::string& profile = session->storage->path;
        // Keeps the settings beside the save of such a profile: "a/b/save" gives the folder
        // "a/b/". Without a slash npos + 1 wraps to 0, and the bare file name remains.
        return std::make_shared<DeviceSettings>(profile.substr(0, profile.rfind('/') + 1) +
                                                "temp_record.cfg");
    }
    DeviceSettings& device = DeviceSettings::shared();
    device.import_legacy(SETTINGS, user_path("temp_record_player.cfg"), SETTINGS);
    // A shared pointer that shares an empty owner: it points to the common settings but deletes
    // nothing when the last copy goes.
    return {std::shared_ptr<void>(), &device};  // nobody's to delete
}

int RecordPlayer::saved_style() const {
    const Json saved = settings()->get_value(SETTINGS, "style", 0);
    std::string id = saved.to_text();
    // An old number is translated through the table, so 3 becomes "bossa_nova". One outside it
    // stays as text, which is then looked up like an id.
    if (saved.is_number()) {
        const int number = saved.to_int(-1);
        if (number >= 0 && number < static_cast<int>(OLD_STYLES.size()))
            id = OLD_STYLES[number];
    }
    // Anything unknown falls back to the first style. The index is 0 even with an empty catalog,
    // which is why style_id checks the size.
    return std::max(0, catalog_.find_style(id));
}

void RecordPlayer::save_volume() {
    settings()->set_value(SETTINGS, "volume", volume_);
}

// ---- what it holds

std::string RecordPlayer::style_id() const {
    return style_ < static_cast<int>(catalog_.styles.size()) ? catalog_.styles[style_].id : "";
}

std::string RecordPlayer::manner() const {
    // The style of the track itself and not of the album, as an album may also hold records of
    // other styles.
    const RecordCatalog::Track* now = track();
    return now ? now->style : style_id();
}

std::vector<const RecordCatalog::Track*> RecordPlayer::album() const {
    return catalog_.tracks_of(style_id());
}

const RecordCatalog::Track* RecordPlayer::track() const {
    const auto tracks = album();
    // Clamped because track_ may stand one past the last track, or belong to a longer album.
    return tracks.empty() ? nullptr
                          : tracks[std::clamp(track_, 0, static_cast<int>(tracks.size()) - 1)];
}

std::optional<double> RecordPlayer::heard_at() const {
    // Nothing counts as heard while the arm moves or the record winds down, though the sound may
    // still be running then.
    const bool sounds = playing_ && !busy_ && !paused_ && !suspended_ && music_->playing();
    return sounds ? std::optional(music_->position_s()) : std::nullopt;
}

std::optional<MusicSource::Beat> RecordPlayer::beat() const {
    const auto at = heard_at();
    const RecordCatalog::Track* now = track();
    // The length of a bar is the distance between two beginnings, so fewer than two give no beat.
    if (!at || !now || now->bars.size() < 2)
        return {};
    const std::vector<float>& bars = now->bars;
    // Finds the bar around the present moment; the clamp makes times before the first or after the
    // last beginning go on at the pace of the nearest bar. With bars at 1, 3 and 5 s and 4 beats,
    // 4 s is bar 1.5, so beat 6 at 2 per second. At 0.5 s it is beat -1.
    const auto next = std::clamp(std::ranges::upper_bound(bars, static_cast<float>(*at)),
                                 bars.begin() + 1, bars.end() - 1);
    const float from = *(next - 1), length = *next - from;
    const double bar = static_cast<double>(next - 1 - bars.begin()) + (*at - from) / length;
    const auto in_bar = static_cast<float>(now->beats_a_bar);
    return Beat{bar * in_bar, in_bar / length, now->beats_a_bar};
}

std::optional<Vec3> RecordPlayer::listening_place() const {
    const SpaceNode* place = visual_->anchor("CrowListen");
    return place ? std::optional(place->global_position()) : std::nullopt;
}

// ---- what the player does

void RecordPlayer::toggle() {
    if (busy_)
        return;
    if (playing_)
        stop();
    else
        start();
}

void RecordPlayer::press_play_pause() {
    // The button clicks even when the player is busy and ignores the press.
    click(From::TOUCH, "record_button");
    if (busy_)
        return;
    if (playing_)
        set_paused(!paused_);
    else
        start();
}

void RecordPlayer::press_next() {
    click(From::TOUCH, "record_button");
    next_style();
}

void RecordPlayer::select_style(std::string_view id) {
    const int wanted = catalog_.find_style(id);
    // Choosing the style that already plays does nothing, but choosing it while the player stands
    // still starts it.
    if (wanted >= 0 && !busy_ && !(playing_ && wanted == style_))
        Node::start(course_, changing(wanted));
}

void RecordPlayer::next_style() {
    if (!busy_ && !catalog_.styles.empty())
        Node::start(course_, changing((style_ + 1) % static_cast<int>(catalog_.styles.size())));
}

void RecordPlayer::set_volume(float value, bool save_now) {
    value = std::clamp(value, 0.0f, 1.0f);
    if (nearly(value, volume_))
        return;
    volume_ = value;
    volume_changed.emit(value);
    // While the knob is dragged it clicks once per step from the last mark, not at each small
    // change. Both ends click in any case.
    if (std::abs(value - volume_mark_) >= tuning_.knob_click_step || value == 0.0f ||
        value == 1.0f) {
        volume_mark_ = value;
        click(From::TOUCH, "record_slide", 0.5f);
    }
    if (save_now)
        save_volume();
}

void RecordPlayer::pause_music() {
    if (playing_ && !busy_)
        set_paused(true);
}

void RecordPlayer::resume_music() {
    set_paused(false);
}

void RecordPlayer::set_paused(bool paused) {
    // Returns early if nothing changes, so the signal goes out for real changes only.
    if (std::exchange(paused_, paused) == paused)
        return;
    hold_sounds();
    paused_changed.emit(paused);
}

void RecordPlayer::hold_sounds() {
    // The two reasons are kept apart: when the app comes back, a record that the player had paused
    // stays paused.
    music_->set_paused(paused_ || suspended_);
    crackle_->set_paused(paused_ || suspended_);
}

// ---- its courses: each new one ends the one before

void RecordPlayer::start() {
    if (!busy_ && !playing_)
        Node::start(course_, starting());
}

void RecordPlayer::stop(bool wind_down) {
    // Also allowed while busy, so that a start or a change can be broken off. Node::start is
    // written out because the class has a start of its own.
    if (playing_ || busy_)
        Node::start(course_, stopping(wind_down));
}

Sequence RecordPlayer::starting() {
    set_paused(false);
    if (gameplay_->music_coordinator)
        gameplay_->music_coordinator->request("record");
    // playing_ is true from the first moment, so toggles and stops see a running player, while
    // busy_ keeps the beat and the end of a track out until the needle is down.
    selected_ = busy_ = playing_ = true;
    click(From::MECHANICS, "record_switch_on");
    visual_->set_switch(true);
    co_await seconds(0.2);
    co_await finished(arm_to(true, 0.8f));
    click(From::MECHANICS, "record_needle_drop");
    co_await seconds(0.15);

    // Cleared before play_track, which may call stop and so begin a course that sets busy_ itself.
    // Clearing it afterwards would undo that.
    busy_ = false;
    play_track();
    if (!playing_)
        co_return;  // there was nothing on the record
    announce();
    if (gameplay_->director)
        gameplay_->director->remark("music");
}

Sequence RecordPlayer::stopping(bool wind_down) {
    // A change cut off halfway would leave the record shrunken, so its tween is stopped and the
    // full size restored.
    if (swap_)
        swap_->stop();
    visual_->set_record_size(1.0f);
    busy_ = true;
    playing_ = false;
    // Has to happen before the pause is lifted below, or the held sound would be heard again for a
    // moment.
    if (paused_) {  // a record that stands still has nothing to run down
        music_->stop();
        crackle_->stop();
    }
    set_paused(false);
    if (gameplay_->music_coordinator)
        gameplay_->music_coordinator->release("record");
    click(From::MECHANICS, "record_arm_lift");
    if (fading_)
        fading_->stop();
    if (wind_down) {
        fading_ = tween();
        // A record that was running down already goes on from there.
        fading_->run(tuning_.wind_down_s, Ease::linear, [this, from = music_level_](float t) {
            music_level_ = from * (1.0f - t);
            const float down = 1.0f - music_level_;
            // Speed falls slowly first and faster later: at level 0.5 the music is at about 0.76
            // of its pitch and the crackle at 0.65.
            music_->set_pitch(lerp(1.0f, 0.05f, down * down));
            crackle_->set_pitch(lerp(1.0f, 0.3f, down));
        });
    }
    visual_->set_switch(false);
    co_await finished(arm_to(false, 0.4f));
    // Together with the arm this leaves 1.2 s before the sounds are stopped, so a longer
    // wind_down_s would be cut off. track_ is not touched, and the next start begins with the same
    // track.
    co_await seconds(0.8);
    music_->stop();
    crackle_->stop();
    busy_ = false;
}

Sequence RecordPlayer::changing(int style) {
    busy_ = true;
    set_paused(false);
    // playing_ goes false at once, so the music ending here does not count as the end of a track,
    // and start at the end is not refused.
    if (std::exchange(playing_, false)) {
        click(From::MECHANICS, "record_arm_lift");
        music_->stop(0.05f);
        crackle_->stop(0.05f);
        co_await finished(arm_to(false, 0.4f));
    }
    style_ = style;
    track_ = 0;
    settings()->set_value(SETTINGS, "style", style_id());
    click(From::MECHANICS, "record_swap");
    if (swap_)
        swap_->stop();
    swap_ = tween();
    swap_
        ->run(0.25f, Ease::sine_in,
              [this](float t) { visual_->set_record_size(lerp(1.0f, SWAPPED_OUT, t)); })
        .call([this] { visual_->set_selected_style(style_id()); })
        .run(0.3f, Ease::sine_out,
             [this](float t) { visual_->set_record_size(lerp(SWAPPED_OUT, 1.0f, t)); });
    // Just longer than the 0.25 + 0.3 s of the swap, so the record has its full size before the
    // arm comes.
    co_await seconds(0.56);
    busy_ = false;
    // This must be the last step, because the new course takes the place of this one. It is
    // refused while busy_ is set, hence the line before.
    start();
}

std::shared_ptr<Tween> RecordPlayer::arm_to(bool on_record, float seconds) {
    if (arm_move_)
        arm_move_->stop();
    arm_move_ = tween();
    const auto move = [this](float share, float to, float RecordVisual::ArmPose::* axis) {
        // The start value is read on the first step of each part and not when it is queued, since
        // the parts run one after another: the lowering has to begin from the height the lift has
        // reached. The pose is fetched anew each time so that the other axis is kept.
        arm_move_->run(share, Ease::sine_in_out,
                       [this, from = std::optional<float>(), to, axis](float t) mutable {
                           RecordVisual::ArmPose pose = visual_->arm_pose();
                           if (!from)
                               from = pose.*axis;
                           pose.*axis = lerp(*from, to, t);
                           visual_->set_arm_pose(pose);
                       });
    };
    // A quarter of the time to lift, half to swing, a quarter to lower: 0.2, 0.4 and 0.2 s for a
    // move of 0.8 s.
    move(0.25f * seconds, 1.0f, &RecordVisual::ArmPose::lift);
    move(0.5f * seconds, on_record ? 1.0f : 0.0f, &RecordVisual::ArmPose::swing);
    move(0.25f * seconds, 0.0f, &RecordVisual::ArmPose::lift);
    return arm_move_;
}

// ---- the music

void RecordPlayer::play_track() {
    // A track that cannot be read is skipped; an album without any leaves the arm nothing to do.
    const auto tracks = album();
    const auto count = static_cast<int>(tracks.size());
    SoundSystem* const system = SoundSystem::current();
    Sound sound;
    // track_ itself moves on past what cannot be loaded, so it ends at the track that plays.
    // Without a sound system every load counts as failed and the loop runs to the end.
    while (track_ < count && !(sound = system ? system->load(tracks[track_]->file) : Sound()))
        ++track_;
    if (!sound) {
        // Also the normal end of an album: track_ is then one past the last, so it goes back to
        // the first for the next start.
        track_ = 0;
        stop();
        return;
    }
    // A wind-down still under way would keep lowering level and pitch of the new track.
    if (fading_)
        fading_->stop();
    music_level_ = 1.0f;
    // The levels are set before play, so the first moment is not heard at the gain of a wind-down.
    turn_levels();
    music_->set_pitch(1.0f);
    crackle_->set_pitch(1.0f);
    music_->play(std::move(sound));
    // Begins at a random place in the loop, so the crackle does not sound the same with each
    // track.
    if (tracks[track_]->modern)
        crackle_->play(random_.range(0.0f, LATEST_CRACKLE_S), 0.1f);
    else
        crackle_->stop(0.1f);
    // Puts a pause or suspension that is in force onto the sounds just started.
    hold_sounds();
}

void RecordPlayer::track_ended() {
    // Sounds that end because of a stop or a change are not a reason to go on to the next track.
    if (!playing_ || busy_)
        return;
    ++track_;
    play_track();
    if (playing_)
        announce();
}

void RecordPlayer::announce() {
    const RecordCatalog::Track* now = track();
    // Says nothing while something is in focus or the list of songs is open.
    if (now && gameplay_->ui && !gameplay_->in_focus() && !(songs && songs->showing()))
        gameplay_->ui->toast(catalog_.styles[style_].name + " · " + now->title);
}

void RecordPlayer::turn_levels() {
    // All factors multiply, so any one at zero silences both sounds. What remains below SILENCE is
    // set to exactly 0.
    const float loud = sound_mix::level(gameplay_, "background") * music_level_ * volume_ *
                       (selected_ ? dialogue_gain_ : 0.0f);
    const auto turn = [](PlacedSoundPlayer& player, float gain) {
        player.set_gain(gain > SILENCE ? gain : 0.0f);
    };
    turn(*music_, tuning_.music_gain * loud);
    turn(*crackle_, loud);
}

void RecordPlayer::click(From from, std::string_view sound, float gain) {
    PlacedSoundPlayer& player = from == From::MECHANICS ? *mechanics_ : *touch_;
    player.set_gain(gain * sound_mix::level(gameplay_, "background"));
    player.play(sounds_.take(sound));
}

void RecordPlayer::process(double dt) {
    if (!gameplay_)
        return;
    // Read again each frame, so a changed mix, knob or wind-down level is heard at once.
    if (music_->playing())
        turn_levels();
    const bool turning = playing_ && !paused_;
    // After a stop or pause the record turns on until its spin has run out, and only then does the
    // work end. While the app is suspended it stands as it is.
    if (suspended_ || (!turning && spin_ == 0.0f))
        return;
    const auto step = static_cast<float>(dt);
    spin_ = move_toward(spin_, turning ? 1.0f : 0.0f,
                        step / (turning ? tuning_.spin_up_s : tuning_.spin_down_s));
    // The remainder keeps the angle within half a turn either way, so it loses no precision
    // however long the record plays.
    phase_ = std::remainder(phase_ - TAU * tuning_.turns_per_second * spin_ * step, TAU);
    visual_->set_spin_phase(phase_);
}

void RecordPlayer::notice(Notice what) {
    if (!gameplay_ || (what != Notice::paused && what != Notice::resumed))
        return;
    suspended_ = what == Notice::paused;
    hold_sounds();
}
