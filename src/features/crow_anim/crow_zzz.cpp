/*
 * Sends up sleep signs in runs of three and moves each along a fixed path that depends on its age
 * alone. process() counts down to the next sign, ages those in the air and has place() set their
 * colour and transform. emit_mark() stores the start, side and scale in the world, so a sign no
 * longer depends on the crow once it exists.
 */
#include "features/crow_anim/crow_zzz.h"

#include <cmath>

#include "features/crow_anim/round_glyphs.h"
#include "platform/base/numbers.h"
#include "platform/space/camera.h"
#include "platform/space/space_world.h"

namespace {

constexpr float FIRST_GAP_S = 0.4f;
constexpr float STEPS[] = {0.6f, 0.82f, 1.0f};  // their sizes

}  // namespace

void CrowZzz::set_active(bool on) {
    if (on && !active_) {
        gap_s_ = FIRST_GAP_S;
        run_ = 0;
    }
    active_ = on;
}

void CrowZzz::process(double dt) {
    constexpr float AWAKE_PACE = 5.0f;  // none hangs over open eyes for long
    const auto seconds = static_cast<float>(dt);
    // The timer stands still while inactive, but the signs below go on ageing.
    if (active_ && (timer_s_ += seconds) >= gap_s_) {
        timer_s_ = 0.0f;
        ++run_;
        gap_s_ = settings_.spawn_interval_s * random_.range(0.85f, 1.15f);
        // Gaps run from 1.02 to 1.38 s with the default settings, and from 2.42 to 2.78 s after
        // each third sign.
        if (run_ % 3 == 0)
            gap_s_ += settings_.run_pause_s;
        emit_mark((run_ - 1) % 3);
    }
    std::erase_if(marks_, [&](Mark& mark) {
        // At five times the pace, even a new sign with 4.6 s to live is gone after 0.92 s.
        mark.age_s += active_ ? seconds : AWAKE_PACE * seconds;
        if (!mark.mesh)
            return true;
        if (mark.age_s >= settings_.lifespan_s) {
            mark.mesh->free_later();
            return true;
        }
        place(mark);
        return false;
    });
}

void CrowZzz::emit_mark(int step) {
    const Transform& here = global_transform();
    const float crow = here.basis.y.length();
    const Vec3 side = here.basis.x.normalized();
    const Vec3 head = head_point ? head_point() : here * settings_.origin;

    auto& mesh = make<MeshNode>("Z");
    mesh.set_top_level(true);
    mesh.set_mesh(round_glyphs::z_mesh());
    mesh.set_material(round_glyphs::material(0.0f));
    mesh.set_casts_shadow(false);
    marks_.push_back(
        {.mesh = &mesh,
         .age_s = 0.0f,
         .start = head + (side + UP) * (0.03f * crow),
         .side = side,
         .crow = crow,
         .size = settings_.z_height_m * crow * STEPS[step] * random_.range(0.92f, 1.06f),
         .tilt = random_.range(-0.12f, 0.2f)});
}

void CrowZzz::place(const Mark& mark) const {
    // Stays below 1, since process() removes older signs first; beyond 1 the power further down
    // would have a negative base.
    const float t = mark.age_s / settings_.lifespan_s;
    // Fades in over the first 12% of its life, stays full up to 62%, then fades to nothing.
    const float alpha = t < 0.12f ? t / 0.12f : t < 0.62f ? 1.0f : 1.0f - (t - 0.62f) / 0.38f;
    mark.mesh->material()->set_color(WHITE.with_alpha(alpha));

    const float climb = 0.85f * t + 0.15f * t * t;
    const float aside = settings_.drift_m * climb + 0.012f * std::sin(TAU * 1.1f * t);
    const Vec3 at = mark.start + (mark.side * aside + UP * (settings_.rise_m * climb)) * mark.crow;

    // Without a camera, or with one straight above or below, the last yaw stays.
    float yaw = mark.mesh->rotation().y;
    if (const Camera* camera = world() ? world()->camera() : nullptr)
        if (const Vec3 toward = (camera->global_position() - at).flat(); toward.length() > 1e-3f)
            yaw = std::atan2(toward.x, toward.z);
    const float size = mark.size * lerp(0.22f, 1.0f, 1.0f - std::pow(1.0f - t, 1.8f));
    const Quat turned = Quat::from_euler({0.0f, yaw, mark.tilt + 0.1f * std::sin(TAU * 0.8f * t)});
    mark.mesh->set_transform({turned, at, {size, size, size * round_glyphs::FLAT}});
}
