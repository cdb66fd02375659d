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

// Makes the last item a target: an asset of this type that is let go there is applied to the entity.
void ApplyDroppedAsset(world::World& world, world::Entity entity, asslib::AssetType type);

}  // namespace gui
