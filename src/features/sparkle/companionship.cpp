/*
 * Counts frame time into waiting sparkles, moves collected ones into the wallet and turns them
 * into stones there. Each change is made on a copy of the profile or of a section and takes effect
 * through a commit, so sparkles, stones and the day's count cannot drift apart; signals for a
 * commit go out only once it has succeeded. Time that makes no whole sparkle yet stays in
 * pending_seconds and is saved now and then. Changes of the session and a check each second lead
 * to the signals about stones, and bind_session has to come before anything can count.
 */
#include "features/sparkle/companionship.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/economy.h"
#include "core/game_session.h"
#include "platform/base/text.h"
#include "platform/device/system_info.h"

namespace {

// A frame after a long stall adds no more than this to the time counted.
constexpr double LONGEST_FRAME_S = 1.0;
constexpr double CHECKPOINT_S = 15.0;
constexpr double RETRY_S = 2.0;

}  // namespace

void Companionship::bind_session(GameSession& session) {
    session_ = &session;
    session.state_changed.connect(this, [this](const std::vector<std::string>& sections) {
        announce_unformed();
        // After the code that has committed.
        if (std::ranges::count(sections, "wallet"))
            defer([this] { settle_spent(); });
        defer([this] { check_stones_changed(); });
    });
    check_stones_changed();
    // A damaged file may hold any number.
    constexpr double LONGEST_S = 3600.0;
    pending_seconds =
        std::clamp(session.view("metadata")["companionship_remainder_s"].to_real(), 0.0, LONGEST_S);
}

std::string Companionship::today() const {
    return session_ ? Economy::day_key(session_->clock.local_datetime()) : "";
}

// A count stored under another date reads as 0, so a new day needs no reset in the profile.
int Companionship::count_of_today(const Json& metadata) const {
    const Json& day = metadata["stones_day"];
    return day["date"].to_text() == today() ? static_cast<int>(day["count"].to_int()) : 0;
}

int Companionship::stones_today() const {
    return session_ ? count_of_today(session_->view("metadata")) : 0;
}

// Costs go by the number of the stone within the day: with two formed today this is the cost of
// the third.
int Companionship::sparkles_per_drop() const {
    return fixed_per_drop > 0 ? fixed_per_drop : Economy::stone_cost(stones_today() + 1);
}

bool Companionship::stones_full() const {
    return stone_status().full;
}

std::int64_t Companionship::pending_count() const {
    return session_ ? session_->view("metadata")["pending_sparkles"].to_int() : 0;
}

StoneStatus Companionship::stone_status() const {
    StoneStatus status;
    if (!session_)
        return status;
    const Json& wallet = session_->view("wallet");
    status.today = stones_today();
    status.tier = status.today + 1;
    status.cost = sparkles_per_drop();
    // The wallet may hold more than one stone costs: 14 sparkles at a cost of 10 give a progress
    // of 10 and 0 remaining.
    status.progress =
        static_cast<int>(std::clamp<std::int64_t>(wallet["sparkles"].to_int(), 0, status.cost));
    status.remaining = status.cost - status.progress;
    status.held = wallet["golden_drops"].to_int();
    status.max = Economy::max_stones();
    status.full = status.max > 0 && status.held >= status.max;
    status.speed = status.full ? 0 : Economy::stone_speed(status.tier);
    return status;
}

// Forms stones from the sparkles in a copied profile's wallet and returns how many. Whoever holds
// the most that can be held keeps the sparkles of one stone, ready for when one is spent.
int Companionship::settle(Json& profile) const {
    const int most = Economy::max_stones();
    int count = count_of_today(profile["metadata"]);
    std::int64_t sparkles = profile["wallet"]["sparkles"].to_int();
    std::int64_t drops = profile["wallet"]["golden_drops"].to_int();
    int formed = 0;
    for (;;) {
        // Asked anew for each stone, since the cost may change with the day's count. With a fixed
        // cost of 10 and no limit, 25 sparkles become two stones and 5 are left.
        const int cost = fixed_per_drop > 0 ? fixed_per_drop : Economy::stone_cost(count + 1);
        if (sparkles < cost)
            break;
        if (most > 0 && drops >= most) {
            // With the same 25 and room for one stone, the first leaves 15, and this cuts them to
            // 10.
            sparkles = cost;
            break;
        }
        sparkles -= cost;
        ++drops;
        ++count;
        ++formed;
    }
    Json& wallet = profile.edit("wallet");
    // Written even if no stone has formed, because the limit may have lowered the sparkles.
    wallet.set("sparkles", sparkles);
    if (formed == 0)
        return 0;
    wallet.set("golden_drops", drops);
    Json& metadata = profile.edit("metadata");
    metadata.set("stones_day", Json::object({{"date", today()}, {"count", count}}));
    metadata.set("unformed_drops", metadata["unformed_drops"].to_int() + formed);
    session_->mark_first(profile, "first_drop_formed");
    return formed;
}

// Returns false so that a failed save can be reported in one statement. The wait holds back only
// advance().
bool Companionship::refused() {
    retry_in_ = RETRY_S;
    return false;
}

