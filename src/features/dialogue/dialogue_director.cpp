/*
 * Runs the crow's talks in the room: it ties the runner, which steps through a topic, to the
 * bubble that shows the steps and to the signals that ask for actions, looks, cues and sounds.
 * start_topic sets the runner going, each step comes back through on_presented, the bubble's
 * answers return to the runner, and on_finished decides what follows. A step may be parked on the
 * way, in `held_` until the stage is ready or in `gated_` until a gate lets it through. New events
 * in the profile enter by on_state_changed. entered has to run first, as it makes the content,
 * runner and bubble that the rest relies on.
 */
#include "features/dialogue/dialogue_director.h"

#include <algorithm>
#include <cassert>
#include <utility>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/dialogue/dialogue_bubble.h"
#include "features/dialogue/dialogue_scheduler.h"
#include "features/dialogue/profile_ops.h"
#include "platform/base/frame_step.h"
#include "platform/base/log.h"
#include "platform/base/text.h"
#include "platform/device/system_info.h"
#include "sky/outside_weather.h"

using dialogue::change;
using dialogue::Conditions;
using dialogue::Result;
using dialogue::Scheduler;

namespace {

// A player who has not quite met the crow has little else in the room, not even a menu.
void meet_again_when_saved(DialogueDirector& director) {
    constexpr double TRY_EVERY_S = 5.0;
    // Each timer fires once, and the callback sets the next one. The chain ends when the session
    // is read-only, when onboarding is done, or when a save succeeds and arrive takes over.
    director.after(TRY_EVERY_S, [&director] {
        GameSession& session = *director.session;
        if (session.read_only || session.view("events").contains("onboarding_done"))
            return;
        const bool free = !director.is_busy() && (!director.user_free || director.user_free());
        // The empty commit changes no section; it only finds out whether saving works again. It is
        // tried only when no talk runs and the player is free.
        if (free && session.commit_sections({}))
            director.arrive();
        else
            meet_again_when_saved(director);
    });
}

}  // namespace

std::string DialogueDirector::initiative_forced;

DialogueDirector::DialogueDirector(MakeView make_view)
    : Node("DialogueDirector"), make_view_(std::move(make_view)) {}

DialogueDirector::~DialogueDirector() = default;

void DialogueDirector::entered() {
    session = parent()->find<GameSession>("GameSession");
    input_access = parent()->find<InputCoordinator>(InputCoordinator::NODE);
    assert(session && "DialogueDirector needs a GameSession");
    if (input_access) {
        // What was bought on a page is spoken of once the page is closed.
        input_access->input_access_changed.connect(this, [this](bool free) {
            if (free && inside_tree())  // a room that is closed frees it, too
                defer([this] { consider_placed(); });
        });
    }

    content = dialogue::Content::loaded(content_root);
    runner = std::make_unique<dialogue::Runner>(*content, *session);
    runner->scene_facts = [this] { return scene_facts(); };
    runner->presented.connect([this](const Step& step) { on_presented(step); });
    runner->finished.connect([this](const Result& result) { on_finished(result); });
    runner->storage_problem.connect(
        [](const std::string& problem) { log_warning("Dialogue save failed: " + problem); });

    bubble = make_view_ ? &make_view_(*this) : &make<DialogueBubble>("DialogueBubble");
    const Json& typing = config()["typing"];
    // The view's present value is the fallback for each setting, so the configuration may name
    // just some of them.
    bubble->typing_ms_per_char = typing["ms_per_char"].to_real(bubble->typing_ms_per_char);
    bubble->typing_min_s = typing["min_s"].to_real(bubble->typing_min_s);
    bubble->typing_max_s = typing["max_s"].to_real(bubble->typing_max_s);
    set_language(language);
    // While a gate holds a line, the bubble does not show it yet. A tap must not carry the runner
    // past it.
    bubble->continue_requested.connect(this, [this] {
        if (!gated_)
            runner->advance();
    });
    bubble->option_chosen.connect(this, [this](const std::string& id) { runner->choose(id); });
    bubble->input_submitted.connect(this, [this](const std::string& text) { on_input(text); });
    bubble->input_skipped.connect(this, [this] { runner->skip_input(); });
    bubble->close_requested.connect(this, [this] { close(); });
    bubble->auto_elapsed.connect(this, [this] { on_auto_elapsed(); });

    // Events already in the profile count as known before the signal is connected; otherwise the
    // first change would report them all as fresh.
    for (const auto& [id, event] : session->view("events").entries())
        known_events_.insert(id);
    session->state_changed.connect(
        this, [this](const std::vector<std::string>& sections) { on_state_changed(sections); });
    hear_input();
    if (auto_arrive)
        defer([this] { arrive(); });
}

