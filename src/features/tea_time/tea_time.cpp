/*
 * Leads one tea at a time through a row of phases. start() checks and resets, go() enters a phase
 * and gives the crow its task, process() watches for the end of that task, and finish() returns to
 * idle. Pours, sips and leaving come back from the stage as signals; cups_ keeps the fullest level
 * of each cup, and early_ hurries the phases that remain. A SOLO tea takes the same path without a
 * table, its pours driven by a clock. bind() must come first, since it makes the crow, stage and
 * invitation that are used unchecked later.
 */
#include "features/tea_time/tea_time.h"

#include <algorithm>
#include <utility>

#include "core/input_coordinator.h"
#include "core/setting.h"
#include "features/audio/tea_audio.h"
#include "features/companionship/companion_session.h"
#include "features/crow/crow_behavior.h"
#include "features/household/household.h"
#include "features/shop/shop_service.h"
#include "features/talk_scenes/room_director.h"
#include "features/tea/tea_session.h"
#include "features/tea_time/quiet_cup.h"
#include "features/tea_time/tea_crow.h"
#include "features/tea_time/tea_invitation.h"
#include "features/tea_time/tea_time_stage.h"
#include "features/touch/world_interactions.h"
#include "platform/base/frame_step.h"
#include "platform/base/log.h"
#include "platform/device/files.h"
#include "platform/device/folders.h"
#include "platform/space/camera.h"
#include "room/camera_rig.h"
#include "room/inspection.h"
#include "ui/dev_tools.h"
#include "ui/tokens.h"

namespace {

constexpr const char *POT = "shop_teapot_01", *TRAY = "tea_tray_01";
constexpr const char *REQUEST = "tea_time", *CUE = "tea_together", *DONE = "tea_done";
constexpr Setting<std::string_view> SEASON{"tea_time", "season", ""};  // "": by the date
constexpr Setting<bool> TAP_STARTS{"activities", "tap_starts", false};
constexpr Setting<bool> END_PLAYS_OUT{"activities", "end_plays_out", false};
constexpr Setting<bool> DRINK_TO_EMPTY{"tea", "drink_to_empty", true};
constexpr const char* FLOWER_MARK = "tea_flower_";
constexpr float POT_HIT = 48.0f;  // points
constexpr float FULL = 0.99f;
constexpr float CROW_SIPS_EVERY_S = 7.0f, SIPS_ALONG_S = 4.0f, LEAST_SIP_S = 2.6f, BREATH_S = 3.6f,
                KNOCK_S = 1.2f;
constexpr float WAITS_S = 12.0f;  // with an empty cup for a player who does not drink
constexpr float FIRST_HINT_S = 5.0f, HINTS_EVERY_S = 9.0f;  // how one drinks
constexpr float SILENCE_S = 0.3f;                           // then a pour is over
// Seconds that a pour of the crow alone takes, in the order of cups_: the player's cup, then its
// own.
constexpr float ALONE_S[2]{3.0f, 2.0f};
// The crow's limit has to lie above the 0.1 that TeaTimeStage::crow_sip() leaves in its cup, or
// that cup would never count as empty.
constexpr float CROW_EMPTY = 0.15f, EMPTY = 0.05f, EMPTY_WITH_REST = 0.3f;

// go() looks these up by the number of the phase, so they keep the order of the enum.
constexpr const char* PHASES[]{"idle", "fetch", "lid",     "serve", "flowers", "pour",
                               "play", "sip",   "breathe", "after", "wrap"};

Json at(std::int64_t now) {
    return Json::object({{"at", now}});
}

}  // namespace

