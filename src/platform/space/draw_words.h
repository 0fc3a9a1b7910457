#pragma once

#include <span>
#include <string>
#include <string_view>

#include "platform/space/material.h"

// Programs say in their `draw` lines how they want to be drawn, whatever the material says.

// False, and an error, when a word is not known. The first one is `draw` itself.
bool read_draw_words(std::span<const std::string_view> words, DrawState& state, std::string& error);
[[nodiscard]] DrawState insist(DrawState material, const DrawState& program);

// How a material is drawn, for whoever asks what can be seen without drawing it.
[[nodiscard]] DrawState drawn_state(const Material& material);