// --- Shorthands ---

Json DialogueDirector::state() const {
    return session->snapshot();
}

bool DialogueDirector::writable() const {
    return session->initialized && !session->read_only;
}

std::int64_t DialogueDirector::now() const {
    return session->clock.now_unix();
}

bool DialogueDirector::seen(const std::string& topic_id) const {
    return session->view("dialogue")["seen_topics"].contains(topic_id);
}

bool DialogueDirector::has_event(std::string_view id) const {
    return session->view("events").contains(id);
}

Json DialogueDirector::today_flags() const {
    return Conditions::today_flags(state(), session->clock.local_datetime());
}

bool DialogueDirector::today(std::string_view flag) const {
    return dialogue::holds_text(today_flags(), flag);
}

// Reads a setting given in minutes, as is the fallback, but returns seconds: 30 becomes 1800.
double DialogueDirector::minutes(const char* key, double fallback) const {
    return 60.0 * config()[key].to_real(fallback);
}

bool DialogueDirector::commit(std::vector<Json> ops) {
    return runner->commit_ops(ops);
}

bool DialogueDirector::set_today(const std::string& flag) {
    return commit({change("today", {{"id", flag}})});
}

bool DialogueDirector::saying() const {
    return runner->active && runner->current["type"].to_text() == "say";
}

bool DialogueDirector::waiting() const {
    return runner->active && runner->current["type"].to_text() == "wait";
}

bool DialogueDirector::waits_for(std::string_view event) const {
    return waiting() && runner->current["event"].to_text() == event;
}

// --- Topics ---

bool DialogueDirector::is_busy() const {
    // The runner exists only after entered, so this may be asked earlier and then says no.
    return runner && runner->active;
}

// `blocking_` belongs to the topic started last and says something only while one runs, hence the
// check for a running talk.
bool DialogueDirector::mutters() const {
    return is_busy() && !blocking_;
}

std::string DialogueDirector::current_topic() const {
    return is_busy() ? runner->topic_id : std::string();
}

// True means that the request is dealt with, not always that this topic now runs: a place_gate
// that holds it back also gives true, which keeps play_moment from trying another. Topics listed
// in `topics_off` still start for `dev_play` or as a trial.
bool DialogueDirector::start_topic(std::string id) {
    if (runner->active || !content->is_available(id))
        return false;
    if (dialogue::holds_text(config()["topics_off"], id) && !dev_play && !runner->trial_next)
        return false;
    if (id == "chat_hub" && first_companion_due())
        id = config()["first_companion"].to_text();
    if (place_gate && !place_gate(id))
        return true;

    // Must be settled before the runner starts, because on_presented reads it for the first step.
    blocking_ = !topic(id)["ambient"].to_bool();
    bubble->set_closable(blocking_ && topic(id)["moment"].to_text() != "onboarding");
    // A topic can be over, or have led on to another, by the time start returns. Only one that is
    // still running under its own id counts as started.
    if (!runner->start(id) || !runner->active || runner->topic_id != id)
        return false;
    murmur_stop();
    topic_started.emit(id);
    return true;
}

