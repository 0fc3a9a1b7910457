#pragma once

#include <functional>
#include <string>

#include "platform/tree/node.h"

class DialogueDirector;

// What the crow and the player do together in the middle of a talk: they clap, or breathe in one
// of four rhythms. The talk goes on when they are done. When the player stops early it ends, and
// the crow may say a word about that.
class TalkActivity final : public Node {
public:
    enum class Outcome {
        DONE,
        STOPPED,
        UNTOUCHED,  // the player took no part: the talk ends without a word
        REFUSED,    // it could not begin: the talk goes on as if it were done
    };
    using Over = std::function<void(Outcome)>;

    explicit TalkActivity(DialogueDirector& director);

    // Who plays them. Each tells once how it ended; one that is not set counts as refused.
    std::function<void(const Over&)> clap;
    std::function<void(const std::string& rhythm, const Over&)> breathe;  // the player sets it up
    std::function<void(double longest_s, const Over&)> breathe_along;     // begins at once, calmly

    std::function<void(bool)> hold_talk;  // the camera stays with the talk meanwhile

    [[nodiscard]] bool can_play(std::string_view cue) const;

private:
    void on_cue(const std::string& cue);
    [[nodiscard]] Over ending(const std::string& event);
    void go_on(const std::string& event);
    void break_off(bool with_words);

    DialogueDirector& director_;
    int run_ = 0;  // an ending counts only for the run that it belongs to
};
