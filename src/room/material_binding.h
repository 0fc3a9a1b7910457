#pragma once

#include <map>
#include <string>

#include "platform/space/material.h"

class Node;

// What is drawn instead of a model's own materials, by their names.
using Palette = std::map<std::string, MaterialRef, std::less<>>;

// Dresses every surface at and below a node whose material the palette names; the others keep what
// they wear. May be called again after a change, also for a part alone.
void apply_materials(Node& node, const Palette& palette, bool casts_shadows = true);
