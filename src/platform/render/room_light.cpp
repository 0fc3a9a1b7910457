/*
 * Fills the light part of a frame block and keeps the shadow maps of one sun and one spot lamp.
 * `shine` writes the surrounding light, chooses the brightest sun and the strongest lamps, and
 * sends those that throw shadows through `draw_shadows`. That keeps still things in a layer of
 * their own, redraws it only where they changed, and then draws the moving ones over it. What was
 * aimed, seen and counted last time is kept between frames and decides how much is drawn again.
 * `bind` then hands the maps to the programs, and `release` takes their samplers off the units.
 */
#include "platform/render/room_light.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <vector>

#include "platform/base/numbers.h"
#include "platform/render/draw_state.h"

namespace {

constexpr int NO_SHADOWS = 16;      // pixels of a map that only has to be there
constexpr float SPOT_NEAR = 0.05f;  // of its range
constexpr float SUN_STEP =
    0.0044f;  // a quarter of a degree: then the still shadows are drawn again

Vec4 with(Vec3 v, float w = 0.0f) {
    return {v.x, v.y, v.z, w};
}
Vec3 linear(Color c) {
    const Color l = c.to_linear();
    return {l.r, l.g, l.b};
}

// Parts of a lamp's map. What reaches into several is drawn once: between them it falls on itself,
// as it was.
class MapParts {
public:
    MapParts(const RedrawArea& area, const Mat4& lamp) : lamp_(lamp) {
        // From texels to the range of `seen_in`: in a map of 1024, texel 256 lies at -0.5. The
        // depth of the parts is far wider than -1 to 1, so that it rules nothing out.
        const auto at = [&](int texel) {
            return static_cast<float>(texel) * 2.0f / static_cast<float>(area.whole().right) - 1.0f;
        };
        for (const RedrawArea::Part& part : area.parts())
            parts_.push_back(
                {{at(part.left), at(part.low), -10.0f}, {at(part.right), at(part.high), 10.0f}});
    }
    [[nodiscard]] bool reached_by(const Box& box) const {
        const Box seen = seen_in(lamp_, box);
        return std::ranges::any_of(parts_,
                                   [&](const Box& part) { return seen.overlaps(part, -0.01f); });
    }

private:
    // Only a reference: the matrix has to outlive this object.
    const Mat4& lamp_;
    std::vector<Box> parts_;
};

// Things that move are many, and most lie beside what has changed.
void cast_moving(const SceneList& list, DrawCalls& draws, const Mat4& view, const MapParts& parts) {
    for (const std::vector<Draw>* each : {&list.solid(), &list.blended()}) {
        for (const Draw& draw : *each) {
            // `cast_still` asks for the opposite of `moving`, so nothing is cast into both layers.
            // The box of the whole thing is asked before its patches, which spares most things the
            // finer test.
            if (draw.shadow && draw.thing->shown && draw.thing->moving && !draw.thing->gathered &&
                parts.reached_by(draw.thing->bounds))
                draws.cast(draw, view, [&](const Box& patch) {
                    // A patch can stray from its box by this much, so the box is widened before it
                    // is asked.
                    return parts.reached_by(patch.grown(draw.strays_m()));
                });
        }
    }
}

void paint(const Environment& air, FrameBlock& frame) {
    // Colors are made linear before they are multiplied; the products would be wrong in the stored
    // form.
    const Vec3 ambient = linear(air.ambient_color) * air.ambient_energy;
    const PaintedLight& p = air.painted;
    frame.sky = with(p.sky * ambient);
    frame.ground = with(p.ground * ambient);
    // Here and below, the fourth number carries a value of its own beside the color or place: rim,
    // reach or exposure.
    frame.fill = with(p.fill * ambient, p.rim);
    frame.window = with(p.window * ambient);
    frame.window_at = with(air.window_at, air.window_reach);
    frame.through = with(p.through * ambient);
    frame.bounce = with(p.bounce * ambient);
    frame.bounce_tilt = with(p.bounce_tilt);
    frame.far_blur = {air.far_blur_from, air.far_blur_to, air.far_blur, air.exposure};
}

void add_lamp(const PointLight& lamp, int number, FrameBlock& frame) {
    const Transform& place = lamp.global_transform();
    frame.lamp_at[number] = with(place.origin, lamp.range);
    frame.lamp_color[number] = with(linear(lamp.color) * lamp.energy, 0.9f + lamp.attenuation);
    // No cosine is below -1, so -2 cuts nothing off and the lamp shines all around. A spot puts
    // the cosine of its angle here instead: 0.5 for 60 degrees.
    frame.lamp_axis[number] = with({}, -2.0f);
    frame.lamp_more[number] = {0.0f, static_cast<float>(lamp.layers), 0.0f, 0.0f};
    if (const auto* spot = as<const SpotLight>(&lamp)) {
        frame.lamp_axis[number] =
            with(-place.basis.z.normalized(), std::cos(radians(spot->angle_deg)));
        // An attenuation of 1 gives 0.45. The lower limit keeps the value above zero even for 0.
        frame.lamp_more[number].x = std::clamp(0.45f * spot->angle_attenuation, 0.02f, 1.0f);
    }
}

}  // namespace

