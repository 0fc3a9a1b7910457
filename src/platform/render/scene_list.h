#pragma once

#include <array>
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/render/held_pose.h"
#include "platform/render/mesh_store.h"
#include "platform/render/outline.h"
#include "platform/render/program_store.h"
#include "platform/render/redraw_rules.h"
#include "platform/render/still_batch.h"
#include "platform/render/texture_store.h"
#include "platform/space/batch_node.h"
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
    bool bare = false;   // its program does without the picture that it has not
    float reach = 0.0f;  // it moves points by so much
    int users = 0;
    std::uint64_t pictures = 0;  // moves on when what the textures show does
    bool touched = false;        // new values since the last frame
};

inline constexpr int STILL_FRAMES = 20;  // what has not moved for so long stands still

// What throws a shadow, or a limb of it, by what sticks out of it on each side.
struct Caster {
    Box box;
    std::array<Vec3, GpuMesh::SIDES> corners;
    std::size_t count = 0;

    // As a lamp sees it: closer than its box would be.
    [[nodiscard]] Box seen_from(const Mat4& lamp) const;
};

// A visual as the GPU wants it, and what the frame must know of it.
struct Thing {
    Visual* visual = nullptr;
    std::uint64_t look_revision = 0, mesh_revision = 0, copies_revision = 0, shapes_revision = 0;
    std::uint64_t instance_revision = 0, touch_revision = 0;
    int copies_count = 0;
    Transform place;
    Box bounds;        // in the world
    bool far = false;  // belongs to the outdoors' depth range
    bool shown = false;
    bool mirrored = false;
    bool changed = true;                 // it looks different since the last picture
    bool sways_on = false;               // only because time went on
    std::vector<Box> limbs;              // of a figure, which fills little of its bounds
    JointSet moved_limbs, thrown_limbs;  // in this picture, and in the map of its shadow
    std::vector<Box> drawn;  // what it covered in the last picture; none when it was not shown
    std::unique_ptr<Outline> outline;  // closer than that, while the eye stands near
    // As it was when its shadow was last drawn.
    struct Thrown {
        std::vector<Caster> casters;  // none when it threw none
        Transform place;
        Parameters values;  // its own ones
        bool late = true;   // it has changed since
    } thrown;
    bool redrawn = false;                      // all of it, in this picture
    bool reshaped = true;                      // it did not only move: its shadow cannot wait
    bool throws = false;                       // a shadow
    const ProgramSource* shaped_by = nullptr;  // which has a say in that
    bool lit = false;                          // may lie in one
    bool moving = true;                        // throws its shadow anew each frame
    int still_frames = 0, rests_after = STILL_FRAMES;
    bool sways = false;     // its program moves points by itself
    bool gathered = false;  // drawn by the still batch
    bool joins = false;
    bool falls = false;
    bool steady = true;             // its programs leave points where they are, but for
    float reach = 0.0f;             // so much, at scale 1
    std::unique_ptr<GpuMesh> bent;  // its own points, when blend shapes bend them
    GlVertexArray copies_array;     // of a batch
    GlBuffer copies;
    std::uint64_t copies_mesh = 0;  // whose points the array was made for
    const BonePalette* bones = nullptr;
    GLuint shown_bones = 0, thrown_bones = 0;
};

// One surface in one pass.
struct Draw {
    Thing* thing = nullptr;
    GpuMaterial* material = nullptr;
    GpuProgram* program = nullptr;
    GpuProgram* shadow = nullptr;  // null: throws none
    GLuint array = 0;
    int first = 0, count = 0;
    const Surface* source = nullptr;  // null: it is no plain mesh
    DrawState state;
    float object[20] = {};  // what the program calls object_
};

// Everything in a world, ready to be drawn. Between frames only what the world reports as changed
// is looked at again.
class SceneList {
public:
    SceneList(ProgramStore& programs, MeshStore& meshes, TextureStore& textures,
              const RedrawRules& rules)
        : programs_(programs), meshes_(meshes), textures_(textures), rules_(rules) {}

    // `time_s` is that of the programs. What has moved by less than can be seen stays as it was
    // drawn: breath and balance need no picture of their own.
    using InView = std::function<bool(const Thing&, const Box& at)>;
    void update(SpaceWorld& world, float time_s = 0.0f, const InView& in_view = {});
    // Uploads and compiles ahead what the next update would need, until the time is up. True when
    // nothing is left to do.
    bool prepare(SpaceWorld& world, std::int64_t until_us);
    // Ahead, too: gathers all that does not move by itself.
    bool gather(std::int64_t until_us);
    void forget_programs();  // they were compiled anew

