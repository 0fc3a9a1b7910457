#pragma once

#include <string>

#include "platform/base/json.h"

// What the app and a phone's native layer tell each other: one JSON object a file, in the player's
// folder.

// Null when there is none, or it is damaged or far too long.
[[nodiscard]] Json read_native_note(const std::string& path);
// Adds the app's process id. Whoever reads it finds the whole note or none.
bool write_native_note(const std::string& path, Json note);
