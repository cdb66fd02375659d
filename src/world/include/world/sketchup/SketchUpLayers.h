#pragma once

#include <optional>
#include <string>
#include <unordered_set>

#include "util/UUID.h"
#include "world/Forward.h"
#include "world/sketchup/SketchUpIds.h"

// The layers of the host's model, which the host calls tags, and the folders that hold them. `visible` is their own
// switch, `effective_visible` also counts the folders around them.
namespace world {

struct SketchUpLayer {
  SketchUpLayerId id;
  std::string name;
  bool visible = true;
  std::optional<SketchUpLayerFolderId> parent_folder_id;
  bool effective_visible = false;
};

struct SketchUpLayerFolder {
  SketchUpLayerFolderId id;
  std::string name;
  bool visible = true;
  std::optional<SketchUpLayerFolderId> parent_folder_id;
  std::unordered_set<SketchUpLayerId> layers;         // directly inside
  std::unordered_set<SketchUpLayerFolderId> folders;  // directly inside
  std::unordered_set<util::UUID> layer_uuids;         // their entities
  std::unordered_set<util::UUID> folder_uuids;        // their entities
  bool effective_visible = false;
};

// Tags of the layers and folders that lie in no folder.
struct SketchUpRootLayer {};
struct SketchUpRootLayerFolder {};

// Tag of a layer whose `effective_visible` the geometry has yet to follow.
struct SketchUpLayerVisibilityChanged {};

// Context value: the layer that the host puts new things on.
struct SketchUpActiveLayer {
  std::string name;
  SketchUpLayerId id;
  util::UUID uuid{0};
};

Entity CreateLayerEntity(World& world, const SketchUpLayer& layer);
Entity CreateLayerFolderEntity(World& world, const SketchUpLayerFolder& folder);

}  // namespace world
