#pragma once

struct Household;

// Tells the map of places (`--show-places`) what a thing would close where it may stand: a way of
// the crow's nest, or the crow's own to its toys and its places of work and rest.
void keep_ways(Household& gameplay);
