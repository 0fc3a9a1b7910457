/*
 * Makes one inspection target from each entry of the list and fills gaps by measuring the
 * furnished room. The room must therefore stand before this runs: where a node is not found, only
 * the file's values and the struct's defaults remain. For the centre, size and framing the order
 * is default, then model, then file, each overriding the one before.
 */
#include "room/room_targets.h"

#include "platform/base/json.h"
#include "platform/base/json_values.h"
#include "platform/device/folders.h"
#include "platform/space/visual.h"
#include "room/placement_rule.h"

namespace {

constexpr int ORDER_STEP = 10;          // leaves room for those who join later
constexpr float LEAST_TOUCH_M = 0.07f;  // of a tap box: thin things can be hit as well

InspectionTarget::ByScreen by_screen(const Json& json, const std::string& key) {
    const auto value = [&](const std::string& name) {
        const Json* found = json.find(name);
        return found ? std::optional(found->to_float()) : std::nullopt;
    };
    // An absent key stays empty instead of turning into 0, so a reader can tell the two apart.
    return {value(key), value(key + "_phone"), value(key + "_phone_land")};
}

// Of what is shown below a node, in the space that `into` leads to.
Box shown_bounds(const Node& node, const Transform& into) {
    Box box;
    for (const auto& child : node.children()) {
        const auto* place = as<const SpaceNode>(child.get());
        if (!place || !place->visible())
            continue;
        // `into` gathers the transforms on the way down. The walk starts below the node without
        // applying that node's own transform, so with an identity `into` the box is in the node's
        // space.
        const Transform next = into * place->transform();
        if (const auto* visual = as<const Visual>(place); visual && !visual->local_bounds().empty())
            box.add(next * visual->local_bounds());
        box.add(shown_bounds(*place, next));
    }
    return box;
}

InspectionTarget target(const Json& json, const Node& room) {
    InspectionTarget t;
    t.target_id = json["id"].to_text();
    t.node_path = json["node"].to_text(t.target_id);
    t.display_name = json["name"].to_text();
    const std::string kind = json["kind"].to_text("object");
    t.kind = kind == "crow"     ? InspectionTarget::Kind::CROW
             : kind == "window" ? InspectionTarget::Kind::WINDOW
                                : InspectionTarget::Kind::OBJECT;
    const std::string rule = json["rule"].to_text("decor");
    // Only a plain object gets a rule; without one in the file it is `decor`, while `fixed` leaves
    // the field untouched.
    if (t.kind == InspectionTarget::Kind::OBJECT && rule != "fixed")
        t.placement_rule = PlacementRule::named(rule);
    t.focus_on_tap = json["focus_on_tap"].to_bool(true);

    if (const Node* node = room.find(t.node_path)) {
        if (const Box box = shown_bounds(*node, {}); !box.empty()) {
            t.bounds_center = box.center();
            // Something 0.02 high gets a tap box of 0.07 in that direction, but the framing keeps
            // the true 0.02.
            t.bounds_size = max(box.size(), Vec3::all(LEAST_TOUCH_M));
            t.framing_size_override = box.size();
        }
    }
    t.bounds_center = to_vec3(json["center"], t.bounds_center);
    t.bounds_size = to_vec3(json["size"], t.bounds_size);
    for (const Json& part : json["touch"].items())
        t.touch_boxes.push_back(
            Box::around(to_vec3(part["center"], {}), to_vec3(part["size"], {})));
    // Comes after the centre is settled, because that is its fallback.
    t.focus_point = to_vec3(json["focus"], t.bounds_center);
    t.framing_size_override = to_vec3(json["framing"], t.framing_size_override);
    t.framing_padding = json["padding"].to_float(t.framing_padding);

    t.view_direction = to_vec3(json["view"], t.view_direction);
    // Its front when that can be seen, unless the file knows better.
    t.view_from_room = t.front_view = !json.contains("view");
    t.front_zoom = by_screen(json, "front_zoom");
    t.front_shift = by_screen(json, "front_shift");
    t.front_lift = by_screen(json, "front_lift");
    t.front_pitch = by_screen(json, "front_pitch");
    return t;
}

}  // namespace

std::vector<InspectionTarget> read_room_targets(const Node& room) {
    std::vector<InspectionTarget> targets;
    const Json list = read_data("scenes/targets.json");
    for (const Json& json : list.items()) {
        targets.push_back(target(json, room));
        // Counted after the push, so the first gets 10 and the second 20.
        targets.back().order_index = ORDER_STEP * static_cast<int>(targets.size());
    }
    return targets;
}
