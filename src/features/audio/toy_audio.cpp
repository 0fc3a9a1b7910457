/*
 * Gives toys and lively goods their sounds from one table of rows, found by toy and kind of hit. A
 * hit either plays a take at once, plays a note of the comb, or feeds a loop, whose loudness
 * process() then moves a little each frame. Other loops need no hits and read the toy's energy
 * instead. A pause silences everything and blocks new hits until it ends. The music box also takes
 * the music from the coordinator when it starts and gives it back when it stops.
 */
#include "features/audio/toy_audio.h"

#include <algorithm>
#include <cmath>

#include "features/audio/music_coordinator.h"
#include "features/household/household.h"
#include "features/play/lively_goods.h"
#include "features/play/play_toy.h"
#include "features/play/play_toys.h"
#include "platform/base/log.h"
#include "platform/base/numbers.h"

// The goods share this one name in the table, and their rows are told apart by the hit alone.
constexpr std::string_view GOODS = "lively_goods";

// Rows name their fields, which C++ accepts only in the order of declaration, so moving a field
// here means moving it in the rows too.
struct ToyAudio::Sort {
    enum class Kind {
        SET,     // takes, drawn for each hit
        TIERS,   // the same, soft, mid and hard
        DRAG,    // a loop as long as hits of its kind come
        ENERGY,  // a loop that follows how lively the toy is
        NOTE,    // the comb; the strength is the note
    };

    std::string_view toy, hit;
    Kind kind = Kind::SET;
    std::string_view sound = "";
    float gain = 1.0f;
    float floor = 0.55f;  // share of the gain at no strength
    float detune = 1.0f;  // semitones either way
    float climb = 0.0f;   // semitones at full strength
    // Strengths at which the middle and the hard takes begin. Below mid_at the soft ones play.
    float mid_at = 0.34f, hard_at = 0.67f;
    float low = 1.0f, high = 1.0f;  // speed of a loop at no strength and at full
    std::string_view tail = "";     // what a loop leaves behind
    float tail_gain = 0.8f;
};

