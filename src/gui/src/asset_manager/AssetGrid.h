#pragma once

#include "assetlibrary/Asset.h"
#include "world/Forward.h"

namespace gui {

// Fills the rest of the window with thumbnails, which are selected, starred and dragged. Only those in sight are
// fetched.
void DrawAssetGrid(world::World& world, asslib::AssetType type, const asslib::AssetSet& assets);

// Those of the selected materials that the last frame's grid had, also below its edge: not what a filter hides.
asslib::AssetSet GetSelectionInGrid(const world::World& world);

}  // namespace gui
