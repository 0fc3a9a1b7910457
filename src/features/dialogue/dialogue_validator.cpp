/*
 * Checks one topic or bark pool against the ids registered in the config and gathers errors and
 * warnings in a Report instead of stopping at the first problem. For a topic, Check goes over the
 * head, the ask rules and the node ids, then collects the checkpoints, and only then visits each
 * node. Every node check also records where the node can lead, and these ways form the TopicGraph
 * that is tested for flow and length. Pools have no graph, but share the checks for lines,
 * conditions and writes with topics. A Check serves a single file, because its checkpoints pile up
 * and are never cleared.
 */
#include "features/dialogue/dialogue_validator.h"

#include <algorithm>
#include <map>
#include <set>

#include "features/dialogue/dialogue_conditions.h"
#include "features/dialogue/placeholders.h"
#include "features/dialogue/topic_graph.h"
#include "features/dialogue/topic_record.h"
#include "platform/base/text.h"

namespace dialogue {

namespace {

using Names = std::set<std::string_view>;

const Names TYPES = {"onboarding", "daily", "observation", "human_habit",
                     "care",       "teach", "event",       "callback"};
const Names MOMENTS = {"onboarding", "arrive", "chat", "event", "leave"};
// Wider than the list for topics: touch, object and remark can only be answered by a pool.
const Names BARK_MOMENTS = {"arrive", "chat", "touch", "object", "event", "leave", "remark"};
const Names VARIABLES = {"crow_name", "player_name", "greeting", "nickname",
                         "farewell",  "object_name", "favorite", "word",
                         "word_last", "said",        "help"};
// These always have a value, or may stay empty in the middle of a line.
const Names SELF_FILLING = {"object_name", "word_last", "help"};
// Variables that need a slot after a colon, as in {favorite:food}. object_name is in the set above
// as well: it needs a slot, yet calls for no fallback text.
const Names WITH_PARAMETER = {"object_name", "favorite", "word"};
// The few write ops that a bark line may carry, out of all those that write() knows.
const Names BARK_WRITES = {"unhook", "tell", "today"};

// An input field, and the memory that its answer may teach.
const std::map<std::string_view, std::string_view> FIELD_KEYS = {{"greeting", "greeting"},
                                                                 {"nickname", "nickname"},
                                                                 {"farewell", "farewell"},
                                                                 {"object_name", "object_names"},
                                                                 {"favorite", "favorites"}};
// Moments that must stay short, with the most lines on any way through them.
const std::map<std::string_view, int> SHORT_MOMENTS = {{"arrive", 3}, {"leave", 2}};

Ids ids_of(const Json& list) {
    Ids ids;
    for (const Json& id : list.items())
        ids.insert(id.to_text());
    return ids;
}

// The text test comes first, so a missing value or a number fails instead of being read as some
// string.
bool is_one_of(const Json& value, const Names& names) {
    return value.is_text() && names.contains(value.to_text());
}

bool registered(const Json& value, const Ids& ids) {
    return value.is_text() && ids.contains(value.to_text());
}

// Text of nothing but whitespace counts as missing.
bool blank(const Json& value) {
    return trim(value.to_text()).empty();
}

// The pointer leads into the string held by the value, so use it only while that value lives, as
// in building a message.
const char* chars(const Json& value) {
    return value.to_text().c_str();
}

// Accepts the forms that Scheduler::repeat_ok reads. Apart from a ritual, an object must have
// exactly one key: {daily_once: true, cooldown_h: 5} has two and is refused, and so is a lone
// daily_once set to false.
bool repeat_is_known(const Json& repeat) {
    if (repeat.is_text())
        return repeat.to_text() == "once";
    if (repeat["ritual"].to_bool())
        return !repeat.contains("min_gap_min") || repeat["min_gap_min"].is_number();
    return repeat.size() == 1 &&
           (repeat["daily_once"].to_bool() || repeat["cooldown_h"].is_number());
}

// One file under the eyes of the validator.
class Check {
public:
    // Both are held by reference and must outlive the Check; findings go straight into the
    // caller's report.
    Check(const Registry& registry, Report& report) : registry_(registry), report_(report) {}

