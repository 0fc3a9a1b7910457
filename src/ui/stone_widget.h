#pragma once

#include <functional>

#include "platform/canvas/control.h"
#include "platform/canvas/label.h"

// The golden drops that the player holds, and how far the next one is. It peeks out of the screen's
// edge when something arrives, and waits there for a tap while drops want to be seen forming.
// It only shows: whoever owns the wallet tells it.
class StoneWidget final : public Control {
public:
    StoneWidget();

    void update_wallet(int drops, int sparkles, int per_drop);  // sparkles for the next drop
    void arrived(int count);                                    // sparkles have landed on it
    void set_speed(int tier);                                   // of the next drop, 0 to 3
    void set_unformed(int count);
    void formed_one();
    // Lets so many fly to a place on the screen, then calls.
    void spend(int count, Vec2 to, std::function<void()> then);
    void spend_undo();

    // Where on the screen things fly to, whether it is out or not.
    [[nodiscard]] Vec2 target_position() const;
    [[nodiscard]] int shown_count() const { return number_; }
    [[nodiscard]] bool out() const { return out_ > 0.0f; }
    [[nodiscard]] bool spending() const { return spending_; }

    Vec2 home;            // its resting place
    bool pinned = false;  // it stays out
    int incoming = 0;     // sparkles on their way
    bool reduce_motion = false;
    bool patient = false;  // drops that wait do not bring it out

    Signal<> form_requested;
    Signal<int> received;  // for the ear: sparkles, a full drop, a formed one
    Signal<> became_full, condensed;

protected:
    void ready() override;
    void process(double dt) override;
    void pointer(InputEvent& event) override;
    void draw(Canvas& canvas) override;
    void draw_over(Canvas& canvas) override;

private:
    void show_number(int number);
    void layout();
    void receive(int count);
    void warm(float amount, float hold_s);
    void stay_out(float seconds);
    void nudge(float lift, bool number_too);
    void tick(int milliseconds);
    void fill(float dt);
    void slide(float dt);
    void draw_speed(Canvas& canvas) const;
    [[nodiscard]] Vec2 resting() const;  // the drop's middle, when it is out
    [[nodiscard]] Rect icon_box(float grow = 1.0f) const;

    Control* fill_ = nullptr;
    Label* label_ = nullptr;
    std::shared_ptr<Tween> bump_;
    int waiting_ = 0, number_ = 0, spent_preview_ = 0, counted_ = 0, speed_ = 0;
    int last_drops_ = -1, last_total_ = -1, last_cost_ = 1;
    bool core_owned_ = false, spending_ = false;
    float goal_ = 0.0f, level_ = 0.0f, settled_ = 0.0f;
    float brim_s_ = 0.0f, warmth_ = 0.0f, warm_hold_s_ = 0.0f, wobble_ = 0.0f, breath_s_ = 0.0f;
    float peek_s_ = 0.0f, out_ = 0.0f, grow_ = 1.0f;
    float lift_ = 1.0f, number_lift_ = 1.0f;  // what a bump does to the icon and the number
    float ring_ = 1.0f;                       // 0 to 1 while it opens
    std::int64_t last_tick_ms_ = -1000;
};
