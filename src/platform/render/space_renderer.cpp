#include "platform/render/space_renderer.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstring>
#include <map>
#include <utility>

#include "platform/base/numbers.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/system_info.h"
#include "platform/render/draw_state.h"

namespace {

constexpr float FAR_FROM_M = 0.5f, FAR_TO_M = 2000.0f;
constexpr float SHADOW_STEP = 0.5f;  // texels that things move before their shadows follow
constexpr float NO_STEP = 1e-6f;     // any way counts
constexpr int NO_SHADOWS = 16;       // pixels of a map that only has to be there
constexpr double SLOW_HZ = 10.0;     // how often what sways by itself moves on
constexpr float HALF_WAY = 0.7f;     // then a shorter way already counts
constexpr float OVERLAY_M = 0.004f;  // outlines and pictures laid over things stand off so far
constexpr float SPOT_NEAR = 0.05f;   // of its range
constexpr int SPARE = 2;  // pixels drawn and thrown away: some drivers cut the last ones badly
constexpr float SUN_STEP =
    0.0044f;  // a quarter of a degree: then the still shadows are drawn again

Vec4 with(Vec3 v, float w = 0.0f) {
    return {v.x, v.y, v.z, w};
}
Vec3 linear(Color c) {
    const Color l = c.to_linear();
    return {l.r, l.g, l.b};
}

void cut(const RedrawArea::Part& part) {
    glEnable(GL_SCISSOR_TEST);
    glScissor(part.left, part.low, part.width(), part.height());
}

const Box SCREEN{{-1.0f, -1.0f, 0.0f}, {1.0f, 1.0f, 0.0f}};

// On the screen; empty when they do not meet there.
Box common(const Box& a, const Box& b) {
    const Box both{max(a.min, b.min), min(a.max, b.max)};
    if (a.empty() || b.empty() || both.min.x >= both.max.x || both.min.y >= both.max.y)
        return {};
    return {{both.min.x, both.min.y, 0.0f}, {both.max.x, both.max.y, 0.0f}};
}

}  // namespace

SpaceRenderer::SpaceRenderer(TextureStore& textures) : textures_(textures) {
    frame_buffer_ = GlBuffer::make();
    glBindBuffer(GL_UNIFORM_BUFFER, frame_buffer_);
    glBufferData(GL_UNIFORM_BUFFER, sizeof(FrameBlock), nullptr, GL_DYNAMIC_DRAW);
}

SpaceRenderer::~SpaceRenderer() = default;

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
    const auto pixels = static_cast<float>(target.width) * static_cast<float>(target.height);
    const float most = quality.most_pixels > 0 ? static_cast<float>(quality.most_pixels) : pixels;
    const float scale = std::min(quality.scale, std::sqrt(most / std::max(pixels, 1.0f)));
    const auto scaled = [&](int length) {
        return std::max(1, static_cast<int>(static_cast<float>(length) * scale));
    };
    static const bool floats = has_gl_extension("GL_EXT_color_buffer_half_float") ||
                               has_gl_extension("GL_EXT_color_buffer_float");
    return {scaled(target.width), scaled(target.height), quality.samples,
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

bool SpaceRenderer::prepare(SpaceWorld& world, const ScenePicture::Output& target,
                            std::int64_t until_us) {
    // A scripted run must not depend on how quick the machine is.
    if (Clock::by_frames())
        until_us = std::numeric_limits<std::int64_t>::max();
    while (!prepare_piece(world, target, until_us))
        if (Clock::real_us() >= until_us)
            return false;
    return true;
}

bool SpaceRenderer::prepare_piece(SpaceWorld& world, const ScenePicture::Output& target,
                                  std::int64_t until_us) {
    Stage& stage = stage_of(world);
    set_options(stage, world);
    programs_.ration(until_us);
    const bool listed = stage.list.prepare(world, until_us);
    programs_.end_ration();
    if (!listed)
        return false;
    if (!world.camera())
        return true;  // nothing will be drawn

    draws_.begin();
    stage.kept = false;
    programs_.ration(until_us);
    stage.list.update(world);
    programs_.end_ration();
    if (programs_.missed())
        return false;
    // Large pictures take their time as well, each of them.
    const ScenePicture::Size size = picture_size(world.quality, target);
    const auto over = [until_us] { return Clock::real_us() >= until_us; };
    const bool fresh = stage.picture.size() != size;
    stage.picture.begin(size);
    stage.picture.clear(BLACK, false);
    if ((fresh && over()) || (stage.sun.resize(world.quality.shadow_size) && over()) ||
        (stage.spot.resize(world.quality.shadow_size / 2) && over()))
        return false;
    stage.sun_cells.resize(world.quality.shadow_size);
    stage.picture.begin(size);
    look(*world.camera(), {static_cast<float>(size.width), static_cast<float>(size.height)}, 0.0);
    glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_FRAME, frame_buffer_);
    // Drivers finish a program for the kinds of textures that it reads: it must find them as later.
    bind_shadows(stage);
    glEnable(GL_SCISSOR_TEST);
    glScissor(0, 0, 1, 1);
    const bool tried = try_programs(stage, true, until_us);
    // What nobody sees yet, such as rain or steam, is tried as well while there is time.
    if (tried && stage.next_step == Stage::Step::DONE && !Clock::by_frames() && tries_hidden)
        (void)(try_programs(stage, false, until_us) && try_falling(stage, target, until_us));
    glDisable(GL_SCISSOR_TEST);
    release_shadows();
    if (!tried || stage.next_step == Stage::Step::DONE)
        return tried;
    switch (stage.next_step) {
        case Stage::Step::SETTLE:  // materials that are new cannot be gathered yet
            stage.next_step = Stage::Step::GATHER;
            break;
        case Stage::Step::GATHER:
            if (stage.list.gather(until_us))
                stage.next_step = Stage::Step::SHADOWS;
            break;
        case Stage::Step::SHADOWS:
            if (!try_casters(stage, until_us))
                break;
            light(stage, world);
            stage.next_step = Stage::Step::GRADE;
            break;
        case Stage::Step::GRADE:
        case Stage::Step::DONE:
            if (stage.picture.prepare(world.environment(), programs_, target))
                stage.next_step = Stage::Step::DONE;
            break;
    }
    return false;
}

