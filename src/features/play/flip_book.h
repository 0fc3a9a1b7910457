/*
 * Declares a toy book that a finger or the crow can leaf through. Taps, drags and the crow's use
 * share one moving leaf, described by its way, its turn and whether it is held. The open page is
 * kept apart from these, as a turn can still fall back.
 */
#pragma once

#include <memory>

#include "features/play/play_toy.h"

class MeshNode;

// Twelve small paintings. Turned slowly it is a picture book, turned fast they move.
class FlipBook final : public PlayToy {
public:
    // Pages run from 0 to 11, so there is no turn forward from 11 and none back from 0.
    static constexpr int PAGES = 12;

    FlipBook() : PlayToy("flip_book", 0.0136f) {}

    [[nodiscard]] std::vector<std::string> watch_clips() const override {
        return {"read_idle", "look_around"};
    }
    [[nodiscard]] std::string react_clip(std::string_view kind) const override {
        return kind == "land" ? "talk_nod" : "";
    }
    [[nodiscard]] bool crow_can_use() const override { return true; }
    bool crow_use() override;
    [[nodiscard]] CrowPlay crow_play() const override { return {.ways = {{{"page_turn"}}}}; }
    void cancel(Reason reason) override;
    void setup() override;
    void tap(const ToyTouch& touch) override;
    void drag_begin(const ToyTouch& touch) override;
    void drag(const ToyTouch& touch) override;
    void drag_end(const ToyTouch& touch, bool cancelled) override;

    [[nodiscard]] int page() const { return page_; }
    // Of the leaf: 0 on the right, 1 on the left.
    [[nodiscard]] float turn() const { return turn_; }

protected:
    void process(double dt) override;

private:
    enum class Way { BACK = -1, NONE = 0, FORWARD = 1 };
    [[nodiscard]] bool can_turn(Way way) const;
    bool flip(Way way, bool crow = false);
    void peek();
    void lift(Way way);
    void let_go(bool to_left);
    void land(bool over);
    void settle();
    void show_turn(float turn);
    void show_page();

    // Found in setup; they may be empty, so they are checked before use.
    Ref<MeshNode> left_, right_, leaf_;
    int page_ = 0;
    float turn_ = 0.0f;
    // NONE while no leaf is being turned, also during a peek.
    Way way_ = Way::NONE;  // of the leaf that moves
    bool held_ = false;
    bool heading_over_ = false;  // where it was let go to
    float grab_x_ = 0.0f;
    // Seconds until the play ends, set anew by lifting, dragging and landing.
    float stay_s_ = 0.0f;
    // Starts before the clock does, so the first rustle is not held back.
    double clock_s_ = 0.0, rustled_s_ = -1.0;
    std::shared_ptr<Tween> moving_;
};
