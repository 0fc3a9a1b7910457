/*
 * Moves a gaze through head, body, feet and pupils, on top of the pose it is given. process eases
 * the weights and runs the timers; modify then aims, turns the body, steps the feet, turns the
 * head and last the pupils. That order matters, since the later stages read the pose and members
 * such as speed_ and body_yaw_ that the earlier ones have just changed. modify also moves springs
 * on by the dt_ that process stored, so it belongs once after each process: a second call would
 * advance them twice.
 */
#include "features/crow_anim/crow_look_modifier.h"

#include <algorithm>
#include <cmath>

#include "platform/figure/skeleton.h"

void CrowLookModifier::setup(const SpaceNode& crow) {
    crow_ = &crow;
    const Skeleton* skeleton = this->skeleton();
    if (!skeleton)
        return;
    const Rig& rig = skeleton->rig();
    head_ = rig.find("head");
    root_ = rig.find("root");
    pupils_ = {rig.find("pupil.L"), rig.find("pupil.R")};
    feet_[0].bone = rig.find("foot.L");
    feet_[1].bone = rig.find("foot.R");

    const Basis axes = skeleton->global_transform().basis.inverse() * crow.global_transform().basis;
    forward_ = axes.z.normalized();
    up_ = axes.y.normalized();
    // With y up and z forward this gives +x. Positive yaw and a side_ of +1, which eye_side
    // reports as 'L', both go this way.
    right_ = cross(up_, forward_);
    // The forward direction as the head bone sees it at rest, so that turn_head can read from any
    // pose where the beak points.
    if (head_ >= 0)
        forward_in_head_ = rig.rest(head_).basis.rotation().inverse() * forward_;
}

// The exact way of a damped spring, so it is the same at every frame rate.
void CrowLookModifier::Jerk::step(float goal, float pace, float dt, float damping) {
    // Needs a damping below 1 and a pace above 0, as it divides by swing and pace. A damping of
    // 0.7 carries it about 5% past the goal from rest, the 0.55 of the tilt about 13%.
    const float swing = std::sqrt(1.0f - damping * damping);
    const float off = at - goal, turn = swing * pace * dt, fade = std::exp(-damping * pace * dt);
    const float push = (speed / pace + damping * off) / swing;
    at = goal + fade * (off * std::cos(turn) + push * std::sin(turn));
    speed = fade * (speed * std::cos(turn) -
                    (off + damping * speed / pace) * pace / swing * std::sin(turn));
}

void CrowLookModifier::saccade(float strength) {
    // Normalized first, so only the direction is random and the length is strength. It replaces a
    // dart still under way.
    dart_ = Vec2{random_.range(-1.0f, 1.0f), random_.range(-1.0f, 1.0f)}.normalized() * strength;
}

void CrowLookModifier::process(double dt) {
    // Never 0, because modify divides the head's movement by it.
    dt_ = std::max(static_cast<float>(dt), 0.0001f);

    const float head = smooth_weight(head_speed, dt_);
    side_amount_ = lerp(side_amount_, side_eye ? 1.0f : 0.0f, head);
    body_amount_ = lerp(body_amount_, body_share, head);

    const float clip = smooth_weight(7.0f, dt_);
    clip_weight_ = lerp(clip_weight_, clip_weight, clip);
    smooth_side_ = lerp(smooth_side_, side_, clip);

    const float eyes = smooth_weight(18.0f, dt_);
    // While the eyes are at rest the point jumps to its target, so a new look does not sweep over
    // from the old one.
    eye_point_ = eye_weight_ < 0.001f ? eye_target : lerp(eye_point_, eye_target, eyes);
    eye_weight_ = lerp(eye_weight_, eye_goal_weight, eyes);

    constexpr float TILT_PACE = 11.8f, TILT_DAMPING = 0.55f;
    tilt_.step(tilt_goal, TILT_PACE, dt_, TILT_DAMPING);

    // Fades before a new dart is drawn, so that a new one shows at full strength in its first
    // frame.
    dart_ = lerp(dart_, Vec2{}, smooth_weight(10.0f, dt_));
    if (idle_darts && (next_dart_s_ -= dt_) <= 0.0f) {
        saccade(random_.range(0.25f, 0.45f));
        next_dart_s_ = random_.range(1.5f, 4.0f);
    }
}

