/*
 * Leads the player from the dark start through the opening of the tin into the room, as a state
 * machine stepped once a frame. entered puts up the view and waits in LOADING until the household
 * is ready; begin then chooses the long way in or the short return. set_state does what belongs to
 * entering a state, step_state moves on by time, and pointers, the director's signals and the
 * portal's callback push it on from outside. Every way ends in finish, which gives back the camera
 * and the input lease and frees the view.
 */
#include "features/entry/entry_flow.h"

#include <algorithm>
#include <cmath>

#include "core/boot_page.h"
#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "core/setting.h"
#include "core/trial_profile.h"
#include "features/crow_anim/crow_animator.h"
#include "features/entry/entry_view.h"
#include "features/entry/turned_crow.h"
#include "features/household/household.h"
#include "features/room_set/tin_box.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/device/system_info.h"
#include "platform/space/space_node.h"
#include "platform/tree/scene_tree.h"
#include "room/camera_rig.h"
#include "room/lamp_switch.h"
#include "sky/room_lights.h"
#include "sky/sky_clock.h"
#include "ui/dev_tools.h"
#include "ui/tokens.h"

namespace {

constexpr double AWAY_FOR_LONG_S = 600.0;  // then coming back is like coming anew
constexpr float SILENCE_S = 1.0f;

constexpr float SLOP_PT = 8.0f, FULL_PULL_PT = 160.0f;
constexpr float PULLED_MOST = 0.6f, PULLED_ENOUGH = 0.35f;  // of the lid's way
constexpr float LOOSE = 0.03f, AJAR = 0.45f;  // so much of the room is heard through the open lid

constexpr float BACK_OFF_M = 0.3f;  // the room first appears from so far behind the seat
constexpr float SETTLE_M = 0.25f;   // the white light fades from so far before it

constexpr Setting<bool> NEW_OPENING{"entry", "new_opening_on", true};
constexpr Setting<bool> SKIP_ONBOARDING{"onboarding", "skip", false};

// Tool, test and look development runs have nobody to open the lid, so they get neither the entry
// nor the night lights.
bool no_player() {
    const Arguments& run = arguments();
    return run.tool_run || run.has("--qa") || run.has_beginning("--lookdev");
}

// Starts fast and ends gently: half the time gives 1 - 0.125 = 0.875. Values beyond the end stay
// at 1.
float cubic_out(float t) {
    return 1.0f - std::pow(1.0f - std::clamp(t, 0.0f, 1.0f), 3.0f);
}

}  // namespace

// The switch counts only in a debug build; elsewhere the new opening is always on.
bool EntryFlow::new_opening_on() {
    return !debug_build() || NEW_OPENING.get();
}

bool EntryFlow::skip_onboarding_on() {
    return debug_build() && !Trial::active() && SKIP_ONBOARDING.get();
}

bool EntryFlow::back_turned() const {
    return crow_ && crow_->back_turned();
}

void EntryFlow::entered() {
    DevTools::register_page(
        this, "引导", [this](Column& page) { build_developer_page(page); }, 185);
    // The developer page is registered before this, so it is there even when the entry itself does
    // not run.
    if (!auto_start || no_player())
        return;
    new_opening_ = new_opening_on();
    view_ = &make<EntryView>("View", new_opening_);
    view_->pointer_moved.connect(this, &EntryFlow::hear);
    view_->retry_pressed.connect(this, &EntryFlow::try_handoff);
    active_ = true;
    now_.state = EntryState::LOADING;
    // The lease is held for the whole entry and released in finish.
    if (auto* input = parent()->find<InputCoordinator>(InputCoordinator::NODE))
        lease_ = input->acquire(this, "entry");
    view_->show(now_);
}

void EntryFlow::begin(Household& gameplay) {
    gameplay_ = &gameplay;
    DialogueDirector& director = *gameplay.director;
    // The director asks this each time, so changing allow_dialogue_ is enough to open or close the
    // talk.
    gameplay.director->entry_allows_dialogue = [this] { return allow_dialogue_; };
    director.waiting_for.connect(this, &EntryFlow::on_waiting);
    director.line_spoken.connect(this, &EntryFlow::on_line);

    if (gameplay.animator)
        gameplay.animator->clip_event.connect(
            this, [this](const std::string&, const std::string&) { stir(); });

    const GameSession& session = *gameplay.session;
    // Has to come before the events are read below: skipping writes them, and the same start then
    // takes the returning way.
    if (skip_onboarding_on() && !session.read_only &&
        !session.view("events").contains("onboarding_done"))
        skip_onboarding();
    night_lights();

    const Json& events = session.view("events");
    if (events.contains("met") || events.contains("box_opened"))
        return set_state(EntryState::RETURNING);
    // Out of sight until reveal_world, which shows it again on the long way in.
    if (Node* crow = gameplay.world->find("CrowAnchor/Crow"))
        crow->set_visible(false);
    set_state(EntryState::LAUNCH_TO_DARK);
}

