#pragma once

#include <string>

#include "platform/base/texture.h"

// Pictures that the programs of the sky read as data: painted once, each loaded once.
// "sky_tile": streaks, billows, brush, flocks. "sky_heaps": clouds that hold their own slopes.
[[nodiscard]] TextureRef sky_picture(const std::string& name);
// Reads them ahead on a thread of their own.
void request_sky_pictures();
