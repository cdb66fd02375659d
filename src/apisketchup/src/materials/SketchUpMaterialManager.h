#pragma once

#include <optional>
#include <vector>

#include "world/World.h"
#include "world/sketchup/SketchUpMaterial.h"
#include "world/sketchup/SketchUpMesh.h"

namespace su {

// Keeps one render material for each material of the host, and the map between them. From the end of the frame in which
// it appears, the render material is the user's: of the host's later changes only new pixels reach it, until the user
// asks for a reload.
class SketchUpMaterialManager {
 public:
  explicit SketchUpMaterialManager(world::World& world);

  void AddMaterial(const world::SketchUpMaterial& material);
  // True when its picture has another size now.
  bool UpdateMaterial(const world::SketchUpMaterial& material);
  void DeleteMaterial(world::SketchUpMaterialId id);
  void SelectMaterial(world::SketchUpMaterialId id);
  // Makes those that are new, and those anew that carry `world::ReloadSketchUpMaterial`. Deletes what the deleted ones
  // have left behind.
  void Update();
  // Deletes every material, but not their textures.
  void Clear();

 private:
  std::optional<world::Entity> FindMaterial(world::SketchUpMaterialId id) const;
  void RefreshImages(world::Entity entity, const world::SketchUpMaterial& material);
  void KeepForUndo(world::Entity entity);
  bool Restore(world::Entity entity);
  void DeleteAbandoned();

  world::World& world_;
  world::SketchUpMaterialMap& materials_;
  world::World deleted_;               // undo may bring them back; their images have no pixels
  std::vector<util::UUID> abandoned_;  // their textures and images, which others may use as well
};

}  // namespace su
