#pragma once

#include "platform/space/material.h"
#include "platform/space/mesh.h"

// Faces up, with its picture lying on it as seen from above: the middle is at (0.5, 0.5).
MeshRef make_flat_disc(float radius, MaterialRef look);
