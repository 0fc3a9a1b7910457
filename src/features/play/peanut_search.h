#pragma once

#include "features/play/play_hub.h"

class HiddenPeanut;

// The crow lets the player search the room, cannot help looking there, and in the end fetches the
// peanut itself.
class PeanutSearch final : public PlayGame {
public:
    using PlayGame::PlayGame;

    void begin(const Json& options) override;
    void finish() override;
    bool tap(Vec2 point) override;
    bool pointer_down(Vec2) override { return false; }  // the player looks around
    void step(float dt) override;

private:
    enum class Stage { SETTLES, WAITS, GLANCED, TURNED, GOES, PECKS };

    HiddenPeanut* peanut_ = nullptr;
    Stage stage_ = Stage::SETTLES;
    float clock_s_ = 0.0f, quiet_s_ = 0.0f;
};
