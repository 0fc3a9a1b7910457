#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/tree/signal.h"

// Who may drive the crow. A feature claims it before it begins and releases it at its end; the
// claim of the highest priority holds the crow, of equal ones the earliest.
class CrowClaims {
public:
    enum class Kind {
        OBSERVE,  // the crow watches something
        STAGED,   // a feature plays a scene with it
        MOVE,     // a developer poses it
    };
    static constexpr int PRIORITY_OBSERVE = 10, PRIORITY_STAGED = 30, PRIORITY_PLAY = 40;

    // Refused while another owner has the same priority or a higher one, unless forced.
    bool claim(std::string_view owner, int priority, Kind kind = Kind::OBSERVE, bool force = false);
    void release(std::string_view owner);
    void release_kind(Kind kind);

    [[nodiscard]] std::string holder() const;  // "": nobody
    [[nodiscard]] bool holds(std::string_view owner) const;
    [[nodiscard]] bool held_by_other(std::string_view owner) const;
    [[nodiscard]] bool held_by_other(std::string_view owner, Kind kind) const;
    [[nodiscard]] bool claimed_kind(Kind kind) const;

    Signal<const std::string&> claims_changed;  // who holds the crow now

private:
    struct Claim {
        std::string owner;
        int priority;
        Kind kind;
    };
    std::vector<Claim> claims_;  // as they came
};
