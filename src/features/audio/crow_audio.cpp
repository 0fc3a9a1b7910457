/*
 * Gives the crow its sounds through four kinds of player that hang on its node: voice, talk, body
 * and loop. process() watches the animator and starts what belongs to a new clip, clip events and
 * spoken lines arrive by signal, and others ask through cue(). A voice cuts off the talk, whereas
 * a murmur waits a short while for the voice to end. bind() needs the crow's node; without it no
 * player is made and nothing is heard from here.
 */
#include "features/audio/crow_audio.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/preferences.h"
#include "core/sound_mix.h"
#include "features/audio/crow_sounds.h"
#include "features/audio/music_sources.h"
#include "features/audio/thing_sounds.h"
#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/spoken_words.h"
#include "features/room_set/beanbag.h"
#include "features/sparkle/stone_sounds.h"
#include "platform/base/text.h"
#include "platform/sound/sound_player.h"
#include "platform/sound/voice_pool.h"
#include "platform/tree/scene_tree.h"
#include "sky/outside_weather.h"

namespace {

constexpr const char* BUS = "Crow";  // who stands outside the tin hears it through the lid
constexpr float UNIT_M = 1.5f;
constexpr float REACH_M = 8.0f;
// Several, so that quick steps can ring out over one another.
constexpr int BODY_PLAYERS = 3;

constexpr double VOICE_GAP_S = 4.0;
constexpr double CALL_GAP_S = 0.55;
constexpr double TALK_GAP_S = 0.3;
constexpr double HELD_BACK_S = 1.2;  // a murmur that comes later than that is no longer of its line
constexpr double DROWSY_S = 15.0;
constexpr double CUE_LOOP_S = 4.0;
constexpr float LOOP_OFFSET_S = 3.0f;
constexpr float LOOP_FADE_S = 0.35f;  // breath comes and goes softly
constexpr int MOST_CALLS = 3;

constexpr float SLOW_PURR_GAIN = 0.85f;
constexpr float PICKUP_OVER_MUSIC = 1.6f;
constexpr float MOST_RAISE = 2.5f;

float loop_gain(std::string_view group) {
    return group == "purr_slow_loop" ? SLOW_PURR_GAIN : 1.0f;
}

// "（拍翅膀）" is written as a stage direction.
std::string_view stage_word(std::string_view word) {
    // The brackets take several bytes each, hence their size() and not 1. Either may be missing.
    constexpr std::string_view OPEN = "（", CLOSE = "）";
    word = trim(word);
    if (word.starts_with(OPEN))
        word.remove_prefix(OPEN.size());
    if (word.ends_with(CLOSE))
        word.remove_suffix(CLOSE.size());
    return word;
}

}  // namespace

void CrowAudio::bind(Node& gameplay) {
    join_group("crow_audio");
    gameplay_ = &gameplay;
    world_ = gameplay.parent();
    preferences_ = as<Preferences>(&gameplay);
    groups_.gather("features/audio/crow/", "crow_");
    auto* crow = world_ ? world_->find<SpaceNode>("CrowAnchor/Crow") : nullptr;
    // The players stay empty from here on, which is why the methods below test them before use.
    if (!crow)
        return;
    if (SoundSystem* sounds = SoundSystem::current())
        sounds->mixer().add_bus(BUS);
    const auto player = [&](std::string_view name) {
        auto& made = crow->make<PlacedSoundPlayer>(name, UNIT_M, REACH_M);
        made.set_bus(BUS);
        return Ref(&made);
    };
    voice_ = player("Voice");
    for (int i = 0; i < BODY_PLAYERS; ++i)
        body_.push_back(player("Body" + std::to_string(i + 1)));
    loop_ = player("Loop");
    talk_ = player("Talk");
    animator_ = crow->first_below<CrowAnimator>();
    if (animator_)
        animator_->clip_event.connect(this, &CrowAudio::clip_event);

    if (auto* words = world_->first_below<SpokenWords>()) {
        listen_to(*words);
    } else {
        // The words may enter the tree later than this node. The first to come is taken, and
        // words_ keeps further ones out.
        tree()->node_added.connect(this, [this](Node& node) {
            if (auto* late = words_ ? nullptr : as<SpokenWords>(&node))
                listen_to(*late);
        });
    }
}

// ---- what it can utter

