#pragma once

#include <string>

#include "platform/base/texture.h"

// Pictures that programs read: painted once, each loaded once.
// "sky_tile": streaks, billows, brush, flocks. "sky_heaps": clouds that hold their own slopes.
enum class PaintedAs { DATA, COLORS };
[[nodiscard]] TextureRef painted_picture(const std::string& name, PaintedAs what = PaintedAs::DATA);
// Reads those that a room shows at once ahead, each on a thread of its own.
void request_painted_pictures();
