// Opens damaged scene files of the formats that Assimp reads, and of PLY. Each has to end with a scene or a message.
//   scene-files_fuzzer 60 [FILE...]
#include <spdlog/spdlog.h>

#include "FuzzTarget.h"
#include "HomeFolder.h"
#include "SmallScenes.h"
#include "TemporaryFolder.h"
#include "imaging/ImageCache.h"
#include "importers/ImporterFactory.h"
#include "world/World.h"

namespace {

// The format that a file seems to have: the fuzzer is told no names.
const char* GuessName(std::string_view file) {
  if (file.starts_with("ply")) return "a.ply";
  if (file.starts_with("glTF")) return "a.glb";
  if (file.starts_with("{")) return "a.gltf";
  if (file.starts_with("MM")) return "a.3ds";
  if (file.starts_with("solid")) return "a.stl";
  if (file.find("<COLLADA") != file.npos) return "a.dae";
  if (file.substr(0, 100).find("FBX") != file.npos) return "a.fbx";
  return "a.obj";
}

}  // namespace

std::vector<std::string> MakeSeeds() {
  return {MakeSmallPly(), kSmallCollada, kSmallFigure, MakeSmallFbx("AAAABBBBCCCC"),
          "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n"};
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const HomeFolder home;
  static const TemporaryFolder folder;
  spdlog::set_level(spdlog::level::off);

  const std::string file(data, data + size);
  const std::string path = folder.Write(GuessName(file), file);
  world::World world;
  importer::CreateImporter(path, imaging::AggregateImageCache::MakeCache())->LoadFromFile(path, world);
  return 0;
}
