#pragma once

#include <string>

#include "platform/base/json.h"

// The room's own clock offset, kept in the profile's `metadata`.
struct RoomEnvironment {
    // Empty when the clock keys of `metadata` are valid, else the first rule that they break.
    static std::string error(const Json& metadata);
};
