#pragma once

#include <string>

#include "platform/canvas/space_view.h"

// A thing of the room in a small picture: whole, a little from above, in warm light. Drawn once.
class ModelPicture final : public SpaceView {
public:
    explicit ModelPicture(const std::string& model, float turned_deg = 25.0f);
};
