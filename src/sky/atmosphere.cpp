/*
 * Turns the state of the sky and the time of day into what is drawn: the materials of sky, clouds,
 * mountains and house, and the light in the room. set_sky() stores the state and composes a target
 * look; process() moves the minutes, blends from_ into target_ as t_ goes from 0 to 1, and calls
 * push() when something visible changed. push() finds the sun first and then writes current_ to
 * the outside, the house and the room. Until set_up() has run and a first state has come,
 * process() does nothing.
 */
#include "sky/atmosphere.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/device/arguments.h"
#include "platform/device/clock.h"
#include "platform/space/visual.h"
#include "room/lamp_switch.h"
#include "room/painted_pictures.h"
#include "room/quality_profile.h"
#include "sky/back_portal.h"
#include "sky/far_scenery.h"
#include "sky/lens.h"
#include "sky/lighting_rig.h"
#include "sky/meadow_controls.h"
#include "sky/outside_vista.h"
#include "sky/room_lights.h"
#include "sky/sky_clock.h"
#include "sky/sun_patch.h"
#include "sky/warm_glow.h"
#include "sky/weather_flare.h"

namespace {

// The sun's path: 0 is straight out of the window, positive to the left.
struct SunKey {
    float minute, azimuth_deg, elevation_deg;
};
// Minutes since midnight, then azimuth and elevation in degrees. The minutes have to rise from key
// to key, because sun_at() takes the first key that lies after the time asked for.
constexpr SunKey SUN_KEYS[]{{305, 155, -8}, {345, 150, 0}, {450, 120, 14}, {600, 80, 28},
                            {720, 45, 35},  {800, 28, 34}, {930, 24, 24},  {1062, 20, 9},
                            {1095, 18, 0},  {1135, 16, -8}};
constexpr float KEY_LINGER = 0.6f;
// From dawn to early afternoon the key light turns from high outside the window to the sun itself.
constexpr float KEY_TURN_FROM = 345.0f, KEY_TURN_TO = 780.0f;
constexpr Vec3 KEY_AT_DAWN{0.0f, 0.64f, -0.77f};
constexpr float KEY_LOWEST_DEG = 7.0f;
constexpr float SHARP_SUN_DEG = 1.2f, CLOUDED_SUN_DEG = 6.0f;
constexpr float CLOUDED_SUN = 0.45f;  // more would throw an evening's shadows in the rain

// Steps too small to be seen, but rare: each one draws the whole picture anew.
constexpr double MINUTE_STEP = 0.5;
// A clock that was turned: the hours in between go by, sun, colours and clouds.
constexpr double DAY_MINUTES = 1440.0, TURNED_MINUTES = 5.0;
// Smaller changes of the storm are held back in follow_storm(), except for those that reach 0 or
// 1.
constexpr float STORM_STEP = 0.02f;

// The least that is left at night while the room's lights are on.
constexpr float NIGHT_AMBIENT = 0.22f, NIGHT_FILL = 0.16f, NIGHT_COLOR_SHARE = 0.5f;
constexpr Color NIGHT_AMBIENT_COLOR = Color::hex(0x5E6A92);

constexpr float FILL_GAIN = 1.2f;  // of the sky on the house
// A finger or the crow's shadow may meet these; the rest of the house outdoors is only drawn.
constexpr std::array ROUND_THE_WINDOW{"ExteriorShell01_mesh", "climbing_rose_mesh"};
constexpr float BED_SINKS_M = 0.35f;
constexpr float LAMP_UNIT = 0.52f;  // this renderer's lamp beside the look's

// The minute that stands for a time of day set by hand. Night is 0, before the first sun key, so
// the sun is below the horizon; dusk is 1062, exactly on the key with an elevation of 9 degrees.
double pinned_minutes(DayPhase time) {
    switch (time) {
        case DayPhase::DAWN:
            return 375.0;
        case DayPhase::DAY:
            return 800.0;
        case DayPhase::DUSK:
            return 1062.0;
        case DayPhase::EVENING:
            return 1150.0;
        case DayPhase::NIGHT:
            return 0.0;
    }
    return 800.0;
}

// A unit vector toward a point in the sky. Azimuth 0 at elevation 0 gives (0, 0, -1), straight out
// of the window; azimuth 90 gives (-1, 0, 0), to the left.
Vec3 toward(float azimuth_deg, float elevation_deg) {
    const float az = radians(azimuth_deg), el = radians(elevation_deg);
    return {-std::sin(az) * std::cos(el), std::sin(el), -std::cos(az) * std::cos(el)};
}

SunKey sun_at(float minute) {
    constexpr auto LAST = std::size(SUN_KEYS) - 1;
    // Before the first key and after the last the sun rests there, 8 degrees below the horizon, so
    // nothing has to be blended across midnight.
    if (minute <= SUN_KEYS[0].minute)
        return SUN_KEYS[0];
    for (std::size_t i = 0; i < LAST; ++i) {
        const SunKey &a = SUN_KEYS[i], &b = SUN_KEYS[i + 1];
        if (minute >= b.minute)
            continue;
        // Blends the straight way with a soft one, so that the sun slows a little at each key. At
        // 487.5, a quarter of the way from 450 to 600, u = 0.25 and k = 0.194: azimuth 112.3,
        // elevation 16.7.
        const float u = unlerp(a.minute, b.minute, minute);
        const float k = lerp(u, smoothstep(0.0f, 1.0f, u), KEY_LINGER);
        return {minute, lerp(a.azimuth_deg, b.azimuth_deg, k),
                lerp(a.elevation_deg, b.elevation_deg, k)};
    }
    return SUN_KEYS[LAST];
}

// For half an hour, as the sun goes, the sky burns.
float ember_at(double minutes) {
    // 1 at minute 1084 and 0.37 at 23 minutes before or after.
    constexpr double MOST = 1084.0, WIDE = 23.0;
    const double away = (minutes - MOST) / WIDE;
    return static_cast<float>(std::exp(-away * away));
}

// The moon crosses the window from left to right while the night lasts.
Vec3 moon_at(double minutes) {
    constexpr double RISES = 1230.0, SETS = 1740.0;
    // The hours after midnight count on from the evening: minute 60 becomes 1500, so u = 270 / 510
    // = 0.53, near the highest point of 13 degrees. Outside the night u stays at 0 or 1.
    const double into = minutes < 720.0 ? minutes + 1440.0 : minutes;
    const float u = std::clamp(static_cast<float>((into - RISES) / (SETS - RISES)), 0.0f, 1.0f);
    return toward(lerp(11.0f, -5.0f, u), 8.0f + 5.0f * std::sin(PI * u));
}

// A low sun would pass over the desk.
Vec3 raised(Vec3 sun) {
    const float least = radians(KEY_LOWEST_DEG);
    // Takes a unit vector. A sun lower than 7 degrees, even one below the horizon, keeps its
    // heading and is lifted to 7.
    if (sun.y >= std::sin(least))
        return sun;
    return sun.flat().normalized() * std::cos(least) + UP * std::sin(least);
}

Look::Room night_lift(Look::Room room, float lit) {
    // With ambient 0.17 and the lights fully on, k is 0.5: the colour goes a quarter of the way to
    // the night's and the ambient rises to 0.22. With lit at 0 nothing changes, and a brighter
    // room is never darkened.
    if (room.ambient < NIGHT_AMBIENT) {
        const float k = std::clamp((NIGHT_AMBIENT - room.ambient) / 0.1f, 0.0f, 1.0f);
        room.ambient_color =
            lerp(room.ambient_color, NIGHT_AMBIENT_COLOR, NIGHT_COLOR_SHARE * k * lit);
        room.ambient = lerp(room.ambient, NIGHT_AMBIENT, lit);
    }
    room.fill = std::max(room.fill, lerp(room.fill, NIGHT_FILL, lit));
    return room;
}

Look::Room stormy_room(Look::Room room, float storm) {
    room.ambient *= lerp(1.0f, 0.52f, storm);
    room.ambient_color = lerp(room.ambient_color, Color::hex(0x56667C), 0.7f * storm);
    room.sun *= lerp(1.0f, 0.45f, storm);
    room.sun_color = lerp(room.sun_color, Color::hex(0x7A8898), 0.7f * storm);
    room.fill *= lerp(1.0f, 0.5f, storm);
    return room;
}

}  // namespace

