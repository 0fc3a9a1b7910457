#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "features/ui/help/help_cards.h"
#include "platform/canvas/containers.h"
#include "platform/canvas/label.h"

class Button;
class TouchScroll;

// Cards of help over the veiled room: below each other on an upright screen, side by side on one
// that lies. A tap anywhere closes it.
class HelpPage final : public Control {
public:
    explicit HelpPage(std::vector<HelpCard> cards);

    [[nodiscard]] const std::string& card_id() const { return cards_.front().id; }

    Signal<> closed;
    Signal<const std::string&> next_requested;  // the card that this one points to

protected:
    void entered() override;
    void process(double dt) override;

private:
    void build();
    void build_upright(const Sides& safe);
    void build_lying(const Sides& safe);
    Button* add_next(Node& parent);
    void add_foot(const Sides& safe);
    void add_steps(LineBox& steps, const HelpCard& card) const;
    void add_art(Control& parent, const HelpCard::Step& step, Fit fit, float share) const;
    Label& word(Node& parent, std::string_view text, float size, Color color) const;

    void hear(InputEvent& event);
    void turn_over(int way);  // to a card beside this one
    void slide(float to, float seconds);

    std::vector<HelpCard> cards_;
    bool upright_ = true;
    TouchScroll* list_ = nullptr;  // upright
    Control* strip_ = nullptr;     // lying
    Row* dots_ = nullptr;
    int shown_ = 0;

    bool pressed_ = false, moved_ = false, rolling_ = false;
    Vec2 press_;
    float from_ = 0.0f;
    std::shared_ptr<Tween> sliding_;
};
