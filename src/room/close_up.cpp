/*
 * Finds a place from which the camera sees one thing well, and keeps a finger's turning round it
 * within what the room allows. begin stores the target and its centre and picks a direction, which
 * fit turns into the home eye, its basis and its distance. The search calls fit on the same fields
 * for each try, so they hold a trial until begin fits the chosen direction. The const methods then
 * work from that home pose: orbit and look_around give views, fov_deg the lens, and orbit_by takes
 * only steps that orbit_allowed accepts.
 */
#include "room/close_up.h"

#include <algorithm>
#include <span>
#include <vector>

#include "platform/base/numbers.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/camera_views.h"
#include "room/covers.h"
#include "room/room_solids.h"

namespace {

constexpr float UPRIGHT_PHONE = 0.46f, UPRIGHT = 0.75f;  // widest picture the distance is made for
constexpr float FRONT_PITCH_DEG = 12.0f;
constexpr float ON_THE_WALL = 1.0f;     // metres; what hangs higher is seen from less far above
constexpr float LOW_FLIGHT = 0.9f;      // height below which a free camera keeps out of everything
constexpr Vec2 LOCKED_DEG{8.0f, 6.0f};  // orbit while even the first eye is refused
constexpr float RESTS_ON_IT = 0.03f;    // metres
constexpr int ENOUGH_POINTS = 4;
constexpr float AIR_M = 0.03f;  // round the eye: curtains sway

Quat about_y(float angle) {
    return Quat::axis_angle(UP, angle);
}

// A phone value counts only for the way the device is held now. Without one the common value
// stands, which may be empty too, so callers have to deal with none.
std::optional<float> lens(const CameraRig& rig, const InspectionTarget::ByScreen& value) {
    const Vec2 view = rig.viewport_size();
    const auto& own = view.y > view.x ? value.phone : value.phone_land;
    return rig.phone() && own ? own : value.any;
}

// Behind a lampshade one would see nothing but its inside.
bool in_another_thing(const CameraRig& rig, const SpaceNode* own, Vec3 eye, float air_m = 0.0f) {
    auto* room = rig.parent()->find<RoomSolids>("RoomSolids");
    return room && std::ranges::any_of(room->solids(), [&](const RoomSolids::Solid& solid) {
               return solid.box.grown(air_m).contains(eye) && room->things()[solid.thing] != own;
           });
}

}  // namespace

void CloseUp::begin(const CameraRig& rig, const InspectionTarget& target, SpaceNode& node,
                    bool fixed) {
    target_ = target;
    node_ = &node;
    fixed_ = fixed;
    const Transform& place = node.global_transform();
    center_ = place * target.focus_point;
    first_zoom_ = first_zoom(rig);
    const Vec3 direction = (place.basis.rotation() * target.view_direction).normalized();
    fit(rig, !fixed && target.view_from_room ? view_from_room(rig) : direction);
    // Last, because fit sets home_eye_ afresh and would undo the shift.
    move_aside(rig);
}

void CloseUp::fit(const CameraRig& rig, Vec3 direction) {
    home_ = Basis::looking(-direction);
    const Vec3 size = target_.framing_size_override == Vec3{} ? target_.bounds_size
                                                              : target_.framing_size_override;
    const Basis axes = node_->global_transform().basis;
    // Half the box's reach along a world direction: each axis adds its share, so a turned thing is
    // measured as it appears. One of 1 by 1 seen at 45 degrees gives 0.5 * (0.71 + 0.71) = 0.71.
    const auto half = [&](Vec3 along) {
        return 0.5f *
               (std::abs(dot(along, axes.x)) * size.x + std::abs(dot(along, axes.y)) * size.y +
                std::abs(dot(along, axes.z)) * size.z);
    };
    extents_ = {half(home_.x), half(home_.y), half(direction)};

    // As far as an upright screen needs it: turning the device then changes only the lens.
    const float aspect = cropped(rig)
                             ? CameraRig::CROP_ASPECT
                             : std::min(picture_aspect(rig), rig.phone() ? UPRIGHT_PHONE : UPRIGHT);
    const float t = std::tan(radians(rig.tuning.focus_fov) * 0.5f);
    // The stricter of height and width decides. With t 0.5, aspect 0.5, extents 0.1 by 0.1 and no
    // padding, the height asks for 0.2 m and the width for 0.4 m.
    distance_ = std::max(extents_.y / t, extents_.x / (t * aspect)) * target_.framing_padding;
    distance_ = std::max(NEAREST, distance_ + extents_.z);
    // The eye stays in the room.
    const auto keep_within = [&](float way, float room) {
        // A direction that runs along a limit or away from it never meets it. Otherwise 1.2 m of
        // room at a slope of 0.6 allows 2 m; NEAREST wins where the room leaves less.
        if (way > 0.001f)
            distance_ = std::min(distance_, std::max(NEAREST, room / way));
    };
    keep_within(direction.z, rig.tuning.object_eye_front - center_.z);
    if (!fixed_) {
        keep_within(direction.y, rig.tuning.object_eye_ceiling - center_.y);
        // The sign mirrors one side onto the other, so one limit serves both: centre -0.7 and
        // direction -0.5 leave 1.7 - 0.7 = 1.0 m, thus 2 m of distance.
        const float side = std::copysign(1.0f, direction.x);
        keep_within(direction.x * side, EYE_SIDE - center_.x * side);
    }
    home_eye_ = center_ + direction * distance_;
}

