#pragma once

#include "platform/space/space_node.h"

// The keepsake tin on the desk. Its lid lifts off and floats while it is open, and it can rattle as
// if somebody were inside.
class TinBox final : public SpaceNode {
public:
    static constexpr const char* TRINKETS = "assets/generated/props/tin_trinkets_01";

    void open();
    void shut();
    void close();  // at once, before it is moved
    void rattle();
    [[nodiscard]] bool opened() const { return opened_; }

    // From the closed lid: at most 0.3 m away, half to one and a quarter times its size.
    void set_lid_pose(Vec3 offset, Vec3 rotation = {}, float scale = 1.0f);
    void reset_pose();

protected:
    void ready() override;

private:
    void lift(float t);
    std::shared_ptr<Tween> begin_move();

    SpaceNode* model_ = nullptr;
    SpaceNode* lid_ = nullptr;
    SpaceNode* trinkets_ = nullptr;
    Transform closed_;
    Vec3 model_rotation_;
    bool opened_ = false;
    float lifted_ = 0.0f;  // 1: all the way
    std::shared_ptr<Tween> move_;
};