// `Rehearsal` has to bind the like, or drivers finish each program anew.
void SpaceRenderer::bind_shadows(const Stage& stage) {
    stage.sun.bind(UNIT_SUN, UNIT_SUN_DEPTH);
    stage.spot.bind(UNIT_SPOT, -1);
    stage.sun_cells.bind(UNIT_SUN_CELLS);
}

void SpaceRenderer::release_shadows() {
    for (const int unit : {UNIT_SUN, UNIT_SUN_DEPTH, UNIT_SPOT})
        glBindSampler(static_cast<GLuint>(unit), 0);
}

// The programs that throw shadows.
bool SpaceRenderer::try_casters(Stage& stage, std::int64_t until_us) {
    draws_.begin();
    stage.sun.begin_still();
    set_gl_state_of_casting(stage.sun.size());
    glEnable(GL_SCISSOR_TEST);
    glScissor(0, 0, 1, 1);
    bool all = true;
    for (const std::vector<Draw>* draws : {&stage.list.solid(), &stage.list.blended()}) {
        for (const Draw& draw : *draws) {
            if (!all || !draw.shadow || !draw.thing->shown ||
                !stage.tried.insert({draw.shadow, draw.material}).second)
                continue;
            draws_.cast(draw, stage.sun_matrix);
            all = Clock::real_us() < until_us;
        }
    }
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_POLYGON_OFFSET_FILL);
    draws_.forget_state();
    return all;
}

// Rain and snow, as `let_fall` draws them.
bool SpaceRenderer::try_falling(Stage& stage, const ScenePicture::Output& target,
                                std::int64_t until_us) {
    stage.picture.bind_near();
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    for (const Draw& draw : stage.list.falling()) {
        if (!stage.tried.insert({draw.program, draw.material}).second)
            continue;
        draws_.let_fall(draw);
        if (Clock::real_us() >= until_us)
            return false;
    }
    return true;
}

bool SpaceRenderer::try_programs(Stage& stage, bool shown, std::int64_t until_us) {
    draws_.forget_state();
    for (const std::vector<Draw>* draws : {&stage.list.solid(), &stage.list.blended()}) {
        for (const Draw& draw : *draws) {
            if (draw.thing->shown != shown ||
                !stage.tried.insert({draw.program, draw.material}).second)
                continue;
            if (const ProgramSource& source = *draw.material->source;
                source.reads_scene || source.reads_depth) {
                stage.picture.copy({0, 0, 1, 1}, source.reads_depth);
                stage.picture.bind_copy();
            }
            draws_.draw(draw);
            if (Clock::real_us() >= until_us)
                return false;
        }
    }
    for (const StillBatch::Group& group : stage.list.still().groups()) {
        if (!stage.tried.insert({group.look->program, group.look->material}).second)
            continue;
        draws_.draw(group, [](const Thing& thing, const Box&) { return thing.shown; });
        if (Clock::real_us() >= until_us)
            return false;
    }
    return true;
}

bool SpaceRenderer::renew(SpaceWorld& world, const ScenePicture::Output& target, double time_s) {
    const RenderQuality& quality = world.quality;
    draws_.counts = {};
    draws_.begin();
    constexpr std::uint64_t TIDY_EVERY = 16;  // a shelf of small pictures leaves much behind
    if (++frames_ % TIDY_EVERY == 0) {
        meshes_.drop_unused();
        textures_.drop_unused();
    }
    Stage& stage = stage_of(world);
    set_options(stage, world);
    constexpr double EARLY_S = 0.001;  // a frame that comes a little early still begins its step
    const double slow_time_s = std::floor((time_s + EARLY_S) * SLOW_HZ) / SLOW_HZ;
    const double air_time_s = rules_.air ? slow_time_s : time_s;
    const double beat = beat_at(time_s);
    bool due = std::exchange(stage.beat, beat) != beat;
    const bool half_way = std::exchange(stage.slow_time_s, slow_time_s) != slow_time_s;
    const Environment& environment = world.environment();
    const ScenePicture::Size size = picture_size(quality, target);
    const Camera* camera = world.camera();
    world.sight = {};
    stage.list.view = {};
    if (camera) {
        look(*camera, {static_cast<float>(size.width), static_cast<float>(size.height)},
             air_time_s);
        const bool stands = hold_eye(stage, world.least_step);
        due = due || !stands || !rules_.beats;  // all is drawn anyway
        if (stands)
            stage.list.view = {frame_.near_view, size.width};
        eye_.openings.clear();
        constexpr float BEFORE_M = 0.05f;  // an eye in the hole itself sees all round
        eye_.inside = rules_.openings && world.outlook &&
                      world.outlook->room.contains(eye_.place.origin) &&
                      std::ranges::none_of(world.outlook->openings, [&](const Box& hole) {
                          return hole.grown(BEFORE_M).contains(eye_.place.origin);
                      });
        if (!eye_.inside)
            eye_.openings.push_back(SCREEN);
        else
            for (const Box& hole : world.outlook->openings)
                add_opening(hole, eye_.openings);
        if (!eye_.flat)
            world.sight = {.eye = eye_.place.origin,
                           .pixel = 2.0f * eye_.half.y / static_cast<float>(size.height),
                           .step = rules_.steps ? world.least_step : NO_STEP,
                           .soon = world.soon_pt * world.point_px *
                                   static_cast<float>(size.height) /
                                   static_cast<float>(target.height) * (half_way ? HALF_WAY : 1.0f),
                           .beat = beat,
                           .due = due};
    }
    stage.list.shadow_step_m = rules_.shadows ? SHADOW_STEP * stage.sun_texel_m : NO_STEP;
    const RedrawArea::Part whole{0, 0, size.width, size.height};
    aim(whole, whole);
    stage.list.update(world, static_cast<float>(std::fmod(air_time_s, PROGRAM_TIME_S)),
                      [&](const Thing& thing, const Box& at) { return in_view(thing, at); });
    if (camera) {
        glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_FRAME, frame_buffer_);
        const auto upload = [&] {
            glBindBuffer(GL_UNIFORM_BUFFER, frame_buffer_);
            glBufferSubData(GL_UNIFORM_BUFFER, 0, sizeof frame_, &frame_);
        };
        upload();  // what sways throws its shadow as it hangs now
        light(stage, world);
        hold_lamps(stage);
        draws_.counts.shadow_calls = draws_.counts.draw_calls;
        upload();
    }
    find_changes(stage, world, size);
    stage.picture.begin(size);
    if (!camera) {
        stage.picture.clear(environment.background, target.clear);
        stage.picture.keep({&stage.area.whole(), 1});
    } else {
        draw_scene(stage, environment.background, target.clear);
    }
    world.counts = draws_.counts;
    if (notes)
        note_uses(stage, notes_at_once);
    return !stage.area.empty() || !stage.far_area.empty() || stage.list.fell();
}

