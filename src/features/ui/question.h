#pragma once

#include <functional>
#include <string_view>

#include "platform/canvas/canvas_stage.h"
#include "ui/page_kit.h"

// A card with a question, "取消" and "确认". One at a time: a new question drops the one before.
class Question final : public CanvasLayer {
public:
    explicit Question(ButtonsById& buttons);

    void ask(std::string_view question, std::function<void()> yes);
    void dismiss();
    [[nodiscard]] bool shown() const { return scrim_->visible(); }

protected:
    void process(double dt) override;

private:
    ButtonsById& buttons_;
    Control* scrim_;
    Ref<Panel> card_;
    float seen_ = 0.0f;
};
