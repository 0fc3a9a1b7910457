#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "features/dialogue/dialogue_content.h"
#include "features/dialogue/talk_world.h"

namespace dialogue {

// Plays topics by itself, down every way that a player could take, and notes where one would be
// stuck, read half a sentence, or see a line that the bubble cannot hold.
class TopicWalker {
public:
    explicit TopicWalker(const Content& content);

    // Every choice, answer, wait and random way of a topic, in one world.
    void walk(const std::string& topic_id, const TalkWorld& world);
    // The same in worlds made of the topic's own conditions, so that each of its lines shows.
    void walk_everywhere(const std::string& topic_id, int worlds);

    // Lines that no walk has shown yet, as "topic/node".
    [[nodiscard]] std::vector<std::string> unheard() const;

    std::set<std::string> problems;
    int talks = 0;  // walked from the first node to an end

private:
    struct Way {
        std::string node, choice;
        auto operator<=>(const Way&) const = default;
    };
    using Ways = std::vector<Way>;

    // From the first node, or from where an interrupted talk resumes.
    void walk_from(const std::string& topic_id, const TalkWorld& world,
                   const std::string& checkpoint);
    void walk_once(const std::string& topic_id, const Ways& script, std::vector<Ways>& open);
    std::vector<std::string> choices_at(const Step& step);
    void take(const Step& step, const std::string& choice);
    void check_step(const Step& step);
    void check_text(const Step& step, const std::string& text, int columns, int rows);
    void problem(const Step& step, const std::string& what);
    void give_up(const Step& step, const std::string& what);
    void script_random_ways(const std::string& topic_id);

    Content content_;  // its random branches follow a script
    TrialSession session_;
    Runner runner_;
    std::map<std::string, int> random_ways_;  // topic to the most ways at one of its branches
    std::set<Way> taken_;
    std::set<std::string> heard_;
    Step step_;
    bool gave_up_ = false;
};

}  // namespace dialogue
