#include "features/at_window/window_watch.h"

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/crow_views/follow_view.h"
#include "features/gameplay/gameplay.h"
#include "features/talk_scenes/world_dialogue_adapter.h"
#include "platform/device/arguments.h"
#include "platform/space/space_node.h"
#include "room/inspection.h"
#include "sky/crow_key.h"
#include "sky/lighting_rig.h"
#include "sky/meadow_controls.h"
#include "ui/dev_tools.h"

namespace {

constexpr float THERE_M = 0.04f;
constexpr float LEFT_M = 0.3f;  // the player has sent or carried it elsewhere
constexpr float SITS_AGAIN_S = 2.0f;
constexpr Vec3 AHEAD{0.0f, 0.15f, -1.0f};

Vec3 sill(const Gameplay& gameplay) {
    const auto* perch = gameplay.world->find<SpaceNode>("WindowUnit/PerchAnchor");
    return perch ? perch->global_position() : Vec3{-0.47f, 0.9f, -0.95f};
}

}  // namespace

WindowWatch::WindowWatch(Gameplay& gameplay)
    : Node("WindowWatch"), gameplay_(gameplay), asked_(arguments().has("--watch")) {
    join_group("mossglade_window_watch");
}

void WindowWatch::ready() {
    if (MeadowControls::wanted())
        button_ = DevTools::register_button(
            this, "看窗", [this] { on() ? end() : begin(); }, 10);
}

void WindowWatch::tell() {
    if (button_)
        button_->set_text(on() ? "回座" : "看窗");
    watching_changed.emit(on());
}

CrowCameraAdapter* WindowWatch::camera() const {
    return gameplay_.first_below<CrowCameraAdapter>();
}

CrowFollowView* WindowWatch::view() const {
    return gameplay_.first_below<CrowFollowView>();
}

// Only while it lasts: who follows the crow elsewhere sees as always.
void WindowWatch::set_fov(float degrees) {
    fov_deg_ = degrees;
    if (CrowFollowView* follow = view())
        follow->fov_deg = on() ? fov_deg_ : FOV_DEG;
}

void WindowWatch::look_anew() {
    CrowFollowView* follow = view();
    if (on() && follow)
        follow->begin(gameplay_.behavior->position(),
                      gameplay_.behavior->anchor->global_transform().basis.y.length());
}

void WindowWatch::begin() {
    CrowCameraAdapter* view = camera();
    if (on() || !view || !gameplay_.behavior || !gameplay_.behavior->brain)
        return;
    Inspection& inspection = *gameplay_.inspection;
    if (inspection.window_mode() || inspection.rig().mode == CameraRig::Mode::OBJECT)
        inspection.return_to_room();
    if (CrowFollowView::switched_on())
        view->enter_follow_view();
    else
        view->start_follow();
    if (!view->following())
        return;
    had_own_life_ = std::exchange(gameplay_.behavior->brain->enabled, false);
    phase_ = Phase::CALLED;
    set_fov(fov_deg_);
    shine(true);
    tell();
}

void WindowWatch::end() {
    let_go();
    if (CrowCameraAdapter* view = camera())
        view->exit_follow();
}

void WindowWatch::let_go() {
    if (!on())
        return;
    phase_ = Phase::OFF;
    set_fov(fov_deg_);
    gameplay_.behavior->brain->enabled = had_own_life_;
    shine(false);
    tell();
}

void WindowWatch::shine(bool on) {
    if (const auto* rig = gameplay_.world->find<LightingRig>("LightingRig"))
        rig->crow_key->watching = on;
}

void WindowWatch::process(double dt) {
    if (asked_ && gameplay_.initialized)
        asked_ = false, begin();
    if (!on())
        return;
    if (!camera()->following())
        let_go();
    else
        step(static_cast<float>(dt));
}

void WindowWatch::step(float seconds) {
    CrowBehavior& crow = *gameplay_.behavior;
    const float away = distance(crow.position(), sill(gameplay_));
    const bool busy = crow.is_moving() || crow.petting || gameplay_.director->is_busy();
    switch (phase_) {
        case Phase::OFF:
            break;
        case Phase::CALLED:
            if (away <= THERE_M && crow.seated()) {
                sit_down();
            } else if (!busy && crow.prepare_for_dialogue()) {
                if (away > THERE_M)
                    crow.move_to(sill(gameplay_));
                phase_ = Phase::ON_THE_WAY;
            }
            break;
        case Phase::ON_THE_WAY:
            if (!busy)
                sit_down();
            break;
        case Phase::SITTING:
            if (crow.manipulating || away > LEFT_M)
                let_go();
            else if (busy || crow.seated())
                up_s_ = 0.0f;
            else if ((up_s_ += seconds) > SITS_AGAIN_S)
                sit_down();
            break;
    }
}

void WindowWatch::sit_down() {
    phase_ = Phase::SITTING;
    up_s_ = 0.0f;
    CrowBehavior& crow = *gameplay_.behavior;
    const Vec3 out = sill(gameplay_) + AHEAD;
    crow.face_body(out, [this, &crow, out] {
        if (phase_ != Phase::SITTING)
            return;
        if (!crow.seated() && crow.has_clip("sit_down"))
            crow.animator->play("sit_down");
        crow.face_point(out);
    });
}
