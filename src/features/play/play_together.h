#pragma once

#include <functional>

#include "platform/tree/node.h"

class Gameplay;
class TalkActivity;
class TogetherBreathe;
class TogetherClap;

// What the player and the crow do together in a talk, or after it: brings both screens, and lets
// the talk know how they ended.
class PlayTogether final : public Node {
public:
    static constexpr const char* NODE = "PlayTogether";

    void bind(Gameplay& gameplay);

    TogetherClap* clap = nullptr;
    TogetherBreathe* breathe = nullptr;

private:
    void join_talk(Gameplay& gameplay, TalkActivity& talk);
    Sequence once_free(const Gameplay& gameplay, std::function<void()> then);

    Ticket begins_;
};
