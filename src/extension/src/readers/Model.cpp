/*
 * Reads the model's name, lists and data dictionary through the shared call helpers. The lists
 * differ in what a failed fetch does: definitions and dictionaries fall back to what was
 * delivered, while materials, layers and folders end the process. A failed count ends it in all
 * cases.
 */
#include "readers/Model.h"

#include "readers/HostCall.h"

namespace api {

std::optional<SUModelRef> GetActiveModel() {
  SUModelRef model{};
  // The result is not needed: without a model the reference stays null, and that is tested.
  SUApplicationGetActiveModel(&model);
  return SUIsValid(model) ? std::optional(model) : std::nullopt;
}

std::string GetModelName(SUModelRef model) { return GetTextOrEmpty(SUModelGetName, model); }

std::vector<SUComponentDefinitionRef> GetComponentDefinitions(SUModelRef model) {
  return GetList(SUModelGetNumComponentDefinitions, SUModelGetComponentDefinitions, model, OnFailure::kFallBack);
}

std::vector<SUComponentDefinitionRef> GetGroupDefinitions(SUModelRef model) {
  return GetList(SUModelGetNumGroupDefinitions, SUModelGetGroupDefinitions, model, OnFailure::kFallBack);
}

std::vector<SUMaterialRef> GetMaterials(SUModelRef model) {
  return GetList(SUModelGetNumMaterials, SUModelGetMaterials, model);
}

std::vector<SULayerRef> GetLayers(SUModelRef model) { return GetList(SUModelGetNumLayers, SUModelGetLayers, model); }

std::vector<SULayerRef> GetTopLevelLayers(SUModelRef model) {
  return GetList(SUModelGetNumTopLevelLayers, SUModelGetTopLevelLayers, model);
}

std::vector<SULayerFolderRef> GetLayerFolders(SUModelRef model) {
  return GetList(SUModelGetNumLayerFolders, SUModelGetLayerFolders, model);
}

std::optional<SUAttributeDictionaryRef> GetLumentideAttributeDictionary(SUModelRef model) {
  for (const SUAttributeDictionaryRef dictionary :
       GetList(SUModelGetNumAttributeDictionaries, SUModelGetAttributeDictionaries, model, OnFailure::kFallBack)) {
    // The first dictionary with this exact name wins. A name that can't be read ends the process,
    // unlike a list that can't.
    if (GetText(SUAttributeDictionaryGetName, dictionary) == "Lumentide_Data") return dictionary;
  }
  return std::nullopt;
}

}  // namespace api
