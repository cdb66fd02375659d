#pragma once

#include "assetlibrary/Asset.h"
#include "world/Forward.h"

namespace gui {

// Asks, with their names, before the user's own materials are deleted from the disk.
void AskToDeleteMaterials(world::World& world, const asslib::AssetSet& materials);

// The dialog, in each frame.
void DrawDeletionQuestion(world::World& world);

}  // namespace gui
