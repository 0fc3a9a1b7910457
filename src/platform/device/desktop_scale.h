#pragma once

// How many pixels make a point where windows are counted in pixels, as set for the whole desktop.
// 1 where SDL counts in points itself.
[[nodiscard]] float desktop_scale();
