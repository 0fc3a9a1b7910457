#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/base/box.h"
#include "platform/render/gl.h"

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
        Box bounds;  // in the world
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
    };

    StillBatch();
    ~StillBatch();

    // Once a frame, with all solid draws of the world.
    void update(std::vector<Draw>& draws);
    // All at once, ahead of the first picture; false when it must go on.
    bool gather(std::vector<Draw>& draws, std::int64_t until_us);
    void drop(Thing& thing);
    void drop(const GpuMaterial& material);  // it has other values now
    void clear();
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

    std::vector<Group> groups_;
    std::unique_ptr<Job> job_;
    int quiet_frames_ = 0;
    std::uint64_t gathered_ = 0;
};
