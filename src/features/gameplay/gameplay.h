#pragma once

#include "core/game_session.h"
#include "core/preferences.h"
#include "platform/tree/node.h"

class CrowAnimator;
class CrowBehavior;
class MusicCoordinator;
class UsageHooks;
class UsageUpload;
class WorldDialogueAdapter;

// Brings the room to life: makes every service and feature in one fixed order once the room's own
// nodes are ready, and knows them all. Features reach each other through its fields; nobody relies
// on one before `initialized`.
class Gameplay final : public Node, public Preferences {
public:
    Gameplay() : Node("Gameplay") {}

    // The player's own choices. Only known keys are stored, numbers within their limits; false
    // when the value is refused or cannot be saved.
    [[nodiscard]] Json preference(std::string_view key, const Json& fallback) const override;
    bool set_preference(std::string_view key, const Json& value);

    // Removes all that the player has made; when that worked, the app opens anew.
    GameSession::EraseResult erase_all_data(const std::string& root = user_folder());

    bool auto_arrive = true;  // the crow comes by itself

    // Nodes of the room's scene.
    Node* world = nullptr;
    GameSession* session = nullptr;

    // Made in the start-up.
    CrowAnimator* animator = nullptr;
    WorldDialogueAdapter* director = nullptr;
    MusicCoordinator* music_coordinator = nullptr;
    UsageHooks* usage = nullptr;
    UsageUpload* usage_upload = nullptr;
    CrowBehavior* behavior = nullptr;

    bool initialized = false;

protected:
    void ready() override;

private:
    void initialize();
    void let_crow_arrive();
    Sequence mark_first_frames();
};
