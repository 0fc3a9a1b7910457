#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/input_coordinator.h"
#include "platform/tree/node.h"

class CameraRig;
class FollowView;
class FreeView;
class Placing;
class RoomGestures;

// Turns what no control on the screen took into the room's gestures: taps, drags, and pairs of
// fingers that pinch, slide or twist. A finger or a palm that merely rests on the screen does
// nothing, unless the device setting input/resting_touches says that any second finger counts.
class GestureRouter final : public Node, public PendingInput {
public:
    static constexpr float TWIST_START_DEG = 7.0f;
    static constexpr std::int64_t PALM_TAP_MS = 500;  // a longer touch beside another is no tap

    GestureRouter();

    static bool resting_touches();
    [[nodiscard]] float slop() const;  // how far a pointer may move and still tap
    void cancel_pending_input() override;

    // What the two fingers on the screen are doing.
    enum class Intent { OPEN, ZOOM, SEAT, TWIST };
    [[nodiscard]] Intent pair_intent() const { return pair_.intent; }
    [[nodiscard]] bool touched() const { return !fingers_.empty(); }

protected:
    void entered() override;
    void process(double dt) override;
    void input(InputEvent& event) override;
    void unhandled_input(InputEvent& event) override;

private:
    static constexpr int NOBODY = -1, MOUSE = -2;

    struct Finger {
        int index = NOBODY;
        Vec2 at, start;
        std::int64_t down_ms = 0;
        std::uint32_t press = 0;  // tells two touches of one finger apart
        bool moved = false;       // has ever been beyond the slop
        bool shared = false;      // was down together with another one
        bool displaced = false;   // the screen changed under it: its old place means nothing
    };
    struct Pair {
        bool on = false;
        std::array<int, 2> ids{NOBODY, NOBODY};
        Intent intent = Intent::OPEN;
        bool pending = false;  // moved since it was last applied
        float distance = 0.0f, last_distance = 0.0f;
        Vec2 middle, last_middle;
        float angle = 0.0f, last_angle = 0.0f;
        float zoom = 1.0f;  // the rig's, when the pair began
    };

    void press(const InputEvent& event);
    void move(const InputEvent& event);
    void move_resting(Finger& finger, Vec2 movement);
    void move_classic(Finger& finger, Vec2 movement);
    void take_back_turn();
    void release(const InputEvent& event);
    void forget(int index);
    void clean_up(int index, std::uint32_t press);

    void begin_pair(int first, int second);
    void flush_pair();
    void twist(float angle);

    void mouse_button(const InputEvent& event);
    void mouse_motion(const InputEvent& event);
    void wheel(const InputEvent& event);
    void trackpad(const InputEvent& event);

    void open_pointer(int owner, Vec2 point);
    bool close_pointer(bool cancelled, Vec2 point);  // true: the room used it
    void drag(Vec2 point, Vec2 movement);  // one pointer moves what is being placed, or else
    void pull_or_turn(Vec2 point, Vec2 movement);  // a thing in the room, or else the view
    void deliver_tap(Vec2 point);
    void set_drag_point(Vec2 point);
    void set_drag_point(int finger);

    [[nodiscard]] Finger* find_finger(int index);
    [[nodiscard]] int movers() const;
    [[nodiscard]] bool world_input_allowed() const;
    [[nodiscard]] RoomGestures* room() const;
    [[nodiscard]] Placing* placement() const;  // only while an item is being placed
    [[nodiscard]] CameraRig* rig() const;
    [[nodiscard]] FreeView* free_view() const;
    [[nodiscard]] bool follow_slides() const;
    [[nodiscard]] bool at_window() const;  // beside the crow
    [[nodiscard]] Vec2 view() const;

    std::vector<Finger> fingers_;  // in the order they came down
    Pair pair_;
    bool multi_touch_ = false;    // no tap until every finger is up
    int driver_ = NOBODY;         // the one moving finger while others rest
    Vec2 angles_before_;          // the rig's, when the driver began
    int pointer_owner_ = NOBODY;  // whose press the room holds
    std::uint32_t presses_ = 0;

    bool mouse_down_ = false, right_mouse_down_ = false, mouse_moved_ = false;
    Vec2 mouse_start_;
    std::int64_t last_magnify_ms_ = -1000;
};
