#pragma once

#include <string>
#include <string_view>

#include "platform/base/vec.h"
#include "platform/tree/signal.h"

// What the crow's life asks of the features around it. Each may be missing.

// The cushion on which it perches and sleeps. It tells the crow of itself.
class CrowNest {
public:
    virtual ~CrowNest() = default;
    [[nodiscard]] virtual bool occupied() const = 0;
    [[nodiscard]] virtual bool controls_pose() const = 0;
    virtual bool prepare_to_leave() = 0;  // true: it may go now
    virtual bool sleep() = 0;
    virtual bool wake() = 0;

    enum class Phase { IDLE, SETTLING, PERCHING, SLEEPING, RISING, STANDING };
    [[nodiscard]] virtual Phase phase() const = 0;
    [[nodiscard]] virtual bool available() const = 0;   // it stands there, and nobody moves it
    [[nodiscard]] virtual Vec3 rest_point() const = 0;  // where the crow sits
    virtual bool request_perch() = 0;                   // sends the crow there
    virtual void stay_for(float seconds) = 0;           // the perching that runs
    virtual bool nap(float seconds) = 0;                // on its back, and then it sits up again
    virtual void found_there() = 0;                     // it sits there when the room opens
};

// The cushion itself. Its child `CrowSpot` is where the crow rests.
class RestingCushion {
public:
    virtual ~RestingCushion() = default;
    [[nodiscard]] virtual bool occupied() const = 0;
    virtual void set_occupied(bool occupied) = 0;
    virtual void pat() = 0;
    Signal<bool> occupancy_changed;
};

// A toy that the crow can set going.
class CrowToy {
public:
    virtual ~CrowToy() = default;
    virtual bool crow_use() = 0;  // false: it had no effect
};

// `CrowTend`, below the brain: the crow at its places of work and rest.
class LongStays {
public:
    virtual ~LongStays() = default;
    // Begins, resumes or refuses a stay. A station that is named is preferred.
    virtual bool start(std::string_view wanted = "") = 0;
    [[nodiscard]] virtual bool resumable() const = 0;
    [[nodiscard]] virtual bool wants_suggested() const = 0;
    virtual void did_small() = 0;  // the crow has done something small in between
    // The stay that it is in, and back into the middle of it when the app opens again; "" is
    // wherever its day has taken it. False: it stays where it is.
    [[nodiscard]] virtual std::string stays_at() const = 0;
    virtual bool find_at(const std::string& station) = 0;
    virtual void set_calm(bool calm) = 0;
    [[nodiscard]] virtual std::string account() const = 0;  // for developers: what it is at
};
