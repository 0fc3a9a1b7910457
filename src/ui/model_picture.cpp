/*
 * Builds a still scene of one thing and sets the camera so that the whole of it fits. The
 * constructor adds the light, gathers the parts under one node, turns that node and only then
 * measures it, since the camera's distance follows from the turned bounds.
 */
#include "ui/model_picture.h"

#include "platform/base/numbers.h"
#include "platform/space/light.h"
#include "platform/space/model_node.h"

namespace {

constexpr float FOV_DEG = 24.0f, ABOVE_DEG = 18.0f, ROOM_AROUND = 0.92f;

}  // namespace

void add_plain_day(Node& view, const PlainDay& day) {
    constexpr Color SUN = Color::hex(0xfff1da);
    auto& air = view.make<EnvironmentNode>("Air").environment;
    air.glow = false;
    air.far_blur = 0.0f;
    air.ambient_energy = day.ambient;
    auto& sun = view.make<SunLight>("Sun");
    sun.set_rotation({radians(-day.down_deg), radians(-day.aside_deg), 0.0f});
    sun.color = SUN;
    sun.energy = 1.2f;
    sun.shadows = false;
}

ModelPicture::ModelPicture(const std::vector<Part>& parts, float turned_deg) {
    set_live(false);
    set_pointer_mode(PointerMode::IGNORE);
    add_plain_day(*this, {.ambient = 0.85f, .down_deg = 38.0f, .aside_deg = 32.0f});

    auto& thing = make<SpaceNode>("Thing");
    for (const Part& part : parts) {
        // A mesh goes before a model: the model's name is read only when the part has no mesh.
        if (!part.mesh) {
            thing.add(make_model(part.model)).set_transform(part.at);
            continue;
        }
        auto& piece = thing.make<MeshNode>("Piece");
        piece.set_mesh(part.mesh);
        piece.set_transform(part.at);
    }
    thing.set_yaw(radians(turned_deg));
    const Box box = bounds_of(thing);
    // As near as its silhouette allows: what is flat and wide fills the picture as well.
    const Vec3 half = (thing.transform() * box).size() * 0.5f;
    // Seen from 18 degrees above, depth adds to the apparent height. For half extents of 1, 0.2
    // and 1 that height is 0.2 + 0.31 = 0.51, so wide is 1 and away is 1 + 0.92 / tan(12 degrees)
    // = 5.33.
    const float wide = std::max(half.x, half.y + half.z * std::sin(radians(ABOVE_DEG)));
    const float away = half.z + wide * ROOM_AROUND / std::tan(radians(FOV_DEG) / 2);
    const Vec3 middle = thing.to_global(box.center());
    auto& camera = make<Camera>("Camera");
    camera.fov_deg = FOV_DEG;
    // Deep things would push the near plane behind the camera: in the same example 5.33 - 6 is
    // negative, so 0.01 is used.
    camera.near_m = std::max(0.01f, away - 3 * (wide + half.z));
    const float up = radians(ABOVE_DEG);
    camera.set_transform(
        Transform::looking_at(middle + Vec3{0, std::sin(up), std::cos(up)} * away, middle));
}
