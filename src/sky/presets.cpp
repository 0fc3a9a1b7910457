/*
 * Turns the JSON looks into the one Look that fits a phase, a weather and a minute. Loading
 * resolves what looks inherit and fills their gaps once, so that stored looks hold the same
 * parameters in the same order; mixing pairs them by position and rests on that. Composing finds
 * the place in a phase's course or the depth of the night, blends the clouded looks of night and
 * day, lets some of the clear hour through, and last blends between two phases and two weathers.
 * It changes nothing that is stored.
 */
#include "sky/presets.h"

#include <algorithm>
#include <cassert>

#include "platform/base/json_values.h"
#include "platform/base/log.h"
#include "platform/base/numbers.h"
#include "platform/device/folders.h"
#include "sky/weather.h"

namespace {

struct PhaseShare {
    float daylight;  // how much of a weather's look by day is left
    float tint;      // how far the clear look of the hour shines through
};
// DAY's tint of 0 is only a placeholder: compose works out its own from the minute. A value
// outside the enum counts as day.
PhaseShare share_of(DayPhase time) {
    switch (time) {
        case DayPhase::DAWN:
            return {0.45f, 0.3f};
        case DayPhase::DAY:
            return {1.0f, 0.0f};
        case DayPhase::DUSK:
            return {0.7f, 0.35f};
        case DayPhase::EVENING:
            return {0.3f, 0.3f};
        case DayPhase::NIGHT:
            return {0.0f, 0.0f};
    }
    return {1.0f, 0.0f};
}

// Texts and lists of four are colours as authored, lists of three are vectors.
Parameter parameter(const Json& value) {
    if (value.is_text())
        return Color::parse(value.to_text());
    if (value.is_number())
        return value.to_float();
    const auto at = [&](int i) { return value[i].to_float(); };
    // The length alone decides the type. It has to be the same for a parameter in all looks, or
    // mixing jumps instead of blending.
    if (value.size() == 3)
        return Vec3{at(0), at(1), at(2)};
    return Color{at(0), at(1), at(2), at(3)};
}

ParameterGroup parameters(const Json& group) {
    ParameterGroup all;
    for (const auto& [name, value] : group.entries())
        all.emplace_back(name, parameter(value));
    // Sorted by name, because mix pairs two groups by index and looks may list their parameters in
    // different orders.
    std::ranges::sort(all, {}, &ParameterGroup::value_type::first);
    return all;
}

Look look(const Json& groups) {
    const Json& room = groups["room"];
    const Json& paint = groups["paint"];
    return {.sky = parameters(groups["sky"]),
            .cloud = parameters(groups["cloud"]),
            .mtn = parameters(groups["mtn"]),
            .mood = parameters(groups["mood"]),
            .room = {.ambient = room["ambient"].to_float(),
                     .ambient_color = Color::parse(room["ambient_color"].to_text()),
                     .sun = room["sun"].to_float(),
                     .sun_color = Color::parse(room["sun_color"].to_text()),
                     .spill = room["spill"].to_float(),
                     .shafts = room["shafts"].to_float(),
                     .fill = room["fill"].to_float(),
                     .sun_rot = to_vec3(room["sun_rot"]),
                     .lamp = room["lamp"].to_bool(),
                     .lamp_energy = room["lamp_energy"].to_float()},
            .paint = {.light = {.sky = to_vec3(paint["above"]),
                                .ground = to_vec3(paint["below"]),
                                .fill = to_vec3(paint["fill"]),
                                .window = to_vec3(paint["window"]),
                                .through = to_vec3(paint["through"]),
                                .bounce = to_vec3(paint["bounce"]),
                                .bounce_tilt = to_vec3(paint["bounce_tilt"]),
                                .rim = paint["rim"].to_float()},
                      .exposure = paint["exposure"].to_float(1.0f),
                      .glow = paint["glow"].to_float(),
                      .glow_from = paint["glow_from"].to_float(1.0f),
                      .dark_tint = to_vec3(paint["dark_tint"]),
                      .light_tint = to_vec3(paint["light_tint"]),
                      .desk_bounce = paint["desk_bounce"].to_float(),
                      .blanket = paint["blanket"].to_float(),
                      .blanket_color = Color::parse(paint["blanket_color"].to_text())}};
}

// Groups with some of their values replaced.
Json laid_over(Json groups, const Json& changes) {
    // Replaces key by key, not group by group: a change that names one value of a group leaves its
    // other values as they were.
    for (const auto& [name, values] : changes.entries()) {
        for (const auto& [key, value] : values.entries())
            groups.edit(name).set(key, value);
    }
    return groups;
}

// Resolves "like" from the deepest base upwards, so the nearest look has the last word. If A is
// like B and B is like C, C is laid down first, then B's values, then A's. The chain has to end in
// a look without "like".
Json groups_of(const Json& looks, const std::string& name) {
    const Json& own = looks[name];
    return own.contains("like") ? laid_over(groups_of(looks, own["like"].to_text()), own) : own;
}

ParameterGroup mix(const ParameterGroup& from, const ParameterGroup& to, float k) {
    // Compares sizes only, and only in builds with assertions; that the names match comes from
    // Book::read and the sorting.
    assert(from.size() == to.size() && "every look names the same parameters");
    ParameterGroup mixed = to;
    for (std::size_t i = 0; i < mixed.size(); ++i)
        mixed[i].second = ::mix(from[i].second, to[i].second, k);
    return mixed;
}

}  // namespace

