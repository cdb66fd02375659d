#pragma once

#include <optional>

#include "assetlibrary/Asset.h"
#include "util/UUID.h"
#include "world/Forward.h"

namespace gui {

// Takes the assets that are dropped on the picture: an HDRI becomes the environment, a material replaces the one there.
class AssetDropTarget {
 public:
  // Inside the viewport's window.
  void Draw(world::World& world);

  // A dropped material waits for the pick that finds its place. Called in each frame, before any panel is drawn.
  void FinishDrop(world::World& world);

 private:
  asslib::AssetPtr dropped_material_;
  std::optional<util::UUID> selected_before_;
};

}  // namespace gui
