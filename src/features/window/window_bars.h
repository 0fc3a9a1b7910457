#pragma once

#include <string>

class SpaceNode;

// Gives the sashes of the room's window the bars of another window's model, or their own ("").
void change_window_bars(SpaceNode& casement, const std::string& wanted);
