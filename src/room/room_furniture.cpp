/*
 * Builds nodes from the arrangement: the outer node gets the pose and the group, while hidden
 * parts, shadows and blend shapes are set on the model below it. `furnish` fills a whole world and
 * leaves a `FootShadows` node behind, which `add_furniture` later finds by name to add its own
 * object.
 */
#include "room/room_furniture.h"

#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "platform/space/model_node.h"
#include "room/foot_shadows.h"
#include "room/room_solids.h"

namespace {

std::unique_ptr<SpaceNode> build(const RoomArrangement::Object& from, const ObjectMakers& makers) {
    const auto maker = makers.find(from.name);
    // A name without a maker gets a plain node.
    auto object = maker == makers.end() ? std::make_unique<SpaceNode>() : maker->second();
    object->set_name(from.name);
    object->set_position(from.position);
    object->set_yaw(radians(from.yaw_deg));
    object->set_scale(from.scale);
    object->set_visible(from.shown);
    object->join_group(RoomSolids::GROUP);

    SpaceNode& model = object->add(make_model(from.model));
    for (const std::string& name : from.hidden) {
        if (Node* part = model.find_below(name))
            part->set_visible(false);
    }
    model.visit([&](Node& part) {
        auto* mesh = as<MeshNode>(&part);
        if (!mesh)
            return;
        mesh->set_casts_shadow(from.casts_shadow);
        for (const auto& [shape, weight] : from.shapes)
            mesh->set_shape(shape, weight);
    });
    // Has to follow the visit above, which sets the shadow of each mesh and would switch these on
    // again.
    for (const std::string& name : from.shadowless) {
        if (auto* mesh = model.find_below<MeshNode>(name))
            mesh->set_casts_shadow(false);
    }
    return object;
}

}  // namespace

void furnish(Node& world, const RoomArrangement& room, const ObjectMakers& makers) {
    auto feet = std::make_unique<FootShadows>();
    for (const RoomArrangement::Object& object : room.objects) {
        // The search sees only what already stands in the world, so an object listed before its
        // parent ends up in the world itself.
        Node* above = object.under.empty() ? &world : world.find(object.under);
        if (!above) {
            log_warning(object.name + " should hang under " + object.under + ", which is missing");
            above = &world;
        }
        const SpaceNode& built = above->add(build(object, makers));
        if (object.stands)
            feet->add_thing(built);
    }
    world.add(std::move(feet)).set_name("FootShadows");
}

SpaceNode& add_furniture(Node& world, const RoomArrangement::Object& object,
                         const ObjectMakers& makers) {
    SpaceNode& built = world.add(build(object, makers));
    // A world without foot shadows still gets the object.
    if (auto* feet = world.find<FootShadows>("FootShadows"); feet && object.stands)
        feet->add_thing(built);
    return built;
}
