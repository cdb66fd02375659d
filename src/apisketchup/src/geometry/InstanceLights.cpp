#include "geometry/InstanceLights.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <tuple>
#include <unordered_set>
#include <utility>
#include <vector>

#include "world/World.h"
#include "world/scene/LightSelection.h"

namespace su {
namespace {

using PersistentId = InstanceLights::PersistentId;

// The side of the square that an area light's definition draws.
constexpr float kAreaLightMetres = 0.5f;

// The host multiplies transforms out, so those of two lights in one place may differ a little.
constexpr float kPlaceToleranceMetres = 0.001f;

std::string GetName(const world::SketchUpInstanceOrGroup& instance) {
  return instance.name.empty() ? fmt::format("Light-{}", instance.light->persistent_id) : instance.name;
}

// All light components point along their z axis, but a directional light shines against its own.
cgmath::Affine3d GetLightToWorld(world::LightType type, const cgmath::Affine3d& to_world) {
  return type == world::LightType::kDirectional ? to_world * cgmath::Scaling({1, 1, -1}) : to_world;
}

// What a copied light has in common with its original: kind, name, direction and size. One that has a name is known by
// it, wherever it faces.
using Look = std::tuple<world::LightType, std::string, std::optional<std::array<long, 9>>>;

Look GetLook(const world::HostLight& light) {
  std::array<long, 9> rounded{};
  for (int i = 0; i < 9; ++i) {
    rounded[static_cast<std::size_t>(i)] = std::lround(light.to_world.m(i / 3, i % 3) / kPlaceToleranceMetres);
  }
  return {light.type, light.name, rounded};
}

Look GetNameOnly(const world::HostLight& light) { return {light.type, light.name, std::nullopt}; }

// Whether a copy would begin with the same settings after either.
bool AreSetAlike(const world::Light& light, world::Light other) {
  other.name = light.name;
  other.enabled = light.enabled;
  const auto* area = std::get_if<world::AreaLight>(&light.data);
  auto* other_area = std::get_if<world::AreaLight>(&other.data);
  if (area && other_area) other_area->size = area->size;
  return other == light;
}

// The light that each look was copied from: one that is selected, else one that is there, else one that went; any of
// them while all are set alike.
class Originals {
 public:
  explicit Originals(const world::World& world) {
    std::unordered_set<util::UUID> selected;
    if (const auto* lights = world.ctx().find<world::SelectedLights>()) {
      selected.insert(lights->ids.begin(), lights->ids.end());
    }
    for (const auto& [entity, id, host, light] :
         world.view<const util::UUID, const world::HostLight, const world::Light>().each()) {
      if (world.GetEntity(entity).Has<NewLight>()) continue;
      const Original original{&light, selected.contains(id) ? State::kSelected : State::kThere};
      Add(GetLook(host), original);
      if (!host.name.empty()) Add(GetNameOnly(host), original);
    }
  }

  void AddFormer(const world::HostLight& host, const world::Light& light) {
    if (!host.name.empty()) Add(GetNameOnly(host), {&light, State::kGone});
  }

  const world::Light* Find(const world::HostLight& copy) const {
    for (const Look& look : {GetLook(copy), GetNameOnly(copy)}) {
      const auto found = by_look_.find(look);
      if (found != by_look_.end() && found->second.is_clear) return found->second.light;
    }
    return nullptr;
  }

 private:
  enum class State { kGone, kThere, kSelected };

  struct Original {
    const world::Light* light;
    State state;
    bool is_clear = true;
  };

  void Add(const Look& look, const Original& candidate) {
    Original& best = by_look_.try_emplace(look, candidate).first->second;
    if (candidate.state > best.state) {
      best = candidate;
    } else if (candidate.state == best.state) {
      best.is_clear = best.is_clear && AreSetAlike(*candidate.light, *best.light);
    }
  }

