#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "ui/page_kit.h"
#include "ui/room_button.h"

// The button in the room's corner, which unfolds its rows: below it, or to its left on a low
// screen.
class RoomMenu final : public Control {
public:
    // `id` also gives a row its place: see ORDER in the source.
    struct Item {
        std::string_view id, icon, caption;
        std::function<void()> chosen;                 // the menu has closed by then
        std::function<bool()> offered;                // asked at each opening; unset: always
        std::function<std::string_view()> says = {};  // a caption that changes
    };

    explicit RoomMenu(ButtonsById& buttons);

    void add_item(Item item);
    void set_open(bool on, bool at_once = false);
    [[nodiscard]] bool open() const { return open_; }
    void lay_out();

    bool reduce_motion = false;

protected:
    void process(double dt) override;

private:
    void fade_rows();
    struct Line {
        float apart;
        int holds;
    };
    [[nodiscard]] Line line_within(float room) const;

    struct Row {
        Item item;
        RoomButton* button;
        Vec2 home;
    };
    ButtonsById& buttons_;
    std::vector<Row> rows_;
    RoomButton* menu_;
    Control* scrim_;
    bool open_ = false, low_ = false;
    float since_s_ = 0.0f;  // it opened or closed
    float dark_ = 0.0f;
};