void SpaceRenderer::note_uses(const Stage& stage, bool at_once) {
    const auto note = [&](const GpuProgram& program, const Draw& draw) {
        FirstUse use{.at_once = at_once && (!draw.thing || draw.thing->shown),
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

void SpaceRenderer::renew_shadows(SpaceWorld& world) {
    if (!world.camera())
        return;
    draws_.begin();
    glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_FRAME, frame_buffer_);
    const bool wished = std::exchange(world.draw_whole, true);
    light(stage_of(world), world);
    world.draw_whole = wished;
}

void SpaceRenderer::renew_whole(SpaceWorld& world, const ScenePicture::Output& target) {
    Stage& stage = stage_of(world);
    if (!world.camera())
        return;
    draws_.begin();
    glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_FRAME, frame_buffer_);
    light(stage, world);
    glBindBuffer(GL_UNIFORM_BUFFER, frame_buffer_);  // what fell was drawn for the window's pixels
    glBufferSubData(GL_UNIFORM_BUFFER, 0, sizeof stage.frame, &stage.frame);
    stage.anew = true;
    stage.area.add_all();
    stage.area.settle();
    if (stage.deep)
        add_far(stage.far_area);
    stage.far_area.settle();
    stage.picture.begin(stage.picture.size());
    draw_scene(stage, world.environment().background, target.clear);
}

void SpaceRenderer::show(SpaceWorld& world, const ScenePicture::Output& target) {
    Stage& stage = stage_of(world);
    if (only_counts)
        return;
    stage.picture.finish(world.environment(), programs_, target);
    if (stage.deep && !target.upside_down)
        let_fall(stage, target);
    if (arguments().has("--show-redrawn")) {
        show_area(stage.far_area, {0.0f, 0.7f, 1.0f}, target);
        show_area(stage.area, {1.0f, 0.0f, 0.6f}, target);
    }
    world.counts.draw_calls += stage.picture.draw_calls();
}

// On the finished picture, so that only the drops themselves are drawn, however often they move.
void SpaceRenderer::let_fall(Stage& stage, const ScenePicture::Output& target) {
    if (std::ranges::none_of(stage.list.falling(), [](const Draw& d) { return d.thing->shown; }))
        return;
    draws_.begin();
    glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_FRAME, frame_buffer_);
    glBindBuffer(GL_UNIFORM_BUFFER, frame_buffer_);  // another view may have used it since
    FrameBlock frame = stage.frame;
    const Vec2 size{static_cast<float>(target.width), static_cast<float>(target.height)};
    frame.screen = {size.x, size.y, 1.0f / size.x, 1.0f / size.y};
    glBufferSubData(GL_UNIFORM_BUFFER, 0, sizeof frame, &frame);
    stage.picture.bind_near();
    for (const Draw& draw : stage.list.falling()) {
        if (!draw.thing->shown)
            continue;
        draws_.let_fall(draw);
    }
    glBindVertexArray(0);
    glDisable(GL_BLEND);
}

void SpaceRenderer::look(const Camera& camera, Vec2 size, double time_s) {
    eye_.place = camera.global_transform();
    eye_.place.basis = eye_.place.basis.orthonormalized();
    eye_.into = eye_.place.inverse();
    eye_.layers = camera.layers;
    eye_.flat = camera.ortho_height > 0.0f;
    const float aspect = size.x / size.y;
    const Mat4 into(eye_.into);
    const Vec3 at = eye_.place.origin;
    frame_.near_view = camera.projection(aspect, camera.near_m, camera.far_m) * into;
    frame_.far_view = camera.projection(aspect, FAR_FROM_M, FAR_TO_M) * into;
    frame_.eye = with(at, static_cast<float>(std::fmod(time_s, PROGRAM_TIME_S)));
    const float half = std::tan(camera.vertical_fov(aspect) * 0.5f);
    const float pixel = eye_.flat ? camera.ortho_height / size.y : 2.0f * half / size.y;
    frame_.camera_x = with(eye_.place.basis.x, pixel);
    frame_.camera_y = with(eye_.place.basis.y, eye_.flat ? 1.0f : 0.0f);
    frame_.camera_z = with(eye_.place.basis.z);
    frame_.screen = {size.x, size.y, 1.0f / size.x, 1.0f / size.y};
    frame_.clip_range = {camera.near_m, camera.far_m, FAR_FROM_M, FAR_TO_M};

    eye_.half = {half * aspect, half};
}

// A camera that comes to rest does so for seconds. It stays where it was last until the picture
// would move by so many pixels somewhere.
bool SpaceRenderer::hold_eye(Stage& stage, float pixels) {
    constexpr float NEAR_M = 0.4f, FAR_M = 10.0f;
    constexpr std::size_t CAMERA = offsetof(FrameBlock, sun_matrix);
    const FrameBlock& then = stage.frame;
    const auto strays = [&](float x, float y, float depth_m) {
        const Vec3 at = eye_.place * (Vec3{x * eye_.half.x, y * eye_.half.y, -1.0f} * depth_m);
        const Vec4 p = then.near_view * Vec4{at.x, at.y, at.z, 1.0f};
        return p.w <= 0.0f || std::hypot((p.x / p.w - x) * frame_.screen.x,
                                         (p.y / p.w - y) * frame_.screen.y) >= 2.0f * pixels;
    };
    const bool same = stage.kept && !eye_.flat && then.screen == frame_.screen &&
                      then.clip_range == frame_.clip_range && stage.eye.layers == eye_.layers;
    bool holds = same && (rules_.eye || std::memcmp(&then, &frame_, sizeof then.near_view) == 0);
    for (const float x : {-1.0f, 1.0f})
        for (const float y : {-1.0f, 1.0f})
            for (const float depth_m : {NEAR_M, FAR_M})
                holds = holds && !strays(x, y, depth_m);
    if (!holds) {
        stage.eye = eye_;
        return false;
    }
    const float time_s = frame_.eye.w;
    std::memcpy(static_cast<void*>(&frame_), &then, CAMERA);
    frame_.eye.w = time_s;
    eye_ = stage.eye;
    return true;
}

