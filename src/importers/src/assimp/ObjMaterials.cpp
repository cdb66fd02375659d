#include "assimp/ObjMaterials.h"

#include <assimp/BaseImporter.h>
#include <assimp/MemoryIOWrapper.h>
#include <assimp/material.h>

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace importer {
namespace {

// Where the first line is that Assimp wants to write into a material when there is none yet.
std::size_t FindLostLine(std::string_view text) {
  constexpr std::string_view kLineEnds("\r\n\0", 3), kBlanks(" \t\r\n\0", 5);
  for (std::size_t i = 0; i < text.size(); i = text.find_first_not_of(kBlanks, text.find_first_of(kLineEnds, i))) {
    const std::string_view word = text.substr(i, 4);
    if (word.starts_with("ne") || word.starts_with("Ne")) break;  // newmtl
    const bool is_texture = word == "map_" || word == "bump" || word == "disp" || word == "norm";
    if (is_texture || word.starts_with('a')) return i;  // "a" is anisotropy
  }
  return text.npos;
}

}  // namespace

std::unique_ptr<Assimp::IOStream> MendObjMaterials(std::unique_ptr<Assimp::IOStream> library) {
  std::vector<char> buffer;
  Assimp::BaseImporter::TextFileToBuffer(library.get(), buffer, Assimp::BaseImporter::ALLOW_EMPTY);
  std::string text(buffer.begin(), buffer.end() - 1);  // without the zero at its end
  const std::size_t lost_line = FindLostLine(text);
  if (lost_line == text.npos) {
    library->Seek(0, aiOrigin_SET);
    return library;
  }

  // The one that Assimp gives to faces without a material, so that there aren't more of them.
  text.insert(lost_line, "newmtl " AI_DEFAULT_MATERIAL_NAME "\n");
  auto bytes = std::make_unique<std::uint8_t[]>(text.size());
  std::ranges::copy(text, bytes.get());
  return std::make_unique<Assimp::MemoryIOStream>(bytes.release(), text.size(), true);
}

}  // namespace importer
