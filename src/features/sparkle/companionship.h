#pragma once

#include <cstdint>
#include <string>

#include "platform/base/json.h"
#include "platform/tree/node.h"

class GameSession;

struct StoneStatus {
    int today = 0;      // formed on this game day
    int tier = 1;       // which one of the day is next
    int cost = 1;       // its sparkles ...
    int progress = 0;   // ... that are there ...
    int remaining = 1;  // ... and that are missing
    std::int64_t held = 0;
    int max = 0;  // 0: no limit
    bool full = false;
    int speed = 1;  // 1 to 3; 0 when full
};

// Turns time spent together into sparkles, and gathered sparkles into golden drops, the stones.
// Only time with the room open in front counts, and of that only what somebody can have spent
// there.
class Companionship final : public Node {
public:
    // Longer than anybody sits without a touch: who fell asleep, or left the app lying, is away.
    static constexpr double LEFT_ALONE_S = 200 * 60.0;

    void bind_session(GameSession& session);

    // Counts a frame. False while nothing counts or the last change could not be saved yet.
    bool advance(double delta);
    bool save_remainder();  // what is counted towards the next sparkle
    bool collect_one();     // a sparkle that waits in the room goes into the wallet
    bool clear_pending();
    void settle_spent();  // forms what the wallet's sparkles are enough for

    void touched() { untouched_s_ = 0.0; }
    [[nodiscard]] double left_alone_s() const { return untouched_s_ - LEFT_ALONE_S; }  // above 0

    // Golden drops that are in the wallet while the player has not seen them form yet.
    [[nodiscard]] int unformed_drops() const;
    bool form_drop();  // one has been seen

    [[nodiscard]] std::int64_t pending_count() const;
    [[nodiscard]] StoneStatus stone_status() const;
    [[nodiscard]] int speed_tier() const { return stone_status().speed; }
    [[nodiscard]] int sparkles_per_drop() const;  // of the next stone
    [[nodiscard]] std::string today() const;      // the game day
    [[nodiscard]] int stones_today() const;
    [[nodiscard]] bool stones_full() const;

    double seconds_per_sparkle = 60.0;
    int fixed_per_drop = 0;  // takes the place of the table's costs, if above 0
    bool paused = false;
    bool obscured = false;  // something of the system covers the room
    double pending_seconds = 0.0;

    Signal<int> stone_formed;  // how many there are of the day; once for all of one commit
    Signal<> sparkle_collected;
    Signal<int> unformed_changed;               // also once when it begins to count
    Signal<const StoneStatus&> stones_changed;  // a stone, another speed or another day

protected:
    void process(double dt) override;
    void notice(Notice what) override;

private:
    [[nodiscard]] int count_of_today(const Json& metadata) const;
    int settle(Json& profile) const;
    bool refused();
    bool keep_remainder();
    void check_stones_changed();
    void announce_unformed();

    Ref<GameSession> session_;
    double untouched_s_ = 0.0;
    double checkpoint_seconds_ = 0.0;  // counted since the remainder was saved
    double retry_in_ = 0.0;
    double next_check_s_ = 0.0;
    std::string stone_mark_;
    int told_unformed_ = -1;
};
