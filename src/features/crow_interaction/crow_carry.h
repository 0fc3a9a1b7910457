#pragma once

#include <functional>
#include <optional>
#include <string_view>

#include "core/setting.h"
#include "features/crow/crow_fall.h"
#include "features/crow/crow_landing.h"
#include "platform/tree/node.h"
#include "room/camera_rig.h"
#include "room/touch.h"

class CrowBehavior;
class Decal;
struct Household;

struct CrowCarryTuning {
    float hovers_m[4]{0.1f, 0.2f, 0.32f, 0.46f};  // above the pointed place; tried in this order
    float finger_pt = 44.0f;                      // as much of it should show above the finger,
    float finger_most_m = 0.22f;                  // but it hangs no higher than that for it
    float climbs_m_s = 1.5f;                      // beside what stands in its way,
    float climbs_most_m = 0.5f;                   // no higher than this above the place it goes to
    float looks_down_s = 0.12f;  // while finger and crow rest: it comes to hang where it can land
    float struggles_after_s = 4.0f;
    float goes_back_after_s = 1.5f;  // when it was not let go, but fell
    float rest_after_s = 6.0f;       // before it does anything by itself again
};

// The player holds the crow up by its neck and sets it down somewhere else. It hangs above the
// place at which the finger points, and falls straight onto it; where it cannot stand it lands as
// near as it can, and however the carry ends, the crow stands on something.
class CrowCarry final : public Node, public CarryTouch {
public:
    enum class Phase { IDLE, HELD, DROPPING, LANDING, RECOVERING, RETURNING };

    void bind(Household& gameplay);

    // Or it slides on a plane before the camera, and hops back when it is let go over nothing.
    static constexpr Setting<bool> NATURAL{"carry", "natural", true};
    [[nodiscard]] static bool natural() { return NATURAL.get(); }

    [[nodiscard]] bool active() const override { return phase_ == Phase::HELD; }
    [[nodiscard]] Phase phase() const { return phase_; }
    [[nodiscard]] Vec3 goal() const { return wanted_; }  // where the finger wants it to hang

    std::function<void()> taken_from_work;         // a quiet hour runs, and waits for it
    std::function<void(std::string_view)> failed;  // says why it was put back
    bool begin(Vec2 finger) override;
    void drag(Vec2 finger) override;
    void release() override;
    void cancel() override;

protected:
    void process(double dt) override;
    void notice(Notice what) override;

private:
    [[nodiscard]] bool may_begin(Vec2 finger) const;
    void hang_above_place();
    [[nodiscard]] float above_finger(Vec3 ground) const;
    void slide_on_plane();
    [[nodiscard]] Vec3 on_plane(Vec2 finger) const;
    [[nodiscard]] Vec3 place_below() const;

    [[nodiscard]] CrowLanding place_to_land() const;
    [[nodiscard]] bool falls_freely(Vec3 to) const;
    void hang_where_it_lands(float dt);
    void hang_above(Vec3 ground);
    [[nodiscard]] bool can_fly_to(Vec3 place) const;
    bool flies_to(Vec3 place);
    void hold(float dt);
    [[nodiscard]] Vec3 past_things(Vec3 next, float dt) const;
    void fall(float dt);
    [[nodiscard]] bool keep(const CrowLanding& landing);  // in the profile
    void let_fall(Vec3 to);
    void put_back();  // at once
    void go_back_to_safety();
    void set_down(Vec3 at);
    void go_back_later(float dt);
    void finish();
    void hold_camera();
    void give_camera_back();
    void show_shadow(Vec3 ground, bool valid);

    CrowCarryTuning tuning_;
    Household* gameplay_ = nullptr;
    CrowBehavior* crow_ = nullptr;
    CameraRig* rig_ = nullptr;
    Ref<Decal> shadow_;

    Phase phase_ = Phase::IDLE;
    Vec2 finger_, foot_offset_;  // its feet are not where the finger took hold
    Vec3 start_, wanted_;
    Vec3 press_, across_;  // where the first touch met the plane, and the plane's normal
    CrowLanding found_;
    float support_y_ = 0.0f;     // height of what the finger last pointed at
    Vec3 speed_;                 // of the finger, in the room
    std::optional<Vec3> lands_;  // where it would, beside the place at which the finger rests
    Vec2 rests_at_;              // the finger
    Vec3 hung_;                  // when it last looked down
    float looks_s_ = 0.0f;
    float held_s_ = 0.0f, left_s_ = 0.0f;
    CrowFall fall_;
    float goes_back_s_ = 0.0f;  // until then, from where it fell
    bool camera_was_held_ = false;
    CameraRig::Mode view_ = CameraRig::Mode::ROOM;
    bool suspended_ = false;
};