bool Companionship::advance(double delta) {
    if (paused || obscured || !session_ || seconds_per_sparkle <= 0.0)
        return false;
    const double step = std::clamp(delta, 0.0, LONGEST_FRAME_S);
    // Grows with counted frames until touched() sets it back; past the limit nothing is added to
    // pending_seconds.
    if ((untouched_s_ += step) > LEFT_ALONE_S)
        return false;
    pending_seconds += step;
    checkpoint_seconds_ += step;
    // Takes the whole delta, not the capped step. Time goes on being counted during the wait, and
    // the save is tried again with all of it.
    retry_in_ = std::max(0.0, retry_in_ - delta);
    if (retry_in_ > 0.0)
        return false;

    // At 60 seconds per sparkle, 130 pending seconds give 2 units and a rest of 10.
    const auto units = static_cast<std::int64_t>(std::floor(pending_seconds / seconds_per_sparkle));
    if (units <= 0)
        return checkpoint_seconds_ < CHECKPOINT_S || keep_remainder();

    const double rest =
        std::max(0.0, pending_seconds - static_cast<double>(units) * seconds_per_sparkle);
    Json profile = session_->snapshot();
    Json& metadata = profile.edit("metadata");
    metadata.set("pending_sparkles", metadata["pending_sparkles"].to_int() + units);
    // Sparkles and rest go into one commit: saved apart, a failure between them would count time
    // twice or lose it. pending_seconds follows only after success.
    metadata.set("companionship_remainder_s", rest);
    if (!session_->commit_snapshot(profile))
        return refused();
    pending_seconds = rest;
    checkpoint_seconds_ = 0.0;
    return true;
}

// As often as that only beside the profile: a quiet room must not wear a phone's memory out.
bool Companionship::keep_remainder() {
    if (!session_->keep_counted("companionship_remainder_s", pending_seconds))
        return refused();
    checkpoint_seconds_ = 0.0;
    return true;
}

// Goes through a full commit, unlike keep_remainder, and only if the saved value is off by a
// hundredth of a second or more.
bool Companionship::save_remainder() {
    if (!session_ || !session_->initialized)
        return false;
    Json metadata = session_->section("metadata");
    if (std::abs(metadata["companionship_remainder_s"].to_real() - pending_seconds) >= 0.01) {
        metadata.set("companionship_remainder_s", pending_seconds);
        if (!session_->commit_sections({{"metadata", metadata}}))
            return refused();
    }
    checkpoint_seconds_ = 0.0;
    return true;
}

bool Companionship::collect_one() {
    // pending_count() is 0 without a session, so this also guards the use of session_ below.
    if (paused || obscured || pending_count() <= 0)
        return false;
    Json profile = session_->snapshot();
    Json& metadata = profile.edit("metadata");
    metadata.set("pending_sparkles", metadata["pending_sparkles"].to_int() - 1);
    Json& wallet = profile.edit("wallet");
    wallet.set("sparkles", wallet["sparkles"].to_int() + 1);
    const int formed = settle(profile);
    // On failure only the copy has changed, and the sparkle still waits in the room.
    if (!session_->commit_snapshot(profile))
        return false;
    sparkle_collected.emit();
    if (formed > 0)
        stone_formed.emit(stones_today());
    return true;
}

bool Companionship::clear_pending() {
    // Nothing waiting counts as success, as long as there is a session.
    if (!session_ || pending_count() == 0)
        return static_cast<bool>(session_);
    Json profile = session_->snapshot();
    profile.edit("metadata").set("pending_sparkles", 0);
    return session_->commit_snapshot(profile);
}

// May be reached again through its own commit. It ends there: after settle() either too few
// sparkles are left for a stone or the holder is full.
void Companionship::settle_spent() {
    if (!session_ || !session_->initialized || session_->read_only || stones_full() ||
        session_->view("wallet")["sparkles"].to_int() < sparkles_per_drop())
        return;
    Json profile = session_->snapshot();
    if (settle(profile) > 0 && session_->commit_snapshot(profile))
        stone_formed.emit(stones_today());
}

int Companionship::unformed_drops() const {
    if (!session_)
        return 0;
    const std::int64_t held = session_->view("wallet")["golden_drops"].to_int();
    const std::int64_t unformed = session_->view("metadata")["unformed_drops"].to_int();
    // Stones can be spent before they were seen forming: with 3 unformed and 1 held, one is left
    // to show.
    return static_cast<int>(std::clamp<std::int64_t>(unformed, 0, held));
}

bool Companionship::form_drop() {
    const int waiting = unformed_drops();
    if (waiting <= 0)
        return false;
    Json profile = session_->snapshot();
    profile.edit("metadata").set("unformed_drops", waiting - 1);
    return session_->commit_snapshot(profile);
}

void Companionship::announce_unformed() {
    const int waiting = unformed_drops();
    // The new value is stored before the signal, so a listener that leads back here causes no
    // second one. Starting at -1 makes the first call report even 0.
    if (waiting != std::exchange(told_unformed_, waiting))
        unformed_changed.emit(waiting);
}

void Companionship::check_stones_changed() {
    if (!session_ || !session_->initialized)
        return;
    const StoneStatus status = stone_status();
    // Holds just what listeners are told about. Progress is not in it, so a single sparkle causes
    // no signal.
    const std::string mark = format("%d/%d/%s", status.today, status.speed, today().c_str());
    if (mark == stone_mark_)
        return;
    // The first mark is only a starting point, not a change.
    const bool first = stone_mark_.empty();
    stone_mark_ = mark;
    if (!first)
        stones_changed.emit(status);
}

void Companionship::process(double dt) {
    advance(dt);
    next_check_s_ -= dt;
    // The day can turn without any change in the session, so the marks are also compared once a
    // second.
    if (next_check_s_ <= 0.0) {
        next_check_s_ = 1.0;
        announce_unformed();
        check_stones_changed();
    }
}

void Companionship::notice(Notice what) {
    // On a desktop a window without focus may still be in view, so losing it pauses only mobile
    // devices.
    const bool mobile = system_info().mobile();
    if (what == Notice::paused || (mobile && what == Notice::focus_lost))
        paused = true;
    if (what == Notice::resumed || (mobile && what == Notice::focus_gained))
        paused = false;
    if (what == Notice::paused || what == Notice::close_request)
        save_remainder();
}
