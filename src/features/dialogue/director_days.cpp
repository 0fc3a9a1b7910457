// Arrivals, and the plan of the first days: each has its opening, and some a main scene.

#include <algorithm>

#include "core/game_session.h"
#include "core/profile_schema.h"
#include "features/dialogue/dialogue_director.h"
#include "features/dialogue/dialogue_scheduler.h"
#include "features/dialogue/profile_ops.h"
#include "features/dialogue/word_store.h"

using dialogue::change;
using dialogue::Conditions;

namespace {

// Brings the profile up to date when the player arrives, then chooses what the crow opens with.
// The arrival first repairs times, copies seen topics between their names and logs what changed in
// the room, so that the choices after it read settled data. With minimal initiative and a plan of
// days, the opening is either a main scene still owed or the next unseen day of the plan. Flags of
// the day that begin with "first_day_", together with the seen topics in the profile, keep this to
// one opening a day.
constexpr const char* CATCH_UP = "first_day_catch_up";

// Changes every time below `value` that lies after `now`; false when there was none.
bool bring_back(Json& value, std::int64_t now) {
    // Arrays and objects share this one walk. Children are worked on as copies and written back
    // only if something in them changed, so an untouched section reports false and its caller has
    // nothing to save.
    bool changed = false;
    for (std::size_t i = 0; i < value.items().size(); ++i) {
        if (Json item = value[i]; bring_back(item, now)) {
            value.edit(i) = item;
            changed = true;
        }
    }
    // The loop below sets keys in the same object, so it walks a copy of the entries instead of
    // the live ones.
    const std::vector<Json::Entry> entries(value.entries().begin(), value.entries().end());
    for (const auto& [key, inner] : entries) {
        // Only numbers under "at" or a key ending in "_at" count as times. A counter such as
        // "visits" may be larger than `now` and must stay as it is.
        const bool time = inner.is_number() && (key == "at" || key.ends_with("_at"));
        Json item = inner;
        if (time ? inner.to_int() > now : bring_back(item, now)) {
            value.set(key, time ? Json(now) : item);
            changed = true;
        }
    }
    return changed;
}

}  // namespace

void DialogueDirector::arrive() {
    if (writable()) {
        // Comes before the other steps because they compare saved times with now, and a time in
        // the future would give them a negative age.
        settle_future_times();
        migrate_seen_topics();
        // Counts one visit for the life of this object, however often arrive() runs.
        if (!std::exchange(visit_counted_, true))
            commit({change("visit", {{"hour", session->clock.local_datetime().hour}})});
        log_day();
        expire_marks();
    }
    // Everything kept per visit starts anew here. Whether both have met is read before the opening
    // plays, so an onboarding that ends during this visit still leaves `met_before` false.
    visit_ = {};
    visit_.met_before = has_event("onboarding_done");
    clear_marks_off();
    // With later_on() these offers are left to later_tick(), which brings them up during the
    // visit. A main scene that is due also goes before them.
    if (!main_due() && !later_on()) {
        if (initiative_allows("activities"))
            consider_activities("arrive");
        if (initiative_allows("asks"))
            consider_asks("arrive");
    }
    note_mood_facts();
    // A talk from before the pause ends first.
    opening_waits_ = runner->active;
    if (!opening_waits_)
        play_opening();
}

void DialogueDirector::play_opening() {
    opening_waits_ = false;
    if (initiative_minimal())
        play_opening_only();
    else if (!play_moment("arrive"))
        consider_placed();
}

// A player who had set the clock ahead comes back to today: what happened "later" happened now, or
// the crow would be silent until then.
void DialogueDirector::settle_future_times() {
    constexpr std::int64_t EARLIEST = 1'767'225'600;  // a clock before 2026 has lost its battery
    const std::int64_t today = now();
    // With such a clock nearly every saved time would seem to lie ahead and be overwritten with a
    // wrong, early date.
    if (today < EARLIEST)
        return;
    Json changes = Json::object();
    for (const char* name : {"events", "dialogue"}) {
        Json section = session->section(name);
        if (bring_back(section, today))
            changes.set(name, section);
    }
    if (!changes.empty())
        session->commit_sections(changes);
}