void TeaTime::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    constexpr const char* CONFIG = "features/tea_time/tea_config.json";  // may be there
    if (Files().exists(data_path(CONFIG)))
        config = TeaConfig::read(read_data(CONFIG));
    // The shop's rules can add the need for a pot, but not take away one that the config asks for.
    config.needs_pot |= ShopService::real_rules();
    crow = &add(std::make_unique<TeaCrow>());
    crow->tuning.nudge_every_s = config.pour_nudge_s;
    crow->tuning.come_cap_s = config.step_timeout_s;
    crow->bind(gameplay);
    // With nothing to build a table from, the stage's begin() refuses. Still stage and quiet_cup
    // exist from here on, and a SOLO tea can run.
    furnish({});
    invitation = &add(std::make_unique<TeaInvitation>(gameplay, *this));

    RoomDirector& director = *gameplay.director;
    // The list belongs to the director and may hold the cue already; it is not entered twice.
    if (!std::ranges::count(director.supported_cues, CUE))
        director.supported_cues.emplace_back(CUE);
    director.request_made.connect(this, [this](const std::string& request) {
        if (request == REQUEST)
            start(Source::CROW);
    });
    director.cue_requested.connect(this, [this](const std::string& cue) {
        // The talk waits for the end of a tea that cannot begin, too.
        if (cue == CUE && !start(Source::FIRST))
            defer([this] { gameplay_->director->report_scene_event(DONE); });
    });

    for (const char* thing : {POT, TRAY})
        gameplay.inspection->answer_for(thing, *this, {.tool = this});

    const auto name = [this] {
        const std::string sign = season().sign;
        return "茶·季节：" + (TeaSeason::find(SEASON.get()) ? sign : "按日期（" + sign + "）");
    };
    if (Button* button = DevTools::register_button(this, "茶·季节", {}, 200)) {
        button->set_text(name());
        button->pressed.connect(this, [button, name] {
            const TeaSeason* now = TeaSeason::find(SEASON.get());
            // find() points into ALL, so one step on is the next season. The round goes from the
            // date to spring, through to winter, and past the end back to "", the date.
            const TeaSeason* next = now ? now + 1 : TeaSeason::ALL.begin();
            SEASON.set(next == TeaSeason::ALL.end() ? "" : next->id);
            button->set_text(name());
        });
    }
}

void TeaTime::furnish(TeaThings things) {
    // A later call replaces both nodes. The signals are connected anew below because they belong
    // to the stage that goes.
    if (stage) {
        stage->free_later();
        quiet_cup->free_later();
    }
    // things.cup has to be read before things is moved into the stage on the next line.
    quiet_cup = &add(std::make_unique<QuietCup>(*gameplay_, things.cup));
    stage = &add(std::make_unique<TeaTimeStage>(*gameplay_, std::move(things)));
    stage->poured.connect(this, &TeaTime::on_poured);
    stage->sip_start.connect(this, &TeaTime::begin_sip);
    stage->sip_end.connect(this, &TeaTime::end_sip);
    stage->left.connect(this, &TeaTime::player_leaves);
    // With a table the end is reported here, once the view is back in the room. finish() reports
    // it itself when no table is up.
    stage->closed.connect(this, [this] { gameplay_->director->report_scene_event(DONE); });
    gameplay_->interactions->quiet_cup = quiet_cup;
}

// ---- may it begin?

bool TeaTime::learned() const {
    return gameplay_->session->view("events").contains("tea_learned");
}

SpaceNode* TeaTime::pot() const {
    auto* found = gameplay_->world->find_below<SpaceNode>(POT);
    return found && found->visible_in_tree() ? found : nullptr;
}

bool TeaTime::tea_possible() const {
    // Where a pot is needed, seeing it is enough, even for a player who never had tea. Otherwise
    // tea must have been learned.
    return config.needs_pot ? pot() != nullptr : learned();
}

bool TeaTime::can_run(Source source) const {
    const WorldInteractions& touches = *gameplay_->interactions;
    // FIRST is let past a busy director because the talk that gave the cue is itself what keeps it
    // busy. Any other source has to wait until the talk is over.
    return !gameplay_->behavior->is_now(CrowNow::PLACING) &&
           InputCoordinator::room_is_free(*gameplay_->world) &&
           !(touches.play && touches.play->active()) &&
           (source == Source::FIRST || !gameplay_->director->is_busy()) && !gameplay_->in_focus() &&
           !(touches.carry && touches.carry->active()) && !crow_is_needed();
}

