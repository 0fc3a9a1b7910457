/*
 * Turns the hour's look into light in the room. A mood, the curtains' cover, the window focus and
 * the developer's tuning are each stored in ViewLighting, and every change to one of them ends in
 * `apply`, which works out the whole environment, the sun, the desk bounce and the blanket's lamp
 * afresh. `apply_tuning` comes last there and scales what was just written. Weather moods and
 * window focus run as tweens that call `apply` at each step. LightingRig makes the lamps first,
 * hands them to its parts by reference, and passes each look on to them.
 */
#include "sky/lighting_rig.h"

#include <algorithm>
#include <cmath>

#include "platform/base/numbers.h"
#include "platform/space/model_node.h"
#include "sky/candles.h"
#include "sky/crow_key.h"
#include "sky/light_story.h"
#include "sky/room_lights.h"

namespace {

// This renderer's lights beside the look's.
constexpr float SUN_UNIT = 0.54f;
constexpr std::uint32_t LAYER_FLOOR = 1u << 18;  // the desk keeps the sun off it; see `Floor`

// Blanket and crow are the stage. Where the sun does not come through the window onto them, the
// blanket keeps a light of its own: nothing in the room may be lighter.
constexpr std::uint32_t LAYER_BLANKET = 1u << 16;
constexpr Vec3 STAGE{0.0f, 0.7f, 0.27f};
constexpr Box OPENING{{-1.13f, 1.04f, -1.2f}, {1.13f, 2.46f, -1.2f}};
constexpr float SOFT_EDGE_M = 0.3f;

// Follows the line from the stage towards the sun until it meets the window's plane, and asks how
// far inside the opening it gets there. With `from` at (0, 0.6, -0.8) the factor is -1.47 / -0.8 =
// 1.84, so the line crosses at height 1.80, some 0.66 m from the nearest edge, and the result is
// 1.
float sun_on_stage(Vec3 from) {
    // A sun on the room's side or almost level with the wall cannot shine in, and this also keeps
    // the division below away from zero.
    if (from.z > -0.05f)
        return 0.0f;
    const Vec3 at = STAGE + from * ((OPENING.min.z - STAGE.z) / from.z);
    const float inside = std::min(
        {at.x - OPENING.min.x, OPENING.max.x - at.x, at.y - OPENING.min.y, OPENING.max.y - at.y});
    // `inside` is negative beyond the frame. On the frame itself it is 0 and gives 0.5, so the
    // blanket's lamp fades while the sun wanders past an edge instead of jumping.
    return smoothstep(-SOFT_EDGE_M, SOFT_EDGE_M, inside);
}

// What is left of the room's light while the player looks out.
constexpr float FOCUS_S = 0.5f;
constexpr Color FOCUS_TINT{1.0f, 0.91f, 0.94f};  // shade is lilac here, not grey
constexpr float FOCUS_AMBIENT = 0.26f, FOCUS_FILL = 0.15f, FOCUS_SUN = 0.64f,
                FOCUS_WINDOW = 2.4f;  // the frame before the bright view may not go muddy
// What drawn curtains leave of the light. The cloth glows, but no brighter than the blanket.
constexpr float COVERED_WINDOW = 0.35f, COVERED_ROOM = 0.52f, COVERED_STAGE = 0.78f,
                COVERED_SUN = 0.3f, COVERED_WARMTH = 0.45f;
constexpr Color BACKDROP{0.025f, 0.02f, 0.016f};
constexpr float SOFT_FOCUS = 1.5f, SOFT_PER_S = 2.0f;
constexpr float SOFTENED = 0.7f, SOFTENED_FROM_M = 0.8f, SOFTENED_TO_M = 3.0f;
constexpr float FILM_EXPOSURE = 1.3f;
// The sun's strength from which the blanket's lamp and the room lights count it as full; they clip
// whatever is above it.
constexpr float NOON_SUN = 2.25f;
constexpr float CLEAR_SUN_DEG = 1.2f;

}  // namespace