    void topic(const Json& topic, std::string_view file_id);
    void pool(const Json& pool, std::string_view file_id);

private:
    void error(std::string message) { report_.errors.push_back(std::move(message)); }
    void warning(std::string message) { report_.warnings.push_back(std::move(message)); }
    // Returns the variables that the text uses, which line() needs to decide on a fallback.
    Ids text(const Json& text, const std::string& where) {
        return Validator::check_text(text, where, report_, registry_.languages);
    }
    void condition(const Json& holder, const std::string& where);

    void head(const Json& topic, std::string_view file_id);
    void ask(const Json& topic);
    bool node_ids(const Json& topic);
    void checkpoints(const Json& topic);
    void length(const TopicGraph& graph, const std::string& start);

    void node(const Json& node);
    void choice(const Json& node);
    void option(const Json& node, const Json& option);
    void input(const Json& node);
    void wait(const Json& node);
    void branch(const Json& node);

    void line(const Json& line, const std::string& where);
    Ids variants(const Json& line, const std::string& where);
    void action(const Json& id, const std::string& where);
    void cue(const Json& line, const char* key, const std::string& where);

    // `field` is the input field whose answer the writes may use. It stays empty outside input
    // nodes, and that is how ops bound to an input are refused elsewhere.
    void writes(const Json& writes, const std::string& where, std::string_view field = {});
    void write(const Json& write, const std::string& where, std::string_view field);
    void teach(const Json& write, const std::string& where, std::string_view field);
    void word(const Json& write, const std::string& where, std::string_view field);
    void word_meta(const Json& write, const std::string& where, std::string_view field);
    void coin(const Json& write, const std::string& where);

    // Where a node goes under `key`; every way that exists is kept for the graph.
    void target(const Json& node, const char* key, const std::string& to);
    void target(const Json& node, const char* key) { target(node, key, node[key].to_text()); }
    void next(const Json& node) { target(node, "next", next_of(topic_, node)); }

