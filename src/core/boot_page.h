#pragma once

#include "platform/base/vec.h"

// The page that covers the app's opening. While one stands in its group, the player has not seen
// the room yet.
class BootPage {
public:
    static constexpr const char* GROUP = "boot_page";

    virtual ~BootPage() = default;
    [[nodiscard]] virtual bool revealed() const = 0;  // its animation has ended
    virtual void stand_at(Vec2 middle) = 0;           // of the tin, on the screen
};
