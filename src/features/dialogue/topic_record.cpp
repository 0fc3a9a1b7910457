/*
 * Finds nodes by searching the list from the top, so of two with the same id the first counts; an
 * id that is not there leads to a null node or an empty text.
 */
#include "features/dialogue/topic_record.h"

namespace dialogue {

std::size_t node_index(const Json& topic, std::string_view node_id) {
    const auto nodes = topic["nodes"].items();
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        if (nodes[i]["id"].to_text() == node_id)
            return i;
    }
    return NO_NODE;
}

const Json& node_of(const Json& topic, std::string_view node_id) {
    return topic["nodes"][node_index(topic, node_id)];
}

const std::string& start_of(const Json& topic) {
    return (topic.contains("start") ? topic["start"] : topic["nodes"][0]["id"]).to_text();
}

const std::string& next_of(const Json& topic, const Json& node) {
    if (node.contains("next"))
        return node["next"].to_text();
    const std::size_t index = node_index(topic, node["id"].to_text());
    // `NO_NODE` is the largest index, and adding one would wrap it to 0 and lead an unknown node
    // back to the first.
    return topic["nodes"][index == NO_NODE ? index : index + 1]["id"].to_text();
}

bool seen_at_first_line(const Json& topic) {
    const std::string& type = topic["type"].to_text();
    // The topic's own flag is enough; without it only one-time topics of these three types count.
    return topic["seen_on_first_line"].to_bool() ||
           (topic["repeat"].to_text() == "once" &&
            (type == "event" || type == "callback" || type == "observation"));
}

}  // namespace dialogue
