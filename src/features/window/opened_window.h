#pragma once

#include <array>

#include "platform/tree/signal.h"

// The window that opens: first of the group `mossglade_window`.
class OpenedWindow {
public:
    virtual ~OpenedWindow() = default;
    [[nodiscard]] virtual float open_amount() const = 0;            // of the wider sash, 0 to 1
    [[nodiscard]] virtual std::array<float, 2> part_open() const {  // left, right
        return {open_amount(), open_amount()};
    }
    Signal<float> open_changed;
};