// A search by hit takes the first row that fits, so a second row for the same toy and hit would
// never sound. ENERGY rows have no hit, as nothing strikes them. Layers keep pointers to these
// rows, which works because the table is static.
const ToyAudio::Sort ToyAudio::SORTS[]{
    {.toy = "water_dish", .hit = "drop", .sound = "water_drop", .gain = 0.9f, .detune = 0.3f},
    {.toy = "water_dish",
     .hit = "swish",
     .kind = Sort::Kind::DRAG,
     .sound = "water_swish_loop",
     .gain = 0.75f,
     .low = 0.85f,
     .high = 1.15f,
     .tail = "water_tail"},
    {.toy = "water_dish", .hit = "sip", .sound = "water_sip", .gain = 0.8f},
    {.toy = "spinning_top",
     .hit = "whip",
     .kind = Sort::Kind::TIERS,
     .sound = "top_whip",
     .gain = 0.9f},
    {.toy = "spinning_top", .hit = "knock", .sound = "top_knock", .gain = 0.8f},
    {.toy = "spinning_top", .hit = "fall", .sound = "top_fall"},
    {.toy = "spinning_top", .hit = "halt", .sound = "top_halt", .gain = 0.9f},
    {.toy = "spinning_top",
     .kind = Sort::Kind::ENERGY,
     .sound = "top_hum_loop",
     .gain = 0.3f,
     .low = 0.55f,
     .high = 1.3f},
    {.toy = "snow_globe",
     .hit = "shake",
     .kind = Sort::Kind::TIERS,
     .sound = "globe_shake",
     .gain = 0.9f},
    {.toy = "snow_globe", .hit = "settle", .sound = "globe_settle", .gain = 0.8f},
    {.toy = "snow_globe", .kind = Sort::Kind::ENERGY, .sound = "globe_shimmer_loop", .gain = 0.9f},
    {.toy = "cushion",
     .hit = "pat",
     .kind = Sort::Kind::TIERS,
     .sound = "cushion_pat",
     .gain = 0.9f,
     .detune = 0.6f,
     .climb = 2.0f},
    {.toy = "cushion", .hit = "sit", .sound = "cushion_sit", .gain = 0.9f},
    {.toy = "newton_cradle", .hit = "lift", .sound = "cradle_lift", .gain = 0.9f},
    {.toy = "newton_cradle",
     .hit = "clack",
     .kind = Sort::Kind::TIERS,
     .sound = "cradle_clack",
     .gain = 0.9f,
     .floor = 0.45f,
     .detune = 0.6f,
     .mid_at = 0.15f,
     .hard_at = 0.45f},
    {.toy = "music_box", .hit = "lid_open", .sound = "box_lid_open", .gain = 0.85f},
    {.toy = "music_box", .hit = "lid_close", .sound = "box_lid_close", .gain = 0.85f},
    {.toy = "music_box",
     .hit = "ratchet",
     .sound = "box_ratchet",
     .gain = 0.8f,
     .floor = 0.8f,
     .detune = 0.2f,
     .climb = 5.0f},
    {.toy = "music_box", .hit = "note", .kind = Sort::Kind::NOTE, .gain = 0.55f},
    {.toy = "flip_book", .hit = "flip", .sound = "page_flip", .gain = 0.85f},
    {.toy = "flip_book", .hit = "land", .sound = "page_land", .gain = 0.8f},
    {.toy = "flip_book",
     .hit = "drag",
     .kind = Sort::Kind::DRAG,
     .sound = "page_drag_loop",
     .gain = 0.9f,
     .low = 0.85f,
     .high = 1.1f},
    {.toy = "photo_stand", .hit = "slide_in", .sound = "card_slide_in", .gain = 0.85f},
    {.toy = "photo_stand", .hit = "flick", .sound = "card_flick", .gain = 0.8f},
    {.toy = "glass_fog", .hit = "drip", .sound = "fog_drip", .gain = 0.8f},
    {.toy = GOODS, .hit = "duck_quack", .sound = "duck_quack", .gain = 0.9f},
    {.toy = GOODS, .hit = "train_toot", .sound = "train_toot", .gain = 0.8f},
    {.toy = GOODS, .hit = "chair_creak", .sound = "chair_creak", .gain = 0.8f},
    {.toy = GOODS, .hit = "card_flick", .sound = "card_flick", .gain = 0.7f},
    {.toy = GOODS, .hit = "desk_bell", .sound = "desk_bell", .gain = 0.9f},
    {.toy = GOODS, .hit = "globe_turn", .sound = "globe_turn", .gain = 0.8f},
    {.toy = GOODS, .hit = "scale_tick", .sound = "cradle_lift", .gain = 0.9f},
    {.toy = GOODS, .hit = "type_clack", .sound = "type_clack", .gain = 0.9f},
    {.toy = GOODS, .hit = "glass_tap", .sound = "glass_tap", .gain = 0.8f},
    {.toy = GOODS, .hit = "drops_tinkle", .sound = "drops_tinkle", .gain = 0.9f},
    {.toy = GOODS, .hit = "clock_tock", .sound = "top_knock", .gain = 0.7f},
    {.toy = GOODS, .hit = "page_land", .sound = "page_land", .gain = 0.7f},
    {.toy = GOODS, .hit = "jar_rattle", .sound = "jar_rattle", .gain = 0.9f},
    {.toy = GOODS, .hit = "tin_tok", .sound = "tin_tok", .gain = 0.9f},
    {.toy = GOODS, .hit = "lamp_click", .sound = "lamp_click", .gain = 0.8f},
};

namespace {

constexpr int VOICES = 14;
constexpr float CROW_GAIN = 0.85f;
// A drag without a hit for this long counts as over.
constexpr float UNFED_S = 0.2f;
// Loops come up faster than they die away. In a frame of 1/60 s a rising level covers about 28
// percent of what is left, a falling one about 8.
constexpr float RISE_S = 0.06f, FALL_S = 0.22f;
// MIDI notes of the lowest and highest tooth, and the distance between teeth: fifteen in all.
constexpr float COMB_FIRST = 54.0f, COMB_LAST = 96.0f, COMB_STEP = 3.0f;
constexpr float BEHIND_S = 1.0f / 30.0f;  // a whole frame, so that notes keep their distances in it
constexpr const char* MUSIC_BOX = "music_box";

float gain_of(const PlayToy& toy) {
    return toy.by_crow ? CROW_GAIN : 1.0f;
}

}  // namespace

// No toys, but they sound like some.
void ToyAudio::hear(LivelyGoods& goods) {
    // Goods get no layers and go straight to strike(), so their rows must be SET or TIERS. A DRAG
    // row here would play its loop as a single take.
    goods.hit.connect(this, [this](const std::string& kind, float strength) {
        const auto* sort = std::ranges::find_if(
            SORTS, [&](const Sort& row) { return row.toy == GOODS && row.hit == kind; });
        if (!suspended_ && sort != std::end(SORTS))
            strike(*sort, strength, 1.0f);
    });
}

