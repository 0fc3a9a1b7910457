#pragma once

#include <utility>

#include "features/crow_views/flick.h"
#include "platform/tree/node.h"
#include "room/camera_rig.h"
#include "room/camera_views.h"

// The player leaves the crow and flies about: one finger turns the head, two slide, a pinch moves
// ahead or back. The eye is a small ball that no wall and no thing lets through, only the open
// window does.
class CrowFreeView final : public Node, public FreeView {
public:
    explicit CrowFreeView(Node& world);

    void begin(Vec3 eye, Vec3 look);
    void end();
    void drag(Vec2 movement, Vec2 view);
    [[nodiscard]] CameraRig::Pose pose(float dt, bool reduced_motion);
    // A finger has led it since the last time, or its flick turns it on.
    [[nodiscard]] bool led() { return std::exchange(led_, false); }

    [[nodiscard]] bool active() const override { return active_; }
    void push(float ratio) override;
    void slide(Vec2 movement, Vec2 view) override;
    [[nodiscard]] bool allowed(Vec3 eye) const override;
    [[nodiscard]] bool in_a_piece(Vec3 eye) const override;
    [[nodiscard]] Vec3 nearest_allowed(Vec3 point) const;
    [[nodiscard]] bool window_open() const;

private:
    void move(Vec3 by);
    [[nodiscard]] Vec3 forward() const;
    [[nodiscard]] bool within_walls(Vec3 eye) const;

    Node& world_;
    bool active_ = false, led_ = false;
    Vec3 eye_;
    float yaw_ = 0.0f, pitch_ = 0.0f;  // radians
    Flick flick_;
    double clock_s_ = 0.0;
};