ViewLighting::ViewLighting(EnvironmentNode& environment, SunLight& sun, PointLight& desk_bounce)
    : Node("ViewLighting"), environment_(environment), sun_(sun), desk_bounce_(desk_bounce) {
    // One half of keeping the sun off the floor. The other is in `ready`, which moves the floor
    // onto this layer alone.
    sun_.layers = ALL_LAYERS & ~LAYER_FLOOR;
}

// The rig's constructor has already set a mood by now, so `apply` must manage without a lamp or a
// backdrop until they are made here. Both are looked for two levels up, beside the rig.
void ViewLighting::ready() {
    build_backdrop();
    // The wall below the window keeps the sun off the floor; its shadows end above.
    if (auto* floor = parent()->parent()->find_below<Visual>("Floor"))
        floor->set_layers(LAYER_FLOOR);
    light_stage();
}

// Without a blanket `stage_` stays empty and `apply` passes over it.
void ViewLighting::light_stage() {
    auto* blanket = parent()->parent()->find<SpaceNode>("ActivityBlanket");
    if (!blanket)
        return;
    // The layer is added to those the cloth already has, so the sun and the other lamps still
    // reach it, while the new lamp lights nothing but this layer.
    blanket->visit([](Node& node) {
        if (auto* cloth = as<Visual>(&node))
            cloth->set_layers(cloth->layers() | LAYER_BLANKET);
    });
    auto& lamp = parent()->make<SpotLight>("BlanketLight");
    lamp.set_position(STAGE + Vec3{0.0f, 1.5f, 0.1f});
    // Lights shine along their negative z axis; this turn points the lamp straight down from 1.5 m
    // above the stage.
    lamp.set_rotation({radians(-90.0f), 0.0f, 0.0f});
    lamp.layers = LAYER_BLANKET;
    lamp.range = 4.0f;
    lamp.angle_deg = 32.0f;
    lamp.angle_attenuation = 2.2f;
    lamp.specular = 0.0f;
    stage_ = &lamp;
    // The mood came before the lamp did, so its colour and energy are worked out now.
    apply();
}

// Builds a dark sheet with a hole the size of the window's model, to stand behind it while the
// player looks out. The model is measured in the window's own space because the sheet becomes the
// window's child.
void ViewLighting::build_backdrop() {
    auto* window = parent()->parent()->find<SpaceNode>("WindowUnit");
    Node* model = window ? window->find("Model") : nullptr;
    if (!model)
        return;
    const Box hole = bounds_below(*model, window->transform().inverse()).grown(0.005f);
    const float left = hole.min.x, right = hole.max.x, low = hole.min.y, high = hole.max.y;
    // A little beyond the model's far side, so that the frame stands in front of the sheet.
    const float z = hole.min.z - 0.055f;
    Surface s;
    const auto close_off = [&](Vec2 from, Vec2 to) {
        const auto a = static_cast<std::uint32_t>(s.positions.size());
        s.positions.insert(
            s.positions.end(),
            {{from.x, from.y, z}, {to.x, from.y, z}, {to.x, to.y, z}, {from.x, to.y, z}});
        s.indices.insert(s.indices.end(), {a, a + 1, a + 2, a, a + 2, a + 3});
    };
    // Left and right run the full height; the lower and upper pieces fill only the width between
    // them, so no two overlap.
    close_off({-30, -20}, {left, 30});
    close_off({right, -20}, {30, 30});
    close_off({left, -20}, {right, low});
    close_off({left, high}, {right, 30});
    s.make_normals();
    // Unshaded, so that no lamp can lift the backdrop out of the dark.
    s.material = Material::plain(BACKDROP, {.faces = Faces::BOTH, .unshaded = true});
    auto mesh = std::make_shared<Mesh>();
    mesh->surfaces.push_back(std::move(s));
    mesh->changed();
    auto& backdrop = window->make<MeshNode>("WindowFocusBackdrop");
    backdrop.set_mesh(std::move(mesh));
    backdrop.set_casts_shadow(false);
    backdrop.set_visible(false);
    backdrop_ = &backdrop;
}

