#pragma once

#include <string>

#include "platform/base/json.h"

// Empty when the keys of the room's own clock in the profile's `metadata` are valid, else the first
// rule that they break.
std::string room_clock_error(const Json& metadata);
