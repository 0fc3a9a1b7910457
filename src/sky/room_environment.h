#pragma once

#include "platform/tree/node.h"
#include "platform/tree/signal.h"
#include "sky/sky_state.h"

class GameSession;
class SkyClock;

// Keeps the room's own clock between visits: how far it goes ahead of the player's local time.
class RoomEnvironment final : public Node {
public:
    struct Context {
        int room_time_offset_minutes = 0;
        Weather weather = Weather::CLEAR_SKY;  // the one it is heading for
        DayPhase room_phase = DayPhase::DAY;
    };

    void bind(Node& gameplay);
    // Takes the stored offset over again, as after a hand of the clock was dragged in vain.
    void sync();
    [[nodiscard]] Context context() const;
    // -1440 to 1440; false when it is not kept.
    bool set_room_time_offset_minutes(int minutes);
    bool reset_room_time() { return set_room_time_offset_minutes(0); }

    Signal<const Context&> changed;

private:
    void drop_old_weather_override();

    GameSession* session_ = nullptr;
    SkyClock* sky_ = nullptr;
};
