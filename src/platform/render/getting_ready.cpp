/*
 * Warms up a world in slices, one call of `go_on` after another, so that uploads, first draws and
 * shadows do not all fall on one picture. Each call lists the things, readies picture and light
 * and works out what the eye sees; then `try_programs` draws with the pairs of program and
 * material that are still new. Once the shown things have no such pair left, `next` works on the
 * current step. `tried_`, `seen_` and `step_` carry the progress from call to call, and `until_us`
 * bounds each call's loops.
 */
#include "platform/render/getting_ready.h"

#include <algorithm>

#include "platform/device/clock.h"
#include "platform/device/native.h"
#include "platform/render/draw_state.h"

namespace {

constexpr int SMALL_MAP = 64;

}  // namespace

// From the start, true comes on the sixth call at the soonest if there is a camera: SETTLE to
// GRADE take five, since a call ends at most one step and then answers false.
bool GettingReady::go_on(SpaceWorld& world, const ScenePicture::Size& size,
                         const ScenePicture::Output& target, const Needs& needs,
                         std::int64_t until_us) {
    const auto over = [until_us] { return Clock::real_us() >= until_us; };
    ProgramStore& programs = needs.programs;
    programs.ration(until_us);
    const bool listed = needs.list.prepare(world, until_us);
    programs.end_ration();
    if (!listed)
        return false;
    if (!world.camera())
        return true;  // nothing will be drawn

    needs.draws.begin();
    programs.ration(until_us);
    needs.list.update(world);
    programs.end_ration();
    // Nothing is drawn in a call that missed programs; the next one begins again at `prepare`.
    if (programs.missed())
        return false;
    // Large pictures take their time as well, and memory: until they are needed, small ones do.
    const ScenePicture::Size now = step_ < Step::GRADE ? size.small() : size;
    const bool fresh = needs.picture.size() != now;
    needs.picture.begin(now);
    needs.picture.clear(BLACK, false);
    // Making a picture of another size may use up the time by itself. The next call finds the size
    // unchanged and gets past this.
    if (fresh && over())
        return false;
    needs.light.make_maps(step_ < Step::SHADOWS ? SMALL_MAP : world.quality.shadow_size);
    FrameBlock frame;
    Eye eye;
    // The eye looks with the full size even while the picture is still small, so that `seen_` fits
    // the picture that will be shown.
    eye.look(*world.camera(), {static_cast<float>(size.width), static_cast<float>(size.height)},
             0.0, frame);
    const RedrawArea::Part whole{0, 0, size.width, size.height};
    eye.find_openings(world.outlook, frame.near_view);
    eye.aim(whole, whole);
    seen_ = programs_seen(eye, needs.list);
    needs.picture.begin(now);
    // Programs must find all kinds of textures as they will later.
    needs.light.bind();
    // From here on a draw fills one pixel at most, as only the program's first use counts and not
    // what it paints. The clear has to come before this, since the scissor would confine it too.
    glEnable(GL_SCISSOR_TEST);
    glScissor(0, 0, 1, 1);
    const bool tried = try_programs(needs, true, until_us);
    // Hidden things get only the time that the shown ones leave. Their result is dropped, so they
    // do not hold up the answer, which is `tried` alone.
    if (tried && step_ == Step::DONE && !Clock::by_frames() && needs.hidden)
        (void)(try_programs(needs, false, until_us) && try_falling(needs, target, until_us));
    glDisable(GL_SCISSOR_TEST);
    RoomLight::release();
    if (!tried || step_ == Step::DONE)
        return tried;
    if (next(world, target, frame, needs, until_us))
        step_ = static_cast<Step>(static_cast<int>(step_) + 1);
    return false;
}

// Answers whether this step is done.
bool GettingReady::next(SpaceWorld& world, const ScenePicture::Output& target, FrameBlock& frame,
                        const Needs& needs, std::int64_t until_us) {
    switch (step_) {
        case Step::SETTLE:  // materials that are new cannot be gathered yet
            return true;
        case Step::GATHER:
            return needs.list.gather(until_us);
        case Step::SHADOWS:
            // The casters' programs are tried first, over as many calls as that takes, so that
            // `shine` does not use them all for the first time at once.
            if (!try_casters(needs, until_us))
                return false;
            needs.light.shine(world, needs.list, frame, needs.draws, needs.programs);
            return true;
        case Step::TIDY:
            keep_seen(needs);
            return true;
        case Step::GRADE:
            return needs.picture.prepare(world.environment(), needs.programs, target);
        case Step::DONE:
            return false;
    }
    return false;
}

