// What the player and the crow do together, and how it ends.
#include <algorithm>

#include "features/gameplay/gameplay.h"
#include "features/talk_scenes/room_director.h"
#include "features/touch/world_interactions.h"

bool Gameplay::meeting_in_progress() const {
    static constexpr std::string_view TOPICS[]{"onb_meet", "s_onb_2", "s_onb_3", "s_onb_sparkle"};
    return director && session && !session->view("events").contains("onboarding_done") &&
           std::ranges::count(TOPICS, director->current_topic());
}

bool Gameplay::end_activity() {
    if (meeting_in_progress())
        return true;
    if (auto* tea = find<TeaHost>("TeaTime"); tea && tea->active()) {
        tea->leave();
        return true;
    }
    bool ended = false, scene = false;
    if (PlayTouch* play = interactions->play.get(); play && play->active()) {
        play->stop();
        ended = true;
    } else if (director->is_busy() && !interactions->focusing()) {
        director->close();
        ended = scene = true;
    }
    if (WindowTouch* window = interactions->window.get();
        window && (scene || !ended) && window->watching_with_crow()) {
        window->stop_watching();
        ended = true;
    }
    if (CrowCamera* camera = interactions->camera.get(); camera && camera->following()) {
        camera->exit_follow();
        ended = true;
    }
    return ended;
}
