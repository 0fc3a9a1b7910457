/*
 * Makes the rain, snow, motes and rain sheets once in build(), then show() decides from the air of
 * the moment which are seen and feeds their materials. Drops and flakes keep the places that
 * build() gave them and get only a fall time; motes alone are moved here, by drift(). show() and
 * set_flash() use what build() made without asking whether it is there, so build() must come
 * first.
 */
#include "sky/weather_fields.h"

#include <cmath>
#include <string>

#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"
#include "room/painted_pictures.h"
#include "sky/meadow_plants.h"
#include "sky/outside_weather.h"

namespace {

constexpr int RAIN_HEAVY = 1400, RAIN_LOW = 560;
constexpr int SNOW = 210, SNOW_LOW = 90;
constexpr int MOTES = 9, MOTES_LOW = 5;
constexpr float FIELD_WIDE = 13.0f, NEAR_FROM = -7.0f, NEAR_TO = -1.6f, FAR_FROM = -23.0f;
constexpr float UNSEEN = 0.005f;

constexpr struct {
    float z;
    Vec2 size;
    float density, alpha, seed;
} SHEETS[]{
    {-6, {22, 8}, 2.6f, 0.14f, 0.0f},
    {-11, {34, 11}, 2.0f, 0.16f, 1.7f},
    {-19, {52, 15}, 1.5f, 0.2f, 3.4f},
};

// A quad that stands upright round its own origin. With `from_top` v runs from 0 at the upper edge
// to 1 at the lower, otherwise the other way.
MeshRef upright(float half_wide, float half_high, bool from_top) {
    Surface s;
    s.positions = {{-half_wide, -half_high, 0},
                   {half_wide, -half_high, 0},
                   {half_wide, half_high, 0},
                   {-half_wide, half_high, 0}};
    const float low = from_top ? 1.0f : 0.0f;
    s.uvs = {{0, low}, {1, low}, {1, 1 - low}, {0, 1 - low}};
    s.indices = {0, 1, 2, 0, 2, 3};
    return meadow::mesh_of(std::move(s));
}

}  // namespace

void WeatherFields::build(Node& into, Random& random, bool low_quality,
                          std::vector<MaterialRef>& live) {
    const Box field{{-18, -4, -28}, {18, 6, 2}};
    const auto look = [&](float is_snow) {
        auto material = std::make_shared<Material>("materials/shaders/meadow_weather",
                                                   DrawState{.blend = Blend::ALPHA});
        material->set("snow", is_snow);
        live.push_back(material);
        return material;
    };
    // Adds one copy with two random numbers of its own. For motes drift() reads them back as
    // phases, so that they do not sway together.
    const auto stand = [&](BatchNode& in, float x, float y, float z) {
        const float first = random.unit();
        in.write().push_back({Transform::at({x, y, z}), {first, random.unit(), 0.0f, 1.0f}});
    };

    rain_look_ = look(0.0f);
    rain = &meadow::batch(into, "Rain", upright(0.0035f, 0.055f, true), rain_look_, field);
    const int drops = low_quality ? RAIN_LOW : RAIN_HEAVY;
    for (int i = 0; i < drops; ++i) {  // the second half falls only in heavy rain, nearer
        // x and `near` are drawn before the call, since C++ leaves the order of a call's arguments
        // open. The same Random thus gives the same field with every compiler.
        const float x = random.range(-FIELD_WIDE, FIELD_WIDE);
        const bool near = random.chance(i < drops / 2 ? 0.45f : 0.65f);
        stand(*rain, x, 0.0f,
              near ? random.range(NEAR_FROM, NEAR_TO) : random.range(FAR_FROM, NEAR_FROM));
    }
    snow_look_ = look(1.0f);
    snow = &meadow::batch(into, "Snow", upright(0.021f, 0.021f, false), snow_look_, field);
    for (int i = 0; i < (low_quality ? SNOW_LOW : SNOW); ++i) {
        const float x = random.range(-FIELD_WIDE, FIELD_WIDE);
        stand(*snow, x, 0.0f, random.range(FAR_FROM, NEAR_TO));
    }

    // Low quality leaves out the nearest sheet, so `i` is not the index in rain_sheets. That list
    // and sheet_looks_ are filled together and must stay in step, because show() uses one index
    // for both.
    for (std::size_t i = low_quality ? 1 : 0; i < std::size(SHEETS); ++i) {
        const auto& sheet = SHEETS[i];
        auto material = std::make_shared<Material>("materials/shaders/meadow_rain_sheet",
                                                   DrawState{.blend = Blend::ALPHA});
        material->set("density", sheet.density);
        material->set("alpha_k", sheet.alpha);
        material->set("seed", sheet.seed);
        material->set("sheet_size", sheet.size);
        material->set("tile", painted_picture("sky_tile"));
        live.push_back(material);
        sheet_looks_.push_back(material);
        auto& made = into.make<MeshNode>("RainSheet" + std::to_string(i));
        made.set_mesh(make_quad(sheet.size, material));
        // Half its height up, less 2.2, puts the foot of every sheet at -2.2: the first, 8 high,
        // has its middle at 1.8 and its top at 5.8.
        made.set_position({0.0f, sheet.size.y * 0.5f - 2.2f, sheet.z});
        made.set_casts_shadow(false);
        made.set_visible(false);
        rain_sheets.push_back(&made);
    }

    auto mote =
        std::make_shared<Material>("materials/shaders/meadow_mote", DrawState{.blend = Blend::ADD});
    live.push_back(mote);
    motes = &meadow::batch(into, "WarmMotes", upright(0.5f, 0.5f, false), mote,
                           {{-3, -1, -7.5f}, {3, 2.5f, -1.6f}});  // never before the window
    for (int i = 0; i < (low_quality ? MOTES_LOW : MOTES); ++i) {
        const float x = random.range(-2.6f, 2.6f), y = random.range(-0.4f, 1.4f);
        stand(*motes, x, y, random.range(-7.0f, -2.0f));
        // Kept because drift() overwrites the copy's origin; homes and copies share their index.
        mote_homes_.push_back(motes->copies().back().place.origin);
    }
}

