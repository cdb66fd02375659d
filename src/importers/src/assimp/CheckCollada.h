#pragma once

#include "util/Path.h"

namespace importer {

// Throws std::runtime_error where a damaged file would have Assimp crash.
void CheckCollada(const util::Path& path);

}  // namespace importer
