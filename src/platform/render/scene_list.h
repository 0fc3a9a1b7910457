#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/render/mesh_store.h"
#include "platform/render/program_store.h"
#include "platform/render/still_batch.h"
#include "platform/render/texture_store.h"
#include "platform/render/thing.h"
#include "platform/render/visible_changes.h"
#include "platform/space/space_world.h"

// A material as the GPU wants it.
struct GpuMaterial {
    MaterialRef material;
    int number = 0;  // in the order in which they came
    const ProgramSource* source = nullptr;
    DrawState state;
    MaterialRef next;
    std::uint64_t revision = 0;
    GlBuffer block;
    std::vector<float> values;  // what the block holds
    std::vector<TextureRef> textures;
    Color paint;  // linear
    float gloss = 0.0f, back_light = 0.0f;
    bool bare = false;     // its program does without the picture that it has not
    float reach = 0.0f;    // it moves points by so much
    float stays_m = 0.0f;  // or at most by so much
    int users = 0;
    std::uint64_t pictures = 0;  // moves on when what the textures show does
    bool touched = false;        // new values since the last frame
    bool gathered = false;       // the still batch may show it
};

// One surface in one pass.
struct Draw {
    Thing* thing = nullptr;
    GpuMaterial* material = nullptr;
    GpuProgram* program = nullptr;
    GpuProgram* shadow = nullptr;  // null: throws none
    GLuint array = 0;
    GLenum index_type = GL_UNSIGNED_INT;
    int first = 0, count = 0;
    int thrown_first = 0, thrown_count = 0;      // of its shadow, which needs fewer triangles
    std::span<const GpuMesh::Patch> patches;     // when they need not be drawn all,
    std::size_t first_patch = 0;                 // of the thing's
    const GpuMesh* figure = nullptr;             // null: it is stiff
    std::uint32_t PatchSides::* side = nullptr;  // that shows; null: both may
    bool covers = false;                         // what lies behind it cannot be seen
    std::size_t surface = 0;                     // of its mesh
    const Surface* source = nullptr;             // null: it is no plain mesh, or its points left
    DrawState state;
    float object[20] = {};  // what the program calls object_

    [[nodiscard]] bool seen_closely() const {  // by its patches
        return !patches.empty() && thing->seen_patches.size() >= first_patch + patches.size();
    }
    // How far its points may lie beside their patch, as the thing knows it.
    [[nodiscard]] float strays_m() const { return std::max(thing->reach_m(), material->stays_m); }
};

// Everything in a world, ready to be drawn. Between frames only what the world reports as changed
// is looked at again.
class SceneList {
public:
    SceneList(ProgramStore& programs, MeshStore& meshes, TextureStore& textures,
              const RedrawRules& rules)
        : programs_(programs),
          meshes_(meshes),
          textures_(textures),
          visible_(things_, by_visual_, meshes, rules) {}

    // `time_s` is that of the programs.
    void update(SpaceWorld& world, float time_s = 0.0f, const VisibleChanges::InView& in_view = {});
    // Uploads and compiles ahead what the next update would need, until the time is up. True when
    // nothing is left to do.
    bool prepare(SpaceWorld& world, std::int64_t until_us);
    // Ahead, too: gathers all that does not move by itself.
    bool gather(std::int64_t until_us);
    void forget_programs();  // they were compiled anew
    // Each is read again when its thing shows, in some milliseconds.
    void let_go_of_hidden_pictures();

    // Solid ones in the order that changes least between two draws, then those that blend.
    [[nodiscard]] std::vector<Draw>& solid() { return solid_; }
    [[nodiscard]] std::vector<Draw>& blended() { return blended_; }
    // Rain and snow, drawn on the finished picture: it is the same with and without them.
    [[nodiscard]] std::vector<Draw>& falling() { return falling_; }
    [[nodiscard]] const std::vector<Draw>& solid() const { return solid_; }
    [[nodiscard]] const std::vector<Draw>& blended() const { return blended_; }
    [[nodiscard]] const std::vector<Draw>& falling() const { return falling_; }
    [[nodiscard]] const std::vector<std::unique_ptr<Thing>>& things() const { return things_; }
    [[nodiscard]] VisibleChanges& visible() { return visible_; }
    [[nodiscard]] const VisibleChanges& visible() const { return visible_; }
    [[nodiscard]] std::uint64_t updates() const { return updates_; }  // so far
    // Stands for all solid draws whose thing is `gathered`.
    [[nodiscard]] StillBatch& still() { return still_; }
    [[nodiscard]] const StillBatch& still() const { return still_; }
    // Moves on when a shadow joins those that stand still, or leaves them.
    [[nodiscard]] std::uint64_t still_revision() const { return still_revision_; }
    struct StillChange {
        std::uint64_t revision = 0;  // which it made
        Caster caster;
    };
    // All since then. Nothing: they were too many, or all shadows are new.
    [[nodiscard]] std::optional<std::span<const StillChange>> still_changes(
        std::uint64_t since) const;

private:
    void take_changes(SpaceWorld& world);
    Thing& take(Visual& visual);
    void choose_form(Thing& thing, const Sight& sight);
    void update_thing(Thing& thing);
    void take_triangles(const Thing& thing);
    void wake(Thing& thing);
    void note_still(const Thing& thing);
    void note_all_still();
    void place(Thing& thing);
    void place_patches(Thing& thing);
    void sweep(const SpaceWorld& world);
    bool refresh(GpuMaterial& material);  // true when it must be drawn in another way
    void list_draws();
    void list_thing(Thing& thing);
    void add(Draw draw, const MaterialRef& material, unsigned use);
    void prepare(StillBatch::Group& group);
    GpuMaterial& gpu(const MaterialRef& material);
    void upload_copies(Thing& thing, const BatchNode& batch);
    static void write_object(Draw& draw);

    ProgramStore& programs_;
    MeshStore& meshes_;
    TextureStore& textures_;
    std::vector<std::unique_ptr<Thing>> things_;
    std::unordered_map<const Visual*, Thing*> by_visual_;
    std::unordered_map<std::uint64_t, std::unique_ptr<GpuMaterial>> materials_;
    int last_material_ = 0;
    VisibleChanges visible_;
    std::vector<Draw> solid_, blended_, falling_;
    StillBatch still_;
    std::vector<Ref<Visual>> waiting_;  // changed, and not looked at yet
    std::uint64_t list_revision_ = 0, still_revision_ = 1, updates_ = 0;
    std::vector<StillChange> still_changes_;
    std::uint64_t still_known_ = 1;  // the revision from which on they are there
    std::uint64_t gathered_ = 0;
    bool stale_ = true;
    float time_s_ = -1.0f;  // of the last update
};