// A topic that would not start is excluded and the scheduler is asked again, at most six times in
// all. The context is built once, so the exclusions add up over the tries. A bark ends the search
// whether or not it plays.
bool DialogueDirector::play_moment(const std::string& moment) {
    constexpr int MOST_TRIES = 6;
    if (runner->active)
        return false;
    dialogue::Context context = runner->context();
    for (int i = 0; i < MOST_TRIES; ++i) {
        const dialogue::Pick pick = Scheduler::pick(moment, *content, context);
        if (pick.kind == dialogue::Pick::Kind::BARK)
            return play_bark(pick.id);
        if (pick.kind == dialogue::Pick::Kind::NONE)
            return false;
        if (start_topic(pick.id))
            return true;
        context.exclude.push_back(pick.id);
    }
    return false;
}

// Without a topic, only murmurs and the bubble have to go. A choice with `on_ignore` is treated as
// ignored, so the content decides what follows; any other step aborts the talk. A line still at
// the gate is dropped first, so that it can't appear afterwards.
void DialogueDirector::close() {
    gated_.reset();
    if (!runner->active) {
        murmur_stop();
        bubble->hide_bubble();
    } else if (runner->current["type"].to_text() == "choice" &&
               runner->current.contains("on_ignore")) {
        runner->ignore_choice();
    } else {
        runner->abort();
    }
}

// A sticky event is remembered, so a wait that begins after it has happened is met at once in
// begin_wait. One that is not sticky reaches only what the runner is doing now.
bool DialogueDirector::report_scene_event(const std::string& event_id, bool sticky) {
    if (sticky)
        sticky_events_.insert(event_id);
    if (event_id == "lamp_on")
        consider_asks("lamp_on");
    return runner->notify_event(event_id);
}

// An event is written once: if it is already in the profile the call returns false and the time of
// its first occurrence stays.
bool DialogueDirector::note_event(const std::string& event_id) {
    if (!writable() || has_event(event_id))
        return false;
    return commit({change("event", {{"id", event_id}, {"at", now()}})});
}

// --- Steps ---

void DialogueDirector::on_presented(const Step& step) {
    unanswered_s_ = 0.0;
    typed_ = false;
    end_wait_prompt();
    if (step.kind == Step::Kind::WAIT)
        return begin_wait(step);
    set_blocking_input(blocking_ && !pet_through_now());
    // The first step of a blocking talk tells the stage that the crow wants to be listened to, and
    // may be held until release_first_line. A wait ends the listening, so the step after it can be
    // held again. A talk handed over from another with pacing on goes on without the hold.
    if (blocking_ && !listening_) {
        listening_ = true;
        listening_changed.emit(true);
        if (hold_first_line && !handed_over_) {
            held_ = std::make_unique<Step>(step);
            held_s_ = 0.0;
            return;
        }
    }
    show_step(step);
}

void DialogueDirector::begin_wait(const Step& step) {
    // The event came before the wait did. Reporting it now lets the talk go on without giving the
    // room back first.
    if (sticky_events_.contains(step.event)) {
        runner->notify_event(step.event);
        return;
    }
    // A wait leaves the room to the player, who may have to do something there, so the listening,
    // the bubble and the input lock all end here.
    end_listening();
    bubble->hide_bubble();
    set_blocking_input(false);
    wait_s_ = 0.0;
    hint_given_ = false;
    // Counts how often this talk has waited for the same event; on_finished clears the counts.
    ++waits_[step.event];
    perform("", "", step.cue);
    waiting_for.emit(step.event);
}

// Signals only if listening was on, so each true that listeners hear is matched by one false. A
// held first line is dropped with it.
void DialogueDirector::end_listening() {
    held_.reset();
    if (std::exchange(listening_, false))
        listening_changed.emit(false);
}

// Choices and inputs never go to the gate. When `line_gate` returns true the line is parked, and
// release_gated later passes `through_gate` so that the gate isn't asked about it twice.
void DialogueDirector::show_step(const Step& step, bool through_gate) {
    if (step.kind == Step::Kind::CHOICE)
        return bubble->show_choice(step.options, !blocking_);
    if (step.kind == Step::Kind::INPUT)
        return bubble->show_input(step);
    if (!through_gate && line_gate && line_gate(step))
        gated_ = std::make_unique<Step>(step);
    else
        show_say(step);
}

