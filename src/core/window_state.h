#pragma once

#include <string>

#include "platform/base/json.h"

class GameSession;

// What the profile remembers of the window, under `layout.window`: the fitted frame, how far each
// sash stands open and how far each curtain is drawn, both from 0 to 1.
struct WindowState {
    static constexpr const char* FIXED = "fixed";  // the room's own window, which cannot open
    // Set as long as the player has never touched a sash: they look after themselves. Who saves a
    // record without it ends that.
    static constexpr const char* AS_FOUND = "as_found";

    static Json defaults();
    static Json read(const GameSession& session);
    // Empty for a valid record, else the first rule that it breaks.
    static std::string error(const Json& record);
    // Writes only a valid record that differs from the stored one; false when it is not kept.
    static bool save(GameSession& session, const Json& record);
};
