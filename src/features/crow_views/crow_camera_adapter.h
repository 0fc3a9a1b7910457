#pragma once

#include <optional>
#include <string>

#include "features/crow_views/followed_crow.h"
#include "features/crow_views/view_orbit.h"
#include "platform/tree/node.h"
#include "room/camera_rig.h"
#include "room/touch.h"

class CrowBehavior;
class CrowFollowView;
class CrowFreeView;
struct Household;
class ListenStaging;

// Takes the room's camera to the crow: to sit beside it, to come close, and to listen when it
// talks. It keeps the view from which it left, and glides back to exactly there.
class CrowCameraAdapter final : public Node, public CrowCamera {
public:
    void bind(Household& gameplay);

    [[nodiscard]] bool following() const override { return following_; }
    [[nodiscard]] bool listening() const { return listening_; }
    [[nodiscard]] bool returning() const override { return returning_; }
    [[nodiscard]] bool close_view() const { return close_; }
    // The plain follow view: neither close, in a talk nor at the window.
    [[nodiscard]] bool beside() const;

    void start_follow() override;
    void start_close() override;
    void exit_follow() override;
    void pan(Vec2 movement) override;
    [[nodiscard]] bool pinch_ends_it() const override;
    [[nodiscard]] Vec3 final_eye() const override;

    void enter_follow_view();   // goes along at the crow's own height
    void enter_window_view();   // goes round it as `CrowFollowView::roam` was told
    void hold_talk(bool on);    // something within the talk needs the view
    void search_room(bool on);  // the talk hides the crow from the player

    bool free_on();  // the player flies about; false: not from here
    void free_off();
    [[nodiscard]] bool is_free() const;
    [[nodiscard]] bool crow_in_view(float margin = 0.04f) const;

protected:
    void process(double dt) override;

private:
    struct View {  // all that the rig knows of what the player looked at
        CameraRig::Mode mode;
        Vec2 room_angles, room_seat;
        float room_zoom;
        CloseUp close_up;
        Vec2 focus_angles;
        float focus_zoom;
    };

    void take(CameraRig::Mode mode);
    void come_round(float yaw, float most_deg);
    void listen(bool on);
    void finish_listening();
    void wait_for(const std::string& event);
    void begin_return();
    void glide_back(float dt);
    void let_go();
    bool give_way();
    [[nodiscard]] bool idle() const { return !following_ && !listening_ && !returning_; }
    [[nodiscard]] bool taken_by_another() const;
    [[nodiscard]] bool waits_for_hand() const;

    void release_first_line(float dt);
    [[nodiscard]] CameraRig::Pose framing(float dt);
    [[nodiscard]] CameraRig::Pose beside_pose(view_orbit::Angles from, Vec3 crow) const;
    [[nodiscard]] bool free(view_orbit::Angles from) const;
    void look_past_things();
    [[nodiscard]] float scale() const;

    Household* gameplay_ = nullptr;
    CrowBehavior* crow_ = nullptr;
    CameraRig* rig_ = nullptr;
    CrowFollowView* follow_ = nullptr;
    CrowFreeView* free_ = nullptr;
    ListenStaging* staging_ = nullptr;

    bool following_ = false, close_ = false, listening_ = false, returning_ = false;
    bool follows_after_ = false;  // the talk began beside the crow, and ends there
    bool follows_next_ = false;   // somebody has asked for it during the talk
    float zoom_beside_ = 1.0f;    // as it was then
    bool meeting_hand_ = false;   // the first meeting waits for the player's
    std::optional<View> bookmark_;
    CameraPace pace_;  // of the move that begins now
    float returning_s_ = 0.0f;
    CameraRig::Pose goal_{Vec3::none(), Vec3::none()};  // what is shown once it has come to rest
    FollowedCrow seen_;
    view_orbit::Angles beside_;  // round the crow: the side from which the player came
    view_orbit::Evading evading_;
    bool held_ = false, ended_while_held_ = false;
    float grace_s_ = -1.0f, first_line_s_ = -1.0f, talk_s_ = 0.0f;
};
