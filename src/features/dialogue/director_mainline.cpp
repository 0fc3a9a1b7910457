// The main line: the crow's story, one scene at a time, and what follows from the player's mood.

#include <algorithm>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "features/dialogue/dialogue_director.h"
#include "features/dialogue/dialogue_scheduler.h"
#include "features/dialogue/profile_ops.h"

using dialogue::change;
using dialogue::Conditions;
using dialogue::Scheduler;

namespace {

// Several methods here return a reference, so "nothing" needs an object that outlives the call.
// They hand out this one, and callers test it with is_null().
const Json NONE;

}  // namespace

// A scene that waits for what nobody here can begin is kept for later.
bool DialogueDirector::can_stage(const std::string& id) const {
    // An empty supported_cues puts no limit on scenes. Otherwise one wait node is enough to hold
    // the scene back, if its cue is missing from the list or cue_ready answers no for it. Without
    // a cue_ready, a listed cue counts as ready.
    return supported_cues.empty() ||
           std::ranges::none_of(topic(id)["nodes"].items(), [&](const Json& node) {
               const std::string& cue = node["cue"].to_text();
               return node["type"].to_text() == "wait" && !cue.empty() &&
                      (std::ranges::find(supported_cues, cue) == supported_cues.end() ||
                       (cue_ready && !cue_ready(cue)));
           });
}

// The order of the mainline is the order of the story, but an entry that is not ready is passed
// over and does not block those after it. The conditions of the entry, of its scene and of its
// hook topic must hold together.
const Json& DialogueDirector::main_next() const {
    const dialogue::Context context = runner->context();
    for (const Json& entry : mainline().items()) {
        const std::string& scene = entry["scene"].to_text();
        if (!seen(scene) && content->is_available(scene) && can_stage(scene) &&
            Conditions::evaluate(entry["when"], context) &&
            Conditions::evaluate(topic(scene)["when"], context) &&
            Conditions::evaluate(topic(entry["hook"].to_text())["when"], context))
            return entry;
    }
    return NONE;
}

bool DialogueDirector::main_due() const {
    return writable() && has_event("onboarding_done") && !today("main_hooked") &&
           lasting_mark_pending().empty() && !main_next().is_null();
}

// The scene that the plan of the first days has ready, or the next of the story.
const Json& DialogueDirector::main_candidate() const {
    if (!first_days_on())
        return main_next();
    const std::vector<std::string> queued = queued_mains();
    if (queued.empty())
        return NONE;
    // The search runs from the back, so the last entry wins where two share a scene. Testing i
    // before it is lowered keeps the unsigned index from passing below zero.
    const auto all = mainline().items();
    for (std::size_t i = all.size(); i-- > 0;) {
        if (all[i]["scene"].to_text() == queued.front())
            return all[i];
    }
    return NONE;
}

// Each step may end the matter: first whether the crow may speak at all, then the limits of the
// day, then a waiting lasting mark, then the mood, and only then the story.
bool DialogueDirector::consider_main_hook() {
    if (!writable() || runner->active || (can_remark && !can_remark()) ||
        !has_event("onboarding_done"))
        return false;
    // In the first days main_hooked does not count, so a second scene can follow on the same day.
    // A pending hook, a murmur or a long talk holds it back instead.
    if (first_days_on()
            ? today("no_main_today") || has_pending_hook() || murmuring() || long_talk_today()
            : today("main_hooked"))
        return false;
    if (!lasting_mark_pending().empty())
        return false;

    // The scene for a first low mood goes before the story. With pacing off, a talk after the mood
    // does too; with pacing on, after_opening() sets a time for that talk instead.
    const Json low = initiative_allows("after_mood") ? first_low_due() : NONE;
    if (low.is_null() && !pacing_on() && start_after_mood())
        return true;
    const Json entry = low.is_null() ? main_candidate() : low;
    if (entry.is_null())
        return false;
    // Where tap scenes are allowed and the hook is available, the entry goes on below like others.
    // The scene itself is then armed by queue_tap_scene() once a murmured hook has ended.
    if (entry["tap"].to_bool() &&
        (!initiative_allows("tap_scenes") || !content->is_available(entry["hook"].to_text())))
        return offer_tap_scene(entry);
    const std::string& hook = entry["hook"].to_text();
    if (!content->is_available(hook))
        return false;
    // A low mood gets a real talk even with pacing on; only hooks of the story are murmured.
    return pacing_on() && low.is_null() ? murmur(hook) : start_topic(hook);
}