void DialogueDirector::show_say(const Step& step) {
    if (!pet_through_now()) {
        for (const std::string& layer : step.also)
            expression_requested.emit(layer);
    }
    perform(step.action, step.look, step.cue);

    // A blocking line without a time of its own gets one from pace_read_s. An ambient one keeps
    // its zero here, and speak then gives it the time for barks.
    const double auto_s = blocking_ && step.auto_s <= 0.0 ? pace_read_s(step.text) : step.auto_s;
    bubble->auto_after_tap_s = pacing_on() && blocking_ ? pace("after_tap_s", 0.6) : -1.0;
    speak({.text = step.text,
           .ambient = !blocking_,
           .auto_s = auto_s,
           .big = step.style == "big",
           .tone = step.tone,
           .small = step.style == "small"},
          step.sound);
}

double DialogueDirector::bark_s() const {
    return config()["bark_auto_s"].to_real(2.4);
}

void DialogueDirector::speak(dialogue::SpeechView::Line line, const std::string& sound) {
    // An ambient line always leaves here with a time from the content or from bark_s, which is 2.4
    // seconds unless configured. A blocking line keeps what it was given.
    if (line.ambient && line.auto_s <= 0.0)
        line.auto_s = bark_s();
    bubble->show_line(line);
    shown_ = {line.text, line.big, line.small};
    line_spoken.emit(line.tone, line.ambient);
    if (!sound.empty())
        sound_requested.emit(sound);
}

// The step is moved out before it is shown, so a second call, or the timeout in process, finds
// nothing left to release.
void DialogueDirector::release_first_line() {
    if (const auto step = std::move(held_))
        show_step(*step);
}

// The gate may answer late. The line is shown only if the runner still stands at the same node of
// the same topic; otherwise it is dropped. `change` can alter the step just before it appears.
void DialogueDirector::release_gated(const std::function<void(Step&)>& change) {
    const auto step = std::move(gated_);
    if (!step || !runner->active || runner->current["id"].to_text() != step->node ||
        runner->topic_id != step->topic)
        return;
    if (change)
        change(*step);
    show_step(*step, true);
}

// What the end of the bubble's time means depends on what is going on: with no topic the next
// murmur comes, during a wait only the bubble goes while the wait continues, an open choice counts
// as ignored, and a line leads on to the next step. While a line is at the gate nothing moves.
void DialogueDirector::on_auto_elapsed() {
    if (gated_)
        return;
    if (!runner->active) {
        murmur_next();
    } else if (waiting()) {
        bubble->hide_bubble();
    } else if (runner->current["type"].to_text() == "choice") {
        runner->ignore_choice();
    } else {
        runner->advance();
    }
}

void DialogueDirector::on_input(const std::string& text) {
    // Topic and field are read before submit_input, which may take the runner to another node or
    // end the talk.
    const std::string topic = runner->topic_id;
    const bool kept = runner->speakable(runner->current["field"].to_text(), trim_typed(text));
    const std::string problem = runner->submit_input(text);
    if (!kept)
        Draft::clear_all(dialogue::typed_in(topic));
    // "inactive" gets no message, since no input is open that it could belong to. Other problems
    // are looked up by name: "empty" would become the text `input_empty`.
    if (!problem.empty() && problem != "inactive")
        bubble->show_input_error(ui_text("input_" + problem));
}

