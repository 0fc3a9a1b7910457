/*
 * Puts the crow into a still pose at the window and keeps it there for filming. start_shooting()
 * quiets whatever else drives the crow, claims it, and then goes by one of two ways: onto the nest
 * (NEST, NEST_HOLD), or on foot to the sill (WALK, TURN, SIT, HOLD). process() moves the phases on
 * frame by frame and calls stop() as soon as something else wants the crow or the player. stop()
 * hands back what was taken. bind() has to run first, since the others reach everything through
 * game_.
 */
#include "lookdev/shoot_dev.h"

#include <cmath>

#include "features/companionship/companion_session.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_station_resolver.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/talk_scenes/hook_mark.h"
#include "features/talk_scenes/room_director.h"
#include "features/tea_time/tea_time.h"
#include "features/ui/world_ui.h"
#include "platform/base/numbers.h"
#include "platform/canvas/button.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"
#include "room/inspection.h"
#include "room/placement.h"
#include "ui/dev_tools.h"

namespace {

constexpr int PRIORITY = 1000;
constexpr float LONGEST_TURN_S = 4.0f, SIT_DOWN_S = 1.0f, NEST_WAIT_S = 25.0f;
constexpr float FOR_EVER_S = 1e9f, AFTERWARDS_S = 35.0f;  // in the nest
constexpr Vec3 EYE_LEVEL{0.0f, 0.2f, 0.0f};

}  // namespace

void ShootDev::bind(Household& gameplay) {
    game_ = &gameplay;
    hear_unhandled_input();
    DevTools::register_page(
        this, "拍摄",
        [this](Column& page) {
            page.make<Button>("Shoot", "看窗外（拍摄用）").pressed.connect(this, [this] {
                // Both arms of ?: must have one type, so the bool of start_shooting() is cast to
                // void to match stop().
                phase_ == Phase::OFF ? void(start_shooting()) : stop();
            });
            auto& note = page.make<Label>(
                "Note",
                "点了：面板收起，乌鸦走到窗台上（窗台有软垫就坐进软垫），背对你朝窗外坐着，只呼吸、"
                "尾巴慢慢摆，不走、不说话。点一下乌鸦就结束。");
            note.set_wrap(true);
        },
        160);
}

// The nest counts only while its cushion lies on the surface "ledge"; a cushion without a
// placement, or placed elsewhere, sends the crow to the bare sill instead.
bool ShootDev::nest_on_sill() const {
    const CrowNest* nest = game_->behavior->nest.get();
    const auto* cushion = game_->placement->thing("cushion_nest_01");
    return nest && nest->available() && cushion && cushion->placement &&
           cushion->placement->surface_id == "ledge";
}

bool ShootDev::start_shooting() {
    CrowBehavior& crow = *game_->behavior;
    // A running tea does not refuse the start, because taken_over() looks at tea only once the
    // phase has left OFF. It is aborted below, before enter(), or the first process() would stop
    // the filming again.
    if (phase_ != Phase::OFF || taken_over())
        return false;
    DevTools::close_panel();
    game_->director->close();
    game_->director->murmur_stop();
    game_->director->set_paused(true);
    keep_mark_away();
    game_->ui->chrome_expanded = false;  // nor lie buttons over its picture
    if (auto* tea = game_->modules->first_below<TeaTime>(); tea && tea->active())
        tea->abort();
    crow.brain->enabled = false;
    crow.end_petting();

    const StationResolver::SillPoints sill = StationResolver::sill_points();
    if (nest_on_sill() && crow.nest->request_perch()) {
        const Vec3 place = crow.nest->rest_point();
        // Takes x from the seat and height and depth from the view point, so the gaze goes
        // straight out rather than slantwise.
        out_ = {place.x, sill.view.y, sill.view.z};
        crow.claim(OWNER, PRIORITY, CrowClaims::Kind::MOVE, true);
        enter(Phase::NEST);
    } else {
        walk_to_sill();
    }
    return true;
}

// The crow has nothing to tell before a camera.
void ShootDev::keep_mark_away() {
    // The wrapper goes on once and stays. Without this return each filming would wrap the previous
    // wrapper again. If no mark is found, the next start looks anew.
    if (mark_)
        return;
    mark_ = game_->modules->first_below<HookMark>();
    if (mark_)
        mark_->allowed = [this, usual = mark_->allowed] {
            return phase_ == Phase::OFF && (!usual || usual());
        };
}

void ShootDev::walk_to_sill() {
    CrowBehavior& crow = *game_->behavior;
    const StationResolver::SillPoints sill = StationResolver::sill_points();
    out_ = {sill.stand.x, sill.view.y, sill.view.z};
    crow.claim(OWNER, PRIORITY, CrowClaims::Kind::MOVE, true);
    legs_ = StationResolver(*game_->world, crow).legs(crow.position(), sill.stand);
    // Without a route the sill itself becomes the only leg, so WALK still has somewhere to send
    // the crow.
    if (legs_.empty())
        legs_ = {sill.stand};
    enter(Phase::WALK);
}

// The clock restarts with the phase, so phase_s_ is compared with limits counted from the phase's
// own start.
void ShootDev::enter(Phase phase) {
    phase_ = phase;
    phase_s_ = 0.0f;
}