Parameter mix(const Parameter& from, const Parameter& to, float k) {
    // Values of different types have nothing between them, so the target is taken at once, however
    // small k is.
    if (from.index() != to.index())
        return to;
    if (const auto* number = std::get_if<float>(&to))
        return lerp(std::get<float>(from), *number, k);
    if (const auto* color = std::get_if<Color>(&to))
        return lerp(std::get<Color>(from), *color, k);
    if (const auto* direction = std::get_if<Vec3>(&to))
        return lerp(std::get<Vec3>(from), *direction, k);
    return to;
}

// The lamp is on or off and cannot be blended: it switches at the halfway point, so 0.49 still
// keeps the old state and 0.5 has the new one. The sun's angles are mixed as plain numbers,
// without seeking the shorter way round: halfway between 170 and -170 degrees is 0.
Look::Room mix(const Look::Room& from, const Look::Room& to, float k) {
    return {.ambient = lerp(from.ambient, to.ambient, k),
            .ambient_color = lerp(from.ambient_color, to.ambient_color, k),
            .sun = lerp(from.sun, to.sun, k),
            .sun_color = lerp(from.sun_color, to.sun_color, k),
            .spill = lerp(from.spill, to.spill, k),
            .shafts = lerp(from.shafts, to.shafts, k),
            .fill = lerp(from.fill, to.fill, k),
            .sun_rot = lerp(from.sun_rot, to.sun_rot, k),
            .lamp = k >= 0.5f ? to.lamp : from.lamp,
            .lamp_energy = lerp(from.lamp_energy, to.lamp_energy, k)};
}

Look mix(const Look& from, const Look& to, float k) {
    // The ends give back one look untouched, which saves the work and also keeps a k outside 0 to
    // 1 from overshooting.
    if (k <= 0.0f)
        return from;
    if (k >= 1.0f)
        return to;
    const Look::Paint &a = from.paint, &b = to.paint;
    return {.sky = mix(from.sky, to.sky, k),
            .cloud = mix(from.cloud, to.cloud, k),
            .mtn = mix(from.mtn, to.mtn, k),
            .mood = mix(from.mood, to.mood, k),
            .room = mix(from.room, to.room, k),
            .paint = {.light = mix(a.light, b.light, k),
                      .exposure = lerp(a.exposure, b.exposure, k),
                      .glow = lerp(a.glow, b.glow, k),
                      .glow_from = lerp(a.glow_from, b.glow_from, k),
                      .dark_tint = lerp(a.dark_tint, b.dark_tint, k),
                      .light_tint = lerp(a.light_tint, b.light_tint, k),
                      .desk_bounce = lerp(a.desk_bounce, b.desk_bounce, k),
                      .blanket = lerp(a.blanket, b.blanket, k),
                      .blanket_color = lerp(a.blanket_color, b.blanket_color, k)}};
}