// A lamp that creeps towards its strength would have the whole room drawn until it is there.
void SpaceRenderer::hold_lamps(const Stage& stage) {
    constexpr float SEEN = 0.01f;  // of its strength
    if (!rules_.lamps || !stage.kept || stage.frame.lamp_count != frame_.lamp_count)
        return;
    for (int i = 0; i < static_cast<int>(frame_.lamp_count.x); ++i) {
        const Vec4& drawn = stage.frame.lamp_color[i];
        Vec4& now = frame_.lamp_color[i];
        if (drawn.w == now.w && distance(drawn.xyz(), now.xyz()) < SEEN * now.xyz().length())
            now = drawn;
    }
}

// Things beside this part of the picture will not be seen.
void SpaceRenderer::aim(const RedrawArea::Part& part, const RedrawArea::Part& whole) {
    const auto at = [](int pixel, int size) {
        return static_cast<float>(pixel) / static_cast<float>(size) * 2.0f - 1.0f;
    };
    const Box drawn{{at(part.left, whole.right), at(part.low, whole.high), 0.0f},
                    {at(part.right, whole.right), at(part.high, whole.high), 0.0f}};
    eye_.planes = planes_round(drawn);
    eye_.drawn = part;
    eye_.through.reset();
    Box open;
    for (const Box& opening : eye_.openings)
        if (const Box both = common(drawn, opening); !both.empty())
            open.add(both);
    if (open.empty())
        return;
    eye_.through = planes_round(open);
    const auto pixel = [](float place, int size) {
        return static_cast<int>((place * 0.5f + 0.5f) * static_cast<float>(size));
    };
    constexpr int EDGE = 2;  // soft edges reach out a little
    eye_.open = {std::max(pixel(open.min.x, whole.right) - EDGE, part.left),
                 std::max(pixel(open.min.y, whole.high) - EDGE, part.low),
                 std::min(pixel(open.max.x, whole.right) + EDGE, part.right),
                 std::min(pixel(open.max.y, whole.high) + EDGE, part.high)};
}

// `seen`: a part of the screen.
SpaceRenderer::Eye::Planes SpaceRenderer::planes_round(const Box& seen) const {
    // Normals point inward, in the camera's own axes.
    Eye::Planes planes{{{1, 0, seen.min.x * eye_.half.x},
                        {-1, 0, -seen.max.x * eye_.half.x},
                        {0, 1, seen.min.y * eye_.half.y},
                        {0, -1, -seen.max.y * eye_.half.y},
                        {0, 0, -1}}};
    for (Vec3& plane : planes)
        plane = eye_.place.basis * plane;
    return planes;
}

bool SpaceRenderer::seen(const Thing& thing) const {
    return thing.shown && in_view(thing, thing.bounds);
}

bool SpaceRenderer::in_view(const Thing& thing, const Box& at) const {
    if (!(thing.visual->layers() & eye_.layers))
        return false;
    if (eye_.flat)
        return true;
    const Vec3 low = at.min - eye_.place.origin, high = at.max - eye_.place.origin;
    const bool outdoors = eye_.inside && (thing.far || thing.visual->outdoors());
    if (outdoors && !eye_.through)
        return false;
    for (const Vec3& n : outdoors ? *eye_.through : eye_.planes) {
        const float farthest = std::max(n.x * low.x, n.x * high.x) +
                               std::max(n.y * low.y, n.y * high.y) +
                               std::max(n.z * low.z, n.z * high.z);
        if (farthest < 0.0f)
            return false;
    }
    return true;
}