void cast_still(const SceneList& list, DrawCalls& draws, const Mat4& view, const Eye* eye,
                const std::function<bool(const Box&)>& reaches) {
    const auto wanted = [&](const Thing& thing, const Box& at) {
        // A null eye and an empty `reaches` each mean no limit of that kind.
        return thing.shown && (!eye || eye->sees(thing, at)) && (!reaches || reaches(at));
    };
    for (const StillBatch::Group& group : list.still().groups()) {
        if (!group.look->shadow)
            continue;
        // Without an eye the caller has set one state for all casting, and it must stay as it is.
        if (eye)
            draws.set_state(group.look->state);
        draws.cast(group, view, wanted);
    }
    for (const std::vector<Draw>* each : {&list.solid(), &list.blended()}) {
        for (const Draw& draw : *each) {
            if (!draw.shadow || draw.thing->moving || draw.thing->gathered ||
                !wanted(*draw.thing, draw.thing->bounds))
                continue;
            if (eye)
                draws.set_state(draw.state);
            draws.cast(draw, view);
        }
    }
}

void RoomLight::shine(const SpaceWorld& world, const SceneList& list, FrameBlock& frame,
                      DrawCalls& draws, ProgramStore& programs) {
    paint(world.environment(), frame);
    // Cleared first, as nothing below writes these when no sun or shadowed spot is lit. A first
    // number of -1 matches no lamp, as lamps count from 0.
    frame.sunlight = frame.sun_more = {};
    frame.spot_more = {-1.0f, 0.0f, 0.0f, 0.0f};
    sun.on = spot.on = false;

    const SunLight* brightest = nullptr;
    std::vector<const PointLight*> lamps;
    for (const Light* light : world.lights()) {
        if (!light->visible_in_tree() || light->energy <= 0.0f)
            continue;
        if (const auto* as_sun = as<const SunLight>(light)) {
            // There is room for one sun. Among equals the first one stays.
            if (!brightest || as_sun->energy > brightest->energy)
                brightest = as_sun;
        } else if (const auto* lamp = as<const PointLight>(light)) {
            lamps.push_back(lamp);
        }
    }
    if (brightest)
        shine_sun(*brightest, world, list, frame, draws, programs);

    // The strongest where the player looks; nobody misses a faint one far away.
    if (lamps.size() > MAX_LAMPS)
        std::ranges::partial_sort(lamps, lamps.begin() + MAX_LAMPS, std::greater{},
                                  [](const PointLight* l) { return l->energy * l->range; });
    // Where there were too many, only the first MAX_LAMPS are in order, and the rest is dropped.
    // Otherwise the lamps keep the order of the world.
    const int count = std::min(static_cast<int>(lamps.size()), MAX_LAMPS);
    frame.lamp_count = {static_cast<float>(count), 0.0f, 0.0f, 0.0f};
    for (int i = 0; i < count; ++i) {
        const PointLight& lamp = *lamps[static_cast<std::size_t>(i)];
        add_lamp(lamp, i, frame);
        // One map for all spots: the first that throws shadows gets it, and the others shine
        // without.
        if (const auto* light = as<const SpotLight>(&lamp); light && light->shadows && !spot.on)
            shine_spot(*light, i, world, list, frame, draws, programs);
    }
    // `bind` binds these maps whether or not they are used, so each needs at least a small one.
    if (sun.map.size() == 0)
        sun.map.resize(NO_SHADOWS);
    // Gives up the large map. When a spot is lit again, `resize` reports a new one, and all its
    // shadows are drawn afresh.
    if (!spot.on)  // most of the day
        spot.map.resize(NO_SHADOWS);
    sun_cells_.resize(sun.map.size());
}

