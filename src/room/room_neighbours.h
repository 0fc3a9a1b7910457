#pragma once

#include <string>

#include "platform/base/vec.h"

// What looking closely at things asks of the features around it. Each may be missing.

// What can be done with the thing in view: water it, make tea, choose a photo.
class CloseUpTool {
public:
    virtual ~CloseUpTool() = default;
    [[nodiscard]] virtual std::string icon() const = 0;  // "water"
    [[nodiscard]] virtual bool spends_drop() const { return false; }
    [[nodiscard]] virtual bool enabled(const std::string& target_id) const = 0;
    [[nodiscard]] virtual int wait_s(const std::string&) const { return 0; }  // until it can
    virtual void run(const std::string& target_id) = 0;
};

// `Gameplay`
class CloseUpHost {
public:
    virtual ~CloseUpHost() = default;
    [[nodiscard]] virtual bool closeup_switch_locked()
        const = 0;  // no leafing during a focus session
    [[nodiscard]] virtual CloseUpTool* tool_for(const std::string& target_id) = 0;  // null: none
};

// `CrowBehavior`
class CrowMover {
public:
    virtual ~CrowMover() = default;
    virtual void send_to(Vec3 point) = 0;
};