// Each mote wanders round its home in whole turns an hour. They are few, and fill little of the
// window that they cross.
void WeatherFields::drift(const Air& air) {
    constexpr float GLOW_M = 0.05f;  // the farthest corner of the largest
    // The places follow from the air time alone, so an unchanged time needs no new copies. The -1
    // that drifted_s_ starts with lets the first call through, even at time 0.
    if (drifted_s_ == air.air_s)
        return;
    drifted_s_ = air.air_s;
    // One full turn of `t` lasts until the air's clock begins anew. The factors of `t` below must
    // stay whole numbers: each sine then ends where it began, while 29.5 would end half a turn off
    // and make the motes jump.
    const float t = air.air_s * TAU / static_cast<float>(AIR_BEGINS_ANEW_S);
    std::vector<Box> parts;
    std::vector<BatchNode::Copy>& copies = motes->write();
    for (std::size_t i = 0; i < copies.size(); ++i) {
        const float a = copies[i].custom.x, b = copies[i].custom.y;
        const Vec2 blown = air.wind_direction * (std::sin(t * 29.0f + b * 9.0f) * 0.8f);
        const Vec3 at = mote_homes_[i] + Vec3{std::sin(t * 63.0f + a * 40.0f) * 1.1f + blown.x,
                                              std::sin(t * 97.0f + b * 30.0f) * 0.35f,
                                              std::cos(t * 52.0f + a * 20.0f) * 0.7f};
        copies[i].place.origin = at;
        parts.push_back(Box{at, at}.grown(GLOW_M));
    }
    motes->set_parts(std::move(parts));
}

void WeatherFields::show(const Air& air) {
    const float h = air.heavy;
    constexpr double GUSTS_HZ = 10.0;
    // Gusts move on in steps of a tenth of a second: 12.37 becomes 12.3. Stepping and wrapping are
    // done in double, and only the small remainder becomes a float, which would be too coarse for
    // a clock that has run long.
    const auto storm_s = static_cast<float>(
        std::fmod(std::floor(air.storm_clock * GUSTS_HZ) / GUSTS_HZ, AIR_BEGINS_ANEW_S));
    const float fall_s = fall_seconds();
    // Heavy rain drives the wind up to 2.3 times; half heavy gives 1.65 times.
    const float steady = air.wind * (1.0f + 1.3f * h);

    rain->set_visible(air.rain > UNSEEN);
    if (rain->visible()) {
        const auto all = static_cast<float>(rain->copies().size());
        // Shows the first half of the drops in light rain and all of them at full heaviness: of
        // 1400 that is 700, 1050 at 0.5, then 1400. It relies on build() having put the drops for
        // heavy rain last.
        rain->set_count(static_cast<int>(lerp(all * 0.5f, all, h)));
        Material& look = *rain_look_;
        look.set("amount", air.rain);
        look.set("extra_w", 0.0025f + 0.0012f * h);
        look.set("extra_len", 0.025f + 0.06f * h);
        look.set("tint", lerp(Color{0.8f, 0.86f, 0.84f}, Color{0.66f, 0.74f, 0.8f}, h));
        look.set("alpha_base", lerp(0.55f, 0.4f, h));
        look.set("vary", lerp(0.3f, 0.6f, h));
        look.set("wind_strength", steady);
        look.set("fall_s", fall_s);
    }
    snow->set_visible(air.snow > UNSEEN);
    if (snow->visible()) {
        snow_look_->set("amount", air.snow);
        snow_look_->set("fall_s", fall_s);
    }
    for (std::size_t i = 0; i < rain_sheets.size(); ++i) {
        MeshNode& sheet = *rain_sheets[i];
        // A sheet fades out as the camera comes up to it: full from 2.5 before it, nothing at 0.5
        // or less. For the sheet at -6 a camera at 1.8 gives 1, one at -4.5 gives 0.5.
        const float near =
            std::clamp((air.camera_z - sheet.position().z - 0.5f) / 2.0f, 0.0f, 1.0f);
        sheet.set_visible(h * near > UNSEEN);
        if (!sheet.visible())
            continue;
        Material& look = *sheet_looks_[i];
        look.set("amount", h * near);
        look.set("wind_strength", steady);
        look.set("storm_t", storm_s);
        look.set("fall_s", fall_s);
    }
    // Seeds in the sun, fireflies in the dark; neither in the rain.
    motes->set_visible(air.rain < 0.9f && air.snow < 0.5f &&
                       (air.daylight > UNSEEN || air.night > 0.6f));
    // Hidden motes need no moving: since their places come from the time alone, they have nothing
    // to catch up on when they are shown again.
    if (motes->visible())
        drift(air);
}

// Reaches the rain and its sheets even while they are hidden; snow and motes take no part in it.
void WeatherFields::set_flash(float flash) {
    rain_look_->set("flash", flash);
    for (const MaterialRef& look : sheet_looks_)
        look->set("flash", flash);
}
