#include "features/crow_views/follow_view.h"

#include "features/crow_views/view_room.h"
#include "platform/base/numbers.h"
#include "room/house.h"

namespace {

constexpr float DISTANCE = 2.6f, AIM = 0.21f;  // times the crow's scale
constexpr float HOME_YAW = 0.44f;
constexpr float LOWEST_DEG = -35.0f, HIGHEST_DEG = 85.0f;
constexpr float SOFT = radians(3.0f), STRETCH = radians(8.0f), GIVES = 0.45f, SPRING = 9.0f;
constexpr float TURN = 3.2f, TILT = 2.4f;  // radians for a drag as long as the screen is high
constexpr float SLIDE_MOST_M = 0.8f;
constexpr float ROAMS_NEAREST_M = 0.16f, ROAMS_FARTHEST_M = 3.2f;
// Of the distance, by a pinch; still nearer there is only an eye.
constexpr float NEAREST = 0.25f, FARTHEST = 3.2f / 1.35f;

}  // namespace

CrowFollowView::CrowFollowView(Node& world, CameraRig& rig) : world_(world), rig_(rig) {
    join_group("mossglade_follow_view");
}

void CrowFollowView::begin(Vec3 crow, float scale) {
    crow_ = crow;
    scale_ = scale;
    if (metres_)
        return;
    slide_ = {};
    rest();
    rig_.focus_zoom = 1.0f;
    const float pitch = radians(PITCH_DEG.get());
    at_ = {HOME_YAW, std::clamp(pitch, lowest(), radians(HIGHEST_DEG))};
    for (const float yaw : {HOME_YAW, 0.0f, -HOME_YAW}) {
        const Vec3 from = eye({yaw, at_.pitch});
        if (free({yaw, at_.pitch}) && ViewRoom::shows_crow(world_, from, crow, scale)) {
            at_.yaw = yaw;
            return leave_no_crown();
        }
    }
    at_.yaw = clear_yaw(HOME_YAW, {});
    leave_no_crown();
}

// A little aside, the pot on the sill no longer grows out of its head.
void CrowFollowView::leave_no_crown() {
    for (const float aside_deg : {0.0f, -6.0f, 6.0f, -12.0f, 12.0f}) {
        const Angles from{at_.yaw + radians(aside_deg), at_.pitch};
        if (free(from) && ViewRoom::shows_crow(world_, eye(from), crow_, scale_) &&
            !ViewRoom::crowned(world_, eye(from), crow_, scale_)) {
            at_ = from;
            return;
        }
    }
}

float CrowFollowView::clear_yaw(float yaw, const ViewRoom::Search& search) const {
    constexpr float WITH_AIR = 1.3f;  // times its size
    return ViewRoom::clear_yaw(
        world_, crow_, scale_ * WITH_AIR, yaw,
        [this](float from) { return eye({from, at_.pitch}); }, search);
}

void CrowFollowView::look_past_things(float most_deg) {
    if (metres_ || !flick_.let_go(clock_s_))
        return;
    for (const int but : {0, ViewRoom::LITTLE})
        at_.yaw = clear_yaw(at_.yaw, {.but = but, .most_deg = most_deg});
}

float CrowFollowView::pitch_degrees() const {
    return degrees(at_.pitch + over_);
}

void CrowFollowView::roam(const Orbit& from) {
    metres_ = from.distance_m;
    at_ = {from.yaw, from.pitch};
    slide_ = from.slide;
    rest();
}

std::optional<CrowFollowView::Orbit> CrowFollowView::roaming() const {
    if (!metres_)
        return std::nullopt;
    return Orbit{at_.yaw, at_.pitch, *metres_, slide_};
}

CrowFollowView::Orbit CrowFollowView::orbit(Vec3 eye, Vec3 crow, float scale) {
    const Vec3 way = eye - crow - UP * (AIM * scale);
    const float far = way.length();
    return {.yaw = std::atan2(way.x, way.z),
            .pitch = std::asin(std::clamp(way.y / std::max(far, 0.001f), -1.0f, 1.0f)),
            .distance_m = far};
}

