#pragma once

#include <string_view>

#include "platform/base/json.h"
#include "platform/base/vec.h"

// Whom a touch in the room may concern. Each may be missing, and joins `WorldInteractions` itself.

// A feature that answers touches in the room by itself. It stands in the tree and joins with
// `add_direct_handler`.
class DirectHandler {
public:
    virtual ~DirectHandler() = default;
    virtual bool tap(Vec2 /*point*/) { return false; }  // true: nobody after it hears of it
    virtual void begin_pointer(Vec2 /*point*/) {}
    virtual bool drag_pointer(Vec2 /*point*/) { return false; }       // true: the move is its own
    virtual bool end_pointer(bool /*cancelled*/) { return false; }    // true: so was the press
    [[nodiscard]] virtual bool has_pointer() const { return false; }  // while it holds a press
    // ... of something that should also get where the picture ends.
    [[nodiscard]] virtual bool reaches_past_edge() const { return false; }
};

// The camera that follows the crow and comes close to it.
class CrowCamera {
public:
    virtual ~CrowCamera() = default;
    [[nodiscard]] virtual bool following() const = 0;
    [[nodiscard]] virtual bool returning() const = 0;  // glides back to where it was before
    [[nodiscard]] virtual bool pinch_ends_it() const { return true; }
    virtual void start_follow() = 0;
    virtual void exit_follow() = 0;
    virtual void start_close() = 0;
    virtual void pan(Vec2 movement) = 0;
    [[nodiscard]] virtual Vec3 final_eye() const = 0;  // where it will come to rest

    float glide_rate = 0.0f;  // per second, until the next talk; above 0 it replaces the usual pace
};

// The player carries the crow.
class CarryTouch {
public:
    virtual ~CarryTouch() = default;
    [[nodiscard]] virtual bool active() const = 0;
    virtual bool begin(Vec2 point) = 0;
    virtual void drag(Vec2 point) = 0;
    virtual void release() = 0;  // sets it down
    virtual void cancel() = 0;   // puts it back
};

// The lights that wait to be gathered: `Sparkles`, below `Gameplay`.
class SparkleTouch {
public:
    virtual ~SparkleTouch() = default;
    [[nodiscard]] virtual int hit_at(Vec2 point) const = 0;  // -1: none
    virtual bool collect_at(Vec2 point) = 0;
};

// The game that the player has with the crow.
class PlayTouch {
public:
    virtual ~PlayTouch() = default;
    [[nodiscard]] virtual bool active() const = 0;
    virtual bool start(std::string_view game, const Json& options) = 0;
    [[nodiscard]] virtual bool finger_leads() const = 0;  // also beyond the picture's edge
    virtual bool tap(Vec2 point) = 0;
    virtual bool pointer_down(Vec2 point) = 0;  // true: the whole press is the game's
    virtual void drag(Vec2 point) = 0;
    virtual void pointer_up(Vec2 point) = 0;
    virtual void stop() = 0;
};

// A ripe peanut plant comes out when it is pulled.
class HarvestPull {
public:
    virtual ~HarvestPull() = default;
    [[nodiscard]] virtual bool ripe() const = 0;
    virtual void pull() = 0;
};

// What lies over the room.
class RoomChrome {
public:
    virtual ~RoomChrome() = default;
    virtual void toast(std::string_view text) = 0;
    virtual void toggle_chrome() = 0;  // the buttons of the room view
    [[nodiscard]] virtual bool chrome_put_away() const = 0;
    virtual void toggle_follow_bare() = 0;  // those of the follow view
};

// The view out of the window, and the window's own parts.
class WindowTouch {
public:
    virtual ~WindowTouch() = default;
    [[nodiscard]] virtual bool watching_with_crow() const = 0;
    virtual void stop_watching() = 0;
    virtual bool focus_toggle(Vec2 point) = 0;  // opens or closes a part in a focus session
};

// The hour that the player and the crow spend quietly: `CompanionSession`.
class QuietHour {
public:
    virtual ~QuietHour() = default;
    virtual bool request(std::string_view mode) = 0;  // "study" or "relax"; false: not now
    virtual void companion_tap() = 0;                 // two taps on the crow meanwhile
};

// The tea that the player has with the crow: `TeaTime`, below `Gameplay`.
class TeaHost {
public:
    virtual ~TeaHost() = default;
    [[nodiscard]] virtual bool active() const = 0;
    [[nodiscard]] virtual bool can_start() const = 0;
    virtual void start() = 0;
    virtual void leave() = 0;  // the player ends it
};
