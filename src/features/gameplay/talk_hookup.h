#pragma once

#include <string>

#include "features/companionship/companion_session.h"
#include "platform/tree/node.h"

struct Household;
class PlayHub;
class RoomDirector;

// Joins the crow's talk to the features that stand once the room is complete: what the player
// chose in a talk happens, and the talk knows what goes on.
class TalkHookup final : public Node {
public:
    void bind(Household& gameplay);

    // Asks in the middle of a quiet hour whether to go on.
    void open_companion_menu();

protected:
    void process(double dt) override;

private:
    void on_request(const std::string& request);
    void add_scenes(Household& gameplay);
    void join_light_chase();
    void watch_light_chase();
    void focus_stopped(double elapsed_s);
    [[nodiscard]] bool user_free() const;
    [[nodiscard]] bool crow_at(const std::string& place) const;

    Household* gameplay_ = nullptr;
    RoomDirector* director_ = nullptr;
    Ref<PlayHub> games_;
    bool chasing_ = false, steered_ = false;  // the light, and with the player's finger
    bool sparkle_told_ = false;
};
