#pragma once

#include <string_view>
#include <vector>

#include "platform/base/vec.h"
#include "platform/tree/node.h"

struct Household;
class HookMark;

// The developers' page "拍摄": for filming, the crow sits at the window with its back to the room,
// only breathes, and neither leaves nor talks until somebody taps it or begins something else.
class ShootDev final : public Node {
public:
    static constexpr std::string_view OWNER = "shoot";

    enum class Phase { OFF, WALK, TURN, SIT, HOLD, NEST, NEST_HOLD };

    void bind(Household& gameplay);
    bool start_shooting();
    void stop();
    [[nodiscard]] Phase phase() const { return phase_; }
    [[nodiscard]] bool holding() const {
        return phase_ == Phase::HOLD || phase_ == Phase::NEST_HOLD;
    }

protected:
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    void enter(Phase phase);
    void keep_mark_away();
    void walk_to_sill();
    void sit_still(std::string_view clip, std::string_view otherwise);
    void hold_nest();
    [[nodiscard]] bool nest_on_sill() const;
    [[nodiscard]] bool taken_over() const;

    Household* game_ = nullptr;
    Phase phase_ = Phase::OFF;
    float phase_s_ = 0.0f;
    Vec3 out_;  // what it looks at
    std::vector<Vec3> legs_;
    Ref<HookMark> mark_;
};
