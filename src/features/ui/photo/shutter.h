#pragma once

#include <functional>
#include <limits>

#include "core/setting.h"
#include "platform/base/texture.h"
#include "ui/page_kit.h"
#include "ui/room_button.h"

class RoomPhoto;

// The shutter with the little tin beside it. Each picture flies into the tin, whose lid lets it in.
class Shutter final : public Control {
public:
    static constexpr Setting<bool> IN_FOCUS{"ui", "focus_shutter", true};
    static constexpr Setting<bool> WITH_TIN{"ui", "free_shutter_tin", true};

    Shutter(ButtonsById& buttons, RoomPhoto& photo);

    // The shutter's lower edge; it stands in the middle of the view.
    void lay_out(float bottom, bool phone);
    [[nodiscard]] float top() const { return shutter_->position().y; }  // points

    // In a quiet hour all of it turns to clear glass, as the clock is. A finger that rests on the
    // shutter then ends the hour, and takes no picture.
    void set_glass(bool on);

    std::function<void()> open_tin;
    std::function<Vec2()> tin_in_room;  // where the real one stands on the screen
    bool reduce_motion = false;

protected:
    void process(double) override { sync_look(); }
    void draw(Canvas& canvas) override;

private:
    void snap();
    void flash();
    void fly(const TextureRef& picture);
    void fly_star();
    void turn_lid(Tween& tween, float seconds, Ease curve, float angle);
    void sync_look();

    RoomPhoto& photo_;
    bool glass_ = false;
    double may_rest_until_s_ = std::numeric_limits<double>::infinity();  // a finger on the shutter
    RoomButton *shutter_, *tin_;
    Control *camera_, *lid_, *lid_picture_;
};
