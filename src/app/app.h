#pragma once

#include <string>
#include <vector>

// Runs the game from its switches to its end and returns the exit code.
int run_app(const std::vector<std::string>& words);
