#include "room/camera_move.h"

#include <algorithm>
#include <utility>

#include "platform/base/numbers.h"
#include "platform/base/transform.h"

namespace {

enum { AWAY, SIDE, HIGH, ASIDE, ABOVE, LENS };  // of a `Place`

// What a steady change may be off from one frame to the next; more is a leap.
constexpr float LEAP_M = 0.006f, LEAP_RAD = radians(0.35f), LEAP_FOV = 0.3f;
constexpr float GAINS_M = 8.0f, GAINS_RAD = 6.0f;      // a second, each second
constexpr float FASTEST_M = 4.0f, FASTEST_RAD = 3.0f;  // a second; faster is no movement
// No finger turns the view so far in one frame.
constexpr float HAND_MOST_M = 1.5f, HAND_MOST_RAD = radians(100.0f);
// How much higher it tries to go when something stands in its way.
constexpr std::array<float, 5> OVER_M{0.0f, 0.1f, 0.2f, 0.35f, 0.5f};
constexpr float GOES_ON_M = 0.03f;  // the goal, before the way there is looked at again
constexpr float TRAIL_SHOWS = 0.0004f;

constexpr float NEAR_M = 0.25f, FAR_M = 50.0f;
// How far the move it was in may carry the camera, at most a seventh of it past the end.
constexpr std::array<float, 6> CARRIES{1.0f, 1.0f, 1.0f, 1.0f, 1.0f, 12.0f};

Vec2 gaze(const CameraPose& pose) {
    const Vec3 ahead = pose.look - pose.eye;
    return {std::atan2(ahead.x, ahead.z), std::atan2(ahead.y, ahead.flat().length())};
}

Vec2 turn(Vec2 from, Vec2 to) {
    return {wrap_angle(to.x - from.x), to.y - from.y};
}

// A small correction takes less time: 1 is no small one any more.
constexpr float SMALL = 0.6f;
float reach(const CameraPose& from, const CameraPose& to) {
    return std::max(distance(from.eye, to.eye) / 0.4f,
                    turn(gaze(from), gaze(to)).length() / radians(20.0f));
}

}  // namespace

Vec2 CameraPose::seen(Vec3 point) const {
    const Vec3 way = Basis::looking(look - eye).transposed() * (point - eye);
    return Vec2{way.x, way.y} / (std::max(-way.z, 0.001f) * std::tan(radians(fov) / 2.0f));
}

CameraMove::Place CameraMove::place_of(const CameraPose& pose) const {
    const Vec3 from = pose.eye - subject_;
    const float away = from.flat().length();
    const float side = std::atan2(from.x, from.z);
    const Vec2 look = gaze(pose);
    return {
        away,    side, from.y, wrap_angle(look.x - side - PI), look.y - std::atan2(-from.y, away),
        pose.fov};
}

CameraPose CameraMove::pose_at(const Place& place) const {
    const float side = place[SIDE], yaw = side + PI + place[ASIDE];
    const float pitch = std::atan2(-place[HIGH], place[AWAY]) + place[ABOVE];
    const Vec3 eye =
        subject_ + Vec3{std::sin(side) * place[AWAY], place[HIGH], std::cos(side) * place[AWAY]};
    const Vec3 ahead{std::sin(yaw) * std::cos(pitch), std::sin(pitch),
                     std::cos(yaw) * std::cos(pitch)};
    return {eye, eye + ahead, place[LENS]};
}

CameraMove::Place CameraMove::between(const Place& from, const Place& to) {
    Place way;
    for (std::size_t i = 0; i < way.size(); ++i)
        way[i] = i == SIDE || i == ASIDE ? wrap_angle(to[i] - from[i]) : to[i] - from[i];
    return way;
}

// Round the new picture's subject, or the old one's. With none, or right above it, straight on: as
// round something far off.
void CameraMove::choose_subject(const CameraPose& wanted) {
    subject_ = wanted.subject.finite() ? wanted.subject : now_.subject;
    const auto near = [&](Vec3 eye) { return (eye - subject_).flat().length() < NEAR_M; };
    if (!subject_.finite() || near(wanted.eye) || near(now_.eye))
        subject_ = now_.eye + Vec3{0.0f, 0.0f, -FAR_M};
}

