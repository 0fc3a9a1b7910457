/*
 * Decides who gets a finger in the room: a running game, the sparkles, the direct handlers, the
 * crow or the camera. A press runs through begin_pointer(), drag_pointer() and end_pointer(), and
 * press_ keeps who took it and how far it has come. Taps arrive at handle_tap(), which still reads
 * the length of the press that went before. What needs time is only noted in flags and countdowns;
 * process() later turns them into a stroke, a carry, a single tap, a turn to the viewer or the
 * menu. bind() has to come first, since the rest relies on the household and the crow.
 */
#include "features/touch/world_interactions.h"

#include <algorithm>

#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "core/setting.h"
#include "core/usage_log.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_touch.h"
#include "features/crow/neighbours.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/talk_scenes/hook_mark.h"
#include "features/talk_scenes/room_director.h"
#include "platform/base/frame_step.h"
#include "platform/base/text.h"
#include "platform/device/window.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "ui/tokens.h"

namespace {

constexpr Setting<bool> TAP_HIDES{"follow", "tap_hides", true};
constexpr Setting<bool> SOUND_PIECES{"focus", "sound_pieces", true};
constexpr float PET_AFTER_S = 0.18f, PET_SLOP_PT = 6.0f;
constexpr float CARRY_AFTER_S = 0.45f, CARRY_AGAIN_S = 0.1f, CARRY_SLOP_PT = 8.0f;
constexpr double TAPS_ON_S = 1.5;
constexpr float FINGERTIP_PT = 44.0f;
constexpr int TOUCH_BARKS = 3;  // strokes that the crow comments on
// How long a double tap goes on trying to open the menu before it is given up.
constexpr double MENU_WAIT_S = 8.0;
constexpr const char *RECORD_PLAYER = "temp_record_player", *BLANKET = "blanket";

// Whether the record player may be used during a focus session.
bool focus_sound_pieces() {
    return SOUND_PIECES.get();
}

// In a quiet hour it keeps its seat.
void glance_at_player(CrowBehavior& crow) {
    // With no clip to play, only a seated crow is turned; otherwise it is left as it is.
    if (const std::string clip = crow.look_back(); !clip.empty())
        crow.animator->play(clip);
    else if (crow.seated())
        crow.face_viewer(crow.viewer());
}

}  // namespace

void WorldInteractions::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    crow_ = gameplay.behavior;
    if (!crow_)
        return;
    touch = &add(std::make_unique<CrowTouch>(*crow_));
    if (gameplay.director)
        gameplay.director->bubble->touched_beside.connect(
            this, [this](Vec2 point) { touch->tap_in_talk(point); });
}

// Handlers.

std::vector<WorldInteractions::Handler>::const_iterator WorldInteractions::place_for(
    const std::vector<Handler>& all, int priority) {
    // Higher priorities stand first and equal ones keep the order they came in: a new 0 among 10,
    // 0, -100 goes just before the -100.
    return std::ranges::find_if(all,
                                [&](const Handler& other) { return other.priority < priority; });
}

void WorldInteractions::add_direct_handler(DirectHandler& handler, int priority) {
    // Adding a handler again thus moves it to its new priority and leaves no second entry.
    remove_direct_handler(handler);
    handlers_.insert(place_for(handlers_, priority), {&handler, priority});
}

void WorldInteractions::remove_direct_handler(const DirectHandler& handler) {
    // Entries whose handler no longer exists are swept out on the same occasion.
    std::erase_if(handlers_, [&](const Handler& h) { return !h.handler || h.handler == &handler; });
}

std::vector<WorldInteractions::Handler> WorldInteractions::present_handlers() const {
    // A copy, because the answers of the room's things are merged in for this one call and must
    // not stay in handlers_. On equal priority they come after the registered ones.
    std::vector<Handler> all = handlers_;
    if (const Inspection* inspection = gameplay_ ? gameplay_->inspection : nullptr) {
        for (const ThingAnswers* thing : inspection->touch_answers())
            all.insert(place_for(all, thing->priority), {thing->touches, thing->priority});
    }
    std::erase_if(all, [](const Handler& h) { return !h.handler; });
    return all;
}

