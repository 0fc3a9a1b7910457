#pragma once

#include <string>

class Camera;
class SpaceNode;

namespace wear_preview {

// Puts one thing on a crow that only shows it, and turns the camera to where it sits.
void dress(SpaceNode& crow, Camera& camera, const std::string& id);

}  // namespace wear_preview
