#pragma once

#include <string_view>

#include "platform/base/box.h"
#include "platform/space/space_node.h"
#include "room/touch.h"

class CanvasLayer;
struct Household;
class Tween;
class WateringMode;

// Stands beside the planter whenever the earth may be watered. From across the room a touch brings
// the plant near; there it begins the watering, or says that there is nothing to water with yet.
class WateringCan final : public SpaceNode, public DirectHandler {
public:
    WateringCan();
    void bind(Household& gameplay, WateringMode& watering);

    bool tap(Vec2 point) override;
    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return pressed_; }

    [[nodiscard]] bool shown() const { return shown_; }

    Signal<> pressed_without_drop;

protected:
    void process(double dt) override;

private:
    [[nodiscard]] bool wanted() const;
    void set_shown(bool on);
    void lift(bool on);
    [[nodiscard]] bool hit(Vec2 point) const;
    [[nodiscard]] bool in_close_up() const;
    [[nodiscard]] Rect seen() const;  // on the screen; of no size when it cannot be touched
    void use();
    void refuse();
    void float_note(std::string_view text);

    Household* gameplay_ = nullptr;
    WateringMode* watering_ = nullptr;
    SpaceNode* body_ = nullptr;
    CanvasLayer* notes_ = nullptr;
    std::shared_ptr<Tween> comes_, lifts_;
    bool shown_ = false, pressed_ = false;
};
