#pragma once

#include <string>
#include <utility>
#include <vector>

namespace dialogue {

// The ways between a topic's nodes, for checking that nobody gets lost or stuck in it.
class TopicGraph {
public:
    struct Node {
        std::string id;
        bool says = false;  // it shows a line
        bool ends = false;  // the talk may end here
        std::vector<std::string> ways;
    };

    explicit TopicGraph(std::vector<Node> nodes) : nodes_(std::move(nodes)) {}

    // Nodes that no way leads to, and ways on which the talk never ends.
    [[nodiscard]] std::vector<std::string> problems(const std::vector<std::string>& entries) const;

    static constexpr int LOOP = -1;
    // The most lines on any way from here, or LOOP.
    [[nodiscard]] int longest_say_path(const std::string& from) const;

private:
    struct Walk;
    [[nodiscard]] std::size_t index_of(const std::string& id) const;

    std::vector<Node> nodes_;
};

}  // namespace dialogue
