/*
 * Decides whether a condition written as JSON holds for the player's state and the present moment.
 * A condition is an object with one predicate name and its operand; a table gives each name a
 * check of the operand's form and a test. Conditions::shape_error walks a condition with the
 * first, evaluate with the second, and both come back here for what is nested in all, any and not.
 * The tests take the form for granted, so conditions should pass shape_error before they are
 * evaluated. The helpers at the end read moods, words, days and taught things out of the state and
 * change nothing in it.
 */
#include "features/dialogue/dialogue_conditions.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <tuple>

#include "core/profile_schema.h"
#include "features/dialogue/dialogue_registry.h"
#include "platform/base/text.h"

namespace dialogue {

namespace {

constexpr double SECONDS_PER_HOUR = 3600.0;
constexpr std::int64_t SECONDS_PER_DAY = 86400;

double hours_since(std::int64_t then, const Context& context) {
    // A time that lies ahead, as after the clock was set back, counts as just now and not as
    // negative. 5400 seconds give 1.5.
    return static_cast<double>(std::max<std::int64_t>(0, context.now - then)) / SECONDS_PER_HOUR;
}

// Lets values of different kinds be compared by how they are written: the number 3 equals the text
// "3", and a missing value equals an empty text.
std::string as_text(const Json& value) {
    if (value.is_null())
        return {};
    return value.is_text() ? value.to_text() : value.dump();
}

const Json& lower_bound_of(const Json& range) {
    // The plain name goes before the one with _h if both are there. If neither is, the result is
    // no number, which compare takes as an open end.
    return range.contains("gte") ? range["gte"] : range["gte_h"];
}

const Json& upper_bound_of(const Json& range) {
    return range.contains("lte") ? range["lte"] : range["lte_h"];
}

bool is_mood(const Json& value) {
    return value.to_text() == "good" || value.to_text() == "low";
}

// What a predicate's operand must look like. Each says what is wrong, or nothing.
using Shape = std::string (*)(const char* name, const Json& operand, const Registry& registry);

std::string shape_conditions(const char* name, const Json& operand, const Registry& registry) {
    // An empty list is refused because it would decide by itself: all would hold and any would
    // not.
    if (!operand.is_array() || operand.empty())
        return format("%s needs a non-empty array", name);
    for (const Json& inner : operand.items()) {
        // shape_error leads back here for nested lists, so the whole tree is checked, and the
        // first problem found is the one reported.
        if (std::string problem = Conditions::shape_error(inner, registry); !problem.empty())
            return problem;
    }
    return {};
}

std::string shape_condition(const char*, const Json& operand, const Registry& registry) {
    return Conditions::shape_error(operand, registry);
}

std::string shape_id(const char* name, const Json& operand, const Registry&) {
    return operand.to_text().empty() ? format("%s needs an id string", name) : "";
}

std::string shape_bool(const char* name, const Json& operand, const Registry&) {
    return operand.is_bool() ? "" : format("%s needs true/false", name);
}

std::string shape_object(const char* name, const Json& operand, const Registry&) {
    return operand.is_object() && !operand.empty() ? ""
                                                   : format("%s needs a non-empty object", name);
}

std::string shape_names(const char* name, const Json& operand, const Registry&) {
    return operand.is_array() && !operand.empty() ? "" : format("%s needs a list of names", name);
}

std::string shape_range(const char* name, const Json& operand, const Registry&) {
    return Conditions::numeric_bounds(operand) ? "" : format("%s needs gte/lte", name);
}

std::string shape_mood(const char* name, const Json& operand, const Registry&) {
    return is_mood(operand) || operand.to_text() == "none"
               ? ""
               : format("%s needs good, low or none", name);
}

std::string shape_event(const char*, const Json& operand, const Registry& registry) {
    return registry.events.contains(operand.to_text())
               ? ""
               : format("unregistered event '%s'", operand.to_text().c_str());
}

std::string shape_since(const char*, const Json& operand, const Registry& registry) {
    return registry.events.contains(operand["id"].to_text()) &&
                   Conditions::numeric_bounds(operand, "id")
               ? ""
               : "since_event needs a registered id and gte_h/lte_h";
}

std::string shape_days_since(const char*, const Json& operand, const Registry& registry) {
    return registry.events.contains(operand["id"].to_text()) &&
                   (operand["gte"].is_number() || operand["lte"].is_number())
               ? ""
               : "days_since_event needs a registered id and gte/lte";
}

std::string shape_periods(const char* name, const Json& operand, const Registry& registry) {
    // The list itself is checked first, so that an empty one is reported as such; all_of would
    // accept it.
    if (std::string problem = shape_names(name, operand, registry); !problem.empty())
        return problem;
    const bool known = std::ranges::all_of(operand.items(), [&](const Json& period) {
        return registry.periods.contains(period.to_text());
    });
    return known ? "" : "time_of_day uses a period missing from config";
}

std::string shape_weekdays(const char*, const Json& operand, const Registry&) {
    const bool right = operand.is_array() && !operand.empty() &&
                       std::ranges::all_of(operand.items(), [](const Json& day) {
                           // Comparing with its own whole part refuses fractions: 2.5 becomes 2,
                           // which is not equal.
                           return day.is_number() && day == Json(day.to_int()) &&
                                  day.to_int() >= 0 && day.to_int() <= 6;
                       });
    return right ? "" : "weekday needs a list of 0–6 (0 = Sunday)";
}

std::string shape_streak(const char*, const Json& operand, const Registry&) {
    return is_mood(operand["mood"]) && operand["gte"].is_number() ? ""
                                                                  : "mood_streak needs {mood, gte}";
}

std::string shape_turned(const char*, const Json& operand, const Registry&) {
    return is_mood(operand) ? "" : "mood_turned needs good or low";
}

std::string shape_hook(const char*, const Json& operand, const Registry& registry) {
    return registry.hooks.contains(operand.to_text())
               ? ""
               : format("unregistered hook '%s'", operand.to_text().c_str());
}

std::string shape_day_event(const char*, const Json& operand, const Registry& registry) {
    return registry.day_events.contains(operand.to_text())
               ? ""
               : format("unregistered day event '%s'", operand.to_text().c_str());
}

std::string shape_word(const char*, const Json& operand, const Registry&) {
    const std::string& selector = operand.to_text();
    const bool right = selector == "any" || selector == "shaky" ||
                       std::ranges::any_of(
                           std::initializer_list<std::string_view>{"kind:", "context:", "by:"},
                           [&](std::string_view start) {
                               // Something has to follow the colon: "kind:x" is right, "kind:"
                               // alone is not.
                               return selector.starts_with(start) && selector.size() > start.size();
                           });
    return right ? "" : "word needs any | shaky | kind:x | context:x | by:x";
}

// One row of the table. `holds` may rely on an operand that `shape` has accepted. Both are plain
// function pointers, so the tests below cannot capture anything and get all they need through the
// context.
struct Predicate {
    const char* name;
    Shape shape;
    bool (*holds)(const Json& operand, const Context& context);
};

// Names are looked up here from the front, so each has to be unique. A new predicate needs its row
// here, and a branch in referenced_events as well if its events are to be listed there.
constexpr Predicate PREDICATES[] = {
    {"all", shape_conditions,
     [](const Json& inner, const Context& c) {
         return std::ranges::all_of(inner.items(),
                                    [&](const Json& i) { return Conditions::evaluate(i, c); });
     }},
    {"any", shape_conditions,
     [](const Json& inner, const Context& c) {
         return std::ranges::any_of(inner.items(),
                                    [&](const Json& i) { return Conditions::evaluate(i, c); });
     }},
    {"not", shape_condition,
     [](const Json& inner, const Context& c) { return !Conditions::evaluate(inner, c); }},
    {"event", shape_event,
     [](const Json& id, const Context& c) { return c.state["events"].contains(id.to_text()); }},
    {"since_event", shape_since,
     [](const Json& since, const Context& c) {
         const Json* event = c.state["events"].find(since["id"].to_text());
         // An event that has not happened fails even when only an upper bound is given. One
         // without a time counts as happening now, so zero hours ago.
         return event && Conditions::compare(hours_since((*event)["at"].to_int(c.now), c), since);
     }},
    {"days_since_event", shape_days_since,
     [](const Json& since, const Context& c) {
         const Json* event = c.state["events"].find(since["id"].to_text());
         // Counts midnights and not spans of 24 hours: from 23:50 to 00:10 it is one day, though
         // only twenty minutes have passed.
         return event &&
                Conditions::compare(static_cast<double>(Conditions::day_number(c.now, c.local) -
                                                        Conditions::day_number(
                                                            (*event)["at"].to_int(c.now), c.local)),
                                    since);
     }},
    {"seen", shape_id,
     [](const Json& id, const Context& c) {
         return c.state["dialogue"]["seen_topics"].contains(id.to_text());
     }},
    {"named", shape_bool,
     [](const Json& wanted, const Context& c) {
         // The `!` applies before the `==`: the name is there or not, and that is compared with
         // what is wanted. A name of blanks alone counts as none.
         return !trim(c.state["identity"]["crow_name"].to_text()).empty() == wanted.to_bool();
     }},
    {"memory", shape_id,
     [](const Json& key, const Context& c) {
         return c.state["memories"][key.to_text()]["active"].to_bool();
     }},
    {"today", shape_id,
     [](const Json& flag, const Context& c) {
         return holds_text(Conditions::today_flags(c.state, c.local), flag.to_text());
     }},
    {"session", shape_object,
     [](const Json& wanted, const Context& c) {
         return std::ranges::all_of(wanted.entries(), [&](const Json::Entry& entry) {
             return c.session[entry.key] == entry.value;
         });
     }},
    {"weather", shape_names,
     [](const Json& names, const Context& c) { return holds_text(names, c.weather); }},
    {"time_of_day", shape_periods,
     [](const Json& names, const Context& c) {
         return holds_text(names, Conditions::period(c.local, c.periods));
     }},
    {"hour", shape_range,
     [](const Json& range, const Context& c) { return Conditions::compare(c.local.hour, range); }},
    {"visits", shape_range,
     [](const Json& range, const Context& c) {
         return Conditions::compare(c.state["dialogue"]["records"]["visits"].to_real(), range);
     }},
    {"weekday", shape_weekdays,
     [](const Json& days, const Context& c) {
         // -1 stands in for a day that is no number, and as no weekday has that value it cannot
         // match.
         return std::ranges::any_of(
             days.items(), [&](const Json& day) { return day.to_int(-1) == c.local.weekday; });
     }},
    {"away_h", shape_range,
     [](const Json& range, const Context& c) {
         const std::int64_t left = c.state["metadata"]["last_session_end_at"].to_int();
         // Zero means that no session has ended yet. Then there is no absence to measure, and the
         // test fails for upper bounds, too.
         return left > 0 && Conditions::compare(hours_since(left, c), range);
     }},
    {"object_state", shape_object,
     [](const Json& wanted, const Context& c) {
         return std::ranges::all_of(wanted.entries(), [&](const Json::Entry& entry) {
             return as_text(c.objects[entry.key]) == as_text(entry.value);
         });
     }},
    {"owns", shape_id,
     [](const Json& item, const Context& c) {
         return c.state["inventory"][item.to_text()]["owned"].to_bool();
     }},
    {"worn", shape_id,
     [](const Json& item, const Context& c) {
         return c.state["inventory"][item.to_text()]["worn"].to_bool();
     }},
    {"placed", shape_id,
     [](const Json& item, const Context& c) {
         return c.state["layout"]["items"].contains(item.to_text());
     }},
    // Of what stands in the room from the first day on, and has no entry there until it is moved.
    {"put_away", shape_id,
     [](const Json& item, const Context& c) {
         const Json& owned = c.state["inventory"][item.to_text()];
         // Either it lies in the store, or it has an entry that is not displayed. An item without
         // any entry is not owned and so not put away.
         return holds_text(c.state["layout"]["stored"], item.to_text()) ||
                (owned.is_object() && !owned["displayed"].to_bool());
     }},
    {"topic_available", shape_id,
     [](const Json& topic, const Context& c) {
         // Without a callback in the context no topic counts as available.
         return c.topic_available && c.topic_available(topic.to_text());
     }},
    {"taught", shape_id,
     [](const Json& path, const Context& c) {
         const std::string_view text = path.to_text();
         // Splits at the first dot: "a.b" asks for slot b of a, while "a" has no dot and asks for
         // the entry itself with an empty slot.
         const std::size_t dot = text.find('.');
         return !Conditions::taught_entry(
                     c.state, text.substr(0, dot),
                     dot == std::string_view::npos ? std::string_view() : text.substr(dot + 1))
                     .is_null();
     }},
    {"taught_count", shape_range,
     [](const Json& range, const Context& c) {
         return Conditions::compare(Conditions::taught_total(c.state), range);
     }},
    {"garden_ready", shape_bool,
     [](const Json& wanted, const Context& c) {
         const Json& garden = c.state["garden"];
         // Ready means planted and ripe. With false as the operand it therefore holds for an empty
         // garden as well as for one still growing.
         return (garden["planted"].to_bool() && garden["stage"].to_int() >= Schema::RIPE_STAGE) ==
                wanted.to_bool();
     }},
    {"mood_last", shape_mood,
     [](const Json& mood, const Context& c) {
         return Conditions::mood_last(c.state, c.local) == mood.to_text();
     }},
    {"mood_today", shape_mood,
     [](const Json& mood, const Context& c) {
         return Conditions::mood_today(c.state, c.local) == mood.to_text();
     }},
    {"mood_streak", shape_streak,
     [](const Json& streak, const Context& c) {
         return Conditions::mood_streak(c.state, streak["mood"].to_text()) >=
                streak["gte"].to_real();
     }},
    {"mood_turned", shape_turned,
     [](const Json& mood, const Context& c) {
         // Looks at the last two entries only: after low, good it has turned to good, after good,
         // good it has not. A single entry is no turn.
         const auto log = c.state["memories"]["mood_log"].items();
         return log.size() >= 2 && log.back()["mood"] == mood &&
                log[log.size() - 2]["mood"] != mood;
     }},
    {"hook", shape_hook,
     [](const Json& id, const Context& c) {
         return c.state["dialogue"]["hooks"].contains(id.to_text());
     }},
    {"hook_any", shape_bool,
     [](const Json& wanted, const Context& c) {
         return !c.state["dialogue"]["hooks"].empty() == wanted.to_bool();
     }},
    {"day_event", shape_day_event,
     [](const Json& id, const Context& c) {
         return std::ranges::any_of(c.state["dialogue"]["day_log"].items(), [&](const Json& entry) {
             // An event that has been told no longer counts, but another entry with the same id
             // still may.
             return entry["id"] == id && !entry["told"].to_bool();
         });
     }},
    {"drop_progress", shape_range,
     [](const Json& range, const Context& c) {
         // 50 sparkles at the usual 100 a drop give 0.5. The lower limit of 1 keeps a zero in the
         // facts from dividing.
         const double per_drop = std::max(1.0, c.facts["sparkles_per_drop"].to_real(100.0));
         return Conditions::compare(c.state["wallet"]["sparkles"].to_real() / per_drop, range);
     }},
    {"word", shape_word,
     [](const Json& selector, const Context& c) {
         return !Conditions::words_matching(c.state, selector.to_text()).empty();
     }},
};

const Predicate* predicate_of(const Json& condition) {
    // More than one key makes a condition ambiguous, so it has no predicate at all; several tests
    // have to be joined by all or any.
    if (!condition.is_object() || condition.size() != 1)
        return nullptr;
    const auto* found = std::ranges::find(
        PREDICATES, condition.entries()[0].key,
        [](const Predicate& predicate) { return std::string_view(predicate.name); });
    return found == std::end(PREDICATES) ? nullptr : found;
}

bool word_fits(const Json& word, std::string_view selector) {
    // A word that is not active fits no selector, not even "any".
    if (!word["active"].to_bool())
        return false;
    const auto parts = split(selector, ':');
    const std::string_view value = parts.size() > 1 ? parts[1] : std::string_view();
    if (parts[0] == "any")
        return true;
    if (parts[0] == "shaky")
        return word["shaky"].to_bool();
    // The part before the colon is also the name of the field in the word: "kind:x" asks whether
    // its kind is x.
    if (parts[0] == "kind" || parts[0] == "context" || parts[0] == "by")
        return word[parts[0]].to_text() == value;
    return false;
}

}  // namespace

bool holds_text(const Json& list, std::string_view text) {
    // Items that are not text are passed over, so the number 1 in a list does not match "1".
    return std::ranges::any_of(
        list.items(), [&](const Json& item) { return item.is_text() && item.to_text() == text; });
}

bool Conditions::evaluate(const Json& condition, const Context& context) {
    // No condition means no restriction. Anything else that cannot be read as a predicate does not
    // hold, which a `not` around it turns into true; shape_error is what reports it.
    if (condition.is_null())
        return true;
    const Predicate* predicate = predicate_of(condition);
    return predicate && predicate->holds(condition.entries()[0].value, context);
}

std::string Conditions::shape_error(const Json& condition, const Registry& registry) {
    // Unlike in evaluate, null is an error here, so whoever allows a condition to be left out has
    // to ask for that first. The test also makes the first entry below certain to exist.
    if (!condition.is_object() || condition.size() != 1)
        return "condition must be an object with exactly one predicate";
    const Predicate* predicate = predicate_of(condition);
    const auto& [name, operand] = condition.entries()[0];
    return predicate ? predicate->shape(predicate->name, operand, registry)
                     : format("unknown predicate '%s'", name.c_str());
}

// True when there is at least one bound and nothing else beside the extra key. {"gte": 2} passes;
// an empty object, a bound written as text and an unknown key do not. The value of the extra key
// is not looked at.
bool Conditions::numeric_bounds(const Json& operand, std::string_view extra_key) {
    bool bounded = false;
    for (const auto& [key, value] : operand.entries()) {
        if (!extra_key.empty() && key == extra_key)
            continue;
        if (!value.is_number() ||
            (key != "gte" && key != "lte" && key != "gte_h" && key != "lte_h"))
            return false;
        bounded = true;
    }
    return bounded;
}

bool Conditions::compare(double number, const Json& range) {
    const Json& least = lower_bound_of(range);
    const Json& most = upper_bound_of(range);
    // Both ends belong to the range, and an end that is missing or no number is open: with {"gte":
    // 2} both 2 and 90 hold.
    return (!least.is_number() || number >= least.to_real()) &&
           (!most.is_number() || number <= most.to_real());
}

// Gathers the ids from nested conditions, too, in the order in which they are written. One that is
// named twice is listed twice.
std::vector<std::string> Conditions::referenced_events(const Json& condition) {
    std::vector<std::string> events;
    for (const auto& [name, operand] : condition.entries()) {
        if (name == "event")
            events.push_back(operand.to_text());
        else if (name == "since_event")
            events.push_back(operand["id"].to_text());
        else if (name == "all" || name == "any" || name == "not") {
            const std::span<const Json> inner =
                name == "not" ? std::span<const Json>(&operand, 1) : operand.items();
            for (const Json& one : inner) {
                for (std::string& event : referenced_events(one))
                    events.push_back(std::move(event));
            }
        }
    }
    return events;
}

std::string Conditions::date_key(const DateTime& local) {
    return date_text(local);
}

std::string Conditions::date_key_at(std::int64_t unix_time, const LocalTime& now) {
    // The offset of `now` is used for the other time as well, so both are dated by the same local
    // clock.
    return date_key(date_time(static_cast<double>(unix_time), now.utc_offset_minutes));
}

std::int64_t Conditions::day_number(std::int64_t unix_time, const LocalTime& now) {
    const std::int64_t local = unix_time + std::int64_t{60} * now.utc_offset_minutes;
    // Rounds down to the local midnight before dividing, because C++ rounds towards zero and the
    // times just before 1970 would fall on day 0. One second before it gives -86400 and so day -1.
    // With an offset of 480 minutes, 57600 becomes 86400, which is day 1.
    return (local - (local % SECONDS_PER_DAY + SECONDS_PER_DAY) % SECONDS_PER_DAY) /
           SECONDS_PER_DAY;
}

std::string Conditions::period(const DateTime& local, const Json& periods) {
    for (const auto& [name, span] : periods.entries()) {
        const std::int64_t start = span[0].to_int(), stop = span[1].to_int();
        const bool started = local.hour >= start, over = local.hour >= stop;
        // The end hour no longer belongs to the period. One from 22 to 5 runs over midnight: 23
        // has started, 3 is not over, 12 is neither. Equal hours make an empty period, and where
        // two overlap the first in the list wins.
        if (start <= stop ? started && !over : started || !over)
            return name;
    }
    return {};
}

Json Conditions::today_flags(const Json& state, const DateTime& local) {
    const Json& daily = state["dialogue"]["daily"];
    // The flags count only on the day they were written; with another date they are left where
    // they are, and the answer is an empty list.
    return daily["date"].to_text() == date_key(local) ? daily["flags"] : Json::array();
}

std::string Conditions::mood_today(const Json& state, const DateTime& local) {
    const std::string today = date_key(local);
    // The first entry of the day decides. "none" is a value that shape_mood accepts, so a
    // condition can also ask that no mood was given.
    for (const Json& entry : state["memories"]["mood_log"].items()) {
        if (entry["date"].to_text() == today)
            return entry["mood"].to_text();
    }
    return "none";
}

std::string Conditions::mood_last(const Json& state, const DateTime& local) {
    const std::string today = date_key(local);
    const auto log = state["memories"]["mood_log"].items();
    // Goes back from the newest entry and passes over today's, so it finds the mood of the last
    // day before this one that has an entry. The index is unsigned, hence the test before the
    // decrement.
    for (std::size_t i = log.size(); i-- > 0;) {
        if (log[i]["date"].to_text() != today)
            return log[i]["mood"].to_text();
    }
    return "none";
}

int Conditions::mood_streak(const Json& state, std::string_view mood) {
    const auto log = state["memories"]["mood_log"].items();
    int streak = 0;
    // Counts entries from the end until another mood comes. Days without an entry do not break the
    // row: low, good, good is a streak of 2 for good and of 0 for low.
    for (std::size_t i = log.size(); i-- > 0 && log[i]["mood"].to_text() == mood;)
        ++streak;
    return streak;
}

std::vector<Json> Conditions::words_matching(const Json& state, std::string_view selector) {
    std::vector<Json> words;
    for (const auto& [id, word] : state["memories"]["words"].entries()) {
        if (!word_fits(word, selector))
            continue;
        words.push_back(word);
        // In the state the id is only the key of the word; the copy gets it as a field, so that it
        // is still known outside the list.
        words.back().set("id", id);
    }
    std::ranges::stable_sort(words, {}, [](const Json& word) {
        // Words that are not shaky come first, then the least used, then the earliest. One with 2
        // uses stands before one with 5, and both before a shaky one with none. On a tie the order
        // of the state stays.
        return std::tuple(word["shaky"].to_bool(), word["uses"].to_int(), word["at"].to_int());
    });
    return words;
}

const Json& Conditions::taught_entry(const Json& state, std::string_view key,
                                     std::string_view slot) {
    // A reference is returned, so the empty answer has to outlive the call. Any other answer
    // points into `state` and holds only as long as that is left unchanged.
    static const Json none;
    const Json& group = state["memories"][key];
    const Json& entry = slot.empty() ? group : group[slot];
    // An entry has to be active and to have a text; a group asked for without its slot has none
    // itself and so counts as not taught.
    return entry["active"].to_bool() && entry.contains("text") ? entry : none;
}

int Conditions::taught_total(const Json& state) {
    int total = 0;
    for (const auto& [key, memory] : state["memories"].entries()) {
        // A memory with a text is one thing, otherwise its slots are counted one by one. One
        // active text and a group with two active slots and one inactive make 3.
        if (memory.contains("text")) {
            total += memory["active"].to_bool();
        } else {
            for (const auto& [slot, entry] : memory.entries())
                total += entry["active"].to_bool();
        }
    }
    return total;
}

}  // namespace dialogue
