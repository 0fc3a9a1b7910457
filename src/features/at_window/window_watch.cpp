/*
 * Brings the crow to the window sill and keeps it there while the follow view roams around it.
 * Both ways of beginning go through start(), which takes the camera, switches off the crow's brain
 * and claims it; process() then leads the phases from CALLED over ON_THE_WAY to SITTING, and
 * let_go() gives everything back. With no watch running, the same per-frame call serves a player
 * in window mode, seating a crow that already stands at the sill.
 */
#include "features/at_window/window_watch.h"

#include <optional>
#include <utility>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow_anim/crow_animator.h"
#include "features/crow_views/crow_camera_adapter.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "platform/device/arguments.h"
#include "platform/space/space_node.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "sky/crow_key.h"
#include "sky/lighting_rig.h"
#include "sky/meadow_controls.h"
#include "ui/dev_tools.h"

namespace {

constexpr const char* CLAIM = "window_watch";
// At 0.1 m the crow still has to be sent to the sill, but one already sitting is not given up: the
// wider limit keeps small shifts from ending the watch.
constexpr float THERE_M = 0.04f;
constexpr float LEFT_M = 0.3f;  // the player has sent or carried it elsewhere
constexpr float SITS_AGAIN_S = 2.0f, SITS_WITH_PLAYER_S = 5.0f;
constexpr float STIRS_S[]{35.0f, 100.0f};
// Added to the sill for a point to look at: from the fallback perch this gives (-0.47, 1.05,
// -1.95).
constexpr Vec3 AHEAD{0.0f, 0.15f, -1.0f};

Vec3 sill(const Household& gameplay) {
    const auto* perch = gameplay.world->find<SpaceNode>("WindowUnit/PerchAnchor");
    return perch ? perch->global_position() : Vec3{-0.47f, 0.9f, -0.95f};
}

}  // namespace

WindowWatch::WindowWatch(Household& gameplay)
    : Node("WindowWatch"), gameplay_(gameplay), asked_(arguments().has("--watch")) {
    join_group("mossglade_window_watch");
}

void WindowWatch::ready() {
    tree()->resized.connect(this, &WindowWatch::turn_with_screen);
    if (MeadowControls::wanted())
        button_ = DevTools::register_button(this, "看窗", [this] { on() ? end() : begin(); }, 10);
}

void WindowWatch::tell() {
    if (button_)
        button_->set_text(on() ? "回座" : "看窗");
    watching_changed.emit(on());
}

CrowCameraAdapter* WindowWatch::camera() const {
    return gameplay_.modules->first_below<CrowCameraAdapter>();
}

CrowFollowView* WindowWatch::view() const {
    return gameplay_.modules->first_below<CrowFollowView>();
}

// Only while it lasts: who follows the crow elsewhere sees as always.
void WindowWatch::set_fov(float degrees) {
    // Kept even while off, so that the next start() can apply it.
    fov_deg_ = degrees;
    if (CrowFollowView* follow = view())
        follow->fov_deg = on() && by_lens_ ? fov_deg_ : FOV_DEG;
}

void WindowWatch::look_anew() {
    orbit_ = {};
    if (on())
        view()->roam(orbit_);
}

void WindowWatch::set_pose(Vec3 eye) {
    const CrowBehavior* crow = gameplay_.behavior;
    if (!crow)
        return;
    // The length of the anchor's y axis is its scale, so the orbit is reckoned for the crow's
    // present size.
    orbit_ = CrowFollowView::orbit(eye, crow->position(),
                                   crow->anchor->global_transform().basis.y.length());
    if (on())
        view()->roam(orbit_);
}

void WindowWatch::begin() {
    if (on())
        return;
    by_lens_ = true;
    start(orbit_);
}

void WindowWatch::begin_afresh() {
    if (on())
        return;
    // Starts from a fixed orbit, and let_go() will not store where this view ends; the one kept
    // for the lens stays as it was.
    by_lens_ = false;
    raised_m_ = raised_m();
    start({.slide = {0.0f, raised_m_, 0.0f}});
}

// Upright there is room for the sky above the crow, and none for the things before it.
float WindowWatch::raised_m() const {
    const Vec2 screen = tree()->content_size();
    return screen.y > screen.x ? 0.18f : 0.0f;
}

void WindowWatch::turn_with_screen() {
    auto orbit = on() && !by_lens_ ? view()->roaming() : std::nullopt;
    if (!orbit)
        return;
    const float now = raised_m();
    // Only the difference is added, so the player's own shift survives: turned from upright to
    // wide, a slide of 0.23 becomes 0.05.
    orbit->slide.y += now - std::exchange(raised_m_, now);
    view()->roam(*orbit);
}

void WindowWatch::start(const CrowFollowView::Orbit& from) {
    CrowCameraAdapter* camera = this->camera();
    if (!camera || camera->listening() || !gameplay_.behavior || !gameplay_.behavior->brain)
        return;
    Inspection& inspection = *gameplay_.inspection;
    if (inspection.window_mode() || inspection.rig().mode == CameraRig::Mode::OBJECT)
        inspection.return_to_room();
    view()->roam(from);
    camera->enter_window_view();
    // The camera may refuse. The crow has not been touched yet, so only the view needs to be put
    // back.
    if (!camera->following()) {
        view()->stay_near();
        return;
    }
    // An exit still pending from an earlier end() would otherwise close this new view.
    leaves_after_talk_ = false;
    // The former state is remembered, so a brain that was already off stays off afterwards.
    had_own_life_ = std::exchange(gameplay_.behavior->brain->enabled, false);
    // Neither music nor a toy calls it away.
    gameplay_.behavior->claim(CLAIM, CrowBehavior::PRIORITY_OBSERVE + 1,
                              CrowBehavior::Kind::OBSERVE, true);
    // Set before set_fov() and tell(), which both ask on().
    phase_ = Phase::CALLED;
    set_fov(fov_deg_);
    shine(true);
    tell();
}