bool CameraMove::leaps(const CameraPose& wanted, float dt) const {
    if (!known_)
        return false;
    const Vec2 before = gaze(wanted_), now = gaze(wanted);
    const float moved = distance(wanted.eye, wanted_.eye + wanted_speed_ * dt);
    const float turned = turn(before + wanted_turn_ * dt, now).length();
    if (by_hand_)
        return moved > HAND_MOST_M || turned > HAND_MOST_RAD;
    return moved > LEAP_M + GAINS_M * dt * dt || turned > LEAP_RAD + GAINS_RAD * dt * dt ||
           std::abs(wanted.fov - wanted_.fov) > LEAP_FOV;
}

float CameraMove::turn_deg(const CameraPose& wanted) const {
    const Vec3 before = (now_.look - now_.eye).normalized();
    const Vec3 after = (wanted.look - wanted.eye).normalized();
    return degrees(std::acos(std::clamp(dot(before, after), -1.0f, 1.0f)));
}

bool CameraMove::moves(const CameraPose& wanted, float dt) const {
    const Vec2 now = gaze(wanted);
    return distance(wanted.eye, wanted_.eye) < FASTEST_M * dt &&
           turn(gaze(wanted_), now).length() < FASTEST_RAD * dt;
}

void CameraMove::begin(const CameraPose& wanted, float dt, const CameraPace& pace,
                       const Clear& clear) {
    begins_ = true;
    choose_subject(wanted);
    trail_ = {{}, {}, 0.0f};
    const Place goal = place_of(wanted);
    off_ = between(goal, place_of(now_));
    speed_ = between(place_of(before_), place_of(now_));
    for (float& speed : speed_)
        speed /= last_dt_;
    if (moves(wanted, dt)) {  // it has only set off suddenly, and goes on so
        const Place went = between(place_of(wanted_), goal);
        for (std::size_t i = 0; i < speed_.size(); ++i) {
            speed_[i] -= went[i] / dt;
            off_[i] += went[i];  // its way in this frame is still to come
        }
    }
    pace_ = pace;
    clear_to_ = wanted.eye;
    const float least_s = pace.least_s * lerp(SMALL, 1.0f, std::min(1.0f, reach(now_, wanted)));
    blocked_ = true;
    for (const float over : OVER_M) {
        over_m_ = over;
        // As long as it takes to stay within the pace.
        seconds_ = least_s;
        for (int i = 0; i < 4; ++i)
            seconds_ *= std::max(1.0f, haste(goal));
        left_s_ = seconds_;
        blocked_ = !clear_ahead(wanted, clear);
        if (!blocked_)
            return;
    }
}

// From where it is now.
bool CameraMove::clear_ahead(const CameraPose& wanted, const Clear& clear) const {
    if (!clear)
        return true;
    std::array<CameraPose, STEPS + 1> way;
    const Place goal = place_of(wanted);
    const float passed = 1.0f - left_s_ / seconds_;
    for (int i = 0; i <= STEPS; ++i)
        way[static_cast<std::size_t>(i)] =
            pose_at(on_the_way(goal, lerp(passed, 1.0f, static_cast<float>(i) / STEPS)));
    return clear(way, wanted.eye);
}

// From `passed` 0 to 1.
CameraMove::Place CameraMove::on_the_way(const Place& goal, float passed) const {
    const float rest = 1.0f - smoothstep(0.0f, 1.0f, passed);
    const float push = passed * (1.0f - passed) * (1.0f - passed);
    Place place;
    for (std::size_t i = 0; i < place.size(); ++i) {
        const float most = 3.0f * std::abs(off_[i]) + CARRIES[i];
        place[i] = goal[i] + off_[i] * rest + std::clamp(speed_[i] * seconds_, -most, most) * push;
    }
    const float halfway = 4.0f * passed * (1.0f - passed);
    place[HIGH] += over_m_ * halfway * halfway;
    return place;
}

