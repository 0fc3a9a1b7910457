/*
 * Plays the making of one or more stones as a show on a single clock: process() advances t_, and
 * positions, sizes, light and alpha are worked out from it anew, so skip() needs only to set the
 * clock. play() notes the room's lights, builds the nodes and starts the clock; at the bell ring()
 * adds the further stones, which move_extras() then throws and sends home. stone_arrived goes out
 * as stones reach the counter, finished when the clock has run out. The room's lights are dimmed
 * meanwhile and given back at the end or when the node leaves.
 */
#include "features/sparkle/stone_ritual.h"

#include <algorithm>
#include <cmath>

#include "features/sparkle/stone_sounds.h"
#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"

namespace {

constexpr Color WARM{1.0f, 0.78f, 0.46f}, DUST{1.0f, 0.84f, 0.5f};
struct Gem {
    Color color;
    float milk;
};
constexpr Gem GEMS[]{{{1.0f, 0.8f, 0.4f}, 0.3f},
                     {{1.0f, 0.74f, 0.3f}, 0.25f},
                     {{1.0f, 0.88f, 0.52f}, 0.45f},
                     {{1.0f, 0.66f, 0.26f}, 0.2f},
                     {{0.98f, 0.86f, 0.36f}, 0.3f}};

// Beats of the show, in seconds.
constexpr float BELL_S = 2.7f, LEAVES_S = 3.45f, HOME_S = 4.25f, SKIP_TO_S = 4.3f;
constexpr float DIM = 0.6f;

constexpr float GEM_M = 0.075f, DROP_M = 0.11f, EXTRA = 0.8f, FAR_AWAY = 0.18f;
constexpr float POP_UP = 0.95f, POP_OUT = 0.3f, POP_FALL = 3.2f, LAND_STEP_S = 0.09f;
constexpr float SPARK_M = 0.055f, CORE_M = 0.21f;  // a picture is wider than what glows in it

// No two stones are quite alike.
Gem varied(Gem gem, Random& random) {
    const auto [hue, saturation, value] = gem.color.to_hsv();
    gem.color = Color::hsv(hue + random.range(-0.015f, 0.015f),
                           std::min(saturation * random.range(0.9f, 1.1f), 1.0f), value);
    return gem;
}

// How far t has come between two moments, held to 0 and 1: span(2.3, 2.0, 2.6) is 0.5. The two
// must differ, as their distance is the divisor.
float span(float t, float from, float to) {
    return std::clamp((t - from) / (to - from), 0.0f, 1.0f);
}
float soft(float x) {
    return smoothstep(0.0f, 1.0f, x);
}
// A quadratic Bézier curve: it is drawn towards the middle point without having to touch it;
// halfway the three points weigh 1/4, 1/2 and 1/4.
Vec3 curve(Vec3 from, Vec3 through, Vec3 to, float x) {
    return lerp(lerp(from, through, x), lerp(through, to, x), x);
}

}  // namespace

Vec3 StoneRitual::before_camera(Vec2 screen, float metres) const {
    return world()->camera()->at_depth(screen, metres);
}

void StoneRitual::play(const Place& place, int stones) {
    place_ = place;
    stones_ = std::max(1, stones);
    center_ = place.at;
    // Before build(), or the walk would find warmth_ too and dim the ritual's own light with the
    // room's. The clock starts last, as process() does nothing while it is negative.
    remember_lights();
    build();
    t_ = 0.0f;
    tree()->tell<StoneSounds>("stone_audio", [](StoneSounds& s) { s.on_stone_start(); });
}

void StoneRitual::skip() {
    tree()->tell<StoneSounds>("stone_audio", [](StoneSounds& s) { s.on_stone_skip(); });
    // At 4.3 s the first stone is already due home, so after an early skip the next frame rings
    // the bell, makes the extras and emits stone_arrived, all in one.
    if (t_ >= 0.0f && t_ < LENGTH_S)
        t_ = SKIP_TO_S;
}

std::optional<Vec3> StoneRitual::stone() const {
    return stone_ ? std::optional(stone_->global_position()) : std::nullopt;
}

std::vector<Vec3> StoneRitual::flying_motes() const {
    std::vector<Vec3> flying;
    for (const Mote& mote : motes_) {
        if (t_ > mote.delay)
            flying.push_back(mote.at);
    }
    return flying;
}

// Its pieces.

