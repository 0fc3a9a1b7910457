/*
 * Turns a rule's data file into a `PlacementRule` and hands the same one to all who ask for that
 * name. `named` reads a file at the first request and answers later ones from memory, so a changed
 * file has no effect until the next start.
 */
#include "room/placement_rule.h"

#include <algorithm>
#include <map>

#include "platform/base/json.h"
#include "platform/device/folders.h"

namespace {

std::shared_ptr<const PlacementRule> read(const std::string& name) {
    // "wall" becomes placement/rules/wall.json; a name with a slash is taken as a path in the data
    // folder.
    const Json json =
        read_data((name.find('/') == name.npos ? "placement/rules/" + name : name) + ".json");
    if (json.is_null())
        return nullptr;
    auto rule = std::make_shared<PlacementRule>();
    // A list in the file replaces the default kinds instead of adding to them. An empty one allows
    // nothing.
    if (json.contains("allowed_surface_kinds")) {
        rule->allowed_surface_kinds.clear();
        for (const Json& kind : json["allowed_surface_kinds"].items())
            rule->allowed_surface_kinds.push_back(kind.to_text());
    }
    rule->can_rotate = json["can_rotate"].to_bool(rule->can_rotate);
    rule->edge_margin = json["edge_margin"].to_float(rule->edge_margin);
    rule->item_clearance = json["item_clearance"].to_float(rule->item_clearance);
    rule->hide_stand_when_hanging = json["hide_stand_when_hanging"].to_bool();
    rule->avoid_scene_objects = json["avoid_scene_objects"].to_bool();
    rule->allow_activity_area = json["allow_activity_area"].to_bool();
    rule->mount_at_origin = json["mount_at_origin"].to_bool();
    const Json& swing = json["swing_clearance"];
    rule->swing_clearance = {swing[0].to_float(), swing[1].to_float(), swing[2].to_float()};
    rule->support_anchor = json["support_anchor"].to_text();
    const Json& foot = json["support_footprint"];
    rule->support_footprint = {foot[0].to_float(), foot[1].to_float()};
    return rule;
}

}  // namespace

bool PlacementRule::allows(std::string_view surface_kind) const {
    return std::ranges::count(allowed_surface_kinds, surface_kind) > 0;
}

std::shared_ptr<const PlacementRule> PlacementRule::named(const std::string& name) {
    static std::map<std::string, std::shared_ptr<const PlacementRule>> known;
    // The new entry is null until it is read. If there is no such file it stays null, and the file
    // is not looked for again.
    const auto [at, fresh] = known.try_emplace(name);
    if (fresh)
        at->second = read(name);
    return at->second;
}
