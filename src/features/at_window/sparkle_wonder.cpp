/*
 * Turns a count of sparkles into a glow outside the window. Each frame level_ creeps toward goal_,
 * which is polled from the sparkles, while looks_ drifts toward the present weather. The products
 * of the two go into materials and nodes that others own, and drive the dust and the star that
 * belong here. Weather is followed before anything is shown, so both use the same frame's values.
 * Once level and goal are zero, one last pass writes the zeros and the work stops.
 */
#include "features/at_window/sparkle_wonder.h"

#include <algorithm>
#include <cmath>

#include "features/at_window/glass_fog.h"
#include "features/household/household.h"
#include "features/sparkle/sparkle_fx.h"
#include "platform/base/numbers.h"
#include "platform/space/mesh_shapes.h"
#include "platform/space/particles.h"
#include "platform/tree/scene_tree.h"
#include "sky/atmosphere.h"
#include "sky/outside_vista.h"
#include "sky/weather.h"

namespace {

constexpr float POLL_S = 0.25f, TURN_S = 2.0f;  // from one weather's marvel to another's
constexpr float SMALLEST_STEP = 0.002f;         // each one draws the whole sky anew
constexpr float UNSEEN = 0.01f;

constexpr Vec3 WINDOW{0.0f, 0.9f, -0.8f};  // the middle of its sill
// Comes to x 0, y 1.02, z -0.25: a little above the sill and 0.55 m to the room's side of it.
constexpr Vec3 DUST = WINDOW + Vec3{0.0f, 0.12f, 0.55f};
constexpr Color ORANGE{1.0f, 0.55f, 0.18f}, ROSE{1.0f, 0.76f, 0.66f};

// High enough to pass over the trees.
constexpr float STAR_LOW = 18.0f, STAR_HIGH = 21.0f, STAR_FAR = -78.0f;
// 16 m in 0.8 s makes 20 m/s.
constexpr float STAR_WAY_M = 16.0f, STAR_S = 0.8f, STAR_HELD_S = 3.0f;
constexpr float QUIET_SKY_S = 3.0f;

// Writes a value only when it differs enough from the one stored. Since it compares with what was
// last written, slow fades add up until they pass the step and are not lost. Zero is written even
// from 0.001, or a faint rest would stay for good.
void put(const MaterialRef& into, std::string_view name, float amount) {
    if (!into)
        return;
    const float now = into->parameters().number(name);
    if (std::abs(amount - now) >= SMALLEST_STEP || (amount == 0.0f && now != 0.0f))
        into->set(name, amount);
}

// A missing field gives a null material, which put() passes over.
MaterialRef look_of(const BatchNode* field) {
    return field ? field->material() : nullptr;
}

// Alpha is zero at both ends of a life, so no mote pops in or out; with 10 s of life each takes 2
// s to appear and 2 s to fade.
ParticleLook dust(MaterialRef look) {
    const Color pale{1.0f, 0.98f, 0.94f};
    return {.count = 160,
            .life_s = 10.0f,
            .life_spread = 0.0f,
            .box = {2.4f, 0.56f, 0.7f},
            .direction = {0.4f, 0.15f, 0.1f},
            .spread_deg = 180.0f,
            .speed_from = 0.004f,
            .speed_to = 0.016f,
            .gravity = {0.0f, -0.003f, 0.0f},
            .size_from = 0.006f,
            .size_to = 0.013f,
            .color_over_life = {{0.0f, pale.with_alpha(0.0f)},
                                {0.2f, pale.with_alpha(0.9f)},
                                {0.8f, pale.with_alpha(0.9f)},
                                {1.0f, pale.with_alpha(0.0f)}},
            .mesh = make_quad({1.0f, 1.0f}, std::move(look)),
            .before_s = 10.0f};
}

}  // namespace