void DialogueDirector::perform(const std::string& action, const std::string& look,
                               const std::string& cue) {
    const auto report = [&](const std::string& kind, const std::string& id) {
        presentation_missing.emit(kind, id);
        // The signal goes out every time, but the log gets each kind and id once: insert gives
        // true only for a new entry.
        if (reported_missing_.insert(kind + "/" + id).second)
            log_warning(format("Dialogue presentation missing (%s): %s", kind.c_str(), id.c_str()));
    };
    // While petting goes through, the crow's action and look are left alone; the cue below is
    // still sent.
    if (!pet_through_now()) {
        if (!action.empty()) {
            const dialogue::Content::Clip clip = content->action_clip(action);
            if (clip.missing)
                report("action", action);
            action_requested.emit(clip.action, clip.clip);
        }
        if (!look.empty())
            look_requested.emit(look);
    }
    if (cue.empty())
        return;
    // An unsupported cue is reported and nevertheless emitted.
    if (std::ranges::find(supported_cues, cue) == supported_cues.end())
        report("cue", cue);
    cue_requested.emit(cue);
}

void DialogueDirector::set_blocking_input(bool on) {
    // A token other than zero means that the input is held. Asking for the state that already
    // exists does nothing, so acquire and release stay paired even though each step calls this.
    if (!input_access || on == (token_ != 0))
        return;
    if (on)
        token_ = input_access->acquire(this, "dialogue");
    else
        input_access->release(std::exchange(token_, 0));
}

// --- The end of a topic ---

void DialogueDirector::on_finished(const Result& result) {
    const std::string id = result.topic;
    // Only a talk that reached its end discards its drafts; after an abort or a failed save they
    // remain.
    if (result.status == Status::ENDED)
        Draft::clear_all(dialogue::typed_in(id));
    // All that belongs to the finished talk is cleared before topic_finished goes out, so
    // listeners find the room free.
    gated_.reset();
    end_wait_prompt();
    end_listening();
    bubble->hide_bubble();
    set_blocking_input(false);
    waits_.clear();
    handed_over_ = false;
    topic_finished.emit(id, result.status);
    if (first_days_on() && first_days_main(id))
        visit_.opening_ended_at = clock_s_;
    // A trial ends here: its requests, marks and follow-ups are not carried out, and the next
    // topic is started as a trial as well.
    if (result.trial) {
        hand_over(result.next_topic, true);
        return;
    }

    for (const std::string& request : result.requests) {
        if (request == "hide_peanut")
            hide_peanut_now();
        request_made.emit(request);
    }
    const bool ended = result.status == Status::ENDED;
    if (result.status == Status::SAVE_FAILED && topic(id)["moment"].to_text() == "onboarding")
        meet_again_when_saved(*this);
    if (ended) {
        if (id.starts_with("s_daily_") && runner->session_memory["mood"].to_text() == "low")
            consider_asks("mood_low");
        if (id == "harvest_cheer")
            consider_asks("harvest");
        queue_tap_scene(id);
        // A mark with `keep` outlives the start of its topic and is removed only when that very
        // topic has ended.
        const Json& mark = session->view("dialogue")["hooks"]["activity"];
        if (mark["keep"].to_bool() && mark["topic"].to_text() == id)
            commit({change("activity_clear")});
    }

    bool goes_on = false;
    if (!result.next_topic.empty() && !drops_next_topic(id, result.next_topic)) {
        if (result.next_topic == config()["first_low"]["scene"].to_text())
            set_today("breathe_offered");
        // If the talk was ambient and the player is busy, the next topic waits for them. It counts
        // as going on even if it is given up later, so follow_up doesn't start something else
        // meanwhile.
        goes_on = !blocking_ && user_free && !user_free();
        if (goes_on)
            go_on_when_free(result.next_topic, 0.0);
        else
            goes_on = hand_over(result.next_topic, false);
    }
    if (ended && !goes_on)
        follow_up(id);
    if (!runner->active)
        rest_after(id, ended);
}

bool DialogueDirector::hand_over(const std::string& next, bool trial) {
    if (runner->active || !content->is_available(next))
        return false;
    // Both flags are set before the start because they are read during it. Afterwards
    // `handed_over_` stays only if the topic really started, and `trial_next` is reset in any
    // case.
    handed_over_ = pacing_on();
    runner->trial_next = trial;
    const bool started = start_topic(next);
    handed_over_ = handed_over_ && started;
    runner->trial_next = false;
    return started;
}