bool CrowAudio::say(std::string_view group, float chance) {
    if (random_.unit() > chance)
        return false;
    // A startled cry may break the silence of four seconds that the others keep.
    if (tree()->time() - last_voice_s_ < VOICE_GAP_S && group != "startle")
        return false;
    return speak(group, pitch_of(random_.range(-1.0f, 1.0f)));
}

bool CrowAudio::call(std::string_view group) {
    // Unlike say(), this knows no chance and no gap, but it gives way to a voice that is still
    // playing.
    return voice_ && !voice_->playing() && speak(group, 1.0f);
}

bool CrowAudio::speak(std::string_view group, float pitch) {
    // Drawn before anything is stopped, so a group without takes does not cut off what is being
    // heard.
    const Sound take = voice_ ? groups_.draw(group, random_) : Sound();
    if (!take)
        return false;
    last_voice_s_ = tree()->time();
    voice_->stop(SoundKnobs::LET_GO_S);
    if (talk_)
        talk_->stop(SoundKnobs::LET_GO_S);
    voice_->set_pitch(pitch);
    voice_->set_gain(level() * (group == "pickup" && music_playing() ? PICKUP_OVER_MUSIC : 1.0f));
    voice_->play(take);
    return true;
}

void CrowAudio::thump(std::string_view group, float gain) {
    if (body_quiet_ || body_.empty())
        return;
    const Sound take = groups_.draw(on_this_ground(group), random_);
    const auto idle = std::ranges::find_if(
        body_, [](const auto& player) { return player && !player->playing(); });
    // When all are busy, the first one is cut off for the new sound.
    const auto& player = idle != body_.end() ? *idle : body_.front();
    if (!take || !player)
        return;
    player->stop(SoundKnobs::LET_GO_S);
    player->set_pitch(pitch_of(random_.range(-1.5f, 1.5f)));
    player->set_gain(level() * gain * raise_over_music("body"));
    player->play(take);
}

// A step is heard through what it is on, where there are takes for that.
std::string CrowAudio::on_this_ground(std::string_view group) const {
    std::string there(group);
    // voice_ serves as the crow's place. It is there whenever body_ is not empty, since bind()
    // makes both, and thump() has checked that. A ground without takes falls back to the plain
    // group.
    if (groups_.has(there + "_cloth"))
        there += thing_sounds::ground_below(*world_, voice_->global_position());
    return groups_.has(there) ? there : std::string(group);
}

void CrowAudio::on_talk() {
    talk(Size::NORMAL, "");
}

void CrowAudio::talk(Size size, std::string_view text) {
    const std::string_view of_size = size == Size::BIG     ? "talk_big"
                                     : size == Size::SMALL ? "talk_small"
                                                           : "talk_normal";
    // A big or small line keeps its own murmur even from a drowsy crow. At normal size drowsiness
    // comes first, and only then does the text choose.
    const std::string_view manner = size != Size::NORMAL ? of_size
                                    : drowsy()           ? "talk_sleepy"
                                    : text.empty()       ? of_size
                                                         : crow_sounds::murmur_of(text);
    if (!talk_ || tree()->time() - last_talk_s_ < TALK_GAP_S)
        return;
    last_talk_s_ = tree()->time();
    // The raise goes by the size and not the manner, because raise_over_music() knows only sizes
    // and would leave "talk_sleepy" at 1.
    const Murmur wanted{.group = std::string(groups_.has(manner) ? manner : of_size),
                        .gain = raise_over_music(of_size),
                        .since_s = tree()->time()};
    // Only the latest murmur is kept; process() plays it once the voice is done, unless it has
    // waited 1.2 seconds or longer.
    if (voice_ && voice_->playing())
        held_back_ = wanted;
    else
        murmur(wanted.group, wanted.gain);
}

void CrowAudio::murmur(std::string_view group, float gain) {
    // The caller has made sure of talk_; it is not tested here.
    const Sound take = groups_.draw(group, random_);
    if (!take)
        return;
    talk_->stop(SoundKnobs::LET_GO_S);
    talk_->set_pitch(pitch_of(random_.range(-0.5f, 0.5f)));
    talk_->set_gain(level() * gain);
    talk_->play(take);
}

bool CrowAudio::drowsy() const {
    return tree()->time() - last_drowsy_s_ < DROWSY_S;
}

