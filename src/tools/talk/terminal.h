#pragma once

#include <optional>
#include <string>

#include "features/dialogue/dialogue_content.h"
#include "features/dialogue/dialogue_runner.h"

// Plays talk on a terminal: lines are printed, questions answered by number, words typed.
class Terminal {
public:
    Terminal(dialogue::Content& content, GameSession& session);

    // Everything up to the end of the last topic that the first one leads to. False: no such topic.
    bool play(const std::string& topic_id, bool trial);
    void play_pool(const std::string& pool_id);

    // Answers by itself, the same way for the same number; without one, the keyboard answers.
    void answer_with(std::uint64_t seed) { automatic_.emplace(seed); }

    dialogue::Runner runner;

private:
    void answer(const dialogue::Step& step);
    void show(const dialogue::Step& step);
    void choose(const dialogue::Step& step);
    void write(const dialogue::Step& step);
    void wait(const dialogue::Step& step);
    // The number of the answer, from 0; -1 leaves the talk.
    int pick(int answers, const char* prompt);

    dialogue::Content& content_;
    std::optional<Random> automatic_;
    dialogue::Step step_;
    dialogue::Result result_;
};
