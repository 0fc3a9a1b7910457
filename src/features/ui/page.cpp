/*
 * Fills the head and the list of a sheet with ready-made controls: buttons placed by the heading,
 * and switches that store a preference as they are turned.
 */
#include "features/ui/page.h"

#include <algorithm>

#include "core/kept_preferences.h"
#include "room/touch.h"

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
    // With a back button at 0 and the heading at 1, this one goes to 2.
    header.move_child(button, static_cast<std::size_t>(heading - parts.begin()) + 1);
    return button;
}

SwitchRow& PageSpace::preference(std::string_view name, std::string_view label,
                                 std::string_view key, bool usual) {
    SwitchRow& row = toggle(column, name, label, choices_.preference(key, usual).to_bool(usual));
    // The handler owns a copy of the key, as the caller's view may be gone when the switch is
    // turned.
    row.toggled.connect(
        [&choices = choices_, &room = room_, &row, key = std::string(key)](bool on) {
            if (choices.set_preference(key, on))
                return;
            row.set_on(!on);
            room.toast("没有保存成功，请再试一次。");
        });
    return row;
}
