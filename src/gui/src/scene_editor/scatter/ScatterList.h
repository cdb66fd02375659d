#pragma once

#include <optional>
#include <string>

#include "world/Forward.h"

namespace gui {

// The table of scatters, and the buttons that make and delete them. Returns the selected one.
std::optional<world::Entity> DrawScatterList(world::World& world);

// How many copies it has, in groups of three digits: "1,234,567".
std::string FormatInstanceCount(world::ConstEntity scatter);

}  // namespace gui
