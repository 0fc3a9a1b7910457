/*
 * Draws a 3D world into a picture that is kept from frame to frame, and redraws the parts of it
 * that changed. `renew` aims the eye, updates the list of draws, renews the shadows, has
 * `ChangedParts` find what to redraw and draws that; `show` then puts the kept picture on the
 * target and draws falling things over it. What lasts for one world is its `Stage`, which hangs on
 * the world. `frame_`, `eye_` and `draws_` are shared by all worlds, so `renew_shadows` and
 * `renew_whole`, which draw from them, belong right after the `renew` of the same world.
 */
#include "platform/render/space_renderer.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/system_info.h"
#include "platform/render/screen_image.h"

namespace {

constexpr float SHADOW_STEP = 0.5f;  // texels that things move before their shadows follow
constexpr float NO_STEP = 1e-6f;     // any way counts
constexpr double AIR_HZ = 10.0;      // how often what sways by itself moves on
constexpr float HALF_WAY = 0.7f;     // then a shorter way already counts
constexpr int SPARE = 2;  // pixels drawn and thrown away: some drivers cut the last ones badly

// Leaves the scissor test on, and `glClear` obeys it as well as drawing does. Whoever calls this
// must turn it off again, or the next full clear would reach just this part.
void cut(const RedrawArea::Part& part) {
    glEnable(GL_SCISSOR_TEST);
    glScissor(part.left, part.low, part.width(), part.height());
}

// Parts that lie close together. Whatever reaches into several of them is drawn once.
struct Neighbours {
    RedrawArea::Part round;
    std::vector<RedrawArea::Part> parts;
};

// `waste`: so many pixels between two of them cost less than drawing for each.
std::vector<Neighbours> find_neighbours(std::span<const RedrawArea::Part> parts, long waste) {
    // Close means that the two overlap, or that the box round both holds fewer than `waste` pixels
    // that belong to neither. Two parts of 10 x 10 in a row, 5 pixels apart, have a box of 25 x
    // 10: 250 - 100 - 100 = 50 wasted pixels, so they join from a `waste` of 51 on.
    const auto close = [&](const RedrawArea::Part& a, const RedrawArea::Part& b) {
        const bool touch = a.left < b.right && b.left < a.right && a.low < b.high && b.low < a.high;
        return touch || a.merged(b).pixels() - a.pixels() - b.pixels() < waste;
    };
    std::vector<Neighbours> found;
    for (const RedrawArea::Part& part : parts) {
        const RedrawArea::Part wide = part.grown(SPARE);
        Neighbours now{wide, {wide}};
        // A part can bridge groups that lay apart until now. Each merger makes `round` larger, so
        // the search starts again at the first group; it ends because each merger also takes one
        // group out of `found`.
        for (std::size_t i = 0; i < found.size();) {
            if (!close(found[i].round, now.round)) {
                ++i;
                continue;
            }
            now.round = now.round.merged(found[i].round);
            now.parts.insert(now.parts.end(), found[i].parts.begin(), found[i].parts.end());
            found.erase(found.begin() + static_cast<std::ptrdiff_t>(i));
            i = 0;  // it has grown
        }
        found.push_back(std::move(now));
    }
    return found;
}

// For developers: a frame round each part.
void show_area(const RedrawArea& area, Color color, const ScenePicture::Output& target) {
    constexpr int LINE = 3;
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    glClearColor(color.r, color.g, color.b, 1.0f);
    for (const RedrawArea::Part& p : area.parts()) {
        const int left = p.left * target.width / area.whole().right,
                  right = p.right * target.width / area.whole().right,
                  low = p.low * target.height / area.whole().high,
                  high = p.high * target.height / area.whole().high;
        for (const RedrawArea::Part& line : {RedrawArea::Part{left, low, right, low + LINE},
                                             {left, high - LINE, right, high},
                                             {left, low, left + LINE, high},
                                             {right - LINE, low, right, high}}) {
            cut(line);
            glClear(GL_COLOR_BUFFER_BIT);
        }
    }
    glDisable(GL_SCISSOR_TEST);
}

// As many as the driver takes for so many: one that draws with the processor takes four for two.
// Pictures that have equally many share their buffers.
int samples_for(int wanted) {
    static const std::vector<GLint> offered = [] {  // the most first
        GLint kinds = 0;
        glGetInternalformativ(GL_RENDERBUFFER, GL_RGBA8, GL_NUM_SAMPLE_COUNTS, 1, &kinds);
        std::vector<GLint> counts(static_cast<std::size_t>(kinds));
        glGetInternalformativ(GL_RENDERBUFFER, GL_RGBA8, GL_SAMPLES, kinds, counts.data());
        return counts;
    }();
    if (wanted <= 1 || offered.empty())
        return std::min(wanted, 1);
    // GL lists the counts in descending order, so the one before the first that is too small is
    // the smallest that is enough. With 8, 4 and 2 on offer, a wish for 3 stops at 2 and takes 4,
    // while 16 stops at once at 8 and has to do with that.
    const auto fewer = std::ranges::find_if(offered, [&](GLint count) { return count < wanted; });
    return fewer == offered.begin() ? offered.front() : *std::prev(fewer);
}

}  // namespace

