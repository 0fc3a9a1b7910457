// When the crow speaks by itself: how much, how soon, and the one-line talk that needs no topic.

#include <algorithm>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/dialogue/dialogue_director.h"
#include "features/dialogue/dialogue_scheduler.h"
#include "features/dialogue/placeholders.h"
#include "features/dialogue/profile_ops.h"
#include "platform/base/text.h"
#include "platform/tree/input_event.h"
#include "sky/outside_weather.h"

using dialogue::change;
using dialogue::Conditions;

// Decides whether the crow may speak unasked, and plays the short lines that need no topic.
// Minimal mode cuts the initiative down to an allowed list, while pacing adds pauses and waits
// until the player is idle. later_tick() drives the visit: it advances the clocks and every two
// seconds looks for one thing to start. What was started is noted in those clocks, and the later
// checks read them. Input resets the signs of absence that watch_question() builds up.
bool DialogueDirector::initiative_minimal() const {
    // The first of the three that names a mode wins. Any other value, an empty one included,
    // passes the choice on, at last to the config, where everything but "minimal" means full.
    for (const std::string& choice : {initiative_override, initiative_forced, INITIATIVE.get()}) {
        if (choice == "full" || choice == "minimal")
            return choice == "minimal";
    }
    return config()["initiative_mode"].to_text() == "minimal";
}

// Full mode allows every kind. The list is read only in minimal mode, so a kind missing there is
// silent in that mode alone.
bool DialogueDirector::initiative_allows(std::string_view kind) const {
    return !initiative_minimal() || dialogue::holds_text(config()["initiative_allow"], kind);
}

bool DialogueDirector::pacing_on() const {
    return config()["pacing"]["on"].to_bool() && PACING.get() != "old";
}

double DialogueDirector::pace(const char* key, double fallback) const {
    return config()["pacing"][key].to_real(fallback);
}

double DialogueDirector::pace_read_s(const std::string& text) const {
    if (!pacing_on())
        return 0.0;
    // The stripped copy only tells whether there are words at all. The time is counted from the
    // trimmed text with its punctuation, in code points, so that letters of several bytes do not
    // count more than once.
    const std::string_view words = trim(text);
    std::string left(words);
    for (const char* dot : {"…", ".", "。", " ", "　"})
        left = replace_all(left, dot, "");
    if (left.empty())
        return pace("dots_s", 1.0);
    // With the fallback values, 20 characters give 1.5 + 2.0 = 3.5 seconds. Two characters give
    // 1.7 and are raised to 1.8, and 50 give 6.5 and are cut to 5.0.
    return std::clamp(pace("read_base_s", 1.5) + static_cast<double>(code_point_count(words)) *
                                                     pace("read_per_char_s", 0.1),
                      pace("read_min_s", 1.8), pace("read_max_s", 5.0));
}

void DialogueDirector::input(InputEvent& event) {
    using enum InputEvent::Kind;
    // Only touches and the mouse buttons restart the idle time. Typing is kept apart in `typed_`,
    // which stops asks() from treating the question as unanswered.
    if (event.kind == touch || event.kind == drag || event.kind == mouse_button)
        touch_ms_ = Clock::ticks_ms();
    typed_ |= event.kind == text || event.kind == composition;
    // Every event that arrives here proves that someone is there, whatever its kind.
    unanswered_s_ = 0.0;
    nobody_there_ = false;
}

// Without pacing the player always counts as idle, so callers need no check of their own. A
// missing `user_free` does not hold anything back.
bool DialogueDirector::user_idle() const {
    if (!pacing_on())
        return true;
    if (user_free && !user_free())
        return false;
    return static_cast<double>(Clock::ticks_ms() - touch_ms_) >= 1000.0 * pace("idle_s", 20.0);
}

