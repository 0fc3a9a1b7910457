#pragma once

#include <functional>

#include "platform/base/random.h"
#include "platform/space/visual.h"

// Now and then a faint wisp rises from the room's teapot: there could be tea.
class PotSteamHint final : public MeshNode {
public:
    // `pot_ready`: the pot while there could be tea, else null. Asked once a second.
    explicit PotSteamHint(std::function<SpaceNode*()> pot_ready);

    void puff();

protected:
    void process(double dt) override;

private:
    std::function<SpaceNode*()> pot_ready_;
    Ref<SpaceNode> pot_;  // the last one: what has begun to rise goes on
    MaterialRef look_;
    Random random_;
    float wait_s_, ask_s_ = 0.0f;
    float age_s_ = -1.0f;  // of the puff; below 0 there is none
    bool ready_ = false;
};