// The clock is read after a draw, not before, so even a call that begins late gets one new pair
// done. False may come with the very last pair; the next call then finds nothing new and answers
// true.
bool GettingReady::try_programs(const Needs& needs, bool shown, std::int64_t until_us) {
    needs.draws.forget_state();
    for (const std::vector<Draw>* draws : {&needs.list.solid(), &needs.list.blended()}) {
        for (const Draw& draw : *draws) {
            // `shown` must be compared before `is_new` is asked, because asking notes the pair as
            // tried: a hidden thing would otherwise use up the pair without a draw.
            if (draw.thing->shown != shown || !is_new(draw.program, draw.material))
                continue;
            if (const ProgramSource& source = *draw.material->source;
                source.reads_scene || source.reads_depth) {
                needs.picture.try_copy(source.reads_depth);
            }
            needs.draws.draw(draw);
            let_go_of_last(*draw.program);
            if (Clock::real_us() >= until_us)
                return false;
        }
    }
    for (const StillBatch::Group& group : needs.list.still().groups()) {
        if (!is_new(group.look->program, group.look->material))
            continue;
        needs.draws.draw(group, [](const Thing& thing, const Box&) { return thing.shown; });
        let_go_of_last(*group.look->program);
        if (Clock::real_us() >= until_us)
            return false;
    }
    return true;
}

// Where each holds much, what the first picture does without need not wait for it.
void GettingReady::let_go_of_last(GpuProgram& now) {
    // A program goes only when a different one follows, so draws in a row that share it with other
    // materials still find it. Those in `seen_` stay.
    GpuProgram* last = std::exchange(last_tried_, &now);
    if (last && last != &now && !seen_.contains(last) && ProgramStore::holds_few())
        ProgramStore::let_go(*last);
}

// The first picture comes with its programs; the others lie on the disk by now. So it is with the
// points of what stands still: the still batch has them.
void GettingReady::keep_seen(const Needs& needs) const {
    // The order matters: the seen programs are marked as used after the beginning and before
    // `let_go_of_idle`, or they would go with the rest.
    needs.programs.begin_whole_picture();
    for (GpuProgram* program : seen_)
        needs.programs.use(*program);
    needs.programs.let_go_of_idle();
    if (ProgramStore::holds_few()) {
        needs.meshes.begin_whole_picture();
        for (const std::vector<Draw>* draws : {&needs.list.solid(), &needs.list.blended()})
            for (const Draw& draw : *draws)
                if (draw.thing->shown && !draw.thing->gathered)
                    needs.meshes.draws(draw.array);
        needs.meshes.empty_idle();
    }
    native().give_back_memory();  // also what was needed on the way
}

std::set<GpuProgram*> GettingReady::programs_seen(const Eye& eye, const SceneList& list) {
    std::set<GpuProgram*> seen;
    for (const std::vector<Draw>* draws : {&list.solid(), &list.blended()})
        for (const Draw& draw : *draws)
            if (eye.sees(*draw.thing))
                seen.insert(draw.program);
    // One seen member is enough for the whole group. A member may have no thing, hence the test
    // before the eye is asked.
    for (const StillBatch::Group& group : list.still().groups())
        if (std::ranges::any_of(group.members, [&](const StillBatch::Member& member) {
                return member.thing && eye.sees(*member.thing);
            }))
            seen.insert(group.look->program);
    return seen;
}

// Rain and snow, as they are drawn on the finished picture.
bool GettingReady::try_falling(const Needs& needs, const ScenePicture::Output& target,
                               std::int64_t until_us) {
    // This draws straight onto the target. The scissor of `go_on` is still on, so at most one
    // pixel of it changes.
    needs.picture.bind_near();
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    for (const Draw& draw : needs.list.falling()) {
        if (!is_new(draw.program, draw.material))
            continue;
        needs.draws.let_fall(draw);
        if (Clock::real_us() >= until_us)
            return false;
    }
    return true;
}

// The programs that throw shadows.
bool GettingReady::try_casters(const Needs& needs, std::int64_t until_us) {
    ShadowMap& map = needs.light.sun.map;
    needs.draws.begin();
    map.begin_still();
    set_gl_state_of_casting(map.size());
    glEnable(GL_SCISSOR_TEST);
    glScissor(0, 0, 1, 1);
    bool all = true;
    for (const std::vector<Draw>* draws : {&needs.list.solid(), &needs.list.blended()}) {
        for (const Draw& draw : *draws) {
            // `!all` stands first so that, once the time is up, `is_new` is not asked and no pair
            // is noted without being drawn. The loops then run out idly, and the GL state below is
            // still put back.
            if (!all || !draw.shadow || !draw.thing->shown || !is_new(draw.shadow, draw.material))
                continue;
            needs.draws.cast(draw, Mat4{});
            all = Clock::real_us() < until_us;
        }
    }
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_POLYGON_OFFSET_FILL);
    needs.draws.forget_state();
    return all;
}
