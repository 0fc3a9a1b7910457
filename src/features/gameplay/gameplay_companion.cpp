// How the rest of the room begins and ends a quiet hour.
#include "features/companionship/companion_session.h"
#include "features/companionship/focus_hud.h"
#include "features/companionship/focus_timers.h"
#include "features/gameplay/gameplay.h"
#include "features/talk_scenes/room_director.h"

bool Gameplay::request_companion(std::string_view mode, bool breathe) {
    if (!companion_session)
        return false;
    // The last timer's countdown would come round and round in an hour of the other kind.
    const FocusTimer last = focus_timers::find(focus_timers::current_id());
    // An empty id means that there is no last timer, and then no plan is set. A timer of the same
    // mode is kept.
    if (!last.id.empty() && last.mode != mode)
        focus_timers::use_plan(*this, {.how = FocusTimer::How::COUNTUP, .mode = std::string(mode)});
    // When the breathing starts, true is returned at once and the hour is requested from the
    // callback. The mode is copied into a string because the view may be gone by then. If
    // breathing cannot start, the hour is requested directly below.
    if (breathe && !in_focus() && (mode == "study" || mode == "relax") && companion_session->hud &&
        companion_session->hud->breathe_first(
            mode, [this, mode = std::string(mode)] { companion_session->request(mode); }))
        return true;
    return companion_session->request(mode);
}

bool Gameplay::companion_from_star(std::string_view mode) {
    // Checked before the crow speaks, so it does not announce an hour that would be refused.
    if ((mode != "study" && mode != "relax") || !companion_session ||
        !companion_session->can_request())
        return false;
    // For "study" the bark is "companion_enter_study"; a running talk is not interrupted for it.
    if (!director->is_busy())
        director->play_own_bark("companion_enter_" + std::string(mode));
    return request_companion(mode);
}

void Gameplay::end_companion(std::string_view reason) {
    if (companion_session)
        companion_session->finish(reason);
}

bool Gameplay::in_focus() const {
    return companion_session && !companion_session->mode().empty();
}
