#pragma once

#include <functional>

#include "platform/canvas/canvas_stage.h"
#include "platform/canvas/containers.h"
#include "ui/tokens.h"

// A small card over everything that is open. A press beside it, or Back, and it is gone.
class PopCard final : public CanvasLayer {
public:
    struct Look {
        float width = 360;  // at most; 0: as wide as its content
        float margin = 20;
        Color veil = Tokens::SHADOW.with_alpha(0.4f);
    };
    explicit PopCard(const Look& look);

    [[nodiscard]] Column& column() { return *column_; }
    // Its upper right corner hangs from this; without, it stands in the middle.
    void hang_from(Control& anchor) { anchor_ = &anchor, hangs_ = true; }
    void close();

    std::function<bool()> stays;  // asked at every frame

protected:
    void entered() override;
    void process(double dt) override;
    void unhandled_input(InputEvent& event) override;

private:
    Look look_;
    Panel* card_ = nullptr;
    Column* column_ = nullptr;
    Ref<Control> anchor_;
    bool hangs_ = false;  // and goes with its anchor
};
