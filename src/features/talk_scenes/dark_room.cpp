/*
 * Darkens a room and brings it back through one number, k_, where 0 is the room as it was and 1 is
 * dark. On entering the tree the node collects lights, glowing things and the crow's eyes; enter()
 * and exit() then move k_, and apply() writes its effect to what was collected. arrive() closes a
 * turn with a signal and, when the goal was 0, frees the node. leaving() puts k_ back to 0 and
 * applies it, so that removal halfway gives the room back too.
 */
#include "features/talk_scenes/dark_room.h"

#include <algorithm>
#include <array>

#include "platform/base/numbers.h"
#include "platform/space/camera.h"

namespace {

constexpr float ROOM_LEFT = 0.12f, LIGHTS_LEFT = 0.15f;  // of what there was
constexpr float EYES_GLOW = 1.2f;

bool glows(const Material& material) {
    const Parameters& set = material.parameters();
    if (material.program() == "materials/shaders/lamp_paint")
        return set.number("glow") > 0.0f;
    if (material.program() == "materials/shaders/glass_ball")
        return true;  // it would stand in the dark like a moon
    // Other materials count only when plain, with an emission that is not black; a missing colour
    // is taken as black, a missing energy as 1.
    const Color light = set.color("emission", BLACK);
    return material.is_plain() && light.r + light.g + light.b > 0.0f &&
           set.number("emission_energy", 1.0f) > 0.0f;
}

bool glows(const MeshNode& thing) {
    if (thing.mesh())
        for (std::size_t i = 0; i < thing.mesh()->surfaces.size(); ++i)
            if (const MaterialRef material = thing.active_material(i); material && glows(*material))
                return true;
    return false;
}

}  // namespace

void DarkRoom::entered() {
    for (Node* above = parent(); above; above = above->parent())
        if (above->find("LightingRig")) {
            collect(*above);
            return;
        }
}

void DarkRoom::collect(Node& world) {
    Node& rig = *world.find("LightingRig");
    environment_ = rig.first_below<EnvironmentNode>();
    // Base and written start out equal to what is there, so that the first apply() does not take
    // it for a change from outside.
    if (environment_)
        ambient_base_ = ambient_written_ = environment_->environment.ambient_energy;
    const auto dim = [this](Light* light) {
        if (light)
            lights_.push_back({light, light->energy, light->energy});
    };
    for (const char* path : {"WindowLight", "RoomFill", "DeskBounce", "BlanketLight",
                             "LightStory/WindowSpill", "LightStory/WindowBounce"})
        dim(rig.find<Light>(path));
    if (Node* lamps = rig.find("RoomLights"))
        lamps->visit([&](Node& node) { dim(as<Light>(&node)); });

    constexpr std::array KEPT{"OutsideVista", "CrowAnchor", "WindowUnit", "Lamp"};
    const std::function<void(Node&)> look = [&](Node& node) {
        // Returning here leaves out the whole branch below, not just the node; the rig's listed
        // lights are dimmed above instead.
        if (std::ranges::find(KEPT, node.name()) != KEPT.end() || &node == &rig)
            return;
        const bool flame = as<Light>(&node) && (node.parent()->name() == "CloudCarousel" ||
                                                node.parent()->name() == "shop_candle_tray_01");
        const auto* mesh = as<MeshNode>(&node);
        if (flame || (mesh && glows(*mesh)))
            glowing_.push_back({as<SpaceNode>(&node), node.visible()});
        for (const auto& child : node.children())
            look(*child);
    };
    for (const auto& child : world.children())
        look(*child);

    if (const Node* crow = world.find("CrowAnchor/Crow"))
        for (Node* eye : crow->find_all_below("eye_white*"))
            if (auto* mesh = as<MeshNode>(eye); mesh && mesh->mesh()) {
                eyes_.emplace_back(mesh);
                // One copy serves all the eyes, so raising its glow leaves the material it came
                // from as it was.
                if (!glow_)
                    glow_ = mesh->active_material(0)->copy();
            }
    if (glow_)
        eyes_glowed_ = glow_->parameters().number("glow");
}

