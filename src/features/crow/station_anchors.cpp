/*
 * Turns a prop into something the crow can use. install() looks the asset up in a table of
 * activities, measures the model in the prop's own space, and lets places_at() work out where to
 * stand, look and touch. It then adds the markers that are missing and writes the activities on
 * the prop's spot. What the prop or its model already brings takes precedence over what is
 * computed.
 */
#include "features/crow/station_anchors.h"

#include <algorithm>
#include <span>

#include "features/crow/crow_spot.h"
#include "platform/space/model_node.h"

namespace {

struct Stations {
    std::string_view asset_id;
    std::vector<std::string> ids;
};
const Stations STATIONS[]{
    {"desk_organizer_01", {"study.sort"}},     {"cup_coaster_01", {"study.sip", "relax.tea"}},
    {"teapot_01", {"study.sip", "relax.tea"}}, {"bookends_row_01", {"study.fetch_book"}},
    {"desk_clock_01", {"study.clock"}},        {"record_player_01", {"relax.music"}},
    {"candle_tray_01", {"relax.tea"}},         {"pothos_hanging_01", {"relax.plant"}},
    {"vase_wildflowers_01", {"relax.plant"}},  {"wind_chime_01", {"relax.window"}},
    {"floor_rug_01", {"relax.sunbathe"}},
};

constexpr float BEFORE_M = 0.12f;                   // from its front to the crow
constexpr float LOOK_M = 0.14f, CONTACT_M = 0.08f;  // above its foot
constexpr float CANDLE_CONTACT_M = 0.025f;          // well below the flames
constexpr float OVER_RUG_M = 0.08f, BEHIND_ON_RUG_M = 0.15f;

struct Places {
    Vec3 approach, look, contact;
};

// `size`: of the prop itself. The distances are the crow's, and hold in the world.
Places places_at(const SpaceNode& prop, std::string_view asset_id, const Box& box, Vec3 size) {
    const SpaceNode* plane = station_anchors::find(prop, "SupportPlane");
    // A SupportPlane in the prop says where it stands; without one the bottom of its box does.
    const float foot = plane ? prop.to_local(plane->global_position()).y : box.min.y;
    const Vec3 middle = box.center();
    const float front = box.max.z;
    const auto above_foot = [&](float metres) {
        // Metres are divided by the prop's scale because the box is in its local space: at scale
        // 2, 0.08 m becomes 0.04 local. The top of the box is the limit, so a prop 0.1 m high is
        // looked at there and not at 0.14 m.
        return std::min(box.max.y, foot + metres / size.y);
    };
    Places at{.approach = {middle.x, foot, front + BEFORE_M / size.z},
              .look = {middle.x, above_foot(LOOK_M), middle.z},
              .contact = {middle.x, above_foot(CONTACT_M), front}};
    if (asset_id == "record_player_01") {
        if (const SpaceNode* listens = station_anchors::find(prop, "CrowListen"))
            at.approach = prop.to_local(listens->global_position());
    } else if (asset_id == "floor_rug_01") {
        // The crow stands on the rug, not before it, and looks at a point low over it towards its
        // back, since the middle of the box would lie under its own feet.
        at.approach = {middle.x, box.max.y, middle.z};
        at.look = {middle.x, box.max.y + OVER_RUG_M / size.y, middle.z - BEHIND_ON_RUG_M / size.z};
    } else if (asset_id == "candle_tray_01") {
        at.contact.y = foot + CANDLE_CONTACT_M / size.y;
    }
    return at;
}

void add_missing(std::vector<std::string>& activities, std::span<const std::string> ids) {
    for (const std::string& id : ids) {
        // Keeps the order and the entries already there, so a second install adds nothing twice.
        if (!std::ranges::count(activities, id))
            activities.push_back(id);
    }
}

}  // namespace

SpaceNode* station_anchors::find(const SpaceNode& prop, std::string_view id) {
    if (auto* own = prop.find<SpaceNode>(id))
        return own;
    const Node* model = prop.find("Model");
    return model ? model->find_below<SpaceNode>(id) : nullptr;
}

void station_anchors::install(SpaceNode& prop, std::string_view asset_id) {
    const auto* row = std::ranges::find(STATIONS, asset_id, &Stations::asset_id);
    const Node* model = prop.find("Model");
    if (row == std::end(STATIONS) || !model)
        return;
    // The inverse brings the meshes into the prop's space, in which the markers are placed as its
    // children.
    const Box box = bounds_below(*model, prop.global_transform().inverse());
    if (box.empty())
        return;
    const Places at = places_at(prop, asset_id, box, prop.global_transform().basis.scale());
    const auto mark = [&prop](const char* name, Vec3 place) {
        if (!find(prop, name))
            prop.make<SpaceNode>(name).set_position(place);
    };
    mark("CrowApproach", at.approach);
    mark("StudyLookAt", at.look);
    mark("StudyContact", at.contact);

    auto* spot = prop.find<SpaceNode>("CrowSpot");
    if (!spot) {
        auto& made = prop.make<ActivitySpot>("CrowSpot");
        // Read back through find() and not from the computed place, because the prop may have its
        // own CrowApproach, perhaps deep in the model; hence the way through world space.
        made.set_position(prop.to_local(find(prop, "CrowApproach")->global_position()));
        made.spot_id = "activity." + std::string(asset_id) + "." + prop.name();
        made.object_id = asset_id;
        made.surface = asset_id == "floor_rug_01" ? "floor" : "desk";
        spot = &made;
    }
    // An existing spot may be of either type, and both keep their own list. A node of another type
    // gets just the metadata below.
    if (auto* own = as<ActivitySpot>(spot))
        add_missing(own->activities, row->ids);
    else if (auto* rest = as<CrowSpot>(spot))
        add_missing(rest->activities, row->ids);
    spot->set_meta("station_ids", row->ids);
    spot->set_meta("requires_resolver_clearance", true);
}

void station_anchors::install(SpaceNode& prop) {
    const Node* model = prop.find("Model");
    const std::string source = model ? source_of(*model) : "";
    // Without a slash rfind gives npos, and adding 1 wraps to 0, so the whole name is used. What
    // remains must equal a table id exactly.
    install(prop, std::string_view(source).substr(source.rfind('/') + 1));
}
