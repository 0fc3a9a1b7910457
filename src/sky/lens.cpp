/*
 * Keeps the settings for picture, light and camera in one table of dials, and passes them on to
 * the view's lighting, the lamp, the window view and a film over the picture. The table drives
 * loading, saving, resetting and applying alike. A change is written to shot_ or chosen_ first,
 * then apply hands everything out again. Most changes are also saved and announced through
 * changed, but set and set_pose mostly leave that to their caller. The hour shown goes to the sky
 * clock instead and never into the settings file.
 */
#include "sky/lens.h"

#include <algorithm>
#include <cmath>

#include "platform/base/random.h"
#include "platform/base/text.h"
#include "platform/canvas/picture_box.h"
#include "platform/device/arguments.h"
#include "platform/device/folders.h"
#include "platform/device/settings_file.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"
#include "room/lamp_switch.h"
#include "sky/atmosphere.h"
#include "sky/look_panel.h"
#include "sky/outside_vista.h"
#include "sky/weather.h"
#include "ui/dev_tools.h"

namespace {

using Tuning = ViewLighting::Tuning;
using enum Lens::Part;

// After the two names come the least, greatest, usual and ready-made value. A row's place is its
// index in Shot::values, while the file goes by key, so rows may move but a renamed key loses what
// was kept. A row without a Tuning member is read by its key in apply. DIALS has to match the
// number of rows.
constexpr std::array<Lens::Dial, Lens::DIALS> ALL_DIALS{{
    {LOOK, "exposure", "曝光", -1.0f, 1.0f, 0.0f, 0.08f, &Tuning::exposure},
    {LOOK, "contrast", "对比", 0.5f, 1.6f, 1.06f, 0.913f, &Tuning::contrast},
    {LOOK, "saturation", "饱和", 0.0f, 2.0f, 0.84f, 1.0f, &Tuning::saturation},
    {LOOK, "warmth", "冷暖", -1.0f, 1.0f, -0.7f, -1.0f, &Tuning::warmth},
    {LOOK, "fade", "褪色", 0.0f, 0.2f, 0.025f, 0.019f},
    {LOOK, "vignette_amount", "暗角", 0.0f, 1.0f, 0.32f, 0.0f},
    {LOOK, "grain", "噪点", 0.0f, 0.2f, 0.05f, 0.0f},
    {LOOK, "glow", "柔光", 0.0f, 1.0f, 0.0f, 0.0f, &Tuning::glow},
    {LIGHT, "ambient", "环境光", 0.0f, 2.0f, 1.0f, 0.3f, &Tuning::ambient},
    {LIGHT, "cool", "环境偏蓝", 0.0f, 1.0f, 0.0f, 0.35f, &Tuning::cool},
    {LIGHT, "fill", "补光", 0.0f, 2.0f, 1.0f, 0.0f, &Tuning::fill},
    {LIGHT, "window", "窗光", 0.0f, 3.0f, 1.0f, 1.6f, &Tuning::window},
    {LIGHT, "lamp", "台灯亮度", 0.0f, 3.0f, 1.0f, 1.6f},
    {LIGHT, "reach", "台灯范围", 0.3f, 1.5f, 1.0f, 0.55f},
    {CAMERA, "fov", "焦距", 18.0f, 75.0f, WindowView::FOV_DEG, WindowView::FOV_DEG},
}};
constexpr Lens::Choice CHOICES[]{
    {"soft_focus", "远景柔焦（拍照）· 开", "远景柔焦（拍照）· 关", &Tuning::soft_focus},
    {"grain", "胶片颗粒 · 开", "胶片颗粒 · 关", &Tuning::film_grain},
    {"tone_agx", "色调 · AgX（试）", "色调 · 原来", &Tuning::film_curve},
};
constexpr const char *ON = "look", *OFF = "none";
// Just short of 24, so that the end of the slider still belongs to the same day.
constexpr double LAST_HOUR = 23.99;

const char* section_of(const Lens::Dial& dial) {
    return dial.part == LOOK ? "look" : dial.part == LIGHT ? "light" : "camera";
}

// Works by address, so the dial must be a reference into ALL_DIALS; the address of a copy would
// give a meaningless index.
std::size_t place_of(const Lens::Dial& dial) {
    return static_cast<std::size_t>(&dial - ALL_DIALS.data());
}

}  // namespace

