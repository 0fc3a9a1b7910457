#pragma once

// A processor that draws has a queue of many places, and each holds on to the pictures that were
// read there until it is its turn again. In a calm room that is never, and the opening's pages
// would stay for as long as the app runs. Uses all places once; takes some 50 ms.
void empty_waiting_places();
