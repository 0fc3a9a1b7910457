#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "platform/base/vec.h"

class Camera;
class CrowBehavior;

// The parts of the crow that a finger can mean, each with how the crow answers.
struct CrowZone {
    std::string_view name, bone;
    Vec3 offset;                            // from the bone, in the crow's own space
    std::array<std::string_view, 2> small;  // the first also when it has had enough of it
    std::string_view big;                   // to many taps in a row; none: never

    [[nodiscard]] int small_count() const { return small[1].empty() ? 1 : 2; }

    static const std::array<CrowZone, 10> ALL;
    static const CrowZone& named(std::string_view name);
    static bool is_big(std::string_view clip);

    // Where it is in the world now; nothing without a skeleton.
    [[nodiscard]] std::optional<Vec3> place(const CrowBehavior& crow) const;
    // The zone whose middle is nearest on the screen.
    static const CrowZone& at(const CrowBehavior& crow, const Camera& camera, Vec2 point);
    // How its feathers lie on the screen, from head to tail.
    static Vec2 grain(const CrowBehavior& crow, const Camera& camera);
};
