#pragma once

#include "util/Path.h"
#include "world/systems/ISystem.h"

namespace gui {

// Reads image files in the background for the textures and images that ask for one (world::ImageLoadRequest,
// world::ReloadImageTexture).
class ImageLoadingSystem final : public ISystem {
 public:
  void OnInit(world::World&) override {}
  void OnUpdate(world::World& world) override;
  void OnDestroy(world::World&) override {}
};

// Lets every image whose file is missing read another one. False, and nothing happens, when no image misses that file
// or there is no such replacement.
bool QueueMissingImageFileReplacement(world::World& world, const util::Path& missing, const util::Path& replacement);

}  // namespace gui
