/*
 * Picks what is said at a moment, first a topic or a bark pool, later one line of a pool, from the
 * content, the saved dialogue state and the clock in the context. pick() walks a fixed ladder and
 * returns at the first step that yields something. Its searches run through ranked(), which keeps
 * only topics that eligible() passes and puts the best first. The state is only read, so seen
 * topics, pending events and the open question must be kept up to date by whoever acts on the
 * pick.
 */
#include "features/dialogue/dialogue_scheduler.h"

#include <algorithm>

#include "features/dialogue/dialogue_content.h"
#include "platform/base/random.h"

namespace dialogue {

namespace {

bool seen(const Json& topic, const Context& context) {
    return context.state["dialogue"]["seen_topics"].contains(topic["id"].to_text());
}

bool on_today(std::int64_t unix_time, const Context& context) {
    return Conditions::date_key_at(unix_time, context.local) == Conditions::date_key(context.local);
}

// All but those said lately, though always at least one.
std::vector<Json> without_recent(const std::vector<Json>& lines,
                                 std::span<const std::string> recent, std::size_t held_back) {
    // Capped at one less than the number of lines, so with unique ids one line is left. With 3
    // lines, 5 recent ids and 4 to hold back, the minimum is 2 and the two newest ids are dropped.
    // The lines must not be empty, or the subtraction wraps around; both callers check first.
    held_back = std::min({held_back, lines.size() - 1, recent.size()});
    const auto latest = recent.last(held_back);
    std::vector<Json> rest;
    for (const Json& line : lines) {
        if (std::ranges::find(latest, line["id"].to_text()) == latest.end())
            rest.push_back(line);
    }
    return rest;
}

}  // namespace

bool Scheduler::repeat_ok(const Json& topic, const Context& context) {
    if (!seen(topic, context))
        return true;
    const Json& entry = context.state["dialogue"]["seen_topics"][topic["id"].to_text()];
    const std::int64_t last = entry["last_at"].to_int();
    const auto elapsed = static_cast<double>(context.now - last);
    const Json& repeat = topic["repeat"];
    // The first form that matches decides. daily_once compares day keys rather than 24 hours, and
    // a cooldown_h of 12 asks for 43200 elapsed seconds. A repeat with none of these forms falls
    // through to false, so the topic never returns once seen.
    if (repeat["daily_once"].to_bool())
        return !on_today(last, context);
    if (repeat.contains("cooldown_h"))
        return elapsed >= repeat["cooldown_h"].to_real() * 3600.0;
    if (repeat["ritual"].to_bool())
        return elapsed >= repeat["min_gap_min"].to_real() * 60.0;
    return false;
}

bool Scheduler::eligible(const Json& topic, const Context& context) {
    return repeat_ok(topic, context) && Conditions::evaluate(topic["when"], context);
}

std::vector<Json> Scheduler::ranked(const Content& content, const Context& context,
                                    const Filter& filter) {
    std::vector<Json> topics;
    for (const auto& [id, topic] : content.topics.entries()) {
        if (!topic["manual"].to_bool() && filter(topic) &&
            std::ranges::find(context.exclude, id) == context.exclude.end() &&
            eligible(topic, context))
            topics.push_back(topic);
    }
    // Equal priorities fall back to the id, which keeps the order, and so the pick, the same from
    // call to call.
    std::ranges::sort(topics, [](const Json& a, const Json& b) {
        const double first = a["priority"].to_real(), second = b["priority"].to_real();
        return first != second ? first > second : a["id"].to_text() < b["id"].to_text();
    });
    return topics;
}

std::vector<Json> Scheduler::pending_event_topics(const Content& content, const Context& context) {
    const Json& pending = context.state["dialogue"]["pending_events"];
    if (pending.empty())
        return {};
    // Going through ranked() means a pending event alone is not enough: the topic's condition and
    // repeat rule must hold too.
    return ranked(content, context, [&](const Json& topic) {
        return topic["moment"].to_text() == "event" &&
               std::ranges::any_of(
                   Conditions::referenced_events(topic["when"]),
                   [&](const std::string& event) { return holds_text(pending, event); });
    });
}

int Scheduler::new_majors_today(const Content& content, const Context& context) {
    int count = 0;
    for (const auto& [id, entry] : context.state["dialogue"]["seen_topics"].entries()) {
        const Json& topic = content.topics[id];
        // Counted by first_at, so a major topic that was first seen on an earlier day and came
        // again today uses up nothing.
        count += topic["weight"].to_text() == "major" && topic["moment"].to_text() == "chat" &&
                 on_today(entry["first_at"].to_int(), context);
    }
    return count;
}

std::string Scheduler::pending_ask(const Content& content, const Context& context) {
    const Json& mark = context.state["dialogue"]["hooks"]["ask"];
    const double lasts_s = content.config["ask_expire_h"].to_real(24.0) * 3600.0;
    // The age limit is inclusive: with the default of 24 hours, a mark exactly 86400 seconds old
    // still counts.
    const bool fresh =
        mark.is_object() && static_cast<double>(context.now - mark["at"].to_int()) <= lasts_s;
    const std::string& topic = mark["topic"].to_text();
    return fresh && content.is_available(topic) ? topic : std::string();
}

Pick Scheduler::pick(std::string_view moment, const Content& content, const Context& context) {
    using enum Pick::Kind;
    const auto best = [&](const Filter& filter) {
        const auto topics = ranked(content, context, filter);
        return topics.empty() ? Pick{} : Pick{TOPIC, topics[0]["id"].to_text()};
    };
    const auto is = [](const Json& topic, const char* key, std::string_view value) {
        return topic[key].to_text() == value;
    };
    const auto pool = [&](std::string_view name) {
        return Pick{BARK, content.config["pools"][name].to_text()};
    };

    // A waiting question is returned without passing ranked(), so its priority, condition and
    // repeat rule are not consulted here. Without one, the moment turns into chat, and the filters
    // below see the new value.
    if (moment == "hook") {
        const std::string ask = pending_ask(content, context);
        if (!ask.empty() && std::ranges::find(context.exclude, ask) == context.exclude.end())
            return {TOPIC, ask};
        moment = "chat";
    }
    const bool arrive = moment == "arrive", chat = moment == "chat";
    if (arrive || chat) {
        if (Pick found = best([&](const Json& t) { return is(t, "moment", "onboarding"); });
            found.kind != NONE)
            return found;
        if (arrive) {
            if (Pick found = best([&](const Json& t) {
                    return is(t, "moment", "arrive") && t["mainline_open"].to_bool();
                });
                found.kind != NONE)
                return found;
        }
        if (const auto told = pending_event_topics(content, context); !told.empty())
            return {TOPIC, told[0]["id"].to_text()};
        if (Pick found = best([&](const Json& t) {
                return is(t, "type", "callback") && is(t, "moment", moment);
            });
            found.kind != NONE)
            return found;
    }
    if (arrive) {
        const Pick found = best([&](const Json& t) { return is(t, "moment", "arrive"); });
        return found.kind != NONE ? found : pool("arrive");
    }
    if (chat) {
        const auto plain = [&](const Json& t) {
            return is(t, "moment", "chat") && !is(t, "type", "teach");
        };
        // With the default limit of 1, the first new major of the day makes the count 1, 1 < 1
        // fails, and only minor topics are left until the day key changes. A major already seen is
        // not offered at this step, whatever its repeat says.
        if (new_majors_today(content, context) <
            content.config["max_new_major_per_day"].to_int(1)) {
            if (Pick found = best([&](const Json& t) {
                    return plain(t) && is(t, "weight", "major") && !seen(t, context);
                });
                found.kind != NONE)
                return found;
        }
        const Pick found =
            best([&](const Json& t) { return plain(t) && is(t, "weight", "minor"); });
        return found.kind != NONE ? found : pool("chat_fallback");
    }
    if (moment == "leave") {
        if (Pick found = best([&](const Json& t) { return is(t, "moment", "leave"); });
            found.kind != NONE)
            return found;
    }
    // Arrive and chat end in a bark pick in any case, but here a moment without a pool gives NONE.
    return content.config["pools"].contains(moment) ? pool(moment) : Pick{};
}

Json Scheduler::pick_bark_line(const Json& pool, const Context& context,
                               std::span<const std::string> recent, int no_repeat,
                               const Json& config, Random& random, const Usable& usable) {
    const auto lines = pool["lines"].items();
    std::vector<Json> plain;
    std::ranges::copy_if(lines, std::back_inserter(plain),
                         [](const Json& line) { return !line.contains("when"); });

    // A mixed pool draws among all fitting lines at once. If none fits, the unconditional lines
    // step in without being asked for usable. At least the newest line is held back, even when
    // no_repeat is 0.
    if (pool["mix"].to_bool()) {
        std::vector<Json> fitting;
        std::ranges::copy_if(lines, std::back_inserter(fitting), [&](const Json& line) {
            return Conditions::evaluate(line["when"], context) && (!usable || usable(line));
        });
        if (fitting.empty())
            fitting = plain;
        if (fitting.empty())
            return {};
        return random.pick(fitting = without_recent(
                               fitting, recent, static_cast<std::size_t>(std::max(no_repeat, 1))));
    }

    // In an unmixed pool, conditional lines go first and in file order: the first whose condition
    // holds and whose roll succeeds wins, even if it was said lately. A failed roll moves on to
    // the next one.
    for (const Json& line : lines) {
        if (!line.contains("when") || !Conditions::evaluate(line["when"], context))
            continue;
        if (!line.contains("chance_config") ||
            random.unit() < config[line["chance_config"].to_text()].to_real())
            return line;
    }
    if (plain.empty())
        return {};
    // Clamped before the cast, since a negative count would become a huge unsigned one.
    return random.pick(
        plain = without_recent(plain, recent, static_cast<std::size_t>(std::max(no_repeat, 0))));
}

}  // namespace dialogue
