/*
 * Plays topics on a real runner and session, tries the answers at each question and notes where a
 * player would get stuck or see a bad text. `walk_everywhere` builds worlds from a topic's own
 * conditions and hands them to `walk`, which starts at the top and at the checkpoints. `walk_from`
 * then works through a stack of scripts: `walk_once` replays one, takes the first untried answer
 * and pushes the others for later talks. Steps arrive through the runner's signal in `step_`.
 * `check_step` also records what was shown, and `unheard` compares this with the whole content, so
 * it belongs after the walks.
 */
#include "features/dialogue/topic_walker.h"

#include <algorithm>
#include <cstdlib>

#include "features/dialogue/topic_record.h"
#include "platform/base/text.h"

namespace dialogue {

namespace {

constexpr int LONGEST_TALK = 300;  // steps; beyond it the talk goes round in circles

// What fits on the smallest phone: characters in a row, and rows.
struct Room {
    int columns, rows;
};
constexpr Room LINE{11, 3}, BIG_LINE{8, 3}, SMALL_LINE{15, 3}, MUTTERED{12, 2}, REPLY{14, 1};

// Events that the room writes into the profile when they first happen.
constexpr const char* LASTING_EVENTS[] = {"box_opened", "plant_harvested"};

bool lasting(const std::string& event) {
    return std::ranges::any_of(LASTING_EVENTS, [&](const char* one) { return event == one; });
}

int rows_of(const std::string& text, int columns) {
    int rows = 0;
    for (const std::string_view row : split(text, '\n')) {
        const auto length = static_cast<int>(code_point_count(row));
        // Rounds up, and an empty row still takes one: in 11 columns 22 signs need two rows and 23
        // need three.
        rows += std::max(1, (length + columns - 1) / columns);
    }
    return rows;
}

// Gathers the simple conditions under any `when`, however deep. `all`, `any` and `not` are taken
// apart, so that `walk_everywhere` can make each part hold or fail by itself.
void collect_conditions(const Json& value, std::vector<Json>& leaves) {
    for (const Json& item : value.items())
        collect_conditions(item, leaves);
    for (const auto& [key, inner] : value.entries()) {
        if (key != "when") {
            collect_conditions(inner, leaves);
            continue;
        }
        std::vector<Json> open = {inner};
        while (!open.empty()) {
            // A copy, because `pop_back` destroys the element it came from.
            const Json condition = open.back();
            open.pop_back();
            if (condition.size() != 1)
                continue;
            const auto& [name, operand] = condition.entries()[0];
            if (name == "not")
                open.push_back(operand);
            else if (name == "all" || name == "any")
                open.insert(open.end(), operand.items().begin(), operand.items().end());
            else
                leaves.push_back(condition);
        }
    }
}

// The number of ways is part of the key, so branches with two and with three ways are steered
// apart, while those with equally many share one choice.
std::string way_key(std::size_t ways) {
    return "way_of_" + std::to_string(ways);
}

// Makes a random branch take the way whose number the session names.
Json scripted(const Json& branch) {
    const auto cases = branch["cases"].items();
    Json all = Json::array();
    std::string otherwise = branch["else"].to_text();
    for (std::size_t i = 0; i < cases.size(); ++i) {
        // The first case without a condition also serves as the way out: when the case that the
        // session names has a `when` that fails, no other case matches.
        if (otherwise.empty() && !cases[i].contains("when"))
            otherwise = cases[i]["next"].to_text();
        // Case 1 of 3 asks for `way_of_3` to be 1, and for its own `when` besides.
        Json when = Json::array({Json::object(
            {{"session", Json::object({{way_key(cases.size()), static_cast<int>(i)}})}})});
        if (cases[i].contains("when"))
            when.push(cases[i]["when"]);
        all.push(
            Json::object({{"when", Json::object({{"all", when}})}, {"next", cases[i]["next"]}}));
    }
    // `random` is not carried over, so the runner meets a plain branch.
    return Json::object(
        {{"id", branch["id"]}, {"type", "branch"}, {"cases", all}, {"else", otherwise}});
}

}  // namespace

TopicWalker::TopicWalker(const Content& content) : content_(content), runner_(content_, session_) {
    runner_.help = "一二三四五六 12345";
    runner_.presented.connect([this](const Step& step) { step_ = step; });
    runner_.finished.connect([this](const Result& result) {
        // `give_up` has already noted its reason when it aborts the talk; the flag keeps that from
        // being noted as a second problem.
        if (result.status != Result::Status::ENDED && !gave_up_)
            problem(step_, "the talk could not end: " + session_.last_error);
        if (!result.next_topic.empty() && !content_.is_available(result.next_topic))
            problem(step_, "leads to the missing topic " + result.next_topic);
    });
    // Runs over the caller's content while the walker's own copy is edited, so the list does not
    // change under the loop.
    for (const auto& [id, topic] : content.topics.entries())
        script_random_ways(id);
}

void TopicWalker::script_random_ways(const std::string& topic_id) {
    // Starts at 1, so that a topic without random branches is still walked once.
    int most = 1;
    Json& nodes = content_.topics.edit(topic_id).edit("nodes");
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        if (!nodes[i]["random"].to_bool())
            continue;
        most = std::max(most, static_cast<int>(nodes[i]["cases"].size()));
        nodes.edit(i) = scripted(nodes[i]);
    }
    random_ways_[topic_id] = most;
}