void CrowLookModifier::modify(RigPose& pose) {
    if (head_ < 0 || !crow_)
        return;
    const Gaze gaze = aim(pose);
    turn_body(pose, gaze);
    step(pose);
    const Vec3 facing = turn_head(pose, gaze);
    // The pupils run 0.12 s ahead of the head: a turn of 2 radians a second pulls them by about
    // 0.24. The first frame has nothing to compare with and is left out.
    if (last_facing_ != Vec3{})
        lead_ = lerp(lead_, (facing - last_facing_) / dt_ * 0.12f, 0.3f);
    last_facing_ = facing;
    turn_pupils(pose, facing);
}

// Where the head points on its way. It goes round its own neck: a point that went straight from one
// thing to the next would pass through the head.
CrowLookModifier::Gaze CrowLookModifier::aim(const RigPose& pose) {
    constexpr float PACE = 2.8f, MOST_PACE = 45.0f;
    constexpr float LONG_TURN = radians(250.0f), DIP = radians(5.0f), FULL_DIP = radians(420.0f);
    const float pace = std::clamp(PACE * head_speed, 1.0f, MOST_PACE);

    const Vec3 point = skeleton()->global_transform().inverse() * head_target;
    const Vec3 way = (point - pose.at(head_).origin).normalized();
    float yaw = std::atan2(dot(way, right_), dot(way, forward_));
    const float pitch = std::asin(std::clamp(dot(way, up_), -1.0f, 1.0f));
    if (side_eye) {
        // The eye in use keeps its job a little longer, or it would flicker at the border.
        const float stay = side_ == good_side ? radians(5.0f) : -radians(5.0f);
        // With good_side 1 and a reach of 25 degrees, the good eye in use is kept down to a yaw of
        // -30 degrees, but taken up again only above -20.
        side_ = yaw * good_side > -(good_side_reach + stay) ? good_side : -good_side;
    }
    // Turns the beak away from the target so that the chosen eye faces it: straight ahead with
    // side_ at 1 becomes a yaw of -40 degrees.
    yaw -= side_ * side_offset * side_amount_;
    const float excess = std::max(std::abs(yaw) - yaw_limit, std::abs(pitch) - pitch_limit);
    // Interest fades beyond the limits instead of stopping at them: 12.5 degrees too far leaves
    // half the weight, 25 degrees none.
    const float worth = std::clamp(1.0f - excess / radians(25.0f), 0.0f, 1.0f);
    yaw = std::clamp(yaw, -yaw_limit, yaw_limit);

    // A look that has faded out begins anew at its target instead of sweeping there.
    if (head_weight_.at < 0.001f) {
        yaw_ = {yaw};
        pitch_ = {pitch};
    }
    yaw_.step(yaw, pace, dt_);
    pitch_.step(pitch, pace, dt_);
    head_weight_.step(head_goal_weight * worth, pace, dt_);
    // The spring swings a little below 0 when a look fades out, which would turn the head the
    // wrong way.
    const float weight = std::max(head_weight_.at, 0.0f) * clip_weight_;
    // The head also moves when only the weight changes: a yaw of 60 degrees whose weight grows by
    // 5 a second counts as 300 degrees a second.
    const float speed =
        std::abs(yaw_.speed) * weight + std::abs(yaw_.at * head_weight_.speed) * clip_weight_;
    // Compares with the frame before, so a turn is reported once, as it passes LONG_TURN on the
    // way up.
    if (std::exchange(speed_, speed) < LONG_TURN && speed >= LONG_TURN)
        sets_off_ = true;
    return {.yaw = yaw_.at,
            .pitch = pitch_.at - DIP * std::min(speed / FULL_DIP, 1.0f),  // it ducks on the way
            .lean = std::clamp(pitch_.at - head_lift_limit, 0.0f, body_lean_limit),
            .weight = weight};
}

