#pragma once

#include <string_view>

#include "platform/canvas/button.h"

namespace dialogue {

// What the player may say, on paper. Its tail points down to the player.
class ReplyBubble final : public Button {
public:
    using Button::Button;
    enum class Fold { USUAL, FLAT };  // flat ones are as low as a finger may be
    // Once it is in the tree. Where it would be wider, as with a long name, its text is smaller.
    void dress(float widest, Fold fold = Fold::USUAL);

protected:
    void draw(Canvas& canvas) override;
};

// The paper alone, for a control that is no button.
[[nodiscard]] StyleBox reply_paper(bool pressed = false);
void draw_reply_tail(const Control& bubble, Canvas& canvas, Color paper);
[[nodiscard]] float reply_font_size(const Node& node);

}  // namespace dialogue
