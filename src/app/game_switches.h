#pragma once

#include <string>

#include "platform/device/arguments.h"

// The game's own switches. Whoever asks `arguments()` for a new one adds a row to the source.

// A line for each of them.
[[nodiscard]] std::string game_switches_help();

// What nobody knows of those that were given, in one line with the nearest that there is, or
// nothing.
[[nodiscard]] std::string unknown_switch(const Arguments& given);