bool DialogueDirector::offer_ok() const {
    // The count belongs to the visit and starts again with arrive(), but the time of the last
    // offer does not. A quick return therefore still has to wait out the gap.
    return !pacing_on() || (visit_.offers < pace("offers_per_open", 1.0) &&
                            clock_s_ - offer_at_ >= 60.0 * pace("offer_gap_min", 20.0));
}

void DialogueDirector::note_offer() {
    ++visit_.offers;
    offer_at_ = clock_s_;
}

bool DialogueDirector::can_initiate(bool offer) const {
    // Offers and plain remarks have separate permissions. Without pacing the permission alone
    // decides, and none of the pauses below apply.
    if (!initiative_allows(offer ? "tea_call" : "remarks"))
        return false;
    if (!pacing_on())
        return true;
    if (runner->active || murmuring() || bubble->is_showing() || !user_idle())
        return false;
    return visit_.open_s >= minutes("quiet_after_open_min", 2.0) &&
           clock_s_ - initiative_at_ >= minutes("initiative_gap_min", 10.0) &&
           (!offer || offer_ok());
}

// An offer is also an initiative and so sets both clocks, while a remark leaves the allowance for
// offers alone.
void DialogueDirector::note_initiative(bool offer) {
    initiative_at_ = clock_s_;
    if (offer)
        note_offer();
}

// On the day when both meet, the crow leaves it at that for a while.
bool DialogueDirector::first_open_only() {
    if (!pacing_on() || visit_.met_before)
        return false;
    // A negative time means that the end of the onboarding has not been noticed yet. The hold of
    // 30 minutes by default runs from the first call that notices it, so calling this has an
    // effect.
    if (met_done_at_ < 0.0) {
        if (has_event("onboarding_done"))
            met_done_at_ = clock_s_;
        return true;
    }
    return clock_s_ - met_done_at_ < 60.0 * pace("first_open_hold_min", 30.0);
}

// --- Questions that nobody answers ---

bool DialogueDirector::asks() const {
    // Somebody who has begun to type is answering, so the question must not be closed over their
    // words.
    if (!runner->active || runner->trial || !blocking_ || held_ || typed_)
        return false;
    const std::string &type = runner->current["type"].to_text(), &id = runner->topic_id;
    return (type == "choice" || type == "input") && topic(id)["moment"].to_text() != "onboarding" &&
           id != content->grave_words["answer"].to_text();  // it stays, however long that takes
}

// Who has gone finds a crow that lives, not one that has been waiting since the morning. A mark
// over its head keeps the question for them.
void DialogueDirector::watch_question(double dt) {
    if ((unanswered_s_ += dt) < pace("unanswered_s", 180.0))
        return;
    nobody_there_ = true;
    // Both the id and the decision are taken before close(), since they are read from the running
    // talk that it ends.
    const std::string id = runner->topic_id;
    // A mark is raised only if nothing else takes care of the question: no branch for being
    // ignored, no ritual that returns by itself, and no hook still pending.
    const bool lost = !runner->current.contains("on_ignore") &&
                      !topic(id)["repeat"]["ritual"].to_bool() && !has_pending_hook();
    close();
    if (lost)
        commit({change("ask_raise", {{"topic", id}, {"at", now()}})});
}

// --- Waits for the player ---

double DialogueDirector::wait_limit() const {
    const Json& node = runner->current;
    const std::string& event = node["event"].to_text();
    const Json& limits = config()["pacing"]["wait_timeouts"][runner->topic_id][event];
    const auto times = waits_.find(event);
    if (!pacing_on() || limits.empty() || times == waits_.end())
        return node["timeout_s"].to_real();
    // Attempts are counted from 1 and the list from 0, and the last limit serves all further
    // attempts. With limits of 60 and 30, the third wait has attempt 2, which is held to index 1
    // and gives 30.
    const auto attempt = static_cast<std::size_t>(times->second - 1);
    return limits[std::min(attempt, limits.size() - 1)].to_real();
}

