/*
 * Decides when the crow calls the player to tea and when a quiet cup appears beside long work.
 * process() looks every 20 seconds: a pending call can only lapse, and otherwise a new call is
 * considered before the quiet cup. What has happened today is kept in the profile through
 * commit_ops() and read back by facts().
 */
#include "features/tea_time/tea_invitation.h"

#include <algorithm>
#include <utility>

#include "features/companionship/companion_session.h"
#include "features/crow_anim/crow_animator.h"
#include "features/dialogue/profile_ops.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "features/tea_time/quiet_cup.h"
#include "features/tea_time/tea_time.h"
#include "platform/base/text.h"

using dialogue::change, dialogue::Conditions, dialogue::holds_text;

namespace {

constexpr double LOOK_EVERY_S = 20.0;
constexpr const char *CALL = "tea_call", *TOPIC = "act_tea_call";
constexpr const char *CALLED = "tea_called", *QUIET = "tea_quiet";
constexpr const char* WET[]{"rain", "storm", "drizzle"};

}  // namespace

TeaFacts TeaInvitation::facts() const {
    const dialogue::Context now = gameplay_.director->runner->context();
    // Both the flags and the mood are read for the player's local day, so they start afresh with
    // the date.
    const Json flags = Conditions::today_flags(now.state, now.local);
    const std::string weather = lower(now.weather);
    TeaFacts facts;
    facts.hour = now.local.hour;
    // The whole word has to match, after lowering: "Rain" counts, "light rain" doesn't.
    facts.raining = std::ranges::count(WET, weather) > 0;
    // Outside a focus session companion_s keeps its default.
    if (gameplay_.in_focus())
        facts.companion_s = gameplay_.companion_session->context().elapsed_s;
    facts.low_today = Conditions::mood_today(now.state, now.local) == "low";
    // Who has had tea today is not asked to come to tea.
    const std::int64_t last_tea = now.state["dialogue"]["activity_log"]["tea_time"]["at"].to_int();
    facts.called_today =
        holds_text(flags, CALLED) ||
        Conditions::date_key_at(last_tea, now.local) == Conditions::date_key(now.local);
    facts.quiet_today = holds_text(flags, QUIET);
    return facts;
}

void TeaInvitation::process(double dt) {
    // A read-only session stops everything here, since both the call and the cup write to the
    // profile.
    if (gameplay_.session->read_only)
        return;
    // Checked before the timer, so the cup goes as soon as focus ends and not up to 20 seconds
    // later.
    if (quiet_out_ && !gameplay_.in_focus()) {
        quiet_out_ = false;
        tea_.quiet_cup->take_away();
    }
    look_left_s_ -= dt;
    if (look_left_s_ > 0.0)
        return;
    look_left_s_ = LOOK_EVERY_S;
    if (!call_pending().is_null())
        let_lapse();
    else if (!tea_.active() && !consider_call())
        consider_quiet();
}

// ---- the call

Json TeaInvitation::call_pending() const {
    const Json mark = gameplay_.director->pending_mark();
    // The director's mark may belong to another topic; that counts as no tea call, so clear_call()
    // leaves it alone.
    return mark["id"].to_text() == CALL ? mark : Json();
}

void TeaInvitation::clear_call() {
    if (!call_pending().is_null())
        gameplay_.director->runner->commit_ops({change("activity_clear")});
}

// Nobody has come: it drinks alone.
void TeaInvitation::let_lapse() {
    const std::int64_t since =
        gameplay_.director->runner->context().now - call_pending()["at"].to_int();
    // If tea can't run just now, the call stays pending and the next look tries again.
    if (since <= tea_.config.call_expire_s || !tea_.can_run(TeaTime::Source::CROW))
        return;
    // Cleared before the tea starts, so the call isn't still pending while the crow drinks alone.
    clear_call();
    tea_.start(TeaTime::Source::SOLO);
}

bool TeaInvitation::consider_call() {
    RoomDirector& director = *gameplay_.director;
    if (tea_.active() || gameplay_.session->read_only || !director.content->is_available(TOPIC) ||
        director.has_pending_hook() || !tea_.can_run(TeaTime::Source::CROW) ||
        !director.can_initiate(true))
        return false;
    const TeaFacts now = facts();
    const TeaConfig& config = tea_.config;
    const auto visits = static_cast<int>(director.records()["visits"].to_int());
    // Without a pot the crow may still call, provided the config doesn't demand one and the
    // fallback is due by the number of visits.
    const bool knows = tea_.tea_possible() ||
                       (!config.needs_pot && now.fallback_due(visits, tea_.learned(), config));
    const dialogue::Context context = director.runner->context();
    const int marks =
        RoomDirector::marks_today(Conditions::today_flags(context.state, context.local));
    if (!knows || !now.good_moment(config) ||
        marks >= director.content->config["mark_daily_cap"].to_int(2))
        return false;
    // The call, today's flag and the numbered mark go into one commit, and the crow speaks only if
    // it succeeds. With one mark already made today, this adds mark_2.
    if (!director.runner->commit_ops(
            {change("activity_raise", {{"id", CALL},
                                       {"topic", TOPIC},
                                       {"at", context.now},
                                       {"date", Conditions::date_key(context.local)}}),
             change("today", {{"id", CALLED}}),
             change("today", {{"id", "mark_" + std::to_string(marks + 1)}})}))
        return false;
    director.play_own_bark(CALL);
    director.note_initiative(true);
    return true;
}

// ---- the quiet cup

bool TeaInvitation::consider_quiet() {
    const TeaFacts now = facts();
    // Needs a focus session that has lasted at least companion_long_s, and no quiet cup yet today.
    if (quiet_out_ || tea_.active() || gameplay_.session->read_only || !tea_.tea_possible() ||
        !gameplay_.in_focus() || now.companion_s < tea_.config.companion_long_s ||
        now.quiet_today || gameplay_.director->is_busy())
        return false;
    // process() goes by this flag to take the cup away again.
    quiet_out_ = true;
    gameplay_.animator->play("tea_cup_away");
    tea_.quiet_cup->bring(tea_.season().flower);
    // facts() reads this back as quiet_today, which holds off a second cup until tomorrow.
    gameplay_.director->runner->commit_ops({change("today", {{"id", QUIET}})});
    tea_.record(TeaTime::Source::CROW);
    return true;
}