// The star is made once and hidden between flights, while the dust node comes and goes. Both
// materials live here, so the dust's look outlasts its node.
SparkleWonder::SparkleWonder(const Household& gameplay)
    : SpaceNode("SparkleWonder"),
      gameplay_(gameplay),
      dust_look_(std::make_shared<Material>("features/sparkle/wonder_mote",
                                            DrawState{.blend = Blend::ALPHA})),
      star_look_(std::make_shared<Material>("features/sparkle/shooting_star",
                                            DrawState{.blend = Blend::ADD})),
      star_(&make<MeshNode>("ShootingStar")) {
    star_->set_mesh(make_quad({10.0f, 0.3f}, star_look_));
    star_->set_casts_shadow(false);
    star_->set_visible(false);
}

// Missing or hidden sparkles count as none. Between 18 and 21 the strength rises smoothly: 19
// sparkles give about 0.26, 20 about 0.74.
float SparkleWonder::wanted() const {
    if (force >= 0.0f)
        return force;
    const auto* sparkles = tree()->first<SparkleFX>("sparkle_fx");
    if (!sparkles || !sparkles->visible_in_tree())
        return 0.0f;
    return smoothstep(FROM, FULL, static_cast<float>(sparkles->ids().size()));
}

void SparkleWonder::process(double step) {
    auto* outside = parent()->find<OutsideVista>("OutsideVista");
    if (!outside)
        return;
    const auto dt = static_cast<float>(step);
    if ((poll_s_ -= dt) <= 0.0f) {
        poll_s_ = POLL_S;
        goal_ = wanted();
    }
    // The whole way takes EASE_S, so a crowd that gathers or scatters between two polls never
    // makes a jump.
    level_ = move_toward(level_, goal_, dt / EASE_S);
    // The first frame at rest still runs to the end, because that pass puts the zeros into the
    // materials. Returning at once would leave the last small glow standing.
    const bool rests = level_ == 0.0f && goal_ == 0.0f;
    if (rests && resting_)
        return;
    resting_ = rests;
    follow_weather(*outside, dt);
    const float amount = smoothstep(0.0f, 1.0f, level_);
    show(*outside, amount);
    fly_star(amount * looks_.night, dt);
    if (rests) {
        star_s_ = -1.0f;
        star_->set_visible(false);
    }
}

// Splits the weather into six weights. Day, night and overcast share out what is dry, and storm is
// taken out of the rain, so nothing counts twice: rain 0.4 with heavy rain 0.25 gives storm 0.1,
// rain 0.3 and, without snow, dry 0.6. Each weight moves on its own and needs 2 s for the full
// way.
void SparkleWonder::follow_weather(const OutsideVista& outside, float dt) {
    const Vec3 mix = outside.weather_mix();
    const float night = outside.night_amount(), storm = outside.heavy_rain() * mix.z;
    const float snow = std::clamp(mix.y / 0.9f, 0.0f, 1.0f);
    const float dry = std::clamp(1.0f - mix.z - snow, 0.0f, 1.0f);
    const float overcast = 1.0f - row_of(outside.weather()).sun;
    const auto turn = [dt](float& look, float to) { look = move_toward(look, to, dt / TURN_S); };
    turn(looks_.day, dry * (1.0f - overcast) * (1.0f - night));
    turn(looks_.night, dry * night);
    turn(looks_.overcast, dry * overcast * (1.0f - night));
    turn(looks_.rain, mix.z - storm);
    turn(looks_.snow, snow);
    turn(looks_.storm, storm);
}

// The gold in the rain also needs night, the other looks only their weight. Lightning's wait is
// raised to 3 s again in each frame of a strong storm glow, so it cannot run out until the glow
// has sunk to half.
void SparkleWonder::show(OutsideVista& outside, float amount) {
    const Looks now{amount * looks_.day,  amount * looks_.night, amount * looks_.overcast,
                    amount * looks_.rain, amount * looks_.snow,  amount * looks_.storm};
    const float night = outside.night_amount();
    show_sky(now, night);
    show_dust(now.day);
    put(outside.material("ExteriorFlowers"), "wish_glow", 0.6f * now.night);
    put(look_of(outside.fields().snow), "gold", now.snow);
    put(look_of(outside.fields().rain), "gold_rain", 0.6f * now.rain * night);
    if (auto* glass = tree()->first<GlassFog>("glass_fog"))
        glass->set_wish(now.rain + 0.3f * now.storm);
    if (auto* sparkles = tree()->first<SparkleFX>("sparkle_fx"))
        sparkles->wonder = now.storm;
    // No bolt may tear a storm that glows.
    if (Lightning* lightning = outside.lightning(); lightning && now.storm > 0.5f)
        lightning->wait_s = std::max(lightning->wait_s, QUIET_SKY_S);
}

