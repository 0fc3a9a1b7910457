/*
 * Finds which parts of the screen must be drawn anew and which can stay from the last picture.
 * `find` first looks for a reason to redraw everything; without one it gathers the places of
 * changed things, the shadows that fall differently and the glass that may show either, in one
 * area for near things and one for far ones. The frame block and eye it keeps are what the next
 * `find` compares with, and what `hold_eye` puts back when the eye has hardly moved. So `hold_eye`
 * has to run before `find` in a frame.
 */
#include "platform/render/changed_parts.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstring>
#include <map>

#include "platform/device/arguments.h"

namespace {

// Boxes as close as they are worth it. A hedge stands round the whole house.
std::span<const Box> parts_of(const Thing& thing) {
    if (!thing.limbs.empty())
        return thing.limbs;
    if (thing.visual->outdoors() && !thing.patches.empty())
        return thing.patches;
    // The span points into the thing itself, so it must not outlive it.
    return {&thing.bounds, 1};
}

}  // namespace

// Puts the last eye back if the new one is nearly the same, so that a tiny drift does not redraw
// the screen. The four corners of the view, at 0.4 m and at 10 m, are projected with the kept
// matrix; each must land close to where the new eye has it. On true both `eye` and the camera part
// of `frame` are overwritten.
bool ChangedParts::hold_eye(Eye& eye, FrameBlock& frame, float pixels) const {
    constexpr float NEAR_M = 0.4f, FAR_M = 10.0f;
    constexpr std::size_t CAMERA = offsetof(FrameBlock, sun_matrix);
    const auto strays = [&](float x, float y, float depth_m) {
        const Vec3 at = eye.place * (Vec3{x * eye.half.x, y * eye.half.y, -1.0f} * depth_m);
        // Clip space is 2 wide, hence twice the pixels: on a screen of 1000, a drift of 0.002
        // gives 2.0, which is one pixel. A point behind the kept eye counts as strayed before
        // anything is divided by its w.
        const Vec4 p = frame_.near_view * Vec4{at.x, at.y, at.z, 1.0f};
        return p.w <= 0.0f || std::hypot((p.x / p.w - x) * frame.screen.x,
                                         (p.y / p.w - y) * frame.screen.y) >= 2.0f * pixels;
    };
    // Without `rules_.eye` no drift is allowed: as many leading bytes as `near_view` takes must
    // match bit for bit.
    bool holds = kept_ && !eye.flat && frame_.screen == frame.screen &&
                 frame_.clip_range == frame.clip_range && eye_.layers == eye.layers &&
                 (rules_.eye || std::memcmp(&frame_, &frame, sizeof frame.near_view) == 0);
    // Once `holds` is false no corner is projected, so the kept matrix goes unused before there is
    // a first picture.
    for (const float x : {-1.0f, 1.0f})
        for (const float y : {-1.0f, 1.0f})
            for (const float depth_m : {NEAR_M, FAR_M})
                holds = holds && !strays(x, y, depth_m);
    if (!holds)
        return false;
    // The time lies in the part that is copied back and has to run on, or whatever reads it would
    // stand still with the eye.
    const float time_s = frame.eye.w;
    std::memcpy(static_cast<void*>(&frame), &frame_, CAMERA);
    frame.eye.w = time_s;
    eye = eye_;
    return true;
}

void ChangedParts::find(const Now& now, Eye& eye, RoomLight& light, DrawCalls& draws,
                        ProgramStore& programs) {
    area.begin(now.size.width, now.size.height);
    far_area.begin(now.size.width, now.size.height);
    eye.aim(area.whole(), area.whole());
    const bool was_deep = deep;
    deep = now.world.camera() && std::ranges::any_of(now.list.things(), [](const auto& thing) {
               return thing->shown && thing->far;
           });
    // Has to come before `whole_because`, which reads the two flags set in here.
    const std::vector<Glass> glass = find_glass(now, eye);

    std::string because = whole_because(now);
    if (because.empty() && deep != was_deep)
        because = "the outdoors";
    anew = !because.empty();
    if (anew)
        take_all(eye);
    // From here on the kept values describe this frame. Moved above `whole_because`, they would be
    // compared with themselves and no change would be found.
    kept_ = now.world.camera() != nullptr;
    frame_ = now.frame;
    eye_ = eye;
    air_ = now.world.environment();
    gathered_ = now.list.still().gathered();
    if (!anew) {
        look_at_still(now, eye, light, draws, programs);
        // Renewed before `add_changes`, which cuts everything outdoors to these holes.
        openings_.clear();
        for (const Box& opening : eye.openings)
            openings_.push_back(area.hole(opening));
        add_changes(now, now.list.visible().places(), now.list.visible().shadows(), light, area,
                    far_area);
        if (log)
            tell(now, light);
    }
    // Glass may bend whatever has changed into its own place.
    if (any()) {
        constexpr float SOFT = 32.0f;  // pixels that who only looks behind itself looks aside
        const Vec3 aside{2.0f * SOFT * now.frame.screen.z, 2.0f * SOFT * now.frame.screen.w, 0.0f};
        for (const auto& [seen, here] : glass) {
            const Box behind{seen.min - aside, seen.max + aside};
            // Glass that may look elsewhere is redrawn after any change, glass that reads only its
            // own place just when something changed there or within the soft rim around it.
            if (!here || area.has(behind) || far_area.has(behind))
                area.add(seen);
        }
    }
    area.settle();
    far_area.settle();
    if (log && area.all())
        log->whole(because.empty() ? "many changes" : because);
}