// Older profiles know some topics by other names.
void DialogueDirector::migrate_seen_topics() {
    if (std::exchange(migrated_, true))
        return;
    constexpr const char* OLD_BREATHING = "first_low_breathe";
    if (seen(OLD_BREATHING) && !has_event("breath_learned")) {
        // The event takes the time of the first viewing, and now only if that was not recorded.
        const Json& entry = session->view("dialogue")["seen_topics"][OLD_BREATHING];
        Json events = session->section("events");
        events.set("breath_learned", Json::object({{"at", entry["first_at"].to_int(now())}}));
        session->commit_sections({{"events", events}}, session->snapshot()["revision"].to_int());
    }
    // Read after the commit above, so that this copy of the section is not older than what was
    // just saved.
    Json talk = session->section("dialogue");
    bool copied = false;
    for (const auto& [fresh, old] : config()["seen_alias"].entries()) {
        // Tries both directions, so a topic seen under either name ends up seen under both. An
        // entry already there under the target name is not overwritten, and that also makes a
        // second run harmless.
        for (const auto& [from, to] :
             {std::pair(old.to_text(), fresh), std::pair(fresh, old.to_text())}) {
            if (!talk["seen_topics"].contains(from) || talk["seen_topics"].contains(to))
                continue;
            const Json entry = talk["seen_topics"][from];
            talk.edit("seen_topics").set(to, entry);
            copied = true;
        }
    }
    if (copied)
        session->commit_sections({{"dialogue", talk}}, session->snapshot()["revision"].to_int());
}

// What has changed in the room since the last visit.
void DialogueDirector::log_day() {
    // Without a record of the last visit there is nothing to compare with, and everything in the
    // room would pass for news.
    const Json before = session->view("dialogue")["last_seen"];
    if (!before.is_object())
        return;
    constexpr std::int64_t NEWS_S = 2 * 86400;
    const Json& garden = session->view("garden");
    const std::int64_t stage = garden["stage"].to_int();
    const bool ripe = stage >= Schema::RIPE_STAGE;
    std::vector<Json> ops;
    // What nobody has told in time is no news any more, nor are peanuts that have been pulled.
    for (const Json& entry : session->view("dialogue")["day_log"].items()) {
        // News runs out after exactly 48 hours. Marking it as told retires it without the crow
        // saying it: "peanut_ready" goes once the stage is below ripe, "peanut_grew" once it is
        // back at 0.
        const std::string& id = entry["id"].to_text();
        if (!entry["told"].to_bool() &&
            (now() - entry["at"].to_int() >= NEWS_S || (id == "peanut_ready" && !ripe) ||
             (id == "peanut_grew" && stage == 0)))
            ops.push_back(change("tell", {{"id", id}}));
    }
    const auto note = [&](const char* id) {
        ops.push_back(change("day", {{"id", id}, {"at", now()}}));
    };
    // One growth gives one piece of news: going from stage 1 straight to the ripe stage notes only
    // "peanut_ready".
    if (garden["planted"].to_bool() && stage > before["garden_stage"].to_int())
        note(ripe ? "peanut_ready" : "peanut_grew");
    // Compares sizes only, so one thing swapped for another between visits is not noticed.
    const auto more = [](const Json& things, const Json& than) {
        return static_cast<std::int64_t>(things.size()) > than.to_int();
    };
    if (more(session->view("collection")["photos"], before["photos"]))
        note("photo_added");
    if (more(session->view("inventory"), before["items"]))
        note("item_added");
    commit(std::move(ops));
}

// --- Tallies ---

Json DialogueDirector::records() const {
    return dialogue::default_records(state());
}

// Gives the index of the highest tally, or -1 when there are too few visits or no clear winner.
// With 5 visits at index 20 and 5 at index 21 the count of the maximum is 2, so the answer is -1.
int DialogueDirector::usual_hour(int min_visits) const {
    const Json tallies = records();
    const auto hours = tallies["hours"].items();
    if (tallies["visits"].to_int() < min_visits)
        return -1;
    const auto most = std::ranges::max_element(hours, {}, [](const Json& n) { return n.to_int(); });
    return std::ranges::count(hours, *most) == 1 ? static_cast<int>(most - hours.begin()) : -1;
}

int DialogueDirector::low_count() const {
    return static_cast<int>(records()["low"].to_int());
}

// Breathing is judged by the seen topic and tea by its event. Any other name counts as not
// learned.
bool DialogueDirector::learned(std::string_view what) const {
    return what == "breathe" ? seen("first_low_breathe")
                             : what == "tea" && has_event("tea_learned");
}

bool DialogueDirector::words_full() const {
    return dialogue::WordStore::is_full(state(), config());
}

// --- Days ---

