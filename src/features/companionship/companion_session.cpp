/*
 * Runs an hour of study or rest that the player spends with the crow. A request only sets
 * pending_mode_; advance() waits until view and crow are free, then enters, lets the crow travel,
 * settles it and counts the time. The phase goes from PENDING through ARRIVING, sometimes
 * ORIENTING, to ACTIVE, and finish() brings it back to IDLE. An empty mode_ means that no hour
 * runs, and steps inside advance() may end it, which is why it is checked again and again. The
 * running clock is saved in the device settings, so a restart can take the hour up.
 */
#include "features/companionship/companion_session.h"

#include <algorithm>

#include "core/arrival.h"
#include "core/device_settings.h"
#include "core/input_coordinator.h"
#include "core/setting.h"
#include "features/companionship/companion_audio.h"
#include "features/companionship/debug_bar.h"
#include "features/companionship/focus_hud.h"
#include "features/companionship/focus_timers.h"
#include "features/companionship/nest_keeper.h"
#include "features/companionship/study_activity.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_brain.h"
#include "features/crow/crow_spot.h"
#include "features/crow_anim/crow_animator.h"
#include "features/household/household.h"
#include "features/sparkle/companionship.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/log.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/system_info.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "room/view_light.h"

namespace {

constexpr Setting<bool> KEEP_ON_TOUCH{"focus", "keep_on_touch", true};

using Kind = CrowLocomotion::Kind;

constexpr double LONGEST_STEP_S = 1.0;  // an app that stood still has not kept anybody company
constexpr double BACK_TO_WINDOW_S = 1.5;
constexpr std::int64_t STILL_MS = 400;  // since the player last turned the view
// A crow within THERE_M counts as being there already. That must stay the smaller of the two, or
// arrive() could reject a crow that was not sent anywhere.
constexpr float ARRIVED_M = 0.04f, THERE_M = 0.03f;
constexpr double DEBUG_SPEEDS[]{1.0, 10.0, 30.0};
constexpr double JUMP_S = 300.0;
constexpr const char* VIA[]{"desk.home", "desk.right", "desk.left"};

constexpr double SAVE_EVERY_S = 60.0;
constexpr double TAKE_UP_S = 30 * 60;  // longer away than this, and the hour is over
constexpr double LEFT_S = 3 * 3600;    // ... also where the app has only slept

bool is_mode(std::string_view mode) {
    return mode == "study" || mode == "relax";
}

}  // namespace

void CompanionSession::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    // Leaving here keeps crow_ null, which request(), advance() and finish() take as nothing to
    // do.
    if (!gameplay.inspection)  // nobody could see them
        return;
    crow_ = gameplay.behavior;
    gameplay.interactions->quiet_hour = this;
    nest = &make<NestKeeper>("NestKeeper");
    nest->bind(gameplay);
    study_activity = &make<StudyActivity>("StudyActivity");
    study_activity->bind(gameplay, *this);
    if (debug_build()) {
        if (const auto speed = arguments().value("--companion-speed"))
            speed_ = std::max(1.0, std::atof(speed->c_str()));
        hear_unhandled_input();
    }
    hud = &make<FocusHud>("FocusHud");
    hud->bind(gameplay, *this);
    if (debug_build()) {
        gameplay.ui->hud->make<CompanionDebugBar>(CompanionDebugBar::NODE, *this, *gameplay.ui);
        CompanionDebugBar::register_page(*this);
    }
    // Comes last, since it may leave a request pending for the parts made above.
    take_up();
}

bool CompanionSession::keep_on_touch() {
    return KEEP_ON_TOUCH.get();
}

// Turns the preferences from minutes into seconds, 25 into 1500. It is read afresh at each call,
// so a changed setting also reaches an hour that is running.
FocusPlan CompanionSession::plan() const {
    const auto minutes = [&](const char* key, int usual) {
        return 60.0 * static_cast<double>(gameplay_->preference(key, usual).to_int(usual));
    };
    return {.count_up = gameplay_->preference("companion_count_up", true).to_bool(true),
            .segment_s = minutes("companion_segment_min", 25),
            .rest_s = minutes("companion_rest_min", 5)};
}

