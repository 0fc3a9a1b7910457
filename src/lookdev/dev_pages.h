#pragma once

class Gameplay;

// The developers' pages that try out the crow and the room. A release has none of them.
void add_dev_pages(Gameplay& gameplay, const char* name);
