#pragma once

#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "util/Path.h"

namespace importer {

// Kinds of numbers.
enum GltfComponent { kByte = 5120, kUnsignedByte, kShort, kUnsignedShort, kUnsignedInt = 5125, kFloat };

struct Gltf {
  nlohmann::json document;
  std::string buffer;  // what all its buffer views look into
};

// Reads a file with all its buffers. Nothing for files of glTF 1 and such as can't be opened. Throws where a buffer is
// missing or the file needs what can't be read here, and the exceptions of nlohmann::json for what is no glTF.
std::optional<Gltf> ReadGltf(const util::Path& path);

// A size, an index or another whole number from zero on. Throws for all else.
std::size_t ToSize(const nlohmann::json& number);

// Where the data of a view or an accessor begins.
std::size_t GetOffset(const nlohmann::json& object);

// Adds data to the buffer and returns the index of its view.
std::size_t AddView(std::string_view bytes, Gltf& gltf);

template <class Number>
std::size_t AddView(const std::vector<Number>& numbers, Gltf& gltf) {
  return AddView(std::string_view(reinterpret_cast<const char*>(numbers.data()), numbers.size() * sizeof(Number)),
                 gltf);
}

// The binary form of a file.
std::string WriteGlb(Gltf gltf);

}  // namespace importer
