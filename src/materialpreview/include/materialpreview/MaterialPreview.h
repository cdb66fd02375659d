#pragma once

#include <stop_token>
#include <string>

#include "materialpreview/PreviewRender.h"
#include "util/UUID.h"

namespace materialpreview {

inline constexpr cgmath::Size<int> kMaterialPreviewSize{328, 328};

// With a cache that holds the pictures of this material alone. The one of the user's world can't tell apart those of
// two materials from SketchUp whose files had the same name.
PreviewRenderOptions MakeMaterialPreviewOptions(const world::World& world, world::ConstEntity material, int samples);

struct MaterialPreview {
  PreviewImage image;
  std::string error;  // why there is no image, as the log says it
};

// Renders a material of a document of world::MaterialSerializer on the calling thread: water as a lake, what emits
// light in a dim room, all else as a sphere in a studio. Its images are taken from the cache, never from the disk.
MaterialPreview RenderMaterialPreviewBlocking(const std::string& document, util::UUID material_id,
                                              const PreviewRenderOptions& options, std::stop_token stop);

}  // namespace materialpreview