// A pending request does not count as active. After the end elapsed_s still tells the last hour's
// time, because the clock is reset on entering and not on finishing.
CompanionSession::Context CompanionSession::context() const {
    const FocusPlan now = plan();
    return {.mode = mode_,
            .pending_mode = pending_mode_,
            .active = !mode_.empty(),
            .phase = phase_,
            .elapsed_s = clock_.elapsed_s(),
            .last_ended = last_ended_,
            .plan = now,
            .resting = clock_.resting(),
            .rest_left_s = clock_.rest_left_s(),
            .segments_done = clock_.segments_done(),
            .segment_left_s = clock_.segment_left_s(now)};
}

// Asking.

bool CompanionSession::talking() const {
    return gameplay_->director->is_busy();
}

bool CompanionSession::input_free() const {
    return InputCoordinator::room_is_free(*gameplay_->world);
}

// Tells whether the room could take an hour now. request() does not ask this itself: a request
// made at a bad moment waits, and can_enter() asks for it.
bool CompanionSession::can_request() const {
    const auto* entry = gameplay_->world->find<Arrival>(Arrival::NODE);
    return crow_ && !suspended_ && !gameplay_->inspection->placing() &&
           !gameplay_->ui->shows(room_hud::Piece::EDIT_BAR) && !(entry && entry->active()) &&
           input_free();
}

bool CompanionSession::request(std::string_view wanted) {
    if (!crow_ || !is_mode(wanted))
        return false;
    // The last timer's countdown would come round and round in an hour of the other kind.
    const FocusTimer last = focus_timers::find(focus_timers::current_id());
    if (!last.id.empty() && last.mode != wanted)
        focus_timers::use_plan(*gameplay_, focus_timers::last_of(wanted));
    // Asking for the hour that already runs succeeds and leaves its clock alone.
    if (mode_ == wanted && pending_mode_.empty())
        return true;
    if (!mode_.empty())
        finish("switch");
    if (PlayTouch* game = gameplay_->interactions->play.get())
        game->stop();
    // A new request drops an hour waiting to be taken up, so the clock starts from zero.
    interrupted_ = {};
    pending_mode_ = wanted;
    asked_s_ = 0.0;
    phase_ = Phase::PENDING;
    gameplay_->ui->close_panel();
    return true;
}

bool CompanionSession::request_after_breath(std::string_view wanted) {
    // If the HUD takes the breath on, request() follows from its callback; otherwise it is made at
    // once. The callback holds its own string, since the view may be gone by then.
    return (mode_.empty() && is_mode(wanted) && hud &&
            hud->breathe_first(wanted, [this, mode = std::string(wanted)] { request(mode); })) ||
           request(wanted);
}

bool CompanionSession::request_first(std::string_view wanted) {
    return (mode_.empty() && is_mode(wanted) && hud &&
            hud->breathe_briefly([this, mode = std::string(wanted)] { request(mode); })) ||
           request(wanted);
}

bool CompanionSession::companion_from_star(std::string_view wanted) {
    if (!is_mode(wanted) || !can_request())
        return false;
    if (!talking())
        gameplay_->director->play_own_bark("companion_enter_" + std::string(wanted));
    return request(wanted);
}

// To the window the view goes first: what the crow says would come from below the picture.
bool CompanionSession::still_says() const {
    constexpr double LONGEST_S = 5.0;
    const dialogue::SpeechView* words = gameplay_->director->bubble;
    // The limit counts from the request, so a bubble that stays up delays the view by five seconds
    // at most.
    return pending_mode_ == "relax" && words && words->is_showing() && asked_s_ < LONGEST_S;
}