void CrowFollowView::set_distance(float metres) {
    metres_ = std::clamp(metres, ROAMS_NEAREST_M, ROAMS_FARTHEST_M);
}

// Round a crow at the window a finger leads it everywhere, also out into the meadow: a wall or a
// thing in its way only brings it nearer.
float CrowFollowView::roaming_m(Vec3 way) const {
    constexpr float STEP_M = 0.05f;
    const Vec3 middle = aim() + slide_;
    const float room = House::way_m(middle, middle + way * *metres_);
    float farthest = room > 0.0f ? std::max(room, ROAMS_NEAREST_M) : *metres_;
    if (way.y < 0.0f)  // below are the desk and the ground
        farthest =
            std::clamp((ViewRoom::WALLS.min.y - middle.y) / way.y, ROAMS_NEAREST_M, farthest);
    for (float metres = farthest; metres > ROAMS_NEAREST_M; metres -= STEP_M)
        if (ViewRoom::sees(world_, middle + way * metres, middle))
            return metres;
    return ROAMS_NEAREST_M;
}

float CrowFollowView::away_m(Angles from) const {
    if (metres_)
        return roaming_m(eye_way(from));
    const float v = std::clamp(rig_.focus_zoom, 0.75f, 1.5f), usual = DISTANCE * scale_;
    if (v <= 1.0f)
        return usual * std::pow(NEAREST, (1.0f - v) / 0.25f);
    // A pinch leads away only as far as the room goes.
    const float wanted = usual * std::pow(FARTHEST, (v - 1.0f) / 0.5f);
    const Vec3 to = aim() + slide_, eye = to + eye_way(from) * wanted;
    Box room = ViewRoom::WALLS.grown(-0.15f);
    room.min.y = std::min(eye.y, to.y);  // how low it goes `lowest` knows
    return std::max(usual, wanted * (1.0f - room.enter(eye, to).value_or(0.0f)));
}

Vec3 CrowFollowView::aim() const {
    return crow_ + UP * (AIM * scale_);
}

void CrowFollowView::rest() {
    flick_ = {};
    over_ = aside_ = 0.0f;
}

// Below a crow in an upright picture is room for a third of drawers: the sky above it is lovelier.
Vec3 CrowFollowView::middle() const {
    constexpr float RAISED = 0.058f;  // of the distance
    const Vec2 view = rig_.viewport_size();
    return aim() + slide_ + UP * (view.y > view.x && !metres_ ? RAISED * away_m() : 0.0f);
}

Vec3 CrowFollowView::eye_way(Angles from) {
    const Vec3 flat{std::sin(from.yaw), 0.0f, std::cos(from.yaw)};
    return flat * std::cos(from.pitch) + UP * std::sin(from.pitch);
}

Vec3 CrowFollowView::eye(Angles from) const {
    Vec3 at = middle() + eye_way(from) * away_m(from);
    // A crow that leaves the window leads it down before it is out of the wall.
    constexpr float ABOVE_M = 0.07f;
    if (metres_ && crow_.y < House::WINDOW.min.y && at.z > House::WINDOW.min.z - ABOVE_M &&
        at.z < House::ROOM.min.z + ABOVE_M)
        at.y = std::max(at.y, House::WINDOW.min.y + ABOVE_M);
    return at;
}

// Up to a crow that sits high; below the desk are drawers.
float CrowFollowView::lowest() const {
    constexpr float WITHIN_M = 0.01f;  // or nothing would count as free any more
    const float above = (middle().y - ViewRoom::WALLS.min.y - WITHIN_M) / away_m();
    return std::max(radians(LOWEST_DEG), -std::asin(std::clamp(above, 0.0f, 1.0f)));
}

bool CrowFollowView::free(Angles from) const {
    return metres_ || ViewRoom::free(world_, eye(from), middle());
}

void CrowFollowView::drag(Vec2 movement, Vec2 view) {
    const Vec2 step{-movement.x / view.y * TURN, movement.y / view.y * TILT};
    if (!metres_)
        flick_.drag(step, clock_s_);
    turn(step);
}

