#pragma once

struct Household;

// The developers' pages that try out the crow and the room. A release has none of them.
void add_dev_pages(Household& gameplay, const char* name);