void TopicWalker::walk(const std::string& topic_id, const TalkWorld& world) {
    walk_from(topic_id, world, "");
    const Json& topic = content_.topics[topic_id];
    // A set, since several nodes may name the same checkpoint and one walk from it is enough.
    std::set<std::string> checkpoints;
    for (const Json& node : topic["nodes"].items()) {
        if (node.contains("checkpoint") && topic.contains("resume_entry"))
            checkpoints.insert(node["checkpoint"].to_text());
    }
    for (const std::string& checkpoint : checkpoints)
        walk_from(topic_id, world, checkpoint);
}

void TopicWalker::walk_from(const std::string& topic_id, const TalkWorld& world,
                            const std::string& checkpoint) {
    TalkWorld begun = world;
    // Replaces all earlier progress: the talk finds only this topic's checkpoint.
    if (!checkpoint.empty())
        begun.profile.edit("dialogue").set("progress", Json::object({{topic_id, checkpoint}}));
    // Runs as often as the widest branch has ways; narrower ones take the remainder. With three as
    // the most, a branch of two gets 0, 1 and 0.
    for (int way = 0; way < random_ways_[topic_id]; ++way) {
        taken_.clear();
        // Begins with one empty script, which leaves all answers of the first talk to `walk_once`.
        std::vector<Ways> open = {{}};
        while (!open.empty()) {
            const Ways script = std::move(open.back());
            open.pop_back();
            // Entered anew for each talk, because the one before has changed the session. A
            // refused world ends the walk, as it would be refused again for the next script.
            if (!begun.enter(session_, runner_)) {
                problems.insert(topic_id + ": impossible world: " + session_.last_error);
                return;
            }
            // Must follow `enter`, which overwrites the session memory.
            for (int ways = 2; ways <= random_ways_[topic_id]; ++ways)
                runner_.session_memory.set(way_key(ways), way % ways);
            walk_once(topic_id, script, open);
        }
    }
}