// Takes effect at once. A weather mood still on its way is stopped first, or its next step would
// write over the new room and paint.
void ViewLighting::set_mood(const Look::Room& room, const Look::Paint& paint, Color behind) {
    if (mood_change_)
        mood_change_->stop();
    room_ = room;
    paint_ = paint;
    behind_ = behind;
    // Only the first mood is kept as the light the room was built in. `set_weather_mood` reads it
    // without asking, so a mood must have been set before; the rig's constructor sees to that.
    if (!start_)
        start_ = Look{.room = room, .paint = paint};
    apply();
}

void ViewLighting::set_weather_mood(std::string_view preset) {
    constexpr struct {
        std::string_view name;
        float ambient, sun, fill;
        Color sun_color, ambient_color;
    } MOODS[]{{"Sunny", 0.55f, 1.85f, 0.1f, {1.0f, 0.9f, 0.73f}, {0.66f, 0.81f, 1.0f}},
              {"Night", 0.28f, 0.38f, 0.075f, {0.43f, 0.61f, 1.0f}, {0.28f, 0.43f, 0.78f}}};
    // Begins from the first look, not the present one, so that repeated calls do not multiply
    // their ratios. A name that is not in the table leaves it unchanged and so leads back to that
    // look.
    Look to = *start_;
    for (const auto& mood : MOODS) {
        if (mood.name != preset)
            continue;
        Look::Room& room = to.room;
        // `was` refers to the room's own colour and the ratios divide by its old values, so the
        // room may be overwritten only after the paint is done. Those old values must not be zero.
        // From an ambient of 1.1, Sunny's 0.55 would halve sky and ground.
        PaintedLight& light = to.paint.light;
        // The painted light changes by as much as the lamps do.
        const Color &was = room.ambient_color, &now = mood.ambient_color;
        const Vec3 tint = Vec3{now.r / was.r, now.g / was.g, now.b / was.b};
        light.sky = light.sky * tint * (mood.ambient / room.ambient);
        light.ground = light.ground * tint * (mood.ambient / room.ambient);
        light.fill *= mood.fill / room.fill;
        light.window *= mood.sun / room.sun;
        // A brighter mood does not lift the blanket; a darker one dims it.
        to.paint.blanket *= std::min(1.0f, mood.ambient / room.ambient);
        room.ambient = mood.ambient;
        room.ambient_color = mood.ambient_color;
        room.sun = mood.sun;
        room.sun_color = mood.sun_color;
        room.fill = mood.fill;
    }
    if (mood_change_)
        mood_change_->stop();
    mood_change_ = tween();
    // Starts from what is showing now, so a change that interrupts another does not jump.
    mood_change_->run(FOCUS_S, Ease::sine_in_out,
                      [this, from = Look{.room = room_, .paint = paint_}, to](float t) {
                          const Look now = mix(from, to, t);
                          room_ = now.room;
                          paint_ = now.paint;
                          apply();
                      });
}

// Does not call `apply`, although the blanket's lamp depends on the sun's direction. Whoever turns
// the sun sets the mood afterwards, as `LightingRig::show` does.
void ViewLighting::set_sun(Quat rotation, float size_deg) {
    sun_.set_transform(Transform(rotation, {}));
    sun_.size_deg = size_deg;
}

void ViewLighting::set_cover(float share) {
    cover_ = share;
    apply();
}

// Can be turned round midway, since the tween starts from the present `focus_`. The backdrop
// appears before the room darkens and goes only once the room is bright again, so it is there
// through both fades.
void ViewLighting::set_window_focus(bool on) {
    if (transition_)
        transition_->stop();
    if (on && backdrop_)
        backdrop_->set_visible(true);
    transition_ = tween();
    transition_->run(FOCUS_S, Ease::sine_in_out, [this, from = focus_, on](float t) {
        focus_ = lerp(from, on ? 1.0f : 0.0f, t);
        apply();
    });
    if (!on)
        transition_->call([this] {
            if (backdrop_)
                backdrop_->set_visible(false);
        });
}

