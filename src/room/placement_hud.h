#pragma once

#include <string_view>

#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/label.h"
#include "ui/room_button.h"

class Placement;

// The three buttons and the few words over the room while a thing is being moved.
class PlacementHud final : public CanvasLayer {
public:
    explicit PlacementHud(Placement& placement);

    [[nodiscard]] static std::string_view words_for_code(std::string_view code);

    // Null before it stands in the tree.
    Control* root = nullptr;
    RoomButton *cancel = nullptr, *rotate = nullptr, *confirm = nullptr;
    Label* status = nullptr;

protected:
    void ready() override;

private:
    void refresh();
    void lay_out();

    Placement& placement_;
};
