#pragma once

#include <memory>

#include "importers/Importer.h"

namespace imaging {
class AggregateImageCache;
}

namespace importer {

// Reads the formats that Assimp knows. Besides the geometry with its materials and lights, the world gets a camera, a
// sky, a render method and a tone mapping, so that there is something to see at once.
class AssimpImporter : public Importer {
 public:
  // Textures that a scene file carries inside are written to the folder, to be loaded like any other image.
  AssimpImporter(std::shared_ptr<imaging::AggregateImageCache> image_cache, util::Path embedded_texture_dir);

  bool LoadFromFile(const util::Path& path, world::World& world) const override;

 private:
  std::shared_ptr<imaging::AggregateImageCache> image_cache_;
  util::Path embedded_texture_dir_;
};

}  // namespace importer
