#pragma once

#include <string_view>

// What the player reads when something in the garden, the shop or the tin has worked or not.
std::string_view result_words(bool ok, std::string_view code);
