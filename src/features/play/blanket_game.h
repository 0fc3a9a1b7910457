#pragma once

#include "features/play/play_hub.h"
#include "platform/base/box.h"

// What the player's finger does on the crow's blanket. A crow that sits somewhere else comes down
// to it first.
class BlanketGame : public PlayGame {
public:
    using PlayGame::PlayGame;

protected:
    void find_blanket();
    [[nodiscard]] bool crow_is_there();
    [[nodiscard]] Vec3 on_blanket(Vec2 point) const;  // none(): beside it
    [[nodiscard]] Vec3 within(Vec3 point) const;

private:
    Box blanket_;
    float height_ = 0.0f;
};
