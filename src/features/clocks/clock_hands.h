#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"
#include "platform/space/space_node.h"
#include "room/touch.h"

struct Household;
class SkyClock;

// The room's clocks show its own time. Near one, a finger turns the hour hand, and with it the
// day outside; a button brings the present back.
class ClockHands final : public Node, public DirectHandler {
public:
    void bind(Household& gameplay);

    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return drag_.on; }

    void find_clocks();  // again after a clock's model was exchanged
    void reset_time();
    [[nodiscard]] Button& reset_button() const { return *reset_; }

    // A quarter of an hour has passed under somebody's hand, or as it runs back; true: a full one.
    Signal<const SpaceNode&, bool> hand_clicked;

    // Radians clockwise from twelve.
    [[nodiscard]] static float hour_angle(int minutes);
    [[nodiscard]] static float minute_angle(int minutes);

protected:
    void process(double dt) override;

private:
    struct Clock {
        std::string id;  // of its target
        Ref<SpaceNode> node, hour, minute, dial, glow;
        float width_m = 0.0f;
    };
    struct Drag {
        bool on = false, active = false;
        const Clock* clock = nullptr;
        Vec2 start;
        float last = 0.0f, turned = 0.0f;  // radians
        int base = 0, offset = 0;          // minutes
    };

    [[nodiscard]] const Clock* in_view() const;
    // Where a finger touches the face, from its middle; none when it misses the plane.
    [[nodiscard]] Vec2 on_face(const Clock& clock, Vec2 point) const;
    void run_back(int minutes);
    void show_time();
    void lay_out();

    Household* gameplay_ = nullptr;
    SkyClock* sky_ = nullptr;
    std::vector<Clock> clocks_;
    Drag drag_;
    float shown_offset_ = 0.0f;  // while it runs back to the present
    std::shared_ptr<Tween> running_back_;
    Button* reset_ = nullptr;
    int shown_minutes_ = -1;
};