// --- States ---

void EntryFlow::set_state(EntryState state) {
    // The state is set and its clock zeroed before the switch, because what it calls reads both.
    // Clearing hand_ ends any pull, so a finger still down from the state before moves nothing.
    now_.state = state;
    now_.state_s = 0.0f;
    now_.reduced_motion = gameplay_->reduce_motion();
    times_ = EntryTimes::of(now_.reduced_motion);
    hand_ = {};

    switch (state) {
        case EntryState::BOX_IDLE:
            now_.opening = 0.0f;
            break;
        case EntryState::OPENING:
            tell_tin([](TinSounds& tin) { tin.on_lid(TinSounds::Lid::OPENS); });
            break;
        case EntryState::PORTAL:
            start_portal();
            break;
        case EntryState::PUSH_IN:
            start_push();
            break;
        case EntryState::ALL_WHITE:
            reveal_world();
            break;
        case EntryState::REVEAL:
            hold_camera();
            break;
        default:
            break;
    }
    if (view_)
        view_->show(now_);
    hear_through_lid();
    // Comes last, with the view and the sound already in the new state. The talk must be allowed
    // before arrive, as the director asks for leave to speak.
    if (state == EntryState::DARK_CONVERSATION) {
        silent_s_ = 0.0f;
        allow_dialogue_ = true;
        gameplay_->director->arrive();
    }
}

void EntryFlow::process(double dt) {
    if (!active_ || suspended_)
        return;
    if (now_.state == EntryState::LOADING) {
        // Looked for again each frame until the household is initialized. The clocks begin to run
        // only in the frame after.
        auto* gameplay = parent()->find<Household>("Gameplay");
        if (gameplay && gameplay->initialized)
            begin(*gameplay);
        return;
    }
    const float step = frame_step(dt);
    now_.state_s += step;
    now_.elapsed_s += step;
    now_.since_rattle_s += step;
    step_state(step);
    // A step may have ended in finish, which gives the camera back; moving it or showing the view
    // after that would undo it.
    if (!active_)
        return;
    move_camera();
    hear_through_lid();
    if (view_)
        view_->show(now_);
}

