#pragma once

#include <functional>
#include <string>

#include "platform/canvas/canvas_stage.h"
#include "ui/page_kit.h"

// A card with a question and two answers. One at a time: a new question drops the one before.
class Question final : public CanvasLayer {
public:
    struct Words {
        std::string question, title;
        const char *yes = "确认", *no = "取消";
        bool warns = false;  // what is done cannot be undone
        const char *yes_id = "confirm", *no_id = "cancel";
    };

    explicit Question(ButtonsById& buttons);

    void ask(const Words& words, std::function<void()> yes);
    void dismiss();
    [[nodiscard]] bool shown() const { return scrim_->visible(); }

protected:
    void input(InputEvent& event) override;
    void process(double dt) override;

private:
    ButtonsById& buttons_;
    Control* scrim_;
    Ref<Panel> card_;
    bool titled_ = false;
    float seen_ = 0.0f;
};
