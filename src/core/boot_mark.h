#pragma once

#include <string_view>

// "BOOT_T", the stage, and the milliseconds since the app was started, on standard output: how
// long a player waits, for whoever measures it.
void boot_mark(std::string_view stage);
