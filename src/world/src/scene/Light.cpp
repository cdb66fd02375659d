/*
 * Creates, retypes and deletes light entities. Deletions go through DeleteLightEntity, which also
 * leaves a LightDeleted marker in the context.
 */
#include "world/scene/Light.h"

#include "world/World.h"

namespace world {

void Light::ChangeType(LightType new_type) {
  // The type tag and the variant must change together. Earlier settings are lost, even if the type
  // stays the same.
  type = new_type;
  switch (new_type) {
    case LightType::kArea:
      data = AreaLight{};
      break;
    case LightType::kDirectional:
      data = DirectionalLight{};
      break;
    case LightType::kPoint:
      data = PointLight{};
      break;
    case LightType::kSpot:
      data = SpotLight{};
      break;
  }
}

Entity CreateLightEntity(World& world, const std::string& name, const Light& light,
                         const cgmath::Affine3d& light_to_world) {
  Entity entity = world.CreateEntity(name);
  entity.Emplace<Light>(light);
  entity.Emplace<LightToWorld>(light_to_world);
  return entity;
}

void DeleteLightEntity(World& world, Entity light) {
  world.DeleteEntity(light);
  world.ctx().emplace<LightDeleted>();
}

void DeleteSketchUpLinkedSun(World& world) {
  // Requires both components, so lights that aren't linked to the environment stay.
  for (const auto id : world.view<Light, SketchUpEnvironmentLinkedSun>()) DeleteLightEntity(world, world.GetEntity(id));
}

}  // namespace world
