#include "documents/MergeSceneData.h"

#include <spdlog/spdlog.h>

#include <unordered_map>

#include "materials/RenderMaterial.h"
#include "world/CopyEntity.h"
#include "world/Newest.h"
#include "world/images/ImageCache.h"
#include "world/images/ImagePaths.h"
#include "world/images/LoadImages.h"
#include "world/images/MissingImages.h"
#include "world/materials/UnusedTextures.h"
#include "world/rendering/AutoExposureData.h"
#include "world/rendering/BloomGlareData.h"
#include "world/rendering/RenderMethodData.h"
#include "world/rendering/ToneMappingData.h"
#include "world/scatter/Scatter.h"
#include "world/scene/Camera.h"
#include "world/scene/Environment.h"
#include "world/scene/Light.h"
#include "world/sketchup/SketchUpModel.h"
#include "world/sketchup/SketchUpShadows.h"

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

// Textures and images are shared, so they may be there already; then this returns nothing.
template <class Component>
std::optional<world::Entity> CopyDependency(const world::World& source, util::UUID id, world::World& destination) {
  const auto stored = source.GetByUUID(id);
  if (!stored || !stored->Has<Component>() || destination.HasEntityUUID(id)) return std::nullopt;
  const world::Entity copy = world::CopyEntity<Component>(destination, *stored);
  copy.MarkDirty();
  return copy;
}

void MergeRenderSettings(const world::World& source, world::World& destination) {
  MergeSettings(world::FindNewest<world::Camera>(source), destination);
  MergeSettings(world::FindNewest<world::RenderMethodData>(source), destination);
  MergeSettings(world::FindNewest<world::ToneMappingData>(source), destination);
  MergeSettings(world::FindNewest<world::BloomGlareData>(source), destination);

  // A document from before there was auto exposure was exposed by hand.
  const world::AutoExposureData off;
  const auto* auto_exposure = world::FindNewest<world::AutoExposureData>(source);
  MergeSettings(auto_exposure ? auto_exposure : &off, destination);

  const auto* environment = world::FindNewest<world::EnvironmentData>(source);
  MergeSettings(environment, destination);
  if (const auto* texture = environment ? std::get_if<world::TextureEnvironment>(&environment->data) : nullptr) {
    CopyDependency<world::ImageData>(source, texture->image_id, destination);
  }
}

// The image cache can't tell apart the textures of two materials whose files had the same name.
void UsePixelsOf(const world::SketchUpMaterial& material, world::ImageData& image) {
  for (const world::SketchUpTexture* texture : GetTextures(material)) {
    if (!texture->image || texture->path != image.GetCacheKey()) continue;
    image.image = texture->image;
    return;
  }
}

void MergeMaterials(const world::World& source, world::World& destination) {
  using Id = world::SketchUpPersistentMaterialId;
  std::unordered_map<Id, const world::Material*> stored;
  for (const auto& [entity, id, material] : source.view<const Id, const world::Material>().each()) {
    if (id.IsValid()) stored[id] = &material;
  }

  for (const auto& [entity, id, of_host] : destination.view<Id, world::SketchUpMaterial>().each()) {
    const auto match = stored.find(id);
    if (match == stored.end()) continue;
    const world::Entity material = destination.GetEntity(entity);
    Replace(material, *match->second);

    const world::EntityDependencies dependencies = world::GetMaterialDependencies(source, material);
    for (const util::UUID texture_id : dependencies.texture_ids) {
      CopyDependency<world::Texture>(source, texture_id, destination);
    }
    for (const util::UUID image_id : dependencies.image_ids) {
      const auto image = CopyDependency<world::ImageData>(source, image_id, destination);
      if (image) UsePixelsOf(of_host, image->Get<world::ImageData>());
    }
  }
}

// The copies of one light share an id. One that is on speaks for them: the others were only hidden.
template <class Id>
std::unordered_map<Id, const world::Light*> IndexLights(const world::World& source) {
  std::unordered_map<Id, const world::Light*> lights;
  for (const auto& [entity, id, light] : source.view<const Id, const world::Light>().each()) {
    if (id.IsValid() && (light.enabled || !lights.contains(id))) lights[id] = &light;
  }
  return lights;
}

// The stored light, except for what the host's model has to say about it now.
world::Light Reattach(world::Light stored, const world::Light& placed) {
  stored.enabled &= placed.enabled;
  auto* area = std::get_if<world::AreaLight>(&stored.data);
  const auto* placed_area = std::get_if<world::AreaLight>(&placed.data);
  if (area && placed_area) area->size = placed_area->size;
  return stored;
}

void MergeLights(const world::World& source, world::World& destination) {
  using PersistentId = world::SketchUpPersistentInstanceId;
  using InstanceId = world::SketchUpComponentInstanceId;
  const auto by_persistent_id = IndexLights<PersistentId>(source);
  const auto by_instance_id = IndexLights<InstanceId>(source);  // older documents name lights this way

  std::size_t unmatched = 0;
  for (const auto& [entity, persistent_id, instance_id, light] :
       destination.view<PersistentId, InstanceId, world::Light>().each()) {
    if (const auto match = by_persistent_id.find(persistent_id); match != by_persistent_id.end()) {
      Replace(destination.GetEntity(entity), Reattach(*match->second, light));
    } else if (const auto older = by_instance_id.find(instance_id); older != by_instance_id.end()) {
      Replace(destination.GetEntity(entity), Reattach(*older->second, light));
    } else {
      ++unmatched;
    }
  }
  if (unmatched > 0) spdlog::warn("Could not reattach legacy light state for {} light(s).", unmatched);
}

void MergeSun(const world::World& source, world::World& destination) {
  const entt::entity stored = source.view<const world::Light, const world::SketchUpSun>().front();
  const entt::entity live = destination.view<world::Light, world::SketchUpSun>().front();
  if (stored != entt::null && live != entt::null) {
    Replace(destination.GetEntity(live), source.get<world::Light>(stored));
  } else if (stored != entt::null) {
    // It shines once the host's shadow settings have given it a place.
    world::CopyEntity<world::Light, world::SketchUpSun>(destination, source.GetEntity(stored)).MarkDirty();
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
  world::ResolveImagePaths(world, world.ctx().get<world::SketchUpModel>().path);
  // The images of the host's own materials can stand in for absent files only as long as they are there.
  world::UseAvailableImagesForAbsentFiles(world);
  world::DeleteUnusedTexturesAndImages(world);
  world::LoadImages(world, world::GetImageCache(world));
  world::DisplayMissingImageFilesNotification(world, world::GetMissingImageFiles(world).size());
}

}  // namespace

void MergeSceneData(const world::World& source, world::World& destination) {
  spdlog::debug("Copying entities from source data [{}] to destination data [{}]...", fmt::ptr(&source),
                fmt::ptr(&destination));
  MergeRenderSettings(source, destination);
  MergeMaterials(source, destination);
  MergeLights(source, destination);
  MergeSun(source, destination);
  MergeScatters(source, destination);
  LoadMergedImages(destination);
}

}  // namespace su