// A crow that only watches something, or listens to a record, comes to tea.
bool TeaTime::crow_is_needed() const {
    using Kind = CrowBehavior::Kind;
    const CrowBehavior& bird = *gameplay_->behavior;
    return bird.held_by_other(TeaCrow::CLAIM, Kind::STAGED) ||
           bird.held_by_other(TeaCrow::CLAIM, Kind::MOVE);
}

bool TeaTime::tea_ready() const {
    return !active() && tea_possible() && can_run();
}

// The page that asks still lies over the room, and goes before tea begins.
bool TeaTime::can_start() const {
    return !active() && (!config.needs_pot || pot()) && !crow_is_needed();
}

const TeaSeason& TeaTime::season() const {
    // An id that no season bears counts like "": the date decides.
    const TeaSeason* fixed = TeaSeason::find(SEASON.get());
    return fixed ? *fixed : TeaSeason::of_month(gameplay_->session->clock.local_datetime().month);
}

bool TeaTime::tap(Vec2 point) {
    const auto* rig = gameplay_->rig;
    if (!TAP_STARTS.get() || !tea_ready() || !pot() || !rig)
        return false;
    const Vec3 place = pot()->global_position() + UP * 0.06f;
    // A point behind the camera can be projected onto the screen as well, so that is ruled out
    // before the distance is measured. start() stands last: the tap succeeds only if tea has
    // really begun.
    return !rig->camera->behind(place) &&
           distance(rig->camera->project(place), point) <= Tokens::pt(*this, POT_HIT) &&
           start(Source::USER);
}

// ---- it begins and ends

bool TeaTime::start(Source source) {
    // All that can refuse stands before the first change to this tea's state, so a failed start
    // leaves a later one nothing to clean up.
    if (active() || gameplay_->session->read_only || !can_run(source) ||
        (config.needs_pot && !pot()))
        return false;
    const bool alone = source == Source::SOLO;
    // Taken before stage->begin(), which hides this pot: pot() looks for a visible one and would
    // then give null.
    SpaceNode* const room_pot = pot();
    // Without cups nobody could ever pour, and the crow would wait for ever.
    if (!alone && !stage->begin({room_pot, season().id, crow})) {
        log_warning("tea_time: there is no tea set");
        return false;
    }
    invitation->clear_call();
    if (CrowCamera* camera = gameplay_->interactions->camera.get(); camera && camera->following())
        camera->exit_follow();
    source_ = source;
    early_ = player_sips_ = talks_ = false;
    cups_[0] = cups_[1] = {};
    alone_left_s_ = last_sip_s_ = quiet_from_s_ = 0.0f;
    hint_at_s_ = FIRST_HINT_S;
    flowers_ = 0;
    crow->begin(alone ? nullptr : stage, room_pot);
    if (alone) {
        // A SOLO tea has no table whose signals could be heard, so the sounds are bound to the
        // idle no_session_ and to the crow. finish() frees them.
        heard_ = &make<TeaAudio>("TeaAudio");
        heard_->bind(no_session_, gameplay_->modules, crow);
    }
    if (source == Source::USER)
        say("tea_user_start");
    // Comes last because go() emits phase_changed, and whoever hears it may ask for anything that
    // was reset above.
    go(Phase::FETCH);
    return true;
}

void TeaTime::finish() {
    if (!active())
        return;
    // Idle comes first: if the stage, the crow or a listener calls back into finish() or
    // end_now(), active() is already false and nothing is done twice.
    phase_ = Phase::IDLE;
    stage->end();
    crow->finish();
    if (heard_)
        std::exchange(heard_, {})->free_later();
    // What the crow drinks alone does not count as tea for the player, so the profile stays as it
    // was.
    if (source_ != Source::SOLO)
        record(source_);
    phase_changed.emit(PHASES[0]);
    finished.emit(source_, early_);
    // A talk that has waited goes on when the camera is back: both would pull at it.
    if (!stage->active())
        defer([this] { gameplay_->director->report_scene_event(DONE); });
}

