#pragma once

#include <cstdint>

// The layer of pick boxes that a close-up cannot see through, though a tap does not find them:
// cloth before what stands on the sill.
inline constexpr std::uint32_t COVERS_LAYER = 8;