SpaceRenderer::SpaceRenderer(TextureStore& textures) : textures_(textures) {
    frame_buffer_ = GlBuffer::make();
    glBindBuffer(GL_UNIFORM_BUFFER, frame_buffer_);
    glBufferData(GL_UNIFORM_BUFFER, sizeof(FrameBlock), nullptr, GL_DYNAMIC_DRAW);
}

// Made at the first use and owned by the world, so the reference is good no longer than
// `world.drawn`. The cast checks nothing: `world.drawn` must hold a `Stage` and nothing else.
SpaceRenderer::Stage& SpaceRenderer::stage_of(SpaceWorld& world) {
    if (!world.drawn)
        world.drawn = std::make_shared<Stage>(*this);
    return *std::static_pointer_cast<Stage>(world.drawn);
}

std::size_t SpaceRenderer::gpu_bytes() const {
    return meshes_.bytes() + textures_.bytes();
}

ProgramStore::Options SpaceRenderer::options_for(const RenderQuality& quality, bool grain) {
    return {.half_float = picture_size(quality, {}).half_float,
            .soft_shadows = quality.soft_shadows,
            .film_grain = grain,
            .half_colors = system_info().mobile() || arguments().has("--half-colors")};
}

ScenePicture::Size SpaceRenderer::picture_size(const RenderQuality& quality,
                                               const ScenePicture::Output& target) {
    // `most_pixels` limits the area, so a root limits each side: a target of 2000 x 1000 with
    // 500,000 allowed gives sqrt(0.25) = 0.5 and a picture of 1000 x 500, unless `quality.scale`
    // is smaller still. With no limit set the root is 1. An empty target divides by 1 instead of 0
    // and ends as a picture of 1 x 1.
    const auto pixels = static_cast<float>(target.width) * static_cast<float>(target.height);
    const float most = quality.most_pixels > 0 ? static_cast<float>(quality.most_pixels) : pixels;
    const float scale = std::min(quality.scale, std::sqrt(most / std::max(pixels, 1.0f)));
    const auto scaled = [&](int length) {
        return std::max(1, static_cast<int>(static_cast<float>(length) * scale));
    };
    static const bool floats = has_gl_extension("GL_EXT_color_buffer_half_float") ||
                               has_gl_extension("GL_EXT_color_buffer_float");
    return {scaled(target.width), scaled(target.height), samples_for(quality.samples),
            quality.half_float && floats};
}

void SpaceRenderer::set_options(Stage& stage, const SpaceWorld& world) {
    const bool grain = world.environment().film_grain;
    programs_.set_options(options_for(world.quality, grain));
    if (stage.quality == world.quality && stage.film_grain == grain)
        return;
    stage.quality = world.quality;
    stage.film_grain = grain;
    stage.list.forget_programs();
}

