#pragma once

#include "updater/EntityMap.h"
#include "util/UUID.h"
#include "world/rendering/RenderData.h"

namespace engine {

// Keeps one light of the renderer, and the object that places it, for every light that is switched on.
class LightUpdater {
 public:
  explicit LightUpdater(ccl::Scene& scene);

  void Update(const world::RenderData::Table<world::LightRenderData>& lights);

 private:
  ccl::Shader* UpdateIesLightShader(util::UUID id, const world::IesProfile& profile);
  // Null, with a message, for an IES light without a profile.
  ccl::Shader* ChooseShader(util::UUID id, const world::Light& light);

  ccl::Scene& scene_;
  ccl::Shader* const light_shader_;  // of all lights without a profile; strength and colour are set on the light
  EntityMap<util::UUID, ccl::Light> lights_;
  EntityMap<util::UUID, ccl::Object> objects_;
  EntityMap<util::UUID, ccl::Shader> ies_shaders_;
};

}  // namespace engine
