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

// Reads a file of glTF 2 with all its buffers. Nothing for what isn't one; throws where a buffer is missing, and where
// the file needs what can't be read here.
std::optional<Gltf> ReadGltf(const util::Path& path);

// The binary form of a file.
std::string WriteGlb(Gltf gltf);

}  // namespace importer