void TeaTime::end_now() {
    if (!active())
        return;
    stop_last_talk();
    // Set before finish(), which hands it to the listeners. Sitting together in AFTER is the
    // regular end; leaving from there cuts nothing short.
    early_ = phase_ != Phase::AFTER;
    finish();
    crow->go_home();
}

void TeaTime::abort() {
    // Unlike end_now() it neither sends the crow home nor closes the last talk.
    early_ = true;
    finish();
}

// Also a tea that the crow has alone.
void TeaTime::leave() {
    // With a table the way leads through the stage's signal left to player_leaves(), where the tea
    // may still play out. Without one there is nothing to play out, and it ends at once.
    if (stage->active())
        stage->leave_by_user();
    else
        end_now();
}

void TeaTime::player_leaves() {
    if (!active())
        return;
    if (!END_PLAYS_OUT.get())
        return end_now();
    stop_last_talk();
    if (phase_ == Phase::AFTER)
        return go(Phase::WRAP);
    if (phase_ == Phase::BREATHE || phase_ == Phase::WRAP)
        return;
    early_ = true;
    // Leans on the order of the enum. Leaving at LID, say, jumps to POUR, where step_pour() fills
    // both cups at once; PLAY passes directly, SIP takes 2.6 s, BREATHE 3.6 s and WRAP 2 s by
    // default, so the tea is over after some 8 s.
    if (phase_ < Phase::POUR)
        go(Phase::POUR);
}

void TeaTime::record(Source source) {
    GameSession& session = *gameplay_->session;
    if (session.read_only)
        return;
    Json profile = session.snapshot();
    const std::int64_t now = gameplay_->director->runner->context().now;
    // The first date is kept: later teas change the log below, but not this mark.
    if (!profile["events"].contains("tea_learned"))
        profile.edit("events").set("tea_learned", at(now));
    Json& log = profile.edit("dialogue").edit("activity_log");
    // Read before set() replaces the whole entry, count included. A tea that began from a talk is
    // logged as the crow's.
    const std::int64_t count = log["tea_time"]["count"].to_int() + 1;
    log.set("tea_time",
            Json::object(
                {{"at", now}, {"by", source == Source::USER ? "user" : "crow"}, {"count", count}}));
    session.commit_snapshot(profile);
}

// ---- stages

void TeaTime::go(Phase next) {
    phase_ = next;
    // The clock starts anew before anybody hears of the phase. The crow gets its order once,
    // below; process() then just looks whether it is done.
    phase_s_ = 0.0f;
    phase_changed.emit(PHASES[static_cast<int>(next)]);
    if (phase_ != next)  // whoever heard it has ended the tea
        return;
    switch (next) {
        case Phase::FETCH:
            return crow->go_to_table();
        case Phase::LID:
            return crow->go_and_knock();
        case Phase::SERVE:
            return crow->go_and_serve();
        case Phase::FLOWERS:
            return drop_flower();
        case Phase::POUR:
            return crow->begin_waiting();
        case Phase::PLAY:
            return crow->rejoice(source_ != Source::SOLO);
        case Phase::SIP:
            return crow->sip(player_sips_);
        case Phase::BREATHE:
            stage->hide_hint();  // there is nothing left to drink
            return crow->breathe_out();
        case Phase::AFTER:
            talk_due_ = true;
            return crow->begin_rest();
        default:
            return;
    }
}