void CrowAudio::set_loop(std::string_view group) {
    if (group == loop_group_)
        return;
    // Noted even when nothing can be played, so the same group is not tried again in later calls.
    // A group without takes just ends the old loop.
    loop_group_ = group;
    if (!loop_)
        return;
    loop_->stop(LOOP_FADE_S);
    if (!groups_.has(group))
        return;
    loop_->set_gain(level() * loop_gain(group));
    loop_->play(groups_.take(group).looping(), random_.range(0.0f, LOOP_OFFSET_S), LOOP_FADE_S);
}

// ---- how loud

float CrowAudio::level() const {
    return sound_mix::level(preferences_, "crow");
}

float CrowAudio::raise_over_music(std::string_view size) {
    float raise = 1.0f;
    if (music_playing()) {
        raise = size == "talk_big" || size == "body" ? 1.4f
                : size == "talk_normal"              ? 1.8f
                : size == "talk_small"               ? 2.2f
                                                     : 1.0f;
    }
    // A small line under music and rain comes to 2.2 * 1.5 = 3.3 and is capped at 2.5. A normal
    // one stays at 1.8 with both, and gets 1.5 from rain alone.
    if (rain() > 0.5f) {
        if (size == "talk_small")
            raise *= 1.5f;
        else if (size == "talk_normal")
            raise = std::max(raise, 1.5f);  // music has raised it enough
    }
    return std::min(raise, MOST_RAISE);
}

bool CrowAudio::music_playing() {
    // The tree is searched a single time, at the first question, so the record's node has to be
    // there by then.
    if (!looked_for_record_) {
        looked_for_record_ = true;
        record_ = tree()->root().first_below<RecordMusic>();
    }
    return record_ && record_->playing();
}

float CrowAudio::rain() const {
    const auto* outside = world_ ? world_->find<OutsideWeather>("OutsideVista") : nullptr;
    return outside ? std::clamp(outside->weather_mix().z, 0.0f, 1.0f) : 0.0f;
}

// ---- what it hears of the crow

void CrowAudio::process(double) {
    if (!gameplay_)
        return;
    // New clips are noticed by comparing names, so a clip that starts over under the same name
    // makes no second sound here.
    if (animator_ && animator_->current() != last_clip_) {
        last_clip_ = animator_->current();
        clip_changed(last_clip_);
    }
    // Renewed in each frame of such a clip, so the fifteen seconds count from its end.
    if (crow_sounds::makes_drowsy(last_clip_))
        last_drowsy_s_ = tree()->time();
    if (held_back_ && !voice_->playing()) {
        // Emptied before the age is tested, so a murmur that is too old is dropped and not tested
        // again.
        const Murmur now = *std::exchange(held_back_, std::nullopt);
        if (tree()->time() - now.since_s < HELD_BACK_S)
            murmur(now.group, now.gain);
    }
    // The loop may run for long, so it has to follow the volume while it plays.
    if (loop_ && loop_->playing())
        loop_->set_gain(level() * loop_gain(loop_group_));
}

void CrowAudio::clip_changed(const std::string& clip) {
    const crow_sounds::OfClip* sounds = crow_sounds::of_clip(clip);
    if (sounds && !sounds->voice.empty())
        say(sounds->voice, sounds->chance);
    if (sounds && !sounds->body.empty())
        thump(sounds->body, sounds->gain);
    // A clip without a loop of its own ends the one before it.
    set_loop(sounds ? sounds->loop : "");
}

void CrowAudio::clip_event(const std::string& clip, const std::string& event) {
    // What the crow does on the beanbag is passed on as if a hand had done it. The return keeps
    // the event from also sounding as one of the crow's own.
    if (clip.starts_with("beanbag")) {
        tree()->tell<BeanbagSounds>("beanbag_audio", [&](BeanbagSounds& beanbag) {
            if (event == "land")
                beanbag.on_press(0.7f);
            else if (event == "rustle")
                beanbag.on_rustle(0.6f);
            else if (event == "shove")
                beanbag.on_push(0.6f);
        });
        return;
    }
    if (event == "book_appear" || event == "book_vanish") {
        const float gain = event == "book_appear" ? 0.35f : 0.22f;
        tree()->tell<StoneSounds>("stone_audio",
                                  [&](StoneSounds& stones) { stones.on_magic(gain); });
        return;
    }
    if (const crow_sounds::OfEvent* sound = crow_sounds::of_event(clip, event))
        thump(sound->group, sound->gain);
}