// What the crow says by the way leaves the room to the player: the talk that it leads to takes away
// no menu or page that they have opened meanwhile.
void DialogueDirector::go_on_when_free(const std::string& next, double waited_s) {
    constexpr double AGAIN_S = 0.5, LATEST_S = 60.0;  // then nobody remembers the first words
    // Tried at once and then every half second, the last time after 60 seconds. If another talk
    // runs when the player becomes free, hand_over refuses and the topic is not tried again.
    if (user_free() && (!can_remark || can_remark()))
        hand_over(next, false);
    else if (waited_s < LATEST_S)
        after(AGAIN_S, [this, next, waited_s] { go_on_when_free(next, waited_s + AGAIN_S); });
}

bool DialogueDirector::drops_next_topic(const std::string& id, const std::string& next) const {
    if (next != config()["first_low"]["scene"].to_text())
        return false;
    const bool teaches = config()["teach_breathe"].contains(id);
    // Only the scene named in `first_low` can be dropped: when no low mood is open, when it was
    // offered today, or when the initiative setting forbids it after an arrival. A topic listed in
    // `teach_breathe` is exempt from the last of these.
    return first_low_open().is_null() || today("breathe_offered") ||
           (!initiative_allows("after_mood") && topic(id)["moment"].to_text() == "arrive" &&
            !teaches);
}

// What the crow does next by itself.
void DialogueDirector::follow_up(const std::string& id) {
    if (runner->active)
        return;
    // After an arrival there is either just a note of the time, or the later opening, or the main
    // hook. Other topics lead to the main hook only if they were the talk after a mood, and the
    // exchange makes that count once.
    if (topic(id)["moment"].to_text() == "arrive") {
        if (initiative_minimal())
            visit_.opening_ended_at = clock_s_;
        else if (later_on())
            after_opening();
        else
            consider_main_hook();
    } else if (std::exchange(after_mood_running_, false) && !later_on()) {
        consider_main_hook();
    }
}

void DialogueDirector::rest_after(const std::string& id, bool ended) {
    after_mood_running_ = false;
    // The order is a ranking: a waiting opening comes first, and offer_now_event does nothing if a
    // talk has begun by then.
    defer([this, id, ended] {
        if (opening_waits_ && !runner->active)
            play_opening();
        consider_placed();
        offer_now_event();
        if (ended)
            say_farewell_after(id);
    });
}

// --- What happens in the profile ---

void DialogueDirector::on_state_changed(const std::vector<std::string>& sections) {
    if (std::ranges::find(sections, "layout") != sections.end())
        defer([this] { consider_placed(); });
    if (std::ranges::find(sections, "events") == sections.end())
        return;

    std::vector<std::string> fresh;
    std::set<std::string, std::less<>> all;
    for (const auto& [id, event] : session->view("events").entries()) {
        all.insert(id);
        if (!known_events_.contains(id))
            fresh.push_back(id);
    }
    // Replaced before anybody is told, since a talk that moves on may save and bring us back here;
    // the same events must not look fresh again. With "a" known and "a" and "met" in the profile,
    // only "met" is fresh. An event that was removed and returns is fresh once more.
    known_events_ = std::move(all);
    if (fresh.empty())
        return;
    sticky_events_.insert(fresh.begin(), fresh.end());
    for (const std::string& id : fresh)
        runner->notify_event(id);

    // Collects the events that topics of the moment "event" refer to. Others would have nobody to
    // speak of them and are not queued.
    dialogue::Ids told;
    for (const auto& [id, one] : content->topics.entries()) {
        if (one["moment"].to_text() != "event")
            continue;
        for (std::string& event : Conditions::referenced_events(one["when"]))
            told.insert(std::move(event));
    }
    Json pending = session->view("dialogue")["pending_events"];
    const std::size_t before = pending.size();
    for (const std::string& id : fresh) {
        if (told.contains(id) && !dialogue::holds_text(pending, id))
            pending.push(id);
    }
    // Saved only when something was added. This writes the dialogue section, not the events, so
    // the change it causes stops at the check above.
    if (pending.size() > before) {
        Json talk = session->section("dialogue");
        talk.set("pending_events", pending);
        session->commit_sections({{"dialogue", talk}});
    }
    defer([this] { offer_now_event(); });
}

