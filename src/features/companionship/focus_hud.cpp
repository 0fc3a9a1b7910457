/*
 * Joins the session of a quiet hour to the room: it starts timers, shows the time, and turns the
 * end into a sound, a look from the crow and perhaps a talk. bind() must come first, since it sets
 * the pointers that the rest uses. begin() leads, perhaps through a breathing exercise, to
 * focus_timers::start(); the session's signals come back to session_began() and session_ended().
 * In between, process() hands the state of each frame to the timer, the hold words, the picture
 * and the orbit. current_ is the timer last read by read_timer(), and bare_ tells whether the
 * words are tapped away.
 */
#include "features/companionship/focus_hud.h"

#include <utility>

#include "core/input_coordinator.h"
#include "features/audio/ambience_audio.h"
#include "features/companionship/calm_picture.h"
#include "features/companionship/companion_timer.h"
#include "features/companionship/focus_hold.h"
#include "features/companionship/focus_orbit.h"
#include "features/crow/crow_behavior.h"
#include "features/crow/crow_station_acts.h"
#include "features/household/household.h"
#include "features/play/play_together.h"
#include "features/play/together_breathe.h"
#include "features/sparkle/companionship.h"
#include "features/sparkle/sparkle_integration.h"
#include "features/sparkle/stone_counter.h"
#include "features/sparkle/stone_sounds.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "features/ui/world_ui.h"
#include "platform/base/text.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/inspection.h"
#include "ui/stone_widget.h"

namespace {

constexpr double WORTH_A_WORD_S = 600.0;
constexpr float CROW_MIDDLE_M = 0.2f;  // above its feet, times its scale
constexpr double LOOKS_FIRST_S = 1.2;  // the crow looks up, and then it speaks

constexpr double CALM_AFTER_S = 5.0;

}  // namespace

void FocusHud::bind(Household& gameplay, CompanionSession& session) {
    gameplay_ = &gameplay;
    session_ = &session;
    orbit_ = &make<FocusOrbit>("FocusOrbit");
    orbit_->bind(gameplay);
    picture_ = &make<CalmPicture>("CalmPicture");
    hear_input();
    add_controls();
    session.started.connect(this, [this](const std::string&) { session_began(); });
    session.ended.connect(this, &FocusHud::session_ended);
    session.segment_done.connect(this, [this](int) {
        // A countdown ends with its first segment. The mode is compared as well, because current_
        // may be a timer of another kind than the session that runs; then the segment only rings.
        if (current_.how == FocusTimer::How::COUNTDOWN && current_.mode == session_->mode())
            session_->finish("done");
        else
            ring();
    });
    session.rest_done.connect(this, &FocusHud::ring);
}

void FocusHud::add_controls() {
    WorldUi& ui = *gameplay_->ui;
    ui.set_room_button(RoomButtons::FOCUS, [&ui] { ui.open_panel("focus"); });

    timer_ = &ui.hud->make<CompanionTimer>(
        "Timer", gameplay_->modules->find<AmbienceAudio>("AmbienceAudio"));
    timer_->fill_parent();
    timer_->edit_asked.connect(this, [&ui] { ui.open_panel("focus_now"); });
    ui.show_by_rule(room_hud::Piece::TIMER, *timer_);

    hold_ = &ui.hud->make<FocusHold>("Hold");
    hold_->fill_parent();
    hold_->may_hold = [this](Vec2 point) { return gameplay_->in_focus() && may_hold(point); };
    hold_->on_nothing = [this](Vec2 point) {
        return gameplay_->inspection->target_at(point).empty() &&
               !CanvasStage::of(*this)->control_at(point);
    };
    hold_->begun.connect(this, [this] {
        // The finger still rests there: whenever it lifts, it must not touch anything.
        if (auto* input = gameplay_->world->find<InputCoordinator>(InputCoordinator::NODE))
            input->reset_gestures();
        look_up();
    });
    hold_->ended.connect(this, [this] { session_->finish("user"); });
    hold_->tapped_empty.connect(this, [this](Vec2) { bare_ = !bare_; });
    ui.show_by_rule(room_hud::Piece::HOLD_TO_END, *hold_);
}

// The crow may fly before the words, and a finger that looks for them comes down on the shutter.
bool FocusHud::may_hold(Vec2 point) const {
    // Asked first, because the words count whatever lies under them. Elsewhere a control blocks
    // the hold unless it is the shutter, and where there is no control only the crow does.
    if (hold_->on_words(point))
        return true;
    const Control* button = CanvasStage::of(*this)->control_at(point);
    return button ? button == gameplay_->ui->buttons.at("free_shutter").get()
                  : gameplay_->inspection->target_at(point) != "crow";
}