// Whatever still holds the crow is asked to let go; a later frame goes on from there.
bool CompanionSession::can_enter() {
    if (!can_request() || talking())
        return false;
    const CameraRig& rig = gameplay_->inspection->rig();
    if (rig.mode == CameraRig::Mode::LISTEN || (rig.mode == CameraRig::Mode::ROOM && rig.hold_pose))
        return false;
    // Waking takes a while, so this call still answers no. Later calls wait for the waking to end
    // and go on from there.
    if (crow_->is_sleeping()) {
        crow_->wake();
        return false;
    }
    // The crow is asked to get ready only once it is awake and stands still.
    return !crow_->is_waking() && !crow_->is_moving() && crow_->prepare_for_dialogue();
}

// Keeps the crow's copy of the mode in step. A crow in a new mode has not settled yet, whatever it
// did before.
void CompanionSession::set_mode(std::string_view mode) {
    mode_ = mode;
    crow_->companion_mode = mode_;
    crow_->companion_settled = false;
}

void CompanionSession::enter() {
    clock_.begin(plan());
    // An interrupted hour replaces the fresh clock with its saved one. Taking it empties
    // interrupted_, so it cannot be restored a second time.
    if (!interrupted_.is_null())
        clock_.restore(std::exchange(interrupted_, {}));
    unsaved_s_ = 0.0;
    phase_ = Phase::ARRIVING;
    // The mode is set before the sound starts, because start() is given mode_, and finish()
    // reports it should that fail.
    set_mode(std::exchange(pending_mode_, ""));
    // The hour's own view begins where this one is, not by way of the whole room.
    if (CrowCamera* camera = gameplay_->interactions->camera.get(); camera && camera->following())
        camera->exit_follow();
    if (!gameplay_->companion_audio->start(mode_)) {
        finish("audio_unavailable");
        return;
    }
    go_to_station();
    keep();
    // Listeners hear of the hour once clock, mode and destination are set and the hour has been
    // saved.
    started.emit(std::string(mode_));
}

void CompanionSession::return_view() {
    Inspection& inspection = *gameplay_->inspection;
    // Does nothing if the view is already in the room and not at the window.
    if (inspection.window_mode() || inspection.rig().mode != CameraRig::Mode::ROOM)
        inspection.return_to_room();
}

// The room stays as light as it is: the crow that sits there is to be seen.
void CompanionSession::look_out() {
    gameplay_->inspection->activate("window");
    if (auto* light = gameplay_->world->find<ViewLight>("LightingRig/ViewLighting"))
        light->set_window_focus(false);
}

// Sends the crow to its place for this mode and goes back to ARRIVING even if it is there already;
// arrive() then settles it. Resting at the window uses the perch itself and turns the view
// outwards, while other places bring the view back to the room.
void CompanionSession::go_to_station() {
    phase_ = Phase::ARRIVING;
    const Vec3 place = study_activity->choose_destination();
    if (mode_ != "relax" || study_activity->station_id() != StudyActivity::WINDOW) {
        return_view();
        travel_to(place);
        return;
    }
    const auto* perch = gameplay_->world->find<SpaceNode>("WindowUnit/PerchAnchor");
    look_out();
    destination_ = perch ? perch->global_position() : place;
    // A crow on its way is not sent again, and one that sits on the perch need not stir.
    if (!crow_->is_moving() && distance(crow_->position(), destination_) > THERE_M)
        travel_to(destination_);
}

// Goes straight there if it can, otherwise by way of the first desk spot that can be reached from
// here and from which the point can be reached. If none will do, the crow stays where it is, and
// arrive() ends the hour as unreachable.
void CompanionSession::travel_to(Vec3 point) {
    destination_ = point;
    const Vec3 here = crow_->position();
    const auto can_go = [&](Vec3 from, Vec3 to) {
        return crow_->locomotion->choose_kind(from, to) != Kind::NONE;
    };
    if (crow_->is_moving() || distance(here, point) <= THERE_M || can_go(here, point)) {
        crow_->move_to(point);
        return;
    }
    for (const char* id : VIA) {
        const CrowSpot* spot = crow_->spots->get_spot(id);
        if (!spot || !can_go(here, spot->global_position()) ||
            !can_go(spot->global_position(), point))
            continue;
        // The two legs are given in this order, first to the spot and then on to the point.
        crow_->move_to(spot->global_position());
        crow_->move_to(point);
        return;
    }
}