// Null if the group has no such name. The pointer leads into the group itself, so it holds only as
// long as the group lives and is not changed.
const Parameter* value_of(const ParameterGroup& group, std::string_view name) {
    const auto found = std::ranges::find(group, name, &ParameterGroup::value_type::first);
    return found == group.end() ? nullptr : &found->second;
}

// The file is read at the first call and kept until the program ends.
const Presets& Presets::shared() {
    static const Presets presets(read_data("features/sky/looks.json"));
    return presets;
}

// The looks while they are read. What is missing is named, and "Overcast" stands in for it: the sky
// of a new weather can be made bit by bit.
class Presets::Book {
public:
    // Inheritance is resolved before the check for gaps, so a value that comes through "like" does
    // not count as missing. whole_ has to be ready before the loop, since read goes by it.
    explicit Book(const Json& looks) : looks_(looks), whole_(groups_of(looks, STAND_IN)) {
        for (const auto& [name, groups] : looks.entries())
            read_[name] = read(groups_of(looks, name), name);
    }

    [[nodiscard]] Look named(const std::string& name) const {
        if (const auto found = read_.find(name); found != read_.end())
            return found->second;
        log_warning("looks.json has no look " + name);
        return look(whole_);
    }
    // Looks are mixed value by value, so each must have all of them.
    [[nodiscard]] Look read(const Json& groups, const std::string& name) const {
        Json all = Json::object({});
        for (const auto& [group, values] : whole_.entries()) {
            for (const auto& [key, usual] : values.entries()) {
                const Json* own = groups[group].find(key);
                if (!own)
                    log_warning("looks.json: " + name + " has no " + key + " in its " + group);
                all.edit(group).set(key, own ? *own : usual);
            }
        }
        return look(all);
    }
    // Stops are kept in the order of the file, which has to be by rising minute, because
    // Presets::at searches them by halves. A stop with "toward" is mixed here once: a share of
    // 0.25 gives three quarters of "look" and one quarter of "toward".
    [[nodiscard]] Course course(const Json& courses, std::string_view name) const {
        Course course;
        for (const Json& stop : courses[name].items()) {
            Look at = named(stop["look"].to_text());
            if (stop.contains("toward"))
                at = mix(at, named(stop["toward"].to_text()), stop["share"].to_float());
            course.push_back({stop["minute"].to_real(), std::move(at)});
        }
        // Presets::at takes the front of a course without asking, so none may be empty.
        if (course.empty()) {
            log_warning("looks.json has no day for " + std::string(name));
            course.push_back({0.0, named(STAND_IN)});
        }
        return course;
    }
    // Each weather names only what differs from a night under any clouds, and the dark one what
    // differs from the bright one.
    [[nodiscard]] Night clouded_night(const Json& nights, std::string_view name) const {
        const Json& own = nights[name];
        // Later layers win: the base look, "every" bright, "every" dark, the weather's bright, the
        // weather's dark. A value in both "every" dark and the weather's own bright therefore
        // keeps the weather's one, even in the dark look.
        const auto night = [&](const char* base, bool dark) {
            Json groups = laid_over(groups_of(looks_, base), nights["every"]["bright"]);
            if (dark)
                groups = laid_over(groups, nights["every"]["dark"]);
            groups = laid_over(groups, own["bright"]);
            return read(dark ? laid_over(groups, own["dark"]) : groups, std::string(name));
        };
        return {night("NightBright", false), night("NightDark", true)};
    }

private:
    static constexpr const char* STAND_IN = "Overcast";
    // Only a reference: the book must not outlive the JSON it reads, and is local to the
    // constructor of Presets for that.
    const Json& looks_;
    const Json whole_;
    std::map<std::string, Look> read_;
};