// Goes on where the last call stopped, as the progress lies in `stage.ready`. The clock is read
// after a step, not before, so even a call that comes too late tries one.
bool SpaceRenderer::prepare(SpaceWorld& world, const ScenePicture::Output& target,
                            std::int64_t until_us) {
    // A scripted run must not depend on how quick the machine is.
    if (Clock::by_frames())
        until_us = std::numeric_limits<std::int64_t>::max();
    Stage& stage = stage_of(world);
    stage.changed.forget();
    set_options(stage, world);
    glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_FRAME, frame_buffer_);
    const GettingReady::Needs needs{stage.list, stage.picture, stage.light, draws_,
                                    programs_,  meshes_,       tries_hidden};
    while (!stage.ready.go_on(world, picture_size(world.quality, target), target, needs, until_us))
        if (Clock::real_us() >= until_us)
            return false;
    return true;
}

// Each step needs the one before: `look` sets the eye by which the list is updated, the shadows
// need the list, and changes can be told when list, frame and light are all up to date. The answer
// is also true when something fell, since `show` draws that on the target while the kept picture
// stays as it is.
bool SpaceRenderer::renew(SpaceWorld& world, const ScenePicture::Output& target, double time_s) {
    tidy();
    draws_.counts = {};
    draws_.begin();
    Stage& stage = stage_of(world);
    if (!target.clear)  // no view on a page
        room_ = std::static_pointer_cast<Stage>(world.drawn);
    set_options(stage, world);
    const ScenePicture::Size size = picture_size(world.quality, target);
    look(stage, world, size, target, time_s);

    stage.list.visible().shadow_step_m =
        rules_.shadows ? SHADOW_STEP * stage.light.sun_texel_m() : NO_STEP;
    stage.list.update(world, frame_.eye.w,
                      [&](const Thing& thing, const Box& at) { return eye_.sees(thing, at); });
    if (world.camera()) {
        upload(frame_);  // what sways throws its shadow as it hangs now
        stage.light.shine(world, stage.list, frame_, draws_, programs_);
        if (rules_.lamps && stage.changed.kept())
            RoomLight::hold_lamps(stage.changed.frame(), frame_);
        upload(frame_);
    }
    draws_.counts.shadow_calls = draws_.counts.draw_calls;

    stage.changed.log = log;
    stage.changed.find({world, stage.list, frame_, stage.picture, size, only_counts}, eye_,
                       stage.light, draws_, programs_);
    // `look` leaves a view with a width only if the eye stands. For a moving eye or none, `face`
    // gets nothing and forgets what turned to the last one.
    std::optional<StillBatch::View> resting;
    if (stage.list.visible().view.width > 0)
        resting = {eye_.place, eye_.half, eye_.layers};
    stage.list.still().face(
        resting, [&](const Thing& thing, const Box& at) { return eye_.sees(thing, at); });
    draws_.begin();  // the array of the last shadow is no longer bound
    stage.picture.begin(size);
    if (world.camera()) {
        draw_scene(stage, world, target.clear);
    } else {
        stage.picture.clear(world.environment().background, target.clear);
        stage.picture.keep({&stage.changed.area.whole(), 1});
    }
    world.counts = draws_.counts;
    if (notes)
        note_uses(stage);
    return stage.changed.any() || stage.list.visible().fell();
}

// A shelf of small pictures leaves much behind.
void SpaceRenderer::tidy() {
    constexpr std::uint64_t EVERY = 16;
    if (++frames_ % EVERY != 0)
        return;
    meshes_.drop_unused();
    textures_.drop_unused();
}

void SpaceRenderer::free_memory() {
    programs_.let_go_of_idle();
    meshes_.empty_idle();
    if (const auto room = room_.lock(); room && ProgramStore::holds_few())
        room->list.let_go_of_hidden_pictures();
}

