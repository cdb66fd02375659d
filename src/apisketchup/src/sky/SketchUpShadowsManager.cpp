#include "sky/SketchUpShadowsManager.h"

#include <spdlog/spdlog.h>

#include <utility>

#include "sky/SunLight.h"
#include "world/World.h"

namespace su {
namespace {

constexpr float kSunTemperatureK = 5800.0f;

}  // namespace

SketchUpShadowsManager::SketchUpShadowsManager(world::World& world) : world_(world) {
  world.ctx().emplace<world::SketchUpShadows>();
}

void SketchUpShadowsManager::UpdateShadows(const world::SketchUpShadows& shadows) {
  const cgmath::Vector3f& direction = shadows.sun_direction;
  spdlog::debug("Update SketchUp shadows: enabled={}, direction=({}, {}, {})", shadows.enabled, direction.x,
                direction.y, direction.z);
  was_switched_off_ |= GetShadows().enabled && !shadows.enabled;
  GetShadows() = shadows;
  is_sun_behind_ = true;
}

void SketchUpShadowsManager::Clear() {
  DeleteShadowLight();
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
    const world::Light light = MakeSunLight("SketchUp Sun", kSunTemperatureK);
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
  for (const auto id : world_.view<world::Light, world::SketchUpSun>()) {
    world::DeleteLightEntity(world_, world_.GetEntity(id));
  }
}

world::SketchUpShadows& SketchUpShadowsManager::GetShadows() const {
  return world_.ctx().get<world::SketchUpShadows>();
}

}  // namespace su
