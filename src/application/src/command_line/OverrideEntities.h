#pragma once

#include <string>

#include "world/World.h"

// The entities that overrides of a scene change or add.
namespace application {

// An image that will be read from a file. Returns its id.
util::UUID CreateOverrideImage(world::World& world, const std::string& path);

}  // namespace application