const std::array<Lens::Dial, Lens::DIALS>& Lens::dials() {
    return ALL_DIALS;
}

// The key must be in the table, since there is no answer for an unknown one. It is compared by its
// text.
const Lens::Dial& Lens::dial(std::string_view key) {
    return *std::ranges::find(ALL_DIALS, key, &Dial::key);
}

std::span<const Lens::Choice> Lens::choices() {
    return CHOICES;
}

Lens::Shot Lens::usual() {
    Shot shot;
    std::ranges::transform(ALL_DIALS, shot.values.begin(), &Dial::usual);
    return shot;
}

Lens::Lens(Node& room) : CanvasLayer(1), room_(room) {
    set_name("Lens");
}

// Light, clock and film have to be in place before the arguments are read, because put_on and
// light_ready_made call apply, which uses the film. The kept settings come before that, so that
// the arguments win over them.
void Lens::ready() {
    if (const auto* rig = room_.find<LightingRig>("LightingRig"))
        light_ = rig->view;
    clock_ = room_.find<SkyClock>("SkyClock");
    auto& film = make<ColorBox>("Look", WHITE);
    film.fill_parent();
    film.set_pointer_mode(PointerMode::IGNORE);
    film_look_ = std::make_shared<Material>("features/window_fx/lens");
    film.set_material(film_look_);
    film_ = &film;
    load();
    // Any other word after --lens takes the lens off. Outside a tool run put_on also saves, so the
    // choice lasts beyond this start.
    if (const auto asked = arguments().value("--lens"))
        put_on(*asked == ON || *asked == "handheld");
    if (arguments().has("--mood"))
        light_ready_made();
    apply();
    auto& panel = add(std::make_unique<LookPanel>(*this));
    DevTools::register_button(
        this, "画面",
        [&panel] {
            DevTools::close_panel();
            panel.open();
        },
        20);
}

// --- What is kept ---

// A tool leaves alone what its developer has set.
void Lens::load() {
    if (arguments().tool_run)
        return;
    const SettingsFile kept(user_path("mossglade_look.cfg"));
    for (std::size_t i = 0; i < DIALS; ++i) {
        const Dial& dial = ALL_DIALS[i];
        // A kept value outside the dial's range moves to the nearer end: a contrast of 2.0 becomes
        // 1.6.
        shot_.values[i] = std::clamp(kept.get(section_of(dial), dial.key).to_float(dial.usual),
                                     dial.from, dial.to);
    }
    shot_.on = kept.get("look", "on").to_text() == ON;
    for (const Choice& choice : CHOICES)
        chosen_.*choice.value = kept.get("camera", choice.key).to_bool();
    // Without a snapshot preset_ stays empty, and apply_preset then uses the values from the
    // table.
    const Json preset = kept.get("preset", "snapshot");
    if (!preset.is_object() || preset.empty())
        return;
    preset_ = usual();
    for (std::size_t i = 0; i < DIALS; ++i) {
        const Dial& dial = ALL_DIALS[i];
        // In the snapshot camera values lie at the top level, the others under "look" or "light".
        // Save writes them in the same shape, so the two must change together.
        const Json& value =
            dial.part == CAMERA ? preset[dial.key] : preset[section_of(dial)][dial.key];
        preset_->values[i] = std::clamp(value.to_float(dial.usual), dial.from, dial.to);
    }
    // A snapshot that does not say whether the lens was on counts as on.
    preset_->on = preset["on"].to_bool(true);
}

