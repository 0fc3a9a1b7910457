/*
 * Builds a world for a trial talk by working backwards from conditions: `make` takes one and edits
 * the profile, the clock, the weather or the memories to suit it. Calls add up in the same world
 * and a later one may overwrite what an earlier one set, so their order matters. Moments in the
 * past are stored as offsets from `now` at the time of the call, and moving the clock afterwards
 * changes their age. `enter` comes last and hands the result to session and runner.
 */
#include "features/dialogue/talk_world.h"

#include <algorithm>
#include <cmath>

#include "core/profile_schema.h"
#include "features/dialogue/profile_ops.h"

namespace dialogue {

namespace {

constexpr std::int64_t HOUR_S = 3600, DAY_S = 24 * HOUR_S;
constexpr int ZONE_MINUTES = 480;

LocalTime local(std::int64_t unix_time) {
    LocalTime time;
    static_cast<DateTime&>(time) = date_time(static_cast<double>(unix_time), ZONE_MINUTES);
    time.utc_offset_minutes = ZONE_MINUTES;
    return time;
}

Json taught(const std::string& text) {
    return Json::object(
        {{"text", text}, {"lang", "zh"}, {"source_topic", "trial"}, {"at", 1}, {"active", true}});
}

// A number that a range takes, or one that it does not.
double number_for(const Json& range, bool inside) {
    // Bounds come under plain names or with `_h`, and the lower one decides if it is a number: at
    // least 5 gives 5 or 4, at most 5 gives 5 or 6.
    const auto bound = [&](const char* key, const char* hours) {
        return range.contains(key) ? range[key] : range[hours];
    };
    const Json least = bound("gte", "gte_h"), most = bound("lte", "lte_h");
    if (least.is_number())
        return inside ? least.to_real() : least.to_real() - 1.0;
    return inside ? most.to_real() : most.to_real() + 1.0;
}

void put(Json& object, const std::string& key, bool there, const Json& value) {
    if (there)
        object.set(key, value);
    else if (object.contains(key))
        object.erase(key);
}

}  // namespace

TalkWorld::TalkWorld() : profile(Schema::empty_profile()), now(TrialSession().now) {
    profile.erase("revision");
    profile.erase("schema_version");
}

void TalkWorld::set_hour(int hour) {
    // Stays within the local day and keeps the minutes: from 14:20 to hour 9 it goes back five
    // hours.
    now += (hour - local(now).hour) * HOUR_S;
}

void TalkWorld::set_moods(const std::string& mood, int days) {
    Json log = Json::array();
    // Oldest first and up to yesterday; with no days the log becomes empty.
    for (int day = days; day > 0; --day)
        log.push(Json::object(
            {{"date", Conditions::date_key(local(now - day * DAY_S))}, {"mood", mood}}));
    profile.edit("memories").set("mood_log", log);
}

void TalkWorld::teach_long_words() {
    profile.set("identity", Json::object({{"crow_name", "一二三四五六七八"},
                                          {"player_name", "一二三四五六七八"}}));
    Json& memories = profile.edit("memories");
    for (const char* key : {"greeting", "farewell", "nickname"})
        memories.set(key, taught("一二三四五六七八九十一二"));
    memories.set("object_names", Json::object({{"lamp", taught("一二三四五六七八")}}));
    memories.set("favorites", Json::object({{"food", taught("一二三四五六七八九十")}}));
}

void TalkWorld::make(const Json& condition, bool holds, const Json& periods) {
    if (condition.size() != 1)
        return;
    const auto& [name, operand] = condition.entries()[0];
    const std::string& id = operand.to_text();
    Json& dialogue = profile.edit("dialogue");
    // Goes further than needed: for `any` to hold all its parts are made to hold, and for `all` to
    // fail all are made to fail. A later part may undo an earlier one.
    if (name == "all" || name == "any") {
        for (const Json& inner : operand.items())
            make(inner, holds, periods);
    } else if (name == "not") {
        make(operand, !holds, periods);
    } else if (name == "event") {
        put(profile.edit("events"), id, holds, Json::object({{"at", now - 10 * DAY_S}}));
    } else if (name == "seen") {
        put(dialogue.edit("seen_topics"), id, holds,
            Json::object({{"count", 1},
                          {"first_at", now - 9 * DAY_S},
                          {"last_at", now - 9 * DAY_S},
                          {"version", 1}}));
    } else if (name == "today") {
        Json flags = Conditions::today_flags(profile, local(now));
        if (holds && !holds_text(flags, id))
            flags.push(id);
        // Denying one flag clears the day's other flags too.
        if (!holds)
            flags = Json::array();
        dialogue.set("daily",
                     Json::object({{"date", Conditions::date_key(local(now))}, {"flags", flags}}));
    } else if (name == "session" || name == "object_state") {
        Json& memory = name == "session" ? session_memory : objects;
        for (const auto& [key, value] : operand.entries())
            put(memory, key, holds, value);
    } else if (name == "weather") {
        weather = holds ? operand[0].to_text() : "Sunny";
    } else if (name == "time_of_day") {
        // Of several periods that suit, the last in `periods` wins, and the hour is the one at
        // which it begins.
        for (const auto& [period, span] : periods.entries()) {
            if (holds_text(operand, period) == holds)
                set_hour(static_cast<int>(span[0].to_int()));
        }
    } else if (name == "weekday") {
        // Goes on day by day at the same hour, so there must be a weekday on which the condition
        // comes out as asked, or the loop would not end.
        while (Conditions::evaluate(condition, Context{.now = now, .local = local(now)}) != holds)
            now += DAY_S;
    } else if (name == "mood_last" || name == "mood_today" || name == "mood_turned") {
        // Yesterday gets the mood, or one that differs: `low` is denied by `good`, anything else
        // by `low`.
        set_moods(holds ? id : id == "low" ? "good" : "low", 1);
        if (name == "mood_today" && holds)
            profile.edit("memories")
                .edit("mood_log")
                .push(Json::object({{"date", Conditions::date_key(local(now))}, {"mood", id}}));
    } else if (name == "mood_streak") {
        set_moods(operand["mood"].to_text(), holds ? static_cast<int>(operand["gte"].to_int()) : 0);
    } else if (name == "garden_ready") {
        // Two negatives make a ripe garden: the operand may be false, and `holds` as well.
        const bool ripe = operand.to_bool() == holds;
        profile.set(
            "garden",
            Json::object({{"planted", ripe}, {"stage", ripe ? 4 : 0}, {"last_growth_at", 0}}));
    } else if (name == "taught") {
        put(profile.edit("memories"), id, holds, taught("土豆"));
    } else if (name == "word") {
        Json words = Json::object();
        // An id such as `kind:food` stores a word of the kind `food`; any other leaves the words
        // empty.
        if (holds && id.starts_with("kind:"))
            words.set("w1_0", Json::object({{"text", "一二三四五六"},
                                            {"by", "user"},
                                            {"kind", id.substr(5)},
                                            {"active", true}}));
        profile.edit("memories").set("words", words);
    } else if (name == "owns") {
        put(profile.edit("inventory"), id, holds, Json::object({{"owned", true}}));
    } else if (name == "worn") {
        put(profile.edit("inventory"), id, holds, Json::object({{"owned", true}, {"worn", true}}));
    } else if (name == "day_event") {
        Json log = Json::array();
        if (holds)
            log.push(Json::object({{"id", id}, {"at", now}, {"told", false}}));
        dialogue.set("day_log", log);
    } else {
        // What is left is read as a range of numbers; a name that `make_number` does not know
        // changes nothing.
        make_number(condition, holds);
    }
}

void TalkWorld::make_number(const Json& condition, bool holds) {
    const auto& [name, operand] = condition.entries()[0];
    const double number = number_for(operand, holds);
    if (name == "visits") {
        Json records = default_records(profile);
        const std::int64_t visits = std::lround(std::max(0.0, number));
        // At least 3 raises a count of 1 to 3 and leaves 5 alone; denied, it sets the count to 2.
        records.set("visits", holds ? std::max(visits, records["visits"].to_int()) : visits);
        profile.edit("dialogue").set("records", records);
    } else if (name == "hour") {
        // An hour of 24 would carry the world into the next day.
        set_hour(std::clamp(static_cast<int>(number), 0, 23));
    } else if (name == "away_h") {
        profile.edit("metadata")
            .set("last_session_end_at", now - static_cast<std::int64_t>(number * HOUR_S));
    } else if (name == "since_event" || name == "days_since_event") {
        const double unit = name == "since_event" ? HOUR_S : DAY_S;
        const auto passed = static_cast<std::int64_t>(std::max(0.0, number) * unit);
        profile.edit("events").set(operand["id"].to_text(), Json::object({{"at", now - passed}}));
    }
}

bool TalkWorld::enter(TrialSession& session, Runner& runner) const {
    session.begin_at(now);
    runner.session_memory = session_memory;
    Json scene = facts;
    // Weather and objects are set after the copy, so that they win over the same names in `facts`.
    scene.set("weather", weather);
    scene.set("objects", objects);
    // The lambda owns its copy of the scene, so the runner does not depend on this world staying
    // alive.
    runner.scene_facts = [scene] { return scene; };
    // Clock and runner are changed by now even if the profile is refused, so a false result must
    // keep the caller from starting a talk.
    return session.commit_sections(profile);
}

}  // namespace dialogue