void CrowLookModifier::turn_body(RigPose& pose, const Gaze& gaze) {
    constexpr float PACE = 9.0f, HEAD_IS_THERE = radians(60.0f);  // a second
    const float twist = seated ? yaw_limit : head_twist_limit;
    // The larger of the body's share and what the neck cannot twist. At a body_amount_ of 0.35, a
    // yaw of 15 degrees gives 5.25 and one of 60 gives 60 - 12 = 48. Seated, only what goes beyond
    // yaw_limit is left.
    const float share =
        std::max(seated ? 0.0f : std::abs(gaze.yaw) * body_amount_, std::abs(gaze.yaw) - twist);
    const float goal =
        std::clamp(std::copysign(std::max(share, 0.0f), gaze.yaw), -body_limit, body_limit) *
        gaze.weight;
    // During the jerk of the head the body keeps its old goal, and so follows only once the head
    // has slowed down.
    if (speed_ < HEAD_IS_THERE)
        body_goal_ = goal;
    body_turn_.step(body_goal_, PACE, dt_);
    body_yaw_ = body_turn_.at;
    if (root_ >= 0 && std::abs(body_yaw_) > 0.0005f)
        pose.turn(root_, Quat::axis_angle(up_, body_yaw_));
    if (root_ >= 0 && gaze.lean * gaze.weight > 0.0005f) {
        const Vec3 side = Quat::axis_angle(up_, body_yaw_) * right_;
        pose.turn(root_, Quat::axis_angle(side, -gaze.lean * gaze.weight));
    }
}

void CrowLookModifier::step(RigPose& pose) {
    constexpr float TWIST = radians(13.0f);   // what the legs put up with
    constexpr float AT_EASE = radians(4.0f);  // and what they correct when nothing else happens
    constexpr float STEP_S = 0.15f, EASE_AFTER_S = 0.5f, LIFT_M = 0.013f;

    still_s_ += dt_;
    for (std::size_t side = 0; side < 2; ++side) {
        Foot& foot = feet_[side];
        if (foot.bone < 0)
            continue;
        const float behind = std::abs(body_yaw_ - foot.stands);
        const bool other_stands = feet_[1 - side].step_s < 0.0f;
        // One foot at a time. After a turn of 30 degrees the second foot goes as soon as the first
        // is down; after one of 8 degrees each waits for its own half second, because a step sets
        // still_s_ back to 0.
        if (foot.step_s < 0.0f && other_stands &&
            (behind > TWIST || (behind > AT_EASE && still_s_ > EASE_AFTER_S))) {
            foot.step_s = 0.0f;
            foot.from = foot.stands;
        }
        float lift = 0.0f;
        if (foot.step_s >= 0.0f) {
            foot.step_s += dt_;
            const float share = std::min(foot.step_s / STEP_S, 1.0f);
            // Aims at the body's turn of this frame, not at that of the lift-off, so the foot
            // lands in line even if the body moved on meanwhile.
            foot.stands = lerp(foot.from, body_yaw_, smoothstep(0.0f, 1.0f, share));
            lift = LIFT_M * std::sin(PI * share);
            still_s_ = 0.0f;
            if (share >= 1.0f)
                foot.step_s = -1.0f;
        }
        const Vec3 middle = root_ < 0 ? Vec3{} : pose.at(root_).origin;
        // Takes back what the foot has not followed yet: with the body at 30 degrees and the foot
        // at 10, it is turned by -20 about the root.
        pose.turn_about(foot.bone, Quat::axis_angle(up_, foot.stands - body_yaw_), middle);
        Pose own = pose.local(foot.bone);
        own.position += up_ * lift;
        pose.set_local(foot.bone, own);
    }
}

