/*
 * Winds a spring with the crank and spends it on a tune. The spring is counted in beats: click()
 * adds some, process() takes them away while the lid is open and nobody winds. Playing starts in
 * resume() and stops in pause(), and lid, finger and crow all go through these two. setup() must
 * come first, since it fills the list from which tune() reads.
 */
#include "features/play/music_box.h"

#include <algorithm>
#include <cmath>

#include "platform/base/frame_step.h"
#include "platform/base/json.h"
#include "platform/base/numbers.h"
#include "platform/device/folders.h"

namespace {

constexpr const char* TUNES = "features/audio/toys/music_box_tunes.json";
// A click is a quarter turn, so three turns of the crank wind a tune; of one with 8 beats each
// click gives 0.67.
constexpr float CLICKS = 12.0f;  // wind a whole tune
constexpr float OPEN_DEG = -104.0f;
constexpr float SLOW_BEATS = 7.0f;
constexpr float LONGEST_STEP_S = 0.05f;
constexpr float TOOTH_JUMP_M = 0.0022f;
constexpr float LOWEST = 55.0f, HIGHEST = 84.0f;  // notes of the comb

// Keeps the angle between -PI and PI, so that it does not grow with long playing. A missing node
// is passed over.
void turn(const Ref<SpaceNode>& node, float by) {
    if (node)
        node->set_rotation({std::remainder(node->rotation().x + by, TAU), 0.0f, 0.0f});
}

}  // namespace

// The last note gets one beat to sound, then the end goes up to a full bar. A last note on beat 6
// ends at 7, which makes 8 in bars of 4. Without notes it is one bar. The notes must be in order
// of their beats, as only the last is asked.
float MusicBox::Tune::length() const {
    const auto bar = static_cast<float>(beats_a_bar);
    const float end = notes.empty() ? 0.0f : notes.back().beat + 1.0f;
    return std::max(bar, std::ceil(end / bar) * bar);
}

std::vector<MusicBox::Tune> MusicBox::read_tunes() {
    std::vector<Tune> tunes;
    const Json file = read_data(TUNES);
    for (const Json& json : file.items()) {
        Tune& tune = tunes.emplace_back();
        tune.name = json["name"].to_text();
        // At least 1 here and for the bar: process() divides by the rate and length() by the bar.
        tune.bpm = std::max(1.0f, json["bpm"].to_float(76.0f));
        tune.beats_a_bar = std::max(1, static_cast<int>(json["beats_per_bar"].to_int(4)));
        for (const Json& note : json["notes"].items())
            tune.notes.push_back({note[0].to_float(), static_cast<int>(note[1].to_int())});
    }
    // tune() needs an entry to refer to, so a built-in tune stands in when none was read.
    if (tunes.empty())
        tunes.push_back({.notes = {{0, 72}, {1, 76}, {2, 79}, {3, 84}, {4, 79}, {5, 76}, {6, 72}}});
    return tunes;
}

void MusicBox::setup() {
    lid_ = find_below<SpaceNode>("Lid");
    drum_ = find_below<SpaceNode>("Drum");
    crank_ = find_below<SpaceNode>("Crank");
    works_ = find_below<SpaceNode>("Works");
    for (int tooth = 0; tooth < 12; ++tooth) {
        // A missing tooth is left out; pluck() spreads the notes over those found.
        if (auto* node = find_below<SpaceNode>("Tooth" + std::to_string(tooth)))
            teeth_.push_back({node, node->position()});
    }
    tunes_ = read_tunes();
    add_anchor("CrowApproach", {0.19f, 0.0f, -0.06f});
    add_anchor("CrowLookAt", {0.0f, 0.05f, 0.0f});
    if (works_)
        works_->set_visible(false);  // nobody sees them below the lid
}

// The share of a whole tune left in the spring; 0 before setup().
float MusicBox::energy() const {
    return tunes_.empty() ? 0.0f : std::clamp(spring_ / tune().length(), 0.0f, 1.0f);
}

// ---- its lid

void MusicBox::set_lid(bool open, bool quiet, bool crow) {
    if (lid_open_ == open)
        return;
    lid_open_ = open;
    if (!quiet) {
        tell(open ? "lid_open" : "lid_close");
        if (!crow)
            haptic(8, 0.3f);
    }
    if (lid_) {
        // Two moves would pull at one lid. The new one starts from the present angle, so a quick
        // second tap turns the lid round without a jump.
        if (lid_move_)
            lid_move_->stop();
        if (works_)
            works_->set_visible(true);
        lid_move_ = tween();
        lid_move_
            ->run(open ? 0.42f : 0.22f, open ? Ease::back_out : Ease::quad_in,
                  [this, from = lid_->rotation().x, to = open ? radians(OPEN_DEG) : 0.0f](float t) {
                      if (lid_)
                          lid_->set_rotation({lerp(from, to, t), 0.0f, 0.0f});
                  })
            .call([this] {
                // The works go out of sight only when a closing lid is down, while opening shows
                // them before it moves.
                if (works_ && !lid_open_)
                    works_->set_visible(false);
            });
    }
    if (open)
        resume(crow);
    else
        pause();
}

