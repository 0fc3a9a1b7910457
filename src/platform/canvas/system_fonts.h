#pragma once

#include "platform/canvas/font.h"

// The system's own font for a sign that none of the app's has: Arabic, Korean, Thai. Null when it
// has none either. Each part of the alphabets is looked for only once.
[[nodiscard]] FontPtr system_font(char32_t code_point);
