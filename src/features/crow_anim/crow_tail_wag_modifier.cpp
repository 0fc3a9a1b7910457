/*
 * Lays the crow's mood over its clip: tail, posture, eyes, smile and blush. process() picks the
 * mood, then advances the timers and eased values that depend on it, and last sets the face if
 * nothing else holds it. modify() turns these values into bone rotations, first the body, head and
 * crest, then the tail. Whatever changes abruptly, such as a new mood, is eased from the present
 * state, so the tail never starts from a fixed position.
 */
#include "features/crow_anim/crow_tail_wag_modifier.h"

#include <algorithm>
#include <cmath>

#include "features/crow_anim/crow_animator.h"
#include "features/crow_anim/crow_eye_shape_modifier.h"
#include "features/crow_anim/crow_mood_page.h"
#include "platform/base/numbers.h"
#include "platform/figure/skeleton.h"
#include "platform/space/space_world.h"
#include "ui/dev_tools.h"

namespace {

constexpr float OUTLINE_RATE = 7.0f;  // a second
constexpr float QUIET_SWAY_S = 5.0f, QUIET_REST_S = 20.0f, QUIET_EASE_S = 1.5f;

}  // namespace

void CrowTailWagModifier::setup(CrowAnimator& animator) {
    animator_ = &animator;
    // A bone that the rig lacks stays below 0: without the tail no tail motion is applied, and
    // without any one of the other three the whole outline is left out.
    if (const Skeleton* skeleton = this->skeleton())
        for (const auto& [bone, name] : {std::pair{&tail_, "tail"}, std::pair{&crest_, "crest"},
                                         std::pair{&head_, "head"}, std::pair{&body_, "body"}})
            *bone = skeleton->rig().find(name);
    CrowMood::load_tuned();
    if (DevTools::available())
        register_crow_mood_page(*this);
}

void CrowTailWagModifier::set_mood(std::string_view name, float hold_s) {
    if (!name.empty() && !CrowMood::known(name))
        return;
    asked_ = name;
    // A hold of 0 or less never counts down in process(), so such a mood stays until set_mood() is
    // called again.
    asked_left_s_ = name.empty() ? 0.0f : hold_s;
}

void CrowTailWagModifier::refresh_face() {
    face_applied_.clear();
}

void CrowTailWagModifier::process(double dt) {
    // The lower bound matters to follow_body(), which divides by the step and needs at least one
    // substep; the upper one keeps a long frame from flinging the tail.
    dt_ = std::clamp(static_cast<float>(dt), 0.0001f, 0.05f);
    time_ += dt_;
    if (asked_left_s_ > 0.0f && (asked_left_s_ -= dt_) <= 0.0f)
        asked_.clear();
    // Turning the arcs back while the smile still shows would flip the eyes in plain view, so this
    // waits until the expression has really changed.
    if (arcs_turned_ && !owns_face_ && animator_ && animator_->expression() != "smile") {
        animator_->set_smile_turn(0.0f);
        arcs_turned_ = false;
    }
    choose_mood();
    ease_motion();
    ease_outline();
    run_bursts();
    follow_body();
    if (animator_ && !animator_->face_held()) {
        show_eyes();
        show_face();
    }
}

void CrowTailWagModifier::choose_mood() {
    const std::string_view wanted = !asked_.empty() ? std::string_view(asked_)
                                    : animator_     ? CrowMood::for_clip(animator_->current())
                                                    : "calm";
    const bool changed = wanted != spec_.name;
    // Fetched again even when the mood stays the same; only a change of name restarts the motion
    // below.
    spec_ = CrowMood::spec(wanted);
    if (!changed)
        return;
    amount_ = 0.0f;  // the motion comes in anew with every mood, from where the tail is
    bend_before_ = bend_;
    jolt_s_ = flick_s_ = 0.0f;
    swinging_ = true;  // with nothing left: a wagging mood begins with a pause
    burst_left_s_ = 0.0f;
}

void CrowTailWagModifier::ease_motion() {
    const float k = smooth_weight(1.0f / std::max(0.5f * ease_s, 0.01f), dt_);
    for (float CrowMood::* value : {&CrowMood::swing, &CrowMood::lift, &CrowMood::breath,
                                    &CrowMood::period, &CrowMood::arc, &CrowMood::twist})
        shown_.*value = lerp(shown_.*value, spec_.*value, k);
    amount_ = move_toward(amount_, 1.0f, dt_ / std::max(ease_s, 0.01f));
    // The phase is added up step by step instead of being computed from the time, so the tail
    // doesn't leap while the period is still easing.
    phase_ = std::fmod(phase_ + dt_ / std::max(shown_.period, 0.05f), 1.0f);
    flick_s_ += dt_;
    jolt_s_ += dt_;
}

