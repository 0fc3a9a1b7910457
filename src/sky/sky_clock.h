#pragma once

#include <array>
#include <compare>
#include <optional>
#include <span>
#include <string>

#include "core/game_clock.h"
#include "platform/tree/node.h"
#include "platform/tree/signal.h"
#include "sky/sky_state.h"

// The room's own clock and weather. It turns the local time, moved by the room's offset, into a
// phase of the day, draws a weather for each three hours of the calendar, the same for every
// player, and tells `OutsideVista`, `Atmosphere` and whoever listens when either has changed.
class SkyClock final : public Node {
public:
    struct Date {
        int year = 1970, month = 1, day = 1;
        auto operator<=>(const Date&) const = default;
    };
    struct Slot {  // three hours of a day
        Date date;
        int number = 0;
    };
    struct Blend {
        DayPhase from, to;
        double k;
    };
    struct Chance {
        Weather weather;
        double weight;
    };
    static constexpr int SLOT_HOURS = 3, SLOTS = 24 / SLOT_HOURS;

    SkyClock() : Node("SkyClock") {}

    [[nodiscard]] double room_minutes() const;  // of the day, with their fraction
    [[nodiscard]] static DayPhase phase_at(double minutes);
    [[nodiscard]] static Blend phase_blend(double minutes);

    // The weather that it is, or will be once the fade has ended.
    [[nodiscard]] Weather current_weather() const;
    [[nodiscard]] std::array<Weather, SLOTS> day_forecast(Date date) const;
    [[nodiscard]] Weather rule_weather(Slot slot, bool check_previous = true) const;
    [[nodiscard]] static Weather pick(std::span<const Chance> table, double draw);
    [[nodiscard]] static Slot previous_slot(Slot slot);

    // What overrules the calendar: a developer's pick before a wish, a wish before the story's
    // sunny day, that before a preview of another day.
    void set_manual(DayPhase time, Weather weather, bool immediate = false);
    void clear_manual();
    void set_wish(std::optional<Weather> weather, bool immediate = false);
    void set_preview(double minutes, Date date);
    void clear_preview();
    [[nodiscard]] std::optional<DayPhase> manual_time() const;
    [[nodiscard]] bool previewing() const { return preview_.has_value(); }

    // Looks at the time now and tells what has changed; `immediate` skips a running fade.
    void tick(bool immediate);
    [[nodiscard]] const SkyState& state() const { return state_; }

    // From then on the time comes from there. It must outlive this node.
    void use_clock(const GameClock& clock) { clock_ = &clock; }
    int room_time_offset_minutes = 0;  // -1440 to 1440; call `tick` after a change
    int save_seed = 0;                 // another one gives other weather

    Signal<const SkyState&> changed;

protected:
    void entered() override;
    void process(double dt) override;
    void notice(Notice what) override;

private:
    struct Manual {
        DayPhase time;
        Weather weather;
    };
    struct Preview {
        double minutes;
        Date date;
    };

    [[nodiscard]] int content_day() const;
    [[nodiscard]] int story_day() const;
    [[nodiscard]] bool sunny_today() const;
    [[nodiscard]] double fade_s() const;
    void see_profile(bool& immediate);

    GameClock own_clock_;
    const GameClock* clock_ = &own_clock_;
    std::optional<double> forced_minutes_;
    std::optional<Manual> manual_;
    std::optional<Weather> wish_;
    std::optional<Preview> preview_;

    std::optional<Weather> weather_;  // the one being faded to
    Weather weather_prev_ = Weather::CLEAR_SKY;
    double weather_k_ = 1.0;    // of that fade
    double looked_at_s_ = 0.0;  // since the app started
    SkyState state_;
    bool told_ = false;
    double poll_s_ = 0.0;
    std::optional<std::int64_t> last_look_;  // at the device's clock
    bool profile_seen_ = false;
    mutable std::optional<Date> sunny_date_;  // stays sunny even when the story moves on
};
