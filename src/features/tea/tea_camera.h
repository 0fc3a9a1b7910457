#pragma once

#include "features/tea/tea_table.h"
#include "room/camera_rig.h"

// Close before the table on the sill, whatever the screen's shape.
class TeaCamera final : public TeaView {
public:
    TeaCamera() = default;
    TeaCamera(const TeaCamera&) = delete;
    TeaCamera& operator=(const TeaCamera&) = delete;
    ~TeaCamera() override;  // the room has its camera back, however the tea ended

    void enter(CameraRig& rig, bool calm) override;
    void leave() override;
    void step(float dt) override;
    [[nodiscard]] bool gliding() const override { return gliding_; }

    void begin_look(Vec2 point) override { look_from_ = point; }
    void look(Vec2 point) override;
    void begin_pinch(float span, Vec2 middle) override;
    void pinch(float span, Vec2 middle) override;
    void wheel(float notches) override;

private:
    using Pose = CameraRig::Pose;

    [[nodiscard]] Pose table_pose() const;
    void pan(Vec2 movement);
    [[nodiscard]] float view_height() const;
    [[nodiscard]] float picture_aspect() const;

    Ref<CameraRig> rig_;
    bool leaving_ = false, gliding_ = false;

    float yaw_deg_ = 0.0f, pitch_deg_ = 0.0f;
    float zoom_ = 1.0f;  // smaller is nearer
    Vec3 pan_;
    Vec2 look_from_, pinch_middle_;
    float pinch_span_ = 0.0f, pinch_zoom_ = 1.0f;
};