void CrowFollowView::turn(Vec2 step) {
    const Angles before = at_;
    const float over = over_;
    tilt(step.y);
    const Angles wanted{before.yaw, at_.pitch};
    at_ = view_orbit::led(before, {step.x, wanted.pitch - before.pitch},
                          [this](Angles from) { return free(from); });
    if (at_.pitch != wanted.pitch) {
        over_ = over;
        flick_.spin.y = 0.0f;
    }
    if (at_.yaw == before.yaw) {
        flick_.spin.x = 0.0f;
        give_aside(step.x);
    }
}

// Something stands beside the eye: only the gaze gives, and springs back.
void CrowFollowView::give_aside(float step) {
    constexpr float MOST = radians(3.0f);
    const float give = std::clamp(1.0f - std::abs(aside_) / MOST, 0.0f, 1.0f);
    if (!metres_)
        aside_ = std::clamp(aside_ - step * GIVES * give * give, -MOST, MOST);
}

// Toward a limit it goes slower and slower, and then gives a little.
void CrowFollowView::tilt(float step) {
    if (metres_) {
        at_.pitch = std::clamp(at_.pitch + step, radians(LOWEST_DEG), radians(HIGHEST_DEG));
        return;
    }
    if (over_ * step < 0.0f) {
        const float back = std::min(std::abs(step), std::abs(over_));
        over_ += std::copysign(back, step);
        step -= std::copysign(back, step);
    }
    const float gap = step > 0.0f ? radians(HIGHEST_DEG) - at_.pitch : at_.pitch - lowest();
    const float wanted = std::abs(step);
    const float taken = std::min(wanted * std::clamp(gap / SOFT, 0.0f, 1.0f), std::max(gap, 0.0f));
    at_.pitch += std::copysign(taken, step);
    const float give = std::clamp(1.0f - std::abs(over_) / STRETCH, 0.0f, 1.0f);
    over_ = std::clamp(over_ + std::copysign((wanted - taken) * GIVES * give * give, step),
                       -STRETCH, STRETCH);
}

void CrowFollowView::shift(Vec2 movement, Vec2 view) {
    if (!rig_.camera)
        return;
    const Basis& axes = rig_.camera->global_transform().basis;
    const float seen = 2.0f * away_m() * std::tan(radians(fov_deg / 2.0f));
    slide_ += (axes.x * -movement.x + axes.y * movement.y) * (seen / view.y);
    if (const float far = slide_.length(); far > SLIDE_MOST_M)
        slide_ *= SLIDE_MOST_M / far;
}

void CrowFollowView::swing_on(float dt) {
    if (flick_.spin.length() > 0.0f || over_ != 0.0f || aside_ != 0.0f)
        rig_.by_hand();
    if (flick_.spin.length() > 0.0f) {
        turn(flick_.spin * dt);
        flick_.slow(dt);
    }
    over_ *= std::exp(-SPRING * dt);
    aside_ *= std::exp(-SPRING * dt);
    constexpr float SHOWS = 0.001f;
    if (std::abs(over_) < SHOWS)
        over_ = 0.0f;
    if (std::abs(aside_) < SHOWS)
        aside_ = 0.0f;
}

CameraRig::Pose CrowFollowView::pose(Vec3 crow, float dt, bool reduced_motion) {
    clock_s_ += dt;
    crow_ = crow;
    if (!metres_)  // first: a turned phone changes it, and lower down nothing is free
        at_.pitch = std::max(at_.pitch, lowest());
    if (reduced_motion)
        flick_.spin = {};
    if (flick_.let_go(clock_s_)) {
        swing_on(dt);
        if (reduced_motion)
            over_ = aside_ = 0.0f;
        at_ = evading_.step(at_, eye(at_), dt, [this](Angles from) { return free(from); });
    }
    Vec3 from = eye({at_.yaw, at_.pitch + over_});
    constexpr float BEFORE_DESK_Z = 0.6f;
    if (!metres_ && over_ < 0.0f && from.z < BEFORE_DESK_Z)
        from = eye(at_);  // where it gives, there are drawers
    const Vec3 ahead = Quat::axis_angle(UP, aside_) * (middle() - from);
    return {from, from + ahead, fov_deg, aim()};
}
