#include "geometry/InstanceLights.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <tuple>
#include <utility>

#include "world/World.h"
#include "world/sketchup/SketchUpLights.h"

namespace su {
namespace {

using PersistentId = world::SketchUpPersistentInstanceId;

// The side of the square that an area light's definition draws.
constexpr float kAreaLightMetres = 0.5f;

// The host multiplies transforms out, so those of two lights in one place may differ a little.
constexpr float kPlaceToleranceMetres = 0.001f;

// Component: what the host says about the light. The user may have given it another kind.
struct HostLight {
  world::LightType type;
  std::string name;
  bool visible = true;
};

std::string GetName(const world::SketchUpInstanceOrGroup& instance) {
  return instance.name.empty() ? fmt::format("Light-{}", instance.light->persistent_id) : instance.name;
}

// All light components point along their z axis, but a directional light shines against its own.
cgmath::Affine3d GetLightToWorld(world::LightType type, const cgmath::Affine3d& to_world) {
  return type == world::LightType::kDirectional ? to_world * cgmath::Scaling({1, 1, -1}) : to_world;
}

// It shines when the user has it on and the host shows it.
void SwitchLight(world::Entity entity, world::Light& light, bool is_on) {
  const bool visible = entity.Get<HostLight>().visible;
  light.enabled = is_on && visible;
  if (is_on && !visible) {
    entity.GetOrEmplace<world::HiddenByHost>();
  } else {
    entity.Remove<world::HiddenByHost>();
  }
}

// What a copied light has in common with its original: kind, name, direction and size.
using Look = std::tuple<world::LightType, std::string, std::array<long, 9>>;

Look GetLook(world::Entity light) {
  const HostLight& host = light.Get<HostLight>();
  const cgmath::Matrix3x3& axes = light.Get<world::LightToWorld>().transform.m;
  std::array<long, 9> rounded{};
  for (int i = 0; i < 9; ++i) {
    rounded[static_cast<std::size_t>(i)] = std::lround(axes(i / 3, i % 3) / kPlaceToleranceMetres);
  }
  return {host.type, host.name, rounded};
}

}  // namespace

bool IsLightInstance(const world::SketchUpInstanceOrGroup& instance) {
  return instance.light && !instance.id.IsGroup();
}

bool IsSwitchedOn(world::ConstEntity light) {
  return light.Get<world::Light>().enabled || light.Has<world::HiddenByHost>();
}

void TakeSettings(world::Entity entity, world::Light settings, bool is_on) {
  auto& light = entity.Get<world::Light>();
  settings.name = light.name;
  auto* area = std::get_if<world::AreaLight>(&settings.data);
  const auto* placed_area = std::get_if<world::AreaLight>(&light.data);
  if (area && placed_area) area->size = placed_area->size;
  SwitchLight(entity, settings, is_on);
  light = std::move(settings);
  entity.MarkDirty();
}

world::Entity InstanceLights::Create(const world::SketchUpInstanceOrGroup& instance, const cgmath::Affine3d& to_world,
                                     bool visible) {
  const PersistentId id(instance.light->persistent_id);
  const auto known = FindSettings(id);
  Settings settings = known.value_or(Settings{{}, true, instance.light->type});
  if (!known) settings.light.ChangeType(instance.light->type);

  const world::Entity light = world::CreateLightEntity(world_, GetName(instance), settings.light, to_world);
  light.Emplace<HostLight>(settings.host_type, instance.name, visible);
  light.Emplace<world::SketchUpComponentInstanceId>(instance.id.Value());
  light.Emplace<PersistentId>(id);
  if (!known) light.Emplace<NewLight>();
  SwitchLight(light, light.Get<world::Light>(), settings.is_on);
  Update(light, instance, to_world, visible);
  return light;
}

void InstanceLights::Update(world::Entity entity, const world::SketchUpInstanceOrGroup& instance,
                            const cgmath::Affine3d& to_world, bool visible) const {
  const world::LightType type = instance.light->type;
  world::Light light = entity.Get<world::Light>();
  // The instance was swapped for another kind of light.
  if (std::exchange(entity.Get<HostLight>(), {type, instance.name, visible}).type != type) light.ChangeType(type);
  SwitchLight(entity, light, IsSwitchedOn(entity));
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
  const Settings settings = GetSettings(light);
  const cgmath::Affine3d& place = light.Get<world::LightToWorld>().transform;
  gone_.emplace(place.t.x, Gone{place, settings});
  deleted_.insert_or_assign(light.Get<PersistentId>(), settings);
  world::DeleteLightEntity(world_, light);
}

void InstanceLights::SettleNewLights() {
  living_.reset();  // others may edit lights until the next one is made
  const auto view = world_.view<NewLight>();
  if (view.empty()) return gone_.clear();
  std::vector<world::Entity> new_lights;
  for (const auto id : view) new_lights.push_back(world_.GetEntity(id));

  // The copies of a light share its id, and not each of them stands where one went.
  std::unordered_map<PersistentId, Settings> successors;
  for (const world::Entity light : new_lights) {
    if (const Gone* former = FindGone(light)) successors.insert_or_assign(light.Get<PersistentId>(), former->settings);
  }
  std::map<Look, world::Entity> originals;
  for (const auto id : world_.view<HostLight>()) {
    const world::Entity light = world_.GetEntity(id);
    if (!light.Has<NewLight>()) originals.emplace(GetLook(light), light);
  }

  for (const world::Entity light : new_lights) {
    if (const auto found = successors.find(light.Get<PersistentId>()); found != successors.end()) {
      TakeSettings(light, found->second.light, found->second.is_on);
    } else if (const auto original = originals.find(GetLook(light)); original != originals.end()) {
      TakeSettings(light, original->second.Get<world::Light>(), IsSwitchedOn(original->second));
    }
  }
  gone_.clear();
  world_.clear<NewLight>();
}

void InstanceLights::Clear() {
  living_.reset();
  deleted_.clear();
  gone_.clear();
}

InstanceLights::Settings InstanceLights::GetSettings(world::Entity light) {
  return {light.Get<world::Light>(), IsSwitchedOn(light), light.Get<HostLight>().type};
}

std::optional<InstanceLights::Settings> InstanceLights::FindSettings(PersistentId id) {
  if (!id.IsValid()) return std::nullopt;
  if (!living_) {
    living_.emplace();
    for (const auto entity : world_.view<HostLight>())
      living_->emplace(world_.get<PersistentId>(entity), world_.GetEntity(entity));
  }
  if (const auto twin = living_->find(id); twin != living_->end() && twin->second.IsValid()) {
    return GetSettings(twin->second);
  }
  const auto former = deleted_.find(id);
  return former == deleted_.end() ? std::nullopt : std::optional(former->second);
}

// Of several lights that went from one place, the one that pointed the same way.
const InstanceLights::Gone* InstanceLights::FindGone(world::Entity light) const {
  const cgmath::Affine3d& place = light.Get<world::LightToWorld>().transform;
  const auto turn = [&](const Gone& gone) { return Length(Column(gone.place.m, 2) - Column(place.m, 2)); };
  const Gone* best = nullptr;
  const auto end = gone_.upper_bound(place.t.x + kPlaceToleranceMetres);
  for (auto gone = gone_.lower_bound(place.t.x - kPlaceToleranceMetres); gone != end; ++gone) {
    const auto& [former_place, settings] = gone->second;
    const bool fits =
        settings.host_type == light.Get<HostLight>().type && Length(former_place.t - place.t) < kPlaceToleranceMetres;
    if (fits && (!best || turn(gone->second) < turn(*best))) best = &gone->second;
  }
  return best;
}

}  // namespace su