// Callers loop over a list of their own, so a handler that is added or removed during a call does
// not shift the loop.
std::vector<DirectHandler*> WorldInteractions::direct_handlers() const {
    std::vector<DirectHandler*> present;
    for (const Handler& h : present_handlers())
        present.push_back(h.handler.get());
    return present;
}

std::vector<std::string> WorldInteractions::direct_order() const {
    std::vector<std::string> order;
    for (const Handler& h : present_handlers()) {
        // A handler that is no Node has no name and shows as its bare priority, such as "::-100".
        const auto* node = dynamic_cast<const Node*>(h.handler.get());
        order.push_back(format("%s::%d", node ? node->name().c_str() : "", h.priority));
    }
    return order;
}

void WorldInteractions::drop_handlers() {
    for (DirectHandler* handler : direct_handlers())
        handler->end_pointer(true);
}

// Where a touch lands.

// It gives way under a finger, and ducks: who lifts it there or taps on has still met the crow.
bool WorldInteractions::still_on_crow(Vec2 point) const {
    // Lifting 30 pt from the remembered place one second after the press still counts as the crow;
    // 44 pt away, or after 1.5 s, the inspection decides again.
    return on_crow_s_ > 0.0 && distance(point, on_crow_at_) < Tokens::pt(*this, FINGERTIP_PT);
}

std::string WorldInteractions::target_at(Vec2 point) const {
    if (still_on_crow(point))
        return "crow";
    return gameplay_->inspection ? gameplay_->inspection->target_at(point) : std::string();
}

SparkleTouch* WorldInteractions::sparkles() const {
    return gameplay_->modules->find<SparkleTouch>("Sparkles");
}

bool WorldInteractions::on_sparkle(Vec2 point) const {
    const SparkleTouch* lights = sparkles();
    return lights && lights->hit_at(point) >= 0;
}

bool WorldInteractions::focusing() const {
    return crow_ && !crow_->companion_mode.empty();
}

// The one case in which a focus session still lets direct handlers have the finger.
bool WorldInteractions::focus_record_open() const {
    const Inspection* inspection = gameplay_->inspection;
    return focusing() && focus_sound_pieces() && inspection->in_close_up(RECORD_PLAYER);
}

bool WorldInteractions::drags_past_edge() const {
    return (carry && carry->active()) || (play && play->active() && play->finger_leads()) ||
           (press_.down &&
            std::ranges::any_of(direct_handlers(), &DirectHandler::reaches_past_edge));
}

// True means the tap is used up; false leaves the thing under it to the caller. The order matters:
// whoever stands earlier hides the tap from all that follow.
bool WorldInteractions::handle_tap(Vec2 point) {
    if (on_sparkle(point)) {
        sparkles()->collect_at(point);
        return true;
    }
    const bool record_only = focus_record_open();
    if (quiet_cup && quiet_cup->tap(point))
        return true;
    if (focusing() && !record_only)
        return focus_tap(point);
    if (!record_only && play && play->active() && play->tap(point))
        return true;
    for (DirectHandler* handler : direct_handlers()) {
        if (handler->tap(point))
            return true;
    }
    // In the record player's close-up a tap that no handler wanted ends here, so it cannot reach
    // the crow or the chrome.
    if (record_only)
        return true;
    std::string target = target_at(point);
    if (target == "crow") {
        crow_tap(point);
        return true;
    }
    if (target == "window" && window && window->watching_with_crow())
        target.clear();  // they look at it already
    if (target == BLANKET && chrome && chrome->chrome_put_away())
        target.clear();  // the largest empty place of the picture
    // The view stops following the crow before the caller turns to the thing.
    if (!target.empty()) {
        if (following())
            camera->exit_follow();
        return false;
    }
    if (following())
        empty_follow_tap();
    else if (chrome)
        chrome->toggle_chrome();
    return true;
}

bool WorldInteractions::focus_tap(Vec2 point) {
    const std::string target = target_at(point);
    if (target == "crow") {
        crow_tap(point);
        return true;
    }
    // Only in the plain room view do the record player and the window answer during a focus
    // session. The player is left to the caller by false, while the window is switched right here.
    if (focus_sound_pieces() && gameplay_->inspection->rig().mode == CameraRig::Mode::ROOM) {
        if (target == RECORD_PLAYER)
            return false;
        if (window && window->focus_toggle(point))
            return true;
    }
    if (!target.empty() && chrome)
        chrome->toast("专注结束后再用");
    else if (target.empty() && following())
        empty_follow_tap();
    return true;
}

