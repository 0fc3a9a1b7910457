#include "features/crow_views/followed_crow.h"

#include <algorithm>
#include <utility>

#include "features/crow/crow_behavior.h"
#include "platform/base/numbers.h"

namespace {

constexpr float FREE_M = 0.07f, ARRIVED_M = 0.004f;
constexpr float TRAVELS_M = 0.12f;  // further than its small steps at work,
constexpr float STAYS_S = 4.0f;     // from which it soon comes back
constexpr float GOES_ON_M = 0.04f;  // with what it hauls, pull by pull
// How closely it is followed, per second.
constexpr float WALKS = 3.0f, FLIES = 7.0f, CLIMBS = 2.5f, SOARS = 6.0f;
constexpr float SOARS_M = 0.12f;   // so far above where it will land it stays in the picture
constexpr float STILL_M = 0.003f;  // a second

// Toward `goal`, which has come there at the speed `lead`: critically damped, and the same at every
// frame rate.
void follow(float& at, float& speed, float goal, float lead, float rate, float dt) {
    const float off = at - (goal - lead * dt), push = (speed - lead + rate * off) * dt;
    const float fade = std::exp(-rate * dt);
    at = goal + (off + push) * fade;
    speed = lead + (speed - lead - rate * push) * fade;
}

}  // namespace

void FollowedCrow::begin(Vec3 crow) {
    *this = {};
    at_ = seen_ = crow;
}

void FollowedCrow::step(const CrowBehavior& crow, float dt, bool less_motion, Vec2 screen) {
    const Vec3 now = crow.position();
    if (std::exchange(screen_, screen) != screen && !crow.is_moving())
        at_ = now;
    const Vec3 flight = dt > 0.0f ? (now - std::exchange(seen_, now)) / dt : Vec3{};
    const bool flies = crow.locomotion->flying();
    has_landed_ = std::exchange(flies_, flies) && !flies;
    if (crow.manipulating && crow.locomotion->held) {  // it may fly back by itself
        speed_ = {};
        return;
    }
    if (less_motion) {
        if (!crow.is_moving() && distance(at_, now) > TRAVELS_M)
            at_ = now;
        return;
    }
    const Vec3 goes_to = crow.locomotion->destination;
    const bool goes = crow.is_moving() && !crow.locomotion->held;
    const bool travels = goes && distance(goes_to.flat(), at_.flat()) > TRAVELS_M;
    const float off = distance(now.flat(), at_.flat());
    aside_s_ = off > FREE_M ? aside_s_ + dt : 0.0f;
    along_ = travels || off > (goes_on_s_ > 0.0f ? GOES_ON_M : TRAVELS_M) || aside_s_ > STAYS_S ||
             (along_ && distance(at_, now) > ARRIVED_M);
    goes_on_s_ = along_ ? STAYS_S : goes_on_s_ - dt;
    Vec3 goal = along_ ? now : at_;
    goal.y = goes ? goes_to.y : now.y;
    const bool soars = flies && now.y - SOARS_M > goal.y;
    if (soars)
        goal.y = now.y - SOARS_M;
    if (!along_ && distance(goal, at_) < ARRIVED_M && speed_.length() < STILL_M) {
        speed_ = {};
        return;
    }
    const float rate = flies ? FLIES : WALKS;
    const Vec3 lead = flies ? flight : Vec3{};
    follow(at_.x, speed_.x, goal.x, lead.x, rate, dt);
    follow(at_.z, speed_.z, goal.z, lead.z, rate, dt);
    follow(at_.y, speed_.y, goal.y, 0.0f, soars ? SOARS : CLIMBS, dt);
}
