#pragma once

#include "cgmath/Color.h"
#include "world/scene/Environment.h"

// The flat ground that is shown below the horizon of a physical sky.
namespace engine {

// What the ground reflects of the sky and the sun above it.
cgmath::RgbColor<float> CalcNishitaGroundRadiance(const world::NishitaSky& sky);

// The elevation of the horizon in radians: 0, or less for an observer high above the ground.
float CalcNishitaGroundElevation(const world::NishitaSky& sky);

}  // namespace engine