void WorldInteractions::empty_follow_tap() {
    // With the setting off, an empty tap leaves the crow. With it on, only a short press toggles
    // the bare view, so a long hold that came to nothing changes nothing.
    if (!TAP_HIDES.get())
        camera->exit_follow();
    else if (press_.seconds <= SHORT_PRESS_S && chrome)
        chrome->toggle_follow_bare();
}

void WorldInteractions::crow_tap(Vec2 point) {
    tap_point_ = point;
    if (gameplay_->director && gameplay_->director->waits_for("petted")) {
        touch->tap(point);  // "Press here": who only taps has done it too
        gameplay_->director->on_touch();
        return;
    }
    // The first tap only starts the countdown; a second one before it runs out is a double tap.
    // Taking the value out at once lets a third tap start afresh, and a tap that goes to a scene
    // or a mark leaves no single tap behind.
    const bool second = std::exchange(tap_left_s_, 0.0) > 0.0;
    if (gameplay_->director && gameplay_->director->try_tap_scene())
        return;
    if (auto* mark = gameplay_->modules->first_below<HookMark>(); mark && mark->shown()) {
        mark->on_pressed();
        return;
    }
    if (second)
        double_tap();
    else
        tap_left_s_ = DOUBLE_TAP_S;
}

void WorldInteractions::look_at_crow() {
    if (camera)
        camera->start_close();
    // Only a wish: present_when_still() carries it out once the crow has stopped.
    wants_to_present_ = crow_->free_for(CrowWish::FACE_PLAYER);
}

void WorldInteractions::single_tap() {
    // A tap from afar only brings the camera to the crow. Not until it follows does a tap wake the
    // crow or touch it.
    if (camera && !camera->following()) {
        camera->start_follow();
        wants_to_present_ = crow_->free_for(CrowWish::FACE_PLAYER) && !focusing();
        if (focusing())
            glance_at_player(*crow_);
        else if (!wants_to_present_)
            crow_->see_who_comes(camera->final_eye());
    } else if (crow_->asleep()) {
        crow_->light_touch(crow_->viewer());  // wakes it
    } else {
        touch->tap(tap_point_);
    }
}

void WorldInteractions::double_tap() {
    if (focusing()) {
        if (quiet_hour)
            quiet_hour->companion_tap();
        return;
    }
    if (camera)
        camera->start_close();
    // Asked for without free_for(), unlike a single tap. The menu waits until this wish is
    // fulfilled.
    wants_to_present_ = true;
    menu_left_s_ = MENU_WAIT_S;
}

// A press, its way and its end.

void WorldInteractions::begin_pointer(Vec2 point) {
    // Everything not named here falls back to its default, so nothing of the last press lingers.
    press_ = {.down = true, .start = point, .at = point};
    if (play && play->active() && play->pointer_down(point)) {
        press_.taker = Taker::GAME;
        return;
    }
    if (on_sparkle(point)) {  // gathered when it moves or lifts
        press_.taker = Taker::SPARKLES;
        drop_handlers();
        return;
    }
    // During a focus session handlers are told to let go instead of being offered the press,
    // except at the open record player.
    for (DirectHandler* handler : direct_handlers()) {
        if (focusing() && !focus_record_open())
            handler->end_pointer(true);
        else
            handler->begin_pointer(point);
    }
    press_.on = target_at(point);
    const bool asked_to = gameplay_->director && gameplay_->director->waits_for("petted");
    // From afar a drag that starts on the crow is no stroke, unless the director is waiting for
    // one.
    press_.may_pet = press_.on == "crow" && (!camera || camera->following() || asked_to);
    if (press_.on != "crow")
        return;
    // A tap close to the last one renews the time but keeps the old place. Otherwise a row of
    // taps, each 30 pt further on, would carry the crow's area across the room.
    if (!still_on_crow(point))
        on_crow_at_ = point;
    on_crow_s_ = TAPS_ON_S;
    if (touch)
        touch->touch_down(point);
}

