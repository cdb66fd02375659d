#pragma once

#include <optional>
#include <string>

#include "util/Path.h"

namespace importer {

// "%20" and the like become the signs that they stand for.
std::string DecodeUri(const std::string& text);

// The file that a scene names, which may have come with it from another machine.
std::optional<util::Path> FindSceneFile(const util::Path& scene_dir, const std::string& name);

}  // namespace importer
