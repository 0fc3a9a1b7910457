#pragma once

#include <functional>

#include "platform/render/draw_calls.h"
#include "platform/render/eye.h"
#include "platform/render/frame_block.h"
#include "platform/render/light_reach.h"
#include "platform/render/program_store.h"
#include "platform/render/shadow_cells.h"
#include "platform/render/shadow_map.h"

// What throws shadows and stands still, as deep as a lamp sees it, or the eye.
// `reaches`: no more than that.
void cast_still(const SceneList& list, DrawCalls& draws, const Mat4& view, const Eye* eye,
                const std::function<bool(const Box&)>& reaches = {});

// The light in a world as the programs read it, with the shadows of the sun and of one spot.
class RoomLight {
public:
    struct Shadows {
        ShadowMap map;
        LightReach reach;
        Mat4 view;  // of the lamp
        bool on = false;
    };
    Shadows sun, spot;

    // What has moved throws its new shadow.
    void shine(const SpaceWorld& world, const SceneList& list, FrameBlock& frame, DrawCalls& draws,
               ProgramStore& programs);
    // A lamp that creeps towards its strength would have the whole room drawn until it is there.
    static void hold_lamps(const FrameBlock& then, FrameBlock& frame);

    [[nodiscard]] float sun_texel_m() const { return sun_texel_m_; }
    // `Rehearsal` has to bind the like, or drivers finish each program anew.
    void bind() const;
    static void release();

    // Ahead of the first picture: the sun's map. A lamp's is made when it first shines.
    void make_maps(int size);

private:
    void shine_sun(const SunLight& light, const SpaceWorld& world, const SceneList& list,
                   FrameBlock& frame, DrawCalls& draws, ProgramStore& programs);
    void aim_sun(const SunLight& light, Vec3 from, int map_size);
    void shine_spot(const SpotLight& light, int number, const SpaceWorld& world,
                    const SceneList& list, FrameBlock& frame, DrawCalls& draws,
                    ProgramStore& programs);
    static RedrawArea changes_of_still(Shadows& shadows, const SceneList& list, bool fresh);
    // Answers which parts of the map are new.
    static RedrawArea draw_shadows(Shadows& shadows, const SceneList& list, bool fresh,
                                   DrawCalls& draws, ProgramStore& programs);

    ShadowCells sun_cells_;
    Vec3 sun_from_;  // where the still shadows were drawn from
    Box sun_box_;
    float sun_depth_m_ = 1.0f, sun_texel_m_ = 0.001f;
};