void TopicWalker::walk_once(const std::string& topic_id, const Ways& script,
                            std::vector<Ways>& open) {
    ++talks;
    Ways gone;
    runner_.start(topic_id);
    for (int steps = 0; runner_.active; ++steps) {
        if (steps == LONGEST_TALK)
            return give_up(step_, "the talk goes round in circles");
        // A copy, since the runner's next call may present another step and overwrite `step_`.
        const Step step = step_;
        check_step(step);
        if (step.kind == Step::Kind::SAY) {
            runner_.advance();
            continue;
        }
        const std::vector<std::string> choices = choices_at(step);
        if (choices.empty())
            return give_up(step, step.kind == Step::Kind::WAIT
                                     ? "waits for ever: " + step.event + " has happened already"
                                     : "nothing to answer");
        std::string chosen = choices[0];
        // First the script is replayed, which relies on the same world and answers leading to the
        // same questions. Past its end a fresh question with a, b and c takes a at once and pushes
        // two scripts: the way so far plus b, and the way so far plus c. When all have been tried,
        // the first answer stands, only to finish the talk.
        if (gone.size() < script.size()) {
            chosen = script[gone.size()].choice;
        } else {
            // The first new way now, the others in talks of their own.
            bool going = false;
            for (const std::string& choice : choices) {
                // Answers are remembered by node, not by the way there, so the talks grow with the
                // number of answers and not with their combinations.
                if (!taken_.insert({step.node, choice}).second)
                    continue;
                if (!going) {
                    chosen = choice;
                    going = true;
                } else {
                    open.push_back(gone);
                    open.back().push_back({step.node, choice});
                }
            }
        }
        gone.push_back({step.node, chosen});
        take(step, chosen);
    }
}

// Lists the ways on from a question. Those in brackets are no option ids but names for the
// runner's other calls, and `take` must know the same ones.
std::vector<std::string> TopicWalker::choices_at(const Step& step) {
    std::vector<std::string> choices;
    if (step.kind == Step::Kind::CHOICE) {
        for (const Step::Option& option : step.options)
            choices.push_back(option.id);
        if (step.ignorable)
            choices.emplace_back("(ignore)");
    } else if (step.kind == Step::Kind::INPUT) {
        choices.emplace_back("(write)");
        if (!step.skip.empty())
            choices.emplace_back("(skip)");
    } else {
        // An event that the profile already holds is not offered. Without a timeout the list then
        // stays empty, and `walk_once` reports a wait without end.
        const bool over = session_.view("events").contains(step.event);
        if (!over)
            choices.emplace_back("(event)");
        if (step.timeout_s > 0.0)
            choices.emplace_back("(timeout)");
        else if (!lasting(step.event))
            problem(step, "has no way out when " + step.event + " never comes");
    }
    return choices;
}

void TopicWalker::take(const Step& step, const std::string& choice) {
    if (choice == "(ignore)") {
        runner_.ignore_choice();
    } else if (choice == "(write)") {
        std::string longest;
        // Fills the field to its limit with a sign of three bytes in UTF-8: a `max_len` of 8 gives
        // 24 bytes, so a limit that counted bytes would show up as a refusal.
        for (int i = 0; i < step.max_len; ++i)
            longest += "字";
        if (const std::string refused = runner_.submit_input(longest); !refused.empty())
            problem(step, "refuses its own length: " + refused);
    } else if (choice == "(skip)") {
        runner_.skip_input();
    } else if (choice == "(timeout)") {
        runner_.timeout_wait();
    } else if (choice == "(event)") {
        // Written into the profile before the runner hears of it, so that conditions further on
        // find the event there, and a second wait for it counts as over.
        if (lasting(step.event)) {
            Json events = session_.section("events");
            events.set(step.event, Json::object({{"at", session_.now}}));
            session_.put("events", events);
        }
        runner_.notify_event(step.event);
    } else {
        runner_.choose(choice);
    }
}