    const Registry& registry_;
    Report& report_;
    // Kept so that the node checks can look up targets and the moment without having the topic
    // passed along. It stays unset for a pool, whose checks must not read it.
    Json topic_;
    // Targets named by `checkpoint`, filled before any node is visited, since target() turns
    // $checkpoint into these.
    std::vector<std::string> checkpoints_;
    std::vector<std::string> ways_;  // of the node being checked
};

void Check::condition(const Json& holder, const std::string& where) {
    if (!holder.contains("when"))
        return;
    const std::string problem = Conditions::shape_error(holder["when"], registry_);
    if (!problem.empty())
        error(where + ": " + problem);
}

void Check::topic(const Json& topic, std::string_view file_id) {
    // With no object there is nothing to look up, so this ends the check; most later findings let
    // it go on.
    if (!topic.is_object())
        return error("topic file is not a JSON object");
    topic_ = topic;
    head(topic, file_id);
    ask(topic);
    // Without an id on every node, neither targets nor messages could name one, so the rest is
    // skipped.
    if (!node_ids(topic))
        return;
    const std::string& start = start_of(topic);
    if (node_index(topic, start) == NO_NODE)
        return error(format("start '%s' missing", start.c_str()));
    // Must run before the node loop: a node may go to $checkpoint before the node that sets the
    // checkpoint appears in the list.
    checkpoints(topic);

    std::vector<TopicGraph::Node> nodes;
    for (const Json& one : topic["nodes"].items()) {
        // Ways belong to one node. Without the reset, each node would inherit the exits of those
        // before it.
        ways_.clear();
        node(one);
        const std::string& type = one["type"].to_text();
        nodes.push_back({one["id"].to_text(), type == "say", type == "end", ways_});
    }
    const TopicGraph graph(std::move(nodes));
    // The resume entry is a second way into the topic, so the graph gets it as an entry beside the
    // start.
    std::vector<std::string> entries = {start};
    if (topic.contains("resume_entry"))
        entries.push_back(topic["resume_entry"].to_text());
    for (std::string& problem : graph.problems(entries))
        error(std::move(problem));
    // Broken targets are not recorded as ways, so a count over a faulty topic could come out too
    // low. The length is therefore measured only when no error at all was found, the head
    // included.
    if (report_.errors.empty())
        length(graph, start);
}

void Check::head(const Json& topic, std::string_view file_id) {
    if (topic["id"].to_text() != file_id)
        error(format("id '%s' does not match file name '%s'", chars(topic["id"]),
                     std::string(file_id).c_str()));
    // The bound is 1, so 0.5 is refused along with zero and negative numbers.
    if (!topic["version"].is_number() || topic["version"].to_real() < 1)
        error("version must be a positive number");
    if (!is_one_of(topic["type"], TYPES))
        error(format("unknown type '%s'", chars(topic["type"])));
    if (!is_one_of(topic["moment"], MOMENTS))
        error(format("moment '%s' not allowed for topics (touch/object use barks)",
                     chars(topic["moment"])));
    if (!is_one_of(topic["weight"], {"major", "minor"}))
        error("weight must be major or minor");
    if (topic["intent"].to_text().empty())
        error("intent is required");
    if (!repeat_is_known(topic["repeat"]))
        error("repeat must be \"once\", {daily_once}, {cooldown_h} or {ritual, min_gap_min}");
    condition(topic, "topic.when");
}

void Check::ask(const Json& topic) {
    if (topic.contains("ask")) {
        const Json& ask = topic["ask"];
        if (!ask["on"].is_array() || ask["on"].empty())
            error("ask needs a non-empty on list");
        for (const Json& trigger : ask["on"].items()) {
            // A trigger that starts with "spot:" passes whatever follows the prefix; all others
            // must be registered.
            if (!registered(trigger, registry_.ask_triggers) &&
                !trigger.to_text().starts_with("spot:"))
                error(format("ask trigger '%s' not registered", chars(trigger)));
        }
        if (ask.contains("group") && !ask["group"].is_text())
            error("ask group must be a string");
        if (topic["type"].to_text() != "teach")
            error("only teach topics may be raised as questions");
    }
    // Ambient topics may still branch and end, but have no nodes that wait for the player or for
    // an event.
    if (!topic["ambient"].to_bool())
        return;
    for (const Json& node : topic["nodes"].items()) {
        if (is_one_of(node["type"], {"input", "wait", "choice"}))
            error(format("%s: ambient topics only say lines (no %s)", chars(node["id"]),
                         chars(node["type"])));
    }
}

// Returns false only when the nodes cannot be worked with at all: no list, or a node without an
// id. Duplicate and reserved ids are reported, and the check goes on.
bool Check::node_ids(const Json& topic) {
    if (!topic["nodes"].is_array() || topic["nodes"].empty()) {
        error("nodes must be a non-empty array");
        return false;
    }
    // Holds views of the id strings inside the topic, so it must not outlive it.
    Names known;
    for (const Json& node : topic["nodes"].items()) {
        if (node["id"].to_text().empty()) {
            error("every node needs a string id");
            return false;
        }
        const std::string& id = node["id"].to_text();
        if (id == CHECKPOINT || !known.insert(id).second)
            error(format("duplicate or reserved node id '%s'", id.c_str()));
    }
    return true;
}

// Records each checkpoint target that exists, even when the node that names it has the wrong type.
// That way one mistake does not also bring up errors about a topic without checkpoints.
void Check::checkpoints(const Json& topic) {
    for (const Json& node : topic["nodes"].items()) {
        if (!node.contains("checkpoint"))
            continue;
        if (node["type"].to_text() != "say")
            error(format("%s: checkpoint only on say nodes", chars(node["id"])));
        const std::string& to = node["checkpoint"].to_text();
        if (node_index(topic, to) == NO_NODE)
            error(format("%s: checkpoint target '%s' missing", chars(node["id"]), to.c_str()));
        else
            checkpoints_.push_back(to);
    }
    if (!topic.contains("resume_entry"))
        return;
    const std::string& resume = topic["resume_entry"].to_text();
    if (node_index(topic, resume) == NO_NODE)
        error(format("resume_entry '%s' missing", resume.c_str()));
    // Only targets that exist were recorded, so a topic whose checkpoints all point nowhere gets
    // this error too.
    if (checkpoints_.empty())
        error("resume_entry without any checkpoint");
}

void Check::length(const TopicGraph& graph, const std::string& start) {
    const std::string& moment = topic_["moment"].to_text();
    const auto limit = SHORT_MOMENTS.find(moment);
    // Only arrive and leave topics are limited, and of those neither manual ones nor the ones that
    // open the mainline.
    if (limit == SHORT_MOMENTS.end() || topic_["manual"].to_bool() ||
        topic_["mainline_open"].to_bool())
        return;
    const int lines = graph.longest_say_path(start);
    // LOOP is a marker and not a count, so it is tested before the comparison. For arrive the
    // limit is 3: a longest path of three say nodes passes, and a fourth is an error.
    if (lines == TopicGraph::LOOP)
        error(format("%s topics may not loop", moment.c_str()));
    else if (lines > limit->second)
        error(format("%s allows at most %d lines on a path; found %d", moment.c_str(),
                     limit->second, lines));
}

// Tells four cases apart: no target, the reserved checkpoint id, an id without a node, and a node
// that exists. Only a target that leads somewhere is added to the ways.
void Check::target(const Json& node, const char* key, const std::string& to) {
    const char* id = chars(node["id"]);
    if (to.empty()) {
        error(format("%s: no '%s' target (dead end)", id, key));
    } else if (to == CHECKPOINT) {
        if (checkpoints_.empty())
            error(format("%s: $checkpoint but topic has no checkpoint", id));
        // Any of the checkpoints may be the one to return to, so each counts as a way out of this
        // node.
        ways_.insert(ways_.end(), checkpoints_.begin(), checkpoints_.end());
    } else if (node_index(topic_, to) == NO_NODE) {
        error(format("%s: %s -> missing node '%s'", id, key, to.c_str()));
    } else {
        ways_.push_back(to);
    }
}

// Sends the node to the check for its type, which also fills ways_. An end node records no way,
// and its next_topic is not one either, since it leaves this graph.
void Check::node(const Json& node) {
    const std::string& id = node["id"].to_text();
    const std::string& type = node["type"].to_text();
    if (type == "say") {
        line(node, id);
        writes(node["writes"], id);
        next(node);
    } else if (type == "choice") {
        choice(node);
    } else if (type == "input") {
        input(node);
    } else if (type == "wait") {
        wait(node);
    } else if (type == "branch") {
        branch(node);
    } else if (type == "end") {
        writes(node["writes"], id);
        if (node.contains("next_topic") &&
            !is_one_of(topic_["moment"], {"onboarding", "chat", "arrive"}))
            error(format("%s: next_topic only for onboarding/chat/arrive", id.c_str()));
    } else {
        error(format("%s: unknown node type '%s'", id.c_str(), type.c_str()));
    }
}

void Check::choice(const Json& node) {
    const char* id = chars(node["id"]);
    const Json& options = node["options"];
    // A node marked `single` may have just one option; the upper bound of 4 holds for both.
    const std::size_t least = node["single"].to_bool() ? 1 : 2;
    if (!options.is_array() || options.size() < least || options.size() > 4)
        error(format("%s: choice needs 2-4 options (UI guide 4.3; the double-tap menu has four)",
                     id));
    Names known;
    // Starts true for an empty list, which already got an error above and needs no warning on top.
    // After that, one option without a condition is enough; if all have one, the player could face
    // a choice with nothing to choose.
    bool always_one = options.empty();
    for (const Json& one : options.items()) {
        if (one["id"].to_text().empty() || !known.insert(one["id"].to_text()).second) {
            error(format("%s: option ids must be unique strings", id));
            continue;
        }
        always_one = always_one || !one.contains("when");
        option(node, one);
    }
    if (!always_one)
        warning(format("%s: every option is conditional; one should always show", id));
    // An arrive topic must say what happens when the player ignores the choice, because target()
    // reports a missing on_ignore as a dead end. Any other moment must not have the key.
    if (topic_["moment"].to_text() == "arrive")
        target(node, "on_ignore");
    else if (node.contains("on_ignore"))
        error(format("%s: on_ignore is only for arrive topics", id));
}

void Check::option(const Json& node, const Json& option) {
    const std::string where = node["id"].to_text() + "." + option["id"].to_text();
    text(option["text"], where);
    condition(option, where);
    if (option.contains("kind") && !is_one_of(option["kind"], {"say", "action"}))
        error(where + ": kind must be say or action");
    writes(option["writes"], where);
    // An option without its own next takes the way of its node. The result is looked up as a plain
    // node id and does not pass through target(), so $checkpoint is not accepted here.
    const std::string& to =
        option.contains("next") ? option["next"].to_text() : next_of(topic_, node);
    if (node_index(topic_, to) == NO_NODE)
        error(format("%s: next '%s' missing", where.c_str(), to.c_str()));
    else
        ways_.push_back(to);
}

// Checks the field, a length limit for every language and the labels. The field is then handed to
// the writes, which lets ops such as name_crow or word check that they sit in the right input.
void Check::input(const Json& node) {
    const std::string& id = node["id"].to_text();
    const std::string& field = node["field"].to_text();
    if (!registry_.input_fields.contains(field))
        error(format("%s: input field '%s' not allowed", id.c_str(), field.c_str()));
    const bool limited = std::ranges::all_of(registry_.languages, [&](const std::string& language) {
        return node["max_len"][language].is_number();
    });
    if (!limited)
        error(format("%s: max_len needs a number for each of %s", id.c_str(),
                     join(registry_.languages, ", ").c_str()));
    text(node["placeholder"], id + ".placeholder");
    text(node["submit_label"], id + ".submit_label");
    // Skip label and skip target come as a pair: either one alone makes the check of the other
    // fail.
    if (node.contains("skip_label") || node.contains("on_skip")) {
        text(node["skip_label"], id + ".skip_label");
        target(node, "on_skip");
    }
    if (node.contains("type_label")) {
        text(node["type_label"], id + ".type_label");
        if (!node.contains("skip_label"))
            error(id + ": type_label only goes with skip_label");
    }
    writes(node["writes"], id, field);
    next(node);
}

void Check::wait(const Json& node) {
    const std::string& id = node["id"].to_text();
    if (!registered(node["event"], registry_.events))
        error(format("%s: wait event '%s' not registered", id.c_str(), chars(node["event"])));
    cue(node, "cue", id);
    cue(node, "hint_cue", id);
    next(node);
    // on_timeout is required once timeout_s is set. Without timeout_s it is not looked at and adds
    // no way to the graph.
    if (node.contains("timeout_s"))
        target(node, "on_timeout");
}

void Check::branch(const Json& node) {
    const std::string& id = node["id"].to_text();
    const Json& cases = node["cases"];
    // A random branch draws among its cases, so they need no condition, but there must be two or
    // more. An ordinary one needs `when` on each case.
    const bool random = node["random"].to_bool();
    if (!cases.is_array() || cases.empty())
        error(id + ": branch needs cases");
    else if (random && cases.size() < 2)
        error(id + ": random branch needs at least 2 cases");
    if (node.contains("remember") && (!random || !node["remember"].is_bool()))
        error(id + ": remember is a bool and only for random branches");
    for (const Json& one : cases.items()) {
        if (!one.is_object() || (!random && !one.contains("when"))) {
            error(id + ": each case needs when");
            continue;
        }
        condition(one, id + ".case");
        const std::string& to = one["next"].to_text();
        if (node_index(topic_, to) == NO_NODE)
            error(format("%s: case next '%s' missing", id.c_str(), to.c_str()));
        else
            ways_.push_back(to);
    }
    // All conditions of an ordinary branch may fail, so it needs an else. A random branch can do
    // without, but one that is given is checked and counts as a way.
    if (!random || node.contains("else"))
        target(node, "else");
}

// Returns the variables used by all variants together, so one variant with a variable is enough to
// make line() ask for a fallback.
Ids Check::variants(const Json& line, const std::string& where) {
    Ids used;
    const Json& variants = line["variants"];
    if (!variants.is_array() || variants.empty())
        error(where + ": variants must be a non-empty array");
    for (std::size_t i = 0; i < variants.items().size(); ++i) {
        const Json& variant = variants[i];
        if (!variant.is_object()) {
            error(where + ": bad variant");
            continue;
        }
        // The last variant must be unconditional, so that something is left to say when every
        // condition before it fails.
        if (i + 1 == variants.size() && variant.contains("when"))
            error(where + ": last variant must not have when");
        condition(variant, where + ".variants");
        used.merge(text(variant["text"], format("%s.variants[%zu]", where.c_str(), i)));
    }
    return used;
}

void Check::line(const Json& line, const std::string& where) {
    const char* at = where.c_str();
    const Ids used = line.contains("variants") ? variants(line, where) : text(line["text"], where);
    // One call enforces two rules. A missing fallback_text is reported inside text(), and a
    // fallback that uses variables itself is reported here. "Hi {player_name}" needs a fallback,
    // while a line whose only variable is {help} does not, as text() leaves that one out of its
    // result.
    if (!used.empty() && !text(line["fallback_text"], where + ".fallback_text").empty())
        error(where + ": fallback_text may not contain variables");
    if (line.contains("action"))
        action(line["action"], where);
    if (line.contains("look") && !registered(line["look"], registry_.look_targets))
        error(format("%s: unknown look target '%s'", at, chars(line["look"])));
    cue(line, "cue", where);
    cue(line, "hint_cue", where);
    // Only a warning, as the line still works without its sound; the same goes for cues.
    if (line.contains("sound") && !registered(line["sound"], registry_.sounds))
        warning(format("%s: sound '%s' not registered in config.sounds (stays silent)", at,
                       chars(line["sound"])));
    if (line.contains("tone") && !is_one_of(line["tone"], {"say", "shout", "think"}))
        error(where + ": tone must be say, shout or think");
    if (line.contains("style") && !is_one_of(line["style"], {"big", "small"}))
        error(where + ": style may only be \"big\" or \"small\"");
    if (line.contains("auto_s") && !line["auto_s"].is_number())
        error(where + ": auto_s must be a number");
}

void Check::action(const Json& id, const std::string& where) {
    const Json* entry = registry_.actions.find(id.to_text());
    if (!entry)
        return error(format("%s: unknown action '%s'", where.c_str(), chars(id)));
    // An action in own_moves that names no fallback needs no clip, so it passes quietly like one
    // that has a clip.
    const bool own = !entry->contains("fallback") && registry_.own_moves.contains(id.to_text());
    if (!(*entry)["clip"].is_null() || own)
        return;
    // A missing clip is an error only for required actions. For others the warning names what
    // plays in its place, with "idle" when the entry has no fallback.
    if ((*entry)["required"].to_bool())
        error(format("%s: required action '%s' has no clip", where.c_str(), chars(id)));
    else
        warning(format("%s: action '%s' has no clip yet (plays %s)", where.c_str(), chars(id),
                       (*entry)["fallback"].to_text("idle").c_str()));
}

void Check::cue(const Json& line, const char* key, const std::string& where) {
    if (line.contains(key) && !registered(line[key], registry_.cues))
        warning(format("%s: cue '%s' not registered in config", where.c_str(), chars(line[key])));
}

// Having no writes is fine. Entries are judged one by one, so a bad one does not hide problems in
// the next.
void Check::writes(const Json& writes, const std::string& where, std::string_view field) {
    if (writes.is_null())
        return;
    if (!writes.is_array())
        return error(where + ": writes must be an array");
    for (const Json& one : writes.items()) {
        if (one.is_object())
            write(one, where, field);
        else
            error(where + ": bad write");
    }
}

// Each op has its own rules for the keys it needs. A new op has to be added here, or the last
// branch refuses it; to be allowed in barks, it must be in BARK_WRITES too.
void Check::write(const Json& write, const std::string& where, std::string_view field) {
    const char* at = where.c_str();
    const std::string& op = write["op"].to_text();
    const Json& id = write["id"];
    if (op == "event") {
        if (!registered(id, registry_.events))
            error(format("%s: write event '%s' not registered", at, chars(id)));
    } else if (op == "name_crow" || op == "name_player") {
        const std::string needed = op == "name_crow" ? "crow_name" : "player_name";
        // The op must match the input it sits in: name_crow in a player_name input is an error,
        // and so is either op outside an input, where the field is empty.
        if (field != needed)
            error(format("%s: %s only inside a %s input", at, op.c_str(), needed.c_str()));
    } else if (op == "teach") {
        teach(write, where, field);
    } else if (op == "today") {
        if (id.to_text().empty())
            error(where + ": today needs an id");
    } else if (op == "session") {
        if (!write["key"].is_text() || !write.contains("value"))
            error(where + ": session needs key and value");
    } else if (op == "request") {
        if (!registered(id, registry_.requests))
            error(format("%s: request '%s' not registered", at, chars(id)));
    } else if (op == "mood") {
        if (!is_one_of(write["value"], {"good", "low"}))
            error(where + ": mood value must be good or low");
    } else if (op == "hook" || op == "unhook") {
        if (!registered(id, registry_.hooks))
            error(format("%s: hook '%s' not registered", at, chars(id)));
    } else if (op == "tell") {
        if (!registered(id, registry_.day_events))
            error(format("%s: day event '%s' not registered", at, chars(id)));
    } else if (op == "word") {
        word(write, where, field);
    } else if (op == "word_meta") {
        word_meta(write, where, field);
    } else if (op == "coin") {
        coin(write, where);
    } else if (op == "mark") {
        // Only the presence of the topic is checked, since a Check knows no topic but its own.
        if (id.to_text().empty() || write["topic"].to_text().empty())
            error(where + ": mark needs an id and the topic it opens");
    } else if (op != "word_confirm" && op != "word_fix" && op != "decline") {
        error(format("%s: write op '%s' is not on the whitelist", at, op.c_str()));
    }
}

void Check::teach(const Json& write, const std::string& where, std::string_view field) {
    const char* at = where.c_str();
    const Json& key = write["key"];
    const bool known = registered(key, registry_.teach_keys);
    // With a text of its own, the write teaches a fixed value, so it can stand anywhere and needs
    // only a registered key. The rules below are for an answer typed by the player.
    if (write.contains("text")) {
        text(write["text"], where + ".teach");
        if (!known)
            error(format("%s: teach key '%s' not registered", at, chars(key)));
        return;
    }
    const auto fitting = FIELD_KEYS.find(field);
    // The field decides which key may be taught: an object_name input must write object_names, and
    // a favorite input favorites. An empty field has no entry in the map, so a teach without text
    // fails outside an input.
    if (!known || fitting == FIELD_KEYS.end() || fitting->second != key.to_text())
        error(format("%s: teach key must match its input field (%s)", at,
                     std::string(field).c_str()));
    // These two keys hold one value per slot, and each has its own list of slots to check against.
    const bool object = key.to_text() == "object_names";
    if ((object || key.to_text() == "favorites") &&
        !registered(write["slot"], object ? registry_.object_slots : registry_.favorite_slots))
        error(format("%s: teach %s needs a registered slot", at, chars(key)));
}

// The word itself comes from the player's input, so the op fails anywhere but in a word input. Its
// kind is required, its context optional.
void Check::word(const Json& write, const std::string& where, std::string_view field) {
    const char* at = where.c_str();
    if (field != "word")
        error(where + ": word only inside a word input");
    if (!registered(write["kind"], registry_.word_kinds))
        error(format("%s: word kind '%s' not registered", at, chars(write["kind"])));
    if (write.contains("context") && !registered(write["context"], registry_.word_contexts))
        error(format("%s: word context '%s' not registered", at, chars(write["context"])));
}

void Check::word_meta(const Json& write, const std::string& where, std::string_view field) {
    const Json& value = write["value"];
    // Two different fields meet here: write["field"] is the property of the word to be set, while
    // the parameter is the input that the write sits in.
    const std::string& about = write["field"].to_text();
    if (about != "feeling" && about != "context" && about != "meaning") {
        error(where + ": word_meta field must be feeling, context or meaning");
    } else if (write["from_input"].to_bool()) {
        if (field != "meaning")
            error(where + ": word_meta from_input needs a meaning input");
    } else if (about == "feeling") {
        if (!is_one_of(value, {"good", "bad", "neutral"}))
            error(where + ": feeling must be good, bad or neutral");
    } else if (about == "context") {
        if (!registered(value, registry_.word_contexts))
            error(format("%s: context '%s' not registered", where.c_str(), chars(value)));
    } else if (!value.is_text()) {
        error(where + ": meaning needs a value or from_input");
    }
}

void Check::coin(const Json& write, const std::string& where) {
    if (write["id"].to_text().empty())
        error(where + ": coin needs an id");
    text(write["text"], where + ".coin");
    // A missing kind is read as "thing", which must then be registered like any other.
    if (!registry_.word_kinds.contains(write["kind"].to_text("thing")))
        error(where + ": coin kind not registered");
    if (write.contains("context") && !registered(write["context"], registry_.word_contexts))
        error(where + ": coin context not registered");
}

// An id that differs from the file name or an empty list of lines ends the check early; problems
// in single lines do not.
void Check::pool(const Json& pool, std::string_view file_id) {
    if (!pool.is_object() || pool["id"].to_text() != file_id)
        return error("bark pool id must match file name '" + std::string(file_id) + "'");
    if (!is_one_of(pool["moment"], BARK_MOMENTS))
        error(format("unknown bark moment '%s'", chars(pool["moment"])));
    const Json& lines = pool["lines"];
    if (!lines.is_array() || lines.empty())
        return error("lines must be a non-empty array");
    Names known;
    for (const Json& one : lines.items()) {
        // A line without a usable id is skipped, because the messages below name lines by file and
        // id.
        if (one["id"].to_text().empty() || !known.insert(one["id"].to_text()).second) {
            error("bark line ids must be unique strings");
            continue;
        }
        const std::string where = std::string(file_id) + "." + one["id"].to_text();
        condition(one, where);
        line(one, where);
        // No field is passed, since a pool has no inputs. The ops are checked in full here and
        // then narrowed to the few that barks may use.
        writes(one["writes"], where);
        const bool small = std::ranges::all_of(one["writes"].items(), [](const Json& write) {
            return is_one_of(write["op"], BARK_WRITES);
        });
        if (!small)
            error(where + ": bark writes may only unhook, tell or today");
    }
    // Scheduler::pick_bark_line falls back on unconditional lines. Without one, a pool could
    // return null whenever no condition holds.
    if (std::ranges::all_of(lines.items(), [](const Json& one) { return one.contains("when"); }))
        error("pool needs at least one unconditional line");
}

}  // namespace

Registry Validator::registry_from(const Json& config, const Json& actions) {
    Registry registry;
    registry.events = ids_of(config["events"]);
    registry.look_targets = ids_of(config["look_targets"]);
    registry.sounds = ids_of(config["sounds"]);
    registry.cues = ids_of(config["cues"]);
    registry.teach_keys = ids_of(config["teach_keys"]);
    registry.input_fields = ids_of(config["input_fields"]);
    registry.requests = ids_of(config["requests"]);
    registry.hooks = ids_of(config["hooks"]);
    registry.day_events = ids_of(config["day_events"]);
    registry.word_kinds = ids_of(config["word_kinds"]);
    registry.word_contexts = ids_of(config["word_contexts"]);
    registry.ask_triggers = ids_of(config["ask_triggers"]);
    // The slots are the keys of the default names; the names themselves are not needed.
    for (const auto& [slot, name] : config["object_default_names"].entries())
        registry.object_slots.insert(slot);
    registry.favorite_slots = ids_of(config["favorite_topics"]);
    registry.periods = config["time_of_day"];
    registry.actions = actions;
    for (const Json& language : config["languages"].items())
        registry.languages.push_back(language.to_text());
    // The default applies only when the key is absent; a list that is present but empty stays
    // empty. The order of languages is kept, as it shows in the messages.
    if (!config.contains("languages"))
        registry.languages = {"zh", "en"};
    return registry;
}

Report Validator::validate_topic(const Json& topic, std::string_view file_id,
                                 const Registry& registry) {
    Report report;
    Check(registry, report).topic(topic, file_id);
    return report;
}

Report Validator::validate_pool(const Json& pool, std::string_view file_id,
                                const Registry& registry) {
    Report report;
    Check(registry, report).pool(pool, file_id);
    return report;
}

// Returns the variables found in any of the languages, without those that fill themselves:
// "{crow_name} sees {object_name:lamp}" gives only crow_name. A variable used in one language
// alone is therefore enough to require a fallback.
Ids Validator::check_text(const Json& text, const std::string& where, Report& report,
                          const std::vector<std::string>& languages) {
    const char* at = where.c_str();
    if (!text.is_object()) {
        report.errors.push_back(where + ": text must be an object keyed by language");
        return {};
    }
    Ids used;
    for (const std::string& language : languages) {
        if (blank(text[language])) {
            report.errors.push_back(format("%s: missing %s text", at, language.c_str()));
            // A missing language is reported and skipped, so the other languages are still
            // checked.
            continue;
        }
        const std::string& words = text[language].to_text();
        // Each search starts at the end of the last placeholder, so the loop moves forward until
        // none is left.
        for (auto found = next_placeholder(words); found;
             found = next_placeholder(words, found->end)) {
            const std::string name(found->name);
            if (!VARIABLES.contains(name))
                report.errors.push_back(format("%s: unknown variable {%s}", at, name.c_str()));
            if (WITH_PARAMETER.contains(name) && found->parameter.empty())
                report.errors.push_back(format("%s: {%s} needs a slot, e.g. {%s:lamp}", at,
                                               name.c_str(), name.c_str()));
            // An unknown variable is counted as used as well, besides being reported.
            if (!SELF_FILLING.contains(name))
                used.insert(name);
        }
    }
    return used;
}

}  // namespace dialogue