int DialogueDirector::story_day() const {
    // Day 0 means that they have not met, and the day of the meeting is day 1. If the meeting has
    // day number 100 and today has 102, this is story day 3.
    const Json* met = session->view("events").find("onboarding_done");
    if (!met)
        return 0;
    const LocalTime local = session->clock.local_datetime();
    return static_cast<int>(Conditions::day_number(now(), local) -
                            Conditions::day_number((*met)["at"].to_int(now()), local)) +
           1;
}

// Has no upper end: after the last planned day it stays true, and past_content() tells that the
// plan is used up.
bool DialogueDirector::first_days_on() const {
    return initiative_minimal() && !days().empty() && story_day() >= 1;
}

std::vector<std::string> DialogueDirector::day_versions(const Json& day) {
    // The order matters to opening_now(): the main version comes first, the one for daytime
    // second, and the second may be absent.
    std::vector<std::string> versions = {day["opening"].to_text()};
    if (const std::string& other = day["day_opening"].to_text(); !other.empty())
        versions.push_back(other);
    return versions;
}

std::string DialogueDirector::opening_now(const Json& day) const {
    const std::string period =
        Conditions::period(session->clock.local_datetime(), config()["time_of_day"]);
    const std::vector<std::string> versions = day_versions(day);
    return versions.size() == 1 || period == "evening" || period == "night" ? versions[0]
                                                                            : versions[1];
}

// Either version counts, so a day opened in the evening does not come again with its daytime
// version.
bool DialogueDirector::day_seen(const Json& day) const {
    return std::ranges::any_of(day_versions(day), [&](const std::string& id) { return seen(id); });
}

bool DialogueDirector::played_today(const std::string& id) const {
    const Json& entry = session->view("dialogue")["seen_topics"][id];
    const LocalTime local = session->clock.local_datetime();
    // The flag is set by play_first_day() as soon as an opening starts. The date of the last
    // viewing also covers topics that were started in another way, such as main scenes.
    return today("first_day_" + id) ||
           (entry.is_object() && Conditions::date_key_at(entry["last_at"].to_int(), local) ==
                                     Conditions::date_key(local));
}

bool DialogueDirector::day_played_today(const Json& day) const {
    return std::ranges::any_of(day_versions(day),
                               [&](const std::string& id) { return played_today(id); });
}

bool DialogueDirector::opened_today() const {
    // The flag of a catch-up begins with the same prefix, so a day spent on a missed scene gets no
    // opening as well. Renaming either would break this.
    const Json flags = today_flags();
    return std::ranges::any_of(
        flags.items(), [](const Json& flag) { return flag.to_text().starts_with("first_day_"); });
}

// Days numbered above "until_day" are treated as done. With a limit of 5, an unseen day 6 does not
// hold this back, while an unseen day 4 does.
bool DialogueDirector::past_content() const {
    const double last = config()["first_days"]["until_day"].to_real(9999.0);
    return first_days_on() && std::ranges::all_of(days().items(), [&](const Json& day) {
               return day["day"].to_real() > last || day_seen(day);
           });
}

const Json& DialogueDirector::first_day_entry() const {
    static const Json none;
    // A day already played today stays today's entry, although it now counts as seen. Otherwise
    // the search below would move on to the next day at once.
    const auto all = days().items();
    const auto played =
        std::ranges::find_if(all, [&](const Json& day) { return day_played_today(day); });
    if (played != all.end())
        return *played;
    if (past_content())
        return none;
    // Only the first unseen day is looked at, so days are not skipped. Who returns on story day 5
    // having seen only day 1 gets day 2.
    const auto next = std::ranges::find_if(all, [&](const Json& day) { return !day_seen(day); });
    return next != all.end() && (*next)["day"].to_int() <= story_day() ? *next : none;
}

std::vector<std::string> DialogueDirector::queued_mains() const {
    std::vector<std::string> mains;
    for (const Json& day : days().items()) {
        const std::string& main = day["main"].to_text();
        // A main scene joins the queue only after its day has been opened, and the queue keeps the
        // order of the plan.
        if (content->is_available(main) && !seen(main) && can_stage(main) &&
            (day_seen(day) || day_played_today(day)))
            mains.push_back(main);
    }
    return mains;
}

bool DialogueDirector::first_days_main(const std::string& id) const {
    return std::ranges::any_of(days().items(),
                               [&](const Json& day) { return day["main"].to_text() == id; });
}