void SpaceRenderer::light(Stage& stage, const SpaceWorld& world) {
    const RenderQuality& quality = world.quality;
    const Environment& e = world.environment();
    const Vec3 ambient = linear(e.ambient_color) * e.ambient_energy;
    const PaintedLight& p = e.painted;
    frame_.sky = with(p.sky * ambient);
    frame_.ground = with(p.ground * ambient);
    frame_.fill = with(p.fill * ambient, p.rim);
    frame_.window = with(p.window * ambient);
    frame_.window_at = with(e.window_at, e.window_reach);
    frame_.through = with(p.through * ambient);
    frame_.bounce = with(p.bounce * ambient);
    frame_.bounce_tilt = with(p.bounce_tilt);
    frame_.far_blur = {e.far_blur_from, e.far_blur_to, e.far_blur, e.exposure};
    frame_.sunlight = frame_.sun_more = {};
    frame_.spot_more = {-1.0f, 0.0f, 0.0f, 0.0f};

    const SunLight* sun = nullptr;
    std::vector<const PointLight*> lamps;
    for (const Light* light : world.lights()) {
        if (!light->visible_in_tree() || light->energy <= 0.0f)
            continue;
        if (const auto* as_sun = as<const SunLight>(light)) {
            if (!sun || as_sun->energy > sun->energy)
                sun = as_sun;
        } else if (const auto* lamp = as<const PointLight>(light)) {
            lamps.push_back(lamp);
        }
    }
    if (sun) {
        const Transform& place = sun->global_transform();
        const Vec3 from = place.basis.z.normalized();
        const bool fresh = stage.sun.resize(sun->shadows ? quality.shadow_size : NO_SHADOWS) ||
                           distance(from, stage.sun_from) > SUN_STEP ||
                           stage.sun_box != sun->shadow_box;
        if (fresh) {
            stage.sun_from = from;
            stage.sun_box = sun->shadow_box;
            // The map covers what the light can reach: its box, seen from the sun. Things outside
            // may still throw a shadow in, so it begins well before the box.
            const Vec3 center = sun->shadow_box.center();
            const Transform view = Transform::looking_at(
                center + from * 3.5f, center, std::abs(from.y) > 0.99f ? Vec3{1, 0, 0} : UP);
            const Box seen = view.inverse() * sun->shadow_box;
            const Vec3 reach = max(seen.max, -seen.min);
            stage.sun_depth_m = reach.z + 0.1f;
            stage.sun_matrix =
                Mat4::orthographic(2.0f * reach.x, 2.0f * reach.y, 0.0f, stage.sun_depth_m) *
                Mat4(view.inverse());
            stage.sun_texel_m =
                2.0f * std::max(reach.x, reach.y) / static_cast<float>(quality.shadow_size);
        }
        frame_.sun_matrix = stage.sun_matrix;
        frame_.sun_direction = with(from, stage.sun_texel_m);
        frame_.sunlight = with(linear(sun->color) * sun->energy,
                               std::tan(radians(sun->size_deg)) * 0.5f * sun->shadow_blur);
        frame_.sun_more = {stage.sun_depth_m, sun->shadows ? 1.0f : 0.0f,
                           static_cast<float>(sun->layers),
                           1.0f / static_cast<float>(quality.shadow_size)};
        if (sun->shadows) {
            stage.sun_reach.soft = quality.soft_shadows ? 14 : 8;  // as `sun_shadow_` does
            const RedrawArea area = draw_shadows(stage, stage.sun, stage.sun_reach,
                                                 stage.sun_matrix, fresh || world.draw_whole);
            stage.sun_cells.renew(
                stage.sun.now(), area,
                {.softness = stage.sun_depth_m * frame_.sunlight.w / stage.sun_texel_m,
                 .least = quality.soft_shadows ? 1.3f : 2.2f},
                programs_);
            draws_.begin();
        }
    }

    // The strongest where the player looks; nobody misses a faint one far away.
    if (lamps.size() > MAX_LAMPS)
        std::ranges::partial_sort(lamps, lamps.begin() + MAX_LAMPS, std::greater{},
                                  [](const PointLight* l) { return l->energy * l->range; });
    const int count = std::min(static_cast<int>(lamps.size()), MAX_LAMPS);
    frame_.lamp_count = {static_cast<float>(count), 0.0f, 0.0f, 0.0f};
    for (int i = 0; i < count; ++i) {
        const PointLight& lamp = *lamps[static_cast<std::size_t>(i)];
        const Transform& place = lamp.global_transform();
        frame_.lamp_at[i] = with(place.origin, lamp.range);
        frame_.lamp_color[i] = with(linear(lamp.color) * lamp.energy, 0.9f + lamp.attenuation);
        frame_.lamp_axis[i] = with({}, -2.0f);
        frame_.lamp_more[i] = {0.0f, static_cast<float>(lamp.layers), 0.0f, 0.0f};
        const auto* spot = as<const SpotLight>(&lamp);
        if (!spot)
            continue;
        const Vec3 axis = -place.basis.z.normalized();
        frame_.lamp_axis[i] = with(axis, std::cos(radians(spot->angle_deg)));
        frame_.lamp_more[i].x = std::clamp(0.45f * spot->angle_attenuation, 0.02f, 1.0f);
        if (!spot->shadows || frame_.spot_more.x >= 0.0f)
            continue;
        const bool new_map = stage.spot.resize(quality.shadow_size / 2);
        const Transform straight{place.basis.orthonormalized(), place.origin};
        const Mat4 view =
            Mat4::perspective(radians(std::min(spot->angle_deg * 2.0f + 6.0f, 150.0f)), 1.0f,
                              spot->range * SPOT_NEAR, spot->range) *
            Mat4(straight.inverse());
        const bool fresh = new_map || std::memcmp(&stage.spot_view, &view, sizeof view) != 0;
        stage.spot_view = view;
        frame_.spot_matrix = view;
        frame_.spot_more = {static_cast<float>(i), 1.8f / static_cast<float>(stage.spot.size()),
                            spot->shadow_opacity, spot->shadow_blur};
        draw_shadows(stage, stage.spot, stage.spot_reach, view, fresh || world.draw_whole);
    }
    for (ShadowMap* map : {&stage.sun, &stage.spot})
        if (map->size() == 0)
            map->resize(NO_SHADOWS);
    stage.sun_cells.resize(stage.sun.size());
}

RedrawArea SpaceRenderer::draw_shadows(Stage& stage, ShadowMap& map, LightReach& reach,
                                       const Mat4& view, bool fresh) {
    const bool all = fresh || map.still_revision != stage.list.still_revision();
    const std::uint64_t last = std::exchange(map.update, stage.list.updates());
    RedrawArea area;
    area.begin(map.size(), map.size());
    for (const SceneList::ShadowChange& change : stage.list.shadow_changes())
        area.add(change.caster.seen_from(view));
    if (all || last + 1 < map.update)  // a lamp that was off has missed something
        area.add_all();
    area.settle();
    reach.listen();
    if (area.empty())
        return area;

    set_gl_state_of_casting(map.size());
    if (all) {
        map.still_revision = stage.list.still_revision();
        map.begin_still();
        draw_still(stage, view, false);
        reach.measure(map.still(), map.size(), programs_);
        draws_.begin();
        set_gl_state_of_casting(map.size());
    }
    map.begin_moving(area);
    glEnable(GL_SCISSOR_TEST);
    for (const RedrawArea::Part& part : area.parts()) {
        glScissor(part.left, part.low, part.width(), part.height());
        const float texel = 2.0f / static_cast<float>(map.size());
        draw_moving(stage, view,
                    {{static_cast<float>(part.left) * texel - 1.0f,
                      static_cast<float>(part.low) * texel - 1.0f, -10.0f},
                     {static_cast<float>(part.right) * texel - 1.0f,
                      static_cast<float>(part.high) * texel - 1.0f, 10.0f}});
    }
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_POLYGON_OFFSET_FILL);
    draws_.forget_state();
    return area;
}

