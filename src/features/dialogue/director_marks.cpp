// Marks: the crow's silent invitations. One shows over its head, and its topic plays when the
// player taps it.

#include <algorithm>

#include "core/game_session.h"
#include "features/dialogue/dialogue_director.h"
#include "features/dialogue/profile_ops.h"

using dialogue::change;
using dialogue::Conditions;

namespace {

// Spans in the config are in hours while now() counts seconds.
constexpr double HOUR_S = 3600.0;

}  // namespace

// All flags that start with "mark_" count, so the story's mark_main takes a place under the daily
// cap too: mark_main and mark_2 together make 2, which is the default cap.
int DialogueDirector::marks_today(const Json& flags) {
    return static_cast<int>(std::ranges::count_if(
        flags.items(), [](const Json& flag) { return flag.to_text().starts_with("mark_"); }));
}

// The activity slot goes before the ask slot. The result is a copy with its slot added, from which
// callers build the name of the clearing change. An expired mark is passed over here but stays
// stored until expire_marks() runs.
Json DialogueDirector::pending_mark() const {
    const Json& hooks = session->view("dialogue")["hooks"];
    for (const char* slot : {"activity", "ask"}) {
        Json mark = hooks[slot];
        if (!mark.is_object() || mark_expired(mark, slot))
            continue;
        mark.set("slot", slot);
        return mark;
    }
    return {};
}

bool DialogueDirector::mark_expired(const Json& mark, std::string_view slot) const {
    const std::string& id = mark["topic"].to_text();
    // Lasting marks and main scenes of the first days have no time limit.
    if (dialogue::holds_text(config()["lasting_marks"], id) ||
        (first_days_on() && first_days_main(id)))
        return false;
    const double lasts_h =
        config()[slot == "ask" ? "ask_expire_h" : "activity_expire_h"].to_real(24.0);
    return static_cast<double>(now() - mark["at"].to_int()) > lasts_h * HOUR_S;
}

void DialogueDirector::expire_marks() {
    for (const std::string slot : {"ask", "activity"}) {
        const Json& mark = session->view("dialogue")["hooks"][slot];
        if (mark.is_object() && mark_expired(mark, slot))
            commit({change(slot + "_clear")});
    }
}

void DialogueDirector::clear_marks_off() {
    if (!writable())
        return;
    const Json& activity = session->view("dialogue")["hooks"]["activity"];
    if (dialogue::holds_text(config()["activities_off"], activity["id"].to_text()))
        commit({change("activity_clear")});
    // Read only after the change above, so an activity that was just cleared is not found again.
    const Json mark = pending_mark();
    const std::string& id = mark["topic"].to_text();
    if (!mark.is_null() &&
        (!content->is_available(id) || dialogue::holds_text(config()["topics_off"], id)))
        commit({change(mark["slot"].to_text() + "_clear")});
}

bool DialogueDirector::old_enough() const {
    // An event without a time reads as now, which gives an age of 0 hours and so falls short of
    // the default 20.
    const Json* met = session->view("events").find("onboarding_done");
    return met && static_cast<double>(now() - (*met)["at"].to_int(now())) >=
                      config()["ask_min_age_h"].to_real(20.0) * HOUR_S;
}

bool DialogueDirector::consider_asks(const std::string& trigger) {
    if (!writable() || !initiative_allows("asks"))
        return false;
    const Json flags = today_flags();
    const int marks = marks_today(flags);
    // One ask a day, a cap shared with the other marks, and no second invitation while one is
    // pending.
    if (dialogue::holds_text(flags, "ask_raised") ||
        marks >= config()["mark_daily_cap"].to_int(2) || has_pending_hook() || !old_enough())
        return false;

    const Json log = session->view("dialogue")["ask_log"];
    const auto within = [&](const Json& at, const char* key, double fallback) {
        return at.is_number() &&
               static_cast<double>(now() - at.to_int()) < config()[key].to_real(fallback) * HOUR_S;
    };
    // A topic without a group forms its own, under its id.
    const auto group = [&](const Json& one) {
        return one["ask"]["group"].to_text(one["id"].to_text());
    };
    // One ask closes its whole group for the gap, 72 hours by default. A declined topic is held
    // back longer, 168 hours by default, but that applies to the topic alone.
    dialogue::Ids recent;
    for (const auto& [id, asked] : log.entries()) {
        if (content->is_available(id) && within(asked["asked_at"], "ask_group_gap_h", 72.0))
            recent.insert(group(topic(id)));
    }

    const dialogue::Context context = runner->context();
    // Equal priorities go to the smaller id, so the choice does not depend on the order of the
    // entries.
    const auto better = [](const Json& one, const Json& than) {
        const double a = one["priority"].to_real(), b = than["priority"].to_real();
        return a != b ? a > b : one["id"].to_text() < than["id"].to_text();
    };
    const Json* best = nullptr;
    for (const auto& [id, one] : content->topics.entries()) {
        if (dialogue::holds_text(one["ask"]["on"], trigger) && !recent.contains(group(one)) &&
            !within(log[id]["declined_at"], "ask_decline_gap_h", 168.0) &&
            Conditions::evaluate(one["when"], context) && (!best || better(one, *best)))
            best = &one;
    }
    if (!best)
        return false;
    // The mark and its flags go in one commit, so the limits above are recorded along with it.
    // With one mark already counted, the new flag is mark_2.
    return commit({change("ask_raise", {{"topic", (*best)["id"]}, {"at", now()}}),
                   change("today", {{"id", "ask_raised"}}),
                   change("today", {{"id", "mark_" + std::to_string(marks + 1)}})});
}

// The first unseen topic in config order whose conditions hold. While there is one, main_due() and
// consider_main_hook() hold the story back.
std::string DialogueDirector::lasting_mark_pending() const {
    const dialogue::Context context = runner->context();
    for (const Json& id : config()["lasting_marks"].items()) {
        const std::string& name = id.to_text();
        if (content->is_available(name) && !seen(name) &&
            Conditions::evaluate(topic(name)["when"], context))
            return name;
    }
    return {};
}

void DialogueDirector::keep_lasting_mark() {
    if (!writable() || runner->active)
        return;
    const std::string id = lasting_mark_pending();
    // A mark that already shows is not raised again, which would renew its time on each call.
    if (!id.empty() && id != place_pending && pending_mark()["topic"].to_text() != id)
        raise_mark(id, id);
}

// The keep flag tells open_chat() to leave the mark in place when its topic starts.
bool DialogueDirector::raise_mark(const std::string& id, const std::string& topic_id) {
    return commit(
        {change("activity_raise", {{"id", id},
                                   {"topic", topic_id},
                                   {"at", now()},
                                   {"date", Conditions::date_key(session->clock.local_datetime())},
                                   {"keep", true}})});
}

void DialogueDirector::open_chat(bool prefer_hook) {
    const Json mark = prefer_hook ? pending_mark() : Json();
    if (mark.is_null()) {
        play_moment("chat");
        return;
    }
    // A kept mark goes when its talk has ended: what is broken off stays on offer.
    if (!mark["keep"].to_bool())
        commit({change(mark["slot"].to_text() + "_clear")});
    // Set before the topic starts, so its lines can use it. A missing count reads as 1 and gives
    // "new"; 2 gives "again".
    if (mark["id"].to_text() == "hid_peanut")
        objects.set("hid_peanut", hidden_peanut()["marks"].to_int(1) > 1 ? "again" : "new");
    // If the topic cannot start, an ordinary chat begins, so the tap does not go unanswered.
    if (!start_topic(mark["topic"].to_text()))
        play_moment("chat");
}
