#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "platform/space/camera.h"
#include "platform/space/environment.h"
#include "platform/space/light.h"
#include "platform/space/pick_box.h"
#include "platform/space/render_quality.h"
#include "platform/space/visual.h"

// All that moves slowly moves on at the same moments, so that one picture does for it.
inline constexpr double BEAT_S = 0.2;
[[nodiscard]] double beat_at(double time_s);  // their number

// How sharply a world is seen just now.
struct Sight {
    Vec3 eye;
    float pixel = 0.0f;  // how wide one is at a distance of a metre; 0: every move counts
    float step = 0.25f;  // pixels; a shorter way does not show
    float soon = 0.0f;   // pixels; a shorter way than this waits for the next beat
    double beat = 0.0;   // in which the last picture was made
    bool due = true;     // that was the first one in it

    // The least way that shows at a place.
    [[nodiscard]] float seen_step(Vec3 at) const { return step * pixel * distance(at, eye); }
    // ... or is worth the next picture.
    [[nodiscard]] float next_step(Vec3 at, double time_s) const {
        const float least = beat_at(time_s) == beat ? std::max(soon, step) : step;
        return least * pixel * distance(at, eye);
    }
    // How far something seems to move, in pixels.
    [[nodiscard]] float way(Vec3 from, Vec3 to) const {
        const Vec3 ray = to - eye;
        return cross(to - from, ray).length() / (pixel * ray.length_squared());
    }
};

// What stands in one 3D world. The tree has one; each view of its own (SpaceView) has another.
class SpaceWorld {
public:
    static SpaceWorld& of(const Node& node);
    static SpaceWorld& main(SceneTree& tree);

    // The nearest box that the ray enters.
    [[nodiscard]] PickHit pick(const Ray& ray, const PickQuery& query = {}) const;

    [[nodiscard]] Camera* camera() const { return camera_; }  // null: nothing to show
    void set_camera(Camera& camera) { camera_ = &camera; }
    [[nodiscard]] const Environment& environment() const;
    // While something on the screen hides all of it, it is made ready rather than drawn.
    bool covered = false;
    bool getting_ready = false;
    float ready_slice_s = 0.006f;  // of each frame until then
    int every = 1;                 // new only in each n-th frame: most of it is hidden
    bool draw_whole = false;       // each picture from scratch, not only what changed
    // While the camera stands in `room`, what lies outdoors shows only through these openings.
    // No more than that of it is drawn, nor drawn again for clouds that drift and grass that sways.
    struct Outlook {
        Box room;
        std::vector<Box> openings;  // holes through walls that stand across z
    };
    std::optional<Outlook> outlook;
    RenderQuality quality;
    RenderCounts counts;  // of the last picture
    Sight sight;          // in the last picture
    static constexpr float LEAST_STEP = 0.25f;
    float least_step = LEAST_STEP;  // pixels; what has moved by less since it was drawn waits
    // What has moved by fewer points since it was drawn waits for the next beat.
    float soon_pt = SOON_PT;
    static constexpr float SOON_PT = 1.0f;  // a sixth of a millimetre on a phone
    float point_px = 0.0f;                  // pixels of the window; 0: nothing waits
    Vec2 view_size;                         // set for views of their own

    [[nodiscard]] const std::vector<Visual*>& visuals() const { return visuals_; }
    [[nodiscard]] const std::vector<Light*>& lights() const { return lights_; }

    // For whoever draws: what moved, changed, came or went since it last asked.
    [[nodiscard]] std::vector<Visual*> take_changes();
    std::shared_ptr<void> drawn;  // what it keeps from frame to frame
    void forget_drawn();          // gives that back; the next picture begins anew
    [[nodiscard]] std::uint64_t list_revision() const { return list_revision_; }

    // Nodes call these as they come and go.
    void add(Visual& visual);
    void remove(Visual& visual);
    void mark(Visual& visual);
    void add(Light& light) { lights_.push_back(&light); }
    void remove(Light& light) { std::erase(lights_, &light); }
    void add(PickBox& box) { boxes_.push_back(&box); }
    void remove(PickBox& box) { std::erase(boxes_, &box); }
    void add(EnvironmentNode& node) { environments_.push_back(&node); }
    void remove(EnvironmentNode& node) { std::erase(environments_, &node); }
    void add(Camera& camera);
    void remove(Camera& camera);

private:
    std::vector<Visual*> visuals_, changes_;
    std::vector<Light*> lights_;
    std::vector<PickBox*> boxes_;
    std::vector<EnvironmentNode*> environments_;
    std::vector<Camera*> cameras_;
    Camera* camera_ = nullptr;
    std::uint64_t list_revision_ = 1;
};

// A node that keeps a world of its own for all below it.
class WorldOwner {
public:
    virtual ~WorldOwner() = default;
    [[nodiscard]] virtual SpaceWorld& own_world() = 0;
};
