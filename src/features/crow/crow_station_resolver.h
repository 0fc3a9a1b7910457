#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "features/crow/crow_station.h"
#include "platform/base/box.h"
#include "platform/space/space_node.h"

class CrowBehavior;
class Inspection;

// Where a large book finds room on the desk, lying between the crow and the player.
struct BookPlace {
    bool valid = false;
    Vec3 point;     // its middle
    Vec3 facing;    // level, from the book toward the player
    Vec3 seat;      // a point on its pages
    Vec3 approach;  // where the crow stands to call it
};

// A station in the room as it is arranged now.
struct StationSpot {
    bool valid = false;
    std::string prop_id;
    Ref<SpaceNode> prop;
    Transform pose;  // of the prop: tells later whether it was moved
    CrowStation::Kind kind = CrowStation::Kind::STAND;
    Vec3 stand, look, contact;
    Vec3 face = Vec3::none();  // where its body turns on arrival, if not to `look`
    bool near = false;         // it can touch the thing
    bool standing = false;     // the seat is made for standing
    BookPlace book;
};

// Finds places and ways for the crow round the furniture, as the room stands now. Nothing is kept.
class StationResolver {
public:
    static constexpr float PROP_HIDDEN_LIMIT = 0.6f;
    static constexpr float FIT_LIFT_M = 0.0055f;  // of a foot above what it stands on

    StationResolver(const Node& world, CrowBehavior& actor) : world_(world), actor_(actor) {}

    [[nodiscard]] StationSpot resolve(const CrowStation& station) const;
    [[nodiscard]] StationSpot resolve_prop(const CrowStation& station, std::string_view id,
                                           SpaceNode& node) const;

    // Ways. A leg is one straight move; the last point is the goal, no points mean no way.
    using Leg = std::function<bool(Vec3 from, Vec3 to)>;
    [[nodiscard]] std::vector<Vec3> legs(Vec3 from, Vec3 to, const Leg& ok) const;
    [[nodiscard]] std::vector<Vec3> legs(Vec3 from, Vec3 to) const;  // whatever the crow can do
    [[nodiscard]] bool one_way(Vec3 from, Vec3 to) const;
    [[nodiscard]] bool reachable(Vec3 from, Vec3 to) const;  // and back home
    [[nodiscard]] bool trapped(Vec3 here) const;
    [[nodiscard]] Vec3 escape(Vec3 here) const;  // `Vec3::none()`: there is none
    // Where the crow could stand beside a thing without hiding it from the player, the places where
    // both are seen best first.
    [[nodiscard]] std::vector<Vec3> beside(std::string_view id, const SpaceNode& node) const;

    // Things.
    [[nodiscard]] static Vec3 face_of(const StationSpot& spot);
    [[nodiscard]] SpaceNode* prop_node(std::string_view id) const;  // null: not there or hidden
    [[nodiscard]] static SpaceNode* anchor(const SpaceNode& node, std::string_view name);
    [[nodiscard]] Box bounds(std::string_view id, const SpaceNode& node) const;
    [[nodiscard]] std::string support_of(const Box& box) const;  // a level surface, or ""

    // What the player sees from the seat.
    [[nodiscard]] Vec3 viewer() const;
    [[nodiscard]] float prop_hidden(std::string_view id, const SpaceNode& node) const;  // 0 to 1
    [[nodiscard]] float hidden(Vec3 stand) const;  // of a crow that stands there

    struct SillPoints {
        Vec3 stand, view, face;
    };
    [[nodiscard]] static SillPoints sill_points();

    [[nodiscard]] BookPlace book_place() const;

private:
    [[nodiscard]] StationSpot resolve_seat(const CrowStation& station) const;
    [[nodiscard]] StationSpot resolve_summon() const;
    [[nodiscard]] StationSpot resolve_sill() const;
    [[nodiscard]] StationSpot beside(StationSpot spot, const SpaceNode& node, const Box& box,
                                     std::string_view surface) const;
    [[nodiscard]] StationSpot on_top(StationSpot spot, const Box& box,
                                     std::string_view surface) const;

    [[nodiscard]] std::vector<Vec3> clean_legs(Vec3 from, Vec3 to, const Leg& ok) const;
    [[nodiscard]] bool can_go(Vec3 from, Vec3 to, bool through = true) const;
    [[nodiscard]] Vec3 spot_at(std::string_view id) const;
    [[nodiscard]] bool fits(Vec3 point) const;
    [[nodiscard]] Vec3 landing(std::string_view surface, Vec3 point) const;
    [[nodiscard]] BookPlace book_at(Vec3 centre) const;
    [[nodiscard]] float share_hidden(const std::vector<Vec3>& points, const Node* but) const;
    [[nodiscard]] Inspection* inspection() const;

    const Node& world_;
    CrowBehavior& actor_;
};
