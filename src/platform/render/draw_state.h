#pragma once

#include "platform/space/material.h"

// What GL is told of how things meet what is already drawn.
void set_gl_state(const DrawState& state);
// Rain and snow, on the finished picture.
void set_gl_state_of_falling(const DrawState& state);
// Things that throw shadows into a map of that size.
void set_gl_state_of_casting(int map_size);
