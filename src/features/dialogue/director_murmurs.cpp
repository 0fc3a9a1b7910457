// Talk on the side: murmured topics, what the crow sees out of the window, the hidden peanut.

#include <algorithm>

#include "core/game_session.h"
#include "features/dialogue/dialogue_director.h"
#include "features/dialogue/dialogue_scheduler.h"
#include "features/dialogue/profile_ops.h"
#include "features/dialogue/topic_record.h"
#include "platform/base/log.h"
#include "platform/base/text.h"
#include "sky/outside_weather.h"
#include "sky/weather.h"

using dialogue::change;
using dialogue::Conditions;

// --- Murmurs ---

std::vector<Json> DialogueDirector::murmur_lines(const std::string& topic_id) const {
    // The nodes of a topic can lead back to earlier ones, so the walk needs an end. Branches and
    // dropped lines count towards the 40 as well.
    constexpr int MOST_NODES = 40;
    const dialogue::Context context = runner->context();
    const Json dropped = catch_up_drop(topic_id);
    std::vector<Json> lines;
    std::string at = topic(topic_id)["start"].to_text();
    for (int i = 0; i < MOST_NODES; ++i) {
        const Json& node = dialogue::node_of(topic(topic_id), at);
        const std::string& type = node["type"].to_text();
        if (type == "say") {
            if (!dialogue::holds_text(dropped, node["text"]["zh"].to_text()))
                lines.push_back(node);
            at = node["next"].to_text("end");
        } else if (type == "branch") {
            // The first case that holds is taken, otherwise the else path. All branches are judged
            // here with one context, before the first line shows, so a change during the murmur
            // does not alter its course.
            const auto cases = node["cases"].items();
            const auto open = std::ranges::find_if(
                cases, [&](const Json& one) { return Conditions::evaluate(one["when"], context); });
            at = open != cases.end() ? (*open)["next"].to_text() : node["else"].to_text("end");
        } else {
            // A murmur can only say and branch. Any other node, such as a wait, ends the walk, and
            // the lines gathered so far are still used.
            break;
        }
    }
    return lines;
}

bool DialogueDirector::murmur(const std::string& topic_id) {
    return murmur(topic_id, {});
}

// Refused while a talk, another murmur or any bubble is on show, and for a topic that yields no
// lines. last_writes are carried out after the topic's own writes, at the end of the murmur.
bool DialogueDirector::murmur(const std::string& topic_id, const Json& last_writes) {
    if (runner->active || murmuring() || bubble->is_showing() || !content->is_available(topic_id))
        return false;
    const std::vector<Json> lines = murmur_lines(topic_id);
    if (lines.empty())
        return false;

    // The play is recorded before the first line shows, and without a successful save nothing
    // begins. A murmur that is broken off therefore still counts as seen. first_at keeps its
    // earlier value; count and last_at move on.
    Json talk = session->section("dialogue");
    Json entry = talk["seen_topics"][topic_id];
    entry.set("count", entry["count"].to_int() + 1);
    entry.set("first_at", entry["first_at"].to_int(now()));
    entry.set("last_at", now());
    entry.set("version", topic(topic_id)["version"].to_int(1));
    talk.edit("seen_topics").set(topic_id, entry);
    if (!session->commit_sections({{"dialogue", talk}}, session->snapshot()["revision"].to_int()))
        return false;

    murmur_topic = topic_id;
    murmur_queue_.assign(lines.begin(), lines.end());
    // Writes are only gathered here and wait for murmur_done(). A line that murmur_lines() left
    // out brings no writes along.
    murmur_writes_.clear();
    for (const Json& line : lines) {
        for (const Json& write : line["writes"].items())
            murmur_writes_.push_back(write);
    }
    for (const Json& write : last_writes.items())
        murmur_writes_.push_back(write);
    murmur_next();
    return true;
}

void DialogueDirector::murmur_next() {
    // The call after the last line finds the queue empty and closes the murmur. murmur_done() must
    // come before murmur_stop(), which clears the topic and the writes it reads.
    if (murmur_queue_.empty()) {
        if (murmuring())
            murmur_done();
        murmur_stop();
        bubble->hide_bubble();
        return;
    }
    // A copy, since pop_front() destroys the element that a reference would point to.
    const Json line = murmur_queue_.front();
    murmur_queue_.pop_front();
    perform(line["action"].to_text(), line["look"].to_text(), "");
    // The text is filled in when the line shows, so unlike the branches it follows the state of
    // the moment.
    murmur_text = runner->line_text(line, runner->context());
    speak({.text = murmur_text,
           .ambient = true,
           .auto_s = line["auto_s"].to_real(),
           .tone = line["tone"].to_text("say")},
          line["sound"].to_text());
}