// The wishes of things that look better off the middle.
void CloseUp::move_aside(const CameraRig& rig) {
    if (const auto shift = lens(rig, target_.front_shift)) {
        // Width of the picture at the centre's distance; the shift is a fraction of it. The gaze
        // keeps its direction, so the thing moves off the middle.
        const float width =
            2.0f * distance_ * frame_height(rig) * first_zoom(rig) * picture_aspect(rig);
        home_eye_ += home_.x * (*shift * width);
    }
}

// Tries the authored view, then the front, then a fan around the direction of the room's observer,
// and returns the first that is seen well enough. Each try overwrites what fit sets, and the last
// one tried need not be the one returned.
Vec3 CloseUp::view_from_room(const CameraRig& rig) {
    Vec3 flat = (rig.room_observer() - center_).flat();
    flat = flat.length() < 0.01f ? Vec3{0.0f, 0.0f, 1.0f} : flat.normalized();
    const Transform& place = node_->global_transform();
    const Quat facing = place.basis.rotation();

    const auto well_seen = [&](Vec3 direction) {
        fit(rig, direction);
        // fit pulls a high eye down to the ceiling limit itself, so the 5 cm margin turns down
        // views that had to be shortened for it.
        return within_sides() && home_eye_.y < rig.tuning.object_eye_ceiling - 0.05f &&
               seen_points() >= ENOUGH_POINTS &&
               !in_another_thing(rig, node_.get(), home_eye_, AIR_M);
    };
    if (target_.authored_view) {
        const Vec3 direction = (facing * target_.view_direction).normalized();
        if (well_seen(direction))
            return direction;
    }
    if (target_.front_view) {
        const float pitch = radians(lens(rig, target_.front_pitch).value_or(FRONT_PITCH_DEG));
        const float side = target_.front_back ? -1.0f : 1.0f;
        const Vec3 front =
            target_.front_dir.value_or(Vec3{0.0f, std::sin(pitch), side * std::cos(pitch)});
        const Vec3 direction = (facing * front).normalized();
        if (well_seen(direction))
            return direction;
        // Of a picture one wants to see the face, though something stands before it.
        if (const Vec3 size = target_.bounds_size; size.z < 0.5f * std::min(size.x, size.y)) {
            for (const float above : {14.0f, 24.0f, 32.0f}) {
                for (const float turned : {0.0f, -15.0f, 15.0f, -28.0f, 28.0f}) {
                    const Vec3 aside =
                        about_y(radians(turned)) *
                        Vec3{0.0f, std::sin(radians(above)), std::cos(radians(above))};
                    if (well_seen((facing * aside).normalized()))
                        return (facing * aside).normalized();
                }
            }
        }
    }

    static constexpr float WALL[]{8.0f, 18.0f, 28.0f}, DESK[]{36.0f, 48.0f, 60.0f, 72.0f};
    const bool high = (place * target_.bounds()).min.y > ON_THE_WALL;
    const std::span<const float> pitches =
        high ? std::span<const float>(WALL) : std::span<const float>(DESK);
    Vec3 best = flat;
    // Below the -1 of an eye inside another thing, so the first direction within the limits
    // replaces `flat`, however little it sees. Later ones have to see more, so ties go to the
    // earlier try.
    int most = -2;
    for (const float turned : {0.0f, -20.0f, 20.0f, -38.0f, 38.0f}) {
        const Vec3 side = about_y(radians(turned)) * flat;
        for (const float pitch : pitches) {
            const float up = radians(pitch);
            const Vec3 direction = (side * std::cos(up) + UP * std::sin(up)).normalized();
            fit(rig, direction);
            if (!within_sides() || home_eye_.y >= rig.tuning.object_eye_ceiling - 0.05f)
                continue;
            const int seen =
                in_another_thing(rig, node_.get(), home_eye_, AIR_M) ? -1 : seen_points();
            if (seen >= ENOUGH_POINTS)
                return direction;
            if (seen > most) {
                most = seen;
                best = direction;
            }
        }
    }
    return best;
}