// From where, and how sharply. Whoever moves asks `Sight` whether that shows.
void SpaceRenderer::look(Stage& stage, SpaceWorld& world, const ScenePicture::Size& size,
                         const ScenePicture::Output& target, double time_s) {
    constexpr double EARLY_S = 0.001;  // a frame that comes a little early still begins its step
    // Time is cut into steps of 0.1 s. A frame at 1.2995 s counts as 1.3005 s and begins step 13;
    // without the extra millisecond it would still show step 12.
    const double air_step = std::floor((time_s + EARLY_S) * AIR_HZ), beat = beat_at(time_s);
    const bool new_beat = std::exchange(stage.beat, beat) != beat,
               half_way = std::exchange(stage.air_step, air_step) != air_step;
    world.sight = {};
    stage.list.visible().view = {};
    if (const Camera* camera = world.camera()) {
        // With `rules_.air` the frame gets the time rounded down to its step: 1.37 s becomes 1.3
        // s. What sways then hangs the same in all frames of one step, and they need no redrawing
        // for its sake.
        eye_.look(*camera, {static_cast<float>(size.width), static_cast<float>(size.height)},
                  rules_.air ? air_step / AIR_HZ : time_s, frame_);
        const bool stands = stage.changed.hold_eye(eye_, frame_, world.least_step);
        if (stands)
            stage.list.visible().view = {frame_.near_view, size.width, eye_.place.origin};
        eye_.find_openings(rules_.openings ? world.outlook : std::nullopt, frame_.near_view);
        // `pixel` is how high one pixel is at a distance of 1 m: with `half.y` at 0.5 and 1000
        // rows, 0.001 m. `soon` is turned from points into pixels of the kept picture: 2 points of
        // 3 pixels each are 6 on the target, 3 if the picture is half as high, and 2.1 in a frame
        // that begins a step of the air.
        if (!eye_.flat)
            world.sight = {.eye = eye_.place.origin,
                           .pixel = 2.0f * eye_.half.y / static_cast<float>(size.height),
                           .step = rules_.steps ? world.least_step : NO_STEP,
                           .soon = world.soon_pt * world.point_px *
                                   static_cast<float>(size.height) /
                                   static_cast<float>(target.height) * (half_way ? HALF_WAY : 1.0f),
                           .beat = beat,
                           // An eye that moves has all drawn anyway.
                           .due = new_beat || !stands || !rules_.beats};
    }
    const RedrawArea::Part whole{0, 0, size.width, size.height};
    eye_.aim(whole, whole);
}

void SpaceRenderer::upload(const FrameBlock& frame) const {
    glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_FRAME, frame_buffer_);
    glBufferSubData(GL_UNIFORM_BUFFER, 0, sizeof frame, &frame);
}

// Two pictures can be at work. If the changes are `deep`, the far things get one of their own,
// which is drawn first; the near one is then cleared to transparent, so that the far one can show
// wherever nothing near is drawn.
void SpaceRenderer::draw_scene(Stage& stage, const SpaceWorld& world, bool clear) {
    const Color background = world.environment().background;
    const ChangedParts& changed = stage.changed;
    draws_.counts.redrawn += changed.share();
    if (only_counts)
        return;
    stage.light.bind();
    if (changed.anew && !clear) {  // a view on a page shows little
        programs_.begin_whole_picture();
        meshes_.begin_whole_picture();
    }
    if (changed.deep)
        stage.picture.make_far(background);
    else
        stage.picture.forget_far();
    draw_parts(stage, changed.far_area, background, clear, true);
    draw_parts(stage, changed.area, background, clear || changed.deep, false);
    // The copy that glass looks through is let go only by a frame that drew something and needed
    // none. A frame without changes says nothing about it.
    if (changed.any() && !changed.looks_through && !changed.looks_deep)
        stage.picture.forget_copy();
    RoomLight::release();
    // `draw_solid` leaves the depth range at one half, and draws may have switched the depth mask
    // and the winding. Whoever draws next in this context finds GL's defaults again.
    glDepthRangef(0.0f, 1.0f);
    glDepthMask(GL_TRUE);
    glFrontFace(GL_CCW);
}