void StoneRitual::build() {
    set_top_level(true);
    const bool cut = form == Form::GEM;
    const Gem gem = varied(random_.pick(GEMS), random_);
    sparks_ = &make<BatchNode>("Sparks");
    sparks_->set_mesh(
        make_quad({1.0f, 1.0f}, std::make_shared<Material>("materials/features/sparkle/sparkle")));
    sparks_->set_casts_shadow(false);
    for (int i = 0; i < MOTES; ++i) {
        Mote& mote = motes_[static_cast<std::size_t>(i)];
        const Vec2 around{random_.range(-10.0f, 10.0f), random_.range(-10.0f, 10.0f)};
        mote.start = mote.at = before_camera(place_.counter + around, 0.45f);
        mote.bend = {random_.range(-0.25f, 0.25f), random_.range(0.05f, 0.3f),
                     random_.range(-0.1f, 0.2f)};
        mote.angle = TAU * static_cast<float>(i) / MOTES;
        mote.delay = 0.08f * static_cast<float>(i);
        mote.seed = random_.unit();
        add_trail(mote);
    }
    warmth_ = &make<PointLight>("Warmth");
    warmth_->color = cut ? lerp(WARM, gem.color, 0.45f) : WARM;
    warmth_->energy = 0.0f;
    warmth_->range = 0.9f;
    warmth_->attenuation = 1.6f;
    warmth_->set_position(center_);

    amber_ = std::make_shared<Material>("materials/features/stone_ritual/gem");
    amber_->set("faceted", cut ? 1.0f : 0.0f);
    if (cut) {
        amber_->set("body", gem.color);
        amber_->set("milk", gem.milk);
        amber_->set("seed", random_.unit());
    }
    stone_ = &make<MeshNode>("Stone");
    stone_->set_mesh(make_sphere(0.5f, amber_, 64, 40));
    stone_->set_casts_shadow(false);
    stone_->set_position(center_);
    stone_->set_scale(0.001f);

    ring_ = std::make_shared<Material>("materials/features/stone_ritual/ripple");
    ripple_ = &make<MeshNode>("Ripple");
    ripple_->set_mesh(make_plane({0.4f, 0.4f}, ring_));
    ripple_->set_casts_shadow(false);
    // The ripple lies 0.1 m beyond the stone as seen from the camera, and 4 mm above the desk so
    // that the two surfaces do not share one depth.
    const Vec3 away = (center_ - world()->camera()->global_position()).flat().normalized();
    ripple_->set_position(
        {center_.x + 0.1f * away.x, place_.desk_height + 0.004f, center_.z + 0.1f * away.z});

    ParticleLook dust{.count = 50,
                      .life_s = 2.4f,
                      .box = Vec3::all(0.09f),
                      .spread_deg = 180.0f,
                      .speed_from = 0.08f,
                      .speed_to = 0.3f,
                      .gravity = {0.0f, -0.06f, 0.0f},
                      .drag = 0.65f,
                      .size_from = 0.006f,
                      .size_to = 0.014f,
                      .color_over_life = {{0.0f, (cut ? gem.color : DUST).with_alpha(0.75f)},
                                          {0.7f, WARM.with_alpha(0.6f)},
                                          {1.0f, WARM.with_alpha(0.0f)}},
                      .blend = Blend::ADD,
                      .brightness = 1.5f,
                      .once = true};
    dust_ = &add(std::make_unique<Particles>(std::move(dust)));
    dust_->set_position(center_);
    dust_->set_emitting(false);
}

void StoneRitual::add_trail(Mote& mote) {
    ParticleLook look{.count = 28,
                      .life_s = 0.42f,
                      .life_spread = 0.0f,
                      .box = Vec3::all(0.006f),
                      .speed_from = 0.0f,
                      .speed_to = 0.01f,
                      .size_from = 0.0034f,
                      .size_to = 0.0072f,
                      .color_over_life = {{0.0f, Color{1.0f, 0.78f, 0.46f, 0.9f}},
                                          {0.6f, Color{1.0f, 0.72f, 0.36f, 0.5f}},
                                          {1.0f, Color{1.0f, 0.62f, 0.30f, 0.0f}}},
                      .blend = Blend::ADD,
                      .brightness = 1.4f};
    mote.trail = &add(std::make_unique<Particles>(std::move(look)));
    mote.trail->set_position(mote.start);
    mote.trail->set_emitting(false);
}

// The room holds its breath.

void StoneRitual::remember_lights() {
    lights_.clear();
    parent()->visit([this](Node& node) {
        if (auto* light = as<Light>(&node))
            lights_.push_back({light, {light->energy, light->energy}});
        else if (auto* painted = as<EnvironmentNode>(&node))
            painted_ = painted;
    });
    if (painted_)
        ambient_.full = ambient_.shown = painted_->environment.ambient_energy;
}

