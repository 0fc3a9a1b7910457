#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/tree/node.h"

class GameSession;

// Tells a phone from everything else, and how the screen may turn: a phone is held upright until
// the player has met the crow.
class DisplayContext final : public Node {
public:
    enum class Policy { NONE, PORTRAIT, SENSOR, SENSOR_LANDSCAPE };
    static const char* name_of(Policy policy);

    DisplayContext() : Node("DisplayContext") {}

    static bool phone_device();
    static Policy policy_for(bool is_phone, bool meeting_pending);
    static void set_policy(Policy policy);
    // For the boot screen, before there is a profile to ask.
    static void apply_at_boot(bool fresh_start = false);

    bool phone = false;
    Policy policy = Policy::NONE;  // stays so where the system does not turn the screen
    bool meeting_pending = false;
    bool startup_complete = false;

    Signal<> initialized;

protected:
    void entered() override;

private:
    void apply_orientation();
    void follow_meeting();
    void refresh_meeting();
    [[nodiscard]] bool meeting_still_to_come() const;
    [[nodiscard]] GameSession* session() const;
};
