#pragma once

#include <string>

#include "features/play/blanket_game.h"
#include "platform/base/random.h"

class LightSpot;
class SpotLight;

struct LightChaseTuning {
    float near_m = 0.13f, catch_m = 0.05f, on_crow_m = 0.04f;
    float wild_mps = 0.6f, wild_s = 2.0f;     // too fast for too long: it sits down and watches
    float still_mps = 0.02f, still_s = 3.0f;  // so still that a wing can cover it
    float linger_s = 3.0f;                    // of the spot, after the finger
    float tired_s = 68.0f;
};

// The player throws a spot of light onto the blanket and the crow stalks it, hops after it, lands
// on it and looks under its foot. It has had enough after a minute.
class LightChase final : public BlanketGame {
public:
    using BlanketGame::BlanketGame;

    void begin(const Json&) override;
    void finish() override;
    bool pointer_down(Vec2 point) override;
    void drag(Vec2 point) override;
    void pointer_up(Vec2) override;
    void step(float dt) override;
    [[nodiscard]] bool finger_leads() const override { return finger; }

    enum class State { WATCH, SEARCH, CHASE, STALK, POUNCE, REACT, COVER, SPIN, SIT, TIRED };
    [[nodiscard]] State state() const { return state_; }
    bool finger = false;  // holds the spot

    Signal<const std::string&>
        spot_event;  // "catch", "miss", "cover", "spin", "give_up", "spot_off"

private:
    void enter(State state);
    void follow_spot(float dt);
    void spot_went_off();
    void get_tired();
    void decide(float far, bool arrived);
    void chase_after();
    void stalk();
    void pounce();
    void caught();
    void light_the_crow(float far);

    LightChaseTuning tuning_;
    State state_ = State::WATCH;
    float state_s_ = 0.0f;
    Vec3 spot_ = Vec3::none(), goal_ = Vec3::none(), last_spot_ = Vec3::none();
    float linger_left_s_ = 0.0f, lit_s_ = 0.0f;
    float speed_ = 0.0f, wild_for_s_ = 0.0f, still_for_s_ = 0.0f;
    float cooldown_s_ = 0.0f, stalk_s_ = 0.0f, last_far_ = 1000.0f;
    bool was_on_ = false, chained_ = false, touched_ = false;
    int catches_ = 0;
    Ref<LightSpot> light_;
    Ref<SpotLight> on_crow_;
    Random random_;
};