bool CloseUp::within_sides() const {
    return std::abs(home_eye_.x) <= EYE_SIDE + 0.001f;
}

int CloseUp::seen_points() const {
    // At 0.6 of each half extent the outer points lie 0.85 of the way out, still inside a round
    // outline.
    const Vec3 x = home_.x * (extents_.x * 0.6f), y = home_.y * (extents_.y * 0.6f);
    int seen = 0;
    for (const Vec3 aside : {Vec3{}, x + y, y - x, x - y, -x - y})
        seen += sees(center_ + aside);
    return seen;
}

// The crow is never in the way, nor is what rests on the thing.
bool CloseUp::sees(Vec3 point) const {
    const float top = (node_->global_transform() * target_.bounds()).max.y;
    const Vec3 way = point - home_eye_;
    std::vector<PickBox*> on_top;
    // Each pass looks past one more thing that rests on the target; after six of them the point
    // counts as seen.
    for (int i = 0; i < 6; ++i) {
        const PickHit hit = SpaceWorld::of(*node_).pick(
            {home_eye_, way.normalized()},
            {.layers = PICK_LAYER | COVERS_LAYER, .reach = way.length(), .except = on_top});
        if (!hit)
            return true;
        const std::string id = hit.box->meta("target_id", std::string());
        if (id == target_.target_id || id == "crow")
            return true;
        const Box box = hit.box->global_transform() * Box::around({}, hit.box->size);
        // With a top at 0.80 m, a box that starts at 0.78 m rests on it and is looked past, while
        // one that starts at 0.70 m stands before it. A box without an id blocks in either case.
        if (id.empty() || box.min.y < top - RESTS_ON_IT)
            return false;
        on_top.push_back(hit.box);
    }
    return true;
}

// An upright phone shows a part of the 4:3 picture. Lenses chosen for phones count on that, and so
// does the window; anything else is framed as the screen is, so that it fits.
bool CloseUp::cropped(const CameraRig& rig) const {
    return rig.crop_on() && (fixed_ || target_.front_zoom.phone);
}

float CloseUp::picture_aspect(const CameraRig& rig) const {
    const Vec2 view = rig.viewport_size();
    return cropped(rig) ? CameraRig::CROP_ASPECT : view.x / view.y;
}

float CloseUp::frame_height(const CameraRig& rig) const {
    // The present aspect enters here, so turning the device changes the lens and not the distance.
    // Extents of 0.2 across and 0.1 up need a half height of 0.4 at aspect 0.5.
    const float half = std::max(extents_.y, extents_.x / picture_aspect(rig));
    // Taken at the near side of the thing; the lower bound keeps the quotient finite and positive
    // where the eye was pulled in that far.
    return half * target_.framing_padding / std::max(0.01f, distance_ - extents_.z);
}

float CloseUp::fov_deg(const CameraRig& rig, float zoom) const {
    // Rescales a zoom counted from the first screen to the present one: begun at 0.8 and now at
    // 1.0, an untouched 0.8 acts as 1.0.
    const float turned = first_zoom(rig) / first_zoom_;  // since it began
    return std::clamp(degrees(2.0f * std::atan(frame_height(rig) * zoom * turned)), 5.0f, 80.0f);
}

float CloseUp::first_zoom(const CameraRig& rig) const {
    return lens(rig, target_.front_zoom).value_or(1.0f);
}

float CloseUp::clamped_zoom(const CameraRig& rig, float zoom) const {
    const float first = lens(rig, target_.front_zoom).value_or(1.0f);
    // The limits widen to take in the first zoom, so a first lens of 0.6 is not pushed up to 0.75.
    return std::clamp(zoom, std::min(0.75f, first), std::max(target_.focus_zoom_max, first));
}