Presets::Presets(const Json& file)
    : day_tint_(file["day_tint"].to_float()), palette_(file["palette"]) {
    const Book book(file["looks"]);
    // NIGHT has no course; compose takes clear_night_ for it instead of looking here.
    for (const DayPhase phase : {DayPhase::DAWN, DayPhase::DAY, DayPhase::DUSK, DayPhase::EVENING})
        clear_day_[phase] = book.course(file["course"], name_of(phase));
    clear_night_ = {book.named("NightBright"), book.named("NightDark")};
    for (const WeatherRow& row : WEATHERS) {
        // Clear weather gets no entry in the clouded maps, so compose must return before it looks
        // there, as at() throws for a missing key.
        if (row.weather == Weather::CLEAR_SKY)
            continue;
        clouded_day_[row.weather] = book.course(file["clouded_day"], row.looks_like);
        clouded_night_[row.weather] = book.clouded_night(file["night_weather"], row.looks_like);
    }
}

Look Presets::at(const Course& course, double minutes) {
    // Finds the first stop strictly after the minute. On a stop's own minute that stop is the last
    // one and the way into the next is 0. Outside the course the first or last look holds; it does
    // not wrap round at midnight.
    const auto next = std::ranges::upper_bound(course, minutes, {}, &Stop::minute);
    if (next == course.begin())
        return course.front().look;
    if (next == course.end())
        return course.back().look;
    const Stop& last = *std::prev(next);
    // The divisor is above 0 even when two stops share a minute, since next lies after `minutes`
    // and last does not. With stops at 480 and 600, minute 540 is 0.5 of the way.
    const auto into = static_cast<float>((minutes - last.minute) / (next->minute - last.minute));
    return mix(last.look, next->look, smoothstep(0.0f, 1.0f, into));
}

float Presets::night_depth_at(double minutes) {
    const auto m = static_cast<float>(minutes);
    if (m >= 1230.0f)
        return smoothstep(1230.0f, 1410.0f, m);
    return m < 300.0f ? 1.0f - smoothstep(150.0f, 300.0f, m) : 0.0f;
}

Look Presets::at(const Night& night, double minutes) {
    return mix(night.bright, night.dark, night_depth_at(minutes));
}

Look Presets::compose(DayPhase time, Weather weather, double minutes) const {
    const Look hour =
        time == DayPhase::NIGHT ? at(clear_night_, minutes) : at(clear_day_.at(time), minutes);
    if (weather == Weather::CLEAR_SKY)
        return hour;
    const PhaseShare share = share_of(time);
    float tint = share.tint;
    if (time == DayPhase::DAY) {  // noon stays pure, morning and afternoon shine through
        const auto m = static_cast<float>(minutes);
        // Full day_tint_ up to 8:00 and from 16:00, none from 11:00 to 14:00. At 9:30, minute 570,
        // the first step is at 0.5 and the second at 0, which leaves half of day_tint_.
        tint = day_tint_ * (1.0f - smoothstep(480.0f, 660.0f, m) + smoothstep(840.0f, 960.0f, m));
    }
    // Night and day under clouds are mixed first, then the clear hour over both. At dusk, with
    // shares of 0.7 and 0.35, that makes 0.195 night, 0.455 day and 0.35 clear hour.
    Look look = mix(mix(at(clouded_night_.at(weather), minutes),
                        at(clouded_day_.at(weather), minutes), share.daylight),
                    hour, tint);
    // Has to come after the mixing, which would bring the clear hour's beams back in.
    if (time == DayPhase::DAY)  // no sunbeams under clouds, however warm the hour
        look.room.spill = look.room.shafts = 0.0f;
    return look;
}

// Blends the phases within each weather, then the two weathers. With time_k 0.5 and weather_k
// 0.25, the old phase in the old weather weighs 0.375. While both change, four looks are composed;
// the early returns spare that when the phase has not begun to change or the weather has fully
// arrived.
Look Presets::compose(const SkyState& s, double minutes) const {
    const auto at = [&](Weather weather) {
        if (s.time_k <= 0.0f)
            return compose(s.time_from, weather, minutes);
        return mix(compose(s.time_from, weather, minutes), compose(s.time_to, weather, minutes),
                   s.time_k);
    };
    if (s.weather_k >= 1.0f)
        return at(s.weather_to);
    return mix(at(s.weather_from), at(s.weather_to), s.weather_k);
}
