/*
 * Plays notes for drops, stones and the ritual. Two clocks, advanced in process(), decide whether
 * an event continues the ladder or burst before it or begins anew. The ritual's run is laid out in
 * advance as tickets, so that a skip or the bell can still call off the notes to come.
 */
#include "features/audio/stone_audio.h"

#include <algorithm>
#include <cmath>

void StoneAudio::bind(Node* gameplay) {
    join_group("stone_audio");
    open(gameplay, "stone", 14);  // the whole run rings out
}

void StoneAudio::ding(int step, float gain) {
    // Steps count from 0 and takes from 1; from step 7 on, with 8 steps, the top note repeats.
    play(sounds.take("stone_ding", std::min(step, tuning_.steps - 1) + 1), gain);
}

void StoneAudio::on_received(int) {
    if (since_drop_s_ > tuning_.ladder_lasts_s)
        step_ = 0;
    else if (since_drop_s_ < tuning_.drop_gap_s)
        return;
    // Drops inside the gap return before this, so they neither climb nor prolong the ladder.
    since_drop_s_ = 0.0;
    ding(step_++, 0.8f);
}

void StoneAudio::on_condense() {
    const bool more = since_stone_s_ < tuning_.burst_s;
    since_stone_s_ = 0.0;
    if (more) {
        ding(extra_++, 0.7f);
        return;
    }
    extra_ = step_ = 0;
    since_drop_s_ = 0.0;
    play("stone_arrive", 0.6f);
}

void StoneAudio::on_stone_start() {
    on_stone_skip();
    for (int note = 0; note < tuning_.run_notes; ++note) {
        // The exponent makes the run slow down: the first two notes lie about 0.06 s apart, the
        // last two about 0.15 s.
        const double way = std::pow(note / (tuning_.run_notes - 1.0), 1.3);
        run_.push_back(after(tuning_.run_start_s + tuning_.run_span_s * way,
                             [this, note] { play(sounds.take("stone_run", note + 1), 1.0f); }));
    }
}

void StoneAudio::on_stone_skip() {
    for (Ticket& note : run_)
        note.stop();
    run_.clear();
}

void StoneAudio::on_stone_bell() {
    on_stone_skip();
    play("stone_bell", 0.35f);
}

void StoneAudio::on_focus_end() {
    const auto strike = [this] { play("stone_bell", tuning_.focus_end_gain); };
    strike();
    after(tuning_.strokes_apart_s, strike);
}

void StoneAudio::process(double dt) {
    since_drop_s_ += dt;
    since_stone_s_ += dt;
}