void Atmosphere::ready() {
    // set_up() adds siblings to the parent and searches the whole room, so it waits until this
    // node's own ready() is over.
    defer([this] { set_up(); });
}

void Atmosphere::set_up() {
    rig_ = parent()->find<LightingRig>("LightingRig");
    outside_ = parent()->find<OutsideVista>("OutsideVista");
    // Without the vista sky_mat_ stays null. set_sky() then returns at once, told_ stays false and
    // process() never gets to the pointers that are missing.
    if (!outside_)
        return;
    if (const auto given = arguments().value("--sun-hour")) {
        // 13.5 gives minute 810. Text that is no number reads as 0 and leaves the clock in charge.
        if (const double hour = std::strtod(given->c_str(), nullptr); hour > 0.0)
            sun_override_minutes_ = hour * 60.0;
    }
    const auto material = [](const char* program) {
        auto made = std::make_shared<Material>(program);
        made->set("tile", painted_picture("sky_tile"));
        made->set("heaps", painted_picture("sky_heaps"));
        return made;
    };
    sky_mat_ = material("materials/shaders/atmo_sky");
    cloud_mat_ = material("materials/shaders/atmo_cloud");
    mtn_mat_ = material("materials/shaders/atmo_mountain");
    scenery_ = &outside_->add(
        std::make_unique<FarScenery>(FarScenery::Materials{sky_mat_, mtn_mat_, cloud_mat_},
                                     QualityProfile::built_for_weak_phones(), cloud_day));
    // Only possible now, since the scenery makes this value itself.
    sky_mat_->set("day_own", scenery_->day_own());
    if (const auto share = arguments().value("--graphic"))
        set_graphic(std::strtof(share->c_str(), nullptr));
    for (const char* outdoors : {"ExteriorShell01", "flower_bed", "climbing_rose"}) {
        Node* node = parent()->find(outdoors);
        if (!node)
            continue;
        node->visit([this](Node& below) {
            auto* mesh = as<MeshNode>(&below);
            if (!mesh || !mesh->mesh())
                return;
            mesh->set_outdoors(true);
            // True for meshes that are not named in ROUND_THE_WINDOW.
            mesh->mesh()->only_drawn = !std::ranges::count(ROUND_THE_WINDOW, mesh->name());
            for (const Surface& surface : mesh->mesh()->surfaces) {
                surface.material->set_program("materials/shaders/house_toon");
                // Collected for push_house(), which writes the sky's shade into them at every
                // push.
                house_.push_back(surface.material);
            }
        });
    }
    if (!arguments().has("--no-back-portal"))
        portal_ = &parent()->add(std::make_unique<BackPortal>());
    if (!arguments().has("--no-warm-glow"))
        parent()->add(std::make_unique<WarmGlow>());
    if (!arguments().has("--no-flare"))
        parent()->add(std::make_unique<WeatherFlare>(*this));
    parent()->add(std::make_unique<SunPatch>());
    clock_ = &parent()->add(std::make_unique<SkyClock>());
    if (MeadowControls::wanted())
        add_developer_tools();
}

