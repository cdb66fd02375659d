#pragma once

#include <memory>
#include <span>
#include <string>

#include "util/Path.h"
#include "util/UUID.h"
#include "world/Forward.h"

namespace imaging {
class AggregateImageCache;
}

namespace world {

// The material document: materials with the textures and the images that they are made of. Previews, the user's library
// and material packs exchange it.
struct MaterialSerializer {
  static std::string Serialize(const World& world, std::span<const util::UUID> ids);
  static std::string Serialize(const World& world);

  // Adds the entities of a document to the world. `folder` is that of the pack which the document came with: its images
  // are looked for there and nowhere else. Without one they stay where they are. False, with a line in the log and the
  // world as it was, when the text is no material.
  static bool Deserialize(const std::string& json, const util::Path& folder,
                          const std::shared_ptr<imaging::AggregateImageCache>& image_cache, World& world);
};

// A material with all that it is made of.
std::string SerializeMaterialToJson(const World& world, ConstEntity material_entity);

}  // namespace world
