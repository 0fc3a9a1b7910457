#pragma once

#include <cstdint>
#include <set>
#include <utility>

#include "platform/render/picture.h"
#include "platform/render/room_light.h"

// What the first pictures of a world would stumble over, done before them in small steps: uploads,
// programs, shadows. Drivers finish a program only when it first draws, and again for other kinds
// of textures.
class GettingReady {
public:
    struct Needs {
        SceneList& list;
        ScenePicture& picture;
        RoomLight& light;
        DrawCalls& draws;
        ProgramStore& programs;
        MeshStore& meshes;
        bool hidden;  // also what nobody sees yet, such as rain or steam, while there is time
    };
    // One step. True when nothing is left.
    bool go_on(SpaceWorld& world, const ScenePicture::Size& size,
               const ScenePicture::Output& target, const Needs& needs, std::int64_t until_us);

private:
    [[nodiscard]] bool next(SpaceWorld& world, const ScenePicture::Output& target,
                            FrameBlock& frame, const Needs& needs, std::int64_t until_us);
    [[nodiscard]] bool is_new(const GpuProgram* program, const GpuMaterial* material) {
        return tried_.insert({program, material}).second;
    }
    bool try_programs(const Needs& needs, bool shown, std::int64_t until_us);
    bool try_falling(const Needs& needs, const ScenePicture::Output& target, std::int64_t until_us);
    bool try_casters(const Needs& needs, std::int64_t until_us);

    void let_go_of_last(GpuProgram& now);
    void keep_seen(const Needs& needs) const;
    static std::set<GpuProgram*> programs_seen(const Eye& eye, const SceneList& list);

    enum class Step { SETTLE, GATHER, SHADOWS, TIDY, GRADE, DONE } step_ = Step::SETTLE;
    std::set<std::pair<const GpuProgram*, const GpuMaterial*>> tried_;
    std::set<GpuProgram*> seen_;  // in the first picture
    GpuProgram* last_tried_ = nullptr;
};