void Lens::save() const {
    if (arguments().tool_run)
        return;
    SettingsFile file(user_path("mossglade_look.cfg"));
    for (const Dial& dial : ALL_DIALS)
        file.set(section_of(dial), dial.key, value(dial));
    file.set("look", "on", shot_.on ? ON : OFF);
    for (const Choice& choice : CHOICES)
        file.set("camera", choice.key, chosen(choice));
    if (preset_) {
        Json kept = Json::object(
            {{"look", Json::object()}, {"light", Json::object()}, {"on", preset_->on}});
        for (const Dial& dial : ALL_DIALS) {
            // The camera's part is the snapshot itself, as load expects.
            Json& part = dial.part == CAMERA ? kept : kept.edit(section_of(dial));
            part.set(dial.key, preset_->values[place_of(dial)]);
        }
        file.set("preset", "snapshot", kept);
    }
    file.save();
}

// --- The picture ---

void Lens::apply() {
    // Starts from the choices, whose numeric fields still have Tuning's own defaults. With the
    // lens off the dials of the look are skipped and those defaults hold, while light and camera
    // always count.
    Tuning tuning = chosen_;
    for (const Dial& dial : ALL_DIALS) {
        if (dial.tunes && (dial.part != LOOK || shot_.on))
            tuning.*dial.tunes = value(dial);
    }
    if (light_)
        light_->tune(tuning);
    // Lamp and window view are looked up on each call and may be missing; their values stay in
    // shot_ for the next apply.
    if (auto* lamp = room_.find<LampSwitch>("Lamp/Controller"))
        lamp->tune(value(dial("lamp")), value(dial("reach")));
    if (WindowView* view = window())
        view->set_fov(value(dial("fov")));
    // Fade, vignette and grain live only in the film, so hiding it turns them off together.
    film_->set_visible(shot_.on);
    film_look_->set("fade", value(dial("fade")));
    film_look_->set("vignette", value(dial("vignette_amount")));
    film_look_->set("noise", value(dial("grain")));
}

// Its corners darken round the crow.
void Lens::process(double) {
    if (!shot_.on)
        return;
    const Camera* camera = SpaceWorld::main(*tree()).camera();
    const auto* crow = room_.find<SpaceNode>("CrowAnchor");
    const Vec3 at = crow ? crow->global_position() + UP * 0.1f : Vec3{};
    if (crow && camera && !camera->behind(at))
        film_look_->set("focus", max(Vec2{}, min(camera->project(at) / tree()->content_size(),
                                                 Vec2{1.0f, 1.0f})));
}

// An ordinary change is applied but neither saved nor announced, which suits a slider that calls
// this at every step. Only when a dial of the look switches the lens on is it saved and announced
// at once. The value is not clamped here.
void Lens::set(const Dial& dial, float value) {
    shot_.values[place_of(dial)] = value;
    const bool puts_on = dial.part == LOOK && !shot_.on;
    shot_.on |= puts_on;
    apply();
    if (puts_on) {
        save();
        changed.emit();
    }
}

float Lens::value(const Dial& dial) const {
    return shot_.values[place_of(dial)];
}

void Lens::put_on(bool on) {
    shot_.on = on;
    apply();
    save();
    changed.emit();
}

// The angle goes into shot_ first, because apply sets the view's angle from there. Nothing is
// saved or announced.
void Lens::set_pose(Vec3 eye, float fov_deg) {
    shot_.values[place_of(dial("fov"))] = fov_deg;
    if (WindowView* view = window())
        view->set_pose(eye);
    apply();
}

void Lens::flip(const Choice& choice) {
    chosen_.*choice.value = !chosen(choice);
    apply();
    save();
    changed.emit();
}

// Touches only the dials of this part: whether the lens is on, the choices and the kept preset
// stay as they are. For the camera the view also starts its look afresh.
void Lens::reset(Part part) {
    for (const Dial& dial : ALL_DIALS) {
        if (dial.part == part)
            shot_.values[place_of(dial)] = dial.usual;
    }
    if (WindowView* view = window(); view && part == CAMERA)
        view->look_anew();
    apply();
    save();
    changed.emit();
}

