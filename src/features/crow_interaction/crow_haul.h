#pragma once

#include <deque>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "features/crow_interaction/haul_plan.h"
#include "platform/tree/signal.h"
#include "room/touch.h"

struct Household;
class Placement;
class SoftBeanbag;

// The crow drags its cushion or the beanbag over the desk: it walks up, bites the rim and pulls
// backwards, step by step. Whatever interrupts it, the thing ends where it may stand.
class CrowHaul final : public Node, public DirectHandler {
public:
    static constexpr std::string_view OWNER = "crow_haul";
    static constexpr int CLAIM = 35, PRIORITY = 110;  // the latter among those that answer touches

    struct Place {  // on the desk, known by name
        std::string_view id, title, name;
        Vec2 at;  // x and z in the room
    };
    [[nodiscard]] static std::span<const Place> places();

    void bind(Household& gameplay);

    [[nodiscard]] bool active() const { return phase_ != Phase::NONE; }
    // Both return why not, or nothing: the crow thinks about the way, and then `finished` tells.
    std::string go(const std::string& id, std::string_view where);  // a named place, or "sun"
    std::string go_uv(const std::string& id, Vec2 uv);
    void cancel();
    void ask_to_wait() { asked_ = phase_ == Phase::PULL; }
    [[nodiscard]] const std::string& last_reason() const { return reason_; }
    float stride = 1.0f;  // developers may hurry it; its feet slide then

    bool tap(Vec2 point) override;
    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2) override { return touched_; }
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return touched_; }

    Signal<const std::string&> started, asked_to_wait;
    Signal<const std::string&, bool> finished;  // id; true: it stands somewhere else now

protected:
    void process(double dt) override;

private:
    enum class Phase { NONE, PLAN, APPROACH, TURN, LATCH, PULL, WAIT, SETTLE };
    struct Goal {
        std::string name;
        Vec2 uv;
    };
    [[nodiscard]] std::string why_not() const;
    std::string start(const std::string& id, std::deque<Goal> goals);
    void think_of_next_goal();
    void refuse(const std::string& why);
    void note(const std::string& what) const;  // for whoever looks for the reason
    [[nodiscard]] bool interrupted() const;
    [[nodiscard]] Vec2 uv_of(Vec3 point) const;
    [[nodiscard]] std::optional<Vec3> sun() const;
    [[nodiscard]] bool on_crow(Vec2 point) const;
    [[nodiscard]] const HaulPull& pull() const { return plan_->pulls[leg_]; }
    [[nodiscard]] std::vector<Vec3> way_to(Vec3 place) const;
    [[nodiscard]] float travelled_at(float clip_s) const;
    [[nodiscard]] SoftBeanbag* beanbag() const;

    void plan();
    void begin_leg();
    void approach(float dt);
    void turn(float dt);
    void latch(float dt);
    void drag();
    void wait(float dt);
    void settle(float dt);
    void end(bool done, const std::string& why = {});
    bool put_down(bool done);

    Household* gameplay_ = nullptr;
    class CrowBehavior* crow_ = nullptr;
    Placement* placement_ = nullptr;

    Phase phase_ = Phase::NONE;
    std::string id_, reason_;
    Ref<SpaceNode> thing_;
    Transform before_;        // of the thing
    std::deque<Goal> goals_;  // the first that it finds a way to
    bool to_sun_ = false;
    std::optional<HaulPlan> plan_;
    std::size_t leg_ = 0;
    std::vector<Vec3> route_;
    float clock_s_ = 0.0f;  // since it began
    float left_s_ = 0.0f, drop_s_ = 0.0f, settle_s_ = 0.0f;
    float pulled_m_ = 0.0f, clip_s_ = 0.0f;
    Vec3 bitten_from_, latched_from_;
    bool asked_ = false, touched_ = false;
    float tap_left_s_ = 0.0f;
};
