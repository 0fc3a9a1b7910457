/*
 * Keeps the sparkles that float in the room and draws them, with their small companions and the
 * lights that are going out, as copies of one quad in a single batch. Sparkles enter by spawn and
 * leave by remove or collect, which move them from live_ to fading_. Each process step advances
 * the clocks, moves the lights, ages the fading ones and then rebuilds the copies. A collected
 * sparkle is reported through the collected signal only when its trail arrives or, without a
 * trail, when its fading ends. entered() creates the nodes that the other methods use, so it has
 * to come first.
 */
#include "features/sparkle/sparkle_fx.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "features/sparkle/sparkle_trail.h"
#include "platform/base/numbers.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/device/clock.h"
#include "platform/device/device.h"
#include "platform/sound/sound_player.h"
#include "platform/space/camera.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/space_world.h"
#include "ui/tokens.h"

namespace {

constexpr std::array CHIME_STEPS{0, 2, 4, 7, 9, 12, 14, 16};  // semitones
constexpr int MOST_COMPANIONS = 12, LONELY = 3;               // so many need no company
constexpr float GATHER = 0.35f;                               // of the way to the middle
// Eight lights are no crowd yet (0), from fifteen on the effect is full (1).
constexpr float CROWD_FROM = 8.5f, CROWD_FULL = 15.0f;
constexpr int WAVE_FROM = 16;
constexpr double WAVE_EVERY_S = 20.0;
constexpr float WAVE_S = 1.8f, WAVE_ACROSS_S = 1.6f;
constexpr float STARTLE_M = 0.28f, STARTLE_PUSH_M = 0.035f, STARTLE_S = 0.9f;
constexpr float SIZE_M = 0.15f, TINY_M = 0.07f;  // of the whole picture: the star itself is small
constexpr float CORNER = 0.71f;                  // of its size, from its middle
constexpr float POOL_ENERGY = 0.09f;
constexpr float DRIFT_M = 0.008f;
constexpr double TICK_GAP_S = 0.06;
constexpr float HUSH_S = 2.0f, HUSHED_SIZE = 0.6f;
constexpr float CLEAR_M = 0.16f;  // around what somebody looks at
constexpr float SEEN_M = 0.0002f;
constexpr float GOES = 0.06f;  // so far popped, a light does not swell as one that is born

// The share of the remaining way to go in this frame. Two half steps lead as far as one whole, so
// motion does not depend on the frame rate; rate 2 over 0.5 s gives about 0.63.
float toward(float rate, float dt) {
    return 1.0f - std::exp(-rate * dt);
}
float crowd(std::size_t lights) {
    return smoothstep(CROWD_FROM, CROWD_FULL, static_cast<float>(lights));
}

// Starts dark and hidden; the energy set each frame decides when it is shown.
PointLight& add_light(Node& parent, const char* name, Color color, float range) {
    auto& light = parent.make<PointLight>(name);
    light.color = color;
    light.range = range;
    light.attenuation = 2.0f;
    light.specular = 0.1f;
    light.energy = 0.0f;
    light.set_visible(false);
    return light;
}

}  // namespace

void SparkleFX::entered() {
    join_group("sparkle_fx");
    // The node may enter a tree more than once, while its children are to be made only once.
    if (batch_)
        return;
    batch_ = &make<BatchNode>("Lights");
    batch_->set_mesh(make_quad({1.0f, 1.0f}));
    batch_->set_material(std::make_shared<Material>("features/sparkle/sparkle"));
    batch_->set_casts_shadow(false);
    pool_ = &add_light(*this, "Pool", {1.0f, 0.8f, 0.5f}, 0.45f);
    bloom_ = &add_light(*this, "Bloom", {1.0f, 0.88f, 0.7f}, 0.3f);
    trails_ = &add(std::make_unique<CanvasLayer>(Tokens::LAYERS.camera, CanvasLayer::Unit::POINTS));
    player_ = &make<SoundPlayer>("Chime");
    player_->set_overlap(8);
    if (SoundSystem* system = SoundSystem::current())
        player_->set_sound(system->load("features/audio/sparkle/sparkle_collect.ogg"));
}

// The trails lie in a canvas layer with their own visibility, so each is switched along with this
// node.
void SparkleFX::set_shown(bool on) {
    set_visible(on);
    for (const auto& trail : trails_->children())
        trail->set_visible(on);
}

void SparkleFX::set_reduce_motion(bool on) {
    reduce_motion_ = on;
    batch_->material()->set("calm", on ? 1.0f : 0.0f);
}

