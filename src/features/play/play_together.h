#pragma once

#include "platform/tree/node.h"

class Gameplay;
class TogetherBreathe;
class TogetherClap;

// What the player and the crow do together in the middle of a talk: brings both screens, and lets
// the talk know how they ended.
class PlayTogether final : public Node {
public:
    static constexpr const char* NODE = "PlayTogether";

    void bind(Gameplay& gameplay);

    TogetherClap* clap = nullptr;
    TogetherBreathe* breathe = nullptr;
};
