#pragma once

#include <memory>

#include "world/Forward.h"

namespace imaging {
class AggregateImageCache;
}

namespace world {

// Reads the pixels of every image that has none, several at a time, and returns when all are done. The log names the
// images that can't be read. The world must not change meanwhile.
void LoadImages(World& world, const std::shared_ptr<imaging::AggregateImageCache>& image_cache);

}  // namespace world
