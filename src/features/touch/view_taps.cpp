/*
 * Opens the close-up of a tapped thing, but only while the window is being watched with the crow.
 */
#include "features/touch/view_taps.h"

#include "features/household/household.h"

void ViewTaps::bind(Household& gameplay) {
    gameplay_ = &gameplay;
    gameplay.interactions->add_direct_handler(*this, PRIORITY);
}

bool ViewTaps::tap(Vec2 point) {
    const WorldInteractions& touches = *gameplay_->interactions;
    if (!touches.window || !touches.window->watching_with_crow())
        return false;
    const std::string target = touches.target_at(point);
    // Crow and window are declined, so handle_tap() deals with them.
    return !target.empty() && target != "crow" && target != "window" &&
           gameplay_->open_closeup(target);
}
