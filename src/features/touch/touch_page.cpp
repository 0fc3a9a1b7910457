/*
 * Registers a developer page that shows the last result of sending the crow and, below it, one
 * line per direct touch handler in the order they are asked.
 */
#include "features/touch/touch_page.h"

#include "features/crow_interaction/send_crow.h"
#include "features/touch/world_interactions.h"
#include "platform/canvas/label.h"
#include "ui/dev_tools.h"

void register_touch_page(WorldInteractions& touches, SendCrow& send) {
    DevTools::register_page(
        &send, "触摸顺序",
        [&touches, &send](Column& page) {
            auto& text = page.make<Label>("Order", "");
            text.set_wrap(true);
            const auto tell = [&touches, &send, &text] {
                std::string all = "上次派乌鸦去：" + std::string(send.last_result());
                for (const std::string& one : touches.direct_order())
                    all += "\n" + one;
                text.set_text(all);
            };
            tell();
            // Handlers come and go, so the text is built anew on a timer.
            text.every(0.5, tell);
        },
        176);
}
