#pragma once

#include "features/touch/world_interactions.h"

class Gameplay;
class RecordPlayer;

// The player's finger on the turntable, while it fills the view: its body starts and stops it, its
// keys do what they say, and the knob follows the finger.
class RecordTapHandler final : public Node, public DirectHandler {
public:
    RecordTapHandler(Gameplay& gameplay, RecordPlayer& player)
        : Node("RecordTapHandler"), gameplay_(gameplay), player_(player) {}

    bool tap(Vec2 point) override;
    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return sliding_; }

private:
    [[nodiscard]] bool in_view() const;
    void slide(Vec2 point);

    Gameplay& gameplay_;
    RecordPlayer& player_;
    bool sliding_ = false;
};
