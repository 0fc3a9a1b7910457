#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "platform/space/visual.h"
#include "room/touch.h"

class Camera;
class CrowBehavior;
class CrowCameraAdapter;
struct Household;

// Beside the crow the player can send it somewhere: a long press shows a ring on the place under
// the finger, and when the finger lifts the crow goes there and stays for a while.
class SendCrow final : public Node, public DirectHandler {
public:
    static constexpr std::string_view CLAIM = "sent_by_you";
    static constexpr int PRIORITY = 95;  // among those that answer touches
    static constexpr float HOLD_S = 0.5f, SLOP_PT = 14.0f, STAY_S = 180.0f;

    void bind(Household& gameplay, CrowCameraAdapter& camera);

    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return press_.has_value(); }

    void release();  // the crow is its own again
    [[nodiscard]] bool going() const { return going_; }
    [[nodiscard]] bool arrived() const { return arrived_; }
    // What became of the latest wish: "refused", "sent", "arrived" or "released"; "" before any.
    [[nodiscard]] std::string_view last_result() const { return last_result_; }

protected:
    void process(double dt) override;

private:
    struct Press {
        Vec2 start;
        float seconds = 0.0f;
        bool aiming = false;
    };
    struct Target {
        bool valid = false, seat = false;
        Vec3 point = Vec3::none();
    };

    [[nodiscard]] Target target_at(Vec2 point) const;
    void aim(Vec2 point);
    void show_ring(const Target& target);
    void hide_ring();
    void send();
    void travel();
    void arrive();
    void sit_down();
    void refuse();

    Household* gameplay_ = nullptr;
    CrowBehavior* crow_ = nullptr;
    CrowCameraAdapter* camera_ = nullptr;
    Ref<MeshNode> ring_;
    MaterialRef paint_;
    std::optional<Press> press_;
    Target target_;  // under the finger
    Target goal_;    // of the crow that is on its way
    bool going_ = false, arrived_ = false, sits_down_ = false;
    std::vector<Vec3> route_;
    float stay_s_ = 0.0f;
    std::string_view last_result_;
};