// As a share of what the pace allows, and a little less: single frames may be faster than the way.
float CameraMove::haste(const CameraPose& from, const CameraPose& to, float dt) const {
    constexpr float WITHIN = 0.97f;
    const Vec2 after = gaze(to);
    return std::max(distance(to.eye, from.eye) / dt / pace_.m_per_s,
                    degrees(turn(gaze(from), after).length()) / dt / pace_.deg_per_s) /
           WITHIN;
}

float CameraMove::haste(const Place& goal) const {
    float most = 0.0f;
    CameraPose last = now_;
    for (int i = 1; i <= STEPS; ++i) {
        const CameraPose next = pose_at(on_the_way(goal, static_cast<float>(i) / STEPS));
        most = std::max(most, haste(last, next, seconds_ / STEPS));
        last = next;
    }
    return most;
}

// The crow may fly on while the camera is still coming.
void CameraMove::stay_within_pace(CameraPose& next, float dt) {
    const float fastest = haste(now_, next, dt);
    behind_ = fastest > 1.005f;
    if (!behind_)
        return;
    const float share = 1.0f / fastest;
    const Vec3 before = (now_.look - now_.eye).normalized();
    const Vec3 ahead = lerp(before, (next.look - next.eye).normalized(), share);
    next.eye = lerp(now_.eye, next.eye, share);
    next.look = next.eye + ahead;
    next.fov = lerp(now_.fov, next.fov, share);
}

void CameraMove::cut(const CameraPose& there) {
    known_ = true;
    now_ = before_ = wanted_ = there;
    wanted_speed_ = {};
    wanted_turn_ = {};
    trail_ = {{}, {}, 0.0f};
    left_s_ = 0.0f;
    by_hand_ = behind_ = false;
}

bool CameraMove::runs_into_something(const CameraPose& wanted, const Clear& clear) {
    if (left_s_ <= 0.0f || distance(wanted.eye, clear_to_) < GOES_ON_M)
        return false;
    clear_to_ = wanted.eye;
    return !clear_ahead(wanted, clear);
}

CameraPose CameraMove::step(const CameraPose& wanted, float dt, const CameraPace& pace,
                            const Clear& clear) {
    if (!known_)
        cut(wanted);
    begins_ = blocked_ = false;
    if (dt <= 0.0f)
        return now_;
    const bool leap = leaps(wanted, dt) || behind_ || runs_into_something(wanted, clear);
    const bool hand = std::exchange(by_hand_, false) && !leap;
    if (leap)
        begin(wanted, dt, behind_ ? pace_ : pace, clear);
    if (hand) {
        trail_.eye += wanted_.eye - wanted.eye;
        trail_.look += wanted_.look - wanted.look;
        trail_.fov += wanted_.fov - wanted.fov;
    }
    const bool steady = !hand && moves(wanted, dt);
    wanted_speed_ = steady ? (wanted.eye - wanted_.eye) / dt : Vec3{};
    wanted_turn_ = steady ? turn(gaze(wanted_), gaze(wanted)) / dt : Vec2{};
    wanted_ = wanted;

    const bool shows =
        trail_.eye.length() + trail_.look.length() + std::abs(trail_.fov) > TRAIL_SHOWS;
    const float behind = shows ? std::exp(-hand_rate * dt) : 0.0f;
    trail_ = {trail_.eye * behind, trail_.look * behind, trail_.fov * behind};
    CameraPose next{wanted.eye + trail_.eye, wanted.look + trail_.look, wanted.fov + trail_.fov};
    if (shows && left_s_ <= 0.0f && clear && !clear(std::array{now_, next}, wanted.eye)) {
        trail_ = {{}, {}, 0.0f};  // a finger leads it round a thing, not across
        next = wanted;
    }
    left_s_ = std::max(0.0f, left_s_ - dt);
    if (left_s_ > 0.0f)
        next = pose_at(on_the_way(place_of(next), 1.0f - left_s_ / seconds_));
    // A goal that leaps on and on has it begin again and again, and never rise.
    if (left_s_ > 0.0f && clear && !clear(std::array{now_, next}, wanted.eye))
        begins_ = blocked_ = true;
    behind_ = false;
    if (!hand && !shows)
        stay_within_pace(next, dt);
    next.subject = wanted.subject.finite() ? wanted.subject : now_.subject;
    before_ = now_;
    last_dt_ = dt;
    return now_ = next;
}