// All parts in one pass: a phone's GPU reads, writes and waits for each.
void SpaceRenderer::draw_parts(Stage& stage, const RedrawArea& area, Color background, bool clear,
                               bool far) {
    if (area.parts().empty())
        return;
    constexpr long SHARE = 25;  // of all pixels: what lies between neighbours is only rejected
    const ChangedParts& changed = stage.changed;
    ScenePicture& picture = stage.picture;
    const bool glass = !far && (changed.looks_through || changed.looks_deep);
    const long all = area.whole().pixels();
    picture.begin(picture.size());
    // Up to 1/25 of the picture may be wasted between joined parts: 40,000 pixels of a million.
    // With glass the limit is so large that the parts come together in one bunch, because
    // `picture.copy` takes all parts of the area, and the solid things must stand in each of them
    // by then.
    for (const Neighbours& near : find_neighbours(area.parts(), glass ? 2 * all : all / SHARE)) {
        eye_.aim(near.parts, area.whole());
        clear_parts(picture, near.parts, area.all(), background, clear);
        if (!far)
            find_cover(stage, near.parts);
        draw_solid(stage, far);
        // What glass shows behind itself has to be finished, so the copy comes between solid and
        // blended things. It disturbs what was bound for drawing, hence both `begin` calls after
        // it.
        if (glass) {
            picture.copy(area.parts(), changed.looks_deep, changed.deep);
            if (changed.deep)
                picture.join_copy(area.parts(), programs_);
            picture.bind_copy();
            picture.begin(picture.size());
            draws_.begin();
        }
        // `draw_solid` may have left the scissor at the opening to the outdoors, and blended
        // things belong in all of `eye_.drawn`.
        cut(eye_.drawn);
        draw_blended(stage, far);
        glDisable(GL_SCISSOR_TEST);
    }
    if (far)
        picture.keep_far(area.parts());
    else
        picture.keep(area.parts());
}

// Between them all is covered, so that nothing is drawn there.
void SpaceRenderer::clear_parts(const ScenePicture& picture,
                                std::span<const RedrawArea::Part> parts, bool all, Color background,
                                bool transparent) const {
    glDepthMask(GL_TRUE);
    if (all)
        return picture.clear(background, transparent);
    cut(eye_.drawn);
    // `cover` closes all of `eye_.drawn` and the clears below open the parts again. A single part
    // fills `eye_.drawn` by itself, so there is nothing to close.
    if (parts.size() > 1)
        ScenePicture::cover();
    for (const RedrawArea::Part& part : parts) {
        cut(part);
        picture.clear(background, transparent);
    }
    cut(eye_.drawn);
}

// What the figures near the eye hide in these parts.
void SpaceRenderer::find_cover(const Stage& stage, std::span<const RedrawArea::Part> parts) {
    const ScenePicture::Size& size = stage.picture.size();
    const float metre_px = static_cast<float>(size.height) / (2.0f * eye_.half.y);
    const auto is_near = [&](const Thing& thing) {
        return !thing.seen_patches.empty() && !both_sides_ && eye_.sees(thing);
    };
    Box seen;
    float line_px = std::numeric_limits<float>::max();
    // All near things have to be looked at before the first is added: `cover_` begins with the box
    // round all their seen patches and with the thinnest hull line among them, counted in pixels.
    for (const auto& thing : stage.list.things()) {
        if (!is_near(*thing))
            continue;
        for (const Box& patch : thing->seen_patches)
            seen.add(patch);
        const float away = distance(eye_.place.origin, thing->bounds.center());
        line_px = std::min(
            line_px, GpuMesh::HULL_M * std::abs(thing->place.basis.scale().y) * metre_px / away);
    }
    cover_.begin({size.width, size.height, metre_px, parts}, seen, line_px);
    if (!cover_.any())
        return;
    for (const Draw& draw : stage.list.solid()) {
        const Thing& thing = *draw.thing;
        if (!draw.covers || !draw.seen_closely() || !is_near(thing))
            continue;
        for (std::size_t i = 0; i < draw.patches.size(); ++i) {
            const GpuMesh::Patch& patch = draw.patches[i];
            const std::size_t number = draw.first_patch + i;
            if (eye_.draws(thing.seen_patches[number]))
                cover_.add(*draw.figure, patch, thing.points_of(patch),
                           thing.sides[number].front & patch.lined);
        }
    }
    cover_.settle();
}

