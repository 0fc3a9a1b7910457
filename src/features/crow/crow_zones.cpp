/*
 * Ties taps on the screen to parts of the crow. Each row of the table hangs a point on a bone;
 * place() finds that point in the world, at() projects the points and takes the one nearest to the
 * finger, and grain() uses head and tail to tell which way the feathers run.
 */
#include "features/crow/crow_zones.h"

#include <algorithm>
#include <limits>

#include "features/crow/crow_behavior.h"
#include "features/crow_anim/crow_animator.h"
#include "platform/figure/skeleton.h"
#include "platform/space/camera.h"

const std::array<CrowZone, 10> CrowZone::ALL{{
    {"head", "head", {0.0f, 0.09f, -0.02f}, {"tap_head_duck", "tap_head_shake"}, "flatten_pop"},
    {"beak", "head", {0.0f, 0.02f, 0.17f}, {"peck_finger", "beak_smack"}, "bite_hold"},
    {"cheek", "head", {0.1f, 0.02f, 0.06f}, {"cheek_rub"}, ""},
    {"chest", "body", {0.0f, 0.05f, 0.22f}, {"chest_puff", "chest_push"}, "plop_sit"},
    {"back", "body", {0.0f, 0.16f, -0.08f}, {"back_shiver"}, "shake"},
    {"tail", "body", {0.0f, 0.05f, -0.27f}, {"tail_startle", "tail_flick"}, "dizzy_spin"},
    {"wing_L", "wing.L", {0.02f, -0.05f, -0.06f}, {"wing_flick_L"}, "wing_flail"},
    {"wing_R", "wing.R", {-0.02f, -0.05f, -0.06f}, {"wing_flick_R"}, "wing_flail"},
    {"foot_L", "foot.L", {0.0f, 0.02f, 0.02f}, {"foot_lift_L", "stomp"}, "one_leg_wobble"},
    {"foot_R", "foot.R", {0.0f, 0.02f, 0.02f}, {"foot_lift_R", "stomp"}, "one_leg_wobble"},
}};

const CrowZone& CrowZone::named(std::string_view name) {
    // The name must be in the table, as the result of the search is dereferenced unchecked.
    return *std::ranges::find(ALL, name, &CrowZone::name);
}

bool CrowZone::is_big(std::string_view clip) {
    // The cheek has an empty big clip, so without the first test an empty name would count as big.
    return !clip.empty() && std::ranges::find(ALL, clip, &CrowZone::big) != ALL.end();
}

std::optional<Vec3> CrowZone::place(const CrowBehavior& crow) const {
    const Skeleton* skeleton = crow.animator->skeleton_node();
    const auto* figure = as<const SpaceNode>(crow.animator->parent());
    if (!skeleton || !figure)
        return std::nullopt;
    const int found = skeleton->rig().find(bone);
    // Only the bone's position is used, not its turn: the offset is added along the figure's axes,
    // so the point above the head stays above it when the head tilts. A bone that the rig lacks
    // leaves the offset to count from the figure's origin.
    const Vec3 from = found < 0 ? Vec3{} : figure->to_local(skeleton->bone_in_world(found).origin);
    return figure->to_global(from + offset);
}

const CrowZone& CrowZone::at(const CrowBehavior& crow, const Camera& camera, Vec2 point) {
    // The answer when no zone can be placed or all are behind the camera.
    const CrowZone* nearest = &named("back");
    float best = std::numeric_limits<float>::infinity();
    for (const CrowZone& zone : ALL) {
        const std::optional<Vec3> place = zone.place(crow);
        if (!place || camera.behind(*place))
            continue;
        const float away = distance(camera.project(*place), point);
        if (away < best) {
            best = away;
            nearest = &zone;
        }
    }
    return *nearest;
}

Vec2 CrowZone::grain(const CrowBehavior& crow, const Camera& camera) {
    const std::optional<Vec3> head = named("head").place(crow), tail = named("tail").place(crow);
    const Vec2 way = head && tail ? camera.project(*tail) - camera.project(*head) : Vec2{};
    // Head at (100, 100) and tail at (130, 140) give (0.6, 0.8). When the two nearly coincide on
    // the screen there is no direction to normalize, so it points along +y.
    return way.length() > 1.0f ? way.normalized() : Vec2{0.0f, 1.0f};
}
