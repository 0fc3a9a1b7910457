#pragma once

#include <cstdint>

#include "platform/render/changed_parts.h"
#include "platform/render/draw_calls.h"
#include "platform/render/eye.h"
#include "platform/render/first_use.h"
#include "platform/render/frame_block.h"
#include "platform/render/getting_ready.h"
#include "platform/render/mesh_store.h"
#include "platform/render/picture.h"
#include "platform/render/program_store.h"
#include "platform/render/redraw_log.h"
#include "platform/render/redraw_rules.h"
#include "platform/render/room_light.h"
#include "platform/render/scene_list.h"
#include "platform/render/texture_store.h"
#include "platform/space/space_world.h"

// Turns a 3D world into a picture.
class SpaceRenderer {
public:
    explicit SpaceRenderer(TextureStore& textures);

    // Does ahead, until that time, what the first pictures would stumble over: uploads, programs,
    // shadows. True when nothing is left.
    bool prepare(SpaceWorld& world, const ScenePicture::Output& target, std::int64_t until_us);
    bool tries_hidden = true;  // then also what nobody sees yet; false: somebody else does

    // Draws what the world's camera sees over the whole target. Without a camera: its background.
    void draw(SpaceWorld& world, const ScenePicture::Output& target, double time_s) {
        (void)renew(world, target, time_s);
        show(world, target);
    }
    // Its halves: what changed in the world is drawn into the picture that is kept of it, and that
    // is put on the target. `renew` answers whether anything did.
    [[nodiscard]] bool renew(SpaceWorld& world, const ScenePicture::Output& target, double time_s);
    void show(SpaceWorld& world, const ScenePicture::Output& target);

    // All of it once more, from the very moment of the last `renew`: to compare. First what throws
    // shadows, then the picture.
    void renew_shadows(SpaceWorld& world);
    void renew_whole(SpaceWorld& world, const ScenePicture::Output& target);

    // How a world of that quality is drawn.
    static ScenePicture::Size picture_size(const RenderQuality& quality,
                                           const ScenePicture::Output& target);
    static ProgramStore::Options options_for(const RenderQuality& quality, bool grain = false);

    [[nodiscard]] std::size_t gpu_bytes() const;
    void free_memory();  // in a calm moment
    // For developers.
    RedrawLog* log = nullptr;        // hears why pictures were drawn
    FirstUseNotes* notes = nullptr;  // hears with what
    bool notes_at_once = false;
    bool only_counts = false;  // what would be drawn, which is far quicker than drawing it

private:
    // What is kept of one world from frame to frame.
    struct Stage {
        explicit Stage(SpaceRenderer& renderer)
            : list(renderer.programs_, renderer.meshes_, renderer.textures_, renderer.rules_),
              changed(renderer.rules_) {}
        SceneList list;
        RoomLight light;
        ChangedParts changed;
        ScenePicture picture;
        GettingReady ready;
        RenderQuality quality;
        bool film_grain = false;
        double air_step = 0.0, beat = -1.0;  // of the last picture
    };

    Stage& stage_of(SpaceWorld& world);
    void set_options(Stage& stage, const SpaceWorld& world);
    void tidy();
    void look(Stage& stage, SpaceWorld& world, const ScenePicture::Size& size,
              const ScenePicture::Output& target, double time_s);
    void upload(const FrameBlock& frame) const;
    void draw_scene(Stage& stage, const SpaceWorld& world, bool clear);
    void draw_parts(Stage& stage, const RedrawArea& area, Color background, bool clear, bool far);
    void clear_parts(const ScenePicture& picture, std::span<const RedrawArea::Part> parts, bool all,
                     Color background, bool transparent) const;
    void find_cover(const Stage& stage, std::span<const RedrawArea::Part> parts);
    void draw_solid(const Stage& stage, bool far);
    void draw_seen(const Draw& draw);
    void draw_blended(const Stage& stage, bool far);
    void let_fall(Stage& stage, const ScenePicture::Output& target);
    void note_uses(const Stage& stage) const;

    const RedrawRules rules_ = RedrawRules::of_run();
    TextureStore& textures_;
    ProgramStore programs_;
    MeshStore meshes_;
    DrawCalls draws_{textures_, programs_, meshes_};
    GlBuffer frame_buffer_;
    FrameBlock frame_;
    Eye eye_;
    FigureCover cover_;
    std::weak_ptr<Stage> room_;
    std::uint64_t frames_ = 0;
    bool both_sides_ = false;  // of figures, too: to compare
};