void EntryFlow::step_state(float dt) {
    const float t = now_.state_s;
    // Used as the last act of a case, since it may change the state and restart its clock while t
    // still holds the old time.
    const auto after = [&](float seconds, EntryState next) {
        if (t >= seconds)
            set_state(next);
    };
    switch (now_.state) {
        case EntryState::LAUNCH_TO_DARK:
            now_.near = 0.0f;
            // The launch time also runs under the boot page. If it is over by the time the page
            // goes, DARK follows in that same step.
            if (boot_page_gone())
                after(times_.launch, EntryState::DARK);
            break;
        case EntryState::DARK:
            after(times_.dark, EntryState::DARK_CONVERSATION);
            break;
        case EntryState::DARK_CONVERSATION:
            // A voice that never asks for the lid must not leave the player in the dark.
            silent_s_ = nobody_speaks() ? silent_s_ + dt : 0.0f;
            // Needs one unbroken second, as any talk sets the count back to zero. It then takes
            // the same path as a director that asks for the lid.
            if (silent_s_ >= SILENCE_S)
                on_waiting("box_opened");
            break;
        case EntryState::APPEARING:
            now_.near = now_.reduced_motion ? 1.0f : cubic_out(t / times_.coming);
            after(times_.appearing, EntryState::BOX_IDLE);
            break;
        case EntryState::BOX_IDLE:
            now_.near = 1.0f;
            break;
        case EntryState::SNAP_BACK:
            // Falls evenly from where the finger left it: let go at 0.3, the lid is at 0.15 after
            // half the time.
            now_.opening = let_go_at_ * (1.0f - std::min(1.0f, t / times_.snap_back));
            // The shutting is heard only if the lid had come loose. It sounds once, because the
            // next line leaves the state on the same condition.
            if (t >= times_.snap_back && let_go_at_ > LOOSE)
                tell_tin([](TinSounds& tin) { tin.on_lid(TinSounds::Lid::SHUTS); });
            after(times_.snap_back, EntryState::BOX_IDLE);
            break;
        case EntryState::OPENING:
            // Goes on from where the finger let go, so the lid does not jump: from 0.4, half the
            // time gives 0.4 + 0.6 * 0.875 = 0.925.
            now_.opening = lerp(let_go_at_, 1.0f, cubic_out(t / times_.opening));
            after(times_.opening, new_opening_ ? EntryState::PORTAL : EntryState::LIGHT_FILL);
            break;
        case EntryState::PUSH_IN:
            if (t >= times_.push)
                try_handoff();
            break;
        case EntryState::LIGHT_FILL:
            after(times_.fill, EntryState::ALL_WHITE);
            break;
        case EntryState::ALL_WHITE:
            after(times_.white, EntryState::REVEAL);
            break;
        case EntryState::REVEAL:
            if (t >= times_.reveal) {
                // Puts the camera exactly into the seat and lets the rig move it again before the
                // pause begins.
                release_camera();
                set_state(EntryState::GREETING_PAUSE);
            }
            break;
        case EntryState::GREETING_PAUSE:
            if (t >= times_.greeting)
                try_handoff();
            break;
        case EntryState::RETURNING:
            if (boot_page_gone())
                finish_return();
            break;
        default:
            break;
    }
}

bool EntryFlow::boot_page_gone() const {
    return tree()->group(BootPage::GROUP).empty();
}

bool EntryFlow::nobody_speaks() const {
    const RoomDirector& director = *gameplay_->director;
    // A moment still in the queue counts as speech to come, so the silence is not measured between
    // two of them.
    return !director.is_busy() && director.queued_moment.empty();
}

void EntryFlow::on_waiting(const std::string& event) {
    // Once the tin appears the state is no longer dark, so a second request for the lid does
    // nothing.
    if (!in_the_dark() || event != "box_opened")
        return;
    // No line may begin from here on; set_state allows talk again only on entering the dark
    // conversation.
    allow_dialogue_ = false;
    set_state(EntryState::APPEARING);
}

void EntryFlow::on_line(const std::string&, bool) {
    if (!in_the_dark())
        return;
    now_.since_rattle_s = 0.0f;
    tell_tin([](TinSounds& tin) { tin.on_shake(0.3f); });
}

// One hears its wings and feet in there, and sees that it is the tin.
void EntryFlow::stir() {
    constexpr float LESS = 0.3f;  // of a rattle is over already
    // Moves a long finished rattle back to 0.3 s, so that its tail is seen. One that is only 0.1 s
    // old is left alone. The comparison relies on the order of the states.
    if (active_ && now_.state < EntryState::OPENING)
        now_.since_rattle_s = std::min(now_.since_rattle_s, LESS);
}

void EntryFlow::notice(Notice what) {
    if (what == Notice::paused) {
        left_at_ = Clock::unix_time();
        // Only a running entry is suspended; process and hear then do nothing until the app is
        // back.
        suspended_ = active_;
        hand_ = {};
    } else if (what == Notice::resumed) {
        // A negative left_at_ means that no pause was noted, so a resume without one does not
        // touch the lights.
        if (left_at_ >= 0.0 && Clock::unix_time() - left_at_ >= AWAY_FOR_LONG_S)
            night_lights();
        left_at_ = -1.0;
        if (active_ && suspended_) {
            suspended_ = false;
            resume();
        }
    }
}

