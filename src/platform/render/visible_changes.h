#pragma once

#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/render/held_pose.h"
#include "platform/render/redraw_rules.h"
#include "platform/render/thing.h"
#include "platform/space/space_world.h"

inline constexpr float OVERLAY_M = 0.004f;  // what is laid over things stands off so far

// What can be seen to have changed since the last picture. What has moved by less than that stays
// as it was drawn: breath and balance need no picture of their own.
class VisibleChanges {
public:
    using Things = std::vector<std::unique_ptr<Thing>>;
    using ByVisual = std::unordered_map<const Visual*, Thing*>;
    VisibleChanges(const Things& things, const ByVisual& by_visual, MeshStore& meshes,
                   const RedrawRules& rules)
        : things_(things), by_visual_(by_visual), meshes_(meshes), rules_(rules) {}

    // The eye, which stands still; without a width it does not.
    struct View {
        Mat4 matrix;
        int width = 0;
        Vec3 from;
    } view;
    // A shadow's edge is soft. It stays until what throws it has moved so far, and between two
    // beats a little longer.
    float shadow_step_m = 0.0f;

    // The steps of an update, in this order. First whose moves it shows: `waiting` have changed.
    using InView = std::function<bool(const Thing&, const Box& at)>;
    void begin(const Sight& sight);
    void find_who_goes(const std::vector<Ref<Visual>>& waiting, const InView& in_view);
    [[nodiscard]] bool shows(const Visual& visual) const;
    void hold_poses();
    void collect();

    // Where the last update made a difference: what changed there, came, went or moved.
    struct Place {
        Box box;                       // in the world
        bool on_screen = false;        // no, there
        bool far = false;              // in the outdoors' depth range
        bool outdoors = false;         // seen only through openings
        const Visual* what = nullptr;  // null: it left
    };
    [[nodiscard]] const std::vector<Place>& places() const { return places_; }
    // What threw another shadow before it, and what throws one now.
    struct Shadow {
        Caster caster;
        const Visual* what = nullptr;
    };
    [[nodiscard]] const std::vector<Shadow>& shadows() const { return shadows_; }
    [[nodiscard]] bool fell() const { return fell_; }  // rain and snow, on

    // It is no longer where it was drawn.
    void left(Thing& thing, bool far);
    void left_with_shadow(Thing& thing);

    // Figures as they are drawn.
    void add_figure(const std::shared_ptr<const BonePalette>& palette);
    void placed(const BonePalette* palette) { figures_[palette].placed = true; }
    [[nodiscard]] const std::vector<Transform>& joints(const BonePalette& palette);
    [[nodiscard]] const JointSet& moved(const BonePalette& palette);  // since the last picture
    // Notes which limbs its figure has moved. True when some can be seen to have.
    [[nodiscard]] bool pose(Thing& thing, const MeshNode& node);

private:
    struct Figure {
        std::weak_ptr<const BonePalette> palette;
        std::uint64_t revision = 0;
        bool placed = true;      // anew since its pose was taken
        bool went = false;       // its pose counts in this update
        HeldPose shown, thrown;  // in the picture, and as a shadow

        void follow();
    };
    template <typename Use>  // (Figure&, const Thing&, const GpuMesh&, its joints now)
    void each_moved_figure(const Use& use);
    [[nodiscard]] bool goes(const Visual& visual) const;
    [[nodiscard]] bool barely_moved(const Visual& visual, float pixels) const;
    [[nodiscard]] bool near(const Thing& thing) const;
    void collect(Thing& thing);
    void collect_shadows(Thing& thing);
    void throw_shadow(Thing& thing);
    [[nodiscard]] Caster limb_of(const Thing& thing, std::size_t limb);
    [[nodiscard]] bool shadow_follows(const Thing& thing) const;
    void find_figures();

    const Things& things_;
    const ByVisual& by_visual_;
    MeshStore& meshes_;
    const RedrawRules rules_;
    std::unordered_map<const BonePalette*, Figure> figures_;
    std::vector<Place> places_;
    std::vector<Box> covered_;  // by the thing that is looked at
    std::vector<Shadow> shadows_;
    bool fell_ = false;
    // Of this update.
    Sight sight_;
    bool all_go_ = true;  // or only what stands on one of these
    std::vector<const Node*> going_;
    float patience_ = 1.0f;  // of shadows
};