// Beginning.

void FocusHud::begin(const FocusTimer& timer) {
    const bool switching = gameplay_->in_focus();
    // The old session ends before the new one starts, as session_ended() lets the phone sleep and
    // clears the mix of sounds. A switch also goes without the breath: breathe_first() is not even
    // asked.
    if (switching)
        session_->finish("switch");
    if (switching || !breathe_first(timer, [this, timer] { start(timer); }))
        start(timer);
}

TogetherBreathe* FocusHud::breathing() const {
    const auto* together = gameplay_->modules->find<PlayTogether>(PlayTogether::NODE);
    return together ? together->breathe : nullptr;
}

bool FocusHud::breathe_first(const FocusTimer& timer, std::function<void()> then) {
    const FocusTimer::Breath breath = timer.breath_of();
    TogetherBreathe* const screen = breathing();
    // On false, `then` was neither kept nor called, so the caller has to go on by itself, as
    // begin() does. An exercise that is already open counts as a refusal.
    if (!breath.on || !screen || screen->running() || screen->setting_up() ||
        !screen->begin(breath.kind, breath.amount, true))
        return false;
    screen->finished.connect_once(this, [then = std::move(then)](bool) { then(); });
    return true;
}

// As the player breathes before their own timer of that kind.
bool FocusHud::breathe_first(std::string_view mode, std::function<void()> then) {
    FocusTimer timer = focus_timers::find(focus_timers::current_id());
    if (timer.mode != mode)
        timer = focus_timers::last_of(mode);
    return breathe_first(timer, std::move(then));
}

bool FocusHud::breathe_briefly(std::function<void()> then) {
    constexpr int BREATHS = 2;
    const FocusTimer calm{.breath = Json::object({{"kind", "calm"}, {"amount", 1}})};
    if (!breathe_first(calm, std::move(then)))
        return false;
    TogetherBreathe& screen = *breathing();
    const Connection beats =
        screen.beat.connect(this, [&screen, breaths = 0](const std::string& phase, float) mutable {
            // The third "in" stops it, so that two breaths pass in full.
            if (phase == "in" && ++breaths > BREATHS)
                screen.stop();
        });
    // Without this the counter would stay connected, go on counting the breaths of a later
    // exercise and stop that one too.
    screen.finished.connect_once(this, [&screen, beats](bool) { screen.beat.disconnect(beats); });
    return true;
}

void FocusHud::start(const FocusTimer& timer) {
    if (focus_timers::start(*gameplay_, timer))
        tree()->tell<StoneSounds>("stone_audio", [](StoneSounds& s) { s.on_focus_start(); });
}

void FocusHud::read_timer() {
    current_ = focus_timers::find(focus_timers::current_id());
}

void FocusHud::keep_awake(bool on) {
    // process() asks in every frame of an hour; only a change reaches the device.
    if (std::exchange(awake_, on) != on)
        device().keep_awake(on);
}

void FocusHud::session_began() {
    read_timer();
    keep_awake(true);  // the hour counts only while it is seen
}

// The end.

void FocusHud::leaving() {
    keep_awake(false);  // whoever erases all data leaves in the middle of an hour
}

void FocusHud::look_up() {
    CrowBehavior* crow = gameplay_->behavior;
    if (!crow->is_moving() && !crow->is_sleeping())
        crow->face_viewer(crow->viewer());
}

// Whoever looks at a book hears when work and rest take turns.
void FocusHud::ring() {
    tree()->tell<StoneSounds>("stone_audio", [](StoneSounds& s) { s.on_focus_end(); });
}

void FocusHud::session_ended(const CompanionSession::Result& result) {
    keep_awake(false);
    focus_timers::apply_mix(*gameplay_, {});  // or it rained on under a blue sky
    // Letting the phone sleep and clearing the sounds belong to every end. After a switch the rest
    // is left out, since the next hour follows at once.
    if (result.mode.empty() || result.reason == "switch")
        return;
    ring();
    look_up();
    // With the crow there is no clock that would have told.
    const CrowCamera* camera = gameplay_->interactions->camera.get();
    if (result.reason == "done" && camera && camera->following())
        gameplay_->ui->toast("时间到了。");
    talk_about(result);
}

void FocusHud::talk_about(const CompanionSession::Result& result) {
    const std::string topic = result.reason == "done"   ? "focus_done"
                              : result.reason == "user" ? "focus_early"
                                                        : "";
    // Reasons other than "done" and "user" have no topic and pass in silence, as does an hour of
    // less than ten minutes.
    if (topic.empty() || result.elapsed_s < WORTH_A_WORD_S ||
        !gameplay_->director->content->is_available(topic))
        return;
    ended_s_ = 0.0;
    after(LOOKS_FIRST_S, [this, topic] { speak(topic); });
}