void SparkleFX::set_low_quality(bool on) {
    if (std::exchange(low_quality_, on) != on)
        batch_->material()->set("low_quality", on ? 1.0f : 0.0f);
}

// The pointer leads into live_ and holds only until a light is added or erased.
const SparkleFX::Spark* SparkleFX::find(int id) const {
    const auto found = std::ranges::find(live_, id, &Spark::id);
    return found == live_.end() ? nullptr : &*found;
}

std::vector<int> SparkleFX::ids() const {
    std::vector<int> all;
    for (const Spark& light : live_)
        all.push_back(light.id);
    return all;
}

Vec3 SparkleFX::world_position(int id) const {
    const Spark* light = find(id);
    return light ? light->at : Vec3{};
}

Vec3 SparkleFX::home(int id) const {
    const Spark* light = find(id);
    return light ? light->home : Vec3{};
}

// Vec2::none() stands for no place on the screen: an unknown id, no tree, no camera, or a light
// behind it. collect() then does without a flight.
Vec2 SparkleFX::screen_position(int id) const {
    const Spark* light = find(id);
    const Camera* camera = inside_tree() ? SpaceWorld::of(*this).camera() : nullptr;
    return light && camera && !camera->behind(light->at) ? camera->project(light->at)
                                                         : Vec2::none();
}

// Ids count upwards and are not handed out again when a light goes, so one that is still fading or
// flying cannot be mistaken for a new one.
int SparkleFX::spawn(Vec3 place, float size) {
    live_.push_back(
        {.id = next_id_, .at = place, .home = place, .seed = random_.unit(), .size = size});
    return next_id_++;
}

void SparkleFX::remove(int id) {
    if (const Spark* light = find(id)) {
        // Copied before the erase, which would leave the pointer dangling.
        fading_.push_back({.light = *light});
        std::erase_if(live_, [&](const Spark& other) { return other.id == id; });
    }
}

void SparkleFX::clear() {
    // Goes through a copy of the ids, since remove() changes live_.
    for (const int id : ids())
        remove(id);
}

// Takes a light out at once and leaves its farewell to fading_ and the trail. An id that is no
// longer live is ignored, so a second tap on the same light does nothing.
void SparkleFX::collect(int id, Vec2 target) {
    const Spark* found = find(id);
    if (!found)
        return;
    const Spark light = *found;
    // Has to be asked before the erase, as it looks the light up by its id.
    const Vec2 from = screen_position(id);
    std::erase_if(live_, [&](const Spark& other) { return other.id == id; });

    chime();
    // Read after chime(), which moves the step: the first step gives 0, the last, 7, gives 1. With
    // the sound off the step stays where it was.
    const float strength = static_cast<float>(chime_step_) / (CHIME_STEPS.size() - 1);
    startle(light.at);
    bloom_->set_position(light.at);
    bloom_->energy = low_quality_ ? 0.0f : 0.022f + 0.018f * strength;
    const bool calm = reduce_motion_ || !from.finite();
    Fading taken{.light = light,
                 .kind = calm ? Fading::Kind::TAKEN_CALMLY : Fading::Kind::TAKEN,
                 .seconds = calm ? 0.25f : 0.4f,
                 .strength = strength};
    fading_.push_back(taken);
    // The same light is entered twice: once for itself and once for the glow it leaves behind. Of
    // the fading kinds only TAKEN_CALMLY reports the light as collected, so this makes no second
    // signal.
    taken.kind = Fading::Kind::BLOOM;
    taken.seconds = 0.55f;
    fading_.push_back(taken);
    // Lights swept up in quick succession share a tick, as there must be 0.06 s between two. Ticks
    // grow weaker as the chime climbs, from 0.32 at step 0 to 0.145 at step 7.
    if (clock_s_ - last_tick_s_ >= TICK_GAP_S) {
        last_tick_s_ = clock_s_;
        device().vibrate(
            chime_step_ == 0 ? 10 : 8,
            std::clamp(0.32f - 0.025f * static_cast<float>(chime_step_), 0.14f, 0.32f));
    }
    if (!calm)
        fly(id, from, target);
}

void SparkleFX::fly(int id, Vec2 from, Vec2 target) {
    auto& trail = trails_->add(
        std::make_unique<SparkleTrail>(trails_->from_screen(from), trails_->from_screen(target),
                                       low_quality_ ? SparkleTrail::SHORT : SparkleTrail::Tail()));
    // A trail does not follow this node's visibility by itself, so a new one takes over the
    // present state.
    trail.set_visible(visible());
    trail.arrived.connect(this, [this, id] { collected.emit(id); });
}