void DialogueDirector::wait_prompts() {
    const std::string event = runner->current["event"].to_text();
    if (!pacing_on() || !dialogue::holds_text(config()["pacing"]["prompt_events"], event))
        return;
    // The level lets each prompt out once per wait. The two tests are not exclusive, so a long
    // frame can give the hint and the nudge in one call, still in that order.
    if (prompt_level_ == 0 && wait_s_ >= pace("hint_s", 5.0)) {
        prompt_level_ = 1;
        wait_prompt.emit(event, 1);
    }
    if (prompt_level_ == 1 && wait_s_ >= pace("nudge_s", 12.0)) {
        prompt_level_ = 2;
        perform("nod", config()["pacing"]["prompt_look"][event].to_text("player"), "");
        wait_prompt.emit(event, 2);
    }
}

void DialogueDirector::end_wait_prompt() {
    // Listeners hear of the end only if a prompt was out, and resetting the level makes the next
    // wait begin with the hint again.
    if (std::exchange(prompt_level_, 0) > 0)
        wait_prompt.emit("", 0);
}

// --- The quiet stretches of a visit ---

bool DialogueDirector::later_on() const {
    return config()["hook_after_min"].to_real() > 0.0;
}

void DialogueDirector::later_tick(double dt) {
    constexpr double CHECK_EVERY_S = 2.0;
    // The clocks run before any early return, because the pauses of other methods are measured by
    // them, also during a talk and when later_on() is false.
    clock_s_ += dt;
    visit_.open_s += dt;
    next_check_s_ -= dt;
    if (!later_on() || next_check_s_ > 0.0)
        return;
    next_check_s_ = CHECK_EVERY_S;
    if (!writable() || runner->active || bubble->is_showing())
        return;
    // Comes before the check for a covered room, so the mark is looked after even when nothing may
    // be said.
    keep_lasting_mark();
    const bool covered = input_access && !input_access->allows_world_input();
    if (covered || (can_remark && !can_remark()) || murmuring() || !user_idle())
        return;

    if (!nobody_there_ && visit_.after_mood_at >= 0.0 && clock_s_ >= visit_.after_mood_at) {
        // Cleared before the attempt, so there is one try only. If an offer is not allowed at this
        // moment, the follow-up is dropped, not postponed.
        visit_.after_mood_at = -1.0;
        if (offer_ok() && start_after_mood())
            return note_initiative(true);
    }
    if (!initiative_minimal())
        return start_something();

    // Counts from the end of the opening, or from the start of the visit if no opening has ended.
    const double since_opening =
        visit_.opening_ended_at < 0.0 ? visit_.open_s : clock_s_ - visit_.opening_ended_at;
    if (!nobody_there_ && !meeting_day_quiet() &&
        since_opening >= minutes("minimal_hook_after_min", 3.0) && consider_main_hook())
        initiative_at_ = hook_at_ = clock_s_;
}

// The first of these that has something to say.
void DialogueDirector::start_something() {
    // The order below is the priority, and at most one branch runs in a check. A main scene also
    // sets `hook_at_`, which keeps activities away for a while after it.
    if (clock_s_ - initiative_at_ < minutes("initiative_gap_min", 10.0))
        return;
    if (!nobody_there_ && visit_.open_s >= minutes("hook_after_min", 0.0) && consider_main_hook()) {
        initiative_at_ = hook_at_ = clock_s_;
    } else if (offer_activity_or_ask()) {
        note_initiative(true);
    } else if ((initiative_allows("later_lines") && consider_later_line()) ||
               (pacing_on() && offer_now_event())) {
        note_initiative();
    } else if (initiative_allows("stay_long") && !visit_.stay_told &&
               visit_.open_s >= minutes("stay_long_min", 90.0)) {
        // Marked as told before it is played, so a pool without a fitting line is not tried again
        // every two seconds. The late night below does the same for the whole day.
        visit_.stay_told = true;
        if (play_own_bark("stay_long"))
            note_initiative();
    } else if (initiative_allows("late_night") && late_night_due()) {
        set_today("late_night_told");
        if (play_own_bark("late_night"))
            note_initiative();
    }
}