// The hour.

void CompanionSession::advance(double dt) {
    if (!gameplay_ || !crow_ || suspended_)
        return;
    const bool listening = gameplay_->inspection->rig().mode == CameraRig::Mode::LISTEN;
    // finish() only asks for the view to return. It happens here, once the player's hands and the
    // talk leave room for it, and no pending hour enters before that.
    if (view_must_return_ && input_free() && !talking() && !listening) {
        gameplay_->inspection->return_to_room();
        view_must_return_ = false;
    }
    asked_s_ += dt;
    // Between the breath and the hour the room's buttons would only flash up.
    constexpr double SOON_S = 5.0;
    gameplay_->ui->tell(room_hud::FOCUS_SOON, !pending_mode_.empty() && asked_s_ < SOON_S);
    if (!pending_mode_.empty() && !view_must_return_ && !still_says() && can_enter())
        enter();
    if (mode_.empty())
        return;
    // A frame that took 8 s counts as one. The debug speed is applied after this limit, so at 10
    // such a frame counts as ten.
    const double step = std::clamp(dt, 0.0, LONGEST_STEP_S);
    // The time stands still while the companionship is obscured; the rest of the step goes on.
    if (!gameplay_->companionship->obscured)
        count(step * speed_);
    if (mode_.empty())  // that was the end of it
        return;
    // After being carried, the crow is sent to its place again once it is out of the hand and
    // stands still. Until then arriving and watching the window are skipped, though the time
    // counts on.
    if (carried_) {
        const CarryTouch* carry = gameplay_->interactions->carry.get();
        if ((!carry || !carry->active()) && !crow_->is_moving() && !crow_->manipulating) {
            carried_ = false;
            go_to_station();
        }
        return;
    }
    if (phase_ == Phase::ARRIVING && !crow_->is_moving())
        arrive();
    // Checked right after arriving, so a crow with no last steps to take settles in the same
    // frame.
    if (phase_ == Phase::ORIENTING && !crow_->is_moving()) {
        phase_ = Phase::ACTIVE;
        crow_->companion_settled = true;
    }
    if (mode_.empty())
        return;
    watch_window(step);
    // The activity gets the frame's own time, neither capped nor sped up.
    if (phase_ == Phase::ACTIVE && !mode_.empty())
        study_activity->advance(dt);
}

void CompanionSession::count(double seconds) {
    const FocusClock::Event event = clock_.advance(seconds, plan());
    // Saves after a minute of counted time, and at once when a segment or rest ends. At a speed of
    // 30 the minute is over in two seconds.
    if ((unsaved_s_ += seconds) >= SAVE_EVERY_S || event != FocusClock::Event::NONE)
        keep();
    if (event == FocusClock::Event::REST_DONE) {
        rest_done.emit();
        nudge("stretch");
    } else if (event == FocusClock::Event::SEGMENT_DONE) {
        // A listener may finish the hour during this signal, so mode_ is looked at again before
        // the crow moves or speaks.
        segment_done.emit(clock_.segments_done());
        if (mode_.empty())  // a countdown ends with its segment
            return;
        nudge("wing_flick_L");
        if (!talking() && input_free())
            gameplay_->director->play_own_bark("companion_segment_done");
    }
}

// Moves of a crow that stands: one that sits stays so.
void CompanionSession::nudge(const char* clip) {
    if (!crow_->is_moving() && !crow_->seated() && !talking() && crow_->has_clip(clip))
        crow_->animator->play(clip);
}

void CompanionSession::arrive() {
    // The crow has stopped, but perhaps not where it was sent: more than 4 cm away counts as not
    // having got there.
    if (distance(crow_->position(), destination_) > ARRIVED_M) {
        finish("unreachable");
        gameplay_->ui->toast("鸦现在过不去，换个位置再试试吧。");
        return;
    }
    settle();
}