void SparkleFX::chime() {
    if (!sound)
        return;
    // Collecting again soon enough climbs one step and stays on the last; after a pause the tune
    // begins anew on one of the three lowest.
    const bool climbs = clock_s_ - last_chime_s_ < CHIME_CLIMB_S;
    chime_step_ =
        climbs ? std::min<int>(chime_step_ + 1, CHIME_STEPS.size() - 1) : random_.whole(0, 2);
    last_chime_s_ = clock_s_;
    player_->set_volume_db(sound_volume_db);
    // Twelve semitones double the pitch: step 5 is 12 semitones and plays at 2.0, step 0 at 1.0.
    player_->set_pitch(std::exp2(static_cast<float>(CHIME_STEPS[chime_step_]) / 12.0f));
    player_->play();
}

void SparkleFX::startle(Vec3 around) {
    const auto meet = [&](Spark& light) {
        const Vec3 way = light.at - around;
        const float distance = way.length();
        if (distance >= STARTLE_M)
            return;
        // Full at the middle and 0 at the edge: at 0.14 m the force is 0.5, which gives a flash of
        // 0.275 and a push of 0.0175 m. With reduced motion only the flash remains.
        const float force = 1.0f - distance / STARTLE_M;
        light.flash = 0.55f * force;
        light.flash_left = 1.0f;
        if (reduce_motion_)
            return;
        const Vec3 aside{random_.unit() - 0.5f, 0.3f, random_.unit() - 0.5f};
        // A light right at the spot has no direction to flee in, so it gets a random one with some
        // lift. Only at is moved, not home, so gather() brings sparkles back.
        light.at += (distance > 0.001f ? way : aside).normalized() * (STARTLE_PUSH_M * force);
    };
    std::ranges::for_each(live_, meet);
    for (Companion& companion : companions_)
        meet(companion.light);
}

// From the fourth on each sparkle brings a small one along.
void SparkleFX::keep_companions(float dt) {
    // Five sparkles want 2 companions; from fifteen on it stays at 12.
    const int wanted = std::clamp(static_cast<int>(live_.size()) - LONELY, 0, MOST_COMPANIONS);
    const auto attached = [](const Companion& companion) { return !companion.escape; };
    auto count = static_cast<int>(std::ranges::count_if(companions_, attached));
    for (const Spark& host : live_) {
        if (count >= wanted)
            break;
        // One companion for each host at most. Those already escaping do not count, so their host
        // may get a new one.
        if (std::ranges::any_of(companions_, [&](const Companion& companion) {
                return attached(companion) && companion.host == host.id;
            }))
            continue;
        const Vec3 offset{random_.range(-0.14f, 0.14f), random_.range(-0.03f, 0.09f),
                          random_.range(-0.1f, 0.1f)};
        companions_.push_back({{.at = host.at + offset, .seed = random_.unit()}, host.id, offset});
        ++count;
    }
    int excess = count - wanted;
    // From the back, so that the newest are let go first when there are too many.
    for (std::size_t i = companions_.size(); i-- > 0;) {
        Companion& companion = companions_[i];
        if (companion.escape) {
            // Let go, it drifts off along its escape and fades within half a second; the erase
            // below takes it out once it is dark.
            companion.light.at += *companion.escape * dt;
            companion.light.there -= dt / 0.5f;
            continue;
        }
        const Spark* host = find(companion.host);
        // A lost host frees its companion even when there is no excess, and each one freed lowers
        // the excess.
        if (!host || excess > 0) {
            --excess;
            companion.escape = (companion.offset.normalized() + Vec3{0.0f, 0.4f, 0.0f}) * 0.25f;
            continue;
        }
        // The host's id shifts the phase, so neighbours do not sway in step.
        const float s = 0.3f * static_cast<float>(life_s_) + 1.7f * static_cast<float>(host->id);
        const Vec3 sway{0.03f * std::sin(s), 0.015f * std::sin(1.3f * s),
                        0.03f * std::cos(0.8f * s)};
        companion.light.at =
            lerp(companion.light.at, host->at + companion.offset + sway, toward(2.0f, dt));
        companion.light.there = std::min(1.0f, companion.light.there + dt / 1.5f);
    }
    std::erase_if(companions_, [](const Companion& companion) {
        return companion.escape && companion.light.there <= 0.0f;
    });
}

