#pragma once

#include <memory>

#include "documents/legacy/FilePathResolver.h"
#include "world/Forward.h"

namespace world {

// What all steps in the conversion of one old document share.
struct LegacyConversion {
  World& world;
  std::shared_ptr<imaging::AggregateImageCache> image_cache;
  FilePathResolver files;
  int texture_count = 0;  // made so far
  int texture_depth = 0;  // of the one that is being made
};

}  // namespace world