void CompanionSession::settle() {
    crow_->companion_settled = true;
    phase_ = Phase::ACTIVE;
    study_activity->start();
    // Starting the activity may set the crow moving again. Then it is not settled yet, and
    // advance() completes that when it stands. Without an activity the crow just sits down,
    // through its brain for study if that is enabled, or by the clip.
    if (study_activity->active()) {
        if (crow_->is_moving()) {  // the last steps
            phase_ = Phase::ORIENTING;
            crow_->companion_settled = false;
        }
    } else if (mode_ == "study" && crow_->brain->enabled) {
        crow_->brain->start_activity("sit");
    } else if (crow_->has_clip("sit_down")) {
        crow_->animator->play("sit_down");
    }
}

// Resting together at the window, the player may look around; then the view goes back out.
void CompanionSession::watch_window(double dt) {
    if (mode_ != "relax" || phase_ != Phase::ACTIVE)
        return;
    const Inspection& inspection = *gameplay_->inspection;
    // Looking away counts while the crow is at the window. If the activity itself has taken it
    // elsewhere, the view may be in the room.
    const bool left = !inspection.window_mode() && study_activity->at_window() &&
                      !study_activity->away_from_window();
    if (!left) {
        away_from_window_s_ = 0.0;
    } else if (!keep_on_touch()) {
        finish("left_window");
        return;
    } else {
        const bool still = input_free() && !inspection.placing() && !talking() &&
                           Clock::ticks_ms() - inspection.rig().last_pan_ms > STILL_MS;
        // Any touch, talk or turn of the view starts the wait over. After 1.2 s of quiet and one
        // pan, a full 1.5 s are needed again.
        away_from_window_s_ = still ? away_from_window_s_ + dt : 0.0;
        if (away_from_window_s_ >= BACK_TO_WINDOW_S) {
            away_from_window_s_ = 0.0;
            look_out();
        }
    }
    const std::string& clip = crow_->animator->current();
    // Another clip, such as the nod after a tap, would leave the crow standing, so it is seated
    // again.
    if (!study_activity->active() && !talking() && !crow_->is_moving() && clip != "sit_down" &&
        clip != "sit_idle")
        crow_->animator->play("sit_down");
}

// A word, or at least a nod.
void CompanionSession::companion_tap() {
    // The nod is for when no bark could be played; one that does play is answer enough.
    if (talking() || gameplay_->director->play_own_bark("companion_tap"))
        return;
    crow_->face_viewer(crow_->viewer());
    crow_->animator->play("talk_nod");
}

// The hour and its clock go on while the crow is in the hand. Only the activity stops, until
// advance() sends the crow back to its place.
void CompanionSession::hold_for_carry() {
    if (mode_.empty())
        return;
    carried_ = true;
    study_activity->stop();
    crow_->companion_settled = false;
}

// Changes the kind within the same hour: the clock runs on, whereas request() would end the hour
// and begin a new one.
bool CompanionSession::change_mode(std::string_view wanted) {
    if (mode_.empty() || mode_ == wanted || !is_mode(wanted))
        return false;
    study_activity->stop();
    set_mode(wanted);
    gameplay_->companion_audio->start(mode_);
    go_to_station();
    keep();
    mode_changed.emit(std::string(mode_));
    return true;
}

// Ends a running hour or cancels a pending one; in the second case the result has an empty mode
// and last_ended_ stays as it was. The saved hour is deleted too, or the next start would take it
// up. The signal goes out last, when all state is cleared, so a listener may ask for a new hour.
CompanionSession::Result CompanionSession::finish(std::string_view reason) {
    if (!crow_)
        return {};
    study_activity->stop();
    pending_mode_.clear();
    interrupted_ = {};
    // Mode and time are taken here, before the lines below clear the mode.
    const Result result{std::exchange(mode_, ""), clock_.elapsed_s(), std::string(reason)};
    if (!result.mode.empty())
        last_ended_ = result;
    phase_ = Phase::IDLE;
    carried_ = false;
    forget();
    set_mode("");
    crow_->notice_user();  // from here on it lives its own life again
    gameplay_->companion_audio->stop();
    view_must_return_ = gameplay_->inspection->window_mode() && reason != "carried";
    ended.emit(result);
    return result;
}