// Many draw together, and their light gathers under them.
void SparkleFX::gather(float dt) {
    Vec3 middle;
    // The mean of the homes, not of the present places, so the pull does not feed on itself.
    // Without lights the loop does not run and nothing is divided by zero.
    for (const Spark& light : live_)
        middle += light.home / static_cast<float>(live_.size());
    const float together = crowd(live_.size());
    // At most 0.35 * 1.7, about 0.6 of the way, with a full crowd and full wonder. The homes stay
    // as they are, so the lights spread again once the crowd thins.
    const float pull = GATHER * together * (1.0f + 0.7f * wonder);
    for (Spark& light : live_)
        light.at = lerp(light.at, lerp(light.home, middle, pull), toward(0.4f, dt));

    const float energy = POOL_ENERGY * together * (1.0f + 0.6f * wonder);
    pool_->energy = lerp(pool_->energy, energy, toward(0.8f, dt));
    pool_->color = lerp(Color{1.0f, 0.8f, 0.5f}, Color{1.0f, 0.68f, 0.36f}, wonder);
    pool_->set_position(middle + UP * 0.1f);
    // The energy sinks slowly after the crowd is gone, and the light is switched off only when
    // nothing of it can be noticed.
    pool_->set_visible(pool_->energy > 0.002f);
}

void SparkleFX::start_wave() {
    if (static_cast<int>(live_.size()) < WAVE_FROM)
        return;
    const auto [first, last] =
        std::ranges::minmax_element(live_, {}, [](const Spark& light) { return light.home.x; });
    // The span is measured anew each frame while there are enough lights, as they come and go
    // during a wave. The least width keeps wave_glow() from dividing by zero.
    left_ = first->home.x;
    width_ = std::max(0.01f, last->home.x - left_);
    if (life_s_ - wave_at_s_ > WAVE_EVERY_S)
        wave_at_s_ = life_s_;
}

float SparkleFX::wave_glow(const Spark& light) const {
    // The wave runs from left to right: a light halfway across starts 0.8 s late and is brightest
    // 0.9 s after that. Clamped, because a light may float outside the span of the homes.
    const float delay = WAVE_ACROSS_S * std::clamp((light.at.x - left_) / width_, 0.0f, 1.0f);
    const float u = (static_cast<float>(life_s_ - wave_at_s_) - delay) / WAVE_S;
    const float wave = std::sin(PI * u);
    return reduce_motion_ || u < 0.0f || u > 1.0f ? 0.0f : wave * wave;
}

void SparkleFX::process(double step) {
    const auto dt = static_cast<float>(step);
    clock_s_ += step;
    hushed_ = std::clamp(hushed_ + (looked_at_ ? dt : -dt) / HUSH_S, 0.0f, 1.0f);
    // Two clocks: clock_s_ runs evenly and times chimes and ticks, while life_s_ slows as the hush
    // grows and stands still at 1, and with it the drift, the sway and the wave.
    life_s_ += step * static_cast<double>(1.0f - hushed_);
    // The last place looked at is kept, since the hush takes two seconds to lift and beside_view()
    // needs the place until then.
    if (looked_at_)
        kept_clear_ = *looked_at_;
    const auto calm_down = [&](Spark& light) {
        light.flash_left = std::max(0.0f, light.flash_left - dt / STARTLE_S);
    };
    for (Spark& light : live_) {
        light.there = std::min(1.0f, light.there + dt / (reduce_motion_ ? 0.2f : 0.8f));
        calm_down(light);
    }
    for (Companion& companion : companions_)
        calm_down(companion.light);
    keep_companions(dt);
    gather(dt);
    start_wave();
    bloom_->energy = std::max(0.0f, bloom_->energy - 0.08f * dt);
    bloom_->set_visible(bloom_->energy > 0.001f);

    // Reported only after the loop, the erase and the drawing: a listener may spawn or remove
    // lights, which would change the lists while they are being walked.
    std::vector<int> arrived;
    for (Fading& gone : fading_) {
        gone.age += dt / gone.seconds;
        if (gone.age >= 1.0f && gone.kind == Fading::Kind::TAKEN_CALMLY)
            arrived.push_back(gone.light.id);
    }
    std::erase_if(fading_, [](const Fading& gone) { return gone.age >= 1.0f; });
    draw();
    for (const int id : arrived)
        collected.emit(id);
}

// 0 for a light that covers what the player looks at.
float SparkleFX::beside_view(Vec3 light) const {
    const Camera* camera = SpaceWorld::of(*this).camera();
    if (!camera || hushed_ <= 0.0f)
        return 1.0f;
    const Vec3 eye = camera->global_position(), way = kept_clear_ - eye;
    // How far along the line from eye to target the light lies, 1 being the target. It is capped
    // there, so a light behind the target is measured from the target itself.
    const float along = dot(light - eye, way) / std::max(0.0001f, dot(way, way));
    const float beside = distance(light, eye + way * std::min(along, 1.0f));
    // Within 0.16 m of that line a light vanishes, from 0.256 m on it shines in full; a hush that
    // has only half set in takes half of the effect.
    return lerp(1.0f, smoothstep(CLEAR_M, 1.6f * CLEAR_M, beside), hushed_);
}

