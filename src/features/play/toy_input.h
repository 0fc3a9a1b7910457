#pragma once

#include "features/play/play_toy.h"
#include "room/touch.h"

struct Household;
class PlayToys;

// Turns what a finger does on a toy into taps and drags of that toy. It hears every touch of the
// room and keeps only drags that began on one.
class ToyInput final : public Node, public DirectHandler {
public:
    ToyInput(Household& gameplay, PlayToys& toys)
        : Node("ToyInput"), gameplay_(gameplay), toys_(toys) {}

    [[nodiscard]] bool allowed() const;
    [[nodiscard]] PlayToy* toy_at(Vec2 point) const;
    void tap_toy(PlayToy& toy);  // where the last tap was, if that is not long ago

    bool tap(Vec2 point) override;
    void begin_pointer(Vec2 point) override;
    bool drag_pointer(Vec2 point) override;
    bool end_pointer(bool cancelled) override;
    [[nodiscard]] bool has_pointer() const override { return dragging_; }

protected:
    void process(double dt) override { now_s_ += dt; }

private:
    [[nodiscard]] ToyTouch touch(const PlayToy& toy, Vec2 point) const;

    Household& gameplay_;
    PlayToys& toys_;
    Ref<PlayToy> candidate_;
    bool dragging_ = false;
    Vec2 start_, last_, velocity_;
    double now_s_ = 0.0, moved_s_ = 0.0;
    Vec2 tap_point_;
    double tapped_s_ = -100.0;
};
