#pragma once

#include <array>
#include <cmath>
#include <memory>
#include <vector>

#include "platform/render/mesh_store.h"
#include "platform/render/program_store.h"
#include "platform/space/batch_node.h"

inline constexpr int STILL_FRAMES = 20;  // what has not moved for so long stands still

// What throws a shadow, or a limb of it, by what sticks out of it on each side.
struct Caster {
    Box box;
    std::array<Vec3, GpuMesh::SIDES> corners;
    std::size_t count = 0;

    // As a lamp sees it: closer than its box would be.
    [[nodiscard]] Box seen_from(const Mat4& lamp) const;
};

// How a thing looked when it was last drawn, and what of that no longer holds.
struct Seen {
    bool changed = true;              // it looks different since
    bool reshaped = true;             // it did not only move: its shadow cannot wait
    bool sways_on = false;            // only because time went on
    bool redrawn = false;             // all of it, in this picture
    JointSet moved_limbs;             // in this picture
    std::vector<Box> drawn;           // what it covered in the last one; none when it was not shown
    bool closely = false;             // that is told by patches, since the eye stands near,
    bool on_screen = false;           // and by where they are seen
    std::vector<bool> moved_patches;  // in this picture; empty: none did
    // As it was when its shadow was last drawn.
    struct Thrown {
        std::vector<Caster> casters;  // none when it threw none
        Transform place;
        Parameters values;     // its own ones
        bool late = true;      // it has changed since
        JointSet moved_limbs;  // in this map
    } thrown;
};

// A visual as the GPU wants it.
struct Thing {
    Visual* visual = nullptr;
    const MeshNode* mesh = nullptr;  // the same, if it is one
    const BatchNode* batch = nullptr;
    void stand_for(Visual& what);
    std::uint64_t look_revision = 0, mesh_revision = 0, copies_revision = 0, shapes_revision = 0;
    std::uint64_t instance_revision = 0, touch_revision = 0;
    int copies_count = 0;
    Seen seen;

    Transform place;
    Box bounds;                     // in the world
    std::vector<Box> limbs;         // of a figure, which fills little of its bounds
    std::vector<Box> seen_patches;  // on the screen, while the eye stands near
    std::vector<PatchSides> sides;  // of them
    std::vector<Four> seen_points;  // of them, too, one patch after the other
    std::uint32_t first_point = 0;  // its number in the mesh
    std::vector<Box> patches;       // of its mesh's form, where that is a plain one
    struct PatchesOf {
        std::uint64_t mesh = 0, revision = 0;
        std::size_t form = 0;
        float reach = 0.0f;
        bool operator==(const PatchesOf&) const = default;
    } patches_of;
    static constexpr std::size_t ROW = 8;
    std::vector<Box> rows;  // round so many patches, one after the other, of what is stiff
    std::size_t form = 0;   // of its mesh: the whole shape, or a coarser one
    bool far = false;       // belongs to the outdoors' depth range
    bool shown = false;
    bool mirrored = false;

    bool throws = false;                       // a shadow
    const ProgramSource* shaped_by = nullptr;  // which has a say in that
    bool lit = false;                          // may lie in one
    bool falls = false;
    bool sways = false;  // its program moves points by itself
    bool steady = true;  // its programs leave points where they are, but for
    float reach = 0.0f;  // so much, at scale 1
    [[nodiscard]] std::span<const Four> points_of(const GpuMesh::Patch& patch) const {
        return std::span(seen_points).subspan(patch.point - first_point, patch.points);
    }
    [[nodiscard]] float reach_m() const { return reach * std::abs(place.basis.scale().y); }
    bool moving = true;  // throws its shadow anew each frame
    int still_frames = 0, rests_after = STILL_FRAMES;
    bool gathered = false;  // drawn by the still batch
    bool joins = false;

    std::unique_ptr<GpuMesh> bent;  // its own points, when blend shapes bend them
    GlVertexArray copies_array;     // of a batch
    GlBuffer copies;
    std::uint64_t copies_mesh = 0;  // whose points the array was made for
    const BonePalette* bones = nullptr;
    GLuint shown_bones = 0, thrown_bones = 0;
};

[[nodiscard]] bool can_be_seen(const Visual& visual, const BatchNode* batch);
[[nodiscard]] inline bool can_be_seen(const Visual& visual) {
    return can_be_seen(visual, as<const BatchNode>(&visual));
}