void TopicWalker::check_step(const Step& step) {
    const Json& node = content_.node(step.topic, step.node);
    const bool ambient = content_.topics[step.topic]["ambient"].to_bool();
    std::string place = step.topic + "/" + step.node;
    if (step.kind == Step::Kind::SAY) {
        // An ambient topic floats by the crow whatever the style, so this is asked first.
        const Room room = ambient                 ? MUTTERED
                          : step.style == "big"   ? BIG_LINE
                          : step.style == "small" ? SMALL_LINE
                                                  : LINE;
        check_text(step, step.text, room.columns, room.rows);
        const auto variants = node["variants"].items();
        // Read before the runner goes on, while its facts are still those of this step.
        const Context facts = runner_.context();
        const auto shown = std::ranges::find_if(variants, [&](const Json& variant) {
            return Conditions::evaluate(variant["when"], facts);
        });
        // The first variant that holds is taken as the one shown, and its index joins the place,
        // as in `topic/node[1]`. `unheard` builds the same spelling, and the two must agree.
        if (shown != variants.end())
            place += "[" + std::to_string(shown - variants.begin()) + "]";
    }
    for (const Step::Option& option : step.options) {
        check_text(step, option.text, REPLY.columns, REPLY.rows);
        heard_.insert(place + "." + option.id);
    }
    for (const std::string& text : {step.placeholder, step.submit, step.skip, step.type}) {
        // These texts are optional, so an empty one is passed over and not reported.
        if (!text.empty())
            check_text(step, text, REPLY.columns, REPLY.rows);
    }
    heard_.insert(place);
}

void TopicWalker::check_text(const Step& step, const std::string& text, int columns, int rows) {
    if (trim(text).empty())
        problem(step, "an empty text");
    if (text.find_first_of("{}") != std::string::npos)
        problem(step, "an unfilled name in: " + text);
    if (rows_of(text, columns) > rows)
        problem(step, "too long for the bubble: " + text);
}

void TopicWalker::problem(const Step& step, const std::string& what) {
    problems.insert(step.topic + "/" + step.node + ": " + what);
}

void TopicWalker::give_up(const Step& step, const std::string& what) {
    problem(step, what);
    gave_up_ = true;
    runner_.abort();
    gave_up_ = false;
}

void TopicWalker::walk_everywhere(const std::string& topic_id, int worlds) {
    std::vector<Json> conditions;
    collect_conditions(content_.topics[topic_id], conditions);
    // These come from `scripted`, and `walk_from` sets their keys itself for each talk.
    std::erase_if(conditions, [](const Json& condition) {
        return condition["session"].entries().size() == 1 &&
               condition["session"].entries()[0].key.starts_with("way_of_");
    });
    // Seeded by the topic's id, so another run over unchanged content builds the same worlds and
    // finds the same problems.
    Random random(text_seed(topic_id));
    for (int i = 0; i < worlds; ++i) {
        TalkWorld world;
        // Conditions may overwrite each other in a world, so a new order each time lets others
        // have the last word.
        random.shuffle(conditions);
        // Every other player is an old friend, who has seen everything but one thing.
        const bool old_friend = i % 2 == 1;
        const int unseen = random.whole(0, static_cast<int>(conditions.size()));
        for (int at = 0; const Json& condition : conditions) {
            const bool unseen_one = at++ == unseen;
            const bool of_time = condition.contains("seen") || condition.contains("visits");
            // For the old friend `seen` and `visits` hold, except at the place drawn; if another
            // kind of condition stands there, nothing is left out. All the rest is a toss of a
            // coin.
            world.make(condition, old_friend && of_time ? !unseen_one : random.chance(0.5f),
                       content_.config["time_of_day"]);
        }
        walk(topic_id, world);
    }
}

std::vector<std::string> TopicWalker::unheard() const {
    std::vector<std::string> places;
    // Compares with the whole content, so a topic that was not walked is listed with all its lines
    // and options.
    const auto need = [&](const std::string& place) {
        if (!heard_.contains(place))
            places.push_back(place);
    };
    for (const auto& [id, topic] : content_.topics.entries()) {
        for (const Json& node : topic["nodes"].items()) {
            const std::string place = id + "/" + node["id"].to_text();
            if (node["type"].to_text() == "say") {
                if (node.contains("variants")) {
                    // Each variant must have been shown; the bare place of such a node is not
                    // asked for.
                    for (std::size_t i = 0; i < node["variants"].size(); ++i)
                        need(place + "[" + std::to_string(i) + "]");
                } else {
                    need(place);
                }
            }
            for (const Json& option : node["options"].items())
                need(place + "." + option["id"].to_text());
        }
    }
    return places;
}

}  // namespace dialogue
