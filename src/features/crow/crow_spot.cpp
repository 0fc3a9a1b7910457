/*
 * Keeps a list of the crow spots in the tree and hands each out to one holder at a time. On
 * entering it enrolls the spots already there and then follows the tree's signals for those that
 * come and go. Lookups, reservations and releases go by spot id, so an id must be unique, and a
 * spot without one is left out.
 */
#include "features/crow/crow_spot.h"

#include <algorithm>

#include "platform/base/log.h"
#include "platform/tree/scene_tree.h"
#include "room/placing.h"

void CrowSpotRegistry::entered() {
    for (Node* member : tree()->group(CrowSpot::GROUP))
        enroll(as<CrowSpot>(member));
    tree()->node_added.connect(this, [this](Node& node) {
        // Enrolled a little later, by when the spot may have gone or left the tree; enroll()
        // checks for both.
        if (auto* spot = as<CrowSpot>(&node))
            defer([this, come = Ref<CrowSpot>(spot)] { enroll(come.get()); });
    });
    tree()->node_removed.connect(this, [this](Node& node) { forget(node); });
}

void CrowSpotRegistry::enroll(CrowSpot* spot) {
    if (!spot || !spot->inside_tree() || spot->spot_id.empty())
        return;
    // The first spot with an id keeps it. Enrolling the same one twice does nothing.
    if (const CrowSpot* known = get_spot(spot->spot_id)) {
        if (known != spot)
            log_error("Duplicate crow spot: " + spot->spot_id);
        return;
    }
    entries_.push_back({spot->spot_id, spot, {}});
    spot_added.emit(*spot);
}

void CrowSpotRegistry::forget(const Node& node) {
    const auto gone =
        std::ranges::find_if(entries_, [&](const Entry& e) { return e.spot.get() == &node; });
    if (gone == entries_.end())
        return;
    // Copied first, because erasing destroys the entry and listeners still need the id.
    const std::string id = gone->id;
    entries_.erase(gone);
    spot_removed.emit(id);
}

const CrowSpotRegistry::Entry* CrowSpotRegistry::entry(std::string_view id) const {
    const auto found = std::ranges::find(entries_, id, &Entry::id);
    return found == entries_.end() ? nullptr : &*found;
}

CrowSpot* CrowSpotRegistry::get_spot(std::string_view id) const {
    const Entry* found = entry(id);
    return found ? found->spot.get() : nullptr;
}

std::vector<CrowSpot*> CrowSpotRegistry::spots(const Filter& filter) const {
    const auto* placement = parent() ? parent()->find<Placing>(Placing::NODE) : nullptr;
    const bool placing = placement && placement->active;

    std::vector<CrowSpot*> found;
    for (const Entry& e : entries_) {
        CrowSpot* spot = e.spot.get();
        // While something is being placed, the spots that belong to it are passed over.
        if (spot && spot->visible_in_tree() &&
            (!placing || placement->selected_id != spot->object_id) &&
            (filter.surface.empty() || filter.surface == spot->surface) &&
            (filter.activity.empty() ||
             std::ranges::find(spot->activities, filter.activity) != spot->activities.end()))
            found.push_back(spot);
    }
    return found;
}

bool CrowSpotRegistry::reserve(std::string_view id, const Node* who) {
    const auto found = std::ranges::find(entries_, id, &Entry::id);
    // Whoever holds a spot may reserve it again and gets true.
    if (found == entries_.end() || (found->holder && found->holder != who))
        return false;
    found->holder = who;
    return true;
}

void CrowSpotRegistry::release(std::string_view id) {
    const auto found = std::ranges::find(entries_, id, &Entry::id);
    if (found != entries_.end())
        found->holder = nullptr;
}