Vec3 CrowLookModifier::turn_head(RigPose& pose, const Gaze& gaze) {
    Vec3 facing = pose.at(head_).basis.rotation() * forward_in_head_;
    Quat turn;
    if (gaze.weight > 0.001f) {
        const float yaw = std::clamp(gaze.yaw, -yaw_limit, yaw_limit);
        // The head lifts only as far as its own limit plus the body's lean: a pitch of 20 degrees
        // is 12 from the head and 8 from turn_body.
        const float pitch = std::clamp(gaze.pitch, -pitch_limit,
                                       std::min(pitch_limit, head_lift_limit + gaze.lean));
        const Vec3 wanted = (forward_ * std::cos(yaw) + right_ * std::sin(yaw)) * std::cos(pitch) +
                            up_ * std::sin(pitch);
        turn = slerp({}, Quat::between(facing, wanted), gaze.weight);
        facing = turn * facing;
    }

    float roll = tilt_.at;
    if (side_amount_ > 0.001f && gaze.weight > 0.001f) {
        const float side = smooth_side_ >= 0.0f ? 1.0f : -1.0f;
        const Vec3 eye = turn * (right_ * side);
        // Whether a positive roll about the beak lifts or lowers this eye.
        const float raises = dot(cross(facing, eye), up_) >= 0.0f ? 1.0f : -1.0f;
        // smooth_side_ passes through 0 when the eye changes, so the tilt fades out and in again
        // without a jump. For the other eye, 8 degrees become -12.8, which lowers it.
        roll += raises * side_tilt * side_amount_ * gaze.weight * std::abs(smooth_side_) *
                (side == good_side ? 1.0f : other_side_tilt);
    }
    // Rolls about the beak itself, after the turn, so facing still holds for the pupils.
    if (std::abs(roll) > 0.0001f)
        turn = Quat::axis_angle(facing, roll) * turn;
    if (turn != Quat{})
        pose.turn(head_, turn);
    return facing;
}

void CrowLookModifier::turn_pupils(RigPose& pose, Vec3 facing) {
    reach_ = lerp(reach_, pupil_reach_goal, smooth_weight(1.0f / 0.18f, dt_));
    const Vec3 point = skeleton()->global_transform().inverse() * eye_point_;

    for (std::size_t side = 0; side < 2; ++side) {
        const int bone = pupils_[side];
        if (bone < 0)
            continue;
        const Transform& pupil = pose.at(bone);
        const Vec3 outward = pupil.basis.y.normalized();
        const Vec3 across = cross(outward, up_).normalized();
        const Vec3 above = cross(across, outward);
        const auto flat = [&](Vec3 v) { return v - outward * dot(v, outward); };

        Vec3 pull = (across * dart_.x + above * dart_.y) * 0.5f + flat(lead_);
        // The factor of 1.5 brings the pupil to its limit early: a target 42 degrees off its axis
        // already pulls with full strength.
        if (eye_weight_ > 0.001f)
            pull += flat((point - pupil.origin).normalized()) * (1.5f * eye_weight_);
        const float amount = std::min(pull.length(), 1.0f);
        if (amount < 0.001f)
            continue;

        // The limits span an ellipse, wider to the back of the head than to the beak.
        const Vec3 way = pull.normalized();
        const float x = dot(way, across), y = dot(way, above);
        const PupilLimits& most = pupil_max[side];
        const float ex = x / (x * dot(across, facing) > 0.0f ? most.front : most.back);
        const float ey = y / (y > 0.0f ? most.up : most.down);
        // The ellipse's radius along way: with limits of 4 degrees back and 3 up, a pull of 0.6
        // back and 0.8 up may go 3.27 degrees.
        const float reach = reach_ / std::hypot(ex, ey);
        pose.turn(bone, Quat::axis_angle(cross(outward, way), reach * amount));
    }
}