void DarkRoom::enter(float seconds, float depth) {
    show_eyes(true);
    go(depth, seconds);
}

void DarkRoom::exit(float seconds) {
    go(0.0f, seconds);
}

void DarkRoom::go(float to, float seconds) {
    // Two tweens must not write k_ at once. The new one sets out from where k_ stands, so an
    // exit() in the midst of an enter() makes no jump.
    if (turning_)
        turning_->stop();
    turning_ = nullptr;
    goal_ = to;
    if (seconds <= 0.0f) {
        k_ = to;
        arrive();
        return;
    }
    turning_ = tween();
    turning_->to(seconds, Ease::sine_in_out, &k_, to).call([this] { arrive(); });
}

void DarkRoom::arrive() {
    apply();
    // The goal, not the caller, decides: enter() with a depth of 0 would end as an exit and free
    // the node.
    if (goal_ > 0.0f) {
        entered_dark.emit();
    } else {
        show_eyes(false);
        exited.emit();
        free_later();
    }
}

void DarkRoom::process(double) {
    apply();
}

// Somebody else may change the light meanwhile: then that is what is dimmed.
void DarkRoom::apply() {
    const auto dim = [this](float& energy, float& base, float& written, float left) {
        // A light of 2 at full dark is written as 0.3. If another then sets it to 1, that becomes
        // the base and 0.15 is written; at k_ = 0 the base is given back.
        if (energy != written)
            base = energy;
        energy = written = base * lerp(1.0f, left, k_);
    };
    if (environment_)
        dim(environment_->environment.ambient_energy, ambient_base_, ambient_written_, ROOM_LEFT);
    for (Dimmed& dimmed : lights_)
        if (dimmed.light)
            dim(dimmed.light->energy, dimmed.base, dimmed.written, LIGHTS_LEFT);
    // Glowing things switch off halfway instead of fading, so a depth below 0.5 leaves them lit.
    // One that was hidden at the start stays hidden.
    for (const Glowing& glowing : glowing_)
        if (glowing.thing)
            glowing.thing->set_visible(glowing.shown && k_ < 0.5f);
    if (glow_)
        glow_->set("glow", lerp(eyes_glowed_, EYES_GLOW, smoothstep(0.2f, 1.0f, k_)));
}

void DarkRoom::show_eyes(bool on) {
    // When the glow is taken off, an eye that has been given another material meanwhile keeps it.
    for (const Ref<MeshNode>& eye : eyes_)
        if (eye && (on || eye->material() == glow_))
            eye->set_material(on ? glow_ : nullptr);
}

void DarkRoom::leaving() {
    k_ = 0.0f;
    apply();
    show_eyes(false);
    lights_.clear();
    glowing_.clear();
    eyes_.clear();
    environment_ = nullptr;
}

namespace {

// Where the bones have taken it: the box of a mesh never follows them.
Vec3 middle_now(const MeshNode& node) {
    Vec3 middle = node.local_bounds().center();
    if (node.bones() && node.mesh() && !node.mesh()->surfaces.empty()) {
        const Surface& surface = node.mesh()->surfaces[0];
        const std::vector<Transform>& joints = node.bones()->joints;
        // The first joint of the first vertex stands for the whole eye; without a usable one the
        // unmoved middle is kept.
        if (!surface.joints.empty() && surface.joints[0][0] < joints.size())
            middle = joints[surface.joints[0][0]] * middle;
    }
    return node.to_global(middle);
}

}  // namespace

std::vector<Vec2> DarkRoom::eye_screen_points(const Camera& camera) const {
    std::vector<Vec2> points;
    for (const Ref<MeshNode>& eye : eyes_)
        if (eye)
            if (const Vec3 middle = middle_now(*eye); !camera.behind(middle))
                points.push_back(camera.project(middle));
    return points;
}
