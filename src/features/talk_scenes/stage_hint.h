#pragma once

#include <string_view>

#include "platform/canvas/canvas_stage.h"

class Label;
class Panel;

// One short line at the lower edge that tells what the crow waits for. Touches pass through it.
class StageHint final : public CanvasLayer {
public:
    StageHint();

    void show(std::string_view text);  // "": nothing to tell any more
    [[nodiscard]] bool shown() const { return shown_; }

protected:
    void process(double dt) override;

private:
    Panel* pill_ = nullptr;
    Label* text_ = nullptr;
    bool shown_ = false;
};
