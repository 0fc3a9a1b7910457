#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "platform/base/box.h"
#include "platform/base/json.h"
#include "platform/tree/node.h"
#include "room/placement.h"

struct Household;

// Gives everything that the player has not placed yet its first place, by the same rules that hold
// for the player's finger: first what the room was composed with, then what looks for a place of
// its own. Nothing is saved here.
class RoomDefaults final : public Node {
public:
    void bind(Household& gameplay);
    void install();

    // Where the room was composed with it, for what has been put away since; it may be taken.
    [[nodiscard]] std::optional<PlacementEvaluation> first_place(
        const PlacementJudge::Thing& thing) const;
    // The room that it takes there; empty for what came later.
    [[nodiscard]] Box composed_box(const PlacementJudge::Thing& thing) const;

    enum class Outcome {
        KEPT,     // the player has placed it, or it belongs to an older room
        APPLIED,  // where it can be seen from the seat
        ASIDE,    // elsewhere
        NO_PLACE,
    };
    [[nodiscard]] const std::map<std::string, Outcome, std::less<>>& results() const {
        return results_;
    }

    // Whether a box lies wholly within the first look into the room.
    [[nodiscard]] bool visible_at_start(const Box& box) const;
    // Whether it leaves the blanket its surroundings, and the view out of the window free.
    [[nodiscard]] bool respects_space(const Box& box, const PlacementRule& rule) const;

private:
    using Thing = PlacementJudge::Thing;

    void reserve_saved(const Json& saved);
    Outcome place(Thing& thing, const Json& entry);
    Outcome find_place(Thing& thing, const Json& entry);
    bool put_as_composed(Thing& thing, std::string_view surface);
    [[nodiscard]] PlacementEvaluation composed_at(const Thing& thing, const Transform& pose,
                                                  const PlacementSurface& surface,
                                                  float inward_m = 0.0f) const;
    Outcome search(Thing& thing, const Json& group, float yaw_deg);
    [[nodiscard]] bool covered(const Thing& thing, const Box& box) const;

    Household* gameplay_ = nullptr;
    Json spec_;
    std::map<std::string, Transform, std::less<>> composed_;  // where the room was composed with it
    std::map<std::string, Outcome, std::less<>> results_;
    std::set<std::string, std::less<>> left_out_;  // hidden, for want of a place
    std::string why_not_;                          // the last thing could not stand as composed
    bool in_sight_ = false;                        // the thing must not stand behind another one
};
