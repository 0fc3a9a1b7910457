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
            return;
        }
    }
    at_.yaw = clear_yaw(HOME_YAW, {});
}

float CrowFollowView::clear_yaw(float yaw, const ViewRoom::Search& search) const {
    constexpr float WITH_AIR = 1.3f;  // times its size
    return ViewRoom::clear_yaw(
        world_, crow_, scale_ * WITH_AIR, yaw,
        [this](float from) {
            return eye({from, at_.pitch});
        },
        search);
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
    stands_m_ = 0.0f;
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

float CrowFollowView::away_m() const {
    if (metres_)
        return stands_m_ > 0.0f ? stands_m_ : *metres_;
    const float v = std::clamp(rig_.focus_zoom, 0.75f, 1.5f);
    return DISTANCE * scale_ *
           (v < 1.0f ? std::pow(NEAREST, (1.0f - v) / 0.25f)
                     : std::pow(FARTHEST, (v - 1.0f) / 0.5f));
}

Vec3 CrowFollowView::aim() const {
    return crow_ + UP * (AIM * scale_);
}

void CrowFollowView::rest() {
    flick_ = {};
    over_ = 0.0f;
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
    return middle() + eye_way(from) * away_m();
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

// What is blocked one way still goes the other, and past low things the eye goes over them.
void CrowFollowView::turn(Vec2 step) {
    const Angles before = at_;
    const bool was_free = free(before);
    const auto keep_if_free = [&] {
        if (!was_free || free(at_))
            return true;
        at_ = before;
        return false;
    };
    const float over = over_;
    if (was_free)
        step.x *= slower_at_things(step.x);
    at_.yaw = wrap_angle(at_.yaw + step.x);
    tilt(step.y);
    if (keep_if_free())
        return;
    over_ = over;
    at_.yaw = wrap_angle(at_.yaw + step.x);
    if (keep_if_free()) {
        flick_.spin.y = 0.0f;
        return;
    }
    if (passes_above(step.x))
        step.y = std::max(step.y, std::abs(step.x));
    tilt(step.y);
    if (!keep_if_free())
        over_ = over;
    if (at_.pitch == before.pitch)
        flick_.spin.x = 0.0f;
}

// Nobody likes to be stopped short.
float CrowFollowView::slower_at_things(float step) const {
    constexpr float SOFT_SIDE = radians(10.0f), SLOWEST = 0.3f;
    if (metres_ || step == 0.0f)
        return 1.0f;
    const float ahead = std::copysign(SOFT_SIDE, step);
    for (const float share : {0.33f, 0.67f, 1.0f})
        if (!free({wrap_angle(at_.yaw + step + ahead * share), at_.pitch}))
            return lerp(SLOWEST, 1.0f, share - 0.33f);
    return 1.0f;
}

bool CrowFollowView::passes_above(float step) const {
    constexpr float STEP = radians(5.0f), HIGHEST = radians(40.0f);
    for (float pitch = at_.pitch + STEP; pitch < HIGHEST; pitch += STEP)
        if (free({wrap_angle(at_.yaw + step), pitch}))
            return true;
    return false;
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
    if (flick_.spin.length() > 0.0f || over_ != 0.0f)
        rig_.by_hand();
    if (flick_.spin.length() > 0.0f) {
        turn(flick_.spin * dt);
        flick_.slow(dt);
    }
    over_ *= std::exp(-SPRING * dt);
    if (std::abs(over_) < 0.001f)
        over_ = 0.0f;
}

// The crow has led it into something: it walks round, the shorter way.
void CrowFollowView::make_way(float dt) {
    constexpr float LOOK_S = 0.3f, STEP = radians(10.0f);
    if ((look_s_ -= dt) > 0.0f)
        return;
    look_s_ = LOOK_S;
    if (free(at_))
        return;
    for (int i = 1; i <= 17; ++i)
        for (const float way : {STEP, -STEP})
            if (const Angles round{wrap_angle(at_.yaw + way * static_cast<float>(i)), at_.pitch};
                free(round)) {
                at_ = round;
                return;
            }
}

// Where it roams, a wall between would be all that one sees: it stands before it, and goes back as
// far as the player wants once there is room.
void CrowFollowView::keep_before_walls(float dt, bool at_once) {
    if (!metres_)
        return;
    constexpr float RATE = 12.0f;
    const Vec3 way = eye_way(at_);
    const float room = House::way_m(middle(), middle() + way * *metres_);
    const float wanted =
        room > 0.0f ? std::max(std::min(room, *metres_), ROAMS_NEAREST_M) : *metres_;
    stands_m_ =
        at_once || stands_m_ <= 0.0f ? wanted : lerp(stands_m_, wanted, smooth_weight(RATE, dt));
}

CameraRig::Pose CrowFollowView::pose(Vec3 crow, float dt, bool reduced_motion) {
    clock_s_ += dt;
    crow_ = crow;
    keep_before_walls(dt, reduced_motion);
    if (reduced_motion)
        flick_.spin = {};
    if (flick_.let_go(clock_s_)) {
        swing_on(dt);
        if (reduced_motion)
            over_ = 0.0f;
        make_way(dt);
    }
    if (!metres_)
        at_.pitch = std::max(at_.pitch, lowest());
    Vec3 from = eye({at_.yaw, at_.pitch + over_});
    constexpr float BEFORE_DESK_Z = 0.6f;
    if (!metres_ && over_ < 0.0f && from.z < BEFORE_DESK_Z)
        from = eye(at_);  // where it gives, there are drawers
    return {from, middle(), fov_deg, aim()};
}
