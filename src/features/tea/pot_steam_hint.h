#pragma once

#include <functional>

#include "platform/base/random.h"
#include "platform/space/visual.h"

// Now and then a faint wisp rises from the room's teapot: there could be tea.
class PotSteamHint final : public MeshNode {
public:
    explicit PotSteamHint(std::function<bool()> tea_ready);

    void puff();

    Ref<SpaceNode> pot;  // none: nothing rises

protected:
    void process(double dt) override;

private:
    std::function<bool()> tea_ready_;
    MaterialRef look_;
    Random random_;
    float wait_s_, ask_s_ = 0.0f;
    float age_s_ = -1.0f;  // of the puff; below 0 there is none
    bool enabled_ = false;
};
