/*
 * Draws a small 3D scene through SpaceRenderer and times it three ways: whole frames, a bare
 * replay of one frame's GL calls, and large pictures waited for until their pixels are done. All
 * of them share one Stage, built on first use, so its scene and window live on between benchmarks
 * and a changed setting must be put back. For the replay, epoxy's function pointers are swapped
 * for wrappers that note each call on a tape and pass it on, and are swapped back before the timed
 * loop.
 */
#include <cstring>
#include <functional>
#include <vector>

#include <benchmark/benchmark.h>
#include <epoxy/gl.h>

#include "features/crow_anim/crow_materials.h"
#include "platform/base/random.h"
#include "platform/device/window.h"
#include "platform/figure/pose_modifier.h"
#include "platform/figure/skeleton.h"
#include "platform/render/space_renderer.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/model_library.h"
#include "platform/tree/scene_tree.h"

// What a frame of the 3D world costs the processor, beside a bare replay of the very GL calls that
// it made. The picture is tiny, because here the processor also draws it.
namespace {

constexpr int OBJECTS = 300, MOVING = 30, SIDE = 16;

// Turns its bone a little further each time it runs, so the crow keeps moving even in the runs
// named at rest.
class Nod final : public PoseModifier {
public:
    explicit Nod(int bone) : bone_(bone) {}
    void modify(RigPose& pose) override {
        pose.turn(bone_, Quat::axis_angle({1, 0, 0}, angle_ += 1e-4f));
    }

private:
    int bone_;
    float angle_ = 0.0f;
};

struct Stage {
    Stage() {
        // If the window does not open, `problem` keeps the reason and `renderer` stays null, so
        // `problem` must be checked before frame() is called.
        problem = window.open("bench", {SIDE, SIDE}, true);
        if (!problem.empty())
            return;
        renderer = std::make_unique<SpaceRenderer>(textures);
        // Ten boxes that differ only in hue; i % 10 below gives each of them to 30 of the 300
        // things.
        std::vector<MeshRef> shapes;
        for (int i = 0; i < 10; ++i)
            shapes.push_back(
                make_box(Vec3::all(0.05f),
                         Material::plain(Color::hsv(0.1f * static_cast<float>(i), 0.4f, 0.8f))));
        // The fixed seed puts the things in the same places in every run, so that runs can be
        // compared.
        Random random(3);
        for (int i = 0; i < OBJECTS; ++i) {
            auto& node = tree.root().make<MeshNode>("Thing");
            node.set_mesh(shapes[static_cast<std::size_t>(i % 10)]);
            node.set_position(
                {random.range(-1, 1), random.range(0.7f, 1.7f), random.range(-1, 0.5f)});
            things.push_back(&node);
        }
        auto& crow = tree.root().add(make_figure(models().get("assets/generated/crow")));
        CrowMaterials::shared().wear(crow);
        auto* skeleton = crow.first_below<Skeleton>();
        for (int i = 0; i < 8; ++i)
            skeleton->make<Nod>("Nod", i * 3 + 1);
        tree.root().make<SunLight>("Sun").set_transform(
            Transform::looking_at({}, {0.3f, -1, 0.4f}));
        tree.root().make<Camera>("Camera").set_position({0, 1.2f, 2.5f});
        // Work that is done only in the first frames falls here and not into a measurement.
        for (int i = 0; i < 200; ++i)
            frame(false);
    }

    // Steps the tree, then draws it. With `move`, the first 30 things rise by 1e-5 beforehand:
    // enough to change their positions, yet 10,000 such frames lift them by only about 0.1.
    void frame(bool move) {
        if (move)
            for (int i = 0; i < MOVING; ++i)
                things[static_cast<std::size_t>(i)]->set_position(
                    things[static_cast<std::size_t>(i)]->position() + Vec3{0, 1e-5f, 0});
        tree.frame(1.0 / 60.0);
        renderer->draw(SpaceWorld::main(tree), {.width = SIDE, .height = SIDE}, tree.time());
    }