// Not into an open page: there it waits, as long as the words are still about this hour.
void FocusHud::speak(const std::string& topic) {
    constexpr double AGAIN_S = 0.5, LATEST_S = 60.0;
    // A new hour or a busy director ends the waiting for good; only a room that is not free leads
    // to another try. At 0.5 s for each, ended_s_ reaches 60 at the 120th try, which is the last.
    if (gameplay_->in_focus() || gameplay_->director->is_busy())
        return;
    if (InputCoordinator::room_is_free(*gameplay_->world))
        gameplay_->director->start_topic(topic);
    else if ((ended_s_ += AGAIN_S) < LATEST_S)
        after(AGAIN_S, [this, topic] { speak(topic); });
}

// While it runs.

void FocusHud::show_time() {
    // Seconds pass together with all that moves slowly, or the screen were drawn for them alone.
    const double beat = beat_at(static_cast<double>(Clock::ticks_us()) * 1e-6);
    // Read anew when the beat changes, and also in each frame in which save_power() has just set
    // untouched_s_ to 0, as it does while the session is not ACTIVE or the director is busy.
    if (std::exchange(told_beat_, beat) != beat || untouched_s_ == 0.0)
        told_ = session_->context();
    const CompanionSession::Context& now = told_;
    // The stored timer gives its name only if it fits the session's mode; otherwise a plain name
    // for the mode stands in.
    const bool known = !current_.id.empty() && current_.mode == now.mode;
    const std::string name = known ? current_.name : now.mode == "relax" ? "放松" : "学习";
    if (now.resting)
        timer_->show(now, name + " · 歇一会", false);
    else if (known && !now.plan.count_up && current_.how == FocusTimer::How::POMODORO)
        timer_->show(now, format("%s · 第 %d 段", name.c_str(), now.segments_done + 1), false);
    else
        timer_->show(now, name, true);
}

void FocusHud::hush_sparkles() {
    SparkleFX* const lights = gameplay_->sparkles ? gameplay_->sparkles->fx : nullptr;
    const CrowBehavior& crow = *gameplay_->behavior;
    if (!lights)
        return;
    if (gameplay_->in_focus())
        lights->hush(crow.position() + UP * (CROW_MIDDLE_M * crow.anchor->scale().y));
    else
        lights->hush({});
}

void FocusHud::input(InputEvent&) {
    wake_up();
}

void FocusHud::wake_up() {
    untouched_s_ = 0.0;
    picture_->set_calm(false);
}

void FocusHud::save_power(double dt) {
    const bool settled = session_->phase() == CompanionSession::Phase::ACTIVE;
    picture_->set_air_calm(settled);
    // While the director is busy the count stays at 0, so the picture turns calm only after more
    // than 5 s without talk or touch.
    if (!settled || gameplay_->director->is_busy())
        wake_up();
    else if ((untouched_s_ += dt) > CALM_AFTER_S)
        picture_->set_calm(true);
}

void FocusHud::process(double dt) {
    WorldUi& ui = *gameplay_->ui;
    // Told outside an hour too, so that the bare room is withdrawn when the session ends.
    ui.tell(room_hud::BARE, bare_ && gameplay_->in_focus());
    hush_sparkles();
    const TogetherBreathe* const breath = breathing();
    gameplay_->stone_counter->widget->patient =
        gameplay_->in_focus() || (breath && breath->running() && breath->for_focus());
    if (!gameplay_->in_focus()) {
        // The next hour begins with its words shown, and the picture is released at once, whatever
        // the count had reached.
        bare_ = false;
        picture_->set_air_calm(false);
        wake_up();
        return;
    }
    save_power(dt);
    // Who falls asleep beside it wakes to a phone that has slept, too.
    keep_awake(gameplay_->companionship->left_alone_s() <= 0.0);
    const bool night = StationActs::sky(*gameplay_->world).time == "night";
    timer_->set_shade(night ? GlassClock::BY_NIGHT : GlassClock::Shade());
    show_time();
    timer_->make_way(gameplay_->director->bubble->muttered());
    hold_->set_words_shown(!bare_);
    timer_->keep_above(ui.shutter_top());
    // lay_out() reads over_buttons, so this must be set first, or the words would stand where the
    // shutter was a frame ago.
    hold_->over_buttons = ui.shutter_top();
    hold_->lay_out();
    if (bare_)
        timer_->close_strip();
    // FocusOrbit shows its picture moved aside while this is true. The timer is asked last, after
    // the strip may have been closed.
    orbit_->left_side_taken = timer_->needs_left_side();
}