// Look and camera stay as they are.
void Lens::light_ready_made() {
    for (const Dial& dial : ALL_DIALS) {
        if (dial.part == LIGHT)
            shot_.values[place_of(dial)] = dial.ready_made;
    }
    apply();
    save();
    changed.emit();
}

// Keeps all the dials and whether the lens is on, but not the choices.
void Lens::keep_preset() {
    preset_ = shot_;
    save();
    changed.emit();
}

void Lens::apply_preset() {
    if (preset_) {
        shot_ = *preset_;
    } else {
        // The look takes its ready-made values but the light its usual ones: exposure becomes 0.08
        // while ambient becomes 1.0, not 0.3.
        for (const Dial& dial : ALL_DIALS)
            shot_.values[place_of(dial)] = dial.part == LIGHT ? dial.usual : dial.ready_made;
        shot_.on = true;
    }
    apply();
    save();
    changed.emit();
}

// --- Another hour ---

void Lens::show_hour(double hour) {
    if (!clock_)
        return;
    // Weather picked by hand would hide what the clock has for that hour, so it goes back to
    // automatic.
    if (auto* outside = room_.find<OutsideVista>("OutsideVista"); outside && outside->picked())
        outside->set_weather(OutsideVista::AUTO);
    // The first call settles on today, and later ones keep the day, so that moving through the
    // hours does not change it.
    if (!day_) {
        const LocalTime today = GameClock().local_datetime();
        day_ = {today.year, today.month, today.day};
    }
    // The clock wants minutes: 24 is held at 23.99 and becomes 1439.4.
    clock_->set_preview(std::clamp(hour, 0.0, LAST_HOUR) * 60.0, *day_);
}

void Lens::show_another_day() {
    if (!clock_)
        return;
    constexpr double MORNING = 8.0;
    Random random;
    // Up to 28 only, a day that every month has. The day must be set before show_hour, which would
    // otherwise take today.
    day_ = {2026, random.whole(1, 12), random.whole(1, 28)};
    clock_->save_seed = random.whole(0, 1 << 30);  // and other weather
    // Keeps the hour in view if there is already a preview, so that days can be compared at the
    // same light.
    show_hour(previewing() ? hour() : MORNING);
    changed.emit();
}

void Lens::show_now() {
    if (clock_)
        clock_->clear_preview();
    changed.emit();
}

double Lens::hour() const {
    return clock_ ? clock_->room_minutes() / 60.0 : 0.0;
}

std::string Lens::clock_words(double hour) {
    // 13.75 becomes 825 minutes and reads 13:45; 24 wraps round to 0:00.
    const int minutes = static_cast<int>(hour * 60.0) % 1440;
    return format("%d:%02d", minutes / 60, minutes % 60);
}

std::string Lens::day_words() const {
    if (!previewing() || !day_)
        return format("现在是真实时间 %s。拖动滑杆看这一天里任一时刻。",
                      clock_words(hour()).c_str());
    std::string words = format("%d月%d日　", day_->month, day_->day);
    int from = 0;
    // The forecast has one entry for each slot from midnight on, so the hour is counted along with
    // it.
    for (const Weather weather : clock_->day_forecast(*day_)) {
        words += format("%s%d点 %s", from ? " · " : "", from, row_of(weather).words);
        from += SkyClock::SLOT_HOURS;
    }
    return words;
}

std::string Lens::summary() const {
    std::string words;
    // Each dial but the camera's puts a separator after itself, so the text ends cleanly only
    // while the camera comes last in the table.
    for (const Dial& dial : ALL_DIALS)
        words += dial.part == CAMERA ? format("%s %.0f", dial.name, value(dial))
                                     : format("%s %.2f · ", dial.name, value(dial));
    return words;
}

// May be null; apply, set_pose and reset check for it.
WindowView* Lens::window() const {
    return tree()->first<WindowView>("mossglade_window_watch");
}

Atmosphere* Lens::sky() const {
    return room_.find<Atmosphere>("Atmosphere");
}