    // Members are destroyed from the last to the first, so the window outlasts the textures and
    // the renderer, and the textures outlast the renderer that was built on them.
    Window window;
    std::string problem;
    TextureStore textures;
    std::unique_ptr<SpaceRenderer> renderer;
    SceneTree tree;
    std::vector<MeshNode*> things;
};

Stage& stage() {
    static Stage made;
    return made;
}

// Takes down every call that goes through epoxy's pointers while it lives.
std::vector<std::function<void()>> tape;

template <auto* pointer, typename Signature>
struct Tap;
// The pointer is a template argument, so each GL function has its own `real` and a static `call`
// of exactly its type. Arguments are kept by value, which is enough for numbers; calls that read
// the caller's memory belong in tap_data.
template <auto* pointer, typename... Arguments>
struct Tap<pointer, void (*)(Arguments...)> {
    static inline void (*real)(Arguments...) = nullptr;
    static void call(Arguments... arguments) {
        // `real` is static and not captured, so it is looked up at replay and must stay set after
        // the tap is off. The replay calls it directly and adds nothing to the tape.
        tape.push_back([=] { real(arguments...); });
        real(arguments...);
    }
    // On and off must take turns, beginning with on. A second on would store `call` as `real`,
    // which would then call itself without end; an off before any on would leave a null pointer.
    static void set(bool on) {
        if (on)
            real = *pointer;
        *pointer = on ? call : real;
    }
};
// Expects a bool named `on` where it is used.
#define TAP(name) Tap<&epoxy_##name, decltype(epoxy_##name)>::set(on)

// These calls are given a pointer to data that may be changed or gone by the time of the replay,
// so the tape keeps its own copy. A vector has 4 floats and a matrix 16: a count of 3 keeps 12 or
// 48.
void tap_data(bool on) {
    static decltype(epoxy_glUniform4fv) real_4fv;
    static decltype(epoxy_glUniformMatrix4fv) real_matrix;
    static decltype(epoxy_glBufferData) real_data;
    static decltype(epoxy_glBufferSubData) real_part;
    if (!on) {
        epoxy_glUniform4fv = real_4fv, epoxy_glUniformMatrix4fv = real_matrix;
        epoxy_glBufferData = real_data, epoxy_glBufferSubData = real_part;
        return;
    }
    real_4fv = epoxy_glUniform4fv, real_matrix = epoxy_glUniformMatrix4fv;
    real_data = epoxy_glBufferData, real_part = epoxy_glBufferSubData;
    // The saved pointers are static, so the lambda captures nothing; only such a lambda converts
    // to a plain function pointer.
    epoxy_glUniform4fv = [](GLint at, GLsizei count, const GLfloat* v) {
        tape.push_back(
            [=, kept = std::vector(v, v + count * 4)] { real_4fv(at, count, kept.data()); });
        real_4fv(at, count, v);
    };
    epoxy_glUniformMatrix4fv = [](GLint at, GLsizei count, GLboolean turn, const GLfloat* v) {
        tape.push_back([=, kept = std::vector(v, v + count * 16)] {
            real_matrix(at, count, turn, kept.data());
        });
        real_matrix(at, count, turn, v);
    };
    epoxy_glBufferData = [](GLenum target, GLsizeiptr size, const void* data, GLenum use) {
        const auto* from = static_cast<const char*>(data);
        tape.push_back([=, kept = std::vector(from, from + size)] {
            real_data(target, size, kept.data(), use);
        });
        real_data(target, size, data, use);
    };
    epoxy_glBufferSubData = [](GLenum target, GLintptr start, GLsizeiptr size, const void* data) {
        const auto* from = static_cast<const char*>(data);
        tape.push_back([=, kept = std::vector(from, from + size)] {
            real_part(target, start, size, kept.data());
        });
        real_part(target, start, size, data);
    };
}

// A GL call that is named neither here nor in tap_data still works, but is absent from the tape
// and from the replay's time.
void tap(bool on) {
    TAP(glUseProgram), TAP(glBindVertexArray), TAP(glBindBuffer), TAP(glBindBufferBase),
        TAP(glActiveTexture);
    TAP(glBindTexture), TAP(glBindSampler), TAP(glBindFramebuffer), TAP(glBlitFramebuffer),
        TAP(glViewport);
    TAP(glDepthRangef), TAP(glDepthMask), TAP(glEnable), TAP(glDisable), TAP(glCullFace),
        TAP(glFrontFace);
    TAP(glPolygonOffset), TAP(glBlendFuncSeparate), TAP(glClear), TAP(glClearColor),
        TAP(glDrawElements);
    TAP(glDrawElementsInstanced), TAP(glDrawArrays), TAP(glUniform1f), TAP(glUniform1i),
        TAP(glUniform2f);
    TAP(glUniform3f);
    tap_data(on);
}

void picture_frame(benchmark::State& state, bool move) {
    if (!stage().problem.empty())
        return state.SkipWithError(stage().problem.c_str());
    // The stage comes as the last benchmark left it, so some frames pass untimed first.
    for (int i = 0; i < 30; ++i)
        stage().frame(move);
    for (auto _ : state)
        stage().frame(move);
    state.counters["draws"] = SpaceWorld::main(stage().tree).counts.draw_calls;
}

void picture_replay(benchmark::State& state, bool move) {
    if (!stage().problem.empty())
        return state.SkipWithError(stage().problem.c_str());
    // epoxy resolves a function at its first call and overwrites the pointer, which would undo a
    // wrapper. These frames get that done for the calls they make.
    for (int i = 0; i < 30; ++i)
        stage().frame(move);
    tape.clear();
    tap(true);
    stage().frame(move);
    // Without this, every later frame would go on filling the tape.
    tap(false);
    for (auto _ : state)
        for (const auto& call : tape)
            call();
    state.counters["calls"] = static_cast<double>(tape.size());
}

// The pixels' share: a large picture in which only the crow moves.
void picture_pixels(benchmark::State& state, bool whole) {
    if (!stage().problem.empty())
        return state.SkipWithError(stage().problem.c_str());
    SpaceWorld& world = SpaceWorld::main(stage().tree);
    world.quality.scale = 40.0f;
    world.draw_whole = whole;
    for (int i = 0; i < 100; ++i)  // until all else stands still
        stage().frame(false);
    for (auto _ : state) {
        stage().frame(false);
        // GL calls may return before anything is drawn; glFinish waits, so the pixels fall into
        // the time.
        glFinish();
    }
    state.counters["redrawn"] = world.counts.redrawn;
    // The next benchmark uses the same world.
    world.quality.scale = 1.0f;
    world.draw_whole = false;
}

BENCHMARK_CAPTURE(picture_frame, room_at_rest, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(picture_replay, room_at_rest, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(picture_frame, thirty_move, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(picture_replay, thirty_move, true)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(picture_pixels, what_changed, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(picture_pixels, all, true)->Unit(benchmark::kMillisecond);

}  // namespace