void WorldInteractions::sweep_sparkles(Vec2 point) {
    if (press_.taker != Taker::SPARKLES) {  // the finger came upon them on its way
        drop_handlers();
        press_.taker = Taker::SPARKLES;
        press_.may_pet = false;
        press_.on.clear();
    }
    // begin_pointer() gathered nothing yet, so the first sweep also takes what lay under the
    // start.
    if (!std::exchange(press_.moved, true))
        sparkles()->collect_at(press_.start);
    sparkles()->collect_at(point);
}

bool WorldInteractions::drag_pointer(Vec2 point) {
    // The way since the last call; press_.at already holds the new point.
    const Vec2 movement = point - std::exchange(press_.at, point);
    if (press_.taker == Taker::GAME) {
        if (play)
            play->drag(point);
        return true;
    }
    if (press_.taker == Taker::HARVEST)  // the rest of the pull must not turn the view
        return true;
    const bool carrying = carry && carry->active();
    if (!carrying && sparkles() && (press_.taker == Taker::SPARKLES || on_sparkle(point))) {
        sweep_sparkles(point);
        return true;
    }
    if (!focusing() || focus_record_open()) {
        // The first handler to take the movement keeps it from the rest, and from carry, harvest,
        // stroke and camera.
        for (DirectHandler* handler : direct_handlers()) {
            if (handler->drag_pointer(point))
                return true;
        }
    }
    if (carrying) {
        carry->drag(point);
        return true;
    }
    if (harvest && harvest->ripe() && target_at(point) == "peanut" &&
        distance(point, press_.start) > Tokens::pt(*this, PET_SLOP_PT)) {
        harvest->pull();
        press_.taker = Taker::HARVEST;
        press_.consumed = true;
        return true;
    }
    // Such a press can only turn the view, and only while the camera follows; otherwise the caller
    // learns that nobody took it.
    if (!press_.may_pet) {
        if (following())
            camera->pan(movement);
        return following();
    }
    // Once past the slop it stays moved, even if the finger returns to its start.
    press_.moved |= distance(point, press_.start) > Tokens::pt(*this, PET_SLOP_PT);
    touch->hand_at(point);
    try_pet();
    if (petting_)
        touch->pet_move(movement, point);
    return true;
}

// Called on each drag and each frame, since either distance or time may be reached last: a finger
// 10 pt away after 0.1 s starts its stroke from process() once 0.18 s have passed.
void WorldInteractions::try_pet() {
    if (petting_ || !press_.may_pet || !press_.moved || press_.seconds < PET_AFTER_S)
        return;
    if (crow_->asleep())
        crow_->wake();
    // If the crow refuses, petting_ stays false and the next call tries again.
    if (!crow_->begin_petting())
        return;
    // Strokes one to three reach the director; the fourth finds the count at three and stays
    // without comment.
    if (touch_barks_ < TOUCH_BARKS && gameplay_->director)
        gameplay_->director->on_touch();
    petting_ = true;
    touch->begin_pet(press_.at);
    ++touch_barks_;
    record_pet();
    device().vibrate(35, 0.3f);
}

void WorldInteractions::record_pet() {
    UsageLog::shared().record("pet");
    GameSession& session = *gameplay_->session;
    // Every stroke is logged, but the profile is written only while its events lack this entry.
    if (session.view("events").contains("first_petted"))
        return;
    Json profile = session.snapshot();
    session.mark_first(profile, "first_petted");
    session.commit_snapshot(profile);
}

