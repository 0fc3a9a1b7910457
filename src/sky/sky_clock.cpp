/*
 * Works out the room's phase of day and weather, fades between them and tells others. Each tick
 * reads the room's minutes and the wanted weather, moves the weather fade on by the real time
 * passed, packs both into a SkyState and passes it on if it is new or was asked for at once.
 * process ticks at intervals, and a change of override ticks straight away. The calendar's weather
 * is drawn from date, slot and save_seed alone, so it can be worked out for other days too.
 */
#include "sky/sky_clock.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "core/game_session.h"
#include "platform/base/random.h"
#include "platform/device/clock.h"
#include "sky/atmosphere.h"
#include "sky/outside_vista.h"
#include "sky/story_calendar.h"

namespace {

constexpr double DAY_MINUTES = 1440.0;
constexpr int DAY_S = 86400;

// Must stay sorted by begins. Night stands at both ends, so midnight needs no fade.
constexpr struct {
    DayPhase phase;
    int begins;  // minute of the room's day
} PHASES[]{{DayPhase::NIGHT, 0},   {DayPhase::DAWN, 300},     {DayPhase::DAY, 390},
           {DayPhase::DUSK, 1050}, {DayPhase::EVENING, 1140}, {DayPhase::NIGHT, 1230}};
constexpr double PHASE_FADE = 10.0;  // minutes, half of them before the phase begins

constexpr double WEATHER_FADE_S = 120.0, WISH_FADE_S = 3.0, MANUAL_FADE_S = 4.0,
                 PREVIEW_FADE_S = 1.2;
constexpr double POLL_S = 0.25;
constexpr double QUICK_FADE_S = 5.0;  // in shorter ones it looks every frame

constexpr int SUNNY_DAYS[]{4};  // of the story

// How often each weather comes, from a day on. All players share the days that were and have read
// those that come, so what stands here never changes: whoever wants other chances, or has a new
// weather, adds a period that begins on a day still ahead.
struct Period {
    SkyClock::Date from;
    std::vector<SkyClock::Chance> winter, other_months;
};
const std::vector<Period>& periods() {
    using enum Weather;
    static const std::vector<Period> PERIODS{
        {.from = {1970, 1, 1},
         .winter = {{CLEAR_SKY, 0.5}, {OVERCAST, 0.2}, {RAIN, 0.1}, {SNOW, 0.2}},
         .other_months = {{CLEAR_SKY, 0.55}, {OVERCAST, 0.2}, {RAIN, 0.25}}},
    };
    return PERIODS;
}

const std::vector<SkyClock::Chance>& chances_on(const SkyClock::Date& date) {
    // The first period must begin before any date asked for, and the list must run by date, since
    // the last one begun wins.
    const Period* now = &periods().front();
    for (const Period& period : periods())
        if (period.from <= date)
            now = &period;
    return date.month == 12 || date.month <= 2 ? now->winter : now->other_months;
}

// For a slot that follows rain.
std::vector<SkyClock::Chance> without_rain(std::vector<SkyClock::Chance> chances) {
    std::erase_if(chances, [](const auto& chance) { return chance.weather == Weather::RAIN; });
    // What is left is scaled back to a sum of 1: 0.55 and 0.2 become about 0.733 and 0.267.
    double sum = 0.0;
    for (const SkyClock::Chance& chance : chances)
        sum += chance.weight;
    for (SkyClock::Chance& chance : chances)
        chance.weight /= sum;
    return chances;
}

double wrapped(double minutes) {
    const double rest = std::fmod(minutes, DAY_MINUTES);
    return rest < 0.0 ? rest + DAY_MINUTES : rest;
}

double seconds_since_start() {
    return static_cast<double>(Clock::ticks_us()) * 1e-6;
}

SkyClock::Date date_of(const DateTime& at) {
    return {at.year, at.month, at.day};
}

SkyClock::Date moved_by_days(SkyClock::Date date, int days) {
    const double noon = unix_time_of({date.year, date.month, date.day, 12}, 0);
    return date_of(date_time(noon + static_cast<double>(days) * DAY_S, 0));
}

// Coarse steps keep tick from telling of every tiny move: in a ten minute phase fade k changes
// only each 0.6 seconds.
float thousandths(double k) {
    return static_cast<float>(std::round(k * 1000.0) / 1000.0);
}

// "7:30" or "7"; whatever a part begins with counts, and nothing is 0.
double minutes_of(const std::string& text) {
    const std::size_t colon = text.find(':');
    const auto number = [](const char* from) {
        const double value = std::strtod(from, nullptr);
        return std::isfinite(value) ? value : 0.0;  // "nan" is one for it, too
    };
    return number(text.c_str()) * 60.0 +
           (colon == std::string::npos ? 0.0 : number(text.c_str() + colon + 1));
}

}  // namespace

