#pragma once

#include <memory>

#include "world/Forward.h"

namespace imaging {
class AggregateImageCache;
}

// The image cache that a world's context holds. The application puts it there at its start.
namespace world {

bool HasImageCache(const World& world);
std::shared_ptr<imaging::AggregateImageCache> GetImageCache(const World& world);
void SetImageCache(World& world, std::shared_ptr<imaging::AggregateImageCache> cache);

}  // namespace world
