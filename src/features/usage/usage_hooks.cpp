/*
 * Writes usage log events from three sources: commits of the profile, frame and application
 * notices, and direct calls for single happenings. After `bind` takes a first snapshot, each
 * commit is compared with the one before, and the differences become events. Frames add up the
 * time in front and watch the shop page, while `open` and `close` bracket a stay and report its
 * length. The log itself is shared, and so is the settings listener, which belongs to the instance
 * that bound last.
 */
#include "features/usage/usage_hooks.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/device_settings.h"
#include "core/game_session.h"
#include "core/preference_rows.h"
#include "core/usage_log.h"
#include "features/garden/garden_service.h"
#include "platform/device/clock.h"
#include "platform/device/system_info.h"

namespace {

UsageHooks* hears_settings = nullptr;  // the device settings have one listener

void record(std::string_view event, std::initializer_list<Json::Entry> fields = {}) {
    UsageLog::shared().record(event, fields);
}

// The events carry only whether a photo or text is there, not the content.
bool has_text(const Json& value) {
    return !value.to_text().empty();
}

}  // namespace

// A stay still open at destruction gets its `session_end` here; after an earlier `close` this does
// nothing.
UsageHooks::~UsageHooks() {
    close();
}

void UsageHooks::bind(GameSession& session) {
    session_ = &session;
    // Taken before the signal is connected, so the first commit is compared with the state at
    // binding and things owned long ago are not reported as new.
    last_ = session.snapshot();
    open();
    session.state_changed.connect(this, [this](const auto&) { compare_profiles(); });
    // The log has just been cleared: nothing of this stay is left to tell.
    session.data_erased.connect(this, [this] { in_front_ = false; });
    hears_settings = this;
    DeviceSettings::on_change = [this](std::string_view section, std::string_view) {
        if (section == "sound_mix")
            setting_changed("mix");
    };
}

void UsageHooks::leaving() {
    // A later instance may have bound meanwhile and taken the listener over; then it must stay in
    // place.
    if (hears_settings == this) {
        DeviceSettings::on_change = nullptr;
        hears_settings = nullptr;
    }
}

void UsageHooks::open() {
    // `exchange` returns the old value, so a second call during the same stay neither resets the
    // seconds nor records another `app_open`.
    if (std::exchange(in_front_, true))
        return;
    foreground_s_ = 0.0;
    record("app_open");
}

void UsageHooks::close() {
    if (!std::exchange(in_front_, false))
        return;
    record("session_end", {{"foreground_s", foreground_s_}});
    // Written out at once, because the app may not get another turn after it goes to the
    // background.
    UsageLog::shared().flush();
}

void UsageHooks::agreed() {
    // Cleared without `close`, so the stay before the consent leaves no `session_end`; `open` then
    // starts counting from zero.
    in_front_ = false;
    open();
}

void UsageHooks::notice(Notice what) {
    if (!session_)
        return;
    const bool mobile = system_info().mobile();
    // On a desktop, losing the focus does not end the stay, since the window may still be in view.
    // On mobile both a pause and a lost focus can arrive; the flag in `close` lets only the first
    // one count.
    if (what == Notice::paused || what == Notice::close_request ||
        (mobile && what == Notice::focus_lost))
        close();
    if (what == Notice::resumed || (mobile && what == Notice::focus_gained))
        open();
}

void UsageHooks::process(double dt) {
    // One frame adds at most a second: a frame of 0.016 s counts in full, a gap of 40 s after a
    // standstill counts as 1.
    if (in_front_)
        foreground_s_ += std::clamp(dt, 0.0, 1.0);
    watch_shop();
}

void UsageHooks::watch_shop() {
    if (!shop_view)
        return;
    const ShopView now = shop_view();
    if (now.page != seen_.page) {
        // Forgetting the item with the page means that the same item is noted again after the shop
        // was left and reopened. An item already chosen when the shop opens is recorded in this
        // same pass, after `shop_open`.
        seen_ = {now.page, ""};
        if (now.page == "shop")
            record("shop_open");
    }
    if (now.page != "shop" || now.item == seen_.item)
        return;
    // Remembered even when empty, so that closing an item and choosing it again counts as a second
    // view.
    seen_.item = now.item;
    if (!now.item.empty())
        record("item_viewed", {{"item", now.item}});
}

