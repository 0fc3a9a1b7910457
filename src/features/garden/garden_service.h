#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "core/profile_schema.h"
#include "platform/base/json.h"
#include "platform/base/random.h"
#include "platform/base/vec.h"
#include "platform/tree/node.h"

class GameSession;

struct GardenRules {
    int seconds_per_stage = 7200;
    int stages_per_drop = 1;    // grown by a watering that speeds the plant up ...
    int buff_speed_stages = 1;  // ... times this
    int peanuts_per_harvest = 20;
    int buff_yield_peanuts = 10;  // more at the next harvest, for each watering that gave them
    int buff_yield_max = 3;       // such waterings for one harvest
    int water_cooldown_seconds = 1800;
    std::vector<std::string> buffs{"yield", "speed"};  // what a watering may give

    static GardenRules from_economy();
    [[nodiscard]] bool valid() const;
};

struct PotBuffs {
    int yield = 0;
    std::string last;  // "speed", "yield" or nothing
};

struct GardenStatus {
    bool available = false;  // nothing else holds when not
    bool planted = false;
    int stage = 0;  // up to RIPE
    bool ready = false;
    std::int64_t seconds_to_next_stage = 0;
    std::int64_t seconds_to_water = 0;
    PotBuffs buffs;
    int harvest_amount = 0;
};

struct GardenResult {
    bool ok = false;
    std::string_view code;  // "peanuts_harvested", "soil_still_wet", "save_failed" ...

    std::string buff;        // of a watering
    int peanuts_earned = 0;  // by a harvest or a gift
    int yield_tier = 0;      // the pot's before the harvest
    std::string gift_id;
    GardenStatus status;  // after a change
};

// The peanut plant. It grows on the real clock whether or not anybody looks, waits when it is ripe,
// and never withers. All of it lives in the profile; each step is saved whole or not at all.
class GardenService final : public Node {
public:
    static constexpr int RIPE = Schema::RIPE_STAGE;

    void bind_session(GameSession& session);

    [[nodiscard]] bool available() const;
    [[nodiscard]] GardenStatus status() const;
    [[nodiscard]] PotBuffs pot_buffs() const;
    [[nodiscard]] int harvest_amount() const;

    // Lets the plant catch up with the clock. The crow sows what is not planted yet.
    GardenResult sync_growth();
    GardenResult plant_seed();
    // The code that `water` would refuse with now; "": it may be watered.
    [[nodiscard]] std::string_view why_no_water() const;
    GardenResult water();  // costs a golden drop
    GardenResult harvest();
    GardenResult ripen_for_first_harvest();  // only before the very first one
    // A present, paid once for each id. It comes from a place in the room, or from the crow.
    GardenResult gift_peanuts(int amount, const std::string& gift_id, Vec3 from = Vec3::none());

    GardenRules rules;
    std::function<std::string()> buff_picker;  // decides in place of chance

    Signal<const GardenResult&> action_completed;
    Signal<> ready_to_harvest;
    Signal<int, Vec3> peanuts_given;
    Signal<const PotBuffs&> buffs_changed;

private:
    GardenResult save(const Json& profile, GardenResult done);
    bool forget_times_to_come(std::int64_t now);
    std::string pick_buff();

    Ref<GameSession> session_;
    Random random_;
};
