#pragma once

#include <optional>

#include "platform/space/space_node.h"
#include "room/camera_views.h"

class CameraRig;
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
    void prepare_home();
    [[nodiscard]] Vec3 home_framing(float yaw, float pitch) const;
    [[nodiscard]] bool sideways() const;
    void glide_in();
    void begin_return();
    void glide_back(float dt);
    void leave();
    [[nodiscard]] bool calm() const;
    void follow_crow(float dt);
    void keep_above_desk();
    void set_distance(float metres);

    [[nodiscard]] Vec3 aim() const;
    [[nodiscard]] Vec3 away() const;  // from the aim to the eye, length 1
    [[nodiscard]] float crow_scale() const;

    struct Glide {
        Transform from;
        float fov = 0.0f;
        float s = 0.0f;
    };

    Household* gameplay_ = nullptr;
    CameraRig* rig_ = nullptr;
    bool active_ = false, was_focus_ = false;
    float yaw_ = 0.0f, pitch_ = 0.0f;
    float distance_ = 1.35f;
    Vec3 pan_;
    float pan_limit_ = 0.0f;
    float zoom_scale_ = 1.0f;
    std::optional<Glide> coming_, returning_;
    std::optional<Vec3> home_pan_;  // a home view is prepared, with the crow where it belongs
    bool home_sideways_ = false;
    Vec3 crow_;  // where it is, without its small steps, its hops and flights
    bool follows_ = false;
};
