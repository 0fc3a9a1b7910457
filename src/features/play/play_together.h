#pragma once

#include <functional>

#include "platform/tree/node.h"

struct Household;
class TalkActivity;
class TogetherBreathe;
class TogetherClap;

// What the player and the crow do together in a talk, or after it: brings both screens, and lets
// the talk know how they ended.
class PlayTogether final : public Node {
public:
    static constexpr const char* NODE = "PlayTogether";

    void bind(Household& gameplay);

    TogetherClap* clap = nullptr;
    TogetherBreathe* breathe = nullptr;

private:
    void join_talk(Household& gameplay, TalkActivity& talk);
    Sequence once_free(const Household& gameplay, std::function<void()> then);

    Ticket begins_;
};
