#pragma once

#include <string>
#include <string_view>

#include "features/crow_anim/crow_mood.h"
#include "platform/base/random.h"
#include "platform/figure/pose_modifier.h"

class CrowAnimator;

// The crow's mood: what its tail, its crest and its back do on top of the clip, and which face goes
// with it. The mood is
// that of the clip being played, unless somebody has asked for another one for a while.
class CrowTailWagModifier final : public PoseModifier {
public:
    void setup(CrowAnimator& animator);

    // Names that are no mood are ignored; no name ends what was asked for.
    void set_mood(std::string_view name, float hold_s = 3.0f);
    [[nodiscard]] std::string_view mood() const { return spec_.name; }  // being shown
    void refresh_face();  // applies it again with the next frame

    void process(double dt) override;
    void modify(RigPose& pose) override;

    float ease_s = 0.35f;
    bool quiet = false;  // somebody works beside it: a calm tail rests most of the time

private:
    [[nodiscard]] bool hidden() const;
    void choose_mood();
    void ease_motion();
    void run_bursts();
    void follow_body();
    void ease_outline();
    void bend_outline(RigPose& pose) const;
    void show_eyes();
    void show_face();
    [[nodiscard]] float swing_now();  // -1 to 1

    CrowAnimator* animator_ = nullptr;
    int tail_ = -1, crest_ = -1, head_ = -1, body_ = -1;
    float dt_ = 1.0f / 60.0f;
    double time_ = 0.0;

    std::string asked_;
    float asked_left_s_ = 0.0f;
    CrowMood spec_ = CrowMood::spec("calm");
    CrowMood shown_{.period = 3.4f, .arc = 0.3f, .twist = 0.25f};  // eases after it
    struct Outline {  // degrees up, metres up, degrees forward
        float crest = 0.0f, head = 0.0f, lean = 0.0f;
    } outline_;
    float amount_ = 0.0f;
    struct Bend {  // of the tail, radians
        float swing = 0.0f, lift = 0.0f;
    };
    Bend bend_, bend_before_;  // the last one, and what it was when the mood changed

    float phase_ = 0.0f;
    float flick_s_ = 0.0f, next_flick_s_ = 1.6f;
    float jolt_s_ = 9.0f;
    bool swinging_ = true;
    float burst_left_s_ = 0.0f, burst_ = 0.0f;

    float follow_ = 0.0f, follow_speed_ = 0.0f;  // radians that the tail trails behind the body
    float last_yaw_ = 0.0f;
    bool knows_yaw_ = false;

    std::string eyes_applied_, face_applied_;
    bool owns_face_ = false, owns_blush_ = false, arcs_turned_ = false;
    Random random_;
};