// ---- what the crow says

void CrowAudio::listen_to(SpokenWords& words) {
    words_ = &words;
    words_->line_spoken.connect(this, [this](const std::string& tone, bool) { line_spoken(tone); });
    words_->sound_requested.connect(
        this, [this](const std::string& sound_id) { cue(crow_sounds::word_of(sound_id)); });
}

void CrowAudio::line_spoken(const std::string& tone) {
    const SpokenWords::Line line = words_->shown_line();
    // A shout counts as big even when the line is marked small.
    const Size size = tone == "shout" || line.big ? Size::BIG
                      : line.small                ? Size::SMALL
                                                  : Size::NORMAL;
    const crow_sounds::CallLine calls = crow_sounds::read_call(line.text);
    if (calls.calls == 0)
        talk(size, line.text);
    else if (calls.caws)
        caw(calls.calls);
    else
        call_line(std::min(calls.calls, MOST_CALLS), calls.asks, size);
}

// 嘎 escapes it once; more of them are joy.
void CrowAudio::caw(int calls) {
    // call() refuses while a voice is playing, so the old one has to be stopped first.
    if (voice_)
        voice_->stop(SoundKnobs::LET_GO_S);
    call(calls == 1 ? "startle" : "happy");
}

void CrowAudio::call_line(int calls, bool asks, Size size) {
    // A question goes before the size: a small line that asks still gets "wanglook".
    std::string group = asks                  ? "wanglook"
                        : size == Size::SMALL ? "wangsmall"
                        : size == Size::BIG   ? "wangbig"
                                              : "wang";
    if (!groups_.has(group))
        group = "wang";
    // Holds its own copy of the group, because the later calls run after this method has returned.
    // Each stops the one before it, or call() would refuse.
    const auto once = [this, group] {
        if (voice_)
            voice_->stop();
        call(group);
    };
    once();
    // Three calls come at 0, 0.55 and 1.1 seconds.
    for (int i = 1; i < calls; ++i)
        after(i * CALL_GAP_S, once);
}

// ---- what others ask for

bool CrowAudio::cue(std::string_view word) {
    // The word is tried as it stands first, and without its brackets only when that finds nothing.
    const crow_sounds::OfWord* sound = crow_sounds::of_word(trim(word));
    if (!sound)
        sound = crow_sounds::of_word(stage_word(word));
    if (!sound || !groups_.has(sound->group))
        return false;
    using Kind = crow_sounds::OfWord::Kind;
    switch (sound->kind) {
        case Kind::VOICE:
            // False here may also mean that the voice was busy, not only that the word is unknown.
            return call(sound->group);
        case Kind::BODY:
            thump(sound->group, sound->gain);
            return true;
        case Kind::TEARS: {
            constexpr double AT_S[] = {0.0, 1.0, 2.6, 4.8, 7.6};
            float gain = 0.9f;
            // Five tears, each softer than the last, from 0.9 down to 0.5.
            for (const double at_s : AT_S) {
                after(at_s, [this, gain] { thump("tear", gain); });
                gain -= 0.1f;
            }
            return true;
        }
        case Kind::STEPS: {
            double at_s = 0.0;
            for (int step = 0; step < 8; ++step) {
                // Eight steps that fade and hurry away: the gaps shrink from 0.17 to 0.098
                // seconds, and the last step comes after about 0.94 seconds at a gain near 0.16.
                const float gain = 0.9f * std::pow(0.78f, static_cast<float>(step));
                after(at_s, [this, gain] { thump("step", gain); });
                at_s += 0.17 - 0.012 * step;
            }
            return true;
        }
        case Kind::LOOP:
            set_loop(sound->group);
            after(CUE_LOOP_S, [this, group = std::string(sound->group)] {
                // A new clip may have changed the loop in the meantime; then it is no longer this
                // one's to end.
                if (loop_group_ == group)
                    set_loop("");
            });
            return true;
    }
    return false;
}

void CrowAudio::set_body_quiet(bool on) {
    // thump() reads this when a sound falls due, so steps and tears already waiting are silenced
    // as well. The loop below stops those under way.
    body_quiet_ = on;
    if (!on)
        return;
    for (const auto& player : body_) {
        if (player)
            player->stop();
    }
}
