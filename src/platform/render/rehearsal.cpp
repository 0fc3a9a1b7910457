/*
 * Draws once with each listed program on side contexts, so that the driver has built it before the
 * window needs it. The constructor makes the contexts and starts one thread, which reads the list,
 * groups its uses by program and then waits, first for `begin`, later for `go_on`. After each
 * wait, workers take programs from the shared list one at a time, and each draws them with a
 * `Player` of its own. Atomic flags tell the window's thread how far it is, and the destructor
 * uses the same two waits to end the thread.
 */
#include "platform/render/rehearsal.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <map>

#include "platform/base/text.h"
#include "platform/canvas/canvas.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/device/native.h"
#include "platform/render/canvas_renderer.h"
#include "platform/render/canvas_views.h"
#include "platform/render/draw_state.h"
#include "platform/render/frame_block.h"
#include "platform/render/light_reach.h"
#include "platform/render/mesh_store.h"
#include "platform/render/picture.h"
#include "platform/render/program_cache.h"
#include "platform/render/shadow_cells.h"
#include "platform/render/shadow_map.h"
#include "platform/render/space_renderer.h"
#include "platform/space/mesh_shapes.h"

namespace {

constexpr std::size_t MOST_THREADS = 4;
constexpr std::int64_t PATIENCE_US = 15'000'000;
constexpr std::chrono::milliseconds BREATH{250};
constexpr int ODD_SIDE = 37, MAP_SIDE = 64;

}  // namespace