// A clip with a mood of its own shows it with the whole body already.
void CrowTailWagModifier::ease_outline() {
    const bool own = animator_ && CrowMood::for_clip(animator_->current()) != "calm";
    // While it is carried, crest, head and back also ease to the plain clip; the tail keeps its
    // mood.
    const float share = own || (animator_ && animator_->is_carried()) ? 0.0f : 1.0f;
    const float k = smooth_weight(OUTLINE_RATE, dt_);
    outline_.crest = lerp(outline_.crest, spec_.crest * share, k);
    outline_.head = lerp(outline_.head, 0.01f * spec_.head_cm * share, k);
    outline_.lean = lerp(outline_.lean, spec_.lean * share, k);
}

void CrowTailWagModifier::bend_outline(RigPose& pose) const {
    static constexpr Vec3 LEFT{1.0f, 0.0f, 0.0f};
    if (crest_ < 0 || head_ < 0 || body_ < 0)
        return;
    const auto nod = [](float deg) { return Quat::axis_angle(LEFT, radians(deg)); };
    pose.turn(body_, nod(outline_.lean));
    pose.turn(head_, nod(-0.6f * outline_.lean));  // it still looks where it looked
    // Read only after the body has turned, so that the head is raised along the leaning back and
    // not straight up.
    Transform head = pose.at(head_);
    head.origin += pose.at(body_).basis.y.normalized() * outline_.head;
    pose.place(head_, head);
    pose.turn(crest_, nod(outline_.crest));
}

// Whoever stands before the crow, face to face, sees nothing of its tail.
bool CrowTailWagModifier::hidden() const {
    constexpr float BESIDE = 0.9f;  // cosine of the angle to the beak
    const Camera* camera =
        skeleton() && skeleton()->world() ? skeleton()->world()->camera() : nullptr;
    if (!camera)
        return false;
    const Transform& place = skeleton()->global_transform();
    const Vec3 way = (camera->global_position() - place.origin).flat().normalized();
    // 0.9 is about 26 degrees to either side of the beak. Heights are dropped first, so a camera
    // looking down from the front counts as well.
    return dot(way, place.basis.z.flat().normalized()) > BESIDE;
}

void CrowTailWagModifier::run_bursts() {
    // Only a swaying tail takes the long rests; a wag or a lash keeps the rhythm of its mood even
    // when nobody sees it.
    const bool rests = (quiet || hidden()) && spec_.style == CrowMood::Style::SWAY;
    const float burst = rests ? QUIET_SWAY_S : spec_.burst,
                rest = rests ? QUIET_REST_S : spec_.rest;
    if (burst <= 0.0f) {
        swinging_ = true;
    } else if ((burst_left_s_ -= dt_) <= 0.0f) {
        swinging_ = !swinging_;
        // The random factor keeps the rhythm from being noticed: a quiet sway of 5 s lasts 3.5 to
        // 6.75 s, its rest of 20 s lasts 14 to 27 s.
        burst_left_s_ = (swinging_ ? burst : rest) * random_.range(0.7f, 1.35f);
    }
    burst_ = move_toward(burst_, swinging_ ? 1.0f : 0.0f, dt_ / (rests ? QUIET_EASE_S : 0.18f));
}

void CrowTailWagModifier::follow_body() {
    const Skeleton* skeleton = this->skeleton();
    if (!skeleton)
        return;
    const Vec3 ahead = skeleton->global_transform().basis.z;
    const float yaw = std::atan2(ahead.x, ahead.z);
    // Wrapping matters where the yaw passes half a turn: from 3.1 to -3.1 is a step of 0.08
    // radians, not of -6.2. The first frame has no earlier yaw and counts as standing still.
    const float rate = knows_yaw_ ? wrap_angle(yaw - last_yaw_) / dt_ : 0.0f;
    last_yaw_ = yaw;
    knows_yaw_ = true;

    constexpr float FREQUENCY = TAU * 2.6f, DAMPING = 0.42f, MAX_STEP_S = 1.0f / 120.0f;
    // The tail lags against the turn: 2 radians a second give a goal of -0.14. The limit of 0.45
    // is reached at about 6.4 radians a second.
    const float goal = std::clamp(-0.07f * rate, -0.45f, 0.45f);
    // A stiff spring needs short steps to stay stable: a frame of 0.02 s is split into three of
    // 0.0067 s.
    const int steps = static_cast<int>(std::ceil(dt_ / MAX_STEP_S));
    const float h = dt_ / static_cast<float>(steps);
    for (int step = 0; step < steps; ++step) {
        // Damping is solved within the step, by the division, so it can slow the tail but never
        // reverse it. At 0.42 the spring still overshoots a little before it settles.
        follow_speed_ = (follow_speed_ + FREQUENCY * FREQUENCY * (goal - follow_) * h) /
                        (1.0f + 2.0f * DAMPING * FREQUENCY * h);
        follow_ += follow_speed_ * h;
    }
}