    // Solid ones in the order that changes least between two draws, then those that blend.
    [[nodiscard]] std::vector<Draw>& solid() { return solid_; }
    [[nodiscard]] std::vector<Draw>& blended() { return blended_; }
    // Rain and snow, drawn on the finished picture: it is the same with and without them.
    [[nodiscard]] std::vector<Draw>& falling() { return falling_; }
    [[nodiscard]] const std::vector<Draw>& solid() const { return solid_; }
    [[nodiscard]] const std::vector<Draw>& blended() const { return blended_; }
    [[nodiscard]] const std::vector<Draw>& falling() const { return falling_; }
    [[nodiscard]] bool fell() const { return fell_; }  // on, since the last update
    [[nodiscard]] const std::vector<std::unique_ptr<Thing>>& things() const { return things_; }
    // Where the last update made a difference: what changed there, came, went or moved.
    struct Change {
        Box box;
        bool far = false;                  // in the outdoors' depth range
        bool outdoors = false;             // seen only through openings
        const Visual* what = nullptr;      // null: it left
        const Outline* outline = nullptr;  // tells better than the box
    };
    // The eye, which stands still; without a width it does not.
    struct View {
        Mat4 matrix;
        int width = 0;
    } view;
    // What threw another shadow before it, and what throws one now.
    struct ShadowChange {
        Caster caster;
        const Visual* what = nullptr;
    };
    // A shadow's edge is soft. It stays until what throws it has moved so far, and between two
    // beats a little longer.
    float shadow_step_m = 0.0f;
    [[nodiscard]] const std::vector<Change>& changes() const { return changes_; }
    [[nodiscard]] const std::vector<ShadowChange>& shadow_changes() const {
        return shadow_changes_;
    }
    [[nodiscard]] std::uint64_t updates() const { return updates_; }  // so far
    // Stands for all solid draws whose thing is `gathered`.
    [[nodiscard]] StillBatch& still() { return still_; }
    [[nodiscard]] const StillBatch& still() const { return still_; }
    // Moves on when a shadow that was thought to stand still does not.
    [[nodiscard]] std::uint64_t still_revision() const {
        return still_revision_ + still_.gathered();
    }

private:
    void take_changes(SpaceWorld& world);
    Thing& take(Visual& visual);
    void update_thing(Thing& thing);
    void wake(Thing& thing);
    void place(Thing& thing);
    void pose(Thing& thing, const MeshNode& node);
    [[nodiscard]] static bool can_be_seen(const Visual& visual);
    void sweep(const SpaceWorld& world);
    bool refresh(GpuMaterial& material);  // true when it must be drawn in another way
    void list_draws();
    void list_thing(Thing& thing);
    void add(Draw draw, const MaterialRef& material, unsigned use);
    void prepare(StillBatch::Group& group);
    GpuMaterial& gpu(const MaterialRef& material);
    void upload_copies(Thing& thing, const BatchNode& batch);
    [[nodiscard]] bool barely_moved(const Visual& visual, const Sight& sight, float pixels) const;
    template <typename Use>  // (Figure&, const Thing&, const GpuMesh&, its joints now)
    void each_moved_figure(const Use& use);
    void find_who_goes(const Sight& sight, const InView& in_view);
    [[nodiscard]] bool goes(const Visual& visual) const;
    void hold_poses(const Sight& sight);
    void find_figures();
    void collect_changes();
    [[nodiscard]] bool near(const Thing& thing) const;
    void trace(Thing& thing);
    void throw_shadow(Thing& thing);
    [[nodiscard]] Caster limb_of(const Thing& thing, std::size_t limb);
    void collect_shadows(Thing& thing);
    [[nodiscard]] bool shadow_follows(const Thing& thing) const;
    static void write_object(Draw& draw);

    ProgramStore& programs_;
    MeshStore& meshes_;
    TextureStore& textures_;
    const RedrawRules rules_;
    std::vector<std::unique_ptr<Thing>> things_;
    std::unordered_map<const Visual*, Thing*> by_visual_;
    std::unordered_map<std::uint64_t, std::unique_ptr<GpuMaterial>> materials_;
    int last_material_ = 0;
    struct Figure {
        std::weak_ptr<const BonePalette> palette;
        std::uint64_t revision = 0;
        bool placed = true;      // anew since its pose was taken
        bool went = false;       // its pose counts in this update
        HeldPose shown, thrown;  // in the picture, and as a shadow

        void follow();
    };
    std::unordered_map<const BonePalette*, Figure> figures_;
    std::vector<Draw> solid_, blended_, falling_;
    bool fell_ = false;
    std::vector<Change> changes_;
    std::vector<ShadowChange> shadow_changes_;
    StillBatch still_;
    std::vector<Ref<Visual>> waiting_;  // changed, and not looked at yet
    std::uint64_t list_revision_ = 0, still_revision_ = 1, updates_ = 0;
    float patience_ = 1.0f;  // just now, of shadows
    bool stale_ = true;
    // Whose moves this update shows: of all, or of what stands on one of these.
    bool all_go_ = true;
    std::vector<const Node*> going_;
    float time_s_ = -1.0f;  // of the last update
};
