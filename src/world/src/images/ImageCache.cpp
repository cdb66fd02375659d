/*
 * Keeps the shared image cache in the context of the world, where its pointer type is the key, so
 * a world has at most one.
 */
#include "world/images/ImageCache.h"

#include <utility>

#include "imaging/ImageCache.h"
#include "world/World.h"

namespace world {

using ImageCachePtr = std::shared_ptr<imaging::AggregateImageCache>;

bool HasImageCache(const World& world) { return world.ctx().contains<ImageCachePtr>(); }

// Needs a cache set before; `HasImageCache` tells.
ImageCachePtr GetImageCache(const World& world) { return world.ctx().get<ImageCachePtr>(); }

void SetImageCache(World& world, ImageCachePtr cache) { world.ctx().insert_or_assign(std::move(cache)); }

}  // namespace world