bool DialogueDirector::offer_now_event() {
    if (!writable() || runner->active || !initiative_allows("now_events") || first_open_only())
        return false;
    const Json pending = session->view("dialogue")["pending_events"];
    if (pending.empty())
        return false;
    // Goes through the topics in their stored order and starts the first unseen one that is marked
    // `now` and refers to a pending event. If that one won't start, no other is tried.
    for (const auto& [id, one] : content->topics.entries()) {
        const bool of_pending = one["moment"].to_text() == "event" && one["now"].to_bool() &&
                                !seen(id) && !dialogue::holds_text(config()["lasting_marks"], id) &&
                                std::ranges::any_of(Conditions::referenced_events(one["when"]),
                                                    [&](const std::string& event) {
                                                        return dialogue::holds_text(pending, event);
                                                    });
        if (of_pending)
            return start_topic(id);
    }
    return false;
}

// --- Over time ---

void DialogueDirector::process(double dt) {
    if (paused_)
        return;
    constexpr float LONGEST_UNSEEN_S = 0.5f;  // of what runs on without being watched
    const double shown = frame_step(dt);
    watch_sky(frame_step(dt, LONGEST_UNSEEN_S));
    later_tick(frame_step(dt, LONGEST_UNSEEN_S));
    watch_hand(shown);
    // Time is counted only while a line is held. The limit keeps a talk from staying silent when
    // the stage never releases it.
    if (held_ && (held_s_ += shown) >= hold_timeout_s) {
        log_warning(
            "Dialogue first line released by timeout; stage never called release_first_line()");
        release_first_line();
    }
    if (waiting())
        watch_wait(shown);
    else if (asks())
        watch_question(shown);
}

void DialogueDirector::watch_wait(double dt) {
    wait_s_ += dt;
    // Kept as a value of its own, because the signals sent below may move the runner to another
    // node.
    const Json node = runner->current;
    const double hint_after_s = node["hint_after_s"].to_real();
    // The hint comes once per wait, and not at all if the time is missing or zero. With 8 it is
    // sent in the first frame in which the wait has lasted 8 seconds.
    if (!hint_given_ && hint_after_s > 0.0 && wait_s_ >= hint_after_s) {
        hint_given_ = true;
        perform("", "", node["hint_cue"].to_text());
    }
    wait_prompts();
    const double limit = wait_limit();
    // A limit of zero lets the wait go on until its event comes.
    if (limit > 0.0 && wait_s_ >= limit)
        runner->timeout_wait();
}

void DialogueDirector::notice(Notice what) {
    if (what == Notice::paused)
        set_paused(true);
    else if (what == Notice::resumed)
        set_paused(false);
    else if (what == Notice::close_request)
        note_session_end();
}

void DialogueDirector::set_paused(bool on) {
    if (on == paused_)
        return;
    paused_ = on;
    bubble->paused = on;
    unanswered_s_ = 0.0;
    nobody_there_ = false;
    if (on) {
        paused_at_ = now();
        // A paused app may be ended without another notice, so the visit is written down now.
        note_session_end();
    } else if (writable() && now() < paused_at_) {  // the clock was set back meanwhile
        // With the clock behind the moment of the pause, the time away can't be told, so stored
        // times are settled instead of greeting again. Otherwise an absence of 30 minutes, unless
        // configured, counts as a new arrival: 20 minutes give 1200 of 1800 seconds, and nothing
        // happens.
        settle_future_times();
    } else if (static_cast<double>(now() - paused_at_) >= minutes("arrive_gap_min", 30.0)) {
        arrive();
    }
}

