#pragma once

#include <functional>
#include <string>

#include "features/dialogue/dialogue_director.h"

// The room's own director: it keeps what the crow wants to say until nothing covers the room and
// the crow is ready to speak.
class RoomDirector final : public DialogueDirector {
public:
    using DialogueDirector::DialogueDirector;

    // Plays when there is time for it, if that comes soon enough; a later one takes its place.
    void queue_bark(const std::string& pool_id, double fresh_s = 600.0) {
        queued_bark = pool_id;
        bark_fresh_s_ = fresh_s;
    }
    // Asking gets the crow up, if it has to.
    bool world_overlay_active() { return covered() || (crow_ready && !crow_ready()); }

    // A talk that is a menu: its answers are there at once, below its first word.
    bool open_menu(const std::string& topic_id);

    bool play_moment(const std::string& moment) override;
    void play_opening_only() override;
    bool play_bark(const std::string& pool_id) override;
    bool play_own_bark(const std::string& pool_id) override;
    // Within a scene that a feature plays with the crow, under its own lease.
    bool play_scene_bark(const std::string& pool_id);

    // The first meeting is not ended by anybody but the player and the crow.
    [[nodiscard]] bool meeting_in_progress() const;

    // To somebody who is about to leave, also while the crow is on its way somewhere.
    bool say_goodbye();

    std::string queued_moment, queued_bark;

    // Questions to the room. Unset ones do not matter.
    std::function<bool()> entry_allows_dialogue;  // while the player still arrives
    std::function<bool()> placing;                // a thing is being moved
    std::function<bool()> crow_ready;             // gets ready when asked
    std::function<bool()> crow_petted;            // it speaks under the hand, as it is

protected:
    void process(double dt) override;

private:
    [[nodiscard]] bool covered() const;
    [[nodiscard]] bool has_to_wait(const std::string& moment);
    [[nodiscard]] bool may_bark() const;  // gets the crow up as well

    double bark_fresh_s_ = 0.0;  // so long the queued one still fits
};
