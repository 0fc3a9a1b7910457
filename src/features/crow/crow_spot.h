#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/space/space_node.h"

// A place where the crow can rest: it stands at this node's origin.
class CrowSpot final : public SpaceNode {
public:
    static constexpr const char* GROUP = "crow_spot";

    CrowSpot() { join_group(GROUP); }
    CrowSpot(std::string id, std::string object, std::string surface_kind,
             std::vector<std::string> what = {})
        : CrowSpot() {
        spot_id = std::move(id);
        object_id = std::move(object);
        surface = std::move(surface_kind);
        if (!what.empty())
            activities = std::move(what);
    }

    std::string spot_id;
    std::string object_id;         // what it belongs to
    std::string surface = "desk";  // the crow wanders on one kind
    std::vector<std::string> activities{"idle", "sit", "stare", "preen", "peck"};
    float interest = 0.5f;
    float cooldown_s = 70.0f;
    std::string kind;  // "perch", "sleep/perch"

    // Where the player has set the crow down.
    std::string surface_id;
    Vec2 uv;
};

// Knows every spot that stands in the room, and who has taken it.
class CrowSpotRegistry final : public Node {
public:
    CrowSpotRegistry() : Node("CrowSpotRegistry") {}

    void enroll(CrowSpot* spot);
    [[nodiscard]] CrowSpot* get_spot(std::string_view id) const;  // null: none

    struct Filter {
        std::string_view surface, activity;  // empty: any
    };
    // Those that can be seen, as they came; none of a thing that is being moved about.
    [[nodiscard]] std::vector<CrowSpot*> spots(const Filter& filter = {"", ""}) const;

    bool reserve(std::string_view id, const Node* who);  // false: unknown, or another's
    void release(std::string_view id);

    Signal<CrowSpot&> spot_added;
    Signal<const std::string&> spot_removed;

protected:
    void entered() override;

private:
    struct Entry {
        std::string id;
        Ref<CrowSpot> spot;
        Ref<const Node> holder;
    };
    void forget(const Node& node);
    [[nodiscard]] const Entry* entry(std::string_view id) const;

    std::vector<Entry> entries_;
};
