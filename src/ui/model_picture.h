#pragma once

#include <string>
#include <vector>

#include "platform/canvas/space_view.h"
#include "platform/space/mesh.h"

// The day of a model that stands alone: nothing glows, nothing throws a shadow. The sun looks down
// and to the side by so much.
struct PlainDay {
    float ambient, down_deg, aside_deg;
};
void add_plain_day(Node& view, const PlainDay& day);

// A thing of the room in a small picture: whole, a little from above, in warm light. Drawn once.
class ModelPicture final : public SpaceView {
public:
    struct Part {
        std::string model;
        Transform at;  // in the thing
        MeshRef mesh;  // of what no model is for
    };
    explicit ModelPicture(const std::vector<Part>& parts, float turned_deg = 25.0f);
};