void SpaceRenderer::draw_solid(const Stage& stage, bool far) {
    draws_.forget_state();
    // The two halves keep far things behind near ones whatever their own depth: a near 0.9 lands
    // at 0.45, a far 0.1 at 0.55.
    glDepthRangef(far ? 0.5f : 0.0f, far ? 1.0f : 0.5f);  // the room's before the outdoors'
    // Things in a `StillBatch` group are left out, or they would be drawn twice. In the far pass
    // all count as outdoors, so the first call draws none of them and they come last, through the
    // opening.
    const auto draw_things = [&](bool outdoors) {
        for (const Draw& draw : stage.list.solid()) {
            if (!draw.thing->gathered && draw.thing->far == far &&
                (far || draw.thing->visual->outdoors()) == outdoors && eye_.sees(*draw.thing)) {
                const Thing& thing = *draw.thing;
                if (draw.side && !thing.seen_patches.empty() && !both_sides_)
                    draws_.draw_side(draw, cover_,
                                     [&](const Box& seen) { return eye_.draws(seen); });
                else
                    draw_seen(draw);
            }
        }
    };
    draw_things(false);
    for (const StillBatch::Group& group : stage.list.still().groups()) {
        if (group.far != far)
            continue;
        // Once `face` has sorted the group for a resting eye, only triangles that turn to it are
        // drawn. Else whole pieces are tested, as they are for `renew_whole`, which must not lean
        // on that sorting.
        if (group.facing.known && !both_sides_)
            draws_.draw_facing(group, [&](const Box& seen) { return eye_.draws(seen); });
        else
            draws_.draw(group, [&](const Thing& thing, const Box& at) {
                return thing.shown && eye_.sees(thing, at);
            });
    }
    // The house's outer walls and flowers are wide, and nearly all of them lies behind the room's.
    if (eye_.sees_outdoors()) {
        cut(eye_.open);
        draw_things(true);
    }
}

// Only the patches that reach into what is drawn.
void SpaceRenderer::draw_seen(const Draw& draw) {
    const float aside = draw.strays_m();
    draws_.draw(draw, [&](const Box& patch) { return eye_.sees(*draw.thing, patch.grown(aside)); });
}

void SpaceRenderer::draw_blended(const Stage& stage, bool far) {
    struct Waiting {
        int priority;
        float distance;
        const Draw* draw;
    };
    static thread_local std::vector<Waiting> waiting;
    waiting.clear();
    for (const Draw& draw : stage.list.blended()) {
        if (draw.thing->far != far || !eye_.sees(*draw.thing))
            continue;
        // A positive `sort_offset` makes a thing count as nearer, so it is drawn later: 5 m away
        // with an offset of 1 sorts as 4 m.
        const float away = distance(draw.thing->bounds.center(), eye_.place.origin) -
                           draw.thing->visual->sort_offset();
        waiting.push_back({draw.state.priority, away, &draw});
    }
    // Lower priorities first, and from far to near within one, as blending needs what lies behind
    // to be there already. Equal ones keep the order of the list, so they don't swap places
    // between frames.
    std::ranges::stable_sort(waiting, [](const Waiting& a, const Waiting& b) {
        return a.priority != b.priority ? a.priority < b.priority : a.distance > b.distance;
    });
    for (const Waiting& next : waiting)
        draw_seen(*next.draw);
}