// Draws a triangle that nobody sees with each program, on one thread.
struct Rehearsal::Player {
    explicit Player(const Rehearsal& all) : size(all.size_.small()) {
        programs.set_options(all.options_);
        sun.resize(MAP_SIDE);
        spot.resize(MAP_SIDE);
        cells.resize(MAP_SIDE);
        // Zeros will do as uniforms, since nobody looks at the result. Those in `values` also
        // serve as the data of the copies below.
        for (GlBuffer* buffer : {&frame, &values, &bones}) {
            constexpr GLsizeiptr MOST = 16384;  // bytes that every GPU takes
            *buffer = GlBuffer::make();
            glBindBuffer(GL_UNIFORM_BUFFER, *buffer);
            const std::vector<char> zeros(MOST);
            glBufferData(GL_UNIFORM_BUFFER, MOST, zeros.data(), GL_STATIC_DRAW);
        }
        // The same quad twice. The second gets a joint and a weight entry for each vertex, for the
        // programs that bend a mesh.
        const MeshRef flat = make_quad({1.0f, 1.0f}), bent = make_quad({1.0f, 1.0f});
        bent->surfaces[0].joints.resize(bent->surfaces[0].positions.size());
        bent->surfaces[0].weights.resize(bent->surfaces[0].positions.size());
        meshes = {flat, bent};
        copies = GlVertexArray::make();
        glBindVertexArray(copies);
        glBindBuffer(GL_ARRAY_BUFFER, values);
        describe_copies();
        glBindBuffer(GL_ARRAY_BUFFER, store.get(flat).vertices);
        // Bound again, so that the rest is recorded in `copies` whatever array `store.get` left
        // bound. The array buffer does not belong to the vertex array and stays bound, but the
        // index buffer does, so it has to come after this.
        glBindVertexArray(copies);
        describe_vertices();
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, store.get(flat).indices);
        glBindVertexArray(0);
    }

    // The uses of one program, which lies on the disk then and is not needed here any more.
    void play(const Uses& uses) {
        for (const FirstUse& use : uses)
            use.on_screen ? play_screen(use) : play_room(use);
        // The first use speaks for all of them: `read_list` groups only uses that agree in
        // program, flags and `on_screen`.
        if (const FirstUse& any = uses.front(); !any.on_screen)
            ProgramStore::let_go(programs.get(any.program, any.use));
    }

    void play_room(const FirstUse& use) {
        GpuProgram& program = programs.get(use.program, use.use);
        programs.use(program);
        const ProgramSource& source = *program.source;
        picture.begin(size);
        if (use.use & USE_SHADOW) {
            sun.begin_still();
            set_gl_state_of_casting(MAP_SIDE);
        } else if (source.falls) {
            picture.bind_near();
            glBindFramebuffer(GL_FRAMEBUFFER, 0);
            set_gl_state_of_falling(use.state());
        } else {
            if (source.reads_scene || source.reads_depth) {
                picture.try_copy(source.reads_depth);
                picture.begin(size);
            }
            set_gl_state(use.state());
        }
        sun.bind(UNIT_SUN, UNIT_SUN_DEPTH);
        spot.bind(UNIT_SPOT, -1);
        cells.bind(UNIT_SUN_CELLS);
        // The pictures take consecutive units from here in the order of the list: the third one
        // lies at UNIT_OWN + 2.
        GLenum unit = GL_TEXTURE0 + UNIT_OWN;
        for (const std::string& kind : use.pictures) {
            const GLuint texture = textures.get(picture_of(kind));
            glActiveTexture(unit++);
            glBindTexture(GL_TEXTURE_2D, texture);
        }
        glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_FRAME, frame);
        glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_PARAMETERS, values);
        glBindBufferBase(GL_UNIFORM_BUFFER, SLOT_BONES, bones);
        glUseProgram(program.gl);
        // The masked bit is itself the index, so it has to be 0 or 1: the plain quad or the one
        // with joints.
        const GpuMesh& mesh = store.get(meshes[use.use & USE_SKINNED]);
        glBindVertexArray(use.use & USE_INSTANCED ? copies : mesh.array);
        glEnable(GL_SCISSOR_TEST);
        // One pixel is enough: it is the draw call that makes the driver finish the program, not
        // the area it fills.
        glScissor(0, 0, 1, 1);
        glDrawElements(GL_TRIANGLES, 3, mesh.index_type, nullptr);
        glDisable(GL_SCISSOR_TEST);
        glDisable(GL_POLYGON_OFFSET_FILL);
        glBindVertexArray(0);
        // A sampler left on a unit would override the settings of whatever texture is bound there
        // next.
        for (const int used : {UNIT_SUN, UNIT_SUN_DEPTH, UNIT_SPOT})
            glBindSampler(static_cast<GLuint>(used), 0);
    }

    void play_screen(const FirstUse& use) {
        constexpr Vec2 SIZE{SideContext::WIDTH, SideContext::HEIGHT};
        auto pictures = use.pictures.begin();
        // Hands out the pictures in order, then null. With two pictures and two texture
        // parameters, the first is the one shown, the second goes to the first parameter, and the
        // other parameter gets null.
        const auto next = [&] {
            return pictures == use.pictures.end() ? nullptr : picture_of(*pictures++);
        };
        const TextureRef shown = next();
        canvas.begin(SIZE, SIZE);
        canvas.begin_layer();
        if (!use.program.empty()) {
            auto material = std::make_shared<Material>(use.program);
            ProgramSource source;
            (void)canvas_program_kept(use.program, source);
            for (const ProgramParameter& p : source.parameters)
                if (p.type == ParameterType::TEXTURE)
                    material->set(p.name, next());
            canvas.push_program(material, SIZE);
        }
        if (shown)
            canvas.texture(shown, {{}, SIZE});
        else
            canvas.rect({{}, SIZE}, WHITE);
        if (!use.program.empty())
            canvas.pop();
        screen.draw(canvas, window, 0.0);
    }

    // What makes a picture of the room. Its sides count: the textures are parts of them.
    void finish(const ScenePicture::Size& real) {
        ScenePicture whole;
        whole.begin(real);
        // Asks again until all is prepared. Waiting in one go is fine here, as this thread draws
        // nothing for the window.
        while (!whole.prepare({}, programs, {.width = window.width, .height = window.height})) {
        }
        canvas.begin({8.0f, 8.0f}, {8.0f, 8.0f});
        canvas.begin_layer();
        canvas.rect({{}, {8.0f, 8.0f}}, WHITE);
        views.paint(canvas, std::make_shared<Texture>(Image(ODD_SIDE, ODD_SIDE)), 0.0);
        LightReach reach;
        reach.measure(sun.still(), MAP_SIDE, programs);
        reach.look(sun.still(), {.width = MAP_SIDE, .height = MAP_SIDE}, programs);
        // The area covers the whole map, so the cells are renewed everywhere and not just in some
        // parts.
        RedrawArea all;
        all.begin(MAP_SIDE, MAP_SIDE);
        all.add_all();
        all.settle();
        cells.renew(sun.now(), all, {}, programs);
    }

    TextureRef picture_of(const std::string& kind) {
        // Each kind is made once per player and then shared by all uses that name it; a fresh
        // entry is null until it is filled here.
        const auto [known, fresh] = kinds.try_emplace(kind);
        if (fresh)
            known->second = FirstUse::picture_of(kind);
        return known->second;
    }

    static constexpr CanvasRenderer::Target window{.width = SideContext::WIDTH,
                                                   .height = SideContext::HEIGHT};
    ScenePicture::Size size;
    ProgramStore programs;
    TextureStore textures;
    MeshStore store;
    // Made from the members above it. Members are made in the order in which they are declared and
    // destroyed in reverse, so these must stay below `textures`.
    CanvasRenderer screen{textures};
    CanvasViews views{textures, screen};
    Canvas canvas;
    ScenePicture picture;
    ShadowMap sun, spot;
    ShadowCells cells;
    GlBuffer frame, values, bones;
    std::array<MeshRef, 2> meshes;  // the second has joints
    GlVertexArray copies;
    std::map<std::string, TextureRef> kinds;
};

