#pragma once

class Node;

// Marks at the room's things where the crow stands to use them, what it looks at and what it
// touches: data/features/companionship/station_marks.json, or what follows from the thing's size. A
// mark that a thing brings itself stays.
void mark_stations(const Node& world);
