/*
 * Chooses an importer by the extension of the path, without opening the file. One list of
 * extensions serves the choice, the public list and the test for support, so the three agree.
 */
#include "importers/ImporterFactory.h"

#include <algorithm>
#include <array>

#include "assimp/AssimpImporter.h"
#include "config/AppGlobals.h"
#include "pbrt/PbrtImporter.h"
#include "skp/SketchUpImporter.h"
#include "util/Text.h"

namespace importer {
namespace {

// The first two have importers of their own, the others are read through Assimp.
constexpr std::array<std::string_view, 11> kExtensions = {"skp",  "pbrt", "3ds", "dae", "fbx", "glb",
                                                          "gltf", "obj",  "ply", "stl", "stlb"};

// The entries of kExtensions have no dot, so ".gltf" has to become "gltf" before it is compared.
std::string GetExtension(const util::Path& path) {
  const std::string extension = util::GetLowerCaseExtension(path);
  return extension.starts_with('.') ? extension.substr(1) : extension;
}

}  // namespace

std::unique_ptr<Importer> CreateImporter(const util::Path& path,
                                         const std::shared_ptr<imaging::AggregateImageCache>& cache) {
  const std::string extension = GetExtension(path);
  if (extension == "skp") return std::make_unique<SketchUpImporter>(cache);
  if (extension == "pbrt") return std::make_unique<PbrtImporter>(cache);
  // The list contains "skp" and "pbrt" too, so their own importers must be chosen before this
  // point. An extension added only to the list is read through Assimp.
  if (std::ranges::find(kExtensions, extension) == kExtensions.end()) return nullptr;
  return std::make_unique<AssimpImporter>(cache, config::AppGlobals::GetAssetCacheDir() / "EmbeddedTextures");
}

// The span refers to a constant with static lifetime, so callers may keep it.
std::span<const std::string_view> GetSupportedSceneExtensions() { return kExtensions; }

bool IsSupportedSceneFile(const util::Path& path) {
  return std::ranges::find(kExtensions, GetExtension(path)) != kExtensions.end();
}

}  // namespace importer