// The crow strikes a pose and waits for a tap, or, where it may not, raises a mark.
bool DialogueDirector::offer_tap_scene(const Json& entry) {
    const std::string scene = entry["scene"].to_text();
    if (!initiative_allows("tap_scenes")) {
        const std::string& hook = entry["hook"].to_text();
        // The mark travels with the murmur as its last write, and murmur_done() raises it after
        // the final line. If the murmur cannot begin, the mark is raised at once below, with the
        // same two day flags.
        const Json mark = change("mark", {{"id", scene}, {"topic", scene}});
        if (content->is_available(hook) && pacing_on() && murmur(hook, Json::array({mark})))
            return true;
        raise_mark(scene, scene);
        commit({change("today", {{"id", "mark_main"}}), change("today", {{"id", "main_hooked"}})});
        return true;
    }
    if (tap_scene == scene)
        return false;  // it waits already
    tap_scene = scene;
    set_today("main_hooked");
    perform(entry["pose"].to_text(), "", "");
    return true;
}

void DialogueDirector::queue_tap_scene(const std::string& hook) {
    if (!initiative_allows("tap_scenes"))
        return;
    // The loop does not stop at a match: if several tap entries share the hook, the last one stays
    // in tap_scene.
    for (const Json& entry : mainline().items()) {
        if (!entry["tap"].to_bool() || entry["hook"].to_text() != hook)
            continue;
        tap_scene = entry["scene"].to_text();
        perform(entry["pose"].to_text(), "", "");
    }
}

bool DialogueDirector::try_tap_scene() {
    if (runner->active || !content->is_available(tap_scene))
        return false;
    // The exchange empties tap_scene before the topic starts, so an offer is used up by one try,
    // whether or not the topic begins.
    return start_topic(std::exchange(tap_scene, {}));
}

// --- The mood ---

const Json& DialogueDirector::first_low_open() const {
    const Json& entry = config()["first_low"];
    const std::string& scene = entry["scene"].to_text();
    // With an until_event the scene stays open until that event, even if it has been seen. Without
    // one, seeing it once closes it.
    const std::string& until = entry["until_event"].to_text();
    const bool closed = until.empty() ? seen(scene) : has_event(until);
    return content->is_available(scene) && !closed ? entry : NONE;
}

const Json& DialogueDirector::first_low_due() const {
    return Conditions::mood_today(state(), session->clock.local_datetime()) == "low"
               ? first_low_open()
               : NONE;
}

// The list for the mood is in order of preference, and the first topic that can play now is taken.
// An empty id means that nothing is due, which is also the answer once today's after_mood flag is
// set.
std::string DialogueDirector::after_mood_due(const std::string& mood) const {
    if (today("after_mood"))
        return {};
    const dialogue::Context context = runner->context();
    for (const Json& id : config()["after_mood"][mood].items()) {
        if (content->is_available(id.to_text()) && can_stage(id.to_text()) &&
            Scheduler::eligible(topic(id.to_text()), context))
            return id.to_text();
    }
    return {};
}