void TeaTime::process(double dt) {
    if (!active())
        return;
    const float step = frame_step(dt);
    phase_s_ += step;
    // Stands before the switch, so that a pour that has fallen silent is closed before
    // pour_alone() asks whether one still runs.
    watch_pours(step);
    crow->step(step);
    const bool alone = source_ == Source::SOLO;
    switch (phase_) {
        case Phase::FETCH:
            if (!crow->has_errand())
                go(Phase::LID);
            break;
        case Phase::LID:
            // The clock is held at zero while the crow is busy, so the 1.2 s of the knock count
            // from the moment it is done.
            if (crow->has_errand() || crow->underway())  // it also turns to the pot first
                phase_s_ = 0.0f;
            else if (phase_s_ > KNOCK_S)
                go(Phase::SERVE);
            break;
        case Phase::SERVE:
            if (!crow->has_errand())
                go(Phase::FLOWERS);
            break;
        case Phase::FLOWERS:
            step_flowers();
            break;
        case Phase::POUR:
            if (alone)
                pour_alone(step);
            step_pour();
            break;
        case Phase::PLAY:
            // A sip that began in PLAY has already led to SIP. One that began in POUR, before the
            // crow had any tea, still runs here, and PLAY waits until end_sip() moves on.
            if (early_ || (phase_s_ >= (alone ? 1.0f : config.play_idle_s) && !player_sips_))
                go(Phase::SIP);
            break;
        case Phase::SIP:
            step_sip();
            break;
        case Phase::BREATHE:
            if (phase_s_ > BREATH_S)  // nobody sits on with the crow who has already left
                go(alone || early_ ? Phase::WRAP : Phase::AFTER);
            break;
        case Phase::AFTER: {
            // The exchange is reached only when the errand is over, so the talk stays due until
            // then and begins once.
            if (!crow->has_errand() && std::exchange(talk_due_, false))
                begin_last_talk();
            // A talk that only waits for the end of the tea needs nobody to stand up.
            const RoomDirector& director = *gameplay_->director;
            crow->rest(director.is_busy() && !director.waits_for(DONE));
            break;
        }
        case Phase::WRAP:
            if (phase_s_ >= config.wrap_s)
                finish();
            break;
        case Phase::IDLE:
            break;
    }
}

// ---- flowers

void TeaTime::step_flowers() {
    // The first flower falls on entering the phase, the others one step apart. With 1.1 s and
    // three flowers they fall at about 0, 1.1 and 2.2 s, and pouring begins at 3.3 s.
    if (phase_s_ < config.flower_each_s)
        return;
    // One more than the player gets in drop_flower(), so that the last is the crow's. Both numbers
    // have to change together.
    const int all = season().flower == std::string_view("osmanthus") ? 2 : 3;
    if (flowers_ >= all)
        return go(Phase::POUR);
    phase_s_ = 0.0f;
    drop_flower();
}

void TeaTime::drop_flower() {
    const std::string flower = season().flower;
    if (flowers_++ == 0)
        mark_season(flower);
    const bool alone = source_ == Source::SOLO;
    if (!alone)
        stage->put_flower(flower);
    // flowers_ already counts this flower: of three, 1 and 2 go to the player and 3 to the crow.
    // TeaTimeStage::put_flower() splits them by the same rule, or the signal would name a
    // different cup from the one the flower falls into.
    const int for_player = flower == "osmanthus" ? 1 : 2;
    const TeaCup cup = flowers_ <= for_player ? TeaCup::PLAYER : TeaCup::CROW;
    // The signal waits until the flower has landed. Alone there is none to be seen, and with
    // reduced motion it does not fall, so nothing is waited for.
    after(alone || gameplay_->reduce_motion() ? 0.0 : CupTea::FLOWER_FALLS_S,
          [this, cup] { crow->flower_drop.emit(cup); });
}

// The crow has a word for each new flower but the very first.
void TeaTime::mark_season(const std::string& flower) {
    GameSession& session = *gameplay_->session;
    Json profile = session.snapshot();
    const std::string mark = FLOWER_MARK + flower;
    if (session.read_only || profile["events"].contains(mark))
        return;
    // Asked before the new mark is set, which would otherwise be found itself, and no flower would
    // be the first.
    const bool first = std::ranges::none_of(profile["events"].entries(), [](const auto& event) {
        return event.key.starts_with(FLOWER_MARK);
    });
    profile.edit("events").set(mark, at(gameplay_->director->runner->context().now));
    session.commit_snapshot(profile);
    if (!first)
        say(std::string("tea_new_season_") + season().id);
}

