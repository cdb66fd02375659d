#pragma once

#include <optional>
#include <string>

#include "util/Path.h"

namespace importer {

// Throws std::runtime_error where a damaged file would have Assimp crash. Where a sound one would, gives the text that
// Assimp can read in its place.
std::optional<std::string> CheckCollada(const util::Path& path);

}  // namespace importer
