/*
 * Steers a close-up and a hint while one topic waits for the harvest event. wait_for() begins the
 * wait, process() fits the hint to the view and brings the close-up back if the player stays away,
 * and finish() closes what was opened. After the event, finish() is held back until the director
 * listens or a time limit runs out.
 */
#include "features/talk_scenes/harvest_view.h"

#include <utility>

#include "features/dialogue/dialogue_director.h"
#include "features/talk_scenes/stage_hint.h"

namespace {

constexpr const char* TOPIC = "s_onb_3";
constexpr const char* EVENT = "plant_harvested";
constexpr const char* GLOW_CUE = "planter_glow";
constexpr const char* PULL_HINT = "按住花生，往上拔";
constexpr const char* FIND_HINT = "点一下花生";
constexpr double LOOK_AFTER_S = 1.4;
constexpr double PEANUTS_FLY_S = 1.8, SPEAKS_WITHIN_S = 1.0;
constexpr double LOOK_AGAIN_S = 8.0;  // after the player went back, and cannot see it from there

}  // namespace

HarvestView::HarvestView(DialogueDirector& director, StageHint& hint)
    : director_(director), hint_(hint) {
    director.supported_cues.emplace_back(GLOW_CUE);
    director.waiting_for.connect(this, [this](const std::string& event) { wait_for(event); });
    director.cue_requested.connect(this, [this](const std::string& cue) {
        if (cue == GLOW_CUE && set_glow)
            set_glow(true);
    });
    // Straight from the planter to the crow's face: the room between them would be a step back.
    director.listening_changed.connect(this, [this](bool listening) {
        if (listening && flown_)
            finish();
    });
    director.topic_finished.connect(
        this, [this](const std::string&, DialogueDirector::Status) { finish(); });
}

void HarvestView::wait_for(const std::string& event) {
    // Counts up for other events too, so a delayed look from an earlier wait finds its number
    // outdated and does nothing.
    const int wait = ++wait_;
    if (event != EVENT || director_.runner->topic_id != TOPIC)
        return;
    set_waiting(true);
    after(LOOK_AFTER_S, [this, wait] {
        if (wait == wait_ && director_.waits_for(EVENT))
            come_close();
    });
}

void HarvestView::set_waiting(bool on) {
    // Only a change has effects, so finish() can call this whether or not a wait is on.
    if (std::exchange(waiting_, on) == on)
        return;
    if (set_awaited)
        set_awaited(on);
    if (on)
        return;
    hint_.show("");
    if (set_glow)
        set_glow(false);
}

void HarvestView::come_close() {
    looked_away_s_ = 0.0;
    opened_ = true;
    if (open && (!is_open || !is_open()))
        open();
}

void HarvestView::process(double dt) {
    if (!waiting_)
        return;
    if (!director_.waits_for(EVENT)) {
        // Ends the wait first, so the timers below are set once for it. From 1.8 s on, listening
        // closes the view; at 2.8 s it closes anyway.
        set_waiting(false);
        after(PEANUTS_FLY_S, [this] {
            flown_ = true;
            if (director_.is_listening())
                finish();
        });
        after(PEANUTS_FLY_S + SPEAKS_WITHIN_S, [this] { finish(); });
        return;
    }
    const bool near = !is_open || is_open();
    // Only the step out of the close-up turns the head, or the player could not look elsewhere.
    if (std::exchange(near_, near) && !near && face)
        face();  // the hint names it, so it should be seen
    if (opened_)
        hint_.show(near ? PULL_HINT : FIND_HINT);
    // One moment close by or in sight starts the 8 s over; without in_sight, only the close-up
    // does.
    looked_away_s_ = near || (in_sight && in_sight()) ? 0.0 : looked_away_s_ + dt;
    if (looked_away_s_ >= LOOK_AGAIN_S)
        come_close();
}

void HarvestView::finish() {
    set_waiting(false);
    flown_ = false;
    // Several signals and timers end here, but close runs only for the first after an opening.
    if (std::exchange(opened_, false) && close)
        close();
}
