/*
 * Plans the notifications for the time away and acts on the one that brought the player back.
 * Pausing replaces the whole planned list with what coming() works out from the garden and the
 * clock; resuming, like bind, looks whether a harvest notification was opened and then tries for a
 * while to show the plant. The permission is asked for separately, by a sequence that a harvest
 * starts.
 */
#include "features/gameplay/reminders.h"

#include "core/setting.h"
#include "features/garden/garden_service.h"
#include "features/household/household.h"
#include "features/talk_scenes/room_director.h"
#include "platform/device/clock.h"

namespace {

constexpr Setting<bool> ASKED{"notify", "asked", false};
constexpr int FIRST_HOUR = 9, LAST_HOUR = 21;  // nobody is woken up
constexpr int CROW_AFTER_DAYS = 3, CROW_HOUR = 19;
constexpr double AFTER_HARVEST_S = 6.0, LOOKS_FOR_S = 20.0;

}  // namespace

void Reminders::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    gameplay.garden->action_completed.connect(this, [this](const GardenResult& done) {
        if (done.ok && done.code == "peanuts_harvested" && !ASKED.get() && Notifier::available())
            start(ask());
    });
    gameplay.session->data_erased.connect(this, [] { Notifier::clear(); });
    came_back();
}

// The phone's question would break into the first meeting, of which the first harvest is a part, or
// into the quiet hour after it.
Sequence Reminders::ask() {
    // Waits first and checks afterwards, so at least six seconds pass after the harvest, and a
    // busy moment puts the question off by six more.
    do
        co_await seconds(AFTER_HARVEST_S);
    while (!gameplay_->session->view("events").contains("onboarding_done") ||
           gameplay_->in_focus() || gameplay_->director->is_busy());
    // Another harvest during the wait may have started a second sequence, so the setting is read
    // again. It stores the answer of the call: after a false, the next harvest tries once more.
    if (!ASKED.get())
        ASKED.set(Notifier::request_permission());
}

std::vector<Notifier::Item> Reminders::coming() const {
    const GameSession& session = *gameplay_->session;
    const std::int64_t now = session.clock.now_unix();
    std::vector<Notifier::Item> items;
    if (!session.view("events").contains("met"))  // nothing yet that a stranger could come back to
        return items;
    const GardenStatus plant = gameplay_->garden->status();
    if (plant.available && plant.planted && !plant.ready) {
        // The stage under way is covered by seconds_to_next_stage, so only the full ones after it
        // are counted. With two stages to go, 100 s left in this one and 600 s a stage, it is ripe
        // in 700 s.
        const std::int64_t stages = GardenService::RIPE - plant.stage - 1;
        const std::int64_t ripe =
            now + plant.seconds_to_next_stage + stages * gameplay_->garden->rules.seconds_per_stage;
        items.push_back({.id = "peanut_ripe",
                         .kind = "harvest",
                         .at = by_day(ripe),
                         .title = "花生熟了",
                         .body = "就在窗台上。什么时候来收都行。"});
    }
    const std::string& crow = session.view("identity")["crow_name"].to_text();
    const bool named = !crow.empty() && gameplay_->director->runner->speakable("crow_name", crow);
    const int zone = session.clock.local_datetime().utc_offset_minutes;
    // The date is three days on, the hour is then fixed: whoever leaves on Monday at 23:00 hears
    // of the crow on Thursday at 19:00.
    DateTime evening = date_time(static_cast<double>(now + CROW_AFTER_DAYS * 86400), zone);
    evening.hour = CROW_HOUR;
    evening.minute = evening.second = 0;
    items.push_back({.id = "crow_at_home",
                     .kind = "crow",
                     .at = static_cast<std::int64_t>(unix_time_of(evening, zone)),
                     .title = named ? crow : "乌鸦",
                     .body = "灯开着。它在窗边看外面。"});
    return items;
}

// Moves a time outside the waking hours to the next 09:00, never to an earlier time: 05:00 becomes
// 09:00 of the same day, 21:00 that of the following day.
std::int64_t Reminders::by_day(std::int64_t at) const {
    const int zone = gameplay_->session->clock.local_datetime().utc_offset_minutes;
    DateTime local = date_time(static_cast<double>(at), zone);
    if (local.hour >= FIRST_HOUR && local.hour < LAST_HOUR)
        return at;
    if (local.hour >= LAST_HOUR)
        local = date_time(static_cast<double>(at + 86400), zone);
    local.hour = FIRST_HOUR;
    local.minute = local.second = 0;
    return static_cast<std::int64_t>(unix_time_of(local, zone));
}

// Whoever came because the peanuts are ripe is shown them.
void Reminders::came_back() {
    const auto opened = Notifier::take_opened(static_cast<std::int64_t>(Clock::unix_time()));
    looks_for_s_ = opened && opened->kind == "harvest" ? LOOKS_FOR_S : 0.0;
    process(0.0);  // if it can be, before the crow greets them
}

void Reminders::process(double dt) {
    // A busy crow also stops the countdown, so the 20 seconds run only while the plant could be
    // shown.
    if (looks_for_s_ <= 0.0 || gameplay_->director->is_busy())  // the crow may have been quicker
        return;
    looks_for_s_ -= dt;
    if (gameplay_->open_closeup("peanut"))
        looks_for_s_ = 0.0;
}

void Reminders::notice(Notice what) {
    // A notice may come before bind has set gameplay_.
    if (!gameplay_ || gameplay_->session->read_only)
        return;
    if (what == Notice::paused)
        Notifier::replace_all(coming());
    else if (what == Notice::resumed)
        came_back();
}
