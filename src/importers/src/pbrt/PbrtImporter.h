#pragma once

#include <memory>

#include "importers/Importer.h"

namespace imaging {
class AggregateImageCache;
}

namespace importer {

// Reads scenes in the pbrt format. Coordinates and units are taken as they stand.
class PbrtImporter : public Importer {
 public:
  explicit PbrtImporter(std::shared_ptr<imaging::AggregateImageCache> image_cache)
      : image_cache_(std::move(image_cache)) {}

  bool LoadFromFile(const util::Path& path, world::World& world) const override;

 private:
  std::shared_ptr<imaging::AggregateImageCache> image_cache_;
};

}  // namespace importer