void SparkleWonder::show_sky(const Looks& looks, float night) {
    const auto* atmosphere = parent()->find<Atmosphere>("Atmosphere");
    if (!atmosphere || !atmosphere->sky_material())
        return;
    const MaterialRef& sky = atmosphere->sky_material();
    put(sky, "wish_aurora", looks.night);
    put(sky, "wish_gap", looks.overcast);
    put(sky, "wish_bow", looks.rain);
    // Night goes in as it is, not scaled by the wonder's strength.
    put(sky, "wish_bow_pale", night);
    put(sky, "wish_glow", looks.storm + 0.8f * looks.snow);
    // The tint is a mean weighted by both shares: storm 0.3 and snow 0.1 lie a quarter of the way
    // to ROSE. Below UNSEEN it is left alone, which also keeps the division from zero.
    if (const float both = looks.storm + looks.snow; both > UNSEEN)
        sky->set("wish_glow_tint", lerp(ORANGE, ROSE, looks.snow / both));
}

void SparkleWonder::show_dust(float amount) {
    if (amount <= UNSEEN) {
        // The pointer is cleared before the node is gone, so a later frame can build new dust
        // without touching the old.
        if (dust_)
            std::exchange(dust_, nullptr)->free_later();
        return;
    }
    if (!dust_) {
        // Read only when dust is made; a changed setting shows with the next dust.
        dust_look_->set("reduce_motion", gameplay_.reduce_motion() ? 1.0f : 0.0f);
        auto motes = std::make_unique<Particles>(dust(dust_look_));
        motes->set_position(DUST);
        dust_ = &add(std::move(motes));
    }
    put(dust_look_, "alpha", amount);
}

void SparkleWonder::fly_star(float strength, float dt) {
    if (star_s_ < 0.0f) {
        // While the night look is weak the wait is held at 3 s or more, so no star falls the
        // moment it grows strong.
        star_wait_s_ = strength < 0.5f ? std::max(star_wait_s_, STAR_HELD_S) : star_wait_s_ - dt;
        if (star_wait_s_ > 0.0f)
            return;
        // This wait does not run during the flight, so 8 to 16 s pass between the end of one star
        // and the next.
        star_wait_s_ = random_.range(8.0f, 16.0f);
        star_s_ = 0.0f;
        star_from_ = WINDOW + Vec3{random_.range(-28.0f, -4.0f), random_.range(STAR_LOW, STAR_HIGH),
                                   STAR_FAR};
        // At the steepest, 16 m of way fall about 7.2 m, so the lowest start, at 18.9 m, ends near
        // 11.7 m.
        star_way_ = Vec3{1.0f, random_.range(-0.5f, -0.3f), 0.0f}.normalized();
        star_->set_rotation({0.0f, 0.0f, std::atan2(star_way_.y, star_way_.x)});
    }
    star_s_ += dt;
    const float progress = star_s_ / STAR_S;
    star_->set_visible(progress < 1.0f);
    star_->set_position(star_from_ + star_way_ * (STAR_WAY_M * progress));
    // The sine starts and ends at zero and peaks halfway, at 0.4 s. Progress is capped because
    // past 1 the sine would turn negative.
    star_look_->set("alpha", strength * 0.75f * std::sin(PI * std::min(progress, 1.0f)));
    if (progress >= 1.0f)
        star_s_ = -1.0f;
}
