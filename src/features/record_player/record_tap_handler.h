#pragma once

#include "features/record_player/record_visual.h"
#include "room/touch.h"

class RecordPlayer;

// The player's finger on the turntable, while it fills the view: its body starts and stops it, its
// keys do what they say, and the knob follows the finger.
class RecordTapHandler final : public Node, public DirectHandler {
public:
    explicit RecordTapHandler(RecordPlayer& player) : Node("RecordTapHandler"), player_(player) {}

    bool tap(Vec2 point) override;
    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return sliding_; }

private:
    [[nodiscard]] RecordVisual::Part part_at(Vec2 point) const;
    void slide(Vec2 point);

    RecordPlayer& player_;
    bool sliding_ = false;
};