// Where what changed can be told from the last picture.
void SpaceRenderer::find_changes(Stage& stage, const SpaceWorld& world,
                                 const ScenePicture::Size& size) {
    RedrawArea &area = stage.area, &far_area = stage.far_area;
    area.begin(size.width, size.height);
    far_area.begin(size.width, size.height);
    aim(area.whole(), area.whole());
    const bool was_deep = stage.deep;
    stage.deep = world.camera() && std::ranges::any_of(stage.list.things(), [](const auto& thing) {
                     return thing->shown && thing->far;
                 });
    stage.looks_through = stage.looks_deep = false;
    std::vector<Box> glass;  // on the screen: what shows the scene, maybe elsewhere
    for (const Draw& draw : stage.list.blended()) {
        const ProgramSource& source = *draw.material->source;
        if (!world.camera() || !(source.reads_scene || source.reads_depth) || !seen(*draw.thing))
            continue;
        const Box there = seen_in(frame_.near_view, draw.thing->bounds.grown(OVERLAY_M));
        if (common(there, SCREEN).empty())
            continue;
        glass.push_back(there);
        stage.looks_through |= source.reads_scene;
        stage.looks_deep |= source.reads_depth;
    }

    std::string because = whole_because(stage, world, size);
    if (because.empty() && stage.deep != was_deep)
        because = "the outdoors";
    stage.anew = !because.empty();
    if (stage.anew) {
        area.add_all();
        if (stage.deep)
            add_far(far_area);
        far_area.settle();
        stage.far_pixels = far_area.pixels();
    }
    stage.kept = world.camera() != nullptr;
    stage.frame = frame_;
    stage.air = world.environment();
    stage.gathered = stage.list.still().gathered();
    if (!area.all()) {
        look_at_still(stage, size);
        add_changes(stage, stage.list.changes(), stage.list.shadow_changes(), area, far_area);
    }
    if (log && because.empty())
        tell_changes(stage);
    // Glass waits until all that it may bend into its own place is there.
    area.settle(area.empty() && far_area.empty() ? std::vector<Box>{} : glass);
    far_area.settle();
    if (log && area.all())
        log->whole(because.empty() ? "many changes" : because);
}

// Empty: what did not change can stay.
std::string SpaceRenderer::whole_because(const Stage& stage, const SpaceWorld& world,
                                         const ScenePicture::Size& size) const {
    if (!stage.kept || !world.camera())
        return "a first picture";
    if (world.draw_whole || arguments().has("--redraw-all"))
        return "a wish";
    if (stage.picture.size() != size)
        return "the size";
    if (stage.air != world.environment())
        return "the environment";
    FrameBlock same = frame_;
    same.eye.w = stage.frame.eye.w;  // whoever reads the time is among the changes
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
    const auto *now = reinterpret_cast<const char*>(&same),
               *then = reinterpret_cast<const char*>(&stage.frame);
    for (std::size_t i = 0; i + 1 < std::size(PARTS); ++i) {
        const std::size_t from = PARTS[i].from, to = PARTS[i + 1].from;
        if (std::memcmp(now + from, then + from, to - from) != 0)
            return PARTS[i].what;
    }
    if (stage.gathered != stage.list.still().gathered())
        return "things gathered";
    if (!only_counts && (stage.looks_through || stage.looks_deep) &&
        !stage.picture.has_copy(stage.looks_deep))
        return "glass that reads the scene";
    return {};
}

// What lies outside is seen through both ends of the hole. Each is taken in strips, because a view
// from aside sees them slanted.
void SpaceRenderer::add_opening(const Box& hole, std::vector<Box>& openings) const {
    constexpr int STRIPS = 8;
    const auto strip = [&](int i, float z) {
        const float wide = hole.size().x / STRIPS, left = hole.min.x + wide * static_cast<float>(i);
        return seen_in(frame_.near_view, {{left, hole.min.y, z}, {left + wide, hole.max.y, z}});
    };
    for (int i = 0; i < STRIPS; ++i) {
        const Box outer = strip(i, hole.min.z);
        for (int k = 0; k < STRIPS; ++k) {
            const Box both = common(outer, strip(k, hole.max.z));
            if (!both.empty())
                openings.push_back(both);
        }
    }
}

void SpaceRenderer::add_changes(Stage& stage, std::span<const SceneList::Change> changes,
                                std::span<const SceneList::ShadowChange> shadows, RedrawArea& area,
                                RedrawArea& far_area) const {
    const bool inside = eye_.inside;
    const std::vector<Box>& openings = eye_.openings;
    for (const SceneList::Change& change : changes) {
        if (change.outline) {
            change.outline->cover(frame_.near_view, area);
            continue;
        }
        const Box seen = seen_in(frame_.near_view, change.box.grown(OVERLAY_M));
        RedrawArea& there = change.far ? far_area : area;
        if (!change.outdoors || !inside) {
            there.add(seen);
            continue;
        }
        for (const Box& opening : openings)
            there.add(common(seen, opening));
    }
    if (frame_.sun_more.y > 0.5f)
        add_shadows(stage, stage.sun_reach, frame_.sun_matrix, stage.sun.size(), shadows, openings,
                    area);
    if (frame_.spot_more.x >= 0.0f)
        add_shadows(stage, stage.spot_reach, frame_.spot_matrix, stage.spot.size(), shadows,
                    openings, area);
}

void SpaceRenderer::add_far(RedrawArea& far_area) const {
    for (const Box& opening : eye_.openings)
        far_area.add(opening);
}

// For developers: what each thing that changed would cost alone.
void SpaceRenderer::tell_changes(Stage& stage) const {
    struct Asked {
        std::vector<SceneList::Change> changes;
        std::vector<SceneList::ShadowChange> shadows;
    };
    std::map<const Visual*, Asked> by_thing;
    for (const SceneList::Change& change : stage.list.changes())
        by_thing[change.what].changes.push_back(change);
    for (const SceneList::ShadowChange& change : stage.list.shadow_changes())
        by_thing[change.what].shadows.push_back(change);
    const auto share = [&](const Asked& asked) {
        RedrawArea area, far_area;
        for (RedrawArea* each : {&area, &far_area})
            each->begin(stage.area.whole().right, stage.area.whole().high);
        add_changes(stage, asked.changes, asked.shadows, area, far_area);
        area.settle();
        far_area.settle();
        return share_of(stage, area.pixels() + far_area.pixels());
    };
    for (const auto& [what, asked] : by_thing) {
        if (const float all = share(asked); all > 0.0f)
            log->part(what ? what->path() : "what left", share({asked.changes, {}}), all);
    }
}

