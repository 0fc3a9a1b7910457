/*
 * Keeps one owner of the music in `selected` and makes the others give way. Requests come from
 * outside or from the companion's mode signal, and a playing record is only asked to wind down
 * there. process() completes that hand-over once the record has stopped, eases its level behind
 * speech and tells the ambience how far to duck. bind() has to run first, since process() does
 * nothing without the gameplay node.
 */
#include "features/audio/music_coordinator.h"

#include <algorithm>
#include <cmath>

#include "platform/base/frame_step.h"

namespace {

// Six decibels down: 10^(-0.3) is about 0.5, so the record drops to half its amplitude.
const float BEHIND_WORDS = std::pow(10.0f, -6.0f / 20.0f);
constexpr float FADE_PER_S = 3.0f;
constexpr float BEHIND_RECORD = 0.63f;  // the ambience
constexpr double REMARK_S = 1.2;        // a murmur by the way lasts no longer

}  // namespace

void MusicCoordinator::bind(Node& gameplay) {
    gameplay_ = &gameplay;
    companion_ = gameplay.first_below<CompanionMusic>();
    if (companion_) {
        companion_->mode_changed.connect(this, [this](const std::string& mode) {
            // A mode without music gives the music up as well, so a silent session does not hold
            // the record back.
            if (!mode.empty() && companion_->has_music())
                request("companion");
            else
                release("companion");
        });
    }
    const Node* world = gameplay.parent();
    if (!world)
        return;
    words_ = world->first_below<SpokenWords>();
    if (words_) {
        words_->line_spoken.connect(
            this, [this](const std::string&, bool) { remark_left_s_ = REMARK_S; });
        words_->listening_changed.connect(this, [this](bool active) { listening_ = active; });
    }
    if (auto* record = world->find<RecordMusic>("TempRecordPlayer"))
        register_record(record);
}

void MusicCoordinator::register_record(RecordMusic* source) {
    record_ = source;
    // An empty `selected` counts as leave to sound, so a record registered before any request is
    // not muted.
    source->set_music_selected(selected.empty() || selected == "record");
}

void MusicCoordinator::request(std::string_view source) {
    if (source != "record" && source != "carousel" && source != "companion")
        return;
    selected = source;
    if (source == "record") {
        // Calls off a winding down still in progress. Otherwise process() would deselect the
        // record that has just been chosen.
        record_retires_ = false;
        if (record_)
            record_->set_music_selected(true);
    } else {
        retire_record();
    }
    if (source != "companion" && companion_ && companion_->has_music())
        companion_->stop_at_once();
}

void MusicCoordinator::release(std::string_view source) {
    // A late release from a source that has already lost the music leaves the new owner alone.
    if (selected == source)
        selected.clear();
}

void MusicCoordinator::retire_record() {
    if (!record_)
        return;
    record_retires_ = record_->playing() || record_->busy();
    if (record_retires_)
        record_->wind_down();
    else
        record_->set_music_selected(false);
}

void MusicCoordinator::retire_others() {
    retire_record();
    if (companion_ && companion_->has_music())
        companion_->stop_at_once();
}

void MusicCoordinator::process(double dt) {
    if (!gameplay_)
        return;
    const bool talking = listening_ || (words_ && words_->saying());
    const float step = FADE_PER_S * frame_step(dt);
    // The clamp lands on the target without overshooting: with a step of 0.05 the gain goes 1.0,
    // 0.95, 0.9 and so on down to 0.501.
    record_gain_ += std::clamp((talking ? BEHIND_WORDS : 1.0f) - record_gain_, -step, step);
    if (record_) {
        record_->set_dialogue_gain(record_gain_);
        if (record_retires_ && !record_->playing() && !record_->busy()) {
            record_retires_ = false;
            record_->set_music_selected(false);
        }
    }

    if (!ambience_)
        ambience_ = gameplay_->find<DuckedSound>("AmbienceAudio");
    if (ambience_) {
        const bool record_heard = selected == "record" && record_ && record_->playing();
        ambience_->set_duck(record_heard ? BEHIND_RECORD : 1.0f);
        remark_left_s_ = std::max(0.0, remark_left_s_ - dt);
        // The remark counts only here. The record's gain follows `talking` alone, so a passing
        // murmur does not lower it.
        ambience_->set_talk(talking || remark_left_s_ > 0.0);
    }
}
