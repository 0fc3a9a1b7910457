/*
 * Works out what a camera sees and which parts of the screen need which things. `look` takes over
 * the camera and fills the frame block, `find_openings` finds where the outdoors can show, and
 * `aim` turns the parts to be drawn into planes. `sees` and `draws` then test against these. The
 * order matters, since each step uses what the earlier ones left in the eye.
 */
#include "platform/render/eye.h"

#include <algorithm>
#include <cmath>

#include "platform/render/program_store.h"

namespace {

constexpr float FAR_FROM_M = 0.5f, FAR_TO_M = 2000.0f;

Vec4 with(Vec3 v, float w = 0.0f) {
    return {v.x, v.y, v.z, w};
}

}  // namespace

Box common(const Box& a, const Box& b) {
    // Only width and height count, and depth is dropped. Boxes from -1 to 0 and from 0 to 1 merely
    // touch, which gives an empty one.
    const Box both{max(a.min, b.min), min(a.max, b.max)};
    if (a.empty() || b.empty() || both.min.x >= both.max.x || both.min.y >= both.max.y)
        return {};
    return {{both.min.x, both.min.y, 0.0f}, {both.max.x, both.max.y, 0.0f}};
}

void Eye::look(const Camera& camera, Vec2 size, double time_s, FrameBlock& frame) {
    place = camera.global_transform();
    // A scaled camera would otherwise scale the view and tilt the planes.
    place.basis = place.basis.orthonormalized();
    layers = camera.layers;
    flat = camera.ortho_height > 0.0f;
    const float aspect = size.x / size.y;
    const Mat4 into(place.inverse());
    frame.near_view = camera.projection(aspect, camera.near_m, camera.far_m) * into;
    frame.far_view = camera.projection(aspect, FAR_FROM_M, FAR_TO_M) * into;
    // Wrapped while still a double, because a float loses fine steps as the time grows.
    frame.eye = with(place.origin, static_cast<float>(std::fmod(time_s, PROGRAM_TIME_S)));
    const float up = std::tan(camera.vertical_fov(aspect) * 0.5f);
    // The width of a pixel in metres, at 1 m from the eye unless the view is flat: with `up` at
    // 0.5 and 1000 rows it is 0.001.
    const float pixel = flat ? camera.ortho_height / size.y : 2.0f * up / size.y;
    frame.camera_x = with(place.basis.x, pixel);
    frame.camera_y = with(place.basis.y, flat ? 1.0f : 0.0f);
    frame.camera_z = with(place.basis.z);
    frame.screen = {size.x, size.y, 1.0f / size.x, 1.0f / size.y};
    frame.clip_range = {camera.near_m, camera.far_m, FAR_FROM_M, FAR_TO_M};
    half = {up * aspect, up};
}

void Eye::find_openings(const std::optional<SpaceWorld::Outlook>& outlook, const Mat4& view) {
    constexpr float BEFORE_M = 0.05f;  // an eye in the hole itself sees all round
    openings.clear();
    wall_m_ = FAR_TO_M;
    inside = outlook && outlook->room.contains(place.origin) &&
             std::ranges::none_of(outlook->openings, [&](const Box& hole) {
                 return hole.grown(BEFORE_M).contains(place.origin);
             });
    // Without an outlook, outside the room or in a hole, the whole screen is open.
    if (!inside)
        openings.push_back(WHOLE_SCREEN);
    else
        for (const Box& hole : outlook->openings)
            add_opening(hole, view);
}

// What lies outside is seen through both ends of the hole. Each is taken in strips, because a view
// from aside sees them slanted.
void Eye::add_opening(const Box& hole, const Mat4& view) {
    constexpr std::size_t STRIPS = 8;
    // The hole has to lead through along z: it is cut across x, and its two ends are its lowest
    // and highest z.
    const auto strips = [&](float z) {
        std::array<Box, STRIPS> seen;
        const float wide = hole.size().x / STRIPS;
        for (std::size_t i = 0; i < STRIPS; ++i) {
            const float left = hole.min.x + wide * static_cast<float>(i);
            seen[i] = seen_in(view, {{left, hole.min.y, z}, {left + wide, hole.max.y, z}});
        }
        return seen;
    };
    const auto outer = strips(hole.min.z), inner = strips(hole.max.z);
    bool on_screen = false;
    for (const Box& out : outer) {
        for (const Box& in : inner) {
            // A sight line must pass both ends, so only the overlap of an outer and an inner strip
            // is open.
            if (const Box both = common(out, in); !both.empty()) {
                openings.push_back(both);
                on_screen |= !common(both, WHOLE_SCREEN).empty();
            }
        }
    }
    // The depth of the nearest corner of the holes on screen. With none on screen it stays at
    // `FAR_TO_M`.
    for (int i = 0; i < 8 && on_screen; ++i)
        wall_m_ = std::min(wall_m_, dot(hole.corner(i) - place.origin, -place.basis.z));
}