Quat CloseUp::turn(Vec2 angles) const {
    // Pitch about the home eye's right comes first, then yaw about the world's up, which keeps the
    // horizon level. The minus makes a positive y raise the eye.
    return about_y(angles.x) * Quat::axis_angle(home_.x, -angles.y);
}

CloseUp::View CloseUp::orbit(Vec2 angles) const {
    const Quat turned = turn(angles);
    return {center_ + turned * (home_eye_ - center_), turned * -home_.z};
}

Vec3 CloseUp::lift(const CameraRig& rig, Vec2 angles) const {
    return turn(angles) * home_.y * -lens(rig, target_.front_lift).value_or(0.0f);
}

CloseUp::View CloseUp::look_around(Vec2 angles) const {
    return {home_eye_, turn(-angles) * -home_.z};
}

Vec2 CloseUp::orbit_clamped(Vec2 angles) const {
    const float yaw = radians(ORBIT_YAW_DEG);
    const float above = std::asin(std::clamp((home_eye_ - center_).normalized().y, -1.0f, 1.0f));
    // The limits count from the home eye's own height and always contain 0: from 30 degrees y runs
    // from -26 to 52, from 2 degrees it cannot go below 0.
    return {std::clamp(angles.x, -yaw, yaw),
            std::clamp(angles.y, std::min(0.0f, radians(ORBIT_LOW_DEG) - above),
                       std::max(0.0f, radians(ORBIT_HIGH_DEG) - above))};
}

bool CloseUp::eye_allowed(const CameraRig& rig, const FreeView* free, Vec3 eye) const {
    const bool in_room = std::abs(eye.x) < EYE_SIDE + 0.08f && eye.z > ROOM_BACK &&
                         eye.z < rig.tuning.object_eye_front + 0.1f &&
                         eye.y < rig.tuning.object_eye_ceiling;
    if (!in_room || !free || free->allowed(eye))
        return in_room;
    // Low things may be seen from their own height, where a free camera does not fly.
    return eye.y >= home_eye_.y - 0.001f && eye.y < LOW_FLIGHT && !free->in_a_piece(eye) &&
           free->allowed({eye.x, LOW_FLIGHT, eye.z});
}

// A curtain or a leaf right before the eye would fill the picture.
bool CloseUp::way_clear(const CameraRig& rig, Vec3 eye) const {
    auto* room = rig.parent()->find<RoomSolids>("RoomSolids");
    if (!room)
        return true;
    const std::vector<RoomSolids::Solid>& solids = room->solids();
    // Only the half of the way next to the eye is tested, so neighbours close to the thing do not
    // stop the orbit.
    const Vec3 halfway = lerp(eye, center_, 0.5f);
    return std::ranges::none_of(solids, [&](const RoomSolids::Solid& solid) {
        return room->things()[solid.thing] != node_ && solid.box.grown(0.02f).enter(eye, halfway);
    });
}

bool CloseUp::orbit_allowed(const CameraRig& rig, Vec2 angles) const {
    const auto* free = rig.tree()->first<FreeView>("mossglade_free_view");
    const Vec3 eye = orbit(angles).eye;
    // Null exempts nothing: the eye may not enter the thing it looks at either.
    const auto in_thing = [&](Vec3 from) { return in_another_thing(rig, nullptr, from, AIR_M); };
    // Each test counts only if the home eye passes it; a home eye that fails would otherwise
    // refuse even the step back to itself.
    if ((in_thing(eye) && !in_thing(home_eye_)) ||
        (!way_clear(rig, eye) && way_clear(rig, home_eye_)))
        return false;
    if (eye_allowed(rig, free, eye))
        return true;
    // Measured from home, not from the last angles, so small steps cannot add up to a wider orbit.
    return !eye_allowed(rig, free, home_eye_) && std::abs(angles.x) <= radians(LOCKED_DEG.x) &&
           std::abs(angles.y) <= radians(LOCKED_DEG.y);
}

// A step that is blocked one way still goes the other.
Vec2 CloseUp::orbit_by(const CameraRig& rig, Vec2 angles, Vec2 step) const {
    const auto try_step = [&](Vec2 by) {
        const Vec2 next = orbit_clamped(angles + by);
        if (!orbit_allowed(rig, next))
            return false;
        angles = next;
        return true;
    };
    // Each success updates `angles`, so the second single step starts from the result of the
    // first.
    if (!try_step(step)) {
        try_step({step.x, 0.0f});
        try_step({0.0f, step.y});
    }
    return angles;
}
