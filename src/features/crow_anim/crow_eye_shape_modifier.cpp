/*
 * Shapes the crow's eyes by cutting their meshes with two planes each. setup() measures both eyes
 * once in the space of their bones and hooks the cut to the moment the skeleton is posed. In
 * between, process() eases each eye's lids towards the chosen shape, and modify() scales the eye
 * bones in the pose. The cut then adds the blink, which is set from outside, and hands planes to
 * the meshes, but only when the change is large enough to be seen.
 */
#include "features/crow_anim/crow_eye_shape_modifier.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/device/clock.h"
#include "platform/figure/skeleton.h"
#include "platform/space/space_world.h"

namespace {

using Lids = CrowEyeShapeModifier::Lids;
using Shape = CrowEyeShapeModifier::Shape;

constexpr Shape both(std::string_view name, Lids lids) {
    return {name, {lids, lids}};
}

// The first entry must stay the plain open one: it is the goal at the start and the one an unknown
// name falls back to.
constexpr std::array SHAPES{
    both("", {}),
    both("meh", {.top = 0.5f}),
    both("sleepy", {.top = 0.66f, .bottom = 0.12f, .tilt_deg = -6.0f}),
    both("wide", {.scale = 1.12f}),
    Shape{"doubt", {Lids{.top = 0.48f, .bottom = 0.1f}, Lids{.scale = 1.03f}}},
    both("cross", {.top = 0.42f, .tilt_deg = 20.0f}),
    both("soft", {.top = 0.22f, .bottom = 0.26f}),
};

constexpr std::array PARTS{"eye_white_", "eye_black_", "eye_water_", "eye_star_"};
constexpr float UNCUT = 1e6f;        // radii: no point lies beyond
constexpr float OPEN = 0.005f;       // a lid less closed than this does not show
// At 0.53 a plane lies at 1 - 2 * 0.53 = -0.06 radii, just past the middle, so no gap is left
// between the two.
constexpr float BLINK_SHUT = 0.53f;  // of both lids: they overlap a little

}  // namespace

std::span<const Shape> CrowEyeShapeModifier::shapes() {
    return SHAPES;
}

bool CrowEyeShapeModifier::known(std::string_view shape) {
    return std::ranges::find(SHAPES, shape, &Shape::name) != SHAPES.end();
}

void CrowEyeShapeModifier::set_shape(std::string_view name) {
    const auto found = std::ranges::find(SHAPES, name, &Shape::name);
    goal_ = found == SHAPES.end() ? SHAPES.data() : &*found;
}

void CrowEyeShapeModifier::setup(Node& model) {
    Skeleton* skeleton = this->skeleton();
    if (!skeleton)
        return;
    measure(eyes_[0], model, 'L');
    measure(eyes_[1], model, 'R');

    // The lids are cut once everything has bent the pose: the head may still turn after this.
    skeleton->posed.connect(this, [this, skeleton] {
        for (Eye& eye : eyes_)
            if (eye.bone >= 0 && active)
                cut(eye, skeleton->bone_in_world(eye.bone));
    });
}

void CrowEyeShapeModifier::measure(Eye& eye, Node& model, char side) {
    const Skeleton& skeleton = *this->skeleton();
    const std::string letter(1, side);
    const auto* black = model.find_below<MeshNode>("eye_black_" + letter + "*");
    // A bone of -1 marks an eye that lacks its mesh or its bone; setup's callback and modify()
    // both pass over it.
    eye.bone = black ? skeleton.rig().find("eye." + letter) : -1;
    if (eye.bone < 0)
        return;

    const Transform bone = skeleton.bone_in_world(eye.bone);
    const Box box = black->global_bounds();
    // Kept in the bone's space, the middle follows each later pose without being measured again.
    eye.center = bone.inverse() * box.center();

    // Which of the bone's axes point up and outwards.
    const int above = skeleton.rig()[eye.bone].parent;
    const Vec3 socket =
        above < 0 ? skeleton.global_position() : skeleton.bone_in_world(above).origin;
    const Vec3 outwards = box.center() - socket;
    const Basis axes = bone.basis.orthonormalized();
    const std::array world{axes.x, axes.y, axes.z};
    int up = 0, out = -1;
    // Up is settled first, by the steepest axis; outwards is then the better of the two left, so
    // the same axis is never taken twice.
    for (int axis = 1; axis < 3; ++axis)
        if (std::abs(world[axis].y) > std::abs(world[up].y))
            up = axis;
    for (int axis = 0; axis < 3; ++axis)
        if (axis != up &&
            (out < 0 || std::abs(dot(world[axis], outwards)) > std::abs(dot(world[out], outwards))))
            out = axis;
    eye.up = eye.out = {};
    eye.up[up] = world[up].y < 0.0f ? -1.0f : 1.0f;
    // The small margin keeps rounding noise about zero from flipping the sign.
    eye.out[out] = dot(world[out], outwards) < -1e-6f ? -1.0f : 1.0f;

    eye.radius = 0.0f;
    for (int corner = 0; corner < 8; ++corner)
        eye.radius =
            std::max(eye.radius, std::abs(dot(box.corner(corner) - box.center(), world[up])));
    // The box was measured in world units. Dividing by the bone's scale brings the radius into its
    // space, and cut() multiplies the present scale back in.
    eye.radius /= bone.basis.scale()[up];

    for (const char* part : PARTS)
        for (Node* node : model.find_all_below(part + letter + "*"))
            if (auto* mesh = as<MeshNode>(node))
                eye.parts.push_back({Ref<MeshNode>(mesh), {}});
}