// Turns the gathered writes into one commit. It knows mark, today and event; anything else is
// logged and left out, and the rest is still saved.
void DialogueDirector::murmur_done() {
    std::vector<Json> ops;
    const auto flag = [&](const Json& id) { ops.push_back(change("today", {{"id", id}})); };
    for (const Json& write : murmur_writes_) {
        const std::string& op = write["op"].to_text();
        if (op == "mark") {
            ops.push_back(change("activity_raise",
                                 {{"id", write["id"]},
                                  {"topic", write["topic"]},
                                  {"at", now()},
                                  {"date", Conditions::date_key(session->clock.local_datetime())},
                                  {"keep", true}}));
            // A murmured mark uses up the day's main hook and one place under the daily cap.
            flag("mark_main");
            flag("main_hooked");
        } else if (op == "today") {
            flag(write["id"]);
        } else if (op == "event") {
            ops.push_back(change("event", {{"id", write["id"]}, {"at", now()}}));
        } else {
            log_warning(format("dialogue: a murmured topic cannot write '%s' (%s)", op.c_str(),
                               murmur_topic.c_str()));
        }
    }
    const std::string hook = murmur_topic;
    const std::string waiting = tap_scene;
    // If this murmur was the hook of a tap scene, the crow now takes its pose. A changed tap_scene
    // shows that a new scene was armed, and only then does the day count as hooked.
    queue_tap_scene(hook);
    if (tap_scene != waiting)
        flag("main_hooked");
    commit(std::move(ops));
}

// Writes not yet carried out are dropped as well, so a murmur broken off this way leaves no mark
// or flag behind.
void DialogueDirector::murmur_stop() {
    murmur_queue_.clear();
    murmur_writes_.clear();
    murmur_topic.clear();
    murmur_text.clear();
}

bool DialogueDirector::consider_later_line() {
    if (visit_.open_s < minutes("quiet_after_open_min", 2.0))
        return false;
    const Json seen_topics = session->view("dialogue")["seen_topics"];
    // The cap, 2 by default, counts different topics by the prefix of their id, not the entries of
    // later_lines.
    const auto told = std::ranges::count_if(seen_topics.entries(), [&](const Json::Entry& entry) {
        return entry.key.starts_with("s_later_") && played_today(entry.key);
    });
    if (told >= config()["later_daily_cap"].to_int(2))
        return false;

    constexpr double DAY_S = 86400.0;
    const dialogue::Context context = runner->context();
    for (const Json& entry : config()["later_lines"].items()) {
        const std::string& id = entry["topic"].to_text();
        // The line needs the earlier topic to have played. The wait runs from its last play, so a
        // repeat starts it again: after_days of 2 asks for 172800 seconds since then. Without a
        // later_place check, a named place is no hindrance.
        const Json* before = seen_topics.find(entry["after"].to_text());
        const std::string& place = entry["at"].to_text();
        if (content->is_available(id) && before &&
            static_cast<double>(now() - (*before)["last_at"].to_int()) >=
                entry["after_days"].to_real() * DAY_S &&
            dialogue::Scheduler::eligible(topic(id), context) &&
            Conditions::evaluate(entry["when"], context) &&
            (place.empty() || !later_place || later_place(place)))
            return murmur(id);
    }
    return false;
}

// --- The sky ---

void DialogueDirector::watch_sky(double dt) {
    constexpr double CHECK_EVERY_S = 1.0;
    sky_check_s_ += dt;
    if (sky_check_s_ < CHECK_EVERY_S)
        return;
    // The time that really passed is kept, not the nominal second, so long frames do not slow the
    // settling below.
    const double passed = std::exchange(sky_check_s_, 0.0);
    const auto* outside = parent()->find<OutsideWeather>("OutsideVista");
    const Sky sky = outside ? Sky{std::string(row_of(outside->weather()).feels_like),
                                  std::string(name_of(outside->time_of_day()))}
                            : Sky{};
    if (sky.weather.empty())
        return;
    // The first sky seen is the starting point and calls for no word.
    if (sky_.weather.empty())
        sky_ = next_sky_ = sky;
    // A new sky must hold before it counts, and each change starts the time again. With checks one
    // second apart and the default of 3.0, the count goes 1, 2, 3 and the sky is accepted at the
    // third check.
    if (sky != next_sky_) {
        next_sky_ = sky;
        sky_held_s_ = 0.0;
    }
    sky_held_s_ += passed;
    // Not over a cup that the player looks at: the word waits until both see the sky again.
    if (!sky_word_.empty() && !(in_close_up && in_close_up()))
        remark(std::exchange(sky_word_, {}));
    if (sky == sky_ || sky_held_s_ < config()["weather_settle_s"].to_real(3.0))
        return;

    // The settled sky is replaced and a word still unsaid is dropped in favour of the new one. As
    // the remark is made above, a word set here comes out at a later check at the earliest.
    const Sky before = std::exchange(sky_, sky);
    std::string& subject = sky_word_;
    subject.clear();
    // Weather goes before the hour: if rain and dusk settle together, the word is about the rain
    // and the sunset goes unmentioned. A clearing sky may raise an ask but sets no word.
    if (sky.weather != before.weather && (sky.weather == "rain" || sky.weather == "snow")) {
        subject = sky.weather;
        if (writable())
            commit({change("day", {{"id", "saw_" + subject}, {"at", now()}})});
        consider_asks("weather_" + subject);
    } else if (sky.weather != before.weather && sky.weather == "clear") {
        consider_asks("weather_clear");
    } else if (sky.time != before.time && (sky.time == "dusk" || sky.time == "night")) {
        subject = sky.time == "dusk" ? "sunset" : "night";
    }
}

