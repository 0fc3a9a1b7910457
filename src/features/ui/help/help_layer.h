#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/canvas/button.h"
#include "platform/canvas/canvas_stage.h"

// Help lies over everything but questions, one page or bubble at a time. Asking again for what is
// shown closes it.
class HelpLayer final : public CanvasLayer {
public:
    HelpLayer();

    void open_page(std::string_view card, const std::vector<std::string>& more = {});
    void open_bubble(std::string_view card, Button& anchor);
    bool dismiss();  // false when there was nothing
    [[nodiscard]] bool shown() const { return bool(help_); }

private:
    bool toggles(std::string_view card);
    void fill_bubble(Control& catcher, const Control& anchor, std::string_view card);

    Ref<Control> help_;
    std::string card_;
};
