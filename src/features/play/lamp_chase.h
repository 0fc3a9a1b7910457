#pragma once

#include "features/play/blanket_game.h"
#include "platform/base/random.h"

class SpotLight;

// The first light chase: a mirror or a pocket lamp throws a spot that follows the finger slowly.
// Developers still play it beside `LightChase`.
class LampChase final : public BlanketGame {
public:
    using BlanketGame::BlanketGame;

    void begin(const Json&) override;
    void finish() override;
    bool pointer_down(Vec2 point) override;
    void drag(Vec2 point) override;
    void pointer_up(Vec2) override;
    void step(float dt) override;

    enum class State { WATCH, SEARCH, STALK, POUNCE, REACT, TIRED };
    [[nodiscard]] State state() const { return state_; }

private:
    void enter(State state);
    void light(float dt);
    void went_off();
    void get_tired();
    void pounce();
    void caught();

    State state_ = State::WATCH;
    float state_s_ = 0.0f, react_s_ = 0.7f, stalk_s_ = 0.0f, lit_s_ = 0.0f;
    Vec3 spot_ = Vec3::none(), goal_ = Vec3::none();
    bool sunny_ = true, was_on_ = false;
    int catches_ = 0;
    Ref<SpotLight> lamp_;
    Random random_;
};
