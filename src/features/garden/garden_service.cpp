/*
 * Keeps the peanut plant in the profile's "garden" section and works out growth from stored times,
 * without a running timer. Each action checks its conditions, changes a snapshot of the whole
 * profile and passes it to save, which commits it and only then emits the signals. Watering and
 * harvesting call sync_growth first, so that they start from the stage the plant has reached by
 * now. status() only reads: growth that is due shows up after the next sync.
 */
#include "features/garden/garden_service.h"

#include <algorithm>

#include "core/economy.h"
#include "core/game_session.h"
#include "platform/device/arguments.h"

namespace {

constexpr std::string_view SPEED = "speed", YIELD = "yield";

GardenResult refused(std::string_view code) {
    return {.code = code};
}

int tuned(const char* key, int fallback) {
    // The clamp comes before the cast, so a huge value from the economy cannot overflow the int.
    return static_cast<int>(
        std::clamp<std::int64_t>(Economy::value("garden", key).to_int(fallback), 0, 1'000'000'000));
}

}  // namespace

GardenRules GardenRules::from_economy() {
    GardenRules rules;
    rules.seconds_per_stage = tuned("seconds_per_stage", rules.seconds_per_stage);
    rules.peanuts_per_harvest = tuned("peanuts_per_harvest", rules.peanuts_per_harvest);
    rules.water_cooldown_seconds = tuned("water_cooldown_seconds", rules.water_cooldown_seconds);
    rules.buff_yield_peanuts = tuned("buff_yield_peanuts", rules.buff_yield_peanuts);
    rules.buff_speed_stages = std::clamp(tuned("buff_speed_stages", rules.buff_speed_stages), 1, 4);
    rules.buff_yield_max = tuned("buff_yield_max", rules.buff_yield_max);

    std::vector<std::string> known;
    for (const Json& buff : Economy::value("garden", "buffs").items()) {
        // Unknown names are dropped. If none is left the built-in list stays, as pick_buff needs
        // something to pick from.
        if (buff.to_text() == SPEED || buff.to_text() == YIELD)
            known.push_back(buff.to_text());
    }
    if (!known.empty())
        rules.buffs = known;
    return rules;
}

// A seconds_per_stage tuned to 0 is caught here: the garden becomes unavailable, and sync_growth
// never divides by it.
bool GardenRules::valid() const {
    return seconds_per_stage > 0 && stages_per_drop >= 1 && stages_per_drop <= 4 &&
           peanuts_per_harvest > 0 && water_cooldown_seconds >= 0 && !buffs.empty();
}

void GardenService::bind_session(GameSession& session) {
    session_ = &session;
    rules = GardenRules::from_economy();
}

bool GardenService::available() const {
    return session_ && session_->initialized && rules.valid();
}

PotBuffs GardenService::pot_buffs() const {
    if (!session_)
        return {};
    const Json& buffs = session_->view("garden")["buffs"];
    // A stored yield above the present maximum, as after the economy was lowered, counts as the
    // maximum.
    const auto yield = std::clamp<std::int64_t>(buffs["yield"].to_int(), 0, rules.buff_yield_max);
    return {static_cast<int>(yield), buffs["last"].to_text()};
}

int GardenService::harvest_amount() const {
    // With 5 peanuts a harvest, 3 for each yield buff and 2 such buffs, the pot gives 5 + 2 * 3 =
    // 11.
    return rules.peanuts_per_harvest + pot_buffs().yield * rules.buff_yield_peanuts;
}

GardenStatus GardenService::status() const {
    GardenStatus status;
    if (!available())
        return status;
    const Json& garden = session_->view("garden");
    const std::int64_t now = session_->clock.now_unix();
    status.available = true;
    status.planted = garden["planted"].to_bool();
    status.stage = static_cast<int>(garden["stage"].to_int());
    status.ready = status.planted && status.stage == RIPE;
    if (status.planted && !status.ready)
        status.seconds_to_next_stage = std::max<std::int64_t>(
            0, garden["last_growth_at"].to_int() + rules.seconds_per_stage - now);
    if (const Json* watered_at = garden.find("last_watered_at"))
        status.seconds_to_water =
            std::clamp<std::int64_t>(watered_at->to_int() + rules.water_cooldown_seconds - now, 0,
                                     rules.water_cooldown_seconds);
    status.buffs = pot_buffs();
    status.harvest_amount = harvest_amount();
    return status;
}

// The last step of every action that changes the whole profile. If the commit fails nothing is
// emitted and the session keeps what it had. The status is read after the commit, so listeners get
// the new state.
GardenResult GardenService::save(const Json& profile, GardenResult done) {
    if (!session_->commit_snapshot(profile))
        return refused("save_failed");
    done.ok = true;
    done.status = status();
    action_completed.emit(done);
    // Only growth and watering announce a ripe plant; ripen_for_first_harvest does it without this
    // signal.
    if (done.status.ready && (done.code == "plant_grew" || done.code == "plant_watered"))
        ready_to_harvest.emit();
    return done;
}

GardenResult GardenService::plant_seed() {
    if (!available())
        return refused("not_available");
    Json profile = session_->snapshot();
    if (profile["garden"]["planted"].to_bool())
        return refused("already_planted");
    const std::int64_t now = session_->clock.now_unix();
    profile.set("garden", Json::object({{"planted", true}, {"stage", 0}, {"last_growth_at", now}}));
    // The mark goes into the same snapshot, so the seed and its event are saved together or not at
    // all.
    session_->mark_first(profile, "first_seed_planted", Json::object({{"grower", "crow"}}));
    return save(profile, {.code = "seed_planted"});
}

// The clock was once ahead and has been set right: what is noted for a time to come would hold up
// the plant until then.
bool GardenService::forget_times_to_come(std::int64_t now) {
    Json garden = session_->section("garden");
    bool found = false;
    for (const char* noted : {"last_growth_at", "last_watered_at"}) {
        if (garden[noted].to_int() > now) {
            garden.set(noted, now);
            found = true;
        }
    }
    // Without a time to come nothing is written, and that counts as success.
    return !found || session_->commit_sections({{"garden", garden}});
}

GardenResult GardenService::sync_growth() {
    if (!available())
        return refused("not_available");
    // An empty pot is planted instead of refused, so water and harvest find a plant after a
    // successful sync.
    if (!session_->view("garden")["planted"].to_bool())
        return plant_seed();
    if (!forget_times_to_come(session_->clock.now_unix()))
        return refused("save_failed");

    const Json& garden = session_->view("garden");
    const std::int64_t stage = garden["stage"].to_int();
    const std::int64_t since = garden["last_growth_at"].to_int();
    // Several stages may have passed while nobody looked, but none beyond RIPE. With 600 s a stage
    // and 1500 s gone, the plant grows two stages if it has that many left; last_growth_at moves
    // on by 1200 s and 300 s stay as progress.
    const std::int64_t steps =
        std::min(RIPE - stage, session_->clock.elapsed_since(since) / rules.seconds_per_stage);
    if (steps <= 0)
        return {.ok = true, .code = "unchanged"};

    Json profile = session_->snapshot();
    Json& grown = profile.edit("garden");
    grown.set("stage", stage + steps);
    // Not to now: a stage that has begun keeps its progress.
    grown.set("last_growth_at", since + steps * rules.seconds_per_stage);
    return save(profile, {.code = "plant_grew"});
}

// A set buff_picker goes first, then --qa, which always gives speed, then chance. Whatever comes
// out, anything but "yield" is turned into speed.
std::string GardenService::pick_buff() {
    std::string buff(SPEED);
    if (buff_picker)
        buff = buff_picker();
    else if (!arguments().has("--qa"))
        buff = random_.pick(rules.buffs);
    return buff == YIELD ? buff : std::string(SPEED);
}

std::string_view GardenService::why_no_water() const {
    const GardenStatus plant = status();
    // The first reason that fits is given: on wet soil a player without drops hears about the
    // soil, not the drops.
    return !plant.planted                                           ? "not_planted"
           : plant.stage >= RIPE                                    ? "already_mature"
           : plant.seconds_to_water > 0                             ? "soil_still_wet"
           : session_->view("wallet")["golden_drops"].to_int() <= 0 ? "not_enough_drops"
                                                                    : "";
}

GardenResult GardenService::water() {
    if (const GardenResult grown = sync_growth(); !grown.ok)
        return grown;
    const GardenStatus before = status();
    // Taken after the sync, which may have committed growth; an older snapshot would undo it when
    // saved.
    Json profile = session_->snapshot();
    const std::int64_t drops = profile["wallet"]["golden_drops"].to_int();
    if (const std::string_view why = why_no_water(); !why.empty())
        return refused(why);

    // A player's first watering shows what it is good for.
    const bool first = !profile["events"].contains("first_plant_watered");
    // A set buff_picker is asked even for the first watering.
    std::string buff = first && !buff_picker ? std::string(SPEED) : pick_buff();
    Json& garden = profile.edit("garden");
    Json buffs = garden["buffs"].is_object() ? garden["buffs"] : Json::object();
    const std::int64_t yield = buffs["yield"].to_int();
    // A full yield could gain nothing more, so the drop speeds up the plant instead.
    if (yield >= rules.buff_yield_max)
        buff = SPEED;
    buffs.erase("speed");
    buffs.set("last", buff);
    // A yield buff leaves the stage alone. Speed adds stages_per_drop * buff_speed_stages, so 1 *
    // 2 lifts stage 1 to 3, with RIPE as the limit. last_growth_at is not touched either way, and
    // the stage under way keeps its progress.
    if (buff == YIELD)
        buffs.set("yield", yield + 1);
    else
        garden.set("stage",
                   std::min(RIPE, before.stage + rules.stages_per_drop * rules.buff_speed_stages));
    garden.set("buffs", buffs);

    const std::int64_t now = session_->clock.now_unix();
    garden.set("last_watered_at", now);
    profile.edit("wallet").set("golden_drops", drops - 1);
    session_->mark_first(profile, "first_plant_watered");
    GardenResult done = save(profile, {.code = "plant_watered", .buff = buff});
    if (done.ok)
        buffs_changed.emit(pot_buffs());
    return done;
}

GardenResult GardenService::harvest() {
    // On an empty pot this plants a seed, and the harvest is then refused as not ready.
    if (const GardenResult grown = sync_growth(); !grown.ok)
        return grown;
    if (!status().ready)
        return refused("not_ready");

    Json profile = session_->snapshot();
    const std::int64_t now = session_->clock.now_unix();
    // Amount and tier come from the session's stored buffs, so they are read before save commits a
    // garden without them.
    const int earned = harvest_amount();
    const int tier = pot_buffs().yield;
    Json& wallet = profile.edit("wallet");
    wallet.set("peanuts", wallet["peanuts"].to_int() + earned);
    Json& garden = profile.edit("garden");
    garden.set("stage", 0);
    garden.set("last_growth_at", now);
    garden.erase("buffs");
    session_->mark_first(profile, "plant_harvested");
    GardenResult done =
        save(profile, {.code = "peanuts_harvested", .peanuts_earned = earned, .yield_tier = tier});
    if (done.ok)
        buffs_changed.emit(pot_buffs());
    return done;
}

GardenResult GardenService::ripen_for_first_harvest() {
    if (!available())
        return refused("not_available");
    Json profile = session_->snapshot();
    const Json& garden = profile["garden"];
    // Does nothing once a harvest has been recorded, nor for an empty pot or a plant that is
    // already ripe. It reports success then, so a caller may repeat it.
    if (profile["events"].contains("plant_harvested") || !garden["planted"].to_bool() ||
        garden["stage"].to_int() >= RIPE)
        return {.ok = true, .code = "unchanged"};
    profile.edit("garden").set("stage", RIPE);
    return save(profile, {.code = "ripened_for_first_harvest"});
}

GardenResult GardenService::gift_peanuts(int amount, const std::string& gift_id, Vec3 from) {
    if (amount <= 0 || gift_id.empty())
        return refused("bad_gift");
    // A gift needs only a session: it does not ask available(), so garden rules that are not valid
    // do not stop it.
    if (!session_)
        return refused("save_failed");
    Json profile = session_->snapshot();
    if (profile["events"]["peanut_gifts"].contains(gift_id))
        return refused("already_given");
    Json& wallet = profile.edit("wallet");
    wallet.set("peanuts", wallet["peanuts"].to_int() + amount);
    // The id is saved in the same commit as the peanuts. A repeated call with it is refused above,
    // while a failed save leaves neither behind and the gift can be tried again.
    profile.edit("events")
        .edit("peanut_gifts")
        .set(gift_id, Json::object({{"at", session_->clock.now_unix()}, {"peanuts", amount}}));
    const GardenResult given =
        save(profile, {.code = "peanuts_gifted", .peanuts_earned = amount, .gift_id = gift_id});
    if (given.ok)
        peanuts_given.emit(amount, from);
    return given;
}
