/*
 * Holds the host's shadow settings in the world's context and keeps a directional light for its
 * sun. UpdateShadows only records, and UpdateShadowLight creates, turns or deletes the light
 * later. When shadows go off, the light's settings move to a FormerSketchUpSun entity, from which
 * the next light is made.
 */
#include "sky/SketchUpShadowsManager.h"

#include <spdlog/spdlog.h>

#include <utility>

#include "sky/SunLight.h"
#include "world/Find.h"
#include "world/sketchup/SketchUpLights.h"

namespace su {
namespace {

constexpr float kSunTemperatureK = 5800.0f;

void ForgetFormerSun(world::World& world) {
  for (const auto id : world.view<world::FormerSketchUpSun>()) world.DeleteEntity(world.GetEntity(id));
}

world::Light MakeNextSun(world::World& world) {
  const auto* former = world::FindNewest<world::FormerSketchUpSun>(world);
  // A copy, because the entity that holds the former light is deleted next.
  const world::Light light = former ? former->light : MakeSunLight("SketchUp Sun", kSunTemperatureK);
  ForgetFormerSun(world);
  return light;
}

}  // namespace

void KeepForNextSun(world::World& world, const world::Light& light) {
  // Leaves one former sun at most, the latest.
  ForgetFormerSun(world);
  world.CreateEntity(light.name).Emplace<world::FormerSketchUpSun>(light);
}

SketchUpShadowsManager::SketchUpShadowsManager(world::World& world) : world_(world) {
  world.ctx().emplace<world::SketchUpShadows>();
}

void SketchUpShadowsManager::UpdateShadows(const world::SketchUpShadows& shadows) {
  const cgmath::Vector3f& direction = shadows.sun_direction;
  spdlog::debug("Update SketchUp shadows: enabled={}, direction=({}, {}, {})", shadows.enabled, direction.x,
                direction.y, direction.z);
  // Remembers a switch-off even if shadows are on again before the next UpdateShadowLight. The
  // light is then deleted and made anew from its kept settings.
  was_switched_off_ |= GetShadows().enabled && !shadows.enabled;
  GetShadows() = shadows;
  is_sun_behind_ = true;
}

void SketchUpShadowsManager::Clear() {
  DeleteShadowLight();
  // Has to follow the deletion above, which itself leaves a former sun behind.
  ForgetFormerSun(world_);
  GetShadows() = {};
  is_sun_behind_ = was_switched_off_ = false;
}

void SketchUpShadowsManager::UpdateShadowLight() {
  is_sun_behind_ = false;
  if (std::exchange(was_switched_off_, false)) DeleteShadowLight();
  if (!GetShadows().enabled) return;

  const world::LightToWorld light_to_world = GetSunTransform(world::GetSunDirection(GetShadows()));
  const auto suns = world_.view<world::Light, world::SketchUpSun>();
  if (suns.empty()) {
    const world::Light light = MakeNextSun(world_);
    world::CreateLightEntity(world_, light.name, light, light_to_world.transform).Emplace<world::SketchUpSun>();
    return;
  }
  for (const auto id : suns) {
    const world::Entity sun = world_.GetEntity(id);
    // One that came from a document has no place yet.
    if (std::exchange(sun.GetOrEmplace<world::LightToWorld>(), light_to_world) != light_to_world) sun.MarkDirty();
  }
}

void SketchUpShadowsManager::DeleteShadowLight() {
  for (const auto& [id, light] : world_.view<world::Light, world::SketchUpSun>().each()) {
    KeepForNextSun(world_, light);
    world::DeleteLightEntity(world_, world_.GetEntity(id));
  }
}

world::SketchUpShadows& SketchUpShadowsManager::GetShadows() const {
  return world_.ctx().get<world::SketchUpShadows>();
}

}  // namespace su
