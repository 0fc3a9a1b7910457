#pragma once

#include <array>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "platform/render/draw_calls.h"
#include "platform/render/first_use.h"
#include "platform/render/frame_block.h"
#include "platform/render/light_reach.h"
#include "platform/render/mesh_store.h"
#include "platform/render/picture.h"
#include "platform/render/program_store.h"
#include "platform/render/redraw_area.h"
#include "platform/render/redraw_log.h"
#include "platform/render/redraw_rules.h"
#include "platform/render/scene_list.h"
#include "platform/render/shadow_cells.h"
#include "platform/render/shadow_map.h"
#include "platform/render/texture_store.h"
#include "platform/space/space_world.h"

// Turns a 3D world into a picture.
class SpaceRenderer {
public:
    explicit SpaceRenderer(TextureStore& textures);
    ~SpaceRenderer();

    // Draws what the world's camera sees over the whole target. Without a camera: its background.
    // Does ahead, until that time, what the first pictures would stumble over: uploads, programs,
    // shadows. True when nothing is left.
    bool prepare(SpaceWorld& world, const ScenePicture::Output& target, std::int64_t until_us);
    bool tries_hidden = true;  // then also what nobody sees yet; false: somebody else does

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
    // For developers.
    RedrawLog* log = nullptr;        // hears why pictures were drawn
    FirstUseNotes* notes = nullptr;  // hears with what
    bool notes_at_once = false;
    bool only_counts = false;  // what would be drawn, which is far quicker than drawing it

private:
    struct Eye {
        Transform place, into;
        using Planes = std::array<Vec3, 5>;  // sides and front of what is drawn, through the eye
        Planes planes;
        // From inside the room: what can be seen of the outdoors, each on the screen.
        bool inside;
        std::vector<Box> openings;
        std::optional<Planes> through;  // round those in what is drawn; none: there is no opening
        RedrawArea::Part drawn, open;   // all pixels of that, and those that they lie in
        Vec2 half;                      // of the whole view, at one metre
        std::uint32_t layers;
        bool flat;
    };
    // What is kept of one world from frame to frame.
    struct Stage {
        explicit Stage(SpaceRenderer& renderer)
            : list(renderer.programs_, renderer.meshes_, renderer.textures_, renderer.rules_) {}
        SceneList list;
        ScenePicture picture;
        ShadowMap sun, spot;
        ShadowCells sun_cells;
        LightReach sun_reach, spot_reach;
        Vec3 sun_from;  // where the still shadows were drawn from
        Box sun_box;
        Mat4 sun_matrix;
        float sun_depth_m = 1.0f, sun_texel_m = 0.001f;
        Mat4 spot_view;
        RenderQuality quality;
        bool film_grain = false;
        // Drivers finish a program when it first draws, and again for other kinds of textures.
        std::set<std::pair<const GpuProgram*, const GpuMaterial*>> tried;
        // Of getting ready.
        enum class Step { SETTLE, GATHER, SHADOWS, GRADE, DONE } next_step = Step::SETTLE;
        // The last picture, of which the next one keeps whatever still holds.
        bool kept = false;
        double slow_time_s = 0.0, beat = -1.0;  // when it was
        FrameBlock frame;
        Eye eye{};
        Environment air;
        std::uint64_t gathered = 0;
        RedrawArea area;
        // What lies in the outdoors' depth range is a picture of its own, behind all that is near.
        RedrawArea far_area;
        bool anew = false;                               // nothing of the last picture can stay
        bool deep = false;                               // there is any
        long far_pixels = 0;                             // of all of it
        bool looks_through = false, looks_deep = false;  // materials read the scene, or its depth
    };

    Stage& stage_of(SpaceWorld& world);
    void set_options(Stage& stage, const SpaceWorld& world);
    bool prepare_piece(SpaceWorld& world, const ScenePicture::Output& target,
                       std::int64_t until_us);
    bool try_programs(Stage& stage, bool shown, std::int64_t until_us);
    bool try_falling(Stage& stage, const ScenePicture::Output& target, std::int64_t until_us);
    bool try_casters(Stage& stage, std::int64_t until_us);
    static void bind_shadows(const Stage& stage);
    static void release_shadows();
    void light(Stage& stage, const SpaceWorld& world);
    void look(const Camera& camera, Vec2 size, double time_s);
    [[nodiscard]] bool hold_eye(Stage& stage, float pixels);
    void hold_lamps(const Stage& stage);
    // Answers which parts of the map are new.
    RedrawArea draw_shadows(Stage& stage, ShadowMap& map, LightReach& reach, const Mat4& view,
                            bool fresh);
    void draw_still(Stage& stage, const Mat4& view, bool by_eye);
    void draw_moving(Stage& stage, const Mat4& view, const Box& part);
    void look_at_still(Stage& stage, const ScenePicture::Size& size);
    void find_changes(Stage& stage, const SpaceWorld& world, const ScenePicture::Size& size);
    std::string whole_because(const Stage& stage, const SpaceWorld& world,
                              const ScenePicture::Size& size) const;
    void add_opening(const Box& hole, std::vector<Box>& openings) const;
    void add_changes(Stage& stage, std::span<const SceneList::Change> changes,
                     std::span<const SceneList::ShadowChange> shadows, RedrawArea& area,
                     RedrawArea& far_area) const;
    void add_far(RedrawArea& far_area) const;
    void add_shadows(Stage& stage, LightReach& reach, const Mat4& light, int map_size,
                     std::span<const SceneList::ShadowChange> changes,
                     const std::vector<Box>& openings, RedrawArea& area) const;
    void tell_changes(Stage& stage) const;
    void note_uses(const Stage& stage, bool at_once);
    void let_fall(Stage& stage, const ScenePicture::Output& target);
    static void show_area(const RedrawArea& area, Color color, const ScenePicture::Output& target);
    void aim(const RedrawArea::Part& part, const RedrawArea::Part& whole);
    [[nodiscard]] Eye::Planes planes_round(const Box& seen) const;
    [[nodiscard]] static float share_of(const Stage& stage, long pixels);
    void draw_scene(Stage& stage, Color background, bool clear);
    void draw_parts(Stage& stage, const RedrawArea& area, Color background, bool clear, bool far);
    void draw_part(Stage& stage, const RedrawArea& area, const RedrawArea::Part& part,
                   Color background, bool clear, bool far);
    void draw_solid(Stage& stage, bool far);
    void draw_blended(Stage& stage, bool far);
    [[nodiscard]] bool seen(const Thing& thing) const;
    [[nodiscard]] bool in_view(const Thing& thing, const Box& at) const;

    const RedrawRules rules_ = RedrawRules::of_run();
    TextureStore& textures_;
    DrawCalls draws_{textures_};
    ProgramStore programs_;
    MeshStore meshes_;
    GlBuffer frame_buffer_;
    FrameBlock frame_;
    Eye eye_{};
    std::uint64_t frames_ = 0;
};
