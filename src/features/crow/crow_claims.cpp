/*
 * Keeps at most one claim for each owner, in order of arrival, and works out the holder from that
 * list whenever it is asked. Weaker claims stay listed, so the next strongest takes over when the
 * holder releases.
 */
#include "features/crow/crow_claims.h"

#include <algorithm>

bool CrowClaims::claim(std::string_view owner, int priority, Kind kind, bool force) {
    // Equal priority refuses too: against another owner's 30 a claim of 30 fails and one of 40
    // succeeds.
    const auto stronger = [&](const Claim& c) {
        return c.owner != owner && c.priority >= priority;
    };
    if (!force && std::ranges::any_of(claims_, stronger))
        return false;
    // A changed claim is replaced in place and keeps its rank among equals; an unchanged one
    // signals nothing.
    const auto own = std::ranges::find(claims_, owner, &Claim::owner);
    if (own == claims_.end())
        claims_.push_back({std::string(owner), priority, kind});
    else if (own->priority == priority && own->kind == kind)
        return true;
    else
        *own = {own->owner, priority, kind};
    claims_changed.emit(holder());
    return true;
}

void CrowClaims::release(std::string_view owner) {
    if (std::erase_if(claims_, [&](const Claim& c) { return c.owner == owner; }) > 0)
        claims_changed.emit(holder());
}

void CrowClaims::release_kind(Kind kind) {
    if (std::erase_if(claims_, [&](const Claim& c) { return c.kind == kind; }) > 0)
        claims_changed.emit(holder());
}

std::string CrowClaims::holder() const {
    // max_element gives the first of equal elements, hence the earliest claim.
    const auto strongest = std::ranges::max_element(claims_, {}, &Claim::priority);
    return strongest == claims_.end() ? "" : strongest->owner;
}

bool CrowClaims::holds(std::string_view owner) const {
    return std::ranges::find(claims_, owner, &Claim::owner) != claims_.end();
}

bool CrowClaims::held_by_other(std::string_view owner) const {
    return std::ranges::any_of(claims_, [&](const Claim& c) { return c.owner != owner; });
}

bool CrowClaims::held_by_other(std::string_view owner, Kind kind) const {
    return std::ranges::any_of(claims_,
                               [&](const Claim& c) { return c.owner != owner && c.kind == kind; });
}

bool CrowClaims::claimed_kind(Kind kind) const {
    return std::ranges::find(claims_, kind, &Claim::kind) != claims_.end();
}
