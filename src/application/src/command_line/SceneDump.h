#pragma once

#include <nlohmann/json_fwd.hpp>

#include "world/Forward.h"

namespace application {

// The settings of a scene in the form of the scene document, and what its host, materials and lights are called.
nlohmann::json SummarizeScene(const world::World& world);

// Writes the summary to standard output. False when that takes no more.
[[nodiscard]] bool PrintScene(const world::World& world);

}  // namespace application