// For developers: a frame round each part.
void SpaceRenderer::show_area(const RedrawArea& area, Color color,
                              const ScenePicture::Output& target) {
    constexpr int LINE = 3;
    glBindFramebuffer(GL_FRAMEBUFFER, target.framebuffer);
    glClearColor(color.r, color.g, color.b, 1.0f);
    glEnable(GL_SCISSOR_TEST);
    for (const RedrawArea::Part& p : area.parts()) {
        const int left = p.left * target.width / area.whole().right,
                  right = p.right * target.width / area.whole().right,
                  low = p.low * target.height / area.whole().high,
                  high = p.high * target.height / area.whole().high;
        const int lines[4][4] = {{left, low, right - left, LINE},
                                 {left, high - LINE, right - left, LINE},
                                 {left, low, LINE, high - low},
                                 {right - LINE, low, LINE, high - low}};
        for (const auto& line : lines) {
            glScissor(line[0], line[1], line[2], line[3]);
            glClear(GL_COLOR_BUFFER_BIT);
        }
    }
    glDisable(GL_SCISSOR_TEST);
}

void SpaceRenderer::add_shadows(Stage& stage, LightReach& reach, const Mat4& light, int map_size,
                                std::span<const SceneList::ShadowChange> changes,
                                const std::vector<Box>& openings, RedrawArea& area) const {
    if (changes.empty())
        return;
    const float aside = 2.0f * static_cast<float>(reach.soft) / static_cast<float>(map_size);
    reach.begin_shadows();
    for (const SceneList::ShadowChange& change : changes) {
        const Box box = change.caster.seen_from(light);
        reach.add_shadow({box.min - Vec3{aside, aside, 0.01f}, box.max + Vec3{aside, aside, 0.0f}});
    }
    const Mat4 to_room = light.inverse(), to_screen = frame_.near_view * to_room;
    const auto in_room = [&](Vec3 at) {
        const Vec4 p = to_room * Vec4{at.x, at.y, at.z, 1.0f};
        return Vec3{p.x, p.y, p.z} / p.w;
    };
    const bool known = reach.each_seen([&](const Box& place) { return reach.falls_on(place); },
                                       [&](const RedrawArea::Part& square) { area.add(square); });
    if (!known)
        reach.each_shadow([&](const Box& lit) { area.add(seen_in(to_screen, lit)); });
    // The map of still things knows nothing of these.
    for (const auto& thing : stage.list.things()) {
        if (!thing->shown || !thing->lit || thing->far || thing->redrawn ||
            (thing->throws && !thing->moving))
            continue;
        if (thing->outline && thing->outline->known()) {
            thing->outline->receive(light, reach, frame_.near_view, area);
            continue;
        }
        const std::span<const Box> parts =
            thing->limbs.empty() ? std::span(&thing->bounds, 1) : std::span(thing->limbs);
        for (const Box& part : parts) {
            const Box whole = seen_in(frame_.near_view, part);
            reach.each_shadow_in(seen_in(light, part), [&](const Box& rays) {
                // A box of the room stands askew to the light, and most rays near it pass it by.
                const Vec3 middle = rays.center();
                const Vec3 from = in_room({middle.x, middle.y, rays.min.z}),
                           to = in_room({middle.x, middle.y, rays.max.z});
                const float wide =
                    std::max(distance(from, in_room(rays.min)), distance(to, in_room(rays.max)));
                const Box reached = part.grown(wide);
                const auto first = reached.enter(from, to), last = reached.enter(to, from);
                if (!first || !last)
                    return;
                const Box lit = Box{}.add(lerp(from, to, *first)).add(lerp(to, from, *last));
                const Box shadow = seen_in(frame_.near_view, lit.grown(wide));
                const Box there{max(shadow.min, whole.min), min(shadow.max, whole.max)};
                if (!thing->visual->outdoors())
                    return area.add(there);
                for (const Box& opening : openings)
                    area.add(common(there, opening));
            });
        }
    }
}

// Tells the lamps where all that stands still is seen, once for each rest of the eye.
void SpaceRenderer::look_at_still(Stage& stage, const ScenePicture::Size& size) {
    const Mat4 to_room = frame_.near_view.inverse();
    const auto sight = [&](const Mat4& lamp) {
        return LightReach::Sight{lamp * to_room, size.width, size.height,
                                 stage.list.still_revision()};
    };
    const LightReach::Sight of_sun = sight(frame_.sun_matrix), of_spot = sight(frame_.spot_matrix);
    const bool sun = frame_.sun_more.y > 0.5f && !stage.sun_reach.looked(of_sun),
               spot = frame_.spot_more.x >= 0.0f && !stage.spot_reach.looked(of_spot);
    if (!rules_.sight || (!sun && !spot))
        return;
    const GlTexture depth = GlTexture::make();
    const GlFramebuffer framebuffer = GlFramebuffer::make();
    glActiveTexture(GL_TEXTURE0 + UNIT_SCRATCH);
    glBindTexture(GL_TEXTURE_2D, depth);
    glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT24, size.width, size.height);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depth, 0);
    const GLenum none = GL_NONE;
    glDrawBuffers(1, &none);
    glViewport(0, 0, size.width, size.height);
    glDepthRangef(0.0f, 1.0f);
    glDepthMask(GL_TRUE);
    glClear(GL_DEPTH_BUFFER_BIT);
    draws_.begin();
    draw_still(stage, frame_.near_view, true);
    if (sun)
        stage.sun_reach.look(depth, of_sun, programs_);
    if (spot)
        stage.spot_reach.look(depth, of_spot, programs_);
    draws_.begin();
}

// What throws shadows and stands still, as deep as a lamp or the eye sees it.
void SpaceRenderer::draw_still(Stage& stage, const Mat4& view, bool by_eye) {
    const auto wanted = [&](const Thing& thing, const Box& at) {
        return thing.shown && (!by_eye || in_view(thing, at));
    };
    for (const StillBatch::Group& group : stage.list.still().groups()) {
        if (!group.look->shadow)
            continue;
        if (by_eye)
            draws_.set_state(group.look->state);
        draws_.cast(group, view, wanted);
    }
    for (const std::vector<Draw>* draws : {&stage.list.solid(), &stage.list.blended()}) {
        for (const Draw& draw : *draws) {
            if (!draw.shadow || draw.thing->moving || draw.thing->gathered ||
                !wanted(*draw.thing, draw.thing->bounds))
                continue;
            if (by_eye)
                draws_.set_state(draw.state);
            draws_.cast(draw, view);
        }
    }
}

