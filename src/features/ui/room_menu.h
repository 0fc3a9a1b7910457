#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ui/page_kit.h"
#include "ui/room_button.h"

// The button in the room's corner, which unfolds its rows: below it, or to its left on a low
// screen.
class RoomMenu final : public Control {
public:
    struct Item {
        const char *id, *icon, *caption;
        std::function<void()> chosen;  // the menu has closed by then
    };

    RoomMenu(ButtonsById& buttons, std::vector<Item> items);

    void set_open(bool on, bool at_once = false);
    [[nodiscard]] bool open() const { return open_; }
    void lay_out();

    bool reduce_motion = false;

protected:
    void process(double dt) override;

private:
    struct Row {
        RoomButton* button;
        Vec2 home;
    };
    std::vector<Row> rows_;
    RoomButton* menu_;
    Control* scrim_;
    bool open_ = false;
    float since_s_ = 0.0f;  // it opened
    float dark_ = 0.0f;
};