// ---- the time of day

void SkyClock::entered() {
    if (const auto given = arguments().value("--clock"))
        forced_minutes_ = minutes_of(*given);
    if (const auto* outside = parent()->find<OutsideVista>("OutsideVista")) {
        if (const auto pick = outside->picked())
            manual_ = {pick->time, pick->weather};
    }
    tick(true);
}

double SkyClock::room_minutes() const {
    if (preview_)
        return preview_->minutes;
    if (forced_minutes_)
        return wrapped(*forced_minutes_ + room_time_offset_minutes);
    const LocalTime now = clock_->local_datetime();
    return wrapped(now.hour * 60 + now.minute + now.second / 60.0 + room_time_offset_minutes);
}

DayPhase SkyClock::phase_at(double minutes) {
    DayPhase phase = PHASES[0].phase;
    for (const auto& next : PHASES) {
        if (next.begins <= minutes)
            phase = next.phase;
    }
    return phase;
}

SkyClock::Blend SkyClock::phase_blend(double minutes) {
    for (std::size_t i = 1; i < std::size(PHASES); ++i) {
        // At 297, three minutes before dawn, into is -3 and k is 0.2, from night to dawn; at 300 k
        // is 0.5, where phase_at changes over too.
        const double into = minutes - PHASES[i].begins;
        if (std::abs(into) < PHASE_FADE / 2.0)
            return {PHASES[i - 1].phase, PHASES[i].phase, into / PHASE_FADE + 0.5};
    }
    const DayPhase phase = phase_at(minutes);
    return {phase, phase, 0.0};
}

// ---- the weather

Weather SkyClock::current_weather() const {
    if (manual_)
        return manual_->weather;
    if (wish_)
        return *wish_;
    if (sunny_today())
        return Weather::CLEAR_SKY;
    const int slot = static_cast<int>(room_minutes() / 60.0) / SLOT_HOURS;
    if (preview_)
        return rule_weather({preview_->date, slot});
    const LocalTime now = clock_->local_datetime();
    const int minutes = now.hour * 60 + now.minute + room_time_offset_minutes;
    // The offset can push the room into another date, and the slot must be drawn for that one:
    // 23:30 and 60 make 1470, a day ahead; 0:30 less 60 makes -30, which floor takes to -1 where a
    // cast alone would give 0. A forced time stays on today's date.
    const int days = forced_minutes_
                         ? 0
                         : static_cast<int>(std::floor(static_cast<double>(minutes) / DAY_MINUTES));
    return rule_weather({moved_by_days(date_of(now), days), slot});
}

std::array<Weather, SkyClock::SLOTS> SkyClock::day_forecast(Date date) const {
    std::array<Weather, SLOTS> day;
    for (int slot = 0; slot < SLOTS; ++slot)
        day[static_cast<std::size_t>(slot)] = rule_weather({date, slot});
    return day;
}

