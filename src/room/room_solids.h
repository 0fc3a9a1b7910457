#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "platform/space/visual.h"

// What is in the way: the visible furniture as boxes that follow its form, so that one may pass
// under a lampshade and through an open window, but not through the shade or the sash.
class RoomSolids final : public Node {
public:
    // A thing is a member of this group with the meshes below it, other members' apart.
    static constexpr const char* GROUP = "room_thing";

    struct Solid {
        Box box;    // in the world
        int thing;  // its place in `things`
    };

    RoomSolids() : Node("RoomSolids") {}

    // The first who asks before this waits until all of a new room is measured.
    [[nodiscard]] bool measured() const { return known_; }
    // As they stand in this frame. Both lists last until the next one.
    const std::vector<Solid>& solids();
    const std::vector<Ref<SpaceNode>>& things();
    // Whether anything is on the straight way, or nearer to it than `air_m`.
    [[nodiscard]] bool between(Vec3 from, Vec3 to, float air_m = 0.0f);
    void look_again() { listed_ = measured_ = UINT64_MAX; }  // something moved within the frame

protected:
    void process(double dt) override;

private:
    struct Shape {
        std::uint64_t revision = 0;
        std::vector<float> shapes;
        std::vector<Box> boxes;  // in the mesh's own space
    };

    bool measure_next(const Node& node);  // false when all below it is known
    void add_below(const Node& node, int thing);
    const std::vector<Box>& boxes_of(const MeshNode& mesh);

    bool known_ = false;
    std::vector<Ref<SpaceNode>> things_;
    std::vector<Solid> solids_;
    std::map<std::uint64_t, Shape> shapes_;                      // by mesh
    std::uint64_t listed_ = UINT64_MAX, measured_ = UINT64_MAX;  // frames
};
