#include "geometry/InstanceLights.h"

#include <utility>

#include "world/World.h"

namespace su {
namespace {

using PersistentId = world::SketchUpPersistentInstanceId;

// The side of the square that an area light's definition draws.
constexpr float kAreaLightMetres = 0.5f;

// Component: the kind of the host's light component. The user may have given the light another.
struct HostLightType {
  world::LightType type;
};

std::string GetName(const world::SketchUpInstanceOrGroup& instance) {
  return instance.name.empty() ? fmt::format("Light-{}", instance.light->persistent_id) : instance.name;
}

// All light components point along their z axis, but a directional light shines against its own.
cgmath::Affine3d GetLightToWorld(world::LightType type, const cgmath::Affine3d& to_world) {
  return type == world::LightType::kDirectional ? to_world * cgmath::Scaling({1, 1, -1}) : to_world;
}

}  // namespace

bool IsLightInstance(const world::SketchUpInstanceOrGroup& instance) {
  return instance.light && !instance.id.IsGroup();
}

world::Entity InstanceLights::Create(const world::SketchUpInstanceOrGroup& instance, const cgmath::Affine3d& to_world,
                                     bool visible) {
  const Settings settings = FindSettings(*instance.light);
  const world::Entity light = world::CreateLightEntity(world_, GetName(instance), settings.light, to_world);
  light.Emplace<HostLightType>(settings.host_type);
  light.Emplace<world::SketchUpComponentInstanceId>(instance.id.Value());
  light.Emplace<PersistentId>(instance.light->persistent_id);
  Update(light, instance, to_world, visible);
  return light;
}

void InstanceLights::Update(world::Entity entity, const world::SketchUpInstanceOrGroup& instance,
                            const cgmath::Affine3d& to_world, bool visible) const {
  const world::LightType type = instance.light->type;
  world::Light light = entity.Get<world::Light>();
  // The instance was swapped for another kind of light.
  if (std::exchange(entity.Get<HostLightType>().type, type) != type) light.ChangeType(type);
  light.enabled = visible;
  light.name = GetName(instance);
  if (auto* area = std::get_if<world::AreaLight>(&light.data); area && type == world::LightType::kArea) {
    area->size = {kAreaLightMetres * Length(Column(to_world.m, 0)), kAreaLightMetres * Length(Column(to_world.m, 1))};
  }
  const world::LightToWorld light_to_world{GetLightToWorld(type, to_world)};
  if (light == entity.Get<world::Light>() && light_to_world == entity.Get<world::LightToWorld>()) return;

  entity.Get<world::EntityName>().name = light.name;
  entity.Get<world::Light>() = std::move(light);
  entity.Get<world::LightToWorld>() = light_to_world;
  entity.MarkDirty();
}

void InstanceLights::Delete(world::Entity light) {
  deleted_.insert_or_assign(light.Get<PersistentId>(), GetSettings(light));
  world::DeleteLightEntity(world_, light);
}

void InstanceLights::Clear() {
  living_.reset();
  deleted_.clear();
}

InstanceLights::Settings InstanceLights::GetSettings(world::Entity light) {
  return {light.Get<world::Light>(), light.Get<HostLightType>().type};
}

InstanceLights::Settings InstanceLights::FindSettings(const world::SketchUpInstanceLight& instance_light) {
  if (!living_) {
    living_.emplace();
    for (const auto id : world_.view<HostLightType>())
      living_->emplace(world_.get<PersistentId>(id), world_.GetEntity(id));
  }

  if (const PersistentId id(instance_light.persistent_id); id.IsValid()) {
    if (const auto twin = living_->find(id); twin != living_->end() && twin->second.IsValid()) {
      return GetSettings(twin->second);
    }
    if (const auto former = deleted_.find(id); former != deleted_.end()) return former->second;
  }
  Settings defaults{{}, instance_light.type};
  defaults.light.ChangeType(instance_light.type);
  return defaults;
}

}  // namespace su
