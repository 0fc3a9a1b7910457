#pragma once

#include <optional>

#include "features/crow_views/followed_crow.h"
#include "features/crow_views/view_orbit.h"
#include "platform/space/space_node.h"
#include "room/camera_rig.h"
#include "room/camera_views.h"

struct Household;

// The view of a quiet hour: the crow large at its work, the window behind it. The player may turn,
// tilt, come near and push the view aside; at the end the camera glides back to where it sat.
class FocusOrbit final : public Node, public FocusOrbitView {
public:
    void bind(Household& gameplay);

    [[nodiscard]] bool wants() const override;
    bool ensure() override;
    void turn(Vec2 movement, Vec2 view) override;
    void shift(Vec2 movement, Vec2 view) override;
    void zoom_by(float factor) override;
    void set_zoom_value(float value) override;
    [[nodiscard]] float zoom_value() const override;

    [[nodiscard]] bool active() const { return active_; }

    bool left_side_taken = false;  // by something else that the player looks at

protected:
    void process(double dt) override;

private:
    [[nodiscard]] static bool enabled();     // device settings
    [[nodiscard]] static bool reset_view();  // each hour begins with the home view
    [[nodiscard]] bool in_focus() const;
    [[nodiscard]] bool taken() const;  // somebody else shows something
    [[nodiscard]] bool input_open() const;
    [[nodiscard]] bool open_for_input() { return ensure() && input_open(); }

    void begin();  // from where the camera is
    void change_seat();
    void prepare_home();
    void frame_home();
    [[nodiscard]] Vec2 home_framing() const;
    [[nodiscard]] float shape() const;  // the screen's width for its height
    [[nodiscard]] float fov_deg() const;
    void start();
    void leave();
    [[nodiscard]] float above_desk(float pitch) const;  // at least so steep
    void look_past_things();
    void come_round();
    void lead(const std::function<void()>& by);
    void set_distance(float metres);

    [[nodiscard]] Vec3 aim() const;
    [[nodiscard]] CameraRig::Pose pose() const { return pose(seat_.at); }
    [[nodiscard]] CameraRig::Pose pose(view_orbit::Angles from) const;
    [[nodiscard]] CameraRig::Pose beside_left_side() const;
    [[nodiscard]] bool free(view_orbit::Angles from) const;
    [[nodiscard]] float crow_scale() const;

    Household* gameplay_ = nullptr;
    CameraRig* rig_ = nullptr;
    bool active_ = false, was_focus_ = false;
    struct Seat {
        view_orbit::Angles at;
        float distance_m = 1.35f;
        // To the right and up, for each metre of the distance: however the view turns or nears, the
        // crow keeps its place in it.
        Vec2 pan;
        float pan_limit_m = 0.0f;
        std::optional<Vec2> home_pan;  // a home view is prepared, with the crow where it belongs
        float home_shape = 1.0f;       // of the screen that it was prepared for
        bool turned = false;           // by the player
    };
    Seat seat_, inside_;  // now, and the one that waits while both look out
    bool looks_out_ = false;
    int stays_ = 0;  // of the crow, as far as the view has come round for them
    float zoom_scale_ = 1.0f;
    bool returning_ = false;
    FollowedCrow crow_;
    view_orbit::Evading evading_;
};
