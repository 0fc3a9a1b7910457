#pragma once

#include <vector>

#include "platform/base/color.h"
#include "platform/space/material.h"
#include "platform/space/space_node.h"

// What the player's hand holds: a translucent copy of a thing and all that belongs to it. The thing
// itself stays where it was and is not seen meanwhile.
class HeldThing final : public SpaceNode {
public:
    static constexpr const char* CORD = "HangingCord";  // from the window's frame; made anew

    HeldThing(SpaceNode& thing, const Transform& pose);  // without the thing's scale

    void show(Color color);
    void move_to(const Transform& pose);
    // It stood there a moment ago: it glides from there instead of leaping.
    void glide_from(Vec3 place);
    [[nodiscard]] bool glides() const { return off_ != Vec3{}; }
    [[nodiscard]] const Transform& pose() const { return pose_; }  // to which it glides
    [[nodiscard]] Transform seen_pose() const { return {pose_.basis, pose_.origin + off_}; }

    void give_back();  // the thing itself is seen again

protected:
    void process(double dt) override;

private:
    MaterialRef material_;
    std::vector<Ref<SpaceNode>> hidden_;  // the thing's own parts
    Transform pose_;
    Vec3 off_;  // it is seen so far from where it belongs
};