void Eye::aim(std::span<const RedrawArea::Part> parts, const RedrawArea::Part& whole) {
    // From pixels to the screen's -1 to 1: pixel 480 of 1920 gives -0.5.
    const auto at = [](int pixel, int size) {
        return static_cast<float>(pixel) / static_cast<float>(size) * 2.0f - 1.0f;
    };
    const auto pixel = [](float there, int size) {
        return static_cast<int>((there * 0.5f + 0.5f) * static_cast<float>(size));
    };
    const auto add = [](const RedrawArea::Part& part, RedrawArea::Part& to) {
        // An empty part is replaced, not merged, so that its bounds do not count.
        to = to.pixels() > 0 ? to.merged(part) : part;
    };
    views_.clear();
    drawn = open = {};
    for (const RedrawArea::Part& part : parts) {
        const Box aimed{{at(part.left, whole.right), at(part.low, whole.high), 0.0f},
                        {at(part.right, whole.right), at(part.high, whole.high), 0.0f}};
        Box seen;
        for (const Box& opening : openings)
            if (const Box both = common(aimed, opening); !both.empty())
                seen.add(both);
        views_.push_back({aimed, planes_round(aimed), std::nullopt});
        add(part, drawn);
        // Without an opening `through` stays unset, and `sees` then finds nothing outdoors in this
        // part.
        if (seen.empty())
            continue;
        views_.back().through = planes_round(seen);
        constexpr int EDGE = 2;  // soft edges reach out a little
        // Kept within the part: an opening from -0.5 to 0 on 1920 pixels covers 480 to 960, and
        // 478 to 962 with its edges.
        add({std::max(pixel(seen.min.x, whole.right) - EDGE, part.left),
             std::max(pixel(seen.min.y, whole.high) - EDGE, part.low),
             std::min(pixel(seen.max.x, whole.right) + EDGE, part.right),
             std::min(pixel(seen.max.y, whole.high) + EDGE, part.high)},
            open);
    }
}

// `seen`: a part of the screen.
Eye::Planes Eye::planes_round(const Box& seen) const {
    // Normals point inward, in the camera's own axes.
    Planes planes{{{1, 0, seen.min.x * half.x},
                   {-1, 0, -seen.max.x * half.x},
                   {0, 1, seen.min.y * half.y},
                   {0, -1, -seen.max.y * half.y},
                   {0, 0, -1}}};
    // Turned into the world's axes. The planes pass through the eye and only the sign of a
    // distance matters, so they need neither an offset nor unit length. With `half.x` at 0.5, the
    // left edge of the screen gives (1, 0, -0.5), and a point at (-1, 0, -2) lies exactly on it.
    for (Vec3& plane : planes)
        plane = place.basis * plane;
    return planes;
}

bool Eye::draws(const Box& on_screen) const {
    // Boxes that only touch count as drawn, unlike in `common`.
    return std::ranges::any_of(views_, [&](const View& view) {
        const Box& part = view.part;
        return on_screen.max.x >= part.min.x && on_screen.min.x <= part.max.x &&
               on_screen.max.y >= part.min.y && on_screen.min.y <= part.max.y;
    });
}

bool Eye::sees(const Thing& thing, const Box& at) const {
    if (!(thing.visual->layers() & layers))
        return false;
    // The planes fan out from the eye, which does not fit parallel rays, so a flat view checks
    // layers only.
    if (flat)
        return true;
    const Vec3 low = at.min - place.origin, high = at.max - place.origin;
    // Takes the corner that lies farthest along `n`. If even that is behind a plane, the whole box
    // is; a box near a corner of the view may pass unseen.
    const auto farthest = [&](Vec3 n) {
        return std::max(n.x * low.x, n.x * high.x) + std::max(n.y * low.y, n.y * high.y) +
               std::max(n.z * low.z, n.z * high.z);
    };
    const auto inside_of = [&](const Planes& planes) {
        return std::ranges::none_of(planes, [&](Vec3 n) { return farthest(n) < 0.0f; });
    };
    const bool outdoors = inside && (thing.far || thing.visual->outdoors());
    // What ends before the nearest corner of the openings cannot lie behind them.
    if (outdoors && farthest(-place.basis.z) < wall_m_)
        return false;
    return std::ranges::any_of(views_, [&](const View& view) {
        return outdoors ? view.through && inside_of(*view.through) : inside_of(view.planes);
    });
}
