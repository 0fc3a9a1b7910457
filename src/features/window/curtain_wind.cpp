/*
 * Moves the window's two curtains with the weather and decides which style they wear. Each frame
 * adds to the waiting time; once a curtain moves or the air's step has come, `process` reads the
 * sashes, steps the gust, lets snow in, smooths the wind and gives each curtain its part through
 * `hang`. The same gust and wind answer `wind_at` for other places along the window. Saved and
 * previewed styles both end in `show_style`, which fills one material for both curtains and a copy
 * for the valance.
 */
#include "features/window/curtain_wind.h"

#include <algorithm>
#include <cmath>

#include "core/preferences.h"
#include "features/window/curtain.h"
#include "features/window/curtain_styles.h"
#include "features/window/opened_window.h"
#include "platform/base/frame_step.h"
#include "platform/base/numbers.h"
#include "platform/device/arguments.h"
#include "platform/space/model_node.h"
#include "platform/space/particles.h"
#include "platform/tree/scene_tree.h"
#include "sky/lighting_rig.h"
#include "sky/meadow_controls.h"
#include "sky/outside_vista.h"
#include "sky/outside_weather.h"
#include "sky/weather.h"
#include "ui/dev_tools.h"

namespace {

constexpr Vec3 VALANCE_AT{0.0f, 2.65f, -0.78f};
constexpr float VALANCE_SCALE = 0.8268f;

constexpr float GUST_S = 2.6f, GUSTS_FROM = 0.15f, SNOW_FROM = 0.15f;  // of opening
constexpr float SETTLE_S = 1.5f;
constexpr float FAR_SASH = 0.3f;  // of the other sash's opening
// Cloth that only breathes moves on as its program does, a gust twice as often.
constexpr double BREATH_S = AIR_STEP_S / 2.0, GUST_STEP_S = AIR_STEP_S / 2.0;

}  // namespace

CurtainWind::CurtainWind()
    : Node("CurtainWind"),
      cloth_(std::make_shared<Material>(CurtainStyle::PROGRAM)),
      style_(&CURTAIN_STYLES[0]) {}

void CurtainWind::ready() {
    outside_ = parent()->find<OutsideVista>("OutsideVista");
    lights_ = parent()->find<LightingRig>("LightingRig");
    preview_ = arguments().value("--curtain").value_or("");
    if (MeadowControls::wanted())
        button_ = DevTools::register_button(this, "窗帘", [this] { preview_next(); }, 60);
    // The curtains have to hang before `show_style`, which dresses only those it finds in
    // `curtains_`.
    hang_curtains();
    show_style();
}

// One after another, then the saved one again.
void CurtainWind::preview_next() {
    const auto now =
        std::ranges::find(CURTAIN_STYLES, std::string_view(preview_),
                          [](const CurtainStyle& style) { return std::string_view(style.id); });
    // An empty preview is no style's id, so the round starts at the first one. After the last, the
    // empty id makes `show_style` fall back to `saved_`.
    const auto next = now == std::end(CURTAIN_STYLES) ? std::begin(CURTAIN_STYLES) : now + 1;
    set_preview(next == std::end(CURTAIN_STYLES) ? "" : next->id);
}

void CurtainWind::hang_curtains() {
    auto* pair = parent()->find<SpaceNode>("WindowUnit/Curtains");
    if (!pair)
        return;
    for (const bool left : {true, false})
        curtains_[left ? 0 : 1] = &pair->add(std::make_unique<Curtain>(*pair, left));
}

// While a preview is on, the saved id is only remembered; it shows once the preview is empty
// again.
void CurtainWind::use_saved_style(const std::string& id) {
    saved_ = id;
    show_style();
}

void CurtainWind::set_preview(const std::string& id) {
    preview_ = id;
    show_style();
}

void CurtainWind::show_style() {
    const CurtainStyle& wanted = curtain_style(preview_.empty() ? saved_ : preview_);
    // Both point into CURTAIN_STYLES, so equal addresses mean the same style. As `style_` starts
    // at the first one, showing that one at the start emits nothing.
    const bool other = &wanted != style_;
    style_ = &wanted;
    apply_curtain_style(*cloth_, wanted);
    for (Curtain* curtain : curtains_) {
        if (curtain)
            curtain->wear(cloth_, wanted);
    }
    show_valance();
    // No real cover is negative, so the next `set_cover` passes its threshold and tells the
    // lights, even if neither curtain has moved.
    cover_ = -1.0f;
    if (button_)
        button_->set_text(std::string("窗帘·") + wanted.name + (preview_.empty() ? "" : "·预览"));
    if (other)
        style_changed.emit(wanted.id);
}