void EntryFlow::resume() {
    switch (now_.state) {
        case EntryState::DARK:
            // Entering the same state again starts its clock afresh, so the dark lasts its full
            // time after coming back.
            set_state(EntryState::DARK);
            break;
        case EntryState::APPEARING:
        case EntryState::SNAP_BACK:
            // A half done movement is not continued; the tin simply stands there closed and ready.
            set_state(EntryState::BOX_IDLE);
            break;
        case EntryState::BOX_IDLE:
            set_state(EntryState::BOX_IDLE);
            break;
        // The lid's movement is lost; light takes its place.
        case EntryState::OPENING:
            set_state(EntryState::ALL_WHITE);
            break;
        case EntryState::LIGHT_FILL:
        case EntryState::ALL_WHITE:
        case EntryState::REVEAL:
        case EntryState::GREETING_PAUSE:
            // Some of these states have revealed the world already and LIGHT_FILL has not. Both
            // calls bear repetition, so all four can share this way to the handoff.
            release_camera();
            reveal_world();
            try_handoff();
            break;
        case EntryState::RETURNING:
            finish_return();
            break;
        // The other states simply go on: process did not count time while suspended, so state_s is
        // where it was.
        default:
            break;
    }
}

// --- The lid ---

void EntryFlow::hear(const Pointer& pointer) {
    if (!active_ || suspended_)
        return;
    if (now_.state == EntryState::RETURNING) {
        // A touch ends the wait for the boot page early.
        if (pointer.phase == Pointer::Phase::PRESS)
            finish_return();
        return;
    }
    if (now_.state != EntryState::BOX_IDLE)
        return;
    if (pointer.phase == Pointer::Phase::PRESS)
        return press(pointer);
    // Only the finger that began on the lid may move it or let it go; others are ignored until
    // then.
    if (!hand_.on || pointer.finger != hand_.finger)
        return;
    // What is neither a press nor a move ends the pull, and a cancelled one can never open the
    // lid.
    if (pointer.phase == Pointer::Phase::MOVE)
        pull(pointer.point);
    else
        let_go(pointer.phase == Pointer::Phase::CANCEL);
}

void EntryFlow::press(const Pointer& pointer) {
    const Vec2 screen = tree()->content_size();
    const Rect lid{screen * Vec2{0.2f, 0.25f}, screen * Vec2{0.6f, 0.5f}};
    const bool main_button = pointer.finger >= Pointer::MOUSE;
    // The first finger down keeps the lid; a second press does not take it over.
    if (!hand_.on && main_button && lid.contains(pointer.point))
        hand_ = {true, false, pointer.finger, pointer.point};
}

void EntryFlow::pull(Vec2 to) {
    // Once past the slop it stays a pull, even if the finger returns to where it began. That is
    // how let_go tells it from a tap.
    hand_.pulls = hand_.pulls || (to - hand_.from).length() > Tokens::pt(*this, SLOP_PT);
    if (!hand_.pulls)
        return;
    // Only the way upward counts: 40 of the 160 points give 0.25, a pull downward gives 0, and
    // from 96 points on it stays at 0.6.
    const float before = std::exchange(
        now_.opening,
        std::clamp((hand_.from.y - to.y) / Tokens::pt(*this, FULL_PULL_PT), 0.0f, PULLED_MOST));
    // Sounds on the way up across the threshold, not in every frame above it. A lid lowered and
    // raised again is heard again.
    if (before <= LOOSE && now_.opening > LOOSE)
        tell_tin([](TinSounds& tin) { tin.on_lid(TinSounds::Lid::LOOSENS); });
    view_->show(now_);
}

void EntryFlow::let_go(bool cancelled) {
    // A tap opens the lid at once. A pull has to reach 0.35, which is 56 points, or the lid falls
    // back.
    const bool opens = !cancelled && (!hand_.pulls || now_.opening >= PULLED_ENOUGH);
    // Both following states start their movement from this value.
    let_go_at_ = now_.opening;
    set_state(opens ? EntryState::OPENING : EntryState::SNAP_BACK);
}

// --- The way in ---

void EntryFlow::reveal_world() {
    // Can be called more than once in an entry: the lights are only ever switched on here, never
    // off.
    turn_lights_on();
    if (Node* crow = gameplay_->world->find("CrowAnchor/Crow"))
        crow->set_visible(true);
    if (gameplay_->animator)
        gameplay_->animator->play("look_around");
}

void EntryFlow::start_portal() {
    // The order matters: the world is lit, the seat is noted while the camera is still in it, and
    // the camera is moved back before the portal shows the room.
    reveal_world();
    hold_camera();
    turn_crow_away();
    move_camera();
    view_->open_portal(times_.portal, [this] {
        // The portal may finish after the entry has moved on or ended; then the callback must not
        // start the push.
        if (active_ && now_.state == EntryState::PORTAL)
            set_state(EntryState::PUSH_IN);
    });
}

