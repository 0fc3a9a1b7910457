#pragma once

#include "platform/tree/node.h"

// A design point is as large on every screen: 44 of them are a fingertip. Layers are laid out in
// points; fingers and cameras count in the units of the screen's content.

// Units that make a point: the same in both directions.
float scale_for(Vec2 viewport, Vec2 window, float device_scale);
float device_scale();                // pixels a point
float android_scale(float dpi);      // what Android calls its density
float point_size(const Node& node);  // units of the screen's content that make a point
// How much larger than usual pages are, as the player has set for the whole system.
float reading_growth(const Node& node);