void CurtainWind::show_valance() {
    // Made when a style first wants it; afterwards it is only hidden and shown.
    if (!valance_ && style_->valance) {
        valance_ = &parent()->add(make_model("assets/generated/room_set/valance_01"));
        valance_->set_name("valance_01");
        valance_->set_position(VALANCE_AT);
        valance_->set_scale(VALANCE_SCALE);
        // A copy, because its top and hem differ from those of the long curtains, which share
        // `cloth_`.
        valance_cloth_ = cloth_->copy();
        valance_->visit([this](Node& node) {
            auto* mesh = as<MeshNode>(&node);
            if (!mesh || !mesh->mesh())
                return;
            mesh->set_surface_material(0, valance_cloth_);
            mesh->set_casts_shadow(false);
            mesh->set_instance("tied", 0.0f);
            mesh->set_bounds(mesh->mesh()->bounds().grown(0.03f));
        });
    }
    if (!valance_)
        return;
    valance_->set_visible(style_->valance);
    // The copy does not follow `cloth_` and is styled by itself. This also writes the long cloth's
    // hem, so the valance's own has to be set after it.
    apply_curtain_style(*valance_cloth_, *style_);
    // It hangs before glass only, and ends where its own hem is.
    valance_cloth_->set("window_half", 9.0f);
    valance_cloth_->set("top_y", -0.025f);
    valance_cloth_->set("hem_y", -0.52f);
}

void CurtainWind::process(double dt) {
    waited_s_ += frame_step(dt);
    const bool drawn = std::ranges::any_of(
        curtains_, [](const Curtain* curtain) { return curtain && curtain->moving(); });
    // Together with the air outdoors, or the window is drawn once for each of them.
    const float breath_s = air_seconds(gust_s_ >= 0.0f ? GUST_STEP_S : BREATH_S);
    // The exchange stands before the `||`, so the remembered step is renewed in every frame. The
    // second half catches up when more than a whole AIR_STEP_S has gone by at the air's pace.
    const bool breathes =
        std::exchange(breath_s_, breath_s) != breath_s || waited_s_ * air_pace() > 2.0 * BREATH_S;
    if (!curtains_[0] || !curtains_[1] || (!drawn && !breathes))
        return;
    // Takes the time of all skipped frames at once, so none is lost. While a curtain is moving,
    // time runs at full speed; otherwise it follows the air's pace.
    const float seconds = std::exchange(waited_s_, 0.0f) * (drawn ? 1.0f : air_pace());

    if (!window_)
        window_ = tree()->first<OpenedWindow>("mossglade_window");
    open_now_ = window_ ? window_->open_amount() : 0.0f;
    // Without a window both are 0. With only the left sash fully open, the left side gets 1 and
    // the right one 0.3.
    const std::array<float, 2> sashes = window_ ? window_->part_open() : std::array<float, 2>{};
    for (std::size_t side = 0; side < 2; ++side)
        open_[side] = std::clamp(sashes[side] + FAR_SASH * sashes[1 - side], 0.0f, 1.0f);

    const auto* preferences = tree()->root().first_below<Preferences>();
    const bool calm = preferences && preferences->reduce_motion();
    const WeatherRow& weather = weather_now();
    const float heavy = outside_ && weather.rain > 0.0f ? outside_->heavy_rain() : 0.0f;
    if (outside_)
        outside_->set_window_open(open_now_);
    // The gust goes first, since the snow and both curtains use its new value.
    step_gust(open_now_, heavy, seconds);
    let_snow_in(weather, calm);

    const WeatherRow::Draught& air = weather.draught;
    // Makes the smoothing independent of the step's length: after 1.5 s about 63% of the
    // difference is gone, in one step or in many.
    const float share = 1.0f - std::exp(-seconds / SETTLE_S);
    const float wind = open_now_ * air.wind * (1.0f + 1.1f * heavy) * (calm ? 0.3f : 1.0f),
                billow = open_now_ * air.billow * (1.0f + 1.3f * heavy) * (calm ? 0.5f : 1.0f);
    // Close to the goal it jumps there, as the smoothing alone would only creep nearer.
    wind_ = std::abs(wind - wind_) < 0.002f ? wind : lerp(wind_, wind, share);
    billow_ = std::abs(billow - billow_) < 0.001f ? billow : lerp(billow_, billow, share);

    const float moves = calm ? 0.4f : 1.0f;
    for (std::size_t side = 0; side < 2; ++side) {
        // `wind_` and `billow_` already hold the whole window's opening; this swaps it for the
        // side's own. With 0.5 for the window and 0.3 for the side it is 0.6. A closed window
        // gives 0 instead of a division by zero.
        const float own = open_now_ > 0.001f ? open_[side] / open_now_ : 0.0f;
        // The gust holds no opening yet, so it takes the side's directly. The storm's lift comes
        // to 0.35 + 0.75 = 1.1 at most, which is also where `Curtain` stops its lift.
        curtains_[side]->hang({.wind = wind_ * own,
                               .billow = billow_ * own,
                               .gust = gust_ * open_[side] * moves * (1.0f + 0.8f * heavy),
                               .storm_lift = open_[side] * heavy * (0.35f + 0.75f * gust_),
                               .sway_share = moves},
                              seconds);
    }
    set_cover();
}