void EntryFlow::turn_crow_away() {
    if (!gameplay_->animator)
        return;
    // Made once and used again, since both the portal and the return can turn the crow.
    if (!crow_)
        crow_ = &make<TurnedCrow>("TurnedCrow", *gameplay_->world, *gameplay_->animator,
                                  *gameplay_->director);
    crow_->turn_away();
}

// The app may have been closed while it practised what one says to a visitor: it still does.
bool EntryFlow::not_seen_yet() const {
    const GameSession& session = *gameplay_->session;
    const Json& events = session.view("events");
    const Json& talk = session.view("dialogue");
    // Any one of these marks is proof that the meeting has happened, and then the crow is not
    // turned away again.
    return new_opening_ && !events.contains("crow_caught") && !events.contains("onboarding_done") &&
           !talk["seen_topics"].contains("onb_meet");
}

// The camera that follows the crow takes over where there is one.
void EntryFlow::start_push() {
    CrowCamera* camera = gameplay_->interactions ? gameplay_->interactions->camera.get() : nullptr;
    // Without that camera the held one stays in use, and move_camera does the push by itself.
    if (!camera)
        return;
    if (auto* rig = gameplay_->rig)
        rig->hold_pose = false;
    // Cleared without restoring the seat: a later release_camera then does nothing and cannot pull
    // the picture back from the following camera.
    camera_held_ = false;
    // A longer push glides more slowly: 2 s would give 1 / 0.9, about 1.1. The lower bound keeps a
    // push of zero from dividing by zero.
    camera->glide_rate = 1.0f / std::max(0.1f, 0.45f * times_.push);
    camera->start_follow();
}

void EntryFlow::try_handoff() {
    if (!active_ || !gameplay_)
        return;
    // If the entry cannot be completed it stays active in SAVE_FAILED, which no timer leaves. The
    // view's retry signal leads back into this method.
    if (!gameplay_->complete_box_entry())
        return set_state(EntryState::SAVE_FAILED);
    if (crow_)
        crow_->be_found();
    finish();
}

void EntryFlow::finish() {
    release_camera();
    active_ = allow_dialogue_ = false;
    // Set directly, since set_state would show the view once more just before it goes.
    now_.state = EntryState::HANDED_TO_DIALOGUE;
    hear_through_lid();
    // The lease is zeroed as it is released, so the number kept here cannot be used again.
    if (auto* input = parent()->find<InputCoordinator>(InputCoordinator::NODE))
        input->release(std::exchange(lease_, 0));
    if (EntryView* view = view_.get()) {
        view->set_visible(false);
        // Freed later and not at once, because finish can be running inside one of the view's own
        // signals.
        view->free_later();
    }
}

void EntryFlow::finish_return() {
    // Asked before the arrival starts, and the answer is kept: what happens in between may change
    // the events it depends on.
    const bool turned = not_seen_yet();
    if (turned)
        turn_crow_away();
    finish();
    gameplay_->start_arrival();
    if (turned && crow_)
        crow_->be_found();
}

// --- The room's camera ---

void EntryFlow::hold_camera() {
    auto* rig = gameplay_->rig;
    // A second call must not note a seat that has already been moved by move_camera.
    if (!rig || !rig->camera || camera_held_)
        return;
    // The rig is brought to its present pose first, so that the seat noted is where the player
    // will really sit.
    rig->apply_pose(1.0f);
    seat_ = rig->camera->transform();
    seat_fov_ = rig->camera->fov_deg;
    rig->hold_pose = camera_held_ = true;
}

void EntryFlow::release_camera() {
    auto* rig = gameplay_ ? gameplay_->rig : nullptr;
    // Several ways out call this; only the first after hold_camera restores the seat, the rest do
    // nothing.
    if (!rig || !std::exchange(camera_held_, false))
        return;
    rig->camera->set_transform(seat_);
    rig->camera->fov_deg = seat_fov_;
    rig->hold_pose = false;
}