std::string DialogueDirector::catch_up_due() const {
    // Days marked "whole" owe their main scene even while the plan is running, but not on the day
    // of their own opening. Other missed scenes wait until past_content().
    for (const Json& day : days().items()) {
        const std::string& main = day["main"].to_text();
        if (day["whole"].to_bool() && content->is_available(main) && can_stage(main) &&
            day_seen(day) && !seen(main) && !day_played_today(day))
            return main;
    }
    const std::vector<std::string> queued =
        past_content() ? queued_mains() : std::vector<std::string>();
    return queued.empty() ? std::string() : queued.front();
}

void DialogueDirector::catch_up_day(const std::string& scene) {
    constexpr double PAUSE_S = 0.6;
    // Set before the greeting, so that content_day_today() and catch_up_drop() know at once what
    // kind of day this is.
    set_today(CATCH_UP);
    play_bark("greet");
    // The scene is captured by value because the timer fires after this call has returned.
    after(bark_s() + PAUSE_S, [this, scene] { hook_after_greeting(scene); });
}

// Some greetings stay longer than others, and nothing is murmured over them.
void DialogueDirector::hook_after_greeting(const std::string& scene) {
    constexpr double LOOK_AGAIN_S = 0.3;
    const std::string& place = topic(scene)["place"].to_text();
    // Asks again every 0.3 seconds while the greeting is still on show. If a talk has started
    // meanwhile, it stops waiting and goes on below.
    if (bubble->is_showing() && !runner->active)
        after(LOOK_AGAIN_S, [this, scene] { hook_after_greeting(scene); });
    else if (place.empty() || place == "you")
        consider_main_hook();
    else
        request_made.emit("hook_now");
}

Json DialogueDirector::catch_up_drop(const std::string& id) const {
    return today(CATCH_UP) ? config()["first_days"]["catch_up_drop"][id] : Json();
}

bool DialogueDirector::meeting_day_quiet() const {
    return initiative_minimal() && story_day() == 1;
}

int DialogueDirector::content_day_today() const {
    if (!first_days_on() || today(CATCH_UP))
        return 0;
    const Json& day = first_day_entry();
    // Follows the order of play_first_day(): a missed scene that is due goes before a day not yet
    // opened, so that day does not count yet.
    return day.is_null() || (!day_played_today(day) && !catch_up_due().empty())
               ? 0
               : static_cast<int>(day["day"].to_int());
}

bool DialogueDirector::long_talk_today() const {
    return std::ranges::any_of(days().items(), [&](const Json& day) {
        // Not every day has a main scene, and an empty id must not be looked up.
        return day.contains("main") && played_today(day["main"].to_text());
    });
}

void DialogueDirector::play_opening_only() {
    if (runner->active || meeting_day_quiet())
        return;
    // With a plan the scheduler is not asked at all, even if the plan has nothing for today.
    if (first_days_on())
        return play_first_day();

    constexpr int MOST_TRIES = 6;
    dialogue::Context context = runner->context();
    // The scheduler may offer topics that are no openings. Each one refused, or unable to start,
    // is excluded and the next is asked for. After six tries the crow stays silent.
    for (int i = 0; i < MOST_TRIES; ++i) {
        const dialogue::Pick pick = dialogue::Scheduler::pick("arrive", *content, context);
        if (pick.kind != dialogue::Pick::Kind::TOPIC)
            return;
        const Json& one = topic(pick.id);
        const bool opening = pick.id == "s_pet_head" ? initiative_allows("pet_head")
                                                     : one["moment"].to_text() == "onboarding" ||
                                                           one["mainline_open"].to_bool() ||
                                                           pick.id.starts_with("s_daily_");
        if (opening && start_topic(pick.id))
            return;
        context.exclude.push_back(pick.id);
    }
}

void DialogueDirector::play_first_day() {
    if (opened_today())
        return;
    // A scene still owed takes the place of today's opening, so the next day of the plan waits at
    // least until tomorrow.
    if (const std::string scene = catch_up_due(); !scene.empty())
        return catch_up_day(scene);
    const Json day = first_day_entry();
    if (day.is_null() || day_played_today(day))
        return;
    const std::string opening = opening_now(day);
    // The flag is set only once the topic has really started, so an opening that was refused can
    // be tried again at the next arrival today.
    if (content->is_available(opening) &&
        Conditions::evaluate(topic(opening)["when"], runner->context()) && start_topic(opening))
        set_today("first_day_" + opening);
}
