// The surfaces and fixed furniture of the room itself, from the data folder.
#include "platform/base/json.h"
#include "platform/base/json_values.h"
#include "platform/device/folders.h"
#include "room/placement_judge.h"

// Adds to what is there already. Surfaces pass through `add_surface`, which skips an id it knows;
// obstacles are appended as they come, so reading a file twice doubles them.
void PlacementJudge::read_room(const std::string& file) {
    const Json room = read_data(file + ".json");
    for (const Json& json : room["surfaces"].items()) {
        PlacementSurface surface;
        surface.surface_id = json["id"].to_text();
        surface.display_name = json["name"].to_text();
        // Where a default is passed, an absent field leaves the surface's own value; a size falls
        // back to 1 m each way.
        surface.surface_kind = json["kind"].to_text(surface.surface_kind);
        surface.anchor_path = json["under"].to_text();
        surface.origin = to_vec3(json["at"]);
        surface.axis_u = to_vec3(json["u"], surface.axis_u);
        surface.axis_v = to_vec3(json["v"], surface.axis_v);
        surface.extent = {json["size"][0].to_float(1.0f), json["size"][1].to_float(1.0f)};
        surface.max_height = json["max_height"].to_float(surface.max_height);
        add_surface(std::move(surface));
    }
    // `hangs` stays false: these are in the way of what stands and of what hangs.
    for (const Json& json : room["obstacles"].items())
        obstacles_.push_back({json["id"].to_text(),
                              json["under"].to_text(),
                              {to_vec3(json["from"]), to_vec3(json["to"])}});
}
