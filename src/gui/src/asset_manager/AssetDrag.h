#pragma once

#include "assetlibrary/Asset.h"
#include "world/Forward.h"

// Assets that the user drags out of the asset manager.
namespace gui {

// Between BeginDragDropSource and its end.
void SetDraggedAsset(world::World& world, const asslib::AssetPtr& asset);

bool IsAssetDragged(asslib::AssetType type);

// Between BeginDragDropTarget and its end. Null until an asset of this type is let go there.
asslib::AssetPtr AcceptAssetDrop(const world::World& world, asslib::AssetType type);

}  // namespace gui
