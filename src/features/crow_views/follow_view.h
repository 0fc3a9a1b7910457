#pragma once

#include "core/setting.h"
#include "features/crow_views/flick.h"
#include "features/crow_views/view_orbit.h"
#include "features/crow_views/view_room.h"
#include "platform/tree/node.h"
#include "room/camera_rig.h"
#include "room/camera_views.h"

// Goes along with the crow at its own height. A finger walks round it, two slide the picture, a
// pinch comes nearer; it stops before furniture and walls. Only round a crow at the window it goes
// anywhere.
class CrowFollowView final : public Node, public FollowView {
public:
    struct Orbit {
        float yaw = 0.44f, pitch = 0.02f;  // radians
        float distance_m = 1.35f;
        Vec3 slide;
    };
    static constexpr Setting<bool> ENABLED{"follow_view", "enabled", true};
    static constexpr Setting<float> PITCH_DEG{"follow_view", "pitch", 1.15f};  // at first

    CrowFollowView(Node& world, CameraRig& rig);

    [[nodiscard]] static bool switched_on() { return ENABLED.get(); }
    [[nodiscard]] bool enabled() const { return active && (metres_ || switched_on()); }

    void begin(Vec3 crow, float scale);
    void look_past_things(float most_deg);  // goes round the crow until it is seen
    void drag(Vec2 movement, Vec2 view);
    void rest();  // no flick turns it on any more
    [[nodiscard]] bool wants_shift() const override {
        return enabled() && rig_.mode == CameraRig::Mode::FOLLOW;
    }
    void shift(Vec2 movement, Vec2 view) override;
    [[nodiscard]] std::optional<float> distance_m() const override {
        return wants_shift() ? metres_ : std::nullopt;
    }
    void set_distance(float metres) override;
    void roam(const Orbit& from);  // until `stay_near`
    void stay_near() { metres_.reset(); }
    [[nodiscard]] std::optional<Orbit> roaming() const;
    [[nodiscard]] static Orbit orbit(Vec3 eye, Vec3 crow, float scale);
    [[nodiscard]] CameraRig::Pose pose(Vec3 crow, float dt, bool reduced_motion);
    [[nodiscard]] float pitch_degrees() const;

    bool active = false;
    float fov_deg = 40.0f;

private:
    using Angles = view_orbit::Angles;
    void leave_no_crown();
    void turn(Vec2 step);
    void give_aside(float step);
    void tilt(float step);
    void swing_on(float dt);
    [[nodiscard]] float clear_yaw(float yaw, const ViewRoom::Search& search) const;
    [[nodiscard]] float away_m() const { return away_m(at_); }
    [[nodiscard]] float away_m(Angles from) const;
    [[nodiscard]] float roaming_m(Vec3 way) const;
    [[nodiscard]] static Vec3 eye_way(Angles from);  // from the crow
    [[nodiscard]] Vec3 eye(Angles from) const;
    [[nodiscard]] Vec3 aim() const;
    [[nodiscard]] Vec3 middle() const;   // of the picture
    [[nodiscard]] float lowest() const;  // radians
    [[nodiscard]] bool free(Angles from) const;

    Node& world_;
    CameraRig& rig_;
    Vec3 crow_;
    float scale_ = 0.6f;
    Angles at_;
    float over_ = 0.0f;   // tilted past the limit, radians
    float aside_ = 0.0f;  // so far the gaze gives where the eye cannot turn on, radians
    Flick flick_;
    double clock_s_ = 0.0;
    view_orbit::Evading evading_;
    Vec3 slide_;
    std::optional<float> metres_;  // from the crow, while it roams
};
