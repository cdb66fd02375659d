/*
 * Adds an image entity whose pixels are still missing: its source and an ImageLoadRequest both
 * carry the path, and only the id goes back.
 */
#include "command_line/OverrideEntities.h"

#include "world/images/ImageData.h"
#include "world/images/ImageLoadRequest.h"

namespace application {

util::UUID CreateOverrideImage(world::World& world, const std::string& path) {
  const world::Entity image =
      world::CreateImageEntity(world, {.image = {}, .source = world::DiskImageRef{path, path}, .dimensions_mm = {}});
  image.Emplace<world::ImageLoadRequest>(path);
  image.MarkDirty();
  return image.Get<util::UUID>();
}

}  // namespace application
