/*
 * Rewrites loaded topic records in place. Three passes edit their nodes: one sets a branch before
 * a teaser, one copies staging from a table onto say nodes, and one adds a detour to the breathing
 * scene. The teaser and breathing passes do nothing while `first_low.scene` is empty, and both
 * find their node by its Chinese text, so a line reworded in a topic silently goes without the
 * change. Apart from these, a whole topic is built for an activity that was stopped early.
 */
#include "features/dialogue/dialogue_fixes.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "features/dialogue/topic_record.h"
#include "platform/base/text.h"

namespace dialogue {

namespace {

const std::string& chinese(const Json& node) {
    return (node["text"].is_text() ? node["text"] : node["text"]["zh"]).to_text();
}

bool is_say(const Json& node) {
    return node["type"].to_text() == "say";
}

Json when(std::string_view predicate, Json operand) {
    return Json::object({{std::string(predicate), std::move(operand)}});
}

// A teaser is the last line but one: its text has the opening words, its `next` is another say
// node, and that one leads to `end`. With a → b → end, the result is a. Of several that fit the
// last wins; if none does, the result is empty.
std::string teaser_of(const Json& topic) {
    std::string teaser;
    for (const Json& node : topic["nodes"].items()) {
        const Json& after = node_of(topic, node["next"].to_text());
        if (is_say(node) && chinese(node).starts_with("鸦想到一件事") && is_say(after) &&
            after["next"].to_text() == "end")
            teaser = node["id"].to_text();
    }
    return teaser;
}

// Turns the `next` of nodes and of their options. Targets inside branch cases, `else` and the
// `on_...` fields stay as they are.
void redirect(Json& nodes, const std::string& from, const std::string& to) {
    const auto turn = [&](Json& holder) {
        if (holder["next"].to_text() == from)
            holder.set("next", to);
    };
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        Json& node = nodes.edit(i);
        turn(node);
        for (std::size_t option = 0; option < node["options"].size(); ++option)
            turn(node.edit("options").edit(option));
    }
}

Json mood_case(const char* mood, const char* session_key) {
    return Json::object(
        {{"when", when("all", Json::array({when("mood_today", mood),
                                           when("session", when(session_key, true))}))},
         {"next", "end"}});
}

// What a line gets from the table, under one of its keys.
void dress_line(Json& node, const Json& ids, const Json& actions) {
    std::vector<Json> layers;
    const auto begins = [](const std::string& id, std::initializer_list<const char*> starts) {
        for (const char* start : starts) {
            if (id.starts_with(start))
                return true;
        }
        return false;
    };
    // The tests run in this order, so an id with a staging prefix becomes the cue even if
    // `actions` has it too. An id that fits nowhere is dropped. A later cue replaces an earlier
    // one, while expressions add up: `go:x`, `eyes_y`, `blush` give the cue `go:x` and two layers.
    const auto wear = [&](const std::string& id) {
        if (begins(id, {"go:", "look:", "give:", "face:"}))
            node.set("cue", id);
        else if (begins(id, {"eyes_", "mood_"}) || id == "blush" || id == "blink" ||
                 id == "blink_slow")
            layers.emplace_back(id);
        else if (actions.contains(id))
            node.set("action", id);
    };
    if (ids.is_text())
        wear(ids.to_text());
    for (const Json& id : ids.items())
        wear(id.to_text());
    if (!layers.empty())
        node.set("also", Json::array(std::move(layers)));
}

// The first way by which a branch leads to the node.
struct Way {
    std::size_t branch;
    const Json* choice;
};

// Goes by node order, then by case order. The pointer in the result leads into `nodes`, so it
// holds only until that list is changed.
std::optional<Way> way_to(const Json& nodes, const std::string& target) {
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        if (nodes[i]["type"].to_text() != "branch")
            continue;
        for (const Json& choice : nodes[i]["cases"].items()) {
            if (choice["next"].to_text() == target)
                return Way{i, &choice};
        }
    }
    return {};
}