Rehearsal::Rehearsal(const RenderQuality& quality, Vec2 pixels, std::string list)
    : list_(std::move(list)),
      size_(SpaceRenderer::picture_size(
          quality, {.width = static_cast<int>(pixels.x), .height = static_cast<int>(pixels.y)})),
      options_(SpaceRenderer::options_for(quality)),
      until_us_(Clock::real_us() + PATIENCE_US) {
    // Half of the cores, between 1 and 4: 6 cores give 3 threads, 16 give 4. Where the number is
    // unknown it is 0, which gives 1.
    const std::size_t threads =
        std::clamp<std::size_t>(std::thread::hardware_concurrency() / 2, 1, MOST_THREADS);
    while (contexts_.size() < threads) {
        contexts_.push_back(SideContext::like_the_windows());
        // Without a context or a cache there is no use in going on: nobody waits, and `first_` is
        // never started, which is why the destructor asks whether it can be joined.
        if (!contexts_.back() || !ProgramCache::keeps()) {
            at_once_left_ = 0;
            over_ = true;
            return;
        }
    }
    // Started last, when `contexts_` no longer grows, so the threads can read it without a lock.
    first_ = std::thread([this] {
        read_list();
        over_ = true;
    });
}

Rehearsal::~Rehearsal() {
    // Set before the waits are released, so that the thread finds it when it wakes and returns. A
    // program that is being played is still finished, and the join waits for that.
    ending_ = true;
    begin();
    go_on();
    if (first_.joinable())
        first_.join();
}

void Rehearsal::begin() {
    // Patience counts anew from the first call; later calls do not prolong it.
    if (!begun_.exchange(true))
        until_us_ = Clock::real_us() + PATIENCE_US;
    begun_.notify_all();
}

void Rehearsal::go_on() {
    if (!goes_on_.exchange(true))
        goes_on_.notify_all();
}

