#pragma once

#include <memory>
#include <string_view>

#include "platform/canvas/canvas_stage.h"

class Label;
class Panel;

// One short line at the lower edge that tells what the crow waits for. Touches pass through it.
class StageHint final : public CanvasLayer {
public:
    StageHint();

    void show(std::string_view text);  // "": nothing to tell any more
    void come_anew();                  // for who tries something else meanwhile
    [[nodiscard]] bool shown() const { return shown_; }

protected:
    void process(double dt) override;

private:
    void fade_to(float opacity, float seconds);

    Panel* pill_ = nullptr;
    Label* text_ = nullptr;
    std::shared_ptr<Tween> fade_;
    bool shown_ = false;
};