void StoneRitual::Held::dim(float& energy, float share) {
    // A strength that is not the one last written was set by somebody else and becomes the new
    // full. With full 2 and share 0.6 it writes 1.2; if another then sets 3, it writes 1.8, and
    // share 1 gives back 3.
    if (energy != shown)
        full = energy;
    energy = shown = full * share;
}

void StoneRitual::dim_room(float share) {
    // An empty list marks lights that are not held, so leaving() after the end writes nothing. A
    // parent without lamps keeps its ambient light undimmed too.
    if (lights_.empty())
        return;
    for (Lit& lit : lights_) {
        if (lit.light)
            lit.held.dim(lit.light->energy, share);
    }
    if (painted_)
        ambient_.dim(painted_->environment.ambient_energy, share);
}

// The show.

float StoneRitual::size() const {
    return form == Form::GEM ? GEM_M : DROP_M;
}

float StoneRitual::flash() const {
    // A bell curve about 2.75 s, just after the bell: 0.7 at its top, about 0.26 at 0.12 s to
    // either side.
    const float away = (t_ - 2.75f) / 0.12f;
    return 0.7f * std::exp(-away * away);
}

void StoneRitual::process(double dt) {
    if (t_ < 0.0f)
        return;
    t_ += static_cast<float>(dt);
    // Down to 0.6 in the first 0.6 s, back between 3.6 and 4.5 s; at 3.6 s both branches give DIM,
    // so the change of branch makes no jump.
    dim_room(t_ < 3.6f ? lerp(1.0f, DIM, soft(span(t_, 0.0f, 0.6f)))
                       : lerp(DIM, 1.0f, soft(span(t_, 3.6f, 4.5f))));
    move_motes();
    warmth_->energy =
        1.1f * soft(span(t_, 1.2f, 2.3f)) * (1.0f - soft(span(t_, 3.5f, 4.3f))) + flash();
    // Tested with >= and a flag, so that a long frame or a skip cannot pass over the beat and it
    // comes once. It stands before move_extras(), which places the new stones in the same frame.
    if (t_ >= BELL_S && !std::exchange(rung_, true))
        ring();
    move_stone();
    move_extras();
    const float r = span(t_, BELL_S, 3.7f);
    ring_->set("radius", 0.95f * soft(r));
    ring_->set("alpha", t_ > BELL_S ? 1.0f - r : 0.0f);
    if (t_ >= HOME_S && !std::exchange(arrived_, true))
        stone_arrived.emit();
    if (t_ >= LENGTH_S + AFTER_S) {
        // Lights are restored and the clock stopped before finished goes out, since a listener may
        // let go of the node.
        dim_room(1.0f);
        lights_.clear();
        t_ = -1.0f;
        finished.emit();
    }
}

void StoneRitual::move_motes() {
    sparks_->mesh()->surfaces[0].material->set("time", t_);
    auto& copies = sparks_->write();
    copies.clear();
    for (Mote& mote : motes_) {
        const float since = t_ - mote.delay;
        if (since <= 0.0f)
            continue;
        // The turning starts at 0.6 s and speeds up: 5.5 radians by 1.6 s. Without the max, pow
        // would get a negative base with a fractional exponent and return NaN.
        const float turn = mote.angle + std::pow(std::max(t_ - 0.6f, 0.0f), 1.6f) * 5.5f;
        const float radius = 0.17f * (1.0f - soft(span(t_, 1.0f, 2.05f)));
        const float rise = -0.06f * (1.0f - soft(span(t_, 0.7f, 2.05f)));
        const Vec3 spiral =
            center_ + Vec3{std::cos(turn) * radius, rise + std::sin(turn / 2) * 0.015f,
                           std::sin(turn) * radius * 0.8f};
        // The path ends on the spiral as it is now, not where it was at the start, so a mote meets
        // it after 0.7 s and then rides along.
        mote.at = curve(mote.start, lerp(mote.start, spiral, 0.45f) + mote.bend, spiral,
                        soft(since / 0.7f));
        const float there = std::min(since / 0.15f, 1.0f) * (1.0f - span(t_, 1.95f, 2.15f));
        mote.trail->set_position(mote.at);
        // The first two trails end by their age, at 2.0 and 2.08 s, the later ones by the clock at
        // 2.1 s.
        mote.trail->set_emitting(since < 2.0f && t_ < 2.1f);
        const float goes = t_ > 1.95f ? 0.06f : 0.0f;  // else it would swell as one that is born
        if (there > 0.0f)
            copies.push_back(
                {Transform(Quat(), mote.at, Vec3::all(SPARK_M)), {mote.seed, there, goes, 0.4f}});
    }
    const float size = soft(span(t_, 1.6f, 2.15f)) * (1.0f - soft(span(t_, 2.3f, 2.8f)));
    const float there = span(t_, 1.6f, 1.9f) * (1.0f - span(t_, 2.4f, 2.9f));
    if (size > 0.0f && there > 0.0f)
        copies.push_back(
            {Transform(Quat(), center_, Vec3::all(CORE_M * size)), {0.3f, there, 0.0f, 1.0f}});
}

