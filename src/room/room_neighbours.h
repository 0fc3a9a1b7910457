#pragma once

#include "platform/base/vec.h"

// What looking closely at things asks of the features around it. Each may be missing.

// `Gameplay`
class CloseUpHost {
public:
    virtual ~CloseUpHost() = default;
    // No leafing during a focus session.
    [[nodiscard]] virtual bool closeup_switch_locked() const = 0;
    // At the first meeting only what the player has opened is left again, not the crow.
    [[nodiscard]] virtual bool holds_view() const { return false; }
};

// `CrowBehavior`
class CrowMover {
public:
    virtual ~CrowMover() = default;
    virtual void send_to(Vec3 point) = 0;
};
