#pragma once

#include <optional>

#include "world/Entity.h"
#include "world/sketchup/SketchUpMaterial.h"
#include "world/sketchup/SketchUpMesh.h"

namespace su {

// Keeps one render material for each material of the host, and the map between them. The render material is the
// user's: of the host's later changes only new pixels reach it, until the user asks for a reload.
class SketchUpMaterialManager {
 public:
  explicit SketchUpMaterialManager(world::World& world);

  void AddMaterial(const world::SketchUpMaterial& material);
  // True when its picture has another size now.
  bool UpdateMaterial(const world::SketchUpMaterial& material);
  void DeleteMaterial(world::SketchUpMaterialId id);
  void SelectMaterial(world::SketchUpMaterialId id);
  // Makes those anew that carry `world::ReloadSketchUpMaterial`.
  void ReloadMaterials();
  // Deletes every material, but not their textures.
  void Clear();

 private:
  std::optional<world::Entity> FindMaterial(world::SketchUpMaterialId id) const;
  void RefreshImages(world::Entity entity, const world::SketchUpMaterial& material);

  world::World& world_;
  world::SketchUpMaterialMap& materials_;
};

}  // namespace su