void CrowEyeShapeModifier::process(double dt) {
    // A long stall counts as 0.05 s at most, so the lids do not leap after it.
    const float step = std::clamp(static_cast<float>(dt), 0.0001f, 0.05f);
    // With ease_s at 0.18 the rate is 1 / 0.09, about 11 per second; the floor of 0.01 keeps an
    // ease_s of 0 from dividing by zero.
    const float k = smooth_weight(1.0f / std::max(0.5f * ease_s, 0.01f), step);
    for (std::size_t side = 0; side < 2; ++side)
        for (float Lids::* value : {&Lids::top, &Lids::bottom, &Lids::tilt_deg, &Lids::scale})
            eyes_[side].lids.*value = lerp(eyes_[side].lids.*value, goal_->eyes[side].*value, k);
}

void CrowEyeShapeModifier::modify(RigPose& pose) {
    for (const Eye& eye : eyes_) {
        if (eye.bone < 0 || std::abs(eye.lids.scale - 1.0f) <= 0.001f)
            continue;
        const float scale = eye.lids.scale;
        // Moving by center * (1 - scale) holds the middle still: at 1.12 it goes to 1.12 - 0.12 =
        // 1 times itself.
        const Transform wider{Basis({}, Vec3::all(scale)), eye.center * (1.0f - scale)};
        pose.place(eye.bone, pose.at(eye.bone) * wider);
    }
}

Lids CrowEyeShapeModifier::closed_by_blink(Lids lids) const {
    if (blink <= 0.001f)
        return lids;
    // The blink starts from where the shape has the lids. On open eyes, a blink of 0.45 leaves the
    // upper lid at 0 while the lower is already at 0.425 * 0.53, about 0.23.
    lids.top = lerp(lids.top, BLINK_SHUT, smoothstep(blink_top_lag, 1.0f, blink));
    lids.bottom = lerp(lids.bottom, BLINK_SHUT, smoothstep(0.0f, 1.0f, blink));
    return lids;
}

float CrowEyeShapeModifier::Cut::moved_to(const Cut& next) const {
    // Divided by the radius in the part's own space, so that parts of different scale compare
    // alike.
    return std::max({distance(center, next.center), distance(top, next.top),
                     distance(bottom, next.bottom)}) /
           std::max(next.top.length(), 1e-6f);
}

float CrowEyeShapeModifier::Cut::closed_to(const Cut& next) const {
    // The line appearing or going counts as a huge step, which gets it past any threshold.
    if (lined != next.lined)
        return UNCUT;
    // Doubled because a closure from 0 to 1 carries the plane across two radii.
    return 2.0f * std::max({std::abs(upper - next.upper), std::abs(lower - next.lower),
                            std::abs(shut - next.shut)});
}

void CrowEyeShapeModifier::cut(Eye& eye, const Transform& bone) const {
    const Lids lids = closed_by_blink(eye.lids);
    const Vec3 center = bone * eye.center;
    const float radius = eye.radius * (bone.basis * eye.up).length();
    const Vec3 up = (bone.basis * eye.up).normalized() * radius;
    const Vec3 out = (bone.basis * eye.out).normalized();

    // A tilt slants both lids the same way as seen on the crow: towards the beak or away from it.
    const Vec3 back = -skeleton()->global_transform().basis.z;
    // Outwards points opposite ways at the two eyes, so one sign would slant them against each
    // other. With the crow facing +z, out along +x gives up x out = -z and side 1; out along -x
    // gives -1.
    const float side = dot(cross(up, out), back) > 0.0f ? 1.0f : -1.0f;
    const Vec3 top = Quat::axis_angle(out, radians(lids.tilt_deg) * side) * up;

    // Closure becomes a distance from the middle in radii: 0.42 gives 0.16 above it, 0.5 gives 0,
    // 1 gives -1.
    const auto off_middle = [](float closure) {
        return closure <= OPEN ? UNCUT : 1.0f - 2.0f * closure;
    };
    const bool lined = line_share > 0.0f && std::max(lids.top, lids.bottom) > OPEN;
    const float shut = smoothstep(0.8f, 1.0f, blink);
    const SpaceWorld* world = skeleton()->world();
    // A gaze may wander unseen until the next beat, a blink may not.
    const double now_s = static_cast<double>(Clock::ticks_us()) * 1e-6;
    // Without a world both limits are 0, no distance is below that, and every cut is handed on.
    const float least_m = world ? world->sight.seen_step(center) : 0.0f,
                waits_m = world ? world->sight.next_step(center, now_s) : 0.0f;
    for (Part& part : eye.parts) {
        if (!part.mesh)
            continue;
        const Transform into = part.mesh->global_transform().inverse();
        const Cut next{
            into * center, into.basis * top, into.basis * -up, lids.top, lids.bottom, shut, lined};
        if (part.shown.closed_to(next) * radius < least_m &&
            part.shown.moved_to(next) * radius < waits_m)
            continue;
        // Remembered only when handed on, so that many small steps add up against what is on show
        // instead of being dropped one by one.
        part.shown = next;
        MeshNode& mesh = *part.mesh;
        const auto plane = [](Vec3 towards, float off) {
            return Vec4{towards.x, towards.y, towards.z, off};
        };
        mesh.set_instance("lid_top", plane(next.top, off_middle(lids.top)));
        mesh.set_instance("lid_bottom", plane(next.bottom, off_middle(lids.bottom)));
        mesh.set_instance("lid_line", lined ? line_share : 0.0f);
        mesh.set_instance("lid_middle", next.center);
        mesh.set_instance("lid_shut", shut);
    }
}
