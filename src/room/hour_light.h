#pragma once

#include <string>

#include "platform/space/environment.h"
#include "platform/space/light.h"
#include "platform/space/space_node.h"

enum class RoomHour { GOLDEN, MORNING, NIGHT };

// All light in and outside the room as it falls at one hour, lamps, sashes and flames included.
// It looks for them among its siblings and below.
class HourLight final : public SpaceNode {
public:
    explicit HourLight(RoomHour hour = RoomHour::GOLDEN);

    void set_hour(RoomHour hour);
    [[nodiscard]] RoomHour hour() const { return hour_; }
    // All that lies beyond the window then.
    [[nodiscard]] static std::string outside_model(RoomHour hour);

protected:
    void ready() override { set_hour(hour_); }

private:
    void dress(Node& room);

    RoomHour hour_;
    EnvironmentNode* environment_;
    SunLight* sun_;
    PointLight* bounce_;  // the sunlit desk throws its colour back at the fronts of things
    SpaceNode* evening_;  // lights that burn only then
};
