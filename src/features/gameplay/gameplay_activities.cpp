// What the player and the crow do together, and how it ends.
#include "features/companionship/companion_session.h"
#include "features/gameplay/gameplay.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"

// Ends what is going on, and returns whether the request was dealt with. A first meeting cannot be
// ended this way: it answers true and goes on. Tea is left by itself, with nothing else touched.
bool Gameplay::end_activity() {
    if (director->meeting_in_progress())
        return true;
    if (auto* tea = find<TeaHost>("TeaTime"); tea && tea->active()) {
        tea->leave();
        return true;
    }
    bool ended = false, scene = false;
    if (PlayTouch* play = interactions->play.get(); play && play->active()) {
        play->stop();
        // Play comes before talk: while the player plays, a running talk is not closed by the same
        // request.
        ended = true;
    } else if (director->is_busy() && !interactions->focusing()) {
        director->close();
        ended = scene = true;
    }
    // Watching at the window stops along with a closed talk, or when nothing else has ended. After
    // play alone it goes on, and a further request ends it.
    if (WindowTouch* window = interactions->window.get();
        window && (scene || !ended) && window->watching_with_crow()) {
        window->stop_watching();
        ended = true;
    }
    // The following camera is left in addition to whatever ended above.
    if (CrowCamera* camera = interactions->camera.get(); camera && camera->following()) {
        camera->exit_follow();
        ended = true;
    }
    return ended;
}

bool Gameplay::request_companion(std::string_view mode, bool breathe) {
    return companion_session && (breathe ? companion_session->request_after_breath(mode)
                                         : companion_session->request(mode));
}

bool Gameplay::companion_from_star(std::string_view mode) {
    return companion_session && companion_session->companion_from_star(mode);
}

void Gameplay::end_companion(std::string_view reason) {
    if (companion_session)
        companion_session->finish(reason);
}

bool Gameplay::in_focus() const {
    return companion_session && !companion_session->mode().empty();
}
