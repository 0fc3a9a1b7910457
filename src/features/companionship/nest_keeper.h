#pragma once

#include "features/crow/neighbours.h"
#include "platform/tree/node.h"

struct Household;
class SoftCushion;
class SpaceNode;

// The crow on its cushion: it sinks in, perches, sleeps and gets up again.
class NestKeeper final : public Node, public CrowNest {
public:
    static constexpr const char* SURFACE = "crow.nest.rest";
    static constexpr float SINK_M = 0.035f;

    void bind(Household& gameplay);

    [[nodiscard]] bool occupied() const override;
    [[nodiscard]] bool controls_pose() const override;
    bool prepare_to_leave() override;
    bool sleep() override;
    bool wake() override;
    [[nodiscard]] Phase phase() const override { return phase_; }
    [[nodiscard]] bool available() const override;
    [[nodiscard]] Vec3 rest_point() const override;
    bool request_perch() override;
    void stay_for(float seconds) override { left_s_ = seconds; }
    bool nap(float seconds) override;
    void found_there() override;

    // Whoever plays its own scene on the cushion says what the crow does there.
    void set_phase(Phase phase) { phase_ = phase; }
    void release();

    // Asks before the cushion is moved: the crow steps off first, and then the move begins.
    [[nodiscard]] bool may_be_moved(const std::string& id);

    float belly_up_chance = 0.0f;
    bool carried = false;  // somebody carries the cushion about

protected:
    void process(double dt) override;
    void notice(Notice what) override;

private:
    void enter(Phase phase, float seconds, const char* clip);
    void sink_in();
    void go_on(float dt);
    [[nodiscard]] float best_yaw() const;
    [[nodiscard]] float away_m() const;  // the crow from where it rests

    Household* gameplay_ = nullptr;
    class CrowBehavior* crow_ = nullptr;
    Ref<SoftCushion> prop_;
    Ref<SpaceNode> spot_;
    Phase phase_ = Phase::IDLE;
    float left_s_ = 0.0f;
    bool naps_ = false;  // until `left_s_` has passed, and not for the night
    bool suspended_ = false;
    bool move_waits_ = false;  // until the crow has stepped off
    float move_wait_s_ = 0.0f;
};
