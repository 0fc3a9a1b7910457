/*
 * Searches a topic's nodes forwards for what can be reached, then backwards in effect for what can
 * reach an end, and counts lines with a depth-first walk that remembers its results. Nodes go by
 * their place in the list. An id that no node bears gets the place one past the last, which the
 * searches must test for before they use it.
 */
#include "features/dialogue/topic_graph.h"

#include <algorithm>

#include "platform/base/text.h"

namespace dialogue {

std::size_t TopicGraph::index_of(const std::string& id) const {
    return std::ranges::find(nodes_, id, &Node::id) - nodes_.begin();
}

std::vector<std::string> TopicGraph::problems(const std::vector<std::string>& entries) const {
    std::vector<bool> reached(nodes_.size()), finishes(nodes_.size());
    std::vector<std::size_t> open;
    for (const std::string& entry : entries)
        open.push_back(index_of(entry));
    while (!open.empty()) {
        const std::size_t at = open.back();
        open.pop_back();
        // The mark lets circles end: a node's ways are followed once.
        if (at == nodes_.size() || reached[at])
            continue;
        reached[at] = true;
        for (const std::string& way : nodes_[at].ways)
            open.push_back(index_of(way));
    }

    const auto leads_to_end = [&](const std::string& way) {
        const std::size_t at = index_of(way);
        return at < nodes_.size() && finishes[at];
    };
    // News travels against the ways, so one pass may not do. If A leads to B and B to C, which
    // ends, the passes mark C, then B, then A, and a fourth finds nothing more.
    for (bool found_more = true; found_more;) {
        found_more = false;
        for (std::size_t i = 0; i < nodes_.size(); ++i) {
            if (!finishes[i] &&
                (nodes_[i].ends || std::ranges::any_of(nodes_[i].ways, leads_to_end)))
                finishes[i] = found_more = true;
        }
    }

    std::vector<std::string> problems;
    for (std::size_t i = 0; i < nodes_.size(); ++i) {
        const char* id = nodes_[i].id.c_str();
        if (!reached[i]) {
            problems.push_back(format("%s: unreachable node", id));
        } else if (!finishes[i]) {
            problems.push_back(format("%s: no path from here reaches an end", id));
        } else {
            // Only nodes that can finish by another way get here; a way to a missing node counts
            // as one that can never end.
            for (const std::string& way : nodes_[i].ways) {
                if (!leads_to_end(way))
                    problems.push_back(format("%s: branch to '%s' can never end", id, way.c_str()));
            }
        }
    }
    return problems;
}

struct TopicGraph::Walk {
    const TopicGraph& graph;
    std::vector<int> known;
    std::vector<bool> on_path;

    // Apart from `LOOP`, which is -1, and from real counts, which start at 0.
    static constexpr int UNKNOWN = -2;

    int longest(std::size_t at) {
        if (at == graph.nodes_.size())
            return 0;
        // Meeting a node of the current path again is a loop. Two ways that merely join are none,
        // since the mark is taken off on the way back.
        if (on_path[at])
            return LOOP;
        if (known[at] != UNKNOWN)
            return known[at];
        on_path[at] = true;
        int lines = 0;
        for (const std::string& way : graph.nodes_[at].ways) {
            const int beyond = longest(graph.index_of(way));
            // Once a way loops the result stays `LOOP`, whatever the later ways give.
            lines = beyond == LOOP || lines == LOOP ? LOOP : std::max(lines, beyond);
        }
        on_path[at] = false;
        return known[at] = lines == LOOP ? LOOP : lines + graph.nodes_[at].says;
    }
};

int TopicGraph::longest_say_path(const std::string& from) const {
    Walk walk{*this, std::vector<int>(nodes_.size(), Walk::UNKNOWN),
              std::vector<bool>(nodes_.size())};
    return walk.longest(index_of(from));
}

}  // namespace dialogue