void Atmosphere::add_developer_tools() {
    add(std::make_unique<MeadowControls>(*outside_));
    add(std::make_unique<Lens>(*parent()));
}

void Atmosphere::set_graphic(float share) {
    graphic_ = share;
    // Before set_up() the materials are still null; the share is then only remembered.
    for (const MaterialRef& m : {sky_mat_, cloud_mat_, mtn_mat_}) {
        if (m)
            m->set("graphic", share);
    }
    if (outside_) {
        for (const MaterialRef& m : outside_->live_materials())
            m->set("graphic", share);
    }
}

void Atmosphere::set_preset(std::string_view name, bool immediate) {
    // Passes only the weather to the vista. The colours of the sky come by way of set_sky().
    if (outside_)
        outside_->set_weather(name, immediate);
}

double Atmosphere::sun_minutes() const {
    // The order decides: a time given at the start beats everything, then a time of day set by
    // hand, then the clock's own minutes. Without a clock it is day.
    if (sun_override_minutes_)
        return *sun_override_minutes_;
    if (!clock_)
        return pinned_minutes(DayPhase::DAY);
    const auto pinned = clock_->manual_time();
    return pinned ? pinned_minutes(*pinned) : clock_->room_minutes();
}

void Atmosphere::set_sky(const SkyState& state, bool immediate) {
    if (!sky_mat_)
        return;
    // Looked up again, because a call that comes while set_up() is still adding the clock would
    // find clock_ not yet set.
    clock_ = parent()->find<SkyClock>("SkyClock");
    // Another name without a fade is a leap, and so is a fade that begins anew half-way.
    if (immediate || !told_) {
        // Takes the time over at once, without letting the hours go by.
        minutes_ = sun_minutes();
        turned_ = false;
    } else if (std::abs(std::remainder(sun_minutes() - minutes_, DAY_MINUTES)) > TURNED_MINUTES) {
        turned_ = true;
    }
    // A state that fades by itself carries its blend in time_k and weather_k and needs no help.
    // Only a new name without such a fade, or a weather fade that changes its goal half-way, is
    // bridged with a leap here.
    const bool settled = state.time_k == 0.0f && state.weather_k >= 1.0f;
    const bool renamed =
        state_ && ((state_->time != state.time && !turned_) || state_->weather != state.weather);
    const bool turned = state_ && state_->weather_k < 1.0f && state.weather_k < 1.0f &&
                        state_->weather_to != state.weather_to;
    const bool leap = !immediate && told_ && ((settled && renamed) || turned);
    state_ = state;
    target_ = look_now();
    if (leap) {
        // Starts from what is drawn now, so that a leap during another leap does not jump.
        from_ = current_;
        t_ = 0.0f;
    } else if (immediate || !told_) {
        t_ = 1.0f;
    }
    told_ = true;
    // During a leap nothing is pushed here: process() does it in each frame until t_ is 1.
    if (t_ >= 1.0f) {
        current_ = target_;
        push();
    }
}

