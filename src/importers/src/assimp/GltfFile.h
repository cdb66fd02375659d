#pragma once

#include <nlohmann/json.hpp>
#include <optional>
#include <string>

#include "util/Path.h"

namespace importer {

struct Gltf {
  nlohmann::json document;
  std::string buffer;  // what all its buffer views look into
};

// Reads a file with all its buffers. Nothing for files of glTF 1 and such as can't be opened. Throws where a buffer is
// missing or the file needs what can't be read here, and the exceptions of nlohmann::json for what is no glTF.
std::optional<Gltf> ReadGltf(const util::Path& path);

// The binary form of a file.
std::string WriteGlb(Gltf gltf);

}  // namespace importer