void ToyAudio::bind(Household& gameplay) {
    music_ = gameplay.music_coordinator;
    open(gameplay.modules, "toys", VOICES);
    for (const Sort& sort : SORTS) {
        // Tiers are checked by their middle take alone. The row for notes has no sound name and is
        // passed over, as its files are named in note().
        const std::string set =
            std::string(sort.sound) + (sort.kind == Sort::Kind::TIERS ? "_mid" : "");
        if (SoundSystem::current() && !set.empty() && !sounds.has(set))
            log_warning("toy_audio: missing features/audio/toys/" + set + ".ogg");
    }
    // Toys that are there already are attached now, and later ones come through toy_ready, so both
    // take the same way.
    if (auto* toys = gameplay.modules->find<PlayToys>(PlayToys::NODE)) {
        for (const Ref<PlayToy>& toy : toys->toys()) {
            if (toy)
                attach(*toy);
        }
        toys->toy_ready.connect(this, &ToyAudio::attach);
    }
    if (auto* goods = gameplay.modules->find<LivelyGoods>(LivelyGoods::NODE))
        hear(*goods);
}

// Gives the toy one layer for each of its loop rows and then listens to it. Attaching a toy twice
// would double its loops and its hits, so it must happen once.
void ToyAudio::attach(PlayToy& toy) {
    using Kind = Sort::Kind;
    for (const Sort& sort : SORTS) {
        if (sort.toy == toy.toy_id && (sort.kind == Kind::DRAG || sort.kind == Kind::ENERGY))
            layers_.push_back({.sort = &sort, .toy = &toy, .loop = &make_loop(sort.sound)});
    }
    toy.hit.connect(this, [this, &toy](const std::string& kind, float strength) {
        toy_hit(toy, kind, strength);
    });
    toy.started.connect(this, [this, &toy](float) {
        if (toy.toy_id == MUSIC_BOX)
            take_music(toy);
    });
    toy.stopped.connect(this, [this, &toy] {
        // The drag is made to look unfed for long enough, so the next follow() ends it with its
        // tail instead of waiting out the 0.2 s.
        for (Layer& layer : layers_) {
            if (layer.toy == &toy && layer.sort->kind == Kind::DRAG)
                layer.unfed_s = UNFED_S;
        }
        if (toy.toy_id == MUSIC_BOX)
            give_music_back();
    });
}

// ---- hits

void ToyAudio::toy_hit(PlayToy& toy, const std::string& kind, float strength) {
    // Hits during a pause are dropped, not kept for later.
    if (suspended_)
        return;
    const auto* sort = std::ranges::find_if(
        SORTS, [&](const Sort& row) { return row.toy == toy.toy_id && row.hit == kind; });
    if (sort == std::end(SORTS))
        return;
    if (sort->kind == Sort::Kind::NOTE) {
        // The strength is a note number here, so it goes on without being held to 0 to 1.
        note(strength, gain_of(toy), toy.hit_ago_s);
    } else if (sort->kind == Sort::Kind::DRAG) {
        for (Layer& layer : layers_) {
            if (layer.sort == sort && layer.toy == &toy) {
                // A drag plays nothing here. It only sets the level that follow() moves towards
                // and starts the unfed time again.
                layer.wanted = std::clamp(strength, 0.0f, 1.0f);
                layer.unfed_s = 0.0f;
            }
        }
    } else {
        strike(*sort, strength, gain_of(toy));
    }
}

// Strength sets the tier, the gain and the pitch together. A cushion patted at 0.5 plays
// "cushion_pat_mid", as 0.5 lies between 0.34 and 0.67, at a gain of about 0.76 before the random
// tenth either way, and one semitone up plus the drawn detune.
void ToyAudio::strike(const Sort& sort, float strength, float scale) {
    const float s = std::clamp(strength, 0.0f, 1.0f);
    std::string set(sort.sound);
    if (sort.kind == Sort::Kind::TIERS)
        set += s < sort.mid_at ? "_soft" : s < sort.hard_at ? "_mid" : "_hard";
    play(set,
         sort.gain * (sort.floor + (1.0f - sort.floor) * std::pow(s, 0.6f)) *
             random.range(0.9f, 1.1f) * scale,
         around(sort.detune) + sort.climb * s);
}

