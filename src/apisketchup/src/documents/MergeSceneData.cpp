#include "documents/MergeSceneData.h"

#include <spdlog/spdlog.h>

#include <unordered_map>
#include <unordered_set>

#include "geometry/InstanceLights.h"
#include "materials/CopyMaterial.h"
#include "sky/SketchUpEnvironmentManager.h"
#include "sky/SketchUpShadowsManager.h"
#include "world/Find.h"
#include "world/SceneSettings.h"
#include "world/images/ImageCache.h"
#include "world/images/ImageData.h"
#include "world/images/ImagePaths.h"
#include "world/images/LoadImages.h"
#include "world/images/MissingImages.h"
#include "world/materials/UnusedTextures.h"
#include "world/scatter/Scatter.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpLights.h"
#include "world/sketchup/SketchUpMaterial.h"
#include "world/sketchup/SketchUpModel.h"
#include "world/sketchup/SketchUpPictures.h"
#include "world/sketchup/SketchUpShadows.h"
#include "world/sketchup/SketchUpView.h"
#include "world/sketchup/UnplacedSun.h"

namespace su {
namespace {

template <class Component>
void Replace(world::Entity entity, const Component& value) {
  entity.Get<Component>() = value;
  entity.MarkDirty();
}

// Of a kind that a scene has once.
template <class Settings>
void MergeSettings(const Settings* stored, world::World& destination) {
  const auto entity = world::FindNewestEntity<Settings>(destination);
  if (stored && entity) Replace(*entity, *stored);
}

void MergeRenderSettings(const world::World& source, world::World& destination) {
  world::ForEachKindOfSettings([&]<class Settings>(std::type_identity<Settings>) {
    MergeSettings(world::FindNewest<Settings>(source), destination);
  });

  // Old documents may hold no view.
  const auto camera = world::FindNewestEntity<world::Camera>(destination);
  if (camera && camera->Get<world::Camera>().look_at == cgmath::LookAt())
    world::ApplySketchUpView(camera->Get<world::Camera>(), destination.ctx().get<world::SketchUpView>());

  // A document from before there was auto exposure was exposed by hand.
  const world::AutoExposureData off;
  if (!world::FindNewest<world::AutoExposureData>(source)) MergeSettings(&off, destination);
}

// What belongs to it, as long as the former one is still there.
void MergeSky(const world::World& source, world::World& destination) {
  const auto skies = source.view<const world::EnvironmentData>();
  const auto sky = world::FindNewestEntity<world::EnvironmentData>(destination);
  if (skies.empty() || !sky) return;
  const world::ConstEntity stored = source.GetEntity(skies.front());
  // Two models that began as one file may know different images by one id.
  world::DeleteEnvironmentImage(destination, *sky);
  CopyDependency<world::ImageData>(source, GetEnvironmentDependencies(source, stored), destination);

  sky->Remove<world::FollowedSketchUpEnvironment>();
  if (const auto* followed = stored.TryGet<world::FollowedSketchUpEnvironment>())
    sky->Emplace<world::FollowedSketchUpEnvironment>(*followed);
  auto& origin = sky->EmplaceOrReplace<StoredSky>();
  const entt::entity sun = source.view<const world::Light, const world::SketchUpEnvironmentLinkedSun>().front();
  if (sun != entt::null) origin.sun = source.get<world::Light>(sun);
}

void MergeMaterials(const world::World& source, world::World& destination) {
  using Id = world::SketchUpPersistentMaterialId;
  std::unordered_map<Id, world::ConstEntity> stored;
  for (const auto& [entity, id, material] : source.view<const Id, const world::Material>().each()) {
    if (id.IsValid()) stored[id] = source.GetEntity(entity);
  }
  for (const auto entity : destination.view<Id, world::SketchUpMaterial>()) {
    const auto match = stored.find(destination.get<Id>(entity));
    if (match != stored.end()) CopyMaterial(source, match->second, destination, destination.GetEntity(entity));
  }
}

// The copies of one light share an id. One that is on speaks for them: older documents don't tell the hidden ones.
template <class Id>
std::unordered_map<Id, world::ConstEntity> IndexLights(const world::World& source) {
  std::unordered_map<Id, world::ConstEntity> lights;
  for (const auto& [entity, id, light] : source.view<const Id, const world::Light>().each()) {
    const world::ConstEntity stored = source.GetEntity(entity);
    if (id.IsValid() && (world::IsSwitchedOn(stored) || !lights.contains(id))) lights.insert_or_assign(id, stored);
  }
  return lights;
}

using LightIds = std::unordered_set<world::SketchUpPersistentInstanceId>;

// Those that are no part of a component or group.
LightIds FindLooseLights(const world::World& world) {
  LightIds loose;
  for (const auto& [entity, instance] : world.view<const world::SketchUpInstanceOrGroup>().each()) {
    if (IsLightInstance(instance)) loose.emplace(instance.light->persistent_id);
  }
  return loose;
}

// A light that the host has under another id since, or will have again, is one that went from its place. Of a component
// that was exploded, other copies may still be there.
void RememberLights(const world::World& source, const LightIds& present, const LightIds& loose,
                    InstanceLights& lights) {
  for (const auto& [entity, id, host] :
       source.view<const world::SketchUpPersistentInstanceId, const world::HostLight>().each()) {
    const bool is_present = present.contains(id);
    if (!is_present) lights.Remember(id, GetSettings(source.GetEntity(entity)));
    if (!is_present || !loose.contains(id)) lights.RememberPlace(id, host, !is_present);
  }
}

void MergeLights(const world::World& source, world::World& destination, InstanceLights& lights) {
  using PersistentId = world::SketchUpPersistentInstanceId;
  using InstanceId = world::SketchUpComponentInstanceId;
  const auto by_persistent_id = IndexLights<PersistentId>(source);
  // Older documents name lights by an id that means another one when the host starts anew.
  const bool is_older = source.view<const world::HostLight>().empty();
  const auto by_instance_id = is_older ? IndexLights<InstanceId>(source) : decltype(IndexLights<InstanceId>(source))();
  LightIds present;
  std::size_t unmatched = 0;
  for (const auto& [entity, persistent_id, instance_id, data] :
       destination.view<PersistentId, InstanceId, world::Light>().each()) {
    const world::Entity light = destination.GetEntity(entity);
    if (const auto match = by_persistent_id.find(persistent_id); match != by_persistent_id.end()) {
      TakeSettings(light, GetSettings(match->second));
      present.insert(persistent_id);
    } else if (const auto older = by_instance_id.find(instance_id); older != by_instance_id.end()) {
      TakeSettings(light, GetSettings(older->second));
    } else {
      light.GetOrEmplace<NewLight>();
      ++unmatched;
    }
  }
  if (is_older && unmatched > 0) spdlog::warn("Could not reattach legacy light state for {} light(s).", unmatched);
  RememberLights(source, present, FindLooseLights(destination), lights);
}

void MergeSun(const world::World& source, world::World& destination) {
  const entt::entity stored = source.view<const world::Light, const world::SketchUpSun>().front();
  const entt::entity live = destination.view<world::Light, world::SketchUpSun>().front();
  const auto* settings = stored != entt::null ? &source.get<world::Light>(stored) : nullptr;
  if (const auto* former = world::FindNewest<world::FormerSketchUpSun>(source)) settings = &former->light;
  if (settings && live != entt::null) {
    Replace(destination.GetEntity(live), *settings);
  } else if (settings) {
    KeepForNextSun(destination, *settings);
    if (stored != entt::null && settings->enabled) destination.ctx().emplace<world::UnplacedSketchUpSun>();
  }
  if (const auto* shadows = source.ctx().find<world::SketchUpShadows>()) {
    destination.ctx().emplace<world::SketchUpShadows>() = *shadows;
  }
}

void MergeScatters(const world::World& source, world::World& destination) {
  const auto scatters = source.view<const world::Scatter>();
  // Oldest first, so that they keep their order from one save to the next.
  std::vector<entt::entity> ids;
  for (const auto id : scatters) ids.insert(ids.begin(), id);
  for (const auto id : ids) world::CopyEntity<world::Scatter>(destination, source.GetEntity(id)).MarkDirty();
}

void LoadMergedImages(world::World& world) {
  world::ResolveImagePaths(world, world.ctx().get<world::SketchUpModel>().path, world::ImageScope::kAnywhere);
  // The images of the host's own materials can stand in for absent files only as long as they are there.
  world::UseAvailableImagesForAbsentFiles(world);
  world::DeleteUnusedTexturesAndImages(world);
  world::LoadImages(world, world::GetImageCache(world));
  world.ctx().emplace<ImagesMerged>();
}

}  // namespace

void MergeSceneData(const world::World& source, world::World& destination, InstanceLights& lights) {
  spdlog::debug("Copying entities from source data [{}] to destination data [{}]...", fmt::ptr(&source),
                fmt::ptr(&destination));
  MergeSky(source, destination);
  MergeRenderSettings(source, destination);
  MergeMaterials(source, destination);
  MergeLights(source, destination, lights);
  MergeSun(source, destination);
  MergeScatters(source, destination);
  LoadMergedImages(destination);
}

}  // namespace su
