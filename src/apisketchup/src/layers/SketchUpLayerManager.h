#pragma once

#include <optional>
#include <unordered_map>

#include "world/Entity.h"
#include "world/sketchup/SketchUpLayers.h"

namespace su {

// Mirrors the host's tags and their folders. The edits only note each one's switch and parent; the folders' lists and
// what is visible through them follow from that in `UpdateVisibility`.
class SketchUpLayerManager {
 public:
  explicit SketchUpLayerManager(world::World& world) : world_(world) {}

  void ActiveLayerChanged(world::SketchUpLayerId id);
  void AddLayer(const world::SketchUpLayer& layer);
  void UpdateLayer(const world::SketchUpLayer& layer);
  void RemoveLayer(world::SketchUpLayerId id);
  void AddLayerFolder(const world::SketchUpLayerFolder& folder);
  void UpdateLayerFolder(const world::SketchUpLayerFolder& folder);
  void RemoveLayerFolder(world::SketchUpLayerFolderId id);
  void Clear();

  // Returns what the tags that changed since the last call now show. A removed one hides nothing.
  std::unordered_map<world::SketchUpLayerId, bool> UpdateVisibility();

 private:
  using ParentId = std::optional<world::SketchUpLayerFolderId>;

  world::SketchUpLayerFolder* FindFolder(ParentId id) const;
  ParentId GetKnownParent(const world::SketchUpLayer& layer) const;
  void StoreFolder(world::Entity entity, const world::SketchUpLayerFolder& folder);
  bool IsVisibleInside(ParentId id) const;
  void Relink();

  world::World& world_;
  std::unordered_map<world::SketchUpLayerId, world::Entity> layers_;
  std::unordered_map<world::SketchUpLayerFolderId, world::Entity> folders_;

  bool needs_relinking_ = false;
  std::unordered_map<world::SketchUpLayerId, bool> changed_;
};

}  // namespace su