void DialogueDirector::note_session_end() {
    if (!record_session_end || !writable())
        return;
    const Json garden = session->section("garden");
    Json metadata = session->section("metadata");
    // A photo comes while somebody is there: the next visit hears of it.
    const auto photos = static_cast<std::int64_t>(session->view("collection")["photos"].size());
    const Json& before = session->view("dialogue")["last_seen"];
    // Must come before `last_seen` is overwritten below. Going from 3 photos to 5 notes one
    // `photo_added`, not two, and a second call with the same count notes none. Without an earlier
    // `last_seen` there is nothing to compare with.
    if (before.is_object() && photos > before["photos"].to_int())
        commit({change("day", {{"id", "photo_added"}, {"at", now()}})});
    // Taken only after the commit above, so that writing the section back doesn't undo what it may
    // have changed there.
    Json talk = session->section("dialogue");
    metadata.set("last_session_end_at", now());
    talk.set("last_seen", Json::object({{"at", now()},
                                        {"garden_stage", garden["stage"].to_int()},
                                        {"garden_planted", garden["planted"].to_bool()},
                                        {"photos", photos},
                                        {"items", session->view("inventory").size()}}));
    session->commit_sections({{"metadata", metadata}, {"dialogue", talk}});
}

// --- Language and facts ---

std::string DialogueDirector::current_language() const {
    return runner->lang;
}

void DialogueDirector::set_language(const std::string& choice) {
    language = choice;
    // A candidate fits by itself or before a separator: "en" fits "en_US" and "en-GB", but not
    // "eng".
    const auto matches = [](const std::string& locale, const std::string& candidate) {
        return locale == candidate || locale.starts_with(candidate + "_") ||
               locale.starts_with(candidate + "-");
    };
    std::vector<std::string> candidates = content->languages();
    const std::vector<std::string> fallbacks = content->fallback_chain();
    const Json& released = config()["auto_languages"];
    const bool automatic = choice == "auto";
    // Automatic choice is limited to the languages listed in `auto_languages`, if there are any. A
    // language chosen by hand may be any that the content has.
    if (automatic && !released.empty()) {
        candidates.clear();
        for (const Json& one : released.items())
            candidates.push_back(one.to_text());
    }
    const std::string locale = automatic ? system_info().locale : choice;
    const auto found = std::ranges::find_if(
        candidates, [&](const std::string& one) { return matches(locale, one); });
    // With "fr_FR" as locale and "en" and "zh" released, nothing matches and the first released
    // one, "en", is taken. Without a released list the fallback chain decides, and an empty chain
    // gives "zh".
    runner->lang = found != candidates.end()        ? *found
                   : automatic && !released.empty() ? candidates.front()
                   : fallbacks.empty()              ? "zh"
                                                    : fallbacks.front();
    runner->fallback_langs = fallbacks;
    // Comes last because ui_text needs the runner's new language.
    bubble->set_hint_text(ui_text("tap_to_continue"));
}

std::string DialogueDirector::ui_text(const std::string& key) const {
    return runner->localized(config()["ui_text"][key]);
}

void DialogueDirector::set_reduce_motion(bool on) {
    bubble->reduce_motion = on;
}

void DialogueDirector::set_anchor_provider(
    std::function<std::optional<dialogue::HeadPoint>()> provider) {
    bubble->anchor_provider = std::move(provider);
}

Json DialogueDirector::scene_facts() const {
    // The room may have no such node, or one that names no weather yet; `fallback_weather` stands
    // in for both.
    const auto* sky = parent()->find<OutsideWeather>("OutsideVista");
    const std::string preset = sky ? sky->weather_preset() : "";
    Json facts = Json::object(
        {{"weather", preset.empty() ? fallback_weather : preset}, {"objects", objects}});
    // For the moon and the stars: "Night" may be overcast.
    if (sky && sky->weather() == Weather::CLEAR_SKY && sky->time_of_day() == DayPhase::NIGHT)
        facts.edit("objects").set("sky", "stars");
    // Set last, so extra facts win. An extra `objects` replaces the whole record, including the
    // stars set above.
    if (extra_facts) {
        const Json extra = extra_facts();
        for (const auto& [key, value] : extra.entries())
            facts.set(key, value);
    }
    return facts;
}