// ---- pouring

bool TeaTime::cups_full() const {
    // The levels do not sink while somebody drinks, so a cup that was full once still counts as
    // full after a sip.
    return cups_[0].level >= FULL && cups_[1].level >= FULL;
}

void TeaTime::step_pour() {
    // The stage takes 0.3 s to show the tea rising, but the level is reported as full at once, so
    // the phase changes in this same frame.
    if (early_) {
        for (const TeaCup cup : {TeaCup::PLAYER, TeaCup::CROW}) {
            if (level(cup) >= FULL)
                continue;
            stage->fill_cup(cup, 0.3f);
            on_poured(cup, 1.0f);
        }
    }
    if (cups_full())
        go(Phase::PLAY);
    else if (source_ != Source::SOLO)
        crow->wait_for_tea(stage->pot_held() || pouring());
}

void TeaTime::on_poured(TeaCup which, float level) {
    if (!active())
        return;
    Cup& cup = cups_[which == TeaCup::CROW];
    const float before = cup.level;
    // The level can only rise within a tea; drinking shows in stage->fill() instead. start() sets
    // it back to zero.
    cup.level = std::max(before, std::clamp(level, 0.0f, 1.0f));
    cup.silent_s = 0.0f;
    cup.pouring |= level > before;
    // Lets through just the step that crosses the limit: from 0.97 to 0.99 the cup is announced,
    // from 0.99 to 1 no more. So each cup is announced once a tea.
    if (before >= FULL || cup.level < FULL)
        return;
    if (which == TeaCup::PLAYER)
        gameplay_->director->report_scene_event("tea_poured");
    else
        say("tea_given");
}

void TeaTime::watch_pours(float dt) {
    for (Cup& cup : cups_) {
        // A pour sends no word when it ends. Each on_poured() sets this back to zero, and more
        // than 0.3 s without one means that the pot is no longer pouring.
        cup.silent_s += dt;
        if (!cup.pouring || cup.silent_s <= SILENCE_S)
            continue;
        cup.pouring = false;
        if (source_ == Source::SOLO)
            crow->set_pot_down();
    }
}

// First the player's cup, which nobody will drink.
void TeaTime::pour_alone(float dt) {
    const int which = cups_[0].level < FULL ? 0 : 1;
    if (alone_left_s_ > 0.0f) {
        alone_left_s_ = std::max(0.0f, alone_left_s_ - dt);
        // The level follows from the time that is left: for the player's cup, 1.5 of 3 s left
        // gives 0.5.
        on_poured(which == 0 ? TeaCup::PLAYER : TeaCup::CROW,
                  1.0f - alone_left_s_ / ALONE_S[which]);
        // At 0.99 about 0.03 s are still left. Measured against the other cup's 2 s, they would
        // give 1 - 0.03 / 2 = 0.985 in the next frame.
        if (cups_[which].level >= FULL)
            alone_left_s_ = 0.0f;  // or its rest would fill the other one at once
    } else if (phase_s_ >= 1.0f && !pouring()) {
        // For the second cup this is reached only after watch_pours() has closed the first pour
        // and had the pot set down, so the crow takes it up anew.
        alone_left_s_ = ALONE_S[which];
        crow->push_pot();
    }
}

// ---- drinking

bool TeaTime::drinks_to_empty() const {
    // Only a table has cups that can run empty. If this is false, one sip is enough for the whole
    // tea.
    return DRINK_TO_EMPTY.get() && stage->active() && source_ != Source::SOLO;
}

bool TeaTime::empty(TeaCup cup) const {
    const float rest = cup == TeaCup::CROW              ? CROW_EMPTY
                       : TeaSession::SIP_TO_EMPTY.get() ? EMPTY
                                                        : EMPTY_WITH_REST;
    // Asks for the tea that is in the cup now, not for the highest level that level() gives.
    // Without a table fill() is 1, and no cup is empty.
    return stage->fill(cup) <= rest;
}