// What the talk of this visit may refer to.
void DialogueDirector::note_mood_facts() {
    const bool allowed = initiative_allows("after_mood");
    // This asks first_low_open(), not first_low_due(), so the answer does not depend on today's
    // mood being low already.
    const bool low = allowed && (!first_low_open().is_null() || !after_mood_due("low").empty());
    const std::string& other = config()["low_reply_alt"].to_text();
    const std::string next = main_next()["scene"].to_text();
    Json& memory = runner->session_memory;
    memory.set("after_mood_low", low);
    memory.set("after_mood_good", allowed && !after_mood_due("good").empty());
    // The other reply is offered only when low is false, so the two never hold at once.
    memory.set("low_reply_alt", allowed && !low && content->is_available(other) &&
                                    Scheduler::eligible(topic(other), runner->context()));
    memory.set("next_kind", config()["low_last_kinds"][next].to_text("chat"));
}

bool DialogueDirector::start_after_mood() {
    if (!writable() || runner->active)
        return false;
    const std::string id =
        after_mood_due(Conditions::mood_today(state(), session->clock.local_datetime()));
    // The flag is saved before the topic starts, and a failed save stops it. A talk that is broken
    // off or refused is thus not tried again the same day.
    if (id.empty() || !set_today("after_mood"))
        return false;
    return after_mood_running_ = start_topic(id);
}

void DialogueDirector::after_opening() {
    if (!writable() || runner->active || !initiative_allows("after_mood"))
        return;
    const std::string hook = first_low_due()["hook"].to_text();
    if (!today("main_hooked") && content->is_available(hook))
        start_topic(hook);
    else if (pacing_on())
        visit_.after_mood_at = clock_s_ + 60.0 * pace("after_mood_delay_min", 3.0);
    else
        start_after_mood();
}

// --- Others ---

bool DialogueDirector::consider_placed() {
    const bool covered = input_access && !input_access->allows_world_input() && token_ == 0;
    // Both hand fields are set before any early return, so that watch_hand() knows from each call
    // whether to try again later.
    hand_free_s_ = 0.0;
    hand_busy_ = user_free && !user_free();
    if (!writable() || runner->active || covered || hand_busy_ || !initiative_allows("placed"))
        return false;
    const dialogue::Context context = runner->context();
    for (const Json& id : config()["on_placed"].items()) {
        // The first topic that qualifies decides the result; if it fails to start, those after it
        // are not tried.
        if (content->is_available(id.to_text()) && !seen(id.to_text()) &&
            Conditions::evaluate(topic(id.to_text())["when"], context))
            // One a day, also when the player turns away at its first word.
            return start_topic(id.to_text()) && set_today("new_thing");
    }
    return false;
}

// Whoever places a new thing wants to see where it stands, not the crow: that speaks of it once the
// hand is empty.
void DialogueDirector::watch_hand(double dt) {
    constexpr double LOOKS_AT_IT_S = 1.2;
    if (!hand_busy_)
        return;
    // The time must be unbroken: 1.0 s free and then one busy frame puts the count back to 0.
    // user_free is called without a test because hand_busy_ becomes true in consider_placed() only
    // where user_free is set.
    hand_free_s_ = user_free() ? hand_free_s_ + dt : 0.0;
    if (hand_free_s_ >= LOOKS_AT_IT_S)
        consider_placed();
}

bool DialogueDirector::first_companion_due() const {
    const std::string& id = config()["first_companion"].to_text();
    return content->is_available(id) && !seen(id) && has_event("onboarding_done") &&
           has_event("companion_later");
}

void DialogueDirector::say_farewell_after(const std::string& id) {
    const std::string& lesson = config()["farewell_after"].to_text();
    const bool main_scene = std::ranges::any_of(
        mainline().items(), [&](const Json& entry) { return entry["scene"].to_text() == id; });
    // The farewell follows scenes of the main line only, once the lesson has been seen, and not
    // the lesson itself.
    if (lesson.empty() || id == lesson || !main_scene || !seen(lesson) || runner->active ||
        murmuring())
        return;
    const std::string word = runner->fill_variables("{farewell}", state());
    if (word.empty())
        return;
    speak({.text = word, .ambient = true});
}
