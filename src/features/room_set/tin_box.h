#pragma once

#include <functional>

#include "platform/space/space_node.h"

// What is heard of it, in the group `tin_audio`.
class TinSounds {
public:
    enum class Lid { LOOSENS, OPENS, SHUTS, LIFTS };

    virtual ~TinSounds() = default;
    virtual void on_shake(float strength) = 0;  // somebody stirs in it; 0 to 1
    virtual void on_lid(Lid lid) = 0;
    virtual void on_drop() = 0;    // something small falls in
    virtual void on_button() = 0;  // lies down beside it
    virtual void on_answer() = 0;  // who lives in it
    // How much of the room comes to the ear: 0 from outside, through the shut tin; 1 within it.
    virtual void listen_from(float inside) = 0;
};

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
    void tell(const std::function<void(TinSounds&)>& what) const;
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