void Atmosphere::process(double dt) {
    if (!told_)
        return;
    const double shown = minutes_;
    follow_clock(dt);
    // The target follows the time even during a leap, while from_ stays where it was.
    if (minutes_ != shown) {
        target_ = look_now();
        if (t_ >= 1.0f) {
            current_ = target_;
            push();
        }
    }
    if (t_ < 1.0f) {
        t_ = std::min(t_ + static_cast<float>(dt) / transition_seconds, 1.0f);
        current_ = mix(from_, target_, smoothstep(0.0f, 1.0f, t_));
        push();
    }
    follow_storm();
    // air_seconds() changes in steps, so comparing the floats exactly is enough to catch a new
    // one. While the hours go by, the clouds are updated in every frame as well.
    if (const float drift_s = air_seconds(CLOUD_STEP_S); drift_s != drift_s_ || turned_) {
        drift_s_ = drift_s;
        scenery_->drift(static_cast<double>(Clock::ticks_us()) * 1e-6);
        const double sun_at = minutes_;
        for (const MaterialRef& m : {sky_mat_, cloud_mat_}) {
            m->set("drift_s", drift_s);
            m->set("day_turn", static_cast<float>(sun_at / 1440.0));
            m->set("ember", ember_at(sun_at) * outside_->daylight());
        }
    }
    // Set in every frame, since a flash is shorter than the steps above.
    const float flash = outside_->lightning()->flash();
    for (const MaterialRef& m : {sky_mat_, cloud_mat_, mtn_mat_})
        m->set("flash", flash);
}

