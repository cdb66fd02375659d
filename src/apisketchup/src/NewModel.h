#pragma once

#include <string>

#include "world/Forward.h"

namespace su {

// Gives the world an empty model with the settings of a new scene. The environment of the model before stays.
void StartNewModel(world::World& world, const std::string& path);

}  // namespace su
