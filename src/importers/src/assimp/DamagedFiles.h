#pragma once

#include <string>

#include "util/Path.h"

namespace importer {

// Refuses files with a damage at which Assimp would crash or never come to an end, which takes the whole process along.
// Throws std::runtime_error with the reason.
void CheckForDamage(const util::Path& path, const std::string& extension);

}  // namespace importer
