// Reads damaged documents. What is accepted must be written and read again without trouble.
//   world-documents_fuzzer 60 tests/world/documents/*.json
#include <cstdint>
#include <cstdlib>

#include <spdlog/spdlog.h>

#include "imaging/ImageCache.h"
#include "world/Material.h"
#include "world/MaterialSerializer.h"
#include "world/SketchUpSerializer.h"
#include "world/Texture.h"
#include "world/World.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const auto cache = imaging::AggregateImageCache::MakeNullCache();
  spdlog::set_level(spdlog::level::off);
  const std::string text(reinterpret_cast<const char*>(data), size);

  world::World scene;
  if (world::SketchUpSerializer::Deserialize(text, "/models/house.skp", cache, scene)) {
    world::World again;
    if (!world::SketchUpSerializer::Deserialize(world::SketchUpSerializer::Serialize(scene), {}, cache, again)) {
      std::abort();
    }
    for (const auto id : scene.view<world::Material>()) world::SerializeMaterialToJson(scene, scene.GetEntity(id));
  }

  world::World material;
  world::MaterialSerializer::Deserialize(text, "/packs/wood", cache, material);
  return 0;
}