// While the hours go by, what they are called follows them, not the clock.
Look Atmosphere::look_now() const {
    // Needs a state: set_sky() stores it before it calls this, and process() waits for told_.
    SkyState shown = *state_;
    if (turned_) {
        const SkyClock::Blend phase = SkyClock::phase_blend(minutes_);
        shown.time_from = phase.from;
        shown.time_to = phase.to;
        shown.time_k = static_cast<float>(phase.k);
    }
    return Presets::shared().compose(shown, minutes_);
}

void Atmosphere::follow_clock(double dt) {
    const double now = std::floor(sun_minutes() / MINUTE_STEP) * MINUTE_STEP;
    // The shorter way round the day, with its sign: from 1430 to 10 it is +20, not -1420.
    const double left = std::remainder(now - minutes_, DAY_MINUTES);
    // Once set, this stays until the spring has arrived, even when less than five minutes are
    // left.
    turned_ |= std::abs(left) > TURNED_MINUTES;
    if (!turned_) {
        // In normal running the time simply moves on by half a minute: a clock at 601.37 shows
        // 601.0.
        if (std::abs(left) >= MINUTE_STEP)
            minutes_ = now;
        return;
    }
    // A spring that does not swing: a hand that goes on turning finds the sky on its way.
    const double pull = 7.5 / static_cast<double>(transition_seconds), keeps = std::exp(-pull * dt);
    // The exact solution of a critically damped spring for a step of dt, so the length of a frame
    // does not change the path. With pull = 1, dt = 0.1, 120 minutes left and no speed yet, gain
    // is -12, behind is -119.4, and rush_ becomes 10.9 minutes a second.
    const double gain = (rush_ - pull * left) * dt;
    const double behind = (gain - left) * keeps;
    rush_ = (rush_ - pull * gain) * keeps;
    // Within half a minute it arrives exactly, and the speed is cleared for the next turn.
    if (std::abs(behind) < MINUTE_STEP) {
        turned_ = false;
        rush_ = 0.0;
        minutes_ = now;
        return;
    }
    // Adding a day keeps the result from being negative: now = 10 and behind = -30 give 1420.
    minutes_ = std::fmod(now + behind + DAY_MINUTES, DAY_MINUTES);
}

// Storms swell and the room's lights fade in their own time.
void Atmosphere::follow_storm() {
    const float storm = outside_->heavy_rain() * outside_->weather_mix().z;
    const float lit = rig_ ? rig_->room_lights->level() : 0.0f;
    // From 0.985 to 1 is less than a step, but without this the storm would stop just short of its
    // end, and a trace of it would remain after it has passed.
    const bool arrived = (storm == 0.0f || storm >= 1.0f) && storm != storm_;
    if (std::abs(storm - storm_) < STORM_STEP && !arrived && lit == lit_)
        return;
    // Stored before push(), which reads both members.
    storm_ = storm;
    lit_ = lit;
    push();
}

void Atmosphere::find_sun() {
    const auto minute = static_cast<float>(minutes_);
    const SunKey at = sun_at(minute);
    sun_to_ = toward(at.azimuth_deg, at.elevation_deg);
    // How far the real sun counts: 0 up to 3 degrees below the horizon, 0.5 at 1 degree above it,
    // 1 from 5 degrees.
    sun_day_ = smoothstep(-3.0f, 5.0f, at.elevation_deg);
}

void Atmosphere::push() {
    // Has to come first: the outside and key_turn() read sun_to_ and sun_day_.
    find_sun();
    push_outside(current_);
    push_house(current_);
    if (rig_)
        push_room(current_);
}

