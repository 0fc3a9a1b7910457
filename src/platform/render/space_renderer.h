#pragma once

#include <memory>
#include <set>
#include <string>

#include "platform/render/frame_block.h"
#include "platform/render/mesh_store.h"
#include "platform/render/picture.h"
#include "platform/render/program_store.h"
#include "platform/render/scene_list.h"
#include "platform/render/shadow_map.h"
#include "platform/render/texture_store.h"
#include "platform/space/space_world.h"

// Turns a 3D world into a picture.
class SpaceRenderer {
public:
    explicit SpaceRenderer(TextureStore& textures);
    ~SpaceRenderer();

    // Draws what the world's camera sees over the whole target. Without a camera: its background.
    // Does ahead, for so long, what the first pictures would stumble over: uploads, programs,
    // shadows. True when nothing is left.
    bool prepare(SpaceWorld& world, const ScenePicture::Output& target, double seconds);

    void draw(SpaceWorld& world, const ScenePicture::Output& target, double time_s);

    [[nodiscard]] std::size_t gpu_bytes() const;

private:
    // What is kept of one world from frame to frame.
    struct Stage {
        explicit Stage(SpaceRenderer& renderer)
            : list(renderer.programs_, renderer.meshes_, renderer.textures_) {}
        SceneList list;
        ScenePicture picture;
        ShadowMap sun, spot;
        Vec3 sun_from;  // where the still shadows were drawn from
        Box sun_box;
        Mat4 sun_matrix;
        float sun_depth_m = 1.0f, sun_texel_m = 0.001f;
        std::uint64_t sun_revision = 0, spot_revision = 0;
        Mat4 spot_view;
        RenderQuality quality;
        std::set<const GpuProgram*> tried;  // the driver finishes a program when it first draws
        enum class Step { SHADOWS, GRADE, DONE } next_step = Step::SHADOWS;  // of getting ready
        std::vector<const Draw*> order;
    };
    struct Eye {
        Transform place, into;
        Vec3 planes[5];  // sides and front of the view, through the eye
        std::uint32_t layers;
        bool flat;
    };

    Stage& stage_of(SpaceWorld& world);
    static ScenePicture::Size picture_size(const RenderQuality& quality,
                                           const ScenePicture::Output& target);
    bool try_programs(Stage& stage, std::int64_t until_us);
    void light(Stage& stage, const SpaceWorld& world);
    void look(const Camera& camera, Vec2 size, double time_s);
    void draw_shadows(Stage& stage, ShadowMap& map, const Mat4& view, std::uint64_t& revision,
                      bool fresh);
    void draw_casters(Stage& stage, const Mat4& view, bool moving);
    void draw_solid(Stage& stage);
    void draw_blended(Stage& stage);
    [[nodiscard]] bool seen(const Thing& thing) const;
    template <typename Wanted>
    void submit_group(const StillBatch::Group& group, GpuProgram& program, const Wanted& wanted);
    void use(GpuProgram& program);
    void submit(const Draw& draw, GpuProgram& program);
    void set_state(const DrawState& state);

    TextureStore& textures_;
    ProgramStore programs_;
    MeshStore meshes_;
    GlBuffer frame_buffer_;
    FrameBlock frame_;
    Eye eye_{};
    RenderCounts counts_;

    // What GL is set to, so that nothing is set twice.
    struct Current {
        GLuint program = 0, array = 0, bones = 0;
        const GpuMaterial* material = nullptr;
        DrawState state;
        bool state_known = false;
        bool mirrored = false;
    } now_;
    std::uint64_t frames_ = 0;
};