// --- The hidden peanut ---

bool DialogueDirector::consider_activities(const std::string& trigger) {
    if (!writable() || has_pending_hook() || !initiative_allows("activities"))
        return false;
    const int marks = marks_today(today_flags());
    if (marks >= config()["mark_daily_cap"].to_int(2) || !old_enough() || trigger != "arrive" ||
        !content->is_available("act_hid_peanut") || !peanut_can_mark() ||
        dialogue::holds_text(config()["activities_off"], "hid_peanut"))
        return false;

    // A peanut that is still hidden only gets a new mark; the hook is written, and the signal
    // sent, just for a fresh one.
    const bool fresh = hidden_peanut().is_null();
    std::vector<Json> ops;
    if (fresh)
        ops.push_back(
            change("hook", {{"id", "hid_peanut"}, {"at", now()}, {"topic", "act_hid_peanut"}}));
    // No keep flag here, so open_chat() clears this mark as soon as it is tapped.
    ops.push_back(change("activity_raise",
                         {{"id", "hid_peanut"},
                          {"topic", "act_hid_peanut"},
                          {"at", now()},
                          {"date", Conditions::date_key(session->clock.local_datetime())}}));
    ops.push_back(change("today", {{"id", "mark_" + std::to_string(marks + 1)}}));
    if (!commit(std::move(ops)))
        return false;
    // Sent after the save, so that listeners find the new state and hear nothing of a failed one.
    if (fresh)
        peanut_hidden_changed.emit(true);
    return true;
}

bool DialogueDirector::peanut_can_mark() const {
    if (config()["hidden_peanut_off"].to_bool())
        return false;
    const Json peanut = hidden_peanut();
    // A peanut already hidden can be marked once per calendar day; the waiting times below apply
    // only to hiding a new one.
    if (!peanut.is_null())
        return peanut["marked_on"].to_text() !=
               Conditions::date_key(session->clock.local_datetime());
    const std::int64_t left = session->view("metadata")["last_session_end_at"].to_int();
    const std::int64_t found =
        session->view("dialogue")["activity_log"]["hid_peanut"]["at"].to_int();
    const auto hours_since = [&](std::int64_t then) {
        return static_cast<double>(now() - then) / 3600.0;
    };
    // Without an earlier session, left is 0 and would look like a very long absence, hence the
    // separate test. A peanut never found also reads as 0, but there the long gap is welcome and
    // lets the first one through.
    return has_event("plant_harvested") && left > 0 &&
           hours_since(left) >= config()["hid_peanut_away_h"].to_real(6.0) &&
           hours_since(found) >= config()["hid_peanut_gap_h"].to_real(72.0);
}

// With the switch off in the config, a stored peanut reads as absent, so it can be neither placed
// nor found.
Json DialogueDirector::hidden_peanut() const {
    return config()["hidden_peanut_off"].to_bool()
               ? Json()
               : session->view("dialogue")["hooks"]["hid_peanut"];
}

std::vector<std::string> DialogueDirector::recent_peanut_spots() const {
    std::vector<std::string> spots;
    for (const Json& spot :
         session->view("dialogue")["activity_log"]["hid_peanut"]["spots"].items())
        spots.push_back(spot.to_text());
    return spots;
}

bool DialogueDirector::peanut_placed(const std::string& spot_id) {
    return !hidden_peanut().is_null() && commit({change("peanut_spot", {{"spot", spot_id}})});
}

bool DialogueDirector::peanut_found(bool by_user) {
    const std::string finder = by_user ? "user" : "crow";
    if (hidden_peanut().is_null())
        return false;
    std::vector<Json> ops = {change("peanut_found", {{"at", now()}, {"by", finder}})};
    if (by_user)
        ops.push_back(change("event", {{"id", "first_found_peanut"}, {"at", now()}}));
    if (!commit(std::move(ops)))
        return false;
    peanut_hidden_changed.emit(false);
    // Set before the topic starts, so its lines can tell who found it. During a running talk the
    // find is saved and signalled, but no topic follows.
    objects.set("peanut_found_by", finder);
    if (!runner->active)
        start_topic(config()["peanut_found_topics"][finder].to_text("act_peanut_found"));
    return true;
}

bool DialogueDirector::hide_peanut_now() {
    if (config()["hidden_peanut_off"].to_bool())
        return false;
    // Calling this again is harmless: a peanut already hidden counts as success, with no second
    // write or signal.
    if (!hidden_peanut().is_null())
        return true;
    if (!commit({change("hook", {{"id", "hid_peanut"}, {"at", now()}, {"topic", "s_main_04"}})}))
        return false;
    peanut_hidden_changed.emit(true);
    return true;
}
