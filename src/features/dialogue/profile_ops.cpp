/*
 * Changes the profile through small records that are looked up by name in one table and applied
 * one after another to a Json state in memory. Callers build a record with change and pass a list
 * to apply_ops, which hands each known one to its function. The functions share the `dialogue`,
 * `memories`, `identity` and `events` sections, and the `hooks` object in `dialogue` holds both
 * hooks by id and the single `ask` and `activity` marks. Later records see what earlier ones did,
 * so their order matters. Saving the state is left to the caller.
 */
#include "features/dialogue/profile_ops.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace dialogue {

namespace {

constexpr std::size_t MOODS_KEPT = 14;
constexpr std::size_t DAYS_KEPT = 10;
constexpr std::size_t SPOTS_KEPT = 3;
constexpr int HOURS = 24;

Json& dialogue_of(Json& state) {
    return state.edit("dialogue");
}

// The child as an object ready for writing. Whatever else lay under the key is replaced by an
// empty object and lost.
Json& object_at(Json& parent, std::string_view key) {
    Json& child = parent.edit(key);
    if (!child.is_object())
        child = Json::object();
    return child;
}

Json& list_at(Json& parent, std::string_view key) {
    Json& child = parent.edit(key);
    if (!child.is_array())
        child = Json::array();
    return child;
}

// New entries are pushed at the end, so erasing from the front drops the oldest.
void keep_last(Json& list, std::size_t count) {
    while (list.size() > count)
        list.erase(std::size_t{0});
}

void count_up(Json& holder, std::string_view key) {
    holder.set(key, holder[key].to_int() + 1);
}

void copy_fields(Json& to, const Json& from, std::initializer_list<const char*> fields) {
    for (const char* field : fields)
        to.set(field, from[field]);
}

// The first time stands: a repeated event does not move its `at`.
void event(Json& state, const Json& op, const LocalTime&) {
    Json& events = object_at(state, "events");
    if (!events.contains(op["id"].to_text()))
        events.set(op["id"].to_text(), Json::object({{"at", op["at"]}}));
}

void name_crow(Json& state, const Json& op, const LocalTime&) {
    object_at(state, "identity").set("crow_name", op["value"]);
}

void name_player(Json& state, const Json& op, const LocalTime&) {
    object_at(state, "identity").set("player_name", op["value"]);
}

// The entry is built anew, so teaching a thing again also drops its old `used` and `last_used_at`.
// With a slot, as "lamp" in object_names, it lies one level deeper, and without one right under
// the key.
void teach(Json& state, const Json& op, const LocalTime&) {
    Json entry = Json::object();
    copy_fields(entry, op, {"text", "lang", "source_topic", "at"});
    entry.set("active", true);
    Json& memories = object_at(state, "memories");
    const std::string& key = op["key"].to_text();
    const std::string& slot = op["slot"].to_text();
    (slot.empty() ? memories : object_at(memories, key)).set(slot.empty() ? key : slot, entry);
}

void word_use(Json& state, const Json& op, const LocalTime&) {
    const MemoryPlace place = memory_place(op["name"].to_text(), op["param"].to_text());
    const Json& group = state["memories"][place.key];
    // Checked by reading first, so that a use of something never taught leaves no empty entry
    // behind.
    if (!(place.slot.empty() ? group : group[place.slot]).is_object())
        return;
    Json& memory = state.edit("memories").edit(place.key);
    Json& entry = place.slot.empty() ? memory : memory.edit(place.slot);
    count_up(entry, "used");
    entry.set("last_used_at", op["at"]);
}

void today(Json& state, const Json& op, const LocalTime& local) {
    Json flags = Conditions::today_flags(state, local);
    if (!flags.is_array())
        flags = Json::array();
    if (!holds_text(flags, op["id"].to_text()))
        flags.push(op["id"]);
    dialogue_of(state).set("daily",
                           Json::object({{"date", Conditions::date_key(local)}, {"flags", flags}}));
}

void visit(Json& state, const Json& op, const LocalTime&) {
    Json records = default_records(state);
    // Holds the index inside the 24 hours that default_records ensures: -1 counts as 0 and 30 as
    // 23.
    const auto hour =
        static_cast<std::size_t>(std::clamp<std::int64_t>(op["hour"].to_int(), 0, HOURS - 1));
    Json& count = records.edit("hours").edit(hour);
    count = count.to_int() + 1;
    count_up(records, "visits");
    dialogue_of(state).set("records", records);
}

void mood(Json& state, const Json& op, const LocalTime& local) {
    const Json& value = op["value"];
    Json records = default_records(state);
    // Any value but "low" counts as good. The tally counts each record, while the log below keeps
    // one mood per date: two moods in one day add 2 to the tallies but leave one entry, the later
    // one.
    count_up(records, value.to_text() == "low" ? "low" : "good");
    dialogue_of(state).set("records", records);

    const std::string date = Conditions::date_key(local);
    Json log = Json::array();
    for (const Json& entry : state["memories"]["mood_log"].items()) {
        if (entry["date"].to_text() != date)
            log.push(entry);
    }
    log.push(Json::object({{"date", date}, {"mood", value}}));
    keep_last(log, MOODS_KEPT);
    object_at(state, "memories").set("mood_log", log);
}

void hook(Json& state, const Json& op, const LocalTime&) {
    object_at(dialogue_of(state), "hooks")
        .set(op["id"].to_text(), Json::object({{"at", op["at"]}, {"topic", op["topic"]}}));
}

void unhook(Json& state, const Json& op, const LocalTime&) {
    object_at(dialogue_of(state), "hooks").erase(op["id"].to_text());
}

// An id that still waits to be told is not logged twice. Once tell has marked it, the same id may
// be logged again.
void day(Json& state, const Json& op, const LocalTime&) {
    Json& log = list_at(dialogue_of(state), "day_log");
    const bool waiting = std::ranges::any_of(log.items(), [&](const Json& entry) {
        return entry["id"] == op["id"] && !entry["told"].to_bool();
    });
    if (waiting)
        return;
    log.push(Json::object({{"id", op["id"]}, {"at", op["at"]}, {"told", false}}));
    keep_last(log, DAYS_KEPT);
}

// Marks each entry with the id, since an older one that was told may still be in the log.
void tell(Json& state, const Json& op, const LocalTime&) {
    Json& log = list_at(dialogue_of(state), "day_log");
    for (std::size_t i = 0; i < log.size(); ++i) {
        if (log[i]["id"] == op["id"])
            log.edit(i).set("told", true);
    }
}

// Writes the whole word, so an id already in use loses its old uses and shaky mark.
void word(Json& state, const Json& op, const LocalTime&) {
    Json word = Json::object();
    copy_fields(word, op, {"text", "by", "kind"});
    for (const char* field : {"meaning", "feeling", "context"})
        word.set(field, op[field].to_text());
    word.set("at", op["at"]);
    word.set("active", true);
    word.set("uses", 0);
    word.set("shaky", false);
    copy_fields(word, op, {"lang", "source_topic"});
    object_at(object_at(state, "memories"), "words").set(op["id"].to_text(), word);
}

// The word that an op speaks of, to be changed; null when there is none.
Json* word_of(Json& state, const Json& op) {
    const std::string& id = op["id"].to_text();
    return state["memories"]["words"].contains(id) ? &state.edit("memories").edit("words").edit(id)
                                                   : nullptr;
}

void word_meta(Json& state, const Json& op, const LocalTime&) {
    if (Json* known = word_of(state, op))
        known->set(op["field"].to_text(), op["value"]);
}

// Takes back the mark that word_fix sets and counts one more use.
void word_confirm(Json& state, const Json& op, const LocalTime&) {
    if (Json* known = word_of(state, op)) {
        known->set("shaky", false);
        count_up(*known, "uses");
    }
}

void word_fix(Json& state, const Json& op, const LocalTime&) {
    if (Json* known = word_of(state, op))
        known->set("shaky", true);
}

void pick(Json& state, const Json& op, const LocalTime&) {
    object_at(dialogue_of(state), "last_picks").set(op["key"].to_text(), op["value"]);
}

void last_seen(Json& state, const Json& op, const LocalTime&) {
    dialogue_of(state).set("last_seen", op["value"]);
}

void clear_mark(Json& state, const char* slot) {
    object_at(dialogue_of(state), "hooks").erase(slot);
}

// There is one `ask` slot, so a new question replaces one that still waits.
void ask_raise(Json& state, const Json& op, const LocalTime&) {
    object_at(dialogue_of(state), "hooks")
        .set("ask", Json::object({{"at", op["at"]}, {"topic", op["topic"]}, {"kind", "ask"}}));
}

// The entry is changed in place: a later answer moves `asked_at` but keeps an earlier
// `declined_at`, unless it is declined too.
void ask_done(Json& state, const Json& op, const LocalTime&) {
    Json& log = object_at(dialogue_of(state), "ask_log");
    Json& entry = object_at(log, op["topic"].to_text());
    entry.set("asked_at", op["at"]);
    if (op["declined"].to_bool())
        entry.set("declined_at", op["at"]);
    // The waiting mark may belong to another topic by now, and then it stays.
    if (state["dialogue"]["hooks"]["ask"]["topic"] == op["topic"])
        clear_mark(state, "ask");
}

void ask_clear(Json& state, const Json&, const LocalTime&) {
    clear_mark(state, "ask");
}

void activity_clear(Json& state, const Json&, const LocalTime&) {
    clear_mark(state, "activity");
}

// One activity can be marked at a time. When a hook with the same id exists, it also notes the
// date and how often it was marked.
void activity_raise(Json& state, const Json& op, const LocalTime&) {
    Json& hooks = object_at(dialogue_of(state), "hooks");
    Json mark = Json::object(
        {{"at", op["at"]}, {"topic", op["topic"]}, {"id", op["id"]}, {"kind", "activity"}});
    if (op["keep"].to_bool())
        mark.set("keep", true);
    hooks.set("activity", mark);
    if (hooks[op["id"].to_text()].is_object()) {
        Json& about = hooks.edit(op["id"].to_text());
        about.set("marked_on", op["date"]);
        count_up(about, "marks");
    }
}

void peanut_spot(Json& state, const Json& op, const LocalTime&) {
    if (state["dialogue"]["hooks"].contains("hid_peanut"))
        dialogue_of(state).edit("hooks").edit("hid_peanut").set("spot", op["spot"]);
}

void peanut_found(Json& state, const Json& op, const LocalTime&) {
    Json& hooks = object_at(dialogue_of(state), "hooks");
    // Copied before the erase, which removes the record it is read from.
    const std::string spot = hooks["hid_peanut"]["spot"].to_text();
    hooks.erase("hid_peanut");
    // The mark goes only when it speaks of this peanut; another activity keeps its place.
    if (hooks["activity"]["id"].to_text() == "hid_peanut")
        hooks.erase("activity");

    Json& log = object_at(dialogue_of(state), "activity_log");
    Json spots = log["hid_peanut"]["spots"].is_array() ? log["hid_peanut"]["spots"] : Json::array();
    if (!spot.empty())
        spots.push(spot);
    keep_last(spots, SPOTS_KEPT);
    log.set("hid_peanut", Json::object({{"at", op["at"]},
                                        {"by", op["by"]},
                                        {"count", log["hid_peanut"]["count"].to_int() + 1},
                                        {"spots", spots}}));
}

// One signature for all, so that the table can hold them; only today and mood use `local`.
struct Op {
    std::string_view name;
    void (*apply)(Json& state, const Json& op, const LocalTime& local);
};

constexpr Op OPS[] = {
    {"event", event},
    {"name_crow", name_crow},
    {"name_player", name_player},
    {"teach", teach},
    {"word_use", word_use},
    {"today", today},
    {"visit", visit},
    {"mood", mood},
    {"hook", hook},
    {"unhook", unhook},
    {"day", day},
    {"tell", tell},
    {"word", word},
    {"word_meta", word_meta},
    {"word_confirm", word_confirm},
    {"word_fix", word_fix},
    {"pick", pick},
    {"last_seen", last_seen},
    {"ask_raise", ask_raise},
    {"ask_done", ask_done},
    {"ask_clear", ask_clear},
    {"activity_clear", activity_clear},
    {"activity_raise", activity_raise},
    {"peanut_spot", peanut_spot},
    {"peanut_found", peanut_found},
};

}  // namespace

