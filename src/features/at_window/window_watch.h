#pragma once

#include "features/crow_views/follow_view.h"
#include "platform/base/random.h"
#include "platform/canvas/button.h"
#include "platform/tree/node.h"
#include "room/camera_views.h"

class CrowCameraAdapter;
struct Household;

// The player and the crow look out together: the crow sits down on the sill, and the view comes
// along behind it. Meanwhile the window stays under the player's hand.
class WindowWatch final : public Node, public WindowView {
public:
    explicit WindowWatch(Household& gameplay);

    void begin() override;  // as the lens does: from where it last looked
    void begin_afresh();    // as players do
    void end() override;    // back to the room; the crow stays where it sits
    [[nodiscard]] bool on() const override { return phase_ != Phase::OFF; }
    void set_fov(float degrees) override;
    void look_anew() override;
    void set_pose(Vec3 eye) override;
    void follow_crow() override;
    bool tap(Vec2 point);

protected:
    void ready() override;
    void process(double dt) override;

private:
    enum class Phase { OFF, CALLED, ON_THE_WAY, SITTING };
    void start(const CrowFollowView::Orbit& from);
    [[nodiscard]] float raised_m() const;  // the picture's middle above the crow
    void turn_with_screen();
    void step(float seconds);
    void sit_with_player(float seconds);
    void pass_time(float seconds);
    void sit_down();
    void let_go();
    void shine(bool on);
    void tell();
    [[nodiscard]] CrowCameraAdapter* camera() const;
    [[nodiscard]] CrowFollowView* view() const;

    Household& gameplay_;
    bool asked_;          // by the switch --watch
    Ref<Button> button_;  // of the developers
    Phase phase_ = Phase::OFF;
    bool had_own_life_ = true;
    CrowFollowView::Orbit orbit_;  // of the lens
    float fov_deg_ = FOV_DEG;      // too
    bool by_lens_ = false;
    float raised_m_ = 0.0f;  // when it began, or the screen last turned
    bool leaves_after_talk_ = false;
    float up_s_ = 0.0f;       // since it stood up, for a talk or a hand
    float still_s_ = 0.0f;    // until it stirs again
    bool looks_out_ = false;  // the player, without following the crow
    Random random_;
};