// Everything near is taken, but of the far only what the openings let through, and nothing at all
// when no far thing is shown.
void ChangedParts::take_all(const Eye& eye) {
    anew = true;
    area.add_all();
    area.settle();
    if (deep)
        for (const Box& opening : eye.openings)
            far_area.add(opening);
    far_area.settle();
    // Stays until the next whole drawing, as the measure for `share`.
    far_pixels_ = far_area.pixels();
}

// On the screen: what shows the scene, maybe elsewhere.
std::vector<ChangedParts::Glass> ChangedParts::find_glass(const Now& now, const Eye& eye) {
    // Both flags speak of this frame's glass alone, so they start anew each time. Glass out of
    // sight or off the screen does not set them.
    looks_through = looks_deep = false;
    std::vector<Glass> glass;
    for (const Draw& draw : now.list.blended()) {
        const ProgramSource& source = *draw.material->source;
        if (!now.world.camera() || !(source.reads_scene || source.reads_depth) ||
            !eye.sees(*draw.thing))
            continue;
        const Box there = seen_in(now.frame.near_view, draw.thing->bounds.grown(OVERLAY_M));
        if (common(there, WHOLE_SCREEN).empty())
            continue;
        glass.push_back({there, source.reads_here});
        looks_through |= source.reads_scene;
        looks_deep |= source.reads_depth;
    }
    return glass;
}

// Empty: what did not change can stay.
std::string ChangedParts::whole_because(const Now& now) const {
    // Must stay first: the kept frame block means nothing until one picture has been made.
    if (!kept_ || !now.world.camera())
        return "a first picture";
    if (now.world.draw_whole || arguments().has("--redraw-all"))
        return "a wish";
    if (now.last.size() != now.size)
        return "the size";
    if (air_ != now.world.environment())
        return "the environment";
    FrameBlock same = now.frame;
    same.eye.w = frame_.eye.w;  // whoever reads the time is among the changes
    // Each entry reaches from its offset up to that of the next, so "the sun" covers `sun_matrix`
    // up to but without `sky`. The entries have to ascend in the order of FrameBlock; the last one
    // only marks the end.
    constexpr struct {
        std::size_t from;
        const char* what;
    } PARTS[]{{0, "the camera"},
              {offsetof(FrameBlock, sun_matrix), "the sun"},
              {offsetof(FrameBlock, sky), "the room's light"},
              {offsetof(FrameBlock, spot_matrix), "a lamp"},
              {offsetof(FrameBlock, far_blur), "the far blur"},
              {offsetof(FrameBlock, lamp_count), "a lamp"},
              {sizeof(FrameBlock), ""}};
    const auto *is = reinterpret_cast<const char*>(&same),
               *was = reinterpret_cast<const char*>(&frame_);
    for (std::size_t i = 0; i + 1 < std::size(PARTS); ++i) {
        const std::size_t from = PARTS[i].from, to = PARTS[i + 1].from;
        // The bytes are compared, not the values, so even 0.0 against -0.0 counts as a change. The
        // first part that differs gives the reason.
        if (std::memcmp(is + from, was + from, to - from) != 0)
            return PARTS[i].what;
    }
    if (gathered_ != now.list.still().gathered())
        return "things gathered";
    // Such glass needs the copy that goes with the last picture, with depth if any of it reads
    // depth.
    if (!now.only_counts && (looks_through || looks_deep) && !now.last.has_copy(looks_deep))
        return "glass that reads the scene";
    return {};
}

