#pragma once

#include "platform/space/material.h"

class Node;

// What the crow wears. All crows share these, so that the room's light can tint every one at once.
struct CrowMaterials {
    MaterialRef crow;  // feathers, beak and legs
    MaterialRef bag, bag_lace;
    MaterialRef wear_cloth;  // whatever it has put on; the paint is its colour
    MaterialRef eye_white, eye_black, eye_glint, eye_line;

    static const CrowMaterials& shared();
    // Dresses every mesh of the model by its materials' names.
    void wear(Node& model) const;
    // Sets a parameter that all of them know, as the hour's tint.
    void set(std::string_view parameter, const Parameter& value) const;

private:
    [[nodiscard]] MaterialRef find(std::string_view name) const;
};
