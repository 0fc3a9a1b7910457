#pragma once

#include <deque>
#include <string>
#include <vector>

#include "platform/tree/node.h"

class Column;
class Control;
class DialogueDirector;
struct Household;

// The developers' page for talks: plays any topic or short line at once, or a whole chain of them
// as the first days bring it, without saving anything unless it is asked to.
class DialogueDev final : public Node {
public:
    void bind(Household& gameplay);

    struct Entry {
        std::string id, label;
        bool bark = false;
    };
    [[nodiscard]] std::vector<Entry> entries() const;  // topics, then pools
    bool play(const Entry& entry);

    // Parts are topics, or pools behind "bark:".
    struct Flow {
        std::string label;
        std::vector<std::string> parts;
    };
    struct FlowGroup {
        std::string title;
        std::vector<Flow> flows;
    };
    [[nodiscard]] std::vector<FlowGroup> flows() const;
    [[nodiscard]] bool playable(const Flow& flow) const;
    bool play_flow(const Flow& flow);

    bool trial = true;

private:
    void build(Column& page);
    void build_flows(Column& page);
    void refill(Control& list, const std::string& filter);
    bool play_next();
    bool say(const std::string& pool, bool unsaved);

    DialogueDirector* director_ = nullptr;
    std::deque<std::string> queue_;
    bool follows_ = false;
    Ticket asking_;  // for a short line
};
