#include "features/ui/page.h"

void PageSpace::add_back(std::string_view id, Action action) {
    icon_button(header, id, "back", 20, std::move(action));
    header.move_child(*header.children().back(), 0);
}
