#pragma once

#include <optional>
#include <string>

#include "features/crow/crow_behavior.h"
#include "features/crow_views/flicker_watch.h"
#include "features/crow_views/talk_camera.h"
#include "platform/space/visual.h"

struct Household;
namespace dialogue {
struct Step;
}

// How a talk is put into the picture: from which side, the crow turned to the player, air for the
// words above its crest, and the thing that it talks about beside it. When it speaks of the house
// on the hill, both look out.
class ListenStaging final : public Node {
public:
    ListenStaging(Household& gameplay, CameraRig& rig);

    // Who comes close to the crow sees it as in a talk, which mostly follows. `followed`: the
    // camera was with it already.
    void come_close(bool followed);
    void make_room_for_answers(const std::string& topic);
    void begin();
    void end();
    void stage(const dialogue::Step& step);
    void search(bool on);  // from the player's seat, wherever the crow goes
    [[nodiscard]] CameraRig::Pose pose(Vec3 crow, float dt);

    [[nodiscard]] bool turned() const { return turned_; }
    [[nodiscard]] Vec3 bearing() const { return bearing_; }  // flat, from the crow to the camera
    [[nodiscard]] Vec3 crow_top() const;

    // How the crow's last turn to the player went, for whoever looks for the reason.
    struct TurnLog {
        float start_deg = -1.0f, end_deg = -1.0f, at_s = -1.0f;
        const char* event = nullptr;  // none: nobody has talked yet
        int tries = 0;
    };
    [[nodiscard]] const TurnLog& turn_log() const { return log_; }
    [[nodiscard]] int flips() const { return flicker_.flips(); }
    [[nodiscard]] const std::string& last_flicker() const { return last_flicker_; }
    void watch(float dt);

    TalkCamera shots;

    // The body of a lying crow is beside its feet: the picture goes along.
    [[nodiscard]] CameraRig::Pose with_lying(CameraRig::Pose pose, float dt);

private:
    [[nodiscard]] bool in_story() const;
    void begin_shots();
    void turn_to_camera(float dt);
    [[nodiscard]] bool try_turn();
    void look_up();  // at the player, or where both look
    void note(const char* event);
    [[nodiscard]] float angle_to_camera() const;  // degrees, off its beak
    [[nodiscard]] bool shows_its_back() const;    // it has not noticed the player yet
    [[nodiscard]] CameraRig::Pose shot(Vec3 crow) const;
    [[nodiscard]] CameraRig::Pose plain_shot(Vec3 crow) const;
    [[nodiscard]] float missing_air(const CameraRig::Pose& pose) const;
    [[nodiscard]] float fills(const CameraRig::Pose& pose) const;
    void frame_anew(Vec3 crow);
    void fit(Vec3 crow, float dt);
    [[nodiscard]] CameraRig::Pose with_place(CameraRig::Pose pose) const;
    [[nodiscard]] CameraRig::Pose clear_of_keyboard(CameraRig::Pose usual) const;
    void look_out(bool on);
    [[nodiscard]] CameraRig::Pose over_its_shoulder(Vec3 crow) const;
    [[nodiscard]] std::optional<Box> place_box() const;
    [[nodiscard]] Vec3 body_offset() const;
    [[nodiscard]] float scale() const;

    Household& gameplay_;
    CrowBehavior& crow_;
    CameraRig& rig_;
    bool on_ = false;
    std::optional<CameraRig::Pose> search_;
    Ref<Visual> hill_;   // the house there, while the talk looks at it
    std::string topic_;  // whose answers need room
    Vec2 screen_;        // as it was framed for
    Vec3 bearing_;
    float turn_left_s_ = 0.0f;  // as long as the crow may still turn to the player
    bool turned_ = false;
    float gaze_left_s_ = 0.0f;
    float back_ = 1.0f;           // how far the camera backs off
    float lift_m_ = 0.0f;         // for the words above the crow
    bool answers_below_ = false;  // so many that the crow stands higher in the picture
    float off_s_ = 0.0f;          // since the crow has too little air above it, or too much
    std::optional<TalkCamera::Shot> fitted_;
    Vec3 drift_;
    float talk_s_ = 0.0f;
    TurnLog log_;
    FlickerWatch flicker_;
    std::string last_flicker_;
    float clock_s_ = 0.0f;
    bool flickers_ = false;
    std::optional<Vec3> rest_;  // where its body is while it does not lie
    bool lies_ = false;
};