bool WorldInteractions::end_pointer(bool cancelled, Vec2 last) {
    // Without a usable last point the press ends where it was last seen.
    const Vec2 end = last.finite() ? last : press_.at;
    if (press_.taker == Taker::GAME) {
        if (play)
            play->pointer_up(end);
        press_ = {.start = press_.start, .at = end};
        return true;
    }
    // A finger that moved on the crow is no tap, even if no stroke came of it.
    bool consumed = petting_ || (press_.may_pet && press_.moved) || press_.consumed;
    const bool carrying = carry && carry->active();
    const bool let_go = !cancelled && last.finite();
    // A finger lifted on a sparkle gathers it, and the handlers are then cancelled rather than
    // released.
    if (press_.taker == Taker::SPARKLES || (let_go && !carrying && on_sparkle(last))) {
        if (!cancelled && sparkles())
            sparkles()->collect_at(end);
        drop_handlers();
        consumed = true;
    } else {
        for (DirectHandler* handler : direct_handlers()) {
            if (let_go)
                handler->drag_pointer(last);  // a finger that has hardly moved may still be a tap
            consumed |= handler->end_pointer(cancelled);
        }
    }
    if (carrying) {
        if (last.finite())
            carry->drag(last);
        cancelled ? carry->cancel() : carry->release();
        consumed = true;
    }
    // A tap that follows still asks how long the press was.
    press_ = {.start = press_.start, .at = press_.at, .seconds = press_.seconds};
    // Also reached when sparkles took the finger in the middle of a stroke, so the crow does not
    // stay in it.
    if (std::exchange(petting_, false)) {
        crow_->end_petting();
        touch->end_pet();
    }
    return consumed;
}

void WorldInteractions::cancel() {
    end_pointer(true);
    // Otherwise a tap made before the interruption would still be answered after it.
    tap_left_s_ = menu_left_s_ = 0.0;
    wants_to_present_ = false;
}

void WorldInteractions::pinch() {
    cancel();
    if (following() && camera->pinch_ends_it())
        camera->exit_follow();
}

void WorldInteractions::try_carry() {
    // The first try comes at 0.45 s and, if refused, others follow at least 0.1 s apart, so about
    // 0.55 s and 0.65 s. A handler that holds the finger rules it out.
    if (!carry || press_.on != "crow" || press_.consumed || petting_ ||
        press_.seconds < std::max(CARRY_AFTER_S, press_.tried_s + CARRY_AGAIN_S) ||
        distance(press_.at, press_.start) > Tokens::pt(*this, CARRY_SLOP_PT) ||
        std::ranges::any_of(direct_handlers(), &DirectHandler::has_pointer))
        return;
    press_.tried_s = press_.seconds;  // to see what lies under a finger takes long
    if (!carry->begin(press_.at))
        return;
    // Lifting the finger is then no tap, and moving it no stroke.
    press_.consumed = true;
    press_.may_pet = false;
    tap_left_s_ = 0.0;
}

// As time goes by.

void WorldInteractions::present_when_still() {
    // Asked anew each frame until the crow stands still; the wish is kept until then.
    if (!wants_to_present_ || !crow_->stop_for_user() || crow_->is_moving())
        return;
    wants_to_present_ = false;
    crow_->present_to(camera ? camera->final_eye() : crow_->viewer());
}

// The crow may have to wake or get up first. A talk that it refuses then is not asked for again.
void WorldInteractions::open_menu_when_ready(double dt) {
    // The countdown stands still until the crow has presented itself, so a long way does not use
    // up the wait.
    if (menu_left_s_ <= 0.0 || wants_to_present_)
        return;
    menu_left_s_ -= dt;
    RoomDirector* director = gameplay_->director;
    if (!director || director->is_busy() || !crow_->prepare_for_dialogue())
        return;
    menu_left_s_ = 0.0;
    director->open_menu("chat_hub");
}

void WorldInteractions::process(double dt) {
    if (!crow_)
        return;
    on_crow_s_ -= dt;
    if (!InputCoordinator::room_is_free(*gameplay_->world)) {
        // cancel() drops this wish too, but a crow already asked to turn to the viewer should
        // still do so while the room is taken.
        const bool present = wants_to_present_;
        if (press_.down || tap_left_s_ > 0.0 || menu_left_s_ > 0.0)
            cancel();
        wants_to_present_ = present;
        present_when_still();
        return;
    }
    // Before the menu, which can then open in the same frame.
    present_when_still();
    open_menu_when_ready(dt);
    // Acts just once, in the frame in which the countdown runs out with no second tap.
    if (tap_left_s_ > 0.0 && (tap_left_s_ -= dt) <= 0.0)
        single_tap();
    if (!press_.down)
        return;
    press_.seconds += frame_step(dt);
    // The stroke goes first: once begun, it keeps try_carry() from lifting the crow.
    try_pet();
    try_carry();
}
