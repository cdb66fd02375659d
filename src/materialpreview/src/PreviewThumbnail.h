#pragma once

#include <string_view>

#include "materialpreview/PreviewRender.h"

namespace materialpreview {

// Makes a preview the entity's thumbnail, which the ImTextureCache knows by the UUID and the suffix. Does nothing in a
// run without panels.
void SetPreviewThumbnail(world::World& world, world::Entity entity, std::string_view suffix, const PreviewImage& image);

}  // namespace materialpreview
