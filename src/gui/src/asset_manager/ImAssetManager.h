#pragma once

#include <optional>

#include "assetlibrary/Asset.h"
#include "world/Forward.h"

namespace gui {

// The "Asset Manager" window: the library's HDRIs and materials, with filters and favourites. What it changes in the
// library goes out as requests.
class ImAssetManager {
 public:
  // Once the library is there.
  void ShowTab(asslib::AssetType type) { requested_tab_ = type; }

  // The caller sets the place and size of the window.
  void Draw(world::World& world, int window_flags);

 private:
  void DrawTabs(world::World& world);

  std::optional<asslib::AssetType> requested_tab_;
  bool has_opened_ = false;  // on one of its tabs
};

}  // namespace gui
