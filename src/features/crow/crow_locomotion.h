#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "features/crow/crow_boxes.h"
#include "features/crow/crow_life_settings.h"
#include "platform/tree/node.h"

class CrowAnimator;
class SpaceNode;

// Moves the crow through the room: finds a way round the furniture and plays it as one course of
// clips and places. A move comes back as the tween that plays it, null when it was refused; every
// move ends with `arrived`, also one that found no way.
class CrowLocomotion final : public Node {
public:
    enum class Kind {
        NONE,  // no way
        HOPS,  // a row of small ones
        WALK,  // where hops have no room
        HOP,   // one, up or down a step
        FLY,
        FLY_THROUGH,  // through whatever stands in the way: the last resort
        TURN,
    };
    using Move = std::shared_ptr<Tween>;

    CrowLocomotion() : Node("CrowLocomotion") {}
    void bind(SpaceNode& crow_anchor, CrowAnimator& crow_animator, const CrowLifeSettings& config);

    // While a move plays, a new target waits for its end; the last one counts.
    Move move_to(Vec3 target, Kind preferred = Kind::NONE);
    Move turn_to(Vec3 point);
    Move hop_turn_to(float yaw);               // in little hops on the spot
    void swivel_to(float yaw, float seconds);  // smoothly, and without counting as a move
    // One hop toward something that moves, no farther than a hop goes.
    Move chase_hop(Vec3 target, bool chained = false, float pace = 1.35f);
    // One leap out from under something that comes down on it, its wings folded.
    Move leap_aside(Vec3 target);
    [[nodiscard]] bool may_leap_to(Vec3 target) const { return leap_arc(target).has_value(); }
    bool stop_here();  // true: the crow stands still. Hops and flights go on

    // Another feature poses the crow by hand.
    bool begin_hold();
    void hold_at(Vec3 point);
    void end_hold(Vec3 point);
    void restore_pose(Vec3 point, float yaw);

    [[nodiscard]] Kind choose_kind(Vec3 start, Vec3 end, bool through = true) const;
    [[nodiscard]] bool route_clear(Vec3 start, Vec3 end, bool airborne = false,
                                   float arc_height = -1.0f) const;
    [[nodiscard]] bool spot_clear(Vec3 point) const;
    [[nodiscard]] float seconds(std::string_view clip) const;

    [[nodiscard]] CrowBoxes boxes() const;
    [[nodiscard]] Box standing_bounds(Vec3 point) const { return boxes().standing(point); }
    [[nodiscard]] Box feet_bounds(Vec3 point) const { return boxes().feet(point); }
    [[nodiscard]] Box stand_bounds(Vec3 point) const {
        return CrowBoxes::STAND_BY_FEET.get() ? feet_bounds(point) : standing_bounds(point);
    }
    [[nodiscard]] float hop_stride() const;
    static bool through_allowed();
    static bool is_through(Kind kind) { return kind == Kind::FLY_THROUGH; }

    [[nodiscard]] bool moving() const { return held || active || pending; }
    [[nodiscard]] bool flying() const {
        return active && (kind == Kind::FLY || kind == Kind::FLY_THROUGH);
    }

    bool active = false;
    bool held = false;
    std::optional<Vec3> pending;  // where it goes next
    Vec3 destination;
    Kind kind = Kind::NONE;  // of the last move

    Signal<Vec3> arrived;

protected:
    void notice(Notice what) override;

private:
    struct Way {
        Kind kind = Kind::NONE;
        Vec3 bow;  // of a flight
    };
    // Underway: folded near both ends. Landing: there it may also touch what it will stand close
    // to.
    enum class Wings { FOLDED, OPEN, OPEN_UNDERWAY, LANDING };

    [[nodiscard]] Way find_way(Vec3 start, Vec3 end, bool through) const;
    [[nodiscard]] std::optional<Vec3> find_bow(Vec3 start, Vec3 end) const;
    [[nodiscard]] bool clear(Vec3 start, Vec3 end, Wings wings, Vec3 bow) const;

    [[nodiscard]] Move begin();
    void get_up(Tween& move);
    float turn_toward(Tween& move, Vec3 target, float aside);  // its yaw then
    void walk(Tween& move, Vec3 from, Vec3 to);
    void hops(Tween& move, Vec3 from, Vec3 to);
    void hop(Tween& move, Vec3 from, Vec3 to, std::string_view clip, bool goes_on,
             float least_height = 0.0f);
    Move hop_once(Vec3 to, bool chained, float pace, float height = 0.0f);
    [[nodiscard]] std::optional<float> leap_arc(Vec3 target) const;  // over what stands there
    void fly(Tween& move, Vec3 from, Vec3 to, Vec3 bow, float yaw);
    void finish(Tween& move, Vec3 at);
    void serve_pending();

    void add_clip(Tween& move, std::string_view clip, float speed = 1.0f, bool cut = false);
    void add_way(Tween& move, float seconds, Vec3 from, Vec3 to, float arc_m = 0.0f);
    void add_turn(Tween& move, float seconds, float from, float by);
    void rotate(float by, float seconds);

    [[nodiscard]] Vec3 here() const;
    [[nodiscard]] float yaw() const;
    [[nodiscard]] Vec3 scale() const;
    [[nodiscard]] bool chains_hops() const;
    [[nodiscard]] float event_s(std::string_view clip, std::string_view event,
                                float otherwise) const;

    Ref<SpaceNode> anchor_;
    Ref<CrowAnimator> animator_;
    CrowLifeSettings config_;
    Move move_, swivel_;
    Vec3 ground_;  // of a turn: where its little hops begin and end
};