Json change(std::string_view name, std::vector<Json::Entry> fields) {
    fields.insert(fields.begin(), {"op", name});
    return Json::object(std::move(fields));
}

// A hook followed by activity_raise with the same id gets its `marks` counted. The other way
// round, hook writes a new record without `marks`.
void apply_ops(Json& state, std::span<const Json> ops, const LocalTime& local) {
    for (const Json& op : ops) {
        // A record without a row in the table is passed over, such as the runner's "request" and
        // "session".
        const auto* known = std::ranges::find(OPS, op["op"].to_text(), &Op::name);
        if (known != std::end(OPS))
            known->apply(state, op, local);
    }
}

// Works on a copy, so the caller must store the result. A missing or misshapen `hours` becomes 24
// zeros, and the old counts in it are gone.
Json default_records(const Json& state) {
    const Json& stored = state["dialogue"]["records"];
    Json records = stored.is_object() ? stored : Json::object();
    if (records["hours"].items().size() != HOURS)
        records.set("hours", Json::array(std::vector<Json>(HOURS, 0)));
    for (const char* tally : {"visits", "low", "good"})
        records.set(tally, records[tally].to_int());
    return records;
}

// The views point into the arguments, which must outlive the place. Other names are keys
// themselves, and their parameter is dropped.
MemoryPlace memory_place(std::string_view name, std::string_view parameter) {
    if (name == "object_name")
        return {"object_names", parameter};
    if (name == "favorite")
        return {"favorites", parameter};
    return {name, {}};
}

}  // namespace dialogue
