#pragma once

#include <optional>
#include <string>
#include <vector>

#include "SketchUpAPI/sketchup.h"

// The model and its lists, each in the host's order.
namespace api {

// Nothing when no model is open.
std::optional<SUModelRef> GetActiveModel();

std::string GetModelName(SUModelRef model);

std::vector<SUComponentDefinitionRef> GetComponentDefinitions(SUModelRef model);
std::vector<SUComponentDefinitionRef> GetGroupDefinitions(SUModelRef model);
std::vector<SUMaterialRef> GetMaterials(SUModelRef model);
std::vector<SULayerRef> GetLayers(SUModelRef model);
std::vector<SULayerRef> GetTopLevelLayers(SUModelRef model);
// Those at the top level.
std::vector<SULayerFolderRef> GetLayerFolders(SUModelRef model);

// Where the extension's scripts keep their data in the model.
std::optional<SUAttributeDictionaryRef> GetLumentideAttributeDictionary(SUModelRef model);

}  // namespace api