// The areas are handed in, so that `tell` can ask for a single thing with areas of its own. Boxes
// not yet on the screen are projected first, and a change outdoors counts only where an opening
// shows it.
void ChangedParts::add_changes(const Now& now, std::span<const VisibleChanges::Place> changes,
                               std::span<const VisibleChanges::Shadow> shadows, RoomLight& light,
                               RedrawArea& near, RedrawArea& far) const {
    for (const VisibleChanges::Place& change : changes) {
        const Box seen = change.on_screen ? change.box : seen_in(now.frame.near_view, change.box);
        RedrawArea& there = change.far ? far : near;
        if (change.outdoors)
            there.add(seen, openings_);
        else
            there.add(seen);
    }
    for (RoomLight::Shadows* lamp : {&light.sun, &light.spot})
        if (lamp->on && !shadows.empty())
            add_shadows(now, shadows, *lamp, near);
}

bool ChangedParts::shows_outdoors(const Box& seen) const {
    return std::ranges::any_of(
        openings_, [&](const RedrawArea::Hole& hole) { return !common(hole.seen, seen).empty(); });
}

// Works in the lamp's view, where a shadow runs straight along z. Still surfaces come first, by
// the squares in which the shadows are seen, or by the whole shadow boxes if `each_seen` cannot
// tell. Then the remaining things are tried patch by patch or part by part.
void ChangedParts::add_shadows(const Now& now, std::span<const VisibleChanges::Shadow> changes,
                               RoomLight::Shadows& lamp, RedrawArea& near) const {
    LightReach& reach = lamp.reach;
    // The soft rim in clip units of the lamp: a `soft` of 3 on a map of 2048 gives 6 / 2048, about
    // 0.003, on each side.
    const float aside = 2.0f * static_cast<float>(reach.soft) / static_cast<float>(lamp.map.size());
    reach.begin_shadows();
    for (const VisibleChanges::Shadow& change : changes) {
        const Box box = change.caster.seen_from(lamp.view);
        reach.add_shadow({box.min - Vec3{aside, aside, 0.01f}, box.max + Vec3{aside, aside, 0.0f}});
    }
    const Mat4 to_room = lamp.view.inverse(), to_screen = now.frame.near_view * to_room;
    const auto in_room = [&](Vec3 at) {
        const Vec4 p = to_room * Vec4{at.x, at.y, at.z, 1.0f};
        // The division by w keeps this right for a lamp with perspective too.
        return Vec3{p.x, p.y, p.z} / p.w;
    };
    if (!reach.each_seen([&](const RedrawArea::Part& square) { near.add(square); }))
        reach.each_shadow([&](const Box& lit) { near.add(seen_in(to_screen, lit)); });
    // The map of still things knows nothing of these.
    for (const auto& thing : now.list.things()) {
        // Passed over is what is hidden, unlit, far or redrawn anyway, what stands still and
        // throws a shadow, as that was dealt with above, and what no shadow comes near.
        if (!thing->shown || !thing->lit || thing->far || thing->seen.redrawn ||
            (thing->throws && !thing->moving) ||
            !reach.falls_near(seen_in(lamp.view, thing->bounds)))
            continue;
        if (thing->seen.closely) {
            // The boxes on the screen can be used only if there is one for each patch; otherwise
            // each patch is projected here.
            const bool on_screen = thing->seen_patches.size() == thing->patches.size();
            const std::vector<bool>& moved = thing->seen.moved_patches;  // and are drawn anyway
            for (std::size_t i = 0; i < thing->patches.size(); ++i) {
                const Box& patch = thing->patches[i];
                // An empty `moved` means that no patch moved, so it must be tested before it is
                // indexed.
                if ((moved.empty() || !moved[i]) && reach.falls_on(seen_in(lamp.view, patch)))
                    near.add(on_screen ? thing->seen_patches[i]
                                       : seen_in(now.frame.near_view, patch.grown(OVERLAY_M)));
            }
            continue;
        }
        const bool outdoors = thing->visual->outdoors();
        for (const Box& part : parts_of(*thing)) {
            const Box lit_part = seen_in(lamp.view, part);
            if (!reach.falls_near(lit_part))
                continue;
            const Box whole = seen_in(now.frame.near_view, part);
            // Outdoors, a part that no opening shows cannot be seen, so its rays need not be
            // followed.
            if (outdoors && !shows_outdoors(whole))
                continue;
            reach.each_shadow_in(lit_part, [&](const Box& rays) {
                // A box of the room stands askew to the light, and most rays near it pass it by.
                const Vec3 middle = rays.center();
                const Vec3 from = in_room({middle.x, middle.y, rays.min.z}),
                           to = in_room({middle.x, middle.y, rays.max.z});
                // One ray through the middle stands for the whole bundle. This is how far a corner
                // of the bundle lies from it in the room, at the wider end, and the part is grown
                // by as much so that rays at the rim still count.
                const float wide =
                    std::max(distance(from, in_room(rays.min)), distance(to, in_room(rays.max)));
                const Box reached = part.grown(wide);
                // Entered from both ends, each fraction is measured from its own start. With the
                // ray from 0 to 10 and a part from 4 to 7, `first` is 0.4 and `last` is 0.3, which
                // gives the points 4 and 7.
                const auto first = reached.enter(from, to), last = reached.enter(to, from);
                if (!first || !last)
                    return;
                const Box lit = Box{}.add(lerp(from, to, *first)).add(lerp(to, from, *last));
                const Box shadow = seen_in(now.frame.near_view, lit.grown(wide));
                // The grown box can reach beyond the part, and nothing of this shadow shows there,
                // so it is cut to the part's own place on the screen.
                const Box there{max(shadow.min, whole.min), min(shadow.max, whole.max)};
                if (outdoors)
                    near.add(there, openings_);
                else
                    near.add(there);
            });
        }
    }
}

