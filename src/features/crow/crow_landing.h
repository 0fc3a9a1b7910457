#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "platform/base/json.h"
#include "platform/base/vec.h"

class CrowBehavior;
class Node;
class Placing;

// Where the crow may stand, and where on the room's surfaces it may be set down. Nothing is kept:
// furniture that has just moved counts at once.
struct CrowLanding {
    bool valid = false;
    Vec3 point;  // where it stands
    std::string surface_id;
    Vec2 uv;           // metres on the surface
    bool hit = false;  // of `probe`: there was a surface, if perhaps no room on it

    static constexpr const char* ID = "user.placed";  // the spot where the player has set it down

    [[nodiscard]] static const Placing* surfaces(const Node& world);  // null: none
    [[nodiscard]] static bool clear(const Node& world, const CrowBehavior& actor, Vec3 point);
    [[nodiscard]] static CrowLanding candidate(const Node& world, const CrowBehavior& actor,
                                               std::string_view surface_id, Vec2 uv);
    // Decides on the nearest surface under the finger, even when the crow finds no room there.
    [[nodiscard]] static CrowLanding probe(const Node& world, const CrowBehavior& actor,
                                           Vec2 screen);
    // The same straight below a point of the room.
    [[nodiscard]] static CrowLanding below(const Node& world, const CrowBehavior& actor,
                                           Vec3 point);
    [[nodiscard]] static CrowLanding from_screen(const Node& world, const CrowBehavior& actor,
                                                 Vec2 screen);
    // The free place nearest to what `probe` found, to which the crow gets.
    [[nodiscard]] static CrowLanding nearest_valid(const Node& world, const CrowBehavior& actor,
                                                   const CrowLanding& found, float reach = 0.6f,
                                                   const std::function<bool(Vec3)>& gets_to = {});
    [[nodiscard]] static CrowLanding saved(const Node& world, const CrowBehavior& actor,
                                           const Json& crow_state);
    // Puts the spot `ID` at a valid landing.
    static void register_spot(Node& world, const CrowBehavior& actor, const CrowLanding& landing);

    // A thing that carries a resting place does not block a crow that stands well inside it.
    [[nodiscard]] static bool owns_safe_bay(const Node& world, const CrowBehavior& actor,
                                            const Node* owner, Vec3 point);
};
