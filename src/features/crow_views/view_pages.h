#pragma once

#include "platform/tree/node.h"

class ListenStaging;

// For developers: the angles of the views beside the crow, and how its last turn to the player
// went.
void register_view_pages(Node& owner, ListenStaging& staging);