// Reads the list, but for what an earlier start has made.
void Rehearsal::read_list() {
    std::string text;
    (void)Files().read(list_, text);
    ProgramStore programs;
    programs.set_options(options_);
    ProgramSource source;
    for (const std::string_view line : split(text, '\n')) {
        const auto use = FirstUse::read(line);
        // A line that cannot be read is passed over. Once the end is near, so are all that remain.
        if (!use || ending_)
            continue;
        // Uses of one program are played by one thread, one after the other, so no two threads
        // make the same one.
        const auto same = std::ranges::find_if(programs_, [&](const Uses& uses) {
            return uses[0].program == use->program && uses[0].use == use->use &&
                   uses[0].on_screen == use->on_screen;
        });
        if (same != programs_.end())
            same->push_back(*use);
        else if (!(use->on_screen ? canvas_program_kept(use->program, source)
                                  : programs.kept(use->program, use->use)))
            programs_.push_back({*use});
    }
    // Stable, so each half keeps the order of the list. The first use of a program decides for the
    // whole group, and `at_once_` then marks where the second half begins.
    std::ranges::stable_partition(programs_, [](const Uses& uses) { return uses[0].at_once; });
    at_once_ = static_cast<std::size_t>(
        std::ranges::count_if(programs_, [](const Uses& uses) { return uses[0].at_once; }));
    at_once_left_ = at_once_;
    if (programs_.empty())
        return;
    begun_.wait(false);
    if (ending_)
        return;
    const auto bearing_it = [this](void (Rehearsal::*make)()) {
        // A driver that could not, and took the app with it, is not asked in the next start.
        const std::string mark = user_path("cache/rehearsing");
        const Files files;
        // A mark that is already there means that an earlier start never got as far as removing
        // it. Nothing is made then, but the mark goes, so the start after this one tries again.
        const bool fine = !files.exists(mark) && files.write(mark, "");
        if (fine)
            (this->*make)();
        files.remove(mark);
        at_once_left_ = 0;  // also where no context could be had
        return fine;
    };
    if (at_once_ > 0 && !bearing_it(&Rehearsal::make_at_once))
        return;
    goes_on_.wait(false);
    // The helpers have been joined by now, so `next_` can be read without the lock.
    if (!ending_ && next_ < programs_.size())
        bearing_it(&Rehearsal::make_later);
}

void Rehearsal::make_at_once() {
    std::vector<std::thread> helpers;
    // No more threads than programs: 4 contexts and 2 programs make one helper, as this thread
    // works too. It alone also calls `finish`.
    for (std::size_t i = 1; i < std::min(contexts_.size(), at_once_); ++i)
        helpers.emplace_back([this, i] { work(*contexts_[i], at_once_); });
    work(*contexts_[0], at_once_, true);
    for (std::thread& helper : helpers)
        helper.join();
    native().give_back_memory();
}

// One thread alone does.
void Rehearsal::make_later() {
    // Goes on where `next_` stands, so what was left over from the first round comes first.
    work(*contexts_[0], programs_.size());
    native().give_back_memory();
}

const Rehearsal::Uses* Rehearsal::next(std::size_t end) {
    const std::scoped_lock lock(mutex_);
    // Each program goes to one thread only. The pointer stays valid outside the lock because
    // `programs_` is complete before anybody works.
    return ending_ || next_ >= end ? nullptr : &programs_[next_++];
}

void Rehearsal::work(SideContext& context, std::size_t end, bool finishes) {
    if (context.enter() && ProgramCache::same_driver()) {
        // The player lives in this block, so its buffers and textures are deleted while the
        // context is still current, before `leave`.
        Player player(*this);
        if (finishes)
            player.finish(size_);
        // Asks the cache before each program, so a cache that stops keeping ends the work early.
        while (const Uses* uses = ProgramCache::keeps() ? next(end) : nullptr) {
            player.play(*uses);
            if (!uses->front().at_once)
                std::this_thread::sleep_for(BREATH);  // somebody plays by now
            else if (--at_once_left_ == 0)
                done_ = true;
        }
    }
    context.leave();
}