void RoomLight::shine_sun(const SunLight& light, const SpaceWorld& world, const SceneList& list,
                          FrameBlock& frame, DrawCalls& draws, ProgramStore& programs) {
    const RenderQuality& quality = world.quality;
    const Vec3 from = light.global_transform().basis.z.normalized();
    // `resize` stands first, so that it runs whatever the other tests say. The direction is
    // compared with that of the last aim, not of the last frame, so small steps add up until they
    // count. Between unit vectors the distance is nearly the angle in radians.
    const bool fresh = sun.map.resize(light.shadows ? quality.shadow_size : NO_SHADOWS) ||
                       distance(from, sun_from_) > SUN_STEP || sun_box_ != light.shadow_box;
    if (fresh)
        aim_sun(light, from, quality.shadow_size);
    frame.sun_matrix = sun.view;
    // The direction is that of now, while the matrix stays as last aimed: shading follows the sun
    // smoothly, its shadows in steps.
    frame.sun_direction = with(from, sun_texel_m_);
    frame.sunlight = with(linear(light.color) * light.energy,
                          std::tan(radians(light.size_deg)) * 0.5f * light.shadow_blur);
    frame.sun_more = {sun_depth_m_, light.shadows ? 1.0f : 0.0f, static_cast<float>(light.layers),
                      1.0f / static_cast<float>(quality.shadow_size)};
    sun.on = light.shadows;
    if (!sun.on)
        return;
    sun.reach.soft = quality.soft_shadows ? 14 : 8;  // as `sun_shadow_` does
    const RedrawArea area = draw_shadows(sun, list, fresh || world.draw_whole, draws, programs);
    // Softness is turned from meters into texels over the whole depth of the map: a depth of 10, a
    // spread of 0.005 and texels of 0.01 m give 5.
    sun_cells_.renew(sun.map.now(), area,
                     {.softness = sun_depth_m_ * frame.sunlight.w / sun_texel_m_,
                      .least = quality.soft_shadows ? 1.3f : 2.2f},
                     programs);
    draws.begin();
}

// The map covers what the light can reach: its box, seen from the sun. Things outside may still
// throw a shadow in, so it begins well before the box.
void RoomLight::aim_sun(const SunLight& light, Vec3 from, int map_size) {
    sun_from_ = from;
    sun_box_ = light.shadow_box;
    const Vec3 center = sun_box_.center();
    // Under a sun that stands almost overhead, UP would run along the line of sight and give no
    // sideways direction, so the x axis takes its place.
    const Transform view = Transform::looking_at(center + from * 3.5f, center,
                                                 std::abs(from.y) > 0.99f ? Vec3{1, 0, 0} : UP);
    const Box seen = view.inverse() * sun_box_;
    // The view looks along -z, so what lies ahead has negative z and the far end is in
    // `-seen.min`. A box that reaches 2 m to either side of its center along the light ends 5.5 m
    // away, which makes the depth 5.6.
    const Vec3 reach = max(seen.max, -seen.min);
    sun_depth_m_ = reach.z + 0.1f;
    sun.view = Mat4::orthographic(2.0f * reach.x, 2.0f * reach.y, 0.0f, sun_depth_m_) *
               Mat4(view.inverse());
    // The longer side decides: reaches of 4 and 3 m in a map of 2048 give texels of about 4 mm.
    sun_texel_m_ = 2.0f * std::max(reach.x, reach.y) / static_cast<float>(map_size);
}

void RoomLight::shine_spot(const SpotLight& light, int number, const SpaceWorld& world,
                           const SceneList& list, FrameBlock& frame, DrawCalls& draws,
                           ProgramStore& programs) {
    const bool new_map = spot.map.resize(world.quality.shadow_size / 2);
    const Transform& place = light.global_transform();
    // Any scale of the lamp is taken out, or it would distort the view.
    const Transform straight{place.basis.orthonormalized(), place.origin};
    // Three degrees to spare on either side of the cone, and 150 at most: an angle of 30 gives 66,
    // while 75 would give 156 and is cut.
    const Mat4 view = Mat4::perspective(radians(std::min(light.angle_deg * 2.0f + 6.0f, 150.0f)),
                                        1.0f, light.range * SPOT_NEAR, light.range) *
                      Mat4(straight.inverse());
    // Unlike the sun there is no tolerance: the slightest change of the view makes the whole map
    // fresh.
    const bool fresh = new_map || std::memcmp(&spot.view, &view, sizeof view) != 0;
    spot.view = frame.spot_matrix = view;
    spot.on = true;
    frame.spot_more = {static_cast<float>(number), 1.8f / static_cast<float>(spot.map.size()),
                       light.shadow_opacity, light.shadow_blur};
    draw_shadows(spot, list, fresh || world.draw_whole, draws, programs);
}

