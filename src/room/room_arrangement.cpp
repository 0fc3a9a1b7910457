/*
 * Turns the scene description into plain structs without touching the node tree: the seat first,
 * then one entry per object in the order of the list, which is also the order of building. When
 * the description comes back null, the caller gets the default seat and no objects.
 */
#include "room/room_arrangement.h"

#include "platform/base/json.h"
#include "platform/base/json_values.h"
#include "platform/device/folders.h"

namespace {

RoomArrangement::Object object(const Json& json) {
    RoomArrangement::Object o;
    o.name = json["name"].to_text();
    o.model = "assets/generated/" + json["model"].to_text();
    o.under = json["under"].to_text();
    o.position = to_vec3(json["at"]);
    o.yaw_deg = json["yaw_deg"].to_float();
    o.scale = to_vec3(json["scale"], o.scale);
    for (const Json& node : json["hidden"].items())
        o.hidden.push_back(node.to_text());
    for (const Json& node : json["shadowless"].items())
        o.shadowless.push_back(node.to_text());
    for (const Json::Entry& shape : json["shapes"].entries())
        o.shapes.emplace_back(shape.key, shape.value.to_float());
    // These three count as true unless the entry says otherwise, so a line names them only to
    // switch them off.
    o.shown = json["shown"].to_bool(true);
    o.casts_shadow = json["shadow"].to_bool(true);
    o.stands = json["stands"].to_bool(true);
    return o;
}

}  // namespace

RoomArrangement RoomArrangement::read() {
    RoomArrangement room;
    const Json scene = read_data("scenes/main.json");
    if (scene.is_null())
        return room;
    const Json& seat = scene["seat"];
    room.seat = {to_vec3(seat["eye"]), to_vec3(seat["look_at"]), seat["fov_deg"].to_float(50.0f)};
    for (const Json& json : scene["objects"].items())
        room.objects.push_back(object(json));
    return room;
}