  std::map<Look, Original> by_look_;
};

}  // namespace

bool IsLightInstance(const world::SketchUpInstanceOrGroup& instance) {
  return instance.light && !instance.id.IsGroup();
}

LightSettings GetSettings(world::ConstEntity entity) {
  const auto& light = entity.Get<world::Light>();
  const auto* host = entity.TryGet<world::HostLight>();
  return {light, world::IsSwitchedOn(entity), host ? host->type : light.type};
}

void TakeSettings(world::Entity entity, const LightSettings& settings) {
  auto& light = entity.Get<world::Light>();
  const world::Light placed = std::exchange(light, settings.light);
  light.name = placed.name;
  auto* area = std::get_if<world::AreaLight>(&light.data);
  const auto* placed_area = std::get_if<world::AreaLight>(&placed.data);
  if (area && placed_area) area->size = placed_area->size;
  world::SwitchLight(entity, settings.is_on);
  entity.MarkDirty();
}

world::Entity InstanceLights::Create(const world::SketchUpInstanceOrGroup& instance, const cgmath::Affine3d& to_world,
                                     bool visible) {
  const PersistentId id(instance.light->persistent_id);
  const auto known = FindSettings(id);
  LightSettings settings = known.value_or(LightSettings{{}, true, instance.light->type});
  if (!known) settings.light.ChangeType(instance.light->type);

  const world::Entity light = world::CreateLightEntity(world_, GetName(instance), settings.light, to_world);
  light.Emplace<world::HostLight>(settings.host_type, instance.name, to_world, visible);
  light.Emplace<world::SketchUpComponentInstanceId>(instance.id.Value());
  light.Emplace<PersistentId>(id);
  if (!known) light.Emplace<NewLight>();
  world::SwitchLight(light, settings.is_on);
  Update(light, instance, to_world, visible);
  return light;
}

void InstanceLights::Update(world::Entity entity, const world::SketchUpInstanceOrGroup& instance,
                            const cgmath::Affine3d& to_world, bool visible) const {
  const world::LightType type = instance.light->type;
  auto& light = entity.Get<world::Light>();
  const world::Light before = light;
  const bool is_on = world::IsSwitchedOn(entity);
  const auto host = std::exchange(entity.Get<world::HostLight>(), {type, instance.name, to_world, visible});
  if (host.type != type) light.ChangeType(type);  // the instance was swapped for another kind of light
  world::SwitchLight(entity, is_on);
  light.name = GetName(instance);
  if (auto* area = std::get_if<world::AreaLight>(&light.data); area && type == world::LightType::kArea) {
    area->size = {kAreaLightMetres * Length(Column(to_world.m, 0)), kAreaLightMetres * Length(Column(to_world.m, 1))};
  }
  const world::LightToWorld light_to_world{GetLightToWorld(type, to_world)};
  if (light == before && light_to_world == entity.Get<world::LightToWorld>()) return;

  entity.Get<world::EntityName>().name = light.name;
  entity.Get<world::LightToWorld>() = light_to_world;
  entity.MarkDirty();
}

void InstanceLights::Delete(world::Entity light) {
  const auto id = light.Get<PersistentId>();
  Remember(id, GetSettings(light));
  RememberPlace(id, light.Get<world::HostLight>());
  world::DeleteLightEntity(world_, light);
}

void InstanceLights::Remember(PersistentId id, const LightSettings& settings) {
  deleted_.insert_or_assign(id, settings);
}

void InstanceLights::RememberPlace(PersistentId id, const world::HostLight& light, bool has_gone) {
  formers_.emplace(light.to_world.t.x, Former{id, light, has_gone, edit_});
}

void InstanceLights::SettleNewLights() {
  living_.reset();  // others may edit lights until the next one is made
  ++edit_;
  std::vector<world::Entity> new_lights;
  for (const auto id : world_.view<NewLight>()) new_lights.push_back(world_.GetEntity(id));
  if (new_lights.empty()) return;

  // The host numbers them in the order of those that they come from.
  std::ranges::sort(new_lights, {}, [](world::Entity light) { return light.Get<PersistentId>().Value(); });

  // The copies of a light share its id and its settings, and not each of them stands where one went.
  std::unordered_map<PersistentId, LightSettings> successors;
  for (const world::Entity light : new_lights) {
    const auto former = TakeFormer(light.Get<world::HostLight>());
    if (former) successors.insert_or_assign(light.Get<PersistentId>(), *former);
  }
  std::erase_if(new_lights, [&](world::Entity light) {
    const auto found = successors.find(light.Get<PersistentId>());
    if (found == successors.end()) return false;
    TakeSettings(light, found->second);
    light.Remove<NewLight>();
    return true;
  });

  if (new_lights.empty()) return;
  Originals originals(world_);
  for (const auto& [x, former] : formers_) {
    const auto settings = deleted_.find(former.id);
    if (settings != deleted_.end() && settings->second.host_type == former.light.type) {
      originals.AddFormer(former.light, settings->second.light);
    }
  }
  for (const world::Entity light : new_lights) {
    const world::Light* original = originals.Find(light.Get<world::HostLight>());
    if (original) TakeSettings(light, {*original, true});
  }
  world_.clear<NewLight>();
}

void InstanceLights::Clear() {
  living_.reset();
  deleted_.clear();
  formers_.clear();
}

std::optional<LightSettings> InstanceLights::FindSettings(PersistentId id) {
  if (!id.IsValid()) return std::nullopt;
  if (!living_) {
    living_.emplace();
    for (const auto entity : world_.view<world::HostLight>())
      living_->emplace(world_.get<PersistentId>(entity), world_.GetEntity(entity));
  }
  if (const auto twin = living_->find(id); twin != living_->end() && twin->second.IsValid()) {
    return GetSettings(twin->second);
  }
  const auto former = deleted_.find(id);
  return former == deleted_.end() ? std::nullopt : std::optional(former->second);
}

// The settings of the light that stood there, and looked the same unless it went in this very edit. Of several, the one
// that looked most alike, and then the last. Each has one successor.
std::optional<LightSettings> InstanceLights::TakeFormer(const world::HostLight& light) {
  const cgmath::Affine3d& place = light.to_world;
  const auto get_difference = [&](const Former& former) {
    float turn = 0;
    for (int axis = 0; axis < 3; ++axis) turn += Length(Column(former.light.to_world.m, axis) - Column(place.m, axis));
    return std::pair(former.light.name != light.name, std::lround(turn / kPlaceToleranceMetres));
  };
  const auto get_rank = [&](const Former& former) {
    return std::tuple(get_difference(former), -former.edit, former.id.Value());
  };
  auto best = formers_.end();
  const auto end = formers_.upper_bound(place.t.x + kPlaceToleranceMetres);
  for (auto it = formers_.lower_bound(place.t.x - kPlaceToleranceMetres); it != end; ++it) {
    const Former& former = it->second;
    if (former.light.type != light.type || Length(former.light.to_world.t - place.t) > kPlaceToleranceMetres) continue;
    const bool is_of_last_edit = former.edit == edit_ - 1;
    if (!is_of_last_edit && (!former.has_gone || get_difference(former) != std::pair(false, 0L))) continue;
    if (best == formers_.end() || get_rank(former) < get_rank(best->second)) best = it;
  }
  if (best == formers_.end()) return std::nullopt;
  const PersistentId id = best->second.id;
  formers_.erase(best);
  // A copy that is still there may have been swapped for another kind.
  const auto settings = FindSettings(id);
  return settings && settings->host_type == light.type ? settings : std::nullopt;
}

}  // namespace su