RedrawArea RoomLight::draw_shadows(Shadows& shadows, const SceneList& list, bool fresh,
                                   DrawCalls& draws, ProgramStore& programs) {
    ShadowMap& map = shadows.map;
    const RedrawArea still = changes_of_still(shadows, list, fresh);
    // Notes this update and keeps the one before, for the test below.
    const std::uint64_t last = std::exchange(map.update, list.updates());
    RedrawArea area;
    area.begin(map.size(), map.size());
    for (const VisibleChanges::Shadow& change : list.visible().shadows())
        area.add(change.caster.seen_from(shadows.view));
    // Where the still layer changes, the moving one has to be drawn again too, since it lies over
    // it.
    for (const RedrawArea::Part& part : still.parts())
        area.add(part);
    // From 7 to 8 nothing was missed. From 7 to 9 one list went by unseen, and its changes are
    // unknown.
    if (last + 1 < map.update)  // a lamp that was off has missed something
        area.add_all();
    area.settle();
    shadows.reach.listen();
    if (!still.empty()) {
        set_gl_state_of_casting(map.size());
        map.begin_still(still);
        const MapParts parts(still, shadows.view);
        // When all is drawn again, an empty function spares the test of each box.
        cast_still(
            list, draws, shadows.view, nullptr,
            still.all() ? std::function<bool(const Box&)>()
                        : [&](const Box& box) { return parts.reached_by(box); });
        glDisable(GL_POLYGON_OFFSET_FILL);
        shadows.reach.measure(map.still(), map.size(), programs);
        draws.begin();
    }
    // Nothing has changed, so the map keeps what it shows.
    if (area.empty())
        return area;
    set_gl_state_of_casting(map.size());
    map.begin_moving(area);
    // One rectangle around all parts limits the pixels; `cast_moving` tests the parts one by one.
    const RedrawArea::Part round = area.round();
    glEnable(GL_SCISSOR_TEST);
    glScissor(round.left, round.low, round.width(), round.height());
    cast_moving(list, draws, shadows.view, MapParts(area, shadows.view));
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_POLYGON_OFFSET_FILL);
    // State was set here past `draws`, so what it remembers no longer holds.
    draws.forget_state();
    return area;
}

// What stood still and does no longer, or the other way round, leaves the rest of their shadows as
// it is.
RedrawArea RoomLight::changes_of_still(Shadows& shadows, const SceneList& list, bool fresh) {
    RedrawArea area;
    area.begin(shadows.map.size(), shadows.map.size());
    const auto changes = list.still_changes(shadows.map.still_revision);
    // Without an answer from the list, what changed since that revision is unknown, so everything
    // counts as changed.
    if (fresh || !changes)
        area.add_all();
    else
        for (const SceneList::StillChange& change : *changes)
            area.add(change.caster.seen_from(shadows.view));
    area.settle();
    // Noted after the question, so the next call hears only of what comes later. A second call for
    // the same map in one frame would find nothing.
    shadows.map.still_revision = list.still_revision();
    return area;
}

void RoomLight::hold_lamps(const FrameBlock& then, FrameBlock& frame) {
    constexpr float SEEN = 0.01f;  // of its strength
    // With another number of lamps, the same place may hold another lamp, so nothing is compared.
    if (then.lamp_count != frame.lamp_count)
        return;
    for (int i = 0; i < static_cast<int>(frame.lamp_count.x); ++i) {
        const Vec4& drawn = then.lamp_color[i];
        Vec4& now = frame.lamp_color[i];
        // At a strength of 2, changes below 0.02 are held back. A lamp that has gone fully dark is
        // always taken over, as no distance is below zero.
        if (drawn.w == now.w && distance(drawn.xyz(), now.xyz()) < SEEN * now.xyz().length())
            now = drawn;
    }
}

void RoomLight::bind() const {
    sun.map.bind(UNIT_SUN, UNIT_SUN_DEPTH);
    // The spot has no second unit for plain depth, hence -1.
    spot.map.bind(UNIT_SPOT, -1);
    sun_cells_.bind(UNIT_SUN_CELLS);
}

void RoomLight::release() {
    for (const int unit : {UNIT_SUN, UNIT_SUN_DEPTH, UNIT_SPOT})
        glBindSampler(static_cast<GLuint>(unit), 0);
}

void RoomLight::make_maps(int size) {
    sun.map.resize(size);
    // Only where there is none yet, so that a spot map in use is not shrunk.
    if (spot.map.size() == 0)
        spot.map.resize(NO_SHADOWS);
    sun_cells_.resize(size);
}
