#pragma once

#include <cmath>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/space/space_node.h"
#include "room/footprint.h"
#include "room/inspection_target.h"
#include "room/placement_evaluation.h"
#include "room/placement_rule.h"
#include "room/placing.h"

class CrowAround;
class Inspection;

// Knows what can be moved in the room, where everything stands, and whether a thing may stand at a
// given point. Whoever puts something down asks here first, the player's finger as well as a saved
// layout. It moves nothing.
class PlacementJudge : public SpaceNode, public Placing {
public:
    struct Thing {
        std::string id;  // of its target
        Ref<SpaceNode> node;
        std::shared_ptr<const PlacementRule> rule;
        Box box, hanging_box;        // in its own space, metres; without its stand when it hangs
        Vec3 leaves = Vec3::none();  // the middle of those that hang down from where it stands
        std::optional<PlacementEvaluation> placement;  // where it was last put
        std::optional<PlacementEvaluation> stood;      // before it was put away
        std::optional<Box>
            reserved;                // where it will stand in a moment, while the room is furnished
        bool carries_along = false;  // what rests on it comes along
    };
    struct Obstacle {
        std::string id, anchor_path;
        Box box;             // in the anchor's space
        bool hangs = false;  // from a nail: what stands may touch it, what hangs as well may not
    };

    // Surfaces and obstacles of the room itself.
    void read_room(const std::string& file = "placement/room");
    void add_surface(PlacementSurface surface);  // unless there is one of that id
    // What moves in a way of its own is in the way of things, too. An empty box: no longer.
    void set_obstacle(Obstacle obstacle);
    [[nodiscard]] PlacementSurface* surface(std::string_view id) const;
    [[nodiscard]] bool surface_available(const PlacementSurface& surface) const override;

    // Measures a thing anew; `rule` null: it cannot be moved any more.
    void enroll(const std::string& id, SpaceNode& node, std::shared_ptr<const PlacementRule> rule);
    [[nodiscard]] Thing* thing(std::string_view id);
    [[nodiscard]] const Thing* thing(std::string_view id) const;
    [[nodiscard]] std::deque<Thing>& things() { return things_; }

    struct Question {
        std::string_view id, surface_id;
        Vec2 uv;
        int turns = 0;
        float yaw_offset_deg = NAN;       // as it stands now
        bool own_clearance_only = false;  // what stood there before may stand there again
    };
    [[nodiscard]] PlacementEvaluation evaluate(const Question& question) const;
    // Just where it would stand, whatever is in the way.
    [[nodiscard]] PlacementEvaluation pose_at(const Question& question) const;
    // The same, but a thing that would stand over an edge or in a neighbour, a wall or the crow's
    // own places stands beside them, when there is room within `reach` metres.
    [[nodiscard]] PlacementEvaluation settle(const Question& question, float reach) const;

    // Where a thing stands, without its scale, and the room that it takes there.
    [[nodiscard]] static Transform pose_of(const SpaceNode& node);
    [[nodiscard]] static Transform pose_of(const Thing& thing);
    [[nodiscard]] static Box occupied(const Thing& thing);

    // What stands on a thing's own top, what rests on it in any way, and whether moving it takes
    // all of that along.
    [[nodiscard]] std::vector<Thing*> dependents(const Thing& thing);
    [[nodiscard]] std::vector<Thing*> resting_on(const Thing& thing);
    [[nodiscard]] bool carries(const Thing& thing);

    // The outline of its foot, in its own space. Null: boxes decide.
    struct Feet {
        Box box;  // it was made for
        Footprint polygons;
        float height = 0.0f;  // at which they lie
        // As the thing stands now.
        Transform pose;
        Footprint placed;
        Rect bounds;
    };
    [[nodiscard]] const Feet* feet_of(const Thing& thing) const;
    static bool footprints_on();

    static constexpr float TOUCH_M = 0.0006f;  // shared room that is no collision
    static constexpr float REST_M = 0.012f;    // a bottom so near a top rests on it

protected:
    [[nodiscard]] Node& room() const { return *parent(); }
    [[nodiscard]] CrowAround* crow() const;

private:
    class Trial;
    class Slide;
    struct Body {  // anything that may be in the way
        std::string_view id;
        const SpaceNode* node = nullptr;
        Transform space;  // of its node as it is now
        Transform pose;   // where it stands, or will in a moment
        Box box;          // in its space
        bool reserved = false;
    };

    [[nodiscard]] std::optional<Box> box_of(const Obstacle& obstacle) const;  // none: not there
    // What nothing of this rule may stand in: the crow's blanket, and its perch at the window.
    [[nodiscard]] std::vector<Box> kept_for_crow(const PlacementRule& rule) const;
    [[nodiscard]] static Body body_of(const Thing& thing);
    [[nodiscard]] const Feet* feet_of(const Body& body) const;
    [[nodiscard]] bool on_top_of(const Thing& above, const Thing& below) const;
    [[nodiscard]] static bool side_by_side(const Thing& a, const Thing& b);
    // On a wall: nothing stands a little into it, as things on a table may.
    [[nodiscard]] static bool hangs(const Thing& thing) {
        return thing.placement && thing.placement->hanging;
    }

    std::deque<Thing> things_;  // in the order in which they came
    std::vector<Obstacle> obstacles_;
    mutable std::map<std::string, Feet, std::less<>> feet_;
};
