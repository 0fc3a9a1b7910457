/*
 * Decides whether the crow may speak now, and keeps a moment or a bark for later if not. The
 * overrides ask has_to_wait() or covered() and may_bark() first, then hand on to DialogueDirector.
 * What was kept lies in one slot for moments and one for barks, and process() empties them once
 * the director is no longer busy and the room is free.
 */
#include "features/talk_scenes/room_director.h"

#include <algorithm>
#include <utility>

#include "core/boot_page.h"
#include "core/game_session.h"
#include "core/input_coordinator.h"
#include "platform/tree/scene_tree.h"

bool RoomDirector::covered() const {
    if (!tree()->group(BootPage::GROUP).empty())
        return true;
    const std::vector<std::string> overlays =
        input_access ? input_access->active_overlays() : std::vector<std::string>();
    return (placing && placing()) ||
           std::ranges::any_of(overlays, [this](const std::string& purpose) {
               // The talk's own overlay does not cover it. The entry does, unless
               // entry_allows_dialogue is set and agrees.
               return purpose != "dialogue" &&
                      !(purpose == "entry" && entry_allows_dialogue && entry_allows_dialogue());
           });
}

bool RoomDirector::open_menu(const std::string& topic_id) {
    if (!start_topic(topic_id))
        return false;
    if (current_topic() == topic_id) {  // another one may have come in its place
        release_first_line();
        if (saying())
            runner->advance();
    }
    return true;
}

bool RoomDirector::meeting_in_progress() const {
    return session && !session->view("events").contains("onboarding_done") &&
           content->topics[current_topic()]["moment"].to_text() == "onboarding";
}

// Whoever looks closely at something has come for that, and is greeted afterwards.
bool RoomDirector::has_to_wait(const std::string& moment) {
    return (moment == "arrive" && in_close_up && in_close_up()) || world_overlay_active();
}

bool RoomDirector::play_moment(const std::string& moment) {
    if (!has_to_wait(moment))
        return DialogueDirector::play_moment(moment);
    // One slot: a later moment replaces the one that waits.
    queued_moment = moment;
    return false;
}

void RoomDirector::play_opening_only() {
    if (has_to_wait("arrive"))
        queued_moment = "arrive";
    else
        DialogueDirector::play_opening_only();
}

bool RoomDirector::play_bark(const std::string& pool_id) {
    return !covered() && may_bark() && play_scene_bark(pool_id);
}

bool RoomDirector::may_bark() const {
    // The petting hand is asked about first, because crow_ready gets the crow up when asked.
    return (crow_petted && crow_petted()) || !crow_ready || crow_ready();
}

bool RoomDirector::play_own_bark(const std::string& pool_id) {
    if (covered())
        return false;
    if (may_bark())
        return play_scene_bark(pool_id);
    constexpr double FRESH_S = 20.0;  // the longest way to a place for a quiet hour takes 15
    queue_bark(pool_id, FRESH_S);
    return true;
}

bool RoomDirector::play_scene_bark(const std::string& pool_id) {
    return DialogueDirector::play_bark(pool_id);
}

bool RoomDirector::say_goodbye() {
    // Calls the base, since a queued farewell would come after the player has gone.
    return (!world_overlay_active() && DialogueDirector::play_moment("leave")) ||
           play_scene_bark(content->config["pools"]["leave"].to_text());
}

void RoomDirector::process(double dt) {
    DialogueDirector::process(dt);
    // The wait is checked here, so the base versions are called below; the overrides would ask
    // again.
    if (!queued_moment.empty() && !is_busy() && !has_to_wait(queued_moment)) {
        const std::string moment = std::exchange(queued_moment, {});
        if (moment == "arrive" && initiative_minimal())
            DialogueDirector::play_opening_only();
        else
            DialogueDirector::play_moment(moment);
    }
    // Runs on while the crow is busy or covered, so a bark that has waited too long is dropped
    // unsaid.
    if ((bark_fresh_s_ -= dt) < 0.0)
        queued_bark.clear();
    if (!queued_bark.empty() && !is_busy() && !world_overlay_active())
        play_bark(std::exchange(queued_bark, {}));
}