void CrowTailWagModifier::show_eyes() {
    CrowEyeShapeModifier* shape = animator_->eye_shape();
    if (!shape)
        return;
    const std::string_view eyes = spec_.eyes == "wide" ? spec_.eyes : "";
    // The shape's own state is compared too, so a shape that somebody else has set in the meantime
    // is replaced.
    if (eyes == eyes_applied_ && eyes == shape->shape())
        return;
    eyes_applied_ = eyes;
    shape->set_shape(eyes);
}

void CrowTailWagModifier::show_face() {
    // The key names all that the face depends on, so the animator is called only when something
    // changes. It always contains the bars, which is why the empty string from refresh_face()
    // never matches it.
    const std::string face = std::string(spec_.name) + "|" +
                             (spec_.closed ? std::to_string(*spec_.closed) : "") + "|" +
                             (spec_.blush ? "blush" : "");
    if (face == face_applied_)
        return;
    face_applied_ = face;

    if (spec_.closed) {
        animator_->set_smile_turn(*spec_.closed);
        animator_->set_eye_expression("smile");
        owns_face_ = arcs_turned_ = true;
    } else if (owns_face_) {
        // Smile and blush are given up only if this modifier had set them; otherwise it would wipe
        // out what others show.
        animator_->set_eye_expression("");  // the arcs turn back once nobody sees them
        owns_face_ = false;
    }
    if (spec_.blush) {
        animator_->set_blush(true);
        owns_blush_ = true;
    } else if (owns_blush_) {
        animator_->set_blush(std::nullopt);
        owns_blush_ = false;
    }
}

float CrowTailWagModifier::swing_now() {
    const auto wave = [](double turns) { return static_cast<float>(std::sin(TAU * turns)); };
    switch (spec_.style) {
        case CrowMood::Style::WAG:
        case CrowMood::Style::LASH:
            return wave(phase_) * burst_;
        case CrowMood::Style::SWAY:
            // The second wave is 2.7 times slower, so that the sway doesn't repeat itself with
            // every period.
            return smoothstep(0.0f, 1.0f, burst_) *
                   (0.8f * wave(phase_) + 0.35f * wave(time_ / (shown_.period * 2.7) + 1.3 / TAU));
        case CrowMood::Style::FLICK: {
            // Asking for the swing also restarts the flick's timer, so call this once per pose. A
            // flick is half a wave over 0.4 s: after 0.2 s it peaks at 0.25 + 1.
            if (flick_s_ >= next_flick_s_) {
                flick_s_ = 0.0f;
                next_flick_s_ = random_.range(1.2f, 2.8f);
            }
            const float flick = flick_s_ / 0.4f;
            return 0.25f + (flick < 1.0f ? wave(flick / 2.0f) : 0.0f);
        }
        case CrowMood::Style::JOLT:
            return jolt_s_ < 0.2f ? wave(jolt_s_ / 0.4f) : 0.0f;
    }
    return 0.0f;
}

void CrowTailWagModifier::modify(RigPose& pose) {
    bend_outline(pose);
    if (tail_ < 0)
        return;
    const int above = pose.rig()[tail_].parent;
    // The axes are found in the space of the whole figure, while the tail's rotation is relative
    // to its parent; this converts them.
    const Quat to_parent = above < 0 ? Quat{} : pose.at(above).basis.rotation().inverse();
    const Vec3 along = pose.at(tail_).basis.y.normalized();
    const Vec3 side = cross(along, UP);
    // A tail pointing straight up or down has no sideways axis to lift it around, so it stays as
    // the clip has it.
    if (side.length() < 0.001f)
        return;

    const float s = swing_now();
    const float breath = std::sin(TAU * static_cast<float>(std::fmod(time_ / 5.2, 1.0))) *
                         (quiet ? smoothstep(0.0f, 1.0f, burst_) : 1.0f);
    const float weight = smoothstep(0.0f, 1.0f, amount_);
    // At weight 0 this gives exactly the bend from before the change, which is what makes a new
    // mood begin without a jump.
    bend_.swing = lerp(bend_before_.swing, radians(shown_.swing) * s, weight);
    // The tail sinks towards both ends of its swing: with a swing of 20 degrees and an arc of 0.3
    // it is 6 degrees lower there than in the middle.
    bend_.lift = lerp(
        bend_before_.lift,
        radians(shown_.lift + shown_.breath * breath - std::abs(s) * shown_.swing * shown_.arc),
        weight);
    // The lag is added after the blend, so a change of mood doesn't interrupt it.
    const float swing = bend_.swing + follow_;

    Pose tail = pose.local(tail_);
    // The rightmost rotation acts first: the clip's own, then the twist, the lift and finally the
    // swing around the vertical.
    tail.rotation =
        (Quat::axis_angle(to_parent * UP, swing) * Quat::axis_angle(to_parent * side, bend_.lift) *
         Quat::axis_angle(to_parent * along, swing * shown_.twist) * tail.rotation)
            .normalized();
    pose.set_local(tail_, tail);
}
