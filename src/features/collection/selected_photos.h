#pragma once

#include <string>

#include "platform/device/folders.h"

class CollectionService;
class GameSession;

// Brings photos that a player chose during a run of the game that plays itself into their own
// collection, each once. Asked for with a switch; answers how many came.
struct SelectedPhotos {
    static constexpr const char* SWITCH = "--recover-selected-photo";

    std::string profile = user_path("profiles/qa/gameplay_test/profile_v1.json");
    std::string fixture = user_path("qa_gameplay/generated_test_photo.png");  // of the run itself

    int recover(CollectionService& collection, GameSession& session) const;
};
