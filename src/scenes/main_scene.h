#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/tree/node.h"

// The room with everything that belongs to it from the start. Its nodes stand in the order in
// which they have to come to life; Gameplay, the last one, makes the rest.
std::unique_ptr<Node> make_main_scene();
std::vector<std::string> main_scene_models();
