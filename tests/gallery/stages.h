#pragma once

#include <span>

#include "platform/space/space_world.h"
#include "platform/tree/scene_tree.h"

// One thing that the picture can do, small enough to see at a glance.
struct GalleryStage {
    const char* name;
    const char* shows;
    void (*build)(Node& root);
    int frames = 3;  // at 30 a second, before its portrait is taken
};

std::span<const GalleryStage> gallery_stages();