bool DialogueDirector::offer_activity_or_ask() {
    // The calls that may start something stand last, so they run only when every pause has passed.
    // Asks get their turn only if no activity was found.
    return initiative_allows("activities") &&
           visit_.open_s >= minutes("activity_after_min", 25.0) &&
           clock_s_ - hook_at_ >= minutes("activity_after_hook_min", 15.0) && offer_ok() &&
           (consider_activities("arrive") ||
            (initiative_allows("asks") && consider_asks("arrive")));
}

bool DialogueDirector::late_night_due() const {
    const Json& hours = config()["late_night_hours"];
    const std::int64_t from = hours.is_array() ? hours[0].to_int() : 0;
    const std::int64_t to = hours.is_array() ? hours[1].to_int() : 4;
    const int hour = session->clock.local_datetime().hour;
    // The player may have set the room to another hour: nobody speaks of the night in full sun.
    const auto* outside = parent()->find<OutsideWeather>("OutsideVista");
    const DayPhase phase = outside ? outside->time_of_day() : DayPhase::NIGHT;
    // The end hour is not included: with 0 to 4, hour 3 fits and hour 4 does not. The start must
    // be the smaller number, as a span over midnight would match no hour.
    return hour >= from && hour < to && (phase == DayPhase::NIGHT || phase == DayPhase::EVENING) &&
           !today("late_night_told");
}

bool DialogueDirector::first_sparkle_seen() {
    if (can_remark && !can_remark())
        return false;
    // Minimal mode answers true without starting anything. In full mode true means that the topic
    // has started.
    if (initiative_minimal())
        return true;
    if (later_on() && visit_.open_s < minutes("quiet_after_open_min", 2.0))
        return false;
    if (pacing_on() &&
        (first_open_only() || visit_.open_s < 60.0 * pace("first_sparkle_after_min", 5.0) ||
         !user_idle() || murmuring()))
        return false;
    const std::string& id = config()["first_sparkle"].to_text();
    return !id.empty() && !runner->active && !seen(id) && start_topic(id);
}

// --- Short lines ---

bool DialogueDirector::play_bark(const std::string& pool_id) {
    constexpr std::size_t REMEMBERED = 8;
    // The trial mark holds for one call and is taken down before any return, so a refused trial
    // does not turn the next real line into one.
    const bool trial = std::exchange(bark_trial, false);
    const Json pool = content->pools[pool_id];
    // A short line would wipe away the running talk's question, and nobody could answer it. Only
    // while a talk waits for something in the room is there space for one.
    if (pool.is_null() || (runner->active && !waiting()))
        return false;
    murmur_stop();

    const std::string key = "bark:" + pool_id;
    std::vector<std::string>& recent = recent_lines_[pool_id];
    const std::string& last = session->view("dialogue")["last_picks"][key].to_text();
    const bool mixed = pool["mix"].to_bool();
    // After a restart the memory is empty, so a mixed pool refills it from the profile. The ids
    // are saved with spaces between them and therefore must not contain any.
    if (mixed && recent.empty() && !last.empty()) {  // of visits that were just a look
        for (const std::string_view id : split(last, ' '))
            recent.emplace_back(id);
    }
    const dialogue::Context context = runner->context();
    const Json line = dialogue::Scheduler::pick_bark_line(
        pool, context, recent, static_cast<int>(config()["bark_no_repeat"].to_int(3)), config(),
        runner->random, [this](const Json& one) { return line_sayable(one); });
    if (line.is_null())
        return false;
    // Trial lines are remembered here too, but neither the pick nor the writes of a trial reach
    // the profile.
    recent.push_back(line["id"].to_text());
    if (recent.size() > REMEMBERED)
        recent.erase(recent.begin());
    if (mixed && !trial && writable())
        commit({change("pick", {{"key", key}, {"value", join(recent, " ")}})});

    perform(line["action"].to_text(), line["look"].to_text(), line["cue"].to_text());
    speak({.text = runner->line_text(line, context),
           .ambient = true,
           .auto_s = line["auto_s"].to_real(),
           .tone = line["tone"].to_text("say")},
          line["sound"].to_text());
    if (!trial)
        write_bark(line);
    return true;
}

