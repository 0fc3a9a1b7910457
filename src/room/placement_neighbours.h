#pragma once

#include <string>
#include <string_view>

#include "platform/base/box.h"
#include "platform/base/json.h"

// Whom `Placement` asks. Each may be missing.

// `CrowBehavior`, when something is put where the crow stands
class CrowAround {
public:
    virtual ~CrowAround() = default;
    [[nodiscard]] virtual bool in_room() const = 0;
    [[nodiscard]] virtual bool keeps_its_place() const = 0;  // it sleeps, talks or is in a game
    [[nodiscard]] virtual bool on_its_way() const = 0;
    [[nodiscard]] virtual Vec3 place() const = 0;
    [[nodiscard]] virtual Vec3 destination() const = 0;  // its place when it rests
    [[nodiscard]] virtual Box body_at(Vec3 point) const = 0;
    [[nodiscard]] virtual bool may_stand(Vec3 point) const = 0;
    [[nodiscard]] virtual bool may_hop_to(Vec3 point) const = 0;  // in one leap, from where it is
    virtual void step_aside(Vec3 point) = 0;
};

// Who knows what belongs to the player
class PlacementHost {
public:
    static constexpr const char* NODE = "Gameplay/RoomThings";

    virtual ~PlacementHost() = default;
    [[nodiscard]] virtual bool shows_item(const std::string& catalog_id) const = 0;
    // Saves the whole layout; `id` is what has just been put down, or empty.
    virtual bool commit_placement(const std::string& id, Json layout) = 0;
    virtual void tell(std::string_view text) = 0;
};