void WindowWatch::end() {
    let_go();
    if (CrowCameraAdapter* camera = this->camera()) {
        // During a talk the exit is asked for now and once more by process() when the talk is
        // over.
        leaves_after_talk_ = camera->listening();
        camera->exit_follow();
    }
}

void WindowWatch::follow_crow() {
    if (!on())
        return;
    // Gives up the crow but not the camera, which goes straight on to following.
    let_go();
    camera()->start_follow();
}

// Under the lens a touch of the crow goes on with it; a player's touch is for the crow itself.
bool WindowWatch::tap(Vec2 point) {
    if (!on() || !by_lens_ || gameplay_.interactions->target_at(point) != "crow")
        return false;
    follow_crow();
    return true;
}

void WindowWatch::let_go() {
    if (!on())
        return;
    // First, so that set_fov() falls back to the usual angle and tell() reports the end.
    phase_ = Phase::OFF;
    if (const auto orbit = view()->roaming(); orbit && by_lens_)
        orbit_ = *orbit;
    view()->stay_near();
    set_fov(fov_deg_);
    gameplay_.behavior->brain->enabled = had_own_life_;
    gameplay_.behavior->release(CLAIM);
    shine(false);
    tell();
}

void WindowWatch::shine(bool on) {
    if (const auto* rig = gameplay_.world->find<LightingRig>("LightingRig"))
        rig->crow_key->watching = on;
}

void WindowWatch::process(double dt) {
    // Cleared before the attempt: the argument counts once, even if start() declines.
    if (asked_ && gameplay_.initialized)
        asked_ = false, begin();
    if (leaves_after_talk_ && !camera()->listening()) {
        leaves_after_talk_ = false;
        camera()->exit_follow();
    }
    if (!gameplay_.inspection || !gameplay_.behavior)
        return;  // a room of few things
    if (!on())
        return sit_with_player(static_cast<float>(dt));
    // Somebody else has taken the camera or the view, so the crow is released without a further
    // exit.
    if (!camera()->following() || !view()->roaming())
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
            // Already in place: no walk, only the turn towards outside.
            if (away <= THERE_M && crow.seated()) {
                sit_down();
            } else if (crow.is_moving() && !crow.manipulating &&
                       !crow.held_by_other(CLAIM, CrowBehavior::Kind::STAGED)) {
                crow.move_to(sill(gameplay_));  // wherever it was going
                // As long as neither branch applies, the phase stays CALLED and the next frame
                // tries again.
                phase_ = Phase::ON_THE_WAY;
            } else if (!busy && crow.prepare_for_dialogue()) {
                if (away > THERE_M)
                    crow.move_to(sill(gameplay_));
                phase_ = Phase::ON_THE_WAY;
            }
            break;
        case Phase::ON_THE_WAY:
            // Distance is not asked here; a crow that stopped more than 0.3 m short is let go in
            // the next step.
            if (!busy)
                sit_down();
            break;
        case Phase::SITTING:
            // up_s_ counts only idle standing. Being busy or seated sets it back, so the crow sits
            // down again after more than two seconds on its feet without a break.
            if (crow.manipulating || away > LEFT_M)
                let_go();
            else if (busy || crow.seated())
                up_s_ = 0.0f;
            else if ((up_s_ += seconds) > SITS_AGAIN_S)
                sit_down();
            if (!busy)
                pass_time(seconds);
            break;
    }
}

// Whoever looks out of the window has it beside them.
void WindowWatch::sit_with_player(float seconds) {
    // The light is switched only when window mode changes, not every frame.
    if (const bool out = gameplay_.inspection->window_mode(); out != looks_out_)
        shine(looks_out_ = out);
    CrowBehavior* crow = gameplay_.behavior;
    if (!looks_out_ || gameplay_.in_focus() || crow->is_moving() || crow->petting ||
        gameplay_.director->is_busy() || distance(crow->position(), sill(gameplay_)) > THERE_M) {
        up_s_ = 0.0f;
    } else if (crow->seated()) {
        pass_time(seconds);
    } else if ((up_s_ += seconds) > SITS_WITH_PLAYER_S && crow->has_clip("sit_down")) {
        // Gives the clip time to play: it is not started again before another five seconds of
        // standing.
        up_s_ = 0.0f;
        crow->animator->play("sit_down");
    }
}

// Some sit there for hours, and see it from behind.
void WindowWatch::pass_time(float seconds) {
    // Runs down only in frames that call this, so time spent walking or being petted does not
    // count towards the next stir.
    if ((still_s_ -= seconds) > 0.0f)
        return;
    still_s_ = random_.range(STIRS_S[0], STIRS_S[1]);
    gameplay_.behavior->stir(random_);
}

void WindowWatch::sit_down() {
    phase_ = Phase::SITTING;
    up_s_ = 0.0f;
    CrowBehavior& crow = *gameplay_.behavior;
    const Vec3 out = sill(gameplay_) + AHEAD;
    crow.face_body(out, [this, &crow, out] {
        // The turn may finish after the watch has ended; then the crow is no longer ours to seat.
        if (phase_ != Phase::SITTING)
            return;
        if (!crow.seated() && crow.has_clip("sit_down"))
            crow.animator->play("sit_down");
        crow.face_point(out);
    });
}
