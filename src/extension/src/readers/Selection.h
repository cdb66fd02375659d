#pragma once

#include <optional>

#include "SketchUpAPI/sketchup.h"
#include "world/sketchup/SketchUpSelection.h"

namespace api {

// Nothing for an entity that is no instance or group, and for the program's own light components.
std::optional<world::SketchUpSelectedInstance> ConvertSelectedInstance(SUEntityRef entity);

}  // namespace api