// The same for the same slot, on every device and in every version to come.
Weather SkyClock::rule_weather(Slot slot, bool check_previous) const {
    char key[64];
    // The text of the key is the seed, so another format would change the weather that slots get.
    const int size = std::snprintf(key, sizeof key, "%04d-%02d-%02d#%d#%d", slot.date.year,
                                   slot.date.month, slot.date.day, slot.number, save_seed);
    Random random(text_seed(key, static_cast<std::size_t>(size)));
    const std::vector<Chance>& chances = chances_on(slot.date);
    const Weather drawn = pick(chances, static_cast<double>(random.unit()));
    // Rain after rain is kept in about half the cases. The look back goes one slot only and takes
    // that slot's first draw, which may itself have been replaced. The calls of random.unit must
    // keep their order, as each moves the sequence on.
    if (drawn != Weather::RAIN || !check_previous ||
        rule_weather(previous_slot(slot), false) != Weather::RAIN || random.unit() >= 0.5f)
        return drawn;
    return pick(without_rain(chances), static_cast<double>(random.unit()));
}

Weather SkyClock::pick(std::span<const Chance> table, double draw) {
    // Draw 0.6 from 0.55, 0.2, 0.25 passes clear sky, leaves 0.05 and falls in overcast. The last
    // entry catches what rounding leaves over; the table must not be empty.
    for (const Chance& chance : table) {
        if (chance.weight > draw)
            return chance.weather;
        draw -= chance.weight;
    }
    return table.back().weather;
}

SkyClock::Slot SkyClock::previous_slot(Slot slot) {
    if (slot.number > 0)
        return {slot.date, slot.number - 1};
    return {moved_by_days(slot.date, -1), SLOTS - 1};
}

// ---- days of the story

int SkyClock::content_day() const {
    const auto* calendar = parent() ? parent()->find<StoryCalendar>("DialogueDirector") : nullptr;
    return calendar ? calendar->content_day_today() : story_day();
}

int SkyClock::story_day() const {
    const auto* session = parent() ? parent()->find<GameSession>("GameSession") : nullptr;
    if (!session || !session->initialized)
        return 0;
    const Json* done = session->view("events").find("onboarding_done");
    if (!done)
        return 0;
    const std::int64_t now = session->clock.now_unix();
    const std::int64_t bias = session->clock.local_datetime().utc_offset_minutes * 60;
    // The bias is added before the division, so days turn at local midnight. If onboarding ended
    // at 23:00, day 2 begins an hour later; the day itself is 1, and 0 means not yet finished.
    const auto day = [bias](std::int64_t at) {
        return std::floor(static_cast<double>(at + bias) / DAY_S);
    };
    return static_cast<int>(day(now) - day((*done)["at"].to_int(now))) + 1;
}

bool SkyClock::sunny_today() const {
    const Date today = date_of(clock_->local_datetime());
    // Once found sunny, the date stays so without asking the story again. It is the device's date,
    // not moved by the room's offset.
    if (sunny_date_ == today)
        return true;
    if (!std::ranges::count(SUNNY_DAYS, content_day()))
        return false;
    sunny_date_ = today;
    return true;
}

// ---- what overrules them

void SkyClock::set_manual(DayPhase time, Weather weather, bool immediate) {
    manual_ = {time, weather};
    tick(immediate);
}
void SkyClock::clear_manual() {
    manual_.reset();
    tick(false);
}
void SkyClock::set_wish(std::optional<Weather> weather, bool immediate) {
    wish_ = weather;
    tick(immediate);
}
void SkyClock::set_preview(double minutes, Date date) {
    // A manual pick would otherwise hide the preview, as tick and current_weather ask it first.
    manual_.reset();
    preview_ = {wrapped(minutes), date};
    tick(false);
}
void SkyClock::clear_preview() {
    if (!preview_)
        return;
    preview_.reset();
    tick(false);
}
std::optional<DayPhase> SkyClock::manual_time() const {
    return manual_ ? std::optional(manual_->time) : std::nullopt;
}

// ---- telling

