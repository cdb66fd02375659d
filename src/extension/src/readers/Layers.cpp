/*
 * Reads layers and layer folders, and follows the links between them in both directions. The two
 * converters store the parent's id through GetParentId, and a folder also gets the ids of its
 * direct children. Visibility is read from the item alone, without looking at the folders above
 * it.
 */
#include "readers/Layers.h"

#include "logging/Check.h"
#include "readers/Entities.h"

namespace api {
namespace {

// The error for no data means the top level. Other failures reach CHECK, with the name in `call`
// so that the message tells which getter failed.
template <class Ref>
std::optional<SULayerFolderRef> GetParent(SUResult (*getter)(Ref, SULayerFolderRef*), const char* call, Ref child) {
  SULayerFolderRef parent{};
  const SUResult result = getter(child, &parent);
  if (result == SU_ERROR_NO_DATA) return std::nullopt;
  CHECK(result == SU_ERROR_NONE, "{} failed: {}", call, SUResultToString(result));
  return SUIsValid(parent) ? std::optional(parent) : std::nullopt;
}

// The argument's type picks the overload, so one template serves both layers and folders.
std::optional<world::SketchUpLayerFolderId> GetParentId(auto child) {
  const auto parent = GetParentLayerFolder(child);
  return parent ? std::optional(GetId(*parent)) : std::nullopt;
}

}  // namespace

bool IsLayerVisible(SULayerRef layer) { return Get(SULayerGetVisibility, layer); }

std::optional<SULayerFolderRef> GetParentLayerFolder(SULayerRef layer) {
  return GetParent(SULayerGetParentLayerFolder, "SULayerGetParentLayerFolder", layer);
}

std::optional<SULayerFolderRef> GetParentLayerFolder(SULayerFolderRef folder) {
  return GetParent(SULayerFolderGetParentLayerFolder, "SULayerFolderGetParentLayerFolder", folder);
}

std::vector<SULayerRef> GetLayersInLayerFolder(SULayerFolderRef folder) {
  return GetList(SULayerFolderGetNumLayers, SULayerFolderGetLayers, folder);
}

std::vector<SULayerFolderRef> GetLayerFoldersInLayerFolder(SULayerFolderRef folder) {
  return GetList(SULayerFolderGetNumLayerFolders, SULayerFolderGetLayerFolders, folder);
}

bool IsLayerInFolder(SULayerFolderRef folder, SULayerRef layer) {
  // Climbs from the layer until a parent is the wanted folder or none is left. For a layer in C,
  // with C in B and B in A, asking for A passes C and B first. A failed call ends the climb with
  // false.
  auto parent = TryGet(SULayerGetParentLayerFolder, layer);
  while (parent && parent->ptr != folder.ptr) parent = TryGet(SULayerFolderGetParentLayerFolder, *parent);
  return parent.has_value();
}

world::SketchUpLayer ConvertLayer(SULayerRef layer) {
  return {.id = GetId(layer),
          .name = GetTextOrEmpty(SULayerGetName, layer),
          .visible = IsLayerVisible(layer),
          .parent_folder_id = GetParentId(layer)};
}

world::SketchUpLayerFolder ConvertLayerFolder(SULayerFolderRef folder) {
  world::SketchUpLayerFolder result{.id = GetId(folder),
                                    .name = GetTextOrEmpty(SULayerFolderGetName, folder),
                                    .visible = Get(SULayerFolderGetVisibility, folder),
                                    .parent_folder_id = GetParentId(folder)};
  for (const SULayerRef layer : GetLayersInLayerFolder(folder)) result.layers.insert(GetId(layer));
  for (const SULayerFolderRef child : GetLayerFoldersInLayerFolder(folder)) result.folders.insert(GetId(child));
  return result;
}

}  // namespace api
