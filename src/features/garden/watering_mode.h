#pragma once

#include <optional>
#include <vector>

#include "features/garden/garden_signals.h"
#include "features/garden/wet_soil.h"
#include "platform/base/random.h"
#include "platform/space/space_node.h"
#include "room/camera_pose.h"

struct Household;
class MeshNode;
class WateringPad;

// Watering by hand: the camera leans over the planter, and golden water falls where the finger
// goes. Once all of the earth is wet the drop is spent. The earth stays dark until the plant may be
// watered again. Places are the planter's own.
class WateringMode final : public Node, public WateringSignals {
public:
    struct Drop {
        Vec3 at, speed;
    };
    struct Bed {
        Vec2 corner{-0.185f, -0.051f}, size{0.368f, 0.087f};  // along x and z
        float top = 0.06f;
        [[nodiscard]] Vec3 at(Vec2 share) const {
            const Vec2 flat = corner + size * share;
            return {flat.x, top, flat.y};
        }
    };

    void bind(Household& gameplay);

    bool begin();  // false: not now
    void cancel();

    [[nodiscard]] bool active() const { return phase_ != Phase::NONE; }
    [[nodiscard]] bool waters() const { return phase_ == Phase::WATERS; }
    [[nodiscard]] const WetSoil& soil() const { return soil_; }
    [[nodiscard]] float wetness() const { return wetness_; }  // what of it is seen
    [[nodiscard]] const std::vector<Drop>& drops() const { return drops_; }
    [[nodiscard]] const Bed& bed() const { return bed_; }
    [[nodiscard]] MeshNode* earth() const;
    // Where the water falls. Nothing before the first touch.
    [[nodiscard]] std::optional<Vec3> aim() const { return aim_; }
    [[nodiscard]] float spray() const { return spray_; }  // 0 to 1
    [[nodiscard]] bool calm() const;

protected:
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    enum class Phase { NONE, COMES, WATERS, SOAKS, ASKS_AGAIN, DONE, LEAVES };

    void enter(Phase phase);
    void measure();
    [[nodiscard]] CameraPose watering_view() const;
    void move_camera(float dt);
    void place_bar();
    void follow_finger();
    void pour(float dt);
    void fall(float dt);
    void land(const Drop& drop);
    void spend();
    void plant_breathes(bool has_grown);
    void close();
    void dry(float dt);

    Household* gameplay_ = nullptr;
    WateringPad* pad_ = nullptr;
    Phase phase_ = Phase::NONE;
    float phase_s_ = 0.0f;
    int lease_ = 0;

    WetSoil soil_;
    Bed bed_;
    float wetness_ = 0.0f, wetness_goal_ = 0.0f;
    float look_s_ = 0.0f;  // until the garden is asked again

    std::vector<Drop> drops_;
    std::optional<Vec3> aim_;
    float spray_ = 0.0f, due_ = 0.0f;  // drops that are yet to fall
    float tick_s_ = 0.0f;              // until the phone is felt again
    Random random_;
};
