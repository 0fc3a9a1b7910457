#pragma once

#include "platform/canvas/canvas_stage.h"

class Button;
class LegalReader;
class Panel;

// Asks for consent once, at the bottom of the screen, with both texts a touch away. The room is
// not handed over before.
class PrivacyNotice final : public CanvasLayer {
public:
    static constexpr int LAYER = 127;  // above the page that covers the opening

    PrivacyNotice();

    [[nodiscard]] static bool accepted();
    [[nodiscard]] static bool tool_run();  // nobody is there to be asked
    [[nodiscard]] static bool needed() { return !accepted() && !tool_run(); }

    void agree();
    void open_doc(std::string_view id);  // "privacy" or "terms"
    [[nodiscard]] bool showing() const { return showing_; }

    Signal<> agreed;

protected:
    void ready() override;
    void process(double dt) override;

private:
    Sequence show();
    void lay_out();
    void build();

    bool showing_ = false;
    float lowered_ = 0.0f;  // points below its place while it rises
    Control* blocker_ = nullptr;
    Panel* card_ = nullptr;
    Control* words_ = nullptr;
    Button* go_ = nullptr;
    Ref<LegalReader> reader_;
};