// Tells the lamps where all that stands still is seen, once for each rest of the eye.
void ChangedParts::look_at_still(const Now& now, const Eye& eye, RoomLight& light, DrawCalls& draws,
                                 ProgramStore& programs) const {
    const Mat4 to_room = now.frame.near_view.inverse();
    const auto sight = [&](const RoomLight::Shadows& lamp) {
        // The matrix leads from the eye's clip space through the room into the lamp's view.
        // Together with the size and the revision of the still things it tells whether an earlier
        // look still holds.
        return LightReach::Sight{lamp.view * to_room, now.size.width, now.size.height,
                                 now.list.still_revision()};
    };
    const auto asks = [&](const RoomLight::Shadows& lamp) {
        return rules_.sight && lamp.on && !lamp.reach.looked(sight(lamp));
    };
    // Asked before anything is made, so that a resting eye costs no depth pass.
    if (!asks(light.sun) && !asks(light.spot))
        return;
    const GlTexture depth = GlTexture::make();
    const GlFramebuffer framebuffer = GlFramebuffer::make();
    glActiveTexture(GL_TEXTURE0 + UNIT_SCRATCH);
    glBindTexture(GL_TEXTURE_2D, depth);
    glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT24, now.size.width, now.size.height);
    // A depth texture read without comparison has to be sampled with nearest, or it counts as
    // incomplete.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depth, 0);
    // Only depth is attached, so no colour is to be written.
    const GLenum none = GL_NONE;
    glDrawBuffers(1, &none);
    glViewport(0, 0, now.size.width, now.size.height);
    glDepthRangef(0.0f, 1.0f);
    // A clear obeys the depth mask, so writing has to be on before it.
    glDepthMask(GL_TRUE);
    glClear(GL_DEPTH_BUFFER_BIT);
    draws.begin();
    cast_still(now.list, draws, now.frame.near_view, &eye);
    for (RoomLight::Shadows* lamp : {&light.sun, &light.spot})
        if (asks(*lamp))
            lamp->reach.look(depth, sight(*lamp), programs);
    draws.begin();
}

// For developers: what each thing that changed would cost alone.
void ChangedParts::tell(const Now& now, RoomLight& light) const {
    struct Asked {
        std::vector<VisibleChanges::Place> changes;
        std::vector<VisibleChanges::Shadow> shadows;
    };
    // Whatever has no visual any more shares the entry under null and is told as "what left".
    std::map<const Visual*, Asked> by_thing;
    for (const VisibleChanges::Place& change : now.list.visible().places())
        by_thing[change.what].changes.push_back(change);
    for (const VisibleChanges::Shadow& change : now.list.visible().shadows())
        by_thing[change.what].shadows.push_back(change);
    // Runs the same steps as `find`, but for one thing and without glass. Places that several
    // things share count for each of them, so the numbers can add up to more than the real cost.
    const auto asked_for = [&](const Asked& asked) {
        RedrawArea near, far;
        near.begin(now.size.width, now.size.height);
        far.begin(now.size.width, now.size.height);
        add_changes(now, asked.changes, asked.shadows, light, near, far);
        near.settle();
        far.settle();
        return share_of(near.pixels() + far.pixels());
    };
    for (const auto& [what, asked] : by_thing) {
        // The first number is for the places alone, the second adds the shadows. What covers no
        // pixel is not told.
        if (const float all = asked_for(asked); all > 0.0f)
            log->part(what ? what->path() : "what left", asked_for({asked.changes, {}}), all);
    }
}

float ChangedParts::share() const {
    return share_of(area.pixels() + far_area.pixels());
}

// Measured against a whole drawing, near and far: with 1,000,000 near pixels and 200,000 far ones,
// 300,000 redrawn give 0.25.
float ChangedParts::share_of(long pixels) const {
    return static_cast<float>(pixels) / static_cast<float>(area.whole().pixels() + far_pixels_);
}