// What has not changed is not drawn anew.
void SparkleFX::show() {
    const Sight& sight = SpaceWorld::of(*this).sight;
    const double now_s = static_cast<double>(Clock::ticks_us()) * 1e-6;
    const auto same = [&](const BatchNode::Copy& a, const BatchNode::Copy& b) {
        // A move counts only from the step that sight gives for this place, and not below 0.2 mm.
        // Size and custom values have to be equal exactly.
        const float least = std::max(SEEN_M, sight.next_step(b.place.origin, now_s));
        return distance(a.place.origin, b.place.origin) < least && a.place.basis == b.place.basis &&
               a.custom == b.custom;
    };
    if (!std::ranges::equal(copies_, batch_->copies(), same)) {
        std::vector<Box> parts;  // two lights are far apart, and little of what lies between shines
        // A point grown by 0.71 of the picture's size, a little more than half its diagonal, so
        // the box holds the quad whichever way it is turned.
        for (const BatchNode::Copy& copy : copies_)
            parts.push_back(Box{copy.place.origin, copy.place.origin}.grown(
                copy.place.basis.x.length() * CORNER));
        batch_->set_parts(std::move(parts));
        // The two buffers change places instead of being copied; what comes back is old and is
        // cleared at the next draw().
        batch_->write().swap(copies_);
    }
    // In steps of a tenth of a second, 12.37 becoming 12.3, so the material is not touched in each
    // frame.
    const auto time = static_cast<float>(std::floor(10.0 * life_s_) / 10.0);
    if (time != std::exchange(drawn_s_, time))
        batch_->material()->set("time", time);
}

void SparkleFX::draw() {
    // The batch is asked too: when the last light has gone, one more pass is needed to empty it.
    if (live_.empty() && companions_.empty() && fading_.empty() && batch_->copies().empty())
        return;
    copies_.clear();
    const float least = lerp(1.0f, HUSHED_SIZE, hushed_);
    const auto put = [&](const Spark& light, float size, float there, float burst, float glow) {
        const float t = static_cast<float>(life_s_) + 50.0f * light.seed;
        const Vec3 drift{std::sin(0.7f * t), 1.5f * std::sin(0.9f * t), std::cos(0.6f * t)};
        copies_.push_back({{{},
                            light.at + drift * (reduce_motion_ ? 0.0f : DRIFT_M),
                            Vec3::all(size * light.size * least)},
                           {light.seed, there, burst, glow}});
    };
    // A startled light shows its flash instead of the wave until the flash has died down.
    const auto glow_of = [&](const Spark& light) {
        return light.flash_left > 0.0f ? light.flash * light.flash_left : wave_glow(light);
    };
    const auto shine = [&](const Spark& light, float size, bool goes) {
        const float seen = beside_view(light.at);
        // A light dimmed by the view is drawn as one that goes; otherwise its low presence would
        // make it swell like a new one.
        put(light, size, light.there * seen, goes || seen < 1.0f ? GOES : 0.0f, glow_of(light));
    };
    for (const Spark& light : live_)
        shine(light, SIZE_M, false);
    for (const Companion& companion : companions_)
        shine(companion.light, TINY_M, companion.escape.has_value());
    for (const Fading& gone : fading_) {
        const float left = 1.0f - gone.age;
        const float flash = (0.9f + 0.5f * gone.strength) * left;
        switch (gone.kind) {
            case Fading::Kind::GONE:
                put(gone.light, SIZE_M, gone.light.there * left, GOES, 0.0f);
                break;
            case Fading::Kind::TAKEN_CALMLY:
                put(gone.light, SIZE_M, left, GOES, flash);
                break;
            case Fading::Kind::TAKEN:
                // The burst opens fast and then slows: halfway through, it has reached 0.75.
                put(gone.light, SIZE_M, 1.0f, 1.0f - left * left, flash);
                break;
            case Fading::Kind::BLOOM:
                // Grows with the chime's strength, up to half as large again.
                put(gone.light, SIZE_M * (1.0f + 0.5f * gone.strength),
                    (0.9f + 0.1f * gone.strength) * left, lerp(0.15f, 0.5f, gone.age), 1.0f);
        }
    }
    show();
}
