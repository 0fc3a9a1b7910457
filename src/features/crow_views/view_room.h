#pragma once

#include <functional>

#include "platform/base/box.h"

class Node;

// Where an eye may be that looks at the crow: inside the walls, outside every thing, and with
// nothing before the lens. What stands behind that may hide a little: a leaf in the foreground is
// lovely, a leaf on the lens is not.
struct ViewRoom {
    static constexpr Box WALLS{{-1.7f, 0.78f, -0.7f}, {1.7f, 3.05f, 2.12f}};

    // `world` is the room, `aim` what the eye looks at.
    [[nodiscard]] static bool free(const Node& world, Vec3 eye, Vec3 aim);

    // The same for an eye that may leave the room.
    [[nodiscard]] static bool sees(const Node& world, Vec3 eye, Vec3 aim);

    static constexpr int LITTLE = 2;  // places of the crow's body, out of five
    struct Search {
        int but = LITTLE;
        float most_deg = 105.0f;  // either way
    };

    // Whether a crow of this scale that stands at `crow` is seen from there, all but so much.
    [[nodiscard]] static bool shows_crow(const Node& world, Vec3 eye, Vec3 crow, float scale,
                                         int but = LITTLE);
    // Whether a thing behind it ends right above its head, as if it grew there.
    [[nodiscard]] static bool crowned(const Node& world, Vec3 eye, Vec3 crow, float scale);
    // The way round the crow nearest to `yaw` from which it is seen; `yaw` itself when there is
    // none. 0 is straight in front.
    [[nodiscard]] static float clear_yaw(const Node& world, Vec3 crow, float scale, float yaw,
                                         const std::function<Vec3(float yaw)>& eye_at,
                                         const Search& search);
};