void SkyClock::process(double dt) {
    poll_s_ -= dt;
    if (poll_s_ > 0.0)
        return;
    // Only a running fade under 5 seconds, by wish, pick or preview, is followed frame by frame;
    // the 120 second one moves about 0.002 a poll.
    poll_s_ = weather_k_ < 1.0 && fade_s() < QUICK_FADE_S ? 0.0 : POLL_S;
    tick(false);
}

void SkyClock::notice(Notice what) {
    if (what == Notice::resumed)
        tick(false);
}

// The first look at a loaded profile shows its weather at once.
void SkyClock::see_profile(bool& immediate) {
    if (profile_seen_ || !parent())
        return;
    const auto* session = parent()->find<GameSession>("GameSession");
    if (!session || !session->initialized)
        return;
    profile_seen_ = immediate = true;
    // It may have been set before the profile was there, so the story is asked again.
    sunny_date_.reset();
}

double SkyClock::fade_s() const {
    if (preview_)
        return PREVIEW_FADE_S;
    if (manual_)
        return MANUAL_FADE_S;
    return wish_ && weather_ == wish_ ? WISH_FADE_S : WEATHER_FADE_S;
}

void SkyClock::tick(bool immediate) {
    see_profile(immediate);
    // Whoever comes back after hours, or wakes the computer, finds the sky of that hour, not the
    // old one fading away.
    const auto away_s = static_cast<double>(clock_->elapsed_since(last_look_.value_or(0)));
    // At the very first look away_s is counted from 0 and means nothing, so last_look_ must be set
    // as well.
    immediate = immediate || (last_look_ && away_s >= WEATHER_FADE_S);
    last_look_ = clock_->now_unix();
    const Blend time =
        manual_ ? Blend{manual_->time, manual_->time, 0.0} : phase_blend(room_minutes());
    const Weather kind = current_weather();
    const double now = seconds_since_start(), passed = now - std::exchange(looked_at_s_, now);
    if (!weather_ || immediate) {
        weather_ = weather_prev_ = kind;
        weather_k_ = 1.0;
    } else if (kind == weather_prev_ && kind != *weather_) {  // it turns back on its way
        // What is seen stays the same: clear to rain at 0.3 becomes rain to clear at 0.7. After a
        // finished fade k goes from 1 to 0, the start of an ordinary one.
        std::swap(*weather_, weather_prev_);
        weather_k_ = 1.0 - weather_k_;
    } else if (kind != *weather_) {  // from the one that is seen, also if another was to come
        // Only two weathers can be blended, so the fade to a third starts from whichever had the
        // larger share: at 0.7 the one being faded to, at 0.3 the one before.
        if (weather_k_ >= 0.5)
            weather_prev_ = *weather_;
        weather_ = kind;
        weather_k_ = 0.0;
    } else {  // whoever wants the same weather only hastens it, and what has come stays
        weather_k_ = std::min(weather_k_ + passed / fade_s(), 1.0);
    }
    const double k = weather_k_;

    const SkyState next{.time_from = time.from,
                        .time_to = time.to,
                        .time_k = thousandths(time.k),
                        .weather_from = weather_prev_,
                        .weather_to = kind,
                        .weather_k = thousandths(k),
                        .time = time.k >= 0.5 ? time.to : time.from,
                        .weather = k >= 0.5 ? kind : weather_prev_};
    // told_ lets the first state through even if it equals the default one; an immediate look is
    // told even when nothing changed.
    if (told_ && next == state_ && !immediate)
        return;
    told_ = true;
    // Stored before anyone is told, since listeners may read state() while they answer, as
    // RoomEnvironment does for its phase.
    state_ = next;
    if (parent()) {
        if (auto* outside = parent()->find<OutsideVista>("OutsideVista"))
            outside->apply_sky(next, immediate);
        if (auto* atmosphere = parent()->find<Atmosphere>("Atmosphere"))
            atmosphere->set_sky(next, immediate);
    }
    changed.emit(next);
}
