#pragma once

#include <array>
#include <functional>

#include "ui/page_kit.h"
#include "ui/room_button.h"

// The few buttons along the room's lower edge. Each is there once somebody has said what it does.
class RoomButtons final : public Control {
public:
    enum Place { RECORD, SHOP, ACTIVITIES, FOCUS };

    explicit RoomButtons(ButtonsById& buttons);

    void set_action(Place place, std::function<void()> pressed);
    void allow(Place place, bool on);
    [[nodiscard]] RoomButton& button(Place place) const { return *row_[place].button; }
    void lay_out();
    void greet(Place place, bool calm);  // it lights up: there is something new behind it

private:
    // "B": to write and buy at the left, to be together at the right. "D": in the middle.
    [[nodiscard]] static bool in_the_middle();

    struct Stand {
        RoomButton* button = nullptr;
        std::function<void()> action;
        bool allowed = true;
    };
    void show();

    std::array<Stand, 4> row_;
    std::shared_ptr<Tween> greeting_;
};