// `part` of what the lamp sees: things that move are many, and most lie beside it.
void SpaceRenderer::draw_moving(Stage& stage, const Mat4& view, const Box& part) {
    for (const std::vector<Draw>* draws : {&stage.list.solid(), &stage.list.blended()}) {
        for (const Draw& draw : *draws) {
            if (!draw.shadow || !draw.thing->shown || !draw.thing->moving || draw.thing->gathered ||
                !seen_in(view, draw.thing->bounds).overlaps(part, -0.01f))
                continue;
            draws_.cast(draw, view);
        }
    }
}

// Of the pixels that a whole picture takes.
float SpaceRenderer::share_of(const Stage& stage, long pixels) {
    return static_cast<float>(pixels) /
           static_cast<float>(stage.area.whole().pixels() + stage.far_pixels);
}

void SpaceRenderer::draw_scene(Stage& stage, Color background, bool clear) {
    const RedrawArea &area = stage.area, &far_area = stage.far_area;
    draws_.counts.redrawn += share_of(stage, area.pixels() + far_area.pixels());
    if (only_counts)
        return;
    bind_shadows(stage);
    if (stage.deep && stage.anew)
        stage.picture.clear_far(background);
    draw_parts(stage, far_area, background, clear, true);
    draw_parts(stage, area, background, clear || stage.deep, false);
    if (stage.deep && !(area.empty() && far_area.empty()))
        stage.picture.join(programs_);
    if (!(area.empty() && far_area.empty()) && !stage.looks_through && !stage.looks_deep)
        stage.picture.forget_copy();
    release_shadows();
    glDepthRangef(0.0f, 1.0f);
    glDepthMask(GL_TRUE);
    glFrontFace(GL_CCW);
}

// Parts that lie apart share a pass: a phone's GPU reads, writes and waits for each. One that looks
// through itself ends its own.
void SpaceRenderer::draw_parts(Stage& stage, const RedrawArea& area, Color background, bool clear,
                               bool far) {
    const bool glass = !far && (stage.looks_through || stage.looks_deep);
    std::vector<const RedrawArea::Part*> left, later;
    for (const RedrawArea::Part& part : area.parts())
        left.push_back(&part);
    std::vector<RedrawArea::Part> pass;
    for (; !left.empty(); left.swap(later)) {
        later.clear();
        pass.clear();
        for (const RedrawArea::Part* next : left) {
            const RedrawArea::Part& part = *next;
            const auto touches = [&](const RedrawArea::Part& other) {
                const RedrawArea::Part wide = other.grown(SPARE);
                return part.left < wide.right && wide.left < part.right && part.low < wide.high &&
                       wide.low < part.high;
            };
            if (!pass.empty() && (glass || std::ranges::any_of(pass, touches))) {
                later.push_back(next);
                continue;
            }
            draw_part(stage, area, part, background, clear, far);
            pass.push_back(part);
        }
        if (far)
            stage.picture.keep_far(pass);
        else if (stage.deep)
            stage.picture.keep_near(pass);
        else
            stage.picture.keep(pass);
    }
}

void SpaceRenderer::draw_part(Stage& stage, const RedrawArea& area, const RedrawArea::Part& part,
                              Color background, bool clear, bool far) {
    stage.picture.begin(stage.picture.size());
    aim(part.grown(SPARE), area.whole());
    if (!area.all())
        cut(eye_.drawn);
    glDepthMask(GL_TRUE);
    stage.picture.clear(background, clear);
    draw_solid(stage, far);
    if (!far && (stage.looks_through || stage.looks_deep)) {
        stage.picture.copy(part, stage.looks_deep, stage.deep);
        if (&part == &area.parts().back()) {
            if (stage.deep)
                stage.picture.join_copy(part, programs_);
            stage.picture.bind_copy();
        }
        stage.picture.begin(stage.picture.size());
        draws_.begin();
    }
    cut(eye_.drawn);
    draw_blended(stage, far);
    glDisable(GL_SCISSOR_TEST);
}

void SpaceRenderer::draw_solid(Stage& stage, bool far) {
    draws_.forget_state();
    glDepthRangef(far ? 0.5f : 0.0f, far ? 1.0f : 0.5f);  // the room's before the outdoors'
    const auto draw_things = [&](bool outdoors) {
        for (const Draw& draw : stage.list.solid()) {
            if (draw.thing->gathered || draw.thing->far != far ||
                (far || draw.thing->visual->outdoors()) != outdoors || !seen(*draw.thing))
                continue;
            draws_.draw(draw);
        }
    };
    draw_things(false);
    for (const StillBatch::Group& group : stage.list.still().groups()) {
        if (group.far != far)
            continue;
        draws_.draw(group, [&](const Thing& thing, const Box& at) {
            return thing.shown && in_view(thing, at);
        });
    }
    // The house's outer walls and flowers are wide, and nearly all of them lies behind the room's.
    if (eye_.through) {
        cut(eye_.open);
        draw_things(true);
    }
}

void SpaceRenderer::draw_blended(Stage& stage, bool far) {
    struct Waiting {
        int priority;
        float distance;
        const Draw* draw;
    };
    static thread_local std::vector<Waiting> waiting;
    waiting.clear();
    for (const Draw& draw : stage.list.blended()) {
        if (draw.thing->far != far || !seen(*draw.thing))
            continue;
        const float away = distance(draw.thing->bounds.center(), eye_.place.origin) -
                           draw.thing->visual->sort_offset();
        waiting.push_back({draw.state.priority, away, &draw});
    }
    std::ranges::stable_sort(waiting, [](const Waiting& a, const Waiting& b) {
        return a.priority != b.priority ? a.priority < b.priority : a.distance > b.distance;
    });
    for (const Waiting& next : waiting)
        draws_.draw(*next.draw);
}