// Writes each value from the stored state and never from the last result, so it can be called at
// any time and any number of times.
void ViewLighting::apply() {
    const auto left = [this](float share) { return lerp(1.0f, share, focus_); };
    Environment& e = environment_.environment;
    e.painted = paint_.light;
    // The quotient is about 0.58. Multiplied by the 0.26 that `ambient_energy` falls to, it makes
    // the 0.15 meant for the fill.
    e.painted.fill = paint_.light.fill * left(FOCUS_FILL / FOCUS_AMBIENT);
    // By night most of the room's light is its own, and curtains keep none of that out.
    const float closed = cover_ * smoothstep(0.08f, 0.25f, paint_.light.sky.y);
    const float room = lerp(1.0f, COVERED_ROOM, closed);
    // Goes by `cover_` itself, so the cloth darkens the window at night too. Focus brightens it
    // while all else dims: covered and in full focus it stands at 0.35 * 2.4 = 0.84.
    e.painted.window =
        paint_.light.window * lerp(1.0f, COVERED_WINDOW, cover_) * lerp(1.0f, FOCUS_WINDOW, focus_);
    for (Vec3* part : {&e.painted.sky, &e.painted.ground, &e.painted.fill, &e.painted.bounce})
        *part = *part * room;
    e.ambient_energy = left(FOCUS_AMBIENT);
    e.ambient_color = lerp(WHITE, FOCUS_TINT, focus_);
    e.background = behind_;
    e.exposure = paint_.exposure;
    e.glow_intensity = paint_.glow;
    e.glow_threshold = paint_.glow_from;
    e.dark_tint = paint_.dark_tint;
    e.light_tint = paint_.light_tint;
    sun_.color = room_.sun_color;
    sun_.energy =
        room_.sun * SUN_UNIT * lerp(1.0f, COVERED_SUN, cover_) * left(FOCUS_SUN) * tuning_.window;
    desk_bounce_.color = room_.sun_color;
    desk_bounce_.energy = paint_.desk_bounce * room * left(FOCUS_AMBIENT);
    desk_bounce_.set_visible(desk_bounce_.energy > 0.0f);
    if (stage_) {
        const float sun = std::min(1.0f, room_.sun / NOON_SUN);
        // Through drawn curtains it has the colour of the light that they let through.
        stage_->color = lerp(paint_.blanket_color, room_.sun_color, COVERED_WARMTH * closed);
        // The lamp gives way as the sun reaches the stage: a full sun straight through the window
        // puts it out, while one of 0.38 takes at most 17 percent.
        stage_->energy = paint_.blanket * lerp(1.0f, COVERED_STAGE, closed) * left(FOCUS_AMBIENT) *
                         (1.0f - sun * sun_on_stage(sun_.transform().basis.z.normalized()));
        stage_->set_visible(stage_->energy > 0.01f);
    }
    // Has to come last, and only after the values above are fresh, because it multiplies and adds
    // in place.
    apply_tuning();
}

void ViewLighting::tune(const Tuning& tuning) {
    if (tuning_ == tuning)
        return;
    tuning_ = tuning;
    apply();
}

// Moves both blurs towards their goals, half a second for the whole way, and applies the light
// only while one of them is still moving. `soften_outside` merely sets its flag and leaves the
// rest to this.
void ViewLighting::process(double dt) {
    const float wanted = tuning_.soft_focus ? 1.0f : 0.0f;
    const float outside = plant_before_it_ ? 1.0f : 0.0f;
    if (soft_ == wanted && softened_ == outside)
        return;
    const float step = SOFT_PER_S * static_cast<float>(dt);
    soft_ = move_toward(soft_, wanted, step);
    softened_ = move_toward(softened_, outside, step);
    apply();
}

