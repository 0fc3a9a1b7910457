#pragma once

class Node;

// Shades and bulbs at and below a node, known by the names of their paints: 0 is off, 1 shines.
void set_lamp_glow(Node& lamp, float level);
