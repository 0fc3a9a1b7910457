#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "platform/base/box.h"
#include "platform/render/gl.h"

class Mesh;
struct Draw;
struct GpuMaterial;
struct Thing;

// Gathers what has stood still for a while into a few draws: points in the world, colours mixed
// into the paint. A thing that moves, hides or changes leaves at once and is drawn by itself; when
// enough things wait outside, all are gathered anew, a little in each frame.
class StillBatch {
public:
    // A thing, or a piece of a large one.
    struct Member {
        Thing* thing = nullptr;  // null: it has left
        const GpuMaterial* material = nullptr;
        int first = 0, count = 0;
        Box bounds;              // in the world
        std::size_t origin = 0;  // in its group's list
        // Of what turns to the resting eye: where on the screen, and which bunches.
        Box seen;
        std::size_t first_bunch = 0, bunches = 0;
    };
    // The surface that triangles of a group were made from.
    struct Origin {
        std::weak_ptr<const Mesh> mesh;
        std::uint64_t revision = 0;
        std::size_t surface = 0;
        Transform place;
        std::uint32_t first_point = 0;  // in the group
    };
    // Draws that look alike. Their triangles lie one after another.
    struct Group {
        std::unique_ptr<Draw> look;  // as one of them was drawn; it names no thing
        bool far = false;
        std::uint32_t layers = 0;
        bool ready = false;  // its programs are known
        std::vector<Member> members;
        GlVertexArray array;
        GlBuffer vertices, indices;
        std::vector<Origin> origins;
        std::vector<std::uint32_t> triangles;  // of all members: the first index in its surface
        // Once the eye rests: without what turns its back to it, which is half of most things, and
        // in bunches so small that a part of the picture takes little else.
        struct Bunch {
            Box seen;                          // on the screen
            std::uint32_t first = 0, end = 0;  // of its indices
        };
        struct Facing {
            bool known = false;
            std::vector<std::uint32_t> indices;
            std::vector<Bunch> bunches;
        } facing;
    };

    StillBatch();
    ~StillBatch();

    // Once a frame, with all solid draws of the world.
    void update(std::vector<Draw>& draws);
    // All at once, ahead of the first picture; false when it must go on.
    bool gather(std::vector<Draw>& draws, std::int64_t until_us);
    void drop(Thing& thing);
    void drop(GpuMaterial& material);  // it has other values now
    void clear();
    // Once a frame: where the eye rests, if it does. Finds which triangles turn to it, a group in
    // each frame.
    struct View {
        Transform place;
        Vec2 half;  // at one metre
        std::uint32_t layers = 0;
        bool operator==(const View&) const = default;
    };
    using InView = std::function<bool(const Thing&, const Box& at)>;
    void face(const std::optional<View>& eye, const InView& in_view);
    void keep_materials() const;  // counts itself among their users

    [[nodiscard]] std::vector<Group>& groups() { return groups_; }
    [[nodiscard]] const std::vector<Group>& groups() const { return groups_; }
    // How often: baked paint is rounded, so a picture changes by a shade.
    [[nodiscard]] std::uint64_t gathered() const { return gathered_; }

private:
    struct Job;
    void leave(std::vector<Group>& groups, const auto& test);
    void begin(const std::vector<Draw>& draws);
    void go_on();
    void finish(std::vector<Draw>& draws);
    static void find_facing(Group& group, const View& eye, const InView& in_view);

    std::vector<Group> groups_;
    std::unique_ptr<Job> job_;
    int quiet_frames_ = 0;
    std::optional<View> eye_;
    int eye_frames_ = 0;
    std::uint64_t gathered_ = 0;
};
