/*
 * Two countdowns steer the crow's gaze frame by frame. One makes it see the player shortly after
 * the start or after a long pause; the other alternates gaps and glances while it rests in a plain
 * standing or sitting clip. A glance draws its target by chance, and when its time is up the look
 * is cleared.
 */
#include "features/crow/crow_attention.h"

#include <algorithm>

#include "features/crow/crow_behavior.h"
#include "features/crow/crow_stance.h"
#include "features/crow_anim/crow_animator.h"
#include "platform/base/frame_step.h"
#include "platform/device/clock.h"
#include "platform/space/space_world.h"
#include "room/camera_rig.h"

void CrowAttention::notice(Notice what) {
    constexpr double NEW_VISIT_S = 120.0;
    if (what == Notice::paused)
        left_at_ = Clock::unix_time();
    else if (what == Notice::resumed && Clock::unix_time() - left_at_ > NEW_VISIT_S)
        notices_s_ = NOTICES_S;
}

void CrowAttention::process(double dt) {
    const SpaceWorld& world = SpaceWorld::of(*this);
    // The countdown is the last but one of the tests, so it stands still while an earlier one
    // fails. If the crow talks at the moment it runs out, this greeting is dropped, not put off.
    if (notices_s_ > 0.0f && !world.covered && !actor_.is_now(CrowNow::OFF) &&
        !actor_.is_now(CrowNow::ELSEWHERE) && (notices_s_ -= frame_step(dt)) <= 0.0f &&
        !actor_.is_now(CrowNow::TALKS))
        actor_.see_who_comes(actor_.viewer());
    const std::string& clip = actor_.animator->current();
    if ((clip != "idle_still" && clip != "sit_idle") || actor_.is_moving() ||
        !actor_.ambient_allowed())
        return;
    const float step = frame_step(dt);
    if (glance_s_ > 0.0f) {
        if ((glance_s_ -= step) <= 0.0f)
            actor_.animator->clear_look();
        return;
    }
    if ((next_s_ -= step) <= 0.0f)
        glance();
}

void CrowAttention::glance() {
    const auto within = [this](CrowLifeSettings::Range range) {
        return random_.range(range.from, range.to);
    };
    // This begins to run only when the glance is over, because process returns early until then.
    next_s_ = within(actor_.config.attention_gap);
    glance_s_ = within(actor_.config.attention_duration);

    const CameraRig* rig = actor_.rig();
    const bool close = rig && rig->mode == CameraRig::Mode::FOLLOW;
    const bool by_window = actor_.stance && actor_.stance->by_window();
    const float drawn = random_.unit();
    // By the window, with the camera not following, a draw of 0.3 looks outside, 0.5 at the player
    // and 0.8 at something nearby.
    if (by_window && drawn < 0.45f) {
        actor_.animator->look_at(actor_.stance->outside_point());
    } else if (drawn < (close ? 0.15f : by_window ? 0.65f : 0.55f)) {
        actor_.face_viewer(actor_.viewer());
        if (close)
            glance_s_ = random_.range(0.6f, 1.2f);
    } else {
        actor_.animator->look_at(thing_nearby());
    }
    if (random_.chance(0.4f))
        actor_.animator->tilt_head(random_.range(-14.0f, 14.0f), glance_s_);
}

Vec3 CrowAttention::thing_nearby() {
    const Vec3 here = actor_.position();
    const std::vector<CrowBehavior::Thing> near = actor_.things_within(1.2f);
    if (!near.empty() && random_.chance(0.7f))
        return random_.pick(near).at + UP * 0.03f;
    return here +
           Vec3{random_.range(-1.0f, 1.0f), random_.range(0.1f, 0.4f), random_.range(-0.5f, 0.5f)};
}
