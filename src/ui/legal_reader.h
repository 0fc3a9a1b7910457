#pragma once

#include "platform/canvas/canvas_stage.h"

class Label;
class Panel;

// One long text over the whole screen, with its title and a way back.
class LegalReader final : public CanvasLayer {
public:
    static constexpr const char* NO_TEXT = "正文还在整理，很快放上来。";

    LegalReader();

    void open(std::string_view heading, std::string_view text);
    void close();

protected:
    void ready() override;
    void unhandled_input(InputEvent& event) override;

private:
    void build();

    std::string heading_, text_;
};