void ViewLighting::apply_tuning() {
    constexpr Vec3 COOL{0.45f, 0.55f, 0.95f}, WARM{0.05f, 0.01f, -0.05f};
    constexpr float GLOW = 0.5f;
    Environment& e = environment_.environment;
    const Vec3 ambient = lerp(Vec3{1, 1, 1}, COOL, tuning_.cool) * tuning_.ambient;
    e.painted.sky = e.painted.sky * ambient;
    e.painted.ground = e.painted.ground * ambient;
    e.painted.fill *= tuning_.fill;
    e.painted.window *= tuning_.window;
    // In stops: 1 doubles the light, -1 halves it.
    e.exposure *= std::exp2(tuning_.exposure);
    e.glow_intensity += GLOW * tuning_.glow;
    // The larger of the two counts, so a plant in front of the window adds nothing to a full soft
    // focus: 1 + 1.5, not 1 + 1.5 + 0.7.
    e.far_blur = tuning_.far_blur + std::max(SOFT_FOCUS * soft_, SOFTENED * softened_);
    // `apply` does not reset the blur's distances, so they are blended from the defaults; blending
    // from `e` would creep nearer with each call.
    const Environment usual;
    e.far_blur_from = lerp(usual.far_blur_from, SOFTENED_FROM_M, softened_);
    e.far_blur_to = lerp(usual.far_blur_to, SOFTENED_TO_M, softened_);
    e.film_grain = tuning_.film_grain;
    e.curve = tuning_.film_curve ? Environment::Curve::AGX : Environment::Curve::PAINTED;
    e.exposure *= tuning_.film_curve ? FILM_EXPOSURE : 1.0f;
    e.adjust = tuning_.contrast != 1.0f || tuning_.saturation != 1.0f;
    e.contrast = tuning_.contrast;
    e.saturation = tuning_.saturation;
    e.light_tint += WARM * tuning_.warmth;
}

// The lamps come first because the parts keep references to them, and `show` comes last because it
// uses the pointers set above it.
LightingRig::LightingRig() : SpaceNode("LightingRig") {
    auto& environment = make<EnvironmentNode>("WorldEnvironment");
    auto& sun = make<SunLight>("WindowLight");
    // The sunlit desk throws its colour back at the fronts of things.
    auto& bounce = make<PointLight>("DeskBounce");
    bounce.set_position({0.35f, 0.743f, 0.50f});
    bounce.range = 2.2f;
    view = &add(std::make_unique<ViewLighting>(environment, sun, bounce));
    story = &add(std::make_unique<LightStory>(sun));
    room_lights = &add(std::make_unique<RoomLights>());
    crow_key = &add(std::make_unique<CrowKey>());
    add(std::make_unique<Candles>());
    show(Presets::shared().compose(DayPhase::DAY, Weather::CLEAR_SKY, 960.0));
}

void LightingRig::show(const Look& look) {
    const Vec3 deg = look.room.sun_rot;
    show(look, Quat::from_euler({radians(deg.x), radians(deg.y), radians(deg.z)}), CLEAR_SUN_DEG);
}

void LightingRig::show(const Look& look, Quat sun, float sun_size_deg) {
    // A sky without a horizon, or with one that is not a colour, gets white behind it.
    const Parameter* horizon = value_of(look.sky, "horizon");
    const Color* behind = horizon ? std::get_if<Color>(horizon) : nullptr;
    // The sun is turned before the mood is set, because `set_mood` applies the light and reads the
    // new direction.
    view->set_sun(sun, sun_size_deg);
    view->set_mood(look.room, look.paint, behind ? *behind : WHITE);
    story->apply_room(look.room);
    crow_key->apply_room(look.room);
    room_lights->set_sunlight(std::min(1.0f, look.room.sun / NOON_SUN));
}

// Only the view and the light story hear of the curtains; the crow's key and the room lights are
// left as they are.
void LightingRig::set_cover(float share) {
    view->set_cover(share);
    story->set_cover(share);
}
