#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "room/placement_judge.h"

class CrowBehavior;

// One straight pull: the crow stands with its back to the way and holds the thing's rim.
struct HaulPull {
    Vec3 from, to;  // of the thing
    Vec3 way;       // level, of length 1
    Vec3 grip, stand;
    Vec3 near;  // where it has room beside the thing, before it takes hold
    Vec3 back;  // ... and for its wings
    float length = 0.0f;
};

// Finds how the crow can drag a thing over the desk to a place, or to one near it. It thinks a
// little in each frame: a full room must not hitch.
class HaulPlan {
public:
    static constexpr const char* SURFACE = "desk";
    static constexpr int WORK_A_FRAME = 100;  // places tried, for crow and thing together

    HaulPlan(const Node& world, const CrowBehavior& crow, const PlacementJudge& placement,
             std::string id, Vec2 uv);

    bool think(int work = WORK_A_FRAME);  // true: it has come to an end

    [[nodiscard]] bool found() const { return !pulls.empty(); }
    std::vector<HaulPull> pulls;  // one, or two round a corner
    PlacementEvaluation goal;
    std::string refusal;  // for the player; only when nothing was found
    bool already_there = false;
    // For whoever looks for the reason: how often a pull failed at the desk's edge, for want of
    // room for the wings, or because this was in the way of the crow or the thing.
    std::map<std::string, int> failures;

private:
    enum class Stage { PLACE, STRAIGHT, CORNER, DONE };

    void try_place();
    void try_corner();
    void next_place();
    [[nodiscard]] std::optional<HaulPull> pull(Vec3 from, Vec3 to);
    [[nodiscard]] PlacementEvaluation thing_at(Vec2 uv);
    [[nodiscard]] bool on_desk(Vec3 point, float margin) const;
    [[nodiscard]] const Node* in_the_way(const Box& box);
    std::nullopt_t fail(const std::string& why);
    [[nodiscard]] Box thing_box(Vec3 at) const;
    [[nodiscard]] Vec2 place_uv(int index) const;

    const Node& world_;
    const CrowBehavior& crow_;
    const PlacementJudge& placement_;
    std::string id_;
    Vec2 uv_;
    const PlacementJudge::Thing* thing_;
    const PlacementSurface* desk_;
    PlacementSurface::Frame frame_;
    Vec3 from_, target_;
    Stage stage_ = Stage::PLACE;
    int place_ = 0, corner_ = 0;
    int work_ = 0;
    std::vector<HaulPull> best_;
    float best_length_ = 0.0f;
};