void Atmosphere::push_outside(const Look& look) {
    const float rain = outside_->weather_mix().z, day = 1.0f - outside_->night_amount();
    const Parameter* own = value_of(look.sky, "sun_dir");
    const Vec3* preset = own ? std::get_if<Vec3>(own) : nullptr;
    // By night the preset's own direction counts, by day the sun's, and in between a blend of
    // both.
    const Vec3 sun = lerp(preset ? preset->normalized() : UP, sun_to_, sun_day_).normalized();
    const auto hand_over = [](const MaterialRef& to, const ParameterGroup& group) {
        for (const auto& [name, value] : group)
            to->set(name, value);
    };

    hand_over(sky_mat_, look.sky);
    hand_over(cloud_mat_, look.cloud);
    hand_over(mtn_mat_, look.mtn);
    const Parameter* stars = value_of(look.sky, "stars");
    for (const MaterialRef& m : {sky_mat_, cloud_mat_}) {
        m->set("moon_dir", moon_at(minutes_));
        // The moon shows with the stars: at 0.7 it is half there, up to 0.4 not at all.
        m->set("moon", stars ? smoothstep(0.4f, 1.0f, std::get<float>(*stars)) : 0.0f);
    }
    // Replaces the presence that was just handed over with look.cloud. A full storm leaves a
    // quarter of it.
    if (const Parameter* presence = value_of(look.cloud, "presence"))
        cloud_mat_->set("presence", std::get<float>(*presence) * (1.0f - 0.75f * storm_));

    if (const Parameter* overcast = value_of(look.sky, "overcast"))
        cloud_mat_->set("overcast", *overcast);

    // A storm takes the colour out of everything.
    ParameterGroup mood = look.mood;
    for (auto& [name, value] : mood) {
        Color* color = std::get_if<Color>(&value);
        if (!color || storm_ <= 0.0f)
            continue;
        if (name == "mood_horizon") {
            // The storm's grey is darker by night than by day. Its alpha is raised to at least
            // 0.85, but a stronger one is kept.
            const Color grey = lerp(Color{0.06f, 0.1f, 0.17f}, Color{0.38f, 0.43f, 0.47f}, day);
            *color = lerp(*color, grey.with_alpha(std::max(color->a, 0.85f)), storm_);
        } else if (name == "mood_grade") {
            const Color slate = lerp(Color{0.3f, 0.38f, 0.58f}, Color{0.56f, 0.62f, 0.68f}, day);
            *color = lerp(*color, slate.with_alpha(0.6f), storm_);
        } else if (name == "mood_ground") {
            *color = (*color * lerp(1.0f, 0.7f, storm_)).with_alpha(1.0f);
        }
    }
    for (const MaterialRef& m : {sky_mat_, cloud_mat_, mtn_mat_}) {
        hand_over(m, mood);
        // After the hand-over of look.sky, which may bring a sun_dir of its own that would
        // otherwise win.
        m->set("sun_dir", sun);
        m->set("rain", rain);
        m->set("storm", storm_);
        m->set("storm_dim", storm_);
        m->set("day_k", day);
    }
    // Clouds and mountains are lit from the same direction as the room, as both use key_turn().
    const Vec3 key = key_turn(look) * Vec3{0.0f, 0.0f, 1.0f};
    for (const MaterialRef& m : {cloud_mat_, mtn_mat_})
        m->set("key_direction", key);
    for (const MaterialRef& m : outside_->live_materials())
        hand_over(m, mood);
    if (portal_)
        portal_->update_light(1.0f - day);
}