// Plays the fallback when the body lacks the clip, and turns the gaze to a point 0.2 above out_.
// out_ must be set before.
void ShootDev::sit_still(std::string_view clip, std::string_view otherwise) {
    CrowAnimator& body = *game_->animator;
    body.play(body.has_clip(clip) ? clip : otherwise);
    body.look_at(out_ + EYE_LEVEL, 0.8f, 2.0f);
}

// Tells whether anything else has a claim on the crow or on the player's attention. It refuses a
// start and ends a running filming alike.
bool ShootDev::taken_over() const {
    const auto* tea = game_->modules->first_below<TeaTime>();
    return game_->in_focus() || (phase_ != Phase::OFF && tea && tea->active()) ||
           !game_->behavior->companion_mode.empty() || game_->placement->active ||
           game_->behavior->manipulating || !game_->inspection->active_id.empty() ||
           game_->director->is_listening();
}

void ShootDev::process(double dt) {
    if (phase_ == Phase::OFF)
        return;
    phase_s_ += static_cast<float>(dt);
    if (taken_over())
        return stop();
    CrowBehavior& crow = *game_->behavior;
    if (game_->director->is_busy())
        game_->director->close();
    // Repeated each frame, so that a brain switched on in the meantime does not stay on during the
    // filming.
    crow.brain->enabled = false;
    const bool moving = crow.is_moving();
    switch (phase_) {
        case Phase::WALK:
            // A leg is handed out only when the crow stands still. With two legs, the first stop
            // sends it to the second, and the next stop finds the list empty and begins the turn.
            if (moving)
                break;
            if (legs_.empty()) {
                crow.turn_to(out_);
                enter(Phase::TURN);
            } else {
                crow.move_to(legs_.front());
                legs_.erase(legs_.begin());
            }
            break;
        case Phase::TURN:
            // A turn that does not come to rest is cut off after 4 seconds, so the pose is reached
            // either way.
            if (moving && phase_s_ < LONGEST_TURN_S)
                break;
            game_->animator->inserts_enabled = false;
            game_->animator->set_breathing(true);
            sit_still("sill_sit_in", "sit_down");
            enter(Phase::SIT);
            break;
        case Phase::SIT:
            if (phase_s_ < SIT_DOWN_S)
                break;
            sit_still("sill_view", "sit_idle");
            enter(Phase::HOLD);
            break;
        case Phase::HOLD:
            // Puts the pose back when another clip has replaced it. The has_clip() test matters:
            // with only the fallback to play, current() would not become "sill_view" and the clip
            // would be restarted every frame.
            if (!moving && game_->animator->has_clip("sill_view") &&
                game_->animator->current() != "sill_view")
                sit_still("sill_view", "sit_idle");
            break;
        case Phase::NEST:
        case Phase::NEST_HOLD:
            hold_nest();
            break;
        case Phase::OFF:
            break;
    }
}

void ShootDev::hold_nest() {
    CrowBehavior& crow = *game_->behavior;
    CrowNest* nest = crow.nest.get();
    const bool sits = nest && nest->phase() == CrowNest::Phase::PERCHING && !crow.is_moving();
    if (phase_ == Phase::NEST && !sits) {
        // When the crow has not perched after 25 seconds and stands still, the nest is given up.
        // The claim is released first because walk_to_sill() makes its own.
        if (phase_s_ > NEST_WAIT_S && !crow.is_moving()) {
            crow.release(OWNER);
            walk_to_sill();
        }
        return;
    }
    if (!sits)
        return;
    // Renewed every frame while it perches; stop() later replaces this with 35 seconds, so the
    // crow does not sit there for good.
    nest->stay_for(FOR_EVER_S);
    if (phase_ == Phase::NEST) {
        game_->animator->inserts_enabled = false;
        game_->animator->set_breathing(true);
        crow.anchor->set_yaw(PI);  // its back to the room
        enter(Phase::NEST_HOLD);
        sit_still("cushion_idle", "sit_idle");
    } else if (std::abs(wrap_angle(crow.anchor->rotation().y - PI)) > 0.05f) {
        crow.anchor->set_yaw(PI);
    } else if (!game_->animator->current().starts_with("cushion_")) {
        sit_still("cushion_idle", "sit_idle");
    }
}

// A tap on the crow ends it, and does nothing else.
void ShootDev::unhandled_input(InputEvent& event) {
    const bool press =
        event.kind == InputEvent::Kind::touch ||
        (event.kind == InputEvent::Kind::mouse_button && event.button == MouseButton::left);
    // Counts only in HOLD and NEST_HOLD. A tap while the crow is still on its way stays unhandled
    // and goes on to others.
    if (!holding() || !press || !event.pressed ||
        game_->inspection->target_at(event.position) != "crow")
        return;
    event.handled = true;
    stop();
}

void ShootDev::stop() {
    // Makes a second call harmless: without it, a stop while nothing is filmed would release
    // claims and switch on the brain, the director and the buttons.
    if (phase_ == Phase::OFF)
        return;
    enter(Phase::OFF);
    CrowBehavior& crow = *game_->behavior;
    game_->animator->inserts_enabled = true;
    if (crow.nest && crow.nest->phase() == CrowNest::Phase::PERCHING)
        crow.nest->stay_for(AFTERWARDS_S);
    game_->animator->clear_look();
    crow.release(OWNER);
    crow.brain->enabled = true;
    game_->director->set_paused(false);
    game_->ui->chrome_expanded = true;
}
