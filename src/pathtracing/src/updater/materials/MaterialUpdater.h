#pragma once

#include <unordered_map>
#include <unordered_set>

#include "updater/EntityMap.h"
#include "updater/materials/MaterialSnapshot.h"
#include "util/UUID.h"
#include "world/rendering/RenderData.h"

namespace engine {

struct MaterialUpdateResult {
  std::unordered_set<util::UUID> rebuilt_materials;
  // Meshes and objects must be given their shaders anew: there is one that they couldn't have had before.
  bool shader_created = false;
};

// Keeps one shader for every material, by the material's id. The shader of a material that is gone stays, in case that
// the material comes back, but without its textures: they can take gigabytes.
class MaterialUpdater {
 public:
  explicit MaterialUpdater(ccl::Scene& scene) : scene_(scene), shaders_(scene) {}

  // Rebuilds the shaders of materials that changed, or with `force` all of them.
  MaterialUpdateResult Update(const world::RenderData& render_data, bool force);

  const EntityMap<util::UUID, ccl::Shader>& GetShaders() const { return shaders_; }

 private:
  ccl::Scene& scene_;
  EntityMap<util::UUID, ccl::Shader> shaders_;
  std::unordered_map<util::UUID, MaterialSnapshot> snapshots_;  // what the shaders were built from
};

}  // namespace engine
