#pragma once

#include <optional>
#include <vector>

#include "SketchUpAPI/sketchup.h"
#include "world/sketchup/SketchUpLayers.h"

// Tags and their folders. Each has its own switch: what is drawn is for the synchronisation to work out.
namespace api {

bool IsLayerVisible(SULayerRef layer);

// Nothing at the top level.
std::optional<SULayerFolderRef> GetParentLayerFolder(SULayerRef layer);
std::optional<SULayerFolderRef> GetParentLayerFolder(SULayerFolderRef folder);

// What lies directly in a folder.
std::vector<SULayerRef> GetLayersInLayerFolder(SULayerFolderRef folder);
std::vector<SULayerFolderRef> GetLayerFoldersInLayerFolder(SULayerFolderRef folder);
// At any depth.
bool IsLayerInFolder(SULayerFolderRef folder, SULayerRef layer);

world::SketchUpLayer ConvertLayer(SULayerRef layer);
world::SketchUpLayerFolder ConvertLayerFolder(SULayerFolderRef folder);

}  // namespace api
