#pragma once

#include <unordered_set>

#include "imaging/ImageLoader.h"
#include "updater/EntityMap.h"
#include "util/UUID.h"
#include "world/RenderData.h"

namespace engine {

struct MaterialUpdateResult {
  std::unordered_set<util::UUID> rebuilt_materials;
  // Meshes and objects must be given their shaders anew: there is one that they couldn't have had before.
  bool shader_created = false;
};

// Keeps one shader for every material, by the material's id.
class MaterialUpdater {
 public:
  MaterialUpdater(ccl::Scene& scene, imaging::ImageLoader image_loader);

  // Rebuilds the shaders of materials that changed, or with `force` all of them.
  MaterialUpdateResult Update(const world::RenderData& render_data, bool force);

  const EntityMap<util::UUID, ccl::Shader>& GetShaders() const { return shaders_; }

 private:
  ccl::Scene& scene_;
  imaging::ImageLoader image_loader_;
  EntityMap<util::UUID, ccl::Shader> shaders_;
};

}  // namespace engine
