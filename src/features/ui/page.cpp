#include "features/ui/page.h"

#include <algorithm>

Button& PageSpace::add_back(std::string_view id, Action action) {
    Button& button = icon_button(header, id, "back", 20, std::move(action));
    header.move_child(button, 0);
    return button;
}

Button& PageSpace::add_help(Action action) {
    Button& button = icon_button(header, "shop_help", "white/help", 18, std::move(action));
    button.set_icon_color(Tokens::PANEL_INK2);
    const auto& parts = header.children();
    const auto heading =
        std::ranges::find_if(parts, [this](const auto& part) { return part.get() == &title; });
    header.move_child(button, static_cast<std::size_t>(heading - parts.begin()) + 1);
    return button;
}