// Callers need not ask first: it does nothing while the box plays, is being wound, is shut or has
// run down.
void MusicBox::resume(bool crow) {
    if (active() || winding_ || !lid_open_ || spring_ <= 0.0f)
        return;
    begin(energy(), crow);
    set_processing(true);
}

// Leaves spring_, beat_ and next_note_ alone, so the tune later goes on where it stopped.
void MusicBox::pause() {
    set_processing(false);
    finish();
}

// ---- its spring

void MusicBox::drag_begin(const ToyTouch& touch) {
    winding_ = true;  // first: an opened lid must not start it now
    set_lid(true);
    pause();
    turned_ = 0.0f;
    last_angle_ = screen_angle(touch, (crank_ ? *crank_ : *this).global_position());
}

void MusicBox::drag(const ToyTouch& touch) {
    const float angle = screen_angle(touch, (crank_ ? *crank_ : *this).global_position());
    // Either direction winds. Where the angle leaps from 3.1 to -3.1, the wrapped step is 0.08 and
    // not 6.2.
    const float by = std::abs(wrap_angle(angle - last_angle_));
    last_angle_ = angle;
    // A full spring holds the crank fast; the small margin takes up rounding.
    if (spring_ >= tune().length() - 0.001f)
        return;
    turn(crank_, by);
    // A fast finger may give several clicks at once, and the rest waits for the next call: 2.0
    // radians are one click with 0.43 left.
    for (turned_ += by; turned_ >= PI / 2.0f; turned_ -= PI / 2.0f)
        click();
}

void MusicBox::click() {
    spring_ = std::min(tune().length(), spring_ + tune().length() / CLICKS);
    tell("ratchet", energy());
    haptic(8, 0.35f);
}

void MusicBox::drag_end(const ToyTouch&, bool) {
    winding_ = false;
    resume();
}

bool MusicBox::crow_use() {
    if (active() || winding_ || !visible_in_tree())
        return false;
    // The crow gets at least a third of a tune; a spring wound further keeps its beats. A shut box
    // starts by way of set_lid(), which calls resume() itself.
    spring_ = std::max(spring_, tune().length() / 3.0f);
    if (lid_open_)
        resume(true);
    else
        set_lid(true, false, true);
    return active();
}

void MusicBox::cancel(Reason reason) {
    if (reason == Reason::MODAL)
        return;
    winding_ = false;
    set_lid(false, true);
    // set_lid() does nothing to a lid already shut, so the stop is asked for here as well.
    pause();
}

// ---- its music

void MusicBox::process(double dt) {
    const float length = tune().length();
    const float slow = std::clamp(spring_ / SLOW_BEATS, 0.0f, 1.0f);
    // Beats a second, slower over the last 7 beats. With 3.5 left at 76 bpm, 0.5^0.7 is 0.62,
    // which gives 0.73 of the full pace, 0.93 beats a second. The floor of 0.3 lets the spring
    // really run out.
    const float rate = tune().bpm / 60.0f * lerp(0.3f, 1.0f, std::pow(slow, 0.7f));
    // Never more than the spring holds, so it cannot fall below zero.
    const float step = std::min(rate * frame_step(dt, LONGEST_STEP_S), spring_);
    beat_ += step;
    spring_ -= step;
    turn(drum_, 0.55f * step);
    // The crank runs back the three turns that a full winding took.
    turn(crank_, -3.0f * TAU / length * step);
    // A loop, as notes may share a beat and one step may pass several. Each is told with the
    // seconds since it was due.
    while (next_note_ < tune().notes.size() && tune().notes[next_note_].beat <= beat_) {
        const auto [at, midi] = tune().notes[next_note_++];
        tell("note", static_cast<float>(midi), (beat_ - at) / rate);
        pluck(midi);
        if (!active())
            return;  // a listener has shut it
    }
    // The tune is over, and so is the spring: beats wound on in mid-tune are dropped. The next
    // tune waits for a new winding.
    if (beat_ >= length - 0.001f) {
        beat_ = spring_ = 0.0f;
        next_note_ = 0;
        tune_ = (tune_ + 1) % tunes_.size();
    }
    if (spring_ <= 0.0001f) {
        spring_ = 0.0f;
        pause();
    }
}

void MusicBox::pluck(int midi) {
    if (teeth_.empty())
        return;
    const auto last = static_cast<float>(teeth_.size() - 1);
    // With twelve teeth, note 72 lies at 17/29 of 11, which is 6.4, so tooth 6 sounds. Notes
    // beyond the comb go to its end teeth.
    const float share = (static_cast<float>(midi) - LOWEST) / (HIGHEST - LOWEST);
    const Tooth& tooth =
        teeth_[static_cast<std::size_t>(std::clamp(std::round(share * last), 0.0f, last))];
    // Starts at the top of the jump and springs back to rest.
    tooth.node->tween()->run(0.16f, Ease::elastic_out, [tooth](float t) {
        tooth.node->set_position(tooth.rest + UP * (TOOTH_JUMP_M * (1.0f - t)));
    });
}