// The house from outside takes its shade from the sky.
void Atmosphere::push_house(const Look& look) {
    const auto color = [&look](const char* name) {
        const Parameter* value = value_of(look.sky, name);
        const Color* found = value ? std::get_if<Color>(value) : nullptr;
        // A colour that the look does not name counts as white.
        return found ? *found : WHITE;
    };
    const auto dim = [](Color c, float by) { return (c * by).with_alpha(1.0f); };
    const float rain = outside_->weather_mix().z, day = 1.0f - outside_->night_amount();
    // Read without a test, so the sky of every look has to hold overcast as a number.
    const float overcast = std::get<float>(*value_of(look.sky, "overcast"));
    const Color lid = color("overcast_color"), horizon = color("horizon");
    const Color wet = dim(lerp(Color{0.52f, 0.58f, 0.64f}, Color{0.32f, 0.38f, 0.48f}, storm_),
                          lerp(0.35f, 1.0f, day));
    Color top = lerp(lerp(color("zenith"), lid, overcast), horizon, 0.35f),
          side = lerp(lerp(horizon, color("low"), 0.5f), lid, 0.6f * overcast);
    top = lerp(top, wet, 0.8f * rain);
    side = lerp(side, wet, 0.8f * rain);
    const auto at_least = [](Color c, float share) {  // moonlight
        return Color{std::max(c.r, 0.17f * share), std::max(c.g, 0.21f * share),
                     std::max(c.b, 0.33f * share)};
    };
    top = at_least(top, 1.0f);
    side = at_least(side, 0.85f);
    // The shade from below follows the brightness of the sides: (0.5, 0.6, 0.7) gives 1.3 * 0.6 =
    // 0.78.
    const float bright = std::clamp(1.3f * (side.r + side.g + side.b) / 3.0f, 0.08f, 1.0f);
    for (const MaterialRef& m : house_) {
        // The hedge gets 1.2 * 2.8 = 3.36 in full night and the same 1.2 as the rest by day.
        m->set("sky_fill", FILL_GAIN * (m->name == "ExteriorHedge" ? lerp(2.8f, 1.0f, day) : 1.0f));
        m->set("fill_top", top);
        m->set("fill_side", side);
        m->set("fill_ground", dim({0.36f, 0.44f, 0.3f}, bright));
        m->set("snow_cover", outside_->weather_mix().y);
    }
    // Nothing blooms in the snow: it covers the bed below the window.
    if (auto* bed = parent()->find<SpaceNode>("flower_bed"))
        bed->set_position(UP * (-BED_SINKS_M * outside_->weather_mix().y));
}

// How the light in the window is turned.
Quat Atmosphere::key_turn(const Look& look) const {
    const Vec3 deg = look.room.sun_rot;
    const Quat preset = Quat::from_euler({radians(deg.x), radians(deg.y), radians(deg.z)});
    if (sun_day_ <= 0.01f)
        return preset;
    // 0 at minute 345, 0.5 at 562.5 and 1 from 780 on, when the light comes from the sun itself,
    // raised to at least 7 degrees.
    const float k =
        std::clamp(unlerp(KEY_TURN_FROM, KEY_TURN_TO, static_cast<float>(minutes_)), 0.0f, 1.0f);
    const Vec3 from = lerp(KEY_AT_DAWN, raised(sun_to_), k).normalized();
    return slerp(preset, Basis::looking(-from).rotation(), sun_day_);
}

void Atmosphere::push_room(const Look& look) {
    Look shown = look;
    // The storm darkens first and the lamps' minimum comes after it, so that a storm cannot take
    // it away: 0.3 * 0.52 = 0.156 is lifted to 0.22 when the lights are on.
    shown.room = night_lift(stormy_room(look.room, storm_), lit_);
    const float dim = lerp(1.0f, 0.62f, storm_);
    PaintedLight& p = shown.paint.light;
    for (Vec3* part : {&p.sky, &p.ground, &p.fill, &p.window, &p.through, &p.bounce})
        *part = *part * dim;
    shown.paint.blanket *= dim;

    const float clouded = 1.0f - outside_->daylight();
    // Only a cap: under full cloud a sun of 1.2 falls to 0.45, while one of 0.3 stays as it is.
    shown.room.sun = lerp(shown.room.sun, std::min(shown.room.sun, CLOUDED_SUN), clouded);
    rig_->show(shown, key_turn(look),
               sun_day_ > 0.0f ? lerp(SHARP_SUN_DEG, CLOUDED_SUN_DEG, clouded) : SHARP_SUN_DEG);

    // The hour's own wish switches the lamp, and what the player does then stands until the next.
    auto* lamp = parent()->find<LampSwitch>("Lamp/Controller");
    if (!lamp)
        return;
    // The strength follows the blended look and so fades, while the switching below goes by the
    // target.
    lamp->set_light_energy(look.room.lamp_energy * LAMP_UNIT);
    if (lamp_wish_ != target_.room.lamp) {  // at once, not half-way through a leap
        lamp_wish_ = target_.room.lamp;
        lamp->is_on = target_.room.lamp;
        lamp->apply_state();
    }
}
