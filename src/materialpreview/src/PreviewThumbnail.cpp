/*
 * Turns a finished picture into a texture and hangs it on an entity, which keeps its former
 * thumbnail if no texture comes back.
 */
#include "PreviewThumbnail.h"

#include <fmt/format.h>

#include "thumbnails/ImTextureCache.h"
#include "thumbnails/Thumbnail.h"
#include "world/World.h"

namespace materialpreview {

void SetPreviewThumbnail(world::World& world, world::Entity entity, std::string_view suffix,
                         const PreviewImage& image) {
  auto* textures = world.ctx().find<thumbnails::ImTextureCache>();
  if (!textures) return;
  // The image is dereferenced, so callers must not pass null.
  if (auto texture = textures->AddFromImage(fmt::format("{}{}", entity.Get<util::UUID>(), suffix), *image)) {
    entity.GetOrEmplace<thumbnails::Thumbnail>().texture = std::move(texture);
  }
}

}  // namespace materialpreview
