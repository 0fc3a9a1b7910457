#pragma once

#include "platform/base/vec.h"

// What the gesture router hands the room's gestures to, and asks first, beside `Placing`.
// `Gameplay` and `Inspection` offer these; each may be missing.

class RoomGestures {
public:
    virtual ~RoomGestures() = default;
    // True: it took the tap, the move, the release.
    virtual bool handle_tap(Vec2 point) = 0;
    virtual void begin_pointer(Vec2 point) = 0;
    virtual bool drag_pointer(Vec2 point) = 0;
    virtual bool end_pointer(bool cancelled = false, Vec2 last = Vec2::none()) = 0;
    virtual void pinch() = 0;
    virtual void cancel() = 0;
};

class RoomGesturesHost {
public:
    virtual ~RoomGesturesHost() = default;
    [[nodiscard]] virtual RoomGestures* room_gestures() = 0;  // null until the room is ready
    // The player's finger holds something that should reach beyond the picture's edge.
    [[nodiscard]] virtual bool drags_past_edge() const = 0;
};

class TapTarget {
public:
    virtual ~TapTarget() = default;
    virtual void tap_screen(Vec2 point) = 0;
};