void StoneRitual::move_stone() {
    const float grown = soft(span(t_, 2.0f, 2.6f)), leaves = soft(span(t_, LEAVES_S, HOME_S));
    amber_->set("shape", soft(span(t_, 2.15f, 2.7f)));
    amber_->set("wobble", t_ > 2.2f ? 1.0f - span(t_, 2.3f, 3.3f) : 0.0f);
    amber_->set("glow", 1.0f + 0.6f * flash());
    amber_->set("alpha", 1.0f - span(t_, 4.15f, 4.35f));
    // Two half sine waves: 12 mm down and back by 2.95 s, then 6 mm up and back by 3.25 s, so the
    // stone lies still before it leaves at 3.45 s.
    const float dip = -0.012f * std::sin(PI * span(t_, 2.6f, 2.95f)) +
                      0.006f * std::sin(PI * span(t_, 2.95f, 3.25f));
    const Vec3 home = center_ + UP * dip, back = before_camera(place_.counter, 0.35f);
    stone_->set_position(curve(home, (home + back) * 0.5f + UP * 0.25f, back, leaves));
    stone_->set_scale(std::max(0.001f, size() * grown * lerp(1.0f, FAR_AWAY, leaves)));
}

void StoneRitual::ring() {
    tree()->tell<StoneSounds>("stone_audio", [](StoneSounds& s) { s.on_stone_bell(); });
    dust_->set_emitting(true);
    dust_->restart();
    // One stone fewer than stones_, as the first is stone_. With three, the two extras start at 90
    // and 270 degrees before the random shift; with one, the loop is not entered and nothing is
    // divided by zero.
    for (int i = 0; i + 1 < stones_; ++i) {
        const float angle = TAU * (static_cast<float>(i) + 0.5f) / static_cast<float>(stones_ - 1) +
                            random_.range(-0.4f, 0.4f);
        auto& body = make<MeshNode>("Extra");
        body.set_mesh(stone_->mesh());
        body.set_casts_shadow(false);
        extras_.push_back({&body,
                           {std::cos(angle) * POP_OUT, POP_UP * random_.range(0.85f, 1.1f),
                            std::sin(angle) * POP_OUT * 0.7f},
                           0.05f * static_cast<float>(i)});
    }
}

void StoneRitual::move_extras() {
    const Vec3 back = extras_.empty() ? Vec3{} : before_camera(place_.counter, 0.35f);
    for (std::size_t i = 0; i < extras_.size(); ++i) {
        Extra& extra = extras_[i];
        const float u = std::max(t_ - BELL_S - extra.delay, 0.0f);
        // Time until it is back at the height it rose from: an upward speed of 0.95 gives 1.9 /
        // 3.2, about 0.59 s. After that it drifts no further and bounces once, 8 mm in 0.2 s.
        const float down = 2.0f * extra.speed.y / POP_FALL;
        Vec3 rest = center_ + extra.speed * std::min(u, down);
        rest.y = u < down ? center_.y + extra.speed.y * u - POP_FALL * u * u / 2
                          : center_.y + 0.008f * std::sin(PI * std::min((u - down) / 0.2f, 1.0f));
        // The extras go home one behind the other, 0.09 s apart: the first leaves at 3.54 s and is
        // there at 4.34 s.
        const float late = LAND_STEP_S * static_cast<float>(i + 1);
        const float go = soft(span(t_, LEAVES_S + late, HOME_S + late));
        extra.body->set_position(curve(rest, (rest + back) * 0.5f + UP * 0.25f, back, go));
        extra.body->set_scale(
            std::max(0.001f, size() * EXTRA * soft(u / 0.2f) * lerp(1.0f, FAR_AWAY, go)));
        extra.body->set_visible(go < 0.999f);
        if (go >= 0.999f && !std::exchange(extra.home, true))
            stone_arrived.emit();
    }
}