// The comb has a tooth for every third semitone, each with two takes.
void ToyAudio::note(float midi, float scale, float ago_s) {
    // The crow's box still turns while the player's music plays, but its notes are not heard.
    if (box_muted_)
        return;
    // Note 61 is 2.33 steps above 54, so it takes the tooth at 60 and is played one semitone up.
    // Within the comb no whole note is more than one semitone from its tooth; beyond the ends the
    // shift grows.
    const float tooth =
        std::clamp(COMB_FIRST + std::round((midi - COMB_FIRST) / COMB_STEP) * COMB_STEP, COMB_FIRST,
                   COMB_LAST);
    const std::string name = "comb_" + std::to_string(static_cast<int>(tooth));
    // The second take is for a tooth struck twice in a row, so that a repeated note does not sound
    // like a copy.
    last_note_ = last_note_ == name + "_a" ? name + "_b" : name + "_a";
    // A note that fell 0.01 s before the hit was reported waits another 0.023 s. One that is later
    // than a thirtieth of a second plays at once.
    play(sounds.take(last_note_), 0.55f * random.range(0.94f, 1.06f) * scale, midi - tooth,
         std::max(0.0f, BEHIND_S - ago_s));
}

// ---- loops

void ToyAudio::follow(Layer& layer, float dt) {
    // First finds the level the loop should have, then moves towards it and drives the player.
    // ENERGY asks the toy anew each frame, while DRAG keeps the strength of its last hit until it
    // goes unfed.
    const Sort& sort = *layer.sort;
    if (sort.kind == Sort::Kind::ENERGY) {
        layer.wanted =
            layer.toy && !suspended_ ? std::clamp(layer.toy->energy(), 0.0f, 1.0f) : 0.0f;
    } else {
        layer.unfed_s += dt;
        if (layer.unfed_s >= UNFED_S && layer.wanted > 0.0f) {
            // A drag that was hardly heard leaves no tail. The row made here has the default kind,
            // SET, so the tail's name gets no tier added.
            if (!sort.tail.empty() && layer.level > 0.15f)
                strike({.toy = sort.toy, .sound = sort.tail, .gain = sort.tail_gain}, layer.level,
                       layer.toy ? gain_of(*layer.toy) : 1.0f);
            layer.wanted = 0.0f;
        }
    }
    // A silent loop that nobody wants costs nothing more.
    if (layer.wanted == 0.0f && layer.level == 0.0f)
        return;
    // The share is held to 1, or a long frame would carry the level past its goal.
    layer.level += (layer.wanted - layer.level) *
                   std::min(1.0f, dt / (layer.wanted > layer.level ? RISE_S : FALL_S));
    // The level only creeps towards zero, so the last bit is cut off. The player is then driven
    // once with nothing, and the layer rests from the next frame.
    if (layer.wanted == 0.0f && layer.level < 0.004f)
        layer.level = 0.0f;
    const float amount = sort.gain * std::pow(layer.level, 0.7f) * level() *
                         (layer.toy ? gain_of(*layer.toy) : 1.0f);
    drive(*layer.loop, amount, lerp(sort.low, sort.high, layer.level), random.range(0.0f, 4.0f));
}

void ToyAudio::process(double dt) {
    for (Layer& layer : layers_)
        follow(layer, static_cast<float>(dt));
    // Other music was chosen while the box had it. box_ is emptied before the cancel, and if that
    // makes the toy stop, give_music_back() sees the other choice and leaves it alone.
    if (box_ && music_ && music_->selected != MUSIC_BOX)
        std::exchange(box_, {})->cancel(PlayToy::Reason::MUSIC_REPLACED);
}

void ToyAudio::notice(Notice what) {
    if (what != Notice::paused && what != Notice::resumed)
        return;
    suspended_ = what == Notice::paused;
    if (!suspended_)
        return;
    silence();
    // Levels drop at once, without a fade. As nothing is wanted any more, no tail sounds after the
    // pause; a drag needs a new hit, while an ENERGY loop rises again by itself.
    for (Layer& layer : layers_) {
        layer.wanted = layer.level = 0.0f;
        layer.unfed_s = UNFED_S;
        layer.loop->stop();
    }
}

// ---- one music at a time

void ToyAudio::take_music(PlayToy& box) {
    box_muted_ = false;
    // Without a coordinator the box simply plays, and there is nothing to take.
    if (!music_)
        return;
    // The crow's play never takes the music from what the player chose.
    if (box.by_crow && !music_->selected.empty() && music_->selected != MUSIC_BOX) {
        box_muted_ = true;
        return;
    }
    box_ = &box;
    music_->selected = MUSIC_BOX;
    music_->retire_others();
}

void ToyAudio::give_music_back() {
    box_muted_ = false;
    box_ = nullptr;
    // Only the box's own claim is given up. A muted box never had one, and a choice made since
    // then stays.
    if (!music_ || music_->selected != MUSIC_BOX)
        return;
    music_->release(MUSIC_BOX);
    if (RecordMusic* record = music_->record())
        record->set_music_selected(true);
}
