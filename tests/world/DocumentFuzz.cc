// Reads damaged documents. What is accepted must be written and read again without trouble.
//   world-documents_fuzzer 60 [FILE...]
#include <spdlog/spdlog.h>

#include <cstdint>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <nlohmann/json.hpp>
#include <random>
#include <string>

#include "FuzzTarget.h"
#include "TestFolder.h"
#include "imaging/ImageCache.h"
#include "util/Files.h"
#include "world/World.h"
#include "world/documents/MaterialSerializer.h"
#include "world/documents/SketchUpSerializer.h"
#include "world/materials/Material.h"

namespace {

using nlohmann::json;

// Damaged bytes are seldom JSON any more. This puts another kind of value, another part of the document, a deep nest or
// nothing in the place of some value.
void Damage(json& document, std::mt19937& random) {
  // 1e300 is too large for a float, and 1ull << 63 is one more than a signed 64-bit integer can
  // hold.
  static const json kValues[] = {nullptr, true, -1, 1e300, 1ull << 63, "", "Box", json::array(), json::object()};

  const auto pick = [&](json& from) {
    json* value = &from;
    // At each container the walk stops with a chance of one in eight, so the result may be the
    // whole document. The check for empty also keeps the modulo from dividing by zero.
    while (value->is_structured() && !value->empty() && random() % 8 != 0) {
      value = &*std::next(value->begin(), static_cast<std::ptrdiff_t>(random() % value->size()));
    }
    return value;
  };
  json& value = *pick(document);
  switch (random() % 4) {
    case 0:
      value = kValues[random() % std::size(kValues)];
      break;
    case 1:
      // The copy is finished before value is overwritten, so the part picked may contain value or
      // lie inside it.
      value = json(*pick(document));
      break;
    case 2:
      value = json::parse(std::string(1000, '[') + std::string(1000, ']'));
      break;
    case 3:
      if (value.is_structured() && !value.empty()) value.erase(value.begin());
      break;
  }
}

// Both serializers get the same text and may refuse it. A failure is a crash, an exception that
// escapes, or a scene that was accepted but cannot be read back, which aborts.
void Read(const std::string& text) {
  static const auto cache = imaging::AggregateImageCache::MakeNullCache();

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
}

}  // namespace

std::vector<std::string> MakeSeeds() {
  std::vector<std::string> seeds;
  for (const util::Path& file : util::FindFiles(util::Path(kTestFolder) / "documents", ".json", /*recursive=*/false)) {
    // A file that gives no text becomes an empty seed.
    seeds.push_back(util::ReadFile(file).value_or(""));
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  spdlog::set_level(spdlog::level::off);
  const std::string text(reinterpret_cast<const char*>(data), size);
  Read(text);

  // With exceptions turned off, text that is not JSON gives a discarded value. It has already been
  // read above as it is.
  const json document = json::parse(text, nullptr, false);
  if (document.is_discarded()) return 0;
  // The seed comes from the input, so running a saved input again does the same damage.
  std::mt19937 random(static_cast<std::uint32_t>(std::hash<std::string>()(text)));
  for (int round = 0; round < 20; ++round) {
    json damaged = document;
    // One to four faults pile up in the same copy.
    for (auto count = 1 + random() % 4; count > 0; --count) Damage(damaged, random);
    Read(damaged.dump(-1, ' ', false, json::error_handler_t::replace));
  }
  return 0;
}