const WeatherRow& CurtainWind::weather_now() const {
    return row_of(outside_ ? outside_->weather() : Weather::CLEAR_SKY);
}

// A few flakes find their way in and melt before they reach the desk.
void CurtainWind::let_snow_in(const WeatherRow& weather, bool calm) {
    const bool falls = weather.snowfall > 0.0f && open_now_ > SNOW_FROM;
    if (!snow_ && falls) {
        ParticleLook flakes;
        flakes.count = 40;
        flakes.life_s = 2.6f;
        flakes.box = {2.2f, 1.24f, 0.06f};
        flakes.direction = {0.0f, -0.4f, 1.0f};
        flakes.spread_deg = 25.0f;
        flakes.speed_from = 0.15f;
        flakes.speed_to = 0.35f;
        flakes.gravity = {0.0f, -0.35f, 0.0f};
        flakes.drag = 0.6f;
        flakes.turbulence = 0.16f;
        flakes.swirl_m = 0.4f;
        flakes.size_from = 0.015f;
        flakes.size_to = 0.029f;
        // Clear at both ends, so that flakes neither pop up nor vanish at once.
        flakes.color_over_life = Gradient{{0.0f, WHITE.with_alpha(0.0f)},
                                          {0.12f, WHITE.with_alpha(0.8f)},
                                          {0.7f, WHITE.with_alpha(0.75f)},
                                          {1.0f, WHITE.with_alpha(0.0f)}};
        snow_ = &add(std::make_unique<Particles>(std::move(flakes)));
        snow_->set_name("SnowIn");
        snow_->set_position({0.0f, 1.72f, -0.8f});
    }
    if (!snow_)
        return;
    snow_->set_emitting(falls);
    snow_->set_share(std::min(open_now_ * (calm ? 0.4f : 1.0f) * (1.0f + gust_), 1.0f));
    // Stays visible after the snowfall ends until the last flake is gone.
    snow_->set_visible(snow_->alive() > 0 || falls);
}

// `gust_s_` is the running gust's age, or negative between gusts; `process` reads its sign too.
void CurtainWind::step_gust(float open, float heavy, float seconds) {
    if (gust_s_ >= 0.0f) {
        gust_s_ += seconds;
        // The squared sine rises from 0 and returns to 0 over GUST_S, so a gust starts and ends
        // softly. The flutter scales it by 0.4 to 1.
        const float u = std::clamp(gust_s_ / GUST_S, 0.0f, 1.0f), swell = std::sin(PI * u);
        gust_ = swell * swell * (0.7f + 0.3f * std::sin(9.0f * gust_s_));
        if (u >= 1.0f)
            gust_s_ = -1.0f, gust_ = 0.0f;
    } else if (open >= GUSTS_FROM && air_pace() >= 1.0f && (gust_in_s_ -= seconds) <= 0.0f) {
        const WeatherRow::Draught& air = weather_now().draught;
        // The countdown to the next gust runs only between gusts, with the window open far enough
        // and the air at full pace; otherwise it stands still. Heavy rain at 1 shortens a gap of
        // 10 s to 4 s.
        gust_in_s_ = random_.range(air.gap_from, air.gap_to) * (1.0f - 0.6f * heavy);
        gust_s_ = 0.0f;
    }
    if (heavy > 0.0f && outside_) {  // a storm blows as it swells
        const float storm =
            std::clamp((outside_->storm_swell() + 0.45f) / 0.9f, 0.0f, 1.0f) *
            (0.85f + 0.15f * static_cast<float>(std::sin(2.3 * outside_->storm_clock())));
        // At full heaviness the storm replaces the single gust altogether.
        gust_ = lerp(gust_, storm, heavy);
    }
}

CurtainWind::Wind CurtainWind::wind_at(float x) const {
    // Between the two sides the opening blends smoothly: with 1 and 0.3 it is 0.65 in the middle.
    const float open = lerp(open_[0], open_[1], smoothstep(-0.45f, 0.45f, x));
    const float share = open_now_ > 0.001f ? open / open_now_ : 0.0f;
    return {wind_ * share, gust_ * open, open};
}

bool CurtainWind::drawn_before(float x) const {
    const Curtain* cloth = curtain(x < 0.0f);
    if (!cloth)
        return false;
    const Transform& at = cloth->area().global_transform();
    // The pick box is as wide as the cloth at its present amount, but in its own units; the length
    // of the x axis brings it to the scale of `x`. A gathered cloth still covers its narrow strip.
    return std::abs(x - at.origin.x) < 0.5f * cloth->area().size.x * at.basis.x.length();
}

void CurtainWind::set_cover() {
    // Needs both curtains, which `process` has checked. One fully drawn and one gathered, with a
    // block of 0.6, give 0.3.
    const float cover = (curtains_[0]->amount() + curtains_[1]->amount()) * 0.5f * style_->block;
    // Compared with the last value sent, so slow changes add up until they count.
    if (std::abs(cover - cover_) < 0.005f)
        return;
    cover_ = cover;
    if (lights_)
        lights_->set_cover(cover);
}
