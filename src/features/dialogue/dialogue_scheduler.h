#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "features/dialogue/dialogue_conditions.h"

class Random;

namespace dialogue {

class Content;

struct Pick {
    enum class Kind { NONE, TOPIC, BARK };
    Kind kind = Kind::NONE;
    std::string id;  // of the topic or the pool; empty when no pool is set for the moment
};

// Decides what the crow says when it gets a chance to speak. Writes nothing.
struct Scheduler {
    // What a moment offers: "arrive", "chat", "hook", "leave", or any that has a pool.
    static Pick pick(std::string_view moment, const Content& content, const Context& context);

    // Whether a topic that was seen may come again.
    static bool repeat_ok(const Json& topic, const Context& context);
    static bool eligible(const Json& topic, const Context& context);

    using Filter = std::function<bool(const Json& topic)>;
    // Topics that may come now, best first.
    static std::vector<Json> ranked(const Content& content, const Context& context,
                                    const Filter& filter);
    static std::vector<Json> pending_event_topics(const Content& content, const Context& context);
    static int new_majors_today(const Content& content, const Context& context);
    // The topic of the question that the crow waits to ask, or nothing.
    static std::string pending_ask(const Content& content, const Context& context);

    using Usable = std::function<bool(const Json& line)>;
    // A line of a pool, not one of those said lately (`recent`, newest last). Null: none fits.
    static Json pick_bark_line(const Json& pool, const Context& context,
                               std::span<const std::string> recent, int no_repeat,
                               const Json& config, Random& random, const Usable& usable = {});
};

}  // namespace dialogue