void TeaTime::step_sip() {
    const bool own_left = !empty(TeaCup::CROW), players_left = !empty(TeaCup::PLAYER);
    // Moves along while the player drinks or the crow still has tea. The wait for an untouched cup
    // therefore counts from when the crow has finished and the player has stopped.
    if (player_sips_ || own_left)
        quiet_from_s_ = phase_s_;
    const bool together = drinks_to_empty();
    // A running sip is never cut off, and the phase lasts at least 2.6 s. After that it ends if
    // the player has left, if one sip is enough, or if both cups are empty.
    if (!player_sips_ && phase_s_ > LEAST_SIP_S &&
        (early_ || !together || !(own_left || players_left)))
        return go(Phase::BREATHE);
    if (!together || crow->has_errand())
        return;
    if (!player_sips_ && players_left && phase_s_ >= hint_at_s_) {
        hint_at_s_ = phase_s_ + HINTS_EVERY_S;
        stage->hint_cup();
    }
    // It keeps step with a player who drinks, so that both cups end together. What nobody wants it
    // drinks up itself.
    const bool along = player_sips_ || !players_left;
    // The crow has nothing left and nobody has drunk for 12 s: now it takes from the player's cup,
    // every 4 s, until that is empty too.
    const bool unwanted = !own_left && phase_s_ - quiet_from_s_ > WAITS_S;
    if (phase_s_ - last_sip_s_ < (along || unwanted ? SIPS_ALONG_S : CROW_SIPS_EVERY_S))
        return;
    if (own_left) {
        last_sip_s_ = phase_s_;
        crow->forget_sip();
        crow->sip(false);
    } else if (unwanted) {
        last_sip_s_ = phase_s_;
        crow->drink_up();
    }
}

void TeaTime::begin_sip() {
    if (!active())
        return;
    // Noted even where no phase changes: a sip taken in POUR while the crow's cup is still dry
    // keeps PLAY waiting later.
    player_sips_ = true;
    hint_at_s_ = phase_s_ + 2.0f * HINTS_EVERY_S;  // it is known
    // The crow waits until it has some, too.
    if (phase_ == Phase::PLAY || (phase_ == Phase::POUR && level(TeaCup::CROW) > 0.0f))
        go(Phase::SIP);
    else if (phase_ == Phase::SIP)
        crow->sip(false);
}

void TeaTime::end_sip() {
    // Clears the flag and asks for it in one step, so an end without a beginning changes nothing.
    if (!active() || !std::exchange(player_sips_, false))
        return;
    // In POUR the tea goes on as before: the crow still has to get its share.
    if (phase_ != Phase::SIP && phase_ != Phase::PLAY)
        return;
    if (!drinks_to_empty() || (empty(TeaCup::PLAYER) && empty(TeaCup::CROW)))
        go(Phase::BREATHE);
    else if (phase_ == Phase::PLAY)
        go(Phase::SIP);
}

// ---- words

void TeaTime::say(const std::string& pool) {
    if (source_ != Source::SOLO)
        gameplay_->director->play_scene_bark(pool);
}

void TeaTime::begin_last_talk() {
    RoomDirector& director = *gameplay_->director;
    const auto start = [&director](const std::string& topic) {
        // An empty topic, which is the default for ask_topic, switches that talk off. A talk that
        // already runs is not interrupted.
        return !topic.empty() && !director.is_busy() && director.content->is_available(topic) &&
               director.start_topic(topic);
    };
    talks_ = start(config.done_topic);
    if (!talks_)
        say("tea_after");
    Json& memory = director.runner->session_memory;
    // The question is noted as asked only if it really began. Refused now, it may come after a
    // later tea of the same session.
    if (!memory["feelings_asked"].to_bool() && !memory.contains("mood") && start(config.ask_topic))
        memory.set("feelings_asked", true);
}

void TeaTime::stop_last_talk() {
    // talks_ is true only if done_topic was started here, so a talk that came from elsewhere is
    // left open.
    if (std::exchange(talks_, false) && gameplay_->director->is_busy())
        gameplay_->director->close();
}