void UsageHooks::compare_profiles() {
    const Json now = session_->snapshot();
    const Json before = std::exchange(last_, now);
    // Positive when the commit cost peanuts: 120 before and 90 now gives 30. Earning makes it
    // negative, which the tests below treat as nothing spent.
    const std::int64_t spent =
        before["wallet"]["peanuts"].to_int() - now["wallet"]["peanuts"].to_int();

    // Shared sections are the same: only what was committed is looked through.
    const auto changed = [&](const char* section) {
        // Compares storage, not content, so it is cheap but may say yes for equal values; the
        // loops below still have to compare the entries themselves.
        return !now[section].shares_with(before[section]);
    };
    if (changed("collection")) {
        for (const auto& [id, entry] : now["collection"]["entries"].entries()) {
            if (!before["collection"]["entries"].contains(id))
                record("record_made", {{"has_photo", has_text(entry["photo_id"])},
                                       {"has_text", has_text(entry["text"])}});
        }
    }
    if (now["events"].contains("onboarding_done") && !before["events"].contains("onboarding_done"))
        record("onboarding_done");
    if (changed("layout") && spent > 0) {
        for (const auto& [id, count] : now["layout"]["hang_owned"].entries()) {
            // Counts are compared, not mere presence, so a second piece of something already owned
            // is a purchase too.
            if (count.to_int() > before["layout"]["hang_owned"][id].to_int())
                record("purchase", {{"item", id}, {"price", spent}});
        }
    }
    if (changed("inventory")) {
        for (const auto& [id, item] : now["inventory"].entries()) {
            // Only the step from not owned to owned goes on; other changes to an owned item are
            // passed over.
            if (!item["owned"].to_bool() || before["inventory"][id]["owned"].to_bool())
                continue;
            // The same step without peanuts leaving the wallet is no purchase and is noted as a
            // first use. The price comes from `price_of`, or is 0 while nobody has set it.
            if (spent > 0)
                record("purchase", {{"item", id}, {"price", price_of ? price_of(id) : 0}});
            else
                record("item_first_used", {{"item", id}});
        }
    }
    if (changed("layout")) {
        const auto stored = before["layout"]["stored"].items();
        for (const Json& id : now["layout"]["stored"].items()) {
            if (!std::ranges::count(stored, id))
                record("furniture_stored", {{"id", id}});
        }
    }
    if (now["memories"]["mood_log"].size() > before["memories"]["mood_log"].size())
        record("mood_answered");
    const Json& volume = now["metadata"]["preferences"];
    const Json& old_volume = before["metadata"]["preferences"];
    // Several changed rows in one commit make a single event, and which row it was is not
    // recorded.
    if (std::ranges::any_of(PREFERENCES, [&](const PreferenceRow& row) {
            return row.heard && volume[row.key] != old_volume[row.key];
        }))
        setting_changed("volume");
}

void UsageHooks::setting_changed(const std::string& what) {
    const double now = static_cast<double>(Clock::ticks_us()) * 1e-6;
    const auto last = setting_at_.find(what);
    // A suppressed change does not move the stored time, so a slider dragged for long is still
    // noted now and then: changes at 0, 20 and 35 s record the first and the third. Each kind has
    // its own clock, so "mix" does not hold back "volume".
    if (last != setting_at_.end() && now - last->second < SETTING_GAP_S)
        return;
    setting_at_[what] = now;
    record("settings_changed", {{"what", what}});
}

void UsageHooks::target_activated(const std::string& id, bool user_tap) {
    // Only what the player tapped counts, and the crow is left out.
    if (user_tap && id != "crow")
        record("closeup", {{"id", id}});
}

void UsageHooks::placement_finished(const std::string& id, bool confirmed) {
    if (confirmed)
        record("furniture_moved", {{"id", id}});
}

void UsageHooks::garden_action(const GardenResult& done) {
    // The codes exclude one another, so an action leaves at most one event; other codes leave
    // none.
    if (done.code == "peanuts_harvested")
        record("peanut_harvested", {{"bonus", done.yield_tier}});
    if (done.code == "plant_watered")
        record("watered", {{"buff", done.buff}});
    if (done.code == "peanuts_gifted")
        record("peanut_gifted", {{"from", done.gift_id}, {"amount", done.peanuts_earned}});
}

void UsageHooks::stone_formed(int) {
    record("stone_formed");
}
void UsageHooks::sparkle_collected() {
    record("sparkle_collected");
}

Json UsageHooks::focus_fields(const std::string& mode) const {
    // Without a timer the defaults stand in: no planned minutes and no counting up. A segment of
    // 1500 s becomes 25.
    const FocusTimer timer = focus_timer ? focus_timer() : FocusTimer{};
    return Json::object({{"theme", mode},
                         {"planned_min", std::llround(timer.segment_s / 60.0)},
                         {"count_up", timer.count_up}});
}

void UsageHooks::focus_started(const std::string& mode) {
    UsageLog::shared().record("focus_start", focus_fields(mode));
}

void UsageHooks::focus_ended(const std::string& mode, double elapsed_s, const std::string& reason) {
    if (mode.empty())  // ended without a session
        return;
    Json fields = focus_fields(mode);
    const std::int64_t stayed_s = std::llround(elapsed_s);
    fields.set("stayed_s", stayed_s);
    // Counting up has no planned end and so is never early. With 25 planned minutes, 1499 s is
    // early and 1500 s is not. `stayed_s` is already rounded here, so 1499.6 s counts as complete.
    fields.set("early",
               !fields["count_up"].to_bool() && stayed_s < fields["planned_min"].to_int() * 60);
    fields.set("reason", reason.empty() ? "user" : reason);
    UsageLog::shared().record("focus_end", fields);
}

void UsageHooks::game_started(const std::string& id) {
    record("activity_start", {{"id", id}});
}
void UsageHooks::game_finished(const std::string& id) {
    record("activity_end", {{"id", id}});
}

void UsageHooks::tea_phase_changed(const std::string& phase) {
    // The first phase that is neither empty nor idle starts the activity; later ones are ignored
    // until `tea_finished` clears the flag.
    if (tea_running_ || phase.empty() || phase == "idle")
        return;
    tea_running_ = true;
    game_started("tea_time");
}

void UsageHooks::tea_finished() {
    tea_running_ = false;
    game_finished("tea_time");
}

void UsageHooks::topic_started(const std::string& id) {
    record("scene_played", {{"id", id}});
}