void CompanionSession::notice(Notice what) {
    if (what == Notice::paused || what == Notice::close_request) {
        if (!mode_.empty())
            keep();
        // A request to close saves the hour but does not suspend it, so the hour goes on if the
        // app stays open.
        suspended_ = suspended_ || what == Notice::paused;
        left_at_ = Clock::unix_time();
    } else if (what == Notice::resumed) {
        // Two hours of sleep leave the hour running, with its clock where it stood; four hours end
        // it.
        const bool was_left = suspended_ && Clock::unix_time() - left_at_ > LEFT_S;
        suspended_ = false;
        if (was_left && !mode_.empty())
            finish("switch");  // to another day: no bell, and no word about last night
    }
}

// An app that was killed.

void CompanionSession::keep() {
    // Stores the clock along with the mode and the time of saving, the keys that take_up() reads
    // back.
    unsaved_s_ = 0.0;
    Json running = clock_.to_json();
    running.set("mode", mode_);
    running.set("at", Clock::unix_time());
    DeviceSettings::shared().set_value("focus", "running", running);
}

void CompanionSession::forget() {
    if (DeviceSettings::shared().has_value("focus", "running"))
        DeviceSettings::shared().set_value("focus", "running", {});
}

void CompanionSession::take_up() {
    const Json running = DeviceSettings::shared().get_value("focus", "running");
    // A clock that was set back meanwhile makes the time away negative, which is no reason to stop.
    const double away_s = Clock::unix_time() - running["at"].to_real();
    const std::string& mode = running["mode"].to_text();
    // The trial restore on a spare clock shows whether the saved state can be used. The real clock
    // is restored in enter(), after begin(), which would otherwise overwrite it.
    if (!crow_ || away_s > TAKE_UP_S || !is_mode(mode) || !FocusClock().restore(running) ||
        !gameplay_->session->view("events").contains("met")) {
        forget();
        focus_timers::apply_mix(*gameplay_, {});
        return;
    }
    // The hour is only made pending, and goes on once the room is free. Saved 20 minutes ago it
    // comes back; after 40 it is dropped.
    interrupted_ = running;
    pending_mode_ = mode;
    phase_ = Phase::PENDING;
}

// For developers.

void CompanionSession::debug_cycle_speed() {
    // Goes from 1 to 10 to 30 and back to 1. A speed from the command line that is not in the
    // list, such as 5, also goes to 1.
    const auto* now = std::ranges::find(DEBUG_SPEEDS, speed_);
    speed_ = now == std::end(DEBUG_SPEEDS) || now + 1 == std::end(DEBUG_SPEEDS) ? DEBUG_SPEEDS[0]
                                                                                : now[1];
    const std::string text = "陪伴调试加速 " + std::to_string(static_cast<int>(speed_)) + "×";
    print_line("[companion debug] " + text);
    gameplay_->ui->toast_now(text);
}

void CompanionSession::debug_jump() {
    if (mode_.empty())
        return;
    clock_.skip(JUMP_S);
    study_activity->move_on();
    const std::string text =
        "陪伴快进 5 分钟（已 " + std::to_string(static_cast<int>(clock_.minutes())) + " 分钟）";
    print_line("[companion debug] " + text);
    gameplay_->ui->toast_now(text);
}

void CompanionSession::unhandled_input(InputEvent& event) {
    // A key held down repeats, and each repeat would change the speed or jump again. bind() asks
    // for these events in debug builds only.
    if (event.kind != InputEvent::Kind::key || !event.pressed || event.repeated)
        return;
    if (event.key == Key::f9)
        debug_cycle_speed();
    else if (event.key == Key::f10)
        debug_jump();
}