void teach_before(Json& topic, const std::string& line, const std::string& scene) {
    constexpr const char* HANDOVER = "teach_breathe_end";
    std::string target;
    for (const Json& node : topic["nodes"].items()) {
        if (is_say(node) && chinese(node) == line)
            target = node["id"].to_text();
    }
    const auto way = target.empty() ? std::nullopt : way_to(topic["nodes"], target);
    if (!way)
        return;

    // Copied before the first edit, because `way->choice` points into the nodes that are about to
    // change.
    Json conditions = Json::array();
    if (way->choice->contains("when"))
        conditions.push((*way->choice)["when"]);
    conditions.push(when("not", when("event", "breath_learned")));
    conditions.push(when("not", when("today", "breathe_offered")));
    const std::size_t branch = way->branch;
    // An ordinary branch takes the first case that holds, so the detour has to stand at the top to
    // win over the case that leads to the line. Once breathing is learned, or was offered today,
    // it fails and the old cases decide.
    Json& nodes = topic.edit("nodes");
    nodes.edit(branch).edit("cases").insert(
        0, Json::object({{"when", when("all", std::move(conditions))}, {"next", HANDOVER}}));

    if (node_index(topic, HANDOVER) != NO_NODE)
        return;
    // The node above must not run into the new one.
    const std::size_t last = topic["nodes"].size() - 1;
    // With the nodes b, s, end the last index is 2: s gets `next` = end if it has none, the new
    // node goes in at 2, and end moves to 3. The id is copied because the insertion moves the node
    // it comes from.
    const std::string last_id = topic["nodes"][last]["id"].to_text();
    Json& all = topic.edit("nodes");
    if (last > 0 && !all[last - 1].contains("next"))
        all.edit(last - 1).set("next", last_id);
    all.insert(last, Json::object({{"id", HANDOVER}, {"type", "end"}, {"next_topic", scene}}));
}

// Copies the keys, so that a loop over them can edit the object.
std::vector<std::string> keys_of(const Json& object) {
    std::vector<std::string> keys;
    for (const auto& [key, value] : object.entries())
        keys.push_back(key);
    return keys;
}

}  // namespace

void skip_teasers(Json& topics, const Json& config) {
    constexpr const char* SKIP = "low_first_skip";
    if (config["first_low"]["scene"].to_text().empty())
        return;
    // When the main scenes wait, `else` leads to `end` as well, so each way through the new branch
    // passes the teaser by.
    const bool main_scenes_wait = config["hook_after_min"].to_real() > 0.0;
    for (const std::string& id : keys_of(topics)) {
        const std::string teaser = teaser_of(topics[id]);
        // A topic that already has the branch is left alone, so a second run changes nothing.
        if (!id.starts_with("s_daily_") || teaser.empty() ||
            node_index(topics[id], SKIP) != NO_NODE)
            continue;
        Json& nodes = topics.edit(id).edit("nodes");
        redirect(nodes, teaser, SKIP);
        nodes.push(Json::object({{"id", SKIP},
                                 {"type", "branch"},
                                 {"cases", Json::array({mood_case("low", "after_mood_low"),
                                                        mood_case("good", "after_mood_good")})},
                                 {"else", main_scenes_wait ? "end" : teaser}}));
    }
}

void apply_line_actions(Json& topics, const Json& actions, const Json& line_actions) {
    for (const auto& [topic_id, table] : line_actions.entries()) {
        if (topic_id.starts_with("_") || !table.is_object() || !topics.contains(topic_id))
            continue;
        Json& nodes = topics.edit(topic_id).edit("nodes");
        for (std::size_t i = 0; i < nodes.size(); ++i) {
            if (!is_say(nodes[i]))
                continue;
            // The id comes first and the Chinese text second, so the entry for the text overrides
            // where both set the same field. The list holds copies of the strings, which stay
            // valid while the node is edited.
            for (const std::string& key : {nodes[i]["id"].to_text(), chinese(nodes[i])}) {
                if (!key.starts_with("_") && table.contains(key))
                    dress_line(nodes.edit(i), table[key], actions);
            }
        }
    }
}

void teach_breathing_first(Json& topics, const Json& config) {
    const std::string& scene = config["first_low"]["scene"].to_text();
    if (scene.empty())
        return;
    for (const auto& [topic_id, line] : config["teach_breathe"].entries()) {
        if (!line.to_text().empty() && topics.contains(topic_id))
            teach_before(topics.edit(topic_id), line.to_text(), scene);
    }
}

std::string after_stopped(const std::string& topic_id) {
    return "after_stopped_" + topic_id;
}

// Two lines give s1 → s2 → end: numbers start at 1, and the last line leads to the closing node
// added below. The one text of each line serves as both Chinese and English.
Json stopped_talk(const std::string& topic_id, const Json& lines) {
    Json nodes = Json::array();
    for (const Json& line : lines.items()) {
        const std::size_t number = nodes.size() + 1;
        nodes.push(Json::object(
            {{"id", format("s%zu", number)},
             {"type", "say"},
             {"text", Json::object({{"zh", line}, {"en", line}})},
             {"look", "player"},
             {"next", number < lines.size() ? format("s%zu", number + 1) : std::string("end")}}));
    }
    nodes.push(Json::object({{"id", "end"}, {"type", "end"}}));
    return Json::object(
        {{"id", after_stopped(topic_id)},
         {"version", 1},
         {"type", "daily"},
         {"moment", "chat"},
         {"weight", "minor"},
         {"repeat", Json::object({{"ritual", true}, {"min_gap_min", 0}})},
         {"manual", true},
         {"intent", "一起呼吸提前停：" + topic_id + " 的那一句（config.activity_stopped_lines）"},
         {"start", "s1"},
         {"nodes", std::move(nodes)}});
}

}  // namespace dialogue
