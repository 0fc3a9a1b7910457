/*
 * Draws a soft spot of light on the cloth, with ghost discs that trail behind it when it moves.
 * Callers either place it again and again or let it drift around a point, and release lets it fade
 * where it lies. process does the rest: it moves a drifting spot, fades the level, records a short
 * trail of timed places and sets each disc from it. The clock stands still while the light is
 * fully out.
 */
#include "features/play/light_spot.h"

#include <algorithm>
#include <cmath>

#include "features/play/flat_disc.h"
#include "platform/base/numbers.h"

namespace {

constexpr float RADIUS_M = 0.075f, SIZE = 1.3f;  // its rim and glow lie outside the radius
constexpr float OVER_CLOTH_M = 0.004f;
constexpr float FADE_IN_S = 0.15f, FADE_S = 2.5f;
constexpr double GHOST_GAP_S = 0.035, REMEMBERS_S = 0.14;
constexpr float GHOST_SPEED = 0.25f, GHOST_STRENGTH = 0.6f;

}  // namespace

void LightSpot::ready() {
    for (std::size_t i = 0; i < discs_.size(); ++i) {
        auto look = std::make_shared<Material>("features/play/light_spot",
                                               DrawState{.blend = Blend::ALPHA, .unshaded = true});
        // LightChase looks up the first disc by the name "Spot", so the two have to match.
        discs_[i] = &make<MeshNode>(i == 0 ? "Spot" : "Ghost" + std::to_string(i));
        discs_[i]->set_mesh(make_flat_disc(RADIUS_M * SIZE, std::move(look)));
        discs_[i]->set_casts_shadow(false);
        discs_[i]->set_instance("ghost", i == 0 ? 0.0f : 1.0f);
        discs_[i]->set_visible(false);
    }
}

void LightSpot::place(Vec3 at) {
    if (!at.finite())
        return;
    // Once the light is fully out its old trail is dropped, or the ghosts would streak over from
    // where it last lay.
    if (!held_ && level_ == 0.0f)
        way_.clear();
    around_ = Vec3::none();
    spot_ = at;
    held_ = true;
}

void LightSpot::drift(Vec3 around, float amplitude) {
    if (!held_ && level_ == 0.0f)
        way_.clear();
    around_ = spot_ = around;
    amplitude_ = amplitude;
    held_ = true;
}

void LightSpot::release() {
    held_ = false;
}

Vec3 LightSpot::place_before(double seconds) const {
    const double when = now_s_ - seconds;
    // Searches from the newest pair back to the oldest. With samples at 0.10 s and 0.12 s and a
    // wanted time of 0.105 s, share is 0.25. A time before all samples gives the oldest place.
    for (std::size_t i = way_.size(); i-- > 1;) {
        if (way_[i - 1].at_s <= when) {
            const auto share = static_cast<float>((when - way_[i - 1].at_s) /
                                                  std::max(1e-6, way_[i].at_s - way_[i - 1].at_s));
            return lerp(way_[i - 1].place, way_[i].place, std::clamp(share, 0.0f, 1.0f));
        }
    }
    return way_.empty() ? spot_ : way_.front().place;
}

void LightSpot::process(double dt) {
    if (!held_ && level_ == 0.0f)
        return;
    now_s_ += dt;
    const auto t = static_cast<float>(now_s_);
    if (held_ && around_.finite())
        spot_ = around_ + Vec3{std::sin(1.3f * t) + 0.4f * std::sin(3.1f * t), 0.0f,
                               0.6f * std::sin(0.9f * t + 1.0f)} *
                              amplitude_;
    level_ = move_toward(level_, held_ ? 1.0f : 0.0f,
                         static_cast<float>(dt) / (held_ ? FADE_IN_S : FADE_S));
    way_.push_back({now_s_, spot_});
    // Two samples stay even after a slow frame, since the speed below needs both ends.
    while (way_.size() > 2 && now_s_ - way_.front().at_s > REMEMBERS_S)
        way_.pop_front();
    const double span = way_.back().at_s - way_.front().at_s;
    const float speed =
        span > 0.0 ? distance(way_.front().place, way_.back().place) / static_cast<float>(span)
                   : 0.0f;

    const float strength = smoothstep(0.0f, 1.0f, level_);
    for (int i = 0; i <= GHOSTS; ++i) {
        const auto k = static_cast<float>(i);
        // From 0.25 m/s upward the first ghost gets 0.6 * 0.75 = 0.45 and the second 0.3. At rest
        // they get 0 and are hidden.
        const float weight = i == 0 ? 1.0f
                                    : GHOST_STRENGTH * std::clamp(speed / GHOST_SPEED, 0.0f, 1.0f) *
                                          (1.0f - k / 4.0f);
        MeshNode& disc = *discs_[i];
        disc.set_visible(level_ > 0.0f && weight >= 0.02f);
        if (!disc.visible())
            continue;
        // Each ghost lies a hair lower, so that they do not fight for the cloth.
        disc.set_global_position(place_before(GHOST_GAP_S * i) +
                                 UP * (OVER_CLOTH_M * (1.0f - 0.15f * k)));
        disc.set_scale(1.0f - 0.15f * k);
        disc.set_instance("strength", strength * weight);
    }
    // From the next step on the early return ends process, so faded goes out once per fade.
    if (level_ == 0.0f)
        faded.emit();
}