void SpaceRenderer::show(SpaceWorld& world, const ScenePicture::Output& target) {
    Stage& stage = stage_of(world);
    if (only_counts)
        return;
    stage.picture.finish(world.environment(), programs_, target);
    if (stage.changed.deep && !target.upside_down)
        let_fall(stage, target);
    if (arguments().has("--show-redrawn") && target.framebuffer == screen_buffer()) {
        show_area(stage.changed.far_area, {0.0f, 0.7f, 1.0f}, target);
        show_area(stage.changed.area, {1.0f, 0.0f, 0.6f}, target);
    }
    world.counts.draw_calls += stage.picture.draw_calls();
}

// On the finished picture, so that only the drops themselves are drawn, however often they move.
void SpaceRenderer::let_fall(Stage& stage, const ScenePicture::Output& target) {
    if (std::ranges::none_of(stage.list.falling(), [](const Draw& d) { return d.thing->shown; }))
        return;
    draws_.begin();
    // The frame that goes with the kept picture is taken, with one change: drops are drawn on the
    // target and must reckon in its pixels. 1000 x 500 makes {1000, 500, 0.001, 0.002}.
    FrameBlock frame = stage.changed.frame();
    const Vec2 size{static_cast<float>(target.width), static_cast<float>(target.height)};
    frame.screen = {size.x, size.y, 1.0f / size.x, 1.0f / size.y};
    upload(frame);
    stage.picture.bind_near();
    for (const Draw& draw : stage.list.falling())
        if (draw.thing->shown)
            draws_.let_fall(draw);
    glBindVertexArray(0);
    glDisable(GL_BLEND);
}

void SpaceRenderer::renew_shadows(SpaceWorld& world) {
    if (!world.camera())
        return;
    Stage& stage = stage_of(world);
    draws_.begin();
    glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_FRAME, frame_buffer_);
    const bool wished = std::exchange(world.draw_whole, true);
    stage.light.shine(world, stage.list, frame_, draws_, programs_);
    world.draw_whole = wished;
}

void SpaceRenderer::renew_whole(SpaceWorld& world, const ScenePicture::Output& target) {
    Stage& stage = stage_of(world);
    if (!world.camera())
        return;
    draws_.begin();
    stage.light.shine(world, stage.list, frame_, draws_, programs_);
    upload(stage.changed.frame());  // what fell was drawn for the window's pixels
    stage.changed.take_all(eye_);
    stage.picture.begin(stage.picture.size());
    // Switches off the shortcuts of `find_cover` and `draw_solid`, so that the result can be held
    // against what they make. It must be set back, or later frames would do without them, too.
    both_sides_ = true;
    draw_scene(stage, world, target.clear);
    both_sides_ = false;
}

void SpaceRenderer::note_uses(const Stage& stage) const {
    const auto note = [&](const GpuProgram& program, const Draw& draw) {
        // The look of a `StillBatch` group has no thing and counts as shown.
        FirstUse use{.at_once = notes_at_once && (!draw.thing || draw.thing->shown),
                     .program = program.source->path,
                     .use = program.use,
                     .depth_test = draw.state.depth_test,
                     .depth_always = draw.state.depth_always};
        const bool only_shape = (program.use & USE_SHADOW) && !(program.use & USE_CUT_OUT);
        if (!only_shape && !(program.use & USE_BARE))
            std::ranges::transform(draw.material->textures, std::back_inserter(use.pictures),
                                   FirstUse::kind_of);
        notes->add(use);
    };
    const auto note_all = [&](const Draw& draw) {
        note(*draw.program, draw);
        if (draw.shadow)
            note(*draw.shadow, draw);
    };
    for (const StillBatch::Group& group : stage.list.still().groups())
        note_all(*group.look);
    for (const std::vector<Draw>* draws :
         {&stage.list.solid(), &stage.list.blended(), &stage.list.falling()})
        for (const Draw& draw : *draws)
            note_all(draw);
}