// It comes to rest in the player's seat.
void EntryFlow::move_camera() {
    // With reduced motion the camera simply stays in the seat.
    if (!camera_held_ || now_.reduced_motion)
        return;
    // Metres ahead of the seat, negative behind it. Halfway through the push it is -0.15, halfway
    // through the reveal 0.125, and both end at 0.
    float forward = 0.0f;
    if (now_.state == EntryState::REVEAL)
        forward = SETTLE_M * (1.0f - std::min(1.0f, now_.state_s / times_.reveal));
    else if (now_.state == EntryState::PORTAL)
        forward = -BACK_OFF_M;
    else if (now_.state == EntryState::PUSH_IN)
        forward = -BACK_OFF_M * (1.0f - smoothstep(0.0f, times_.push, now_.state_s));
    auto* rig = gameplay_->rig;
    // Always measured from the noted seat and not from the last frame, so no error adds up.
    rig->camera->set_transform({seat_.basis, seat_.origin - seat_.basis.z * forward});
}

// --- What is heard of it ---

void EntryFlow::tell_tin(const std::function<void(TinSounds&)>& what) const {
    tree()->tell<TinSounds>("tin_audio", what);
}

// The ear goes through the tin with the eye.
void EntryFlow::hear_through_lid() {
    // How much of the room is heard, from 0 to 1. A lid at 0.6 gives 0.27 and a fully open one
    // 0.45, which is where the portal and the white light take over, so there is no jump.
    float inside = 1.0f;
    if (now_.state == EntryState::PORTAL)
        inside = lerp(AJAR, 1.0f, smoothstep(0.0f, times_.portal, now_.state_s));
    else if (now_.state == EntryState::LIGHT_FILL)
        inside = lerp(AJAR, 1.0f, smoothstep(0.0f, times_.fill, now_.state_s));
    else if (now_.state < EntryState::PORTAL)
        inside = AJAR * now_.opening;
    tell_tin([inside](TinSounds& tin) { tin.listen_from(inside); });
}

// --- Light ---

void EntryFlow::night_lights() {
    if (!gameplay_ || no_player())
        return;
    const auto* sky = gameplay_->world->find<SkyClock>("SkyClock");
    // Without a sky clock it counts as day, and the lights are left alone.
    const DayPhase now = sky ? sky->state().time : DayPhase::DAY;
    if (now != DayPhase::DAY && now != DayPhase::DUSK)
        turn_lights_on();
}

void EntryFlow::turn_lights_on() {
    auto* lamp = gameplay_->world->find<LampSwitch>("Lamp/Controller");
    // Both switches can only toggle, so each is asked first; otherwise a light that is on would go
    // out.
    if (lamp && !lamp->is_on)
        lamp->toggle();
    auto* lights = gameplay_->world->find<RoomLights>("LightingRig/RoomLights");
    if (lights && !lights->is_on())
        lights->toggle();
}

// --- For developers ---

void EntryFlow::skip_onboarding() {
    constexpr const char* TOPICS[]{"onb_meet",      "s_onb_2", "s_onb_3",
                                   "s_onb_sparkle", "s_onb_4", "s_onb_5"};
    GameSession& session = *gameplay_->session;
    const std::int64_t now = session.clock.now_unix();
    Json events = session.section("events");
    for (const char* event : {"met", "box_opened", "onboarding_done"}) {
        // Events that are already there keep their time.
        if (!events.contains(event))
            events.set(event, Json::object({{"at", now}}));
    }
    Json talk = session.section("dialogue");
    const Json& topics = gameplay_->director->content->topics;
    for (const char* topic : TOPICS) {
        if (talk["seen_topics"].contains(topic))
            continue;
        // Written as if each topic had been seen once, in the version the content has now, or 1 if
        // it names none.
        talk.edit("seen_topics")
            .set(topic, Json::object({{"count", 1},
                                      {"first_at", now},
                                      {"last_at", now},
                                      {"version", topics[topic]["version"].to_int(1)}}));
    }
    Json identity = session.section("identity");
    // A name the player has given is kept; only an empty one is filled.
    if (identity["player_name"].to_text().empty())
        identity.set("player_name", "朋友");
    // All three sections go in together, so a save does not end up with the events done and the
    // talk unseen.
    session.commit_sections({{"events", events}, {"dialogue", talk}, {"identity", identity}});
}

void EntryFlow::build_developer_page(Column& page) {
    DevTools::add_switch(page, "跳过新手引导（开着时，没走过引导的存档直接进房间）",
                         SKIP_ONBOARDING);
    DevTools::add_switch(page, "新开场：暗桌面、穿膜进房间、镜头推近（关着是白光；下次开场生效）",
                         NEW_OPENING);
}
