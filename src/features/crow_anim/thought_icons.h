#pragma once

#include <string_view>

#include "platform/canvas/canvas.h"

// Small pictures that the crow thinks in, drawn with a round pen.
namespace thought_icons {

// star heart note question exclaim bulb moon sun flower cloud feather peanut drop sparkle zzz book
// leaf, and what it looks for: red green white round square long soft turns words
[[nodiscard]] bool known(std::string_view icon);

// `size` is half of its width; turned about its middle.
void draw(Canvas& canvas, std::string_view icon, Vec2 middle, float size, float turn);

}  // namespace thought_icons
