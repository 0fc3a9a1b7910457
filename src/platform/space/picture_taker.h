#pragma once

#include <cstddef>
#include <string>

#include "platform/base/image.h"

class SceneTree;

// Whoever draws the game can also hand over what it draws.
class PictureTaker {
public:
    struct Facts {
        std::string renderer, driver;  // as the graphics system names itself
        int draw_calls = 0;            // of the last frame, with the screen's own
        int triangles = 0;
        std::size_t gpu_bytes = 0;
    };

    virtual ~PictureTaker() = default;
    [[nodiscard]] virtual Image take(SceneTree& tree) = 0;  // draws the present moment first
    // Only the world, without anything that lies on the screen.
    [[nodiscard]] virtual Image take_world(SceneTree& tree) = 0;
    [[nodiscard]] virtual Facts facts(SceneTree& tree) const = 0;
};

// Null in a run without pictures.
[[nodiscard]] PictureTaker* picture_taker();
void use_picture_taker(PictureTaker* taker);
