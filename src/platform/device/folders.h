#pragma once

#include <string>
#include <string_view>

#include "platform/base/json.h"

// Where the player's files lie: `--user-dir`, or the place that the system's conventions name.
[[nodiscard]] const std::string& user_folder();
// Where the app's own read-only files lie. Empty: a phone has no room for them.
[[nodiscard]] const std::string& data_folder();

[[nodiscard]] std::string user_path(std::string_view name);  // "profiles/player"
[[nodiscard]] std::string data_path(std::string_view name);  // "assets/room.glb"

// One of the app's own JSON files. Null, and a line in the log, when it is missing or damaged.
[[nodiscard]] Json read_data(std::string_view name);  // "scenes/main.json"

// A value of data/project.json by path: "app/version".
[[nodiscard]] const Json& project_setting(std::string_view path);