void DialogueDirector::write_bark(const Json& line) {
    std::vector<Json> ops;
    for (const Json& write : line["writes"].items()) {
        const std::string& kind = write["op"].to_text();
        // A short line may change only these three things, and only the id is passed on. Any other
        // operation in the content is ignored.
        if (kind == "unhook" || kind == "tell" || kind == "today")
            ops.push_back(change(kind, {{"id", write["id"]}}));
    }
    commit(std::move(ops));
}

bool DialogueDirector::line_sayable(const Json& line) {
    const std::string& text = runner->localized(line["text"]);
    const Json profile = state();
    for (auto found = dialogue::next_placeholder(text); found;
         found = dialogue::next_placeholder(text, found->end)) {
        // A single placeholder without a value rules the line out, so play_bark() picks another
        // instead of showing a gap.
        if (runner->variable_value(found->name, found->parameter, profile).empty())
            return false;
    }
    return true;
}

void DialogueDirector::on_touch() {
    if (runner->active) {
        // Noted before the event goes out, so whatever the event sets off already reads the new
        // time. Touches outside a talk do not count here.
        pet_touch_ms_ = Clock::ticks_ms();
        runner->notify_event("petted");
    } else if (const std::string pool = config()["pools"]["touch"].to_text(); !pool.empty()) {
        play_bark(pool);
    }
}

double DialogueDirector::since_pet_touch_s() const {
    return static_cast<double>(Clock::ticks_ms() - pet_touch_ms_) / 1000.0;
}

void DialogueDirector::on_object(const std::string& object_id) {
    const std::string pool = "object_" + object_id;
    const std::int64_t now_ms = Clock::ticks_ms();
    const auto last = object_ms_.find(object_id);
    const auto rest_ms =
        static_cast<std::int64_t>(1000.0 * config()["object_cooldown_s"].to_real(20.0));
    if (runner->active || !content->pools.contains(pool) ||
        (last != object_ms_.end() && now_ms - last->second < rest_ms))
        return;
    // The rest begins even if no line could be played. Each object has its own, so touching
    // another one gets an answer at once.
    object_ms_[object_id] = now_ms;
    play_own_bark(pool);
}

bool DialogueDirector::remark(const std::string& subject) {
    const std::string pool = "remark_" + subject;
    const std::int64_t now_ms = Clock::ticks_ms();
    const auto rested = [&](std::int64_t since_ms, const char* key, double fallback) {
        return static_cast<double>(now_ms - since_ms) >= 1000.0 * config()[key].to_real(fallback);
    };
    const auto last = remark_ms_.find(subject);
    const bool covered = input_access && !input_access->allows_world_input();
    // The bark stands last because it is the only test that speaks. By the fallback values, 180
    // seconds must pass between any two remarks and 1200 between two on the same subject: 200
    // seconds after one, another subject may follow but not the same.
    if (!initiative_allows("remarks") || runner->active || paused_ ||
        !content->pools.contains(pool) || bubble->is_showing() || covered ||
        (can_remark && !can_remark()) ||
        (remarked_ && !rested(last_remark_ms_, "remark_gap_s", 180.0)) ||
        (last != remark_ms_.end() && !rested(last->second, "remark_subject_cooldown_s", 1200.0)) ||
        !play_own_bark(pool))
        return false;
    // Noted only after a line was really played, so a refused remark costs no waiting time.
    remarked_ = true;
    last_remark_ms_ = remark_ms_[subject] = now_ms;
    return true;
}
