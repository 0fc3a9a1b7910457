#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "platform/canvas/canvas_stage.h"

class Label;
class Panel;

// One short line that tells what the crow waits for: at the lower edge or, where that would cover
// the crow, at the upper one. Touches pass through it.
class StageHint final : public CanvasLayer {
public:
    StageHint();

    void show(std::string_view text);  // "": nothing to tell any more
    void come_anew();                  // for who tries something else meanwhile
    [[nodiscard]] bool shown() const { return shown_; }

    std::function<Rect()> crow;  // on the screen

protected:
    void process(double dt) override;

private:
    void fade_to(float opacity, float seconds);
    [[nodiscard]] bool covers_crow(const Rect& place) const;

    Panel* pill_ = nullptr;
    Label* text_ = nullptr;
    std::shared_ptr<Tween> fade_;
    bool shown_ = false, high_ = false;
};
