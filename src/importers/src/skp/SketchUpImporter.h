#pragma once

#include <memory>

#include "importers/Importer.h"

namespace imaging {
class AggregateImageCache;
}

namespace importer {

// Reads SketchUp files. A model takes the same way into the world as one that is open in the host: as messages to a
// su::SketchUpSystem, which lives for this one import.
class SketchUpImporter : public Importer {
 public:
  explicit SketchUpImporter(std::shared_ptr<imaging::AggregateImageCache> image_cache)
      : image_cache_(std::move(image_cache)) {}

  bool LoadFromFile(const util::Path& path, world::World& world) const override;

 private:
  std::shared_ptr<imaging::AggregateImageCache> image_cache_;
};

}  // namespace importer
