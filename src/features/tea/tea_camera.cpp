#include "features/tea/tea_camera.h"

#include <cmath>

#include "platform/base/numbers.h"

namespace {

// Metres in the room. From higher up one sees into the cups, not along the tea.
constexpr Vec3 EYE{0.36f, 1.36f, -0.12f}, LOOK{-0.04f, 1.035f, -0.92f};
constexpr Vec3 TABLE{-0.02f, 0.9f, -0.885f};
constexpr Vec3 BETWEEN_CUPS{-0.12f, 0.95f, -0.9025f};
// An upright screen shows the table from the crow to the pot.
constexpr Vec3 UPRIGHT_MIDDLE{-0.085f, 0.97f, -0.933f};
constexpr Vec3 UPRIGHT_FROM{0.4f, 1.46f, -0.102f};
constexpr float UPRIGHT_AWAY_M = 1.25f, UPRIGHT_LOOK_UP_M = 0.13f;

constexpr float FOV_DEG = 40.0f, WIDEST_DEG = 78.0f, WIDEST_UPRIGHT_DEG = 64.0f;
constexpr CameraPace GLIDE{.least_s = 1.6f};

constexpr float PITCH_DEG[2]{-30.0f, 75.0f};
constexpr float ZOOM[2]{0.15f, 2.4f};
constexpr Vec2 TURN_DEG{183.0f, 137.0f};  // for a drag over the view's height
constexpr float PAN_MOST_M = 0.8f;
constexpr float INSIDE_Z = -1.12f;  // before the panes

// As wide as a 4:3 picture, up to a limit.
float fov_for(float aspect) {
    constexpr float WIDE = 4.0f / 3.0f;
    if (aspect >= WIDE)
        return FOV_DEG;
    const float fov =
        degrees(2.0f * std::atan(std::tan(radians(FOV_DEG / 2)) * WIDE / std::max(aspect, 0.01f)));
    return std::clamp(fov, FOV_DEG, aspect >= 1.0f ? WIDEST_DEG : WIDEST_UPRIGHT_DEG);
}

}  // namespace

TeaCamera::~TeaCamera() {
    if (rig_)
        rig_->hold_pose = false;
}

float TeaCamera::view_height() const {
    return std::max(1.0f, rig_->viewport_size().y);
}

float TeaCamera::picture_aspect() const {
    return rig_->viewport_size().x / view_height();
}

TeaCamera::Pose TeaCamera::table_pose() const {
    const float aspect = picture_aspect();
    const Quat yaw = Quat::axis_angle(UP, radians(yaw_deg_));
    Pose pose{.fov = fov_for(aspect)};
    Vec3 ahead;
    if (aspect >= 1.0f) {
        const Vec3 right = cross(LOOK - EYE, UP).normalized();
        const Quat turn = yaw * Quat::axis_angle(right, radians(pitch_deg_));
        pose.eye = BETWEEN_CUPS + turn * (EYE - BETWEEN_CUPS) * zoom_;
        ahead = turn * (LOOK - EYE).normalized();
    } else {
        const Vec3 from = (UPRIGHT_FROM - UPRIGHT_MIDDLE).normalized();
        const Quat turn =
            yaw * Quat::axis_angle(cross(UP, from).normalized(), radians(-pitch_deg_));
        pose.eye = UPRIGHT_MIDDLE + turn * from * (UPRIGHT_AWAY_M * zoom_);
        ahead = (UPRIGHT_MIDDLE + UP * UPRIGHT_LOOK_UP_M - pose.eye).normalized();
    }
    pose.eye += pan_;
    const Vec3 middle = (aspect >= 1.0f ? BETWEEN_CUPS : UPRIGHT_MIDDLE) + pan_;
    if (pose.eye.z < INSIDE_Z) {
        // Behind the table is the window: along it the eye goes on round the cups, and closer.
        const Vec3 before = middle - pose.eye;
        pose.eye.z = INSIDE_Z;
        ahead = Quat::between(before, middle - pose.eye) * ahead;
    }
    pose.look = pose.eye + ahead;
    pose.subject = middle;
    return pose;
}

// ---- there and back

void TeaCamera::enter(CameraRig& rig, bool /*calm*/) {
    rig_ = &rig;
    gliding_ = rig.hold_pose = true;
}

void TeaCamera::leave() {
    gliding_ = leaving_ = static_cast<bool>(rig_);
}

void TeaCamera::step(float dt) {
    if (!rig_ || (leaving_ && !gliding_))
        return;
    rig_->hold_pose = true;  // a talk that ends meanwhile lets go of it
    rig_->show(leaving_ ? rig_->desired_pose() : table_pose(), dt, GLIDE);
    gliding_ = gliding_ && rig_->gliding();
    if (leaving_ && !gliding_)
        rig_->hold_pose = false;
}

// ---- fingers

void TeaCamera::look(Vec2 point) {
    rig_->by_hand();
    const Vec2 way = (point - look_from_) / view_height();
    look_from_ = point;
    yaw_deg_ = std::remainder(yaw_deg_ + way.x * TURN_DEG.x, 360.0f);
    pitch_deg_ = std::clamp(pitch_deg_ + way.y * TURN_DEG.y, PITCH_DEG[0], PITCH_DEG[1]);
}

void TeaCamera::begin_pinch(float span, Vec2 middle) {
    pinch_span_ = span;
    pinch_zoom_ = zoom_;
    pinch_middle_ = middle;
}

void TeaCamera::pinch(float span, Vec2 middle) {
    if (pinch_span_ <= 1.0f)
        return;
    rig_->by_hand();
    zoom_ = std::clamp(pinch_zoom_ * pinch_span_ / std::max(1.0f, span), ZOOM[0], ZOOM[1]);
    pan(middle - pinch_middle_);
    pinch_middle_ = middle;
}

void TeaCamera::wheel(float notches) {
    rig_->by_hand();
    zoom_ = std::clamp(zoom_ * (1.0f - 0.05f * std::clamp(notches, -3.0f, 3.0f)), ZOOM[0], ZOOM[1]);
}

// The table moves with the fingers.
void TeaCamera::pan(Vec2 movement) {
    const Transform& eye = rig_->camera->global_transform();
    const float seen_m =
        2.0f * distance(eye.origin, TABLE) * std::tan(radians(rig_->camera->fov_deg) / 2.0f);
    pan_ += (eye.basis.y * movement.y - eye.basis.x * movement.x) * (seen_m / view_height());
    // The cups stay in the picture: nothing else would lead back to them.
    constexpr float TO_EDGE = 0.36f;
    const float most_m = std::min(PAN_MOST_M, TO_EDGE * seen_m * std::min(1.0f, picture_aspect()));
    if (const float far = pan_.length(); far > most_m)
        pan_ *= most_m / far;
}
