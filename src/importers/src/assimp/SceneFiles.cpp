#include "assimp/SceneFiles.h"

#include <charconv>

namespace importer {
namespace {

// Assimp decodes the names in Collada files, whose pictures may be called so none the less.
std::string EncodeBlanks(std::string text) {
  for (std::size_t i = text.find(' '); i != text.npos; i = text.find(' ', i)) text.replace(i, 1, "%20");
  return text;
}

}  // namespace

std::string DecodeUri(const std::string& text) {
  std::string decoded;
  for (std::size_t i = 0; i < text.size(); ++i) {
    unsigned char byte = 0;
    const char* const digits = text.data() + i + 1;
    if (text[i] == '%' && i + 2 < text.size() && std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2) {
      decoded += static_cast<char>(byte);
      i += 2;
    } else {
      decoded += text[i];
    }
  }
  return decoded;
}

std::optional<util::Path> FindSceneFile(const util::Path& scene_dir, const std::string& name) {
  for (const std::string& text : {name, DecodeUri(name), EncodeBlanks(name)}) {
    const util::Path path = util::ToPath(text), file = path.GetFileName();
    // Downloads have their textures beside the scene, or in a folder beside it or beside its own.
    for (const util::Path& candidate :
         {scene_dir / path, scene_dir / file, scene_dir / "textures" / file, scene_dir / "../textures" / file}) {
      if (candidate.ExistsAsFile()) return candidate.GetNormalized();
    }
  }
  return std::nullopt;
}

}  // namespace importer
