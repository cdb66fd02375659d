#include "sky/SketchUpEnvironmentManager.h"

#include <spdlog/spdlog.h>

#include <utility>

#include "imaging/ImageCache.h"
#include "imaging/ImageLoader.h"
#include "sky/SunLight.h"
#include "world/Find.h"
#include "world/images/ImageCache.h"
#include "world/images/ImageData.h"
#include "world/scene/Environment.h"
#include "world/sketchup/SketchUpShadows.h"

namespace su {
namespace {

using Environment = world::SketchUpEnvironment;

constexpr float kLinkedSunTemperatureK = 5600.0f;

// The host writes an environment's image anew under its old name, which the loader notices.
imaging::ImageVariant LoadImage(const world::World& world, const util::Path& path) {
  const auto cache = world::GetImageCache(world);
  if (std::holds_alternative<std::monostate>(cache->Get(path))) {
    spdlog::debug("HDRI not in cache, loading from disk: {}", path);
  }
  return imaging::ImageLoader(cache).LoadFromCacheOrDisk(path);
}

bool HasPixels(const imaging::ImageVariant& image) { return !std::holds_alternative<std::monostate>(image); }

world::Light MakeLinkedSun() { return MakeSunLight("SketchUp Environment Sun", kLinkedSunTemperatureK); }

// The sky as the document had it, unless somebody has chosen another one since.
std::optional<world::Entity> FindStoredSky(world::World& world) {
  const auto entity = world::FindNewestEntity<StoredSky>(world);
  if (!entity) return std::nullopt;
  const auto* texture = std::get_if<world::TextureEnvironment>(&entity->Get<world::EnvironmentData>().data);
  if (texture && texture->image_id == entity->Get<StoredSky>().image_id && world.HasEntityUUID(texture->image_id)) {
    return entity;
  }
  entity->Remove<StoredSky>();
  return std::nullopt;
}

bool LookAlike(const Environment& a, const Environment& b) {
  return a.id == b.id && a.image_path == b.image_path && a.rotation == b.rotation &&
         a.skydome_exposure == b.skydome_exposure && a.linked_sun == b.linked_sun && a.sun_direction == b.sun_direction;
}

}  // namespace

world::Entity GetRenderEnvironment(world::World& world) {
  return world::FindOrCreateSettings(world, world::MakeDefaultEnvironment());
}

SketchUpEnvironmentManager::SketchUpEnvironmentManager(world::World& world) : world_(world) {
  world.ctx().emplace<world::SketchUpEnvironmentTracking>();
  world.ctx().emplace<world::SketchUpNishitaSunTracking>();
}

void SketchUpEnvironmentManager::AddEnvironment(const Environment& environment) {
  spdlog::debug("SketchUpEnvironmentManager::AddEnvironment() id={} name={}", environment.id, environment.name);
  if (environments_.contains(environment.id)) return UpdateEnvironment(environment);
  Store(environment);
}

void SketchUpEnvironmentManager::UpdateEnvironment(const Environment& environment) {
  spdlog::debug("SketchUpEnvironmentManager::UpdateEnvironment() id={} name={}", environment.id, environment.name);
  is_sky_behind_ |= Store(environment).Has<world::SketchUpCurrentEnvironment>();
}

void SketchUpEnvironmentManager::RemoveEnvironment(world::SketchUpEnvironmentId id) {
  spdlog::debug("SketchUpEnvironmentManager::RemoveEnvironment() id={}", id);
  const auto removed = environments_.extract(id);
  if (!removed) return spdlog::warn("Attempted to remove non-existent environment id={}", id);
  world_.DeleteEntity(removed.mapped());
}

void SketchUpEnvironmentManager::SetCurrentEnvironment(const Environment& environment) {
  spdlog::debug("Setting current environment id={} name={}", environment.id, environment.name);
  world_.clear<world::SketchUpCurrentEnvironment>();
  Store(environment).Emplace<world::SketchUpCurrentEnvironment>();
  is_sky_behind_ = true;
}

void SketchUpEnvironmentManager::ClearCurrentEnvironment() {
  spdlog::debug("Clearing current environment.");
  world_.clear<world::SketchUpCurrentEnvironment>();
  is_sky_behind_ = true;
}

void SketchUpEnvironmentManager::SetEnvironmentTracking(bool enabled) {
  spdlog::debug("SketchUpEnvironmentManager::SetEnvironmentTracking({})", enabled);
  world_.ctx().get<world::SketchUpEnvironmentTracking>().enabled = enabled;
  is_sky_behind_ = true;
}

void SketchUpEnvironmentManager::SetNishitaSunTracking(bool enabled) {
  spdlog::debug("SketchUpEnvironmentManager::SetNishitaSunTracking({})", enabled);
  world_.ctx().get<world::SketchUpNishitaSunTracking>().enabled = enabled;
  UpdateNishitaSunFromShadows();
}

void SketchUpEnvironmentManager::UpdateNishitaSunFromShadows() {
  const auto entity = world::FindNewestEntity<world::EnvironmentData>(world_);
  auto* sky = entity ? std::get_if<world::NishitaSky>(&entity->Get<world::EnvironmentData>().data) : nullptr;
  if (!sky) return;
  const world::NishitaSky before = *sky;
  world::ApplySketchUpSunIfTracked(world_, *sky);
  if (*sky != before) entity->MarkDirty();
}

void SketchUpEnvironmentManager::Clear() {
  spdlog::debug("SketchUpEnvironmentManager::Clear()");
  for (const auto& [id, entity] : std::exchange(environments_, {})) world_.DeleteEntity(entity);
  world_.clear<StoredSky>();
  is_sky_behind_ = false;
}

world::Entity SketchUpEnvironmentManager::Store(const Environment& environment) {
  world::Entity& entity = environments_[environment.id];
  if (!entity.IsValid()) entity = world_.CreateEntity(environment.name);
  entity.EmplaceOrReplace<Environment>(environment);
  entity.MarkDirty();
  return entity;
}

void SketchUpEnvironmentManager::UpdateSky() {
  RestoreStoredSky();
  if (!std::exchange(is_sky_behind_, false)) return;
  if (!world_.ctx().get<world::SketchUpEnvironmentTracking>().enabled) return;
  const auto current = world::FindNewestEntity<world::SketchUpCurrentEnvironment>(world_);
  if (!current) return ApplyDefaultEnvironment();
  if (!ShowsStoredSkyOf(current->Get<Environment>())) ApplySketchUpEnvironment(current->Get<Environment>());
}

// The host writes its pictures anew for each home folder and each run. The stored sky takes the present one and gets
// its sun back; turn and power are as the user left them.
void SketchUpEnvironmentManager::RestoreStoredSky() {
  const auto sky = FindStoredSky(world_);
  if (!sky || sky->Get<StoredSky>().environment) return;
  auto& [image_id, sun, found] = sky->Get<StoredSky>();
  const world::Entity image = *world_.GetByUUID(image_id);
  const util::Path name = image.Get<world::ImageData>().GetCacheKey().GetFileName();
  for (const auto& [id, entity] : environments_) {
    const auto& environment = entity.Get<Environment>();
    const util::Path& path = environment.image_path;
    if (path.IsEmpty() || path.GetFileName() != name) continue;
    auto pixels = LoadImage(world_, path);
    if (!HasPixels(pixels)) continue;

    image.Get<world::ImageData>() = {std::move(pixels), world::DiskImageRef{path, path}, std::nullopt};
    image.MarkDirty();
    sky->MarkDirty();
    ApplyLinkedSun(environment, sun.value_or(MakeLinkedSun()));
    found = environment;
    return;
  }
}

// Then nothing but the picture may be out of date. What the host changes later counts again.
bool SketchUpEnvironmentManager::ShowsStoredSkyOf(const Environment& environment) {
  const auto sky = FindStoredSky(world_);
  if (!sky) return false;
  const auto& [image_id, sun, found] = sky->Get<StoredSky>();
  if (!found || !LookAlike(*found, environment)) {
    sky->Remove<StoredSky>();
    return false;
  }

  const world::Entity image = *world_.GetByUUID(image_id);
  auto pixels = LoadImage(world_, environment.image_path);
  if (HasPixels(pixels) && pixels != image.Get<world::ImageData>().image) {
    image.Get<world::ImageData>().image = std::move(pixels);
    image.MarkDirty();
    sky->MarkDirty();
  }
  return true;
}

void SketchUpEnvironmentManager::ApplySketchUpEnvironment(const Environment& environment) {
  spdlog::debug("SketchUpEnvironmentManager::ApplySketchUpEnvironment()");
  const util::Path& path = environment.image_path;
  if (path.IsEmpty()) return spdlog::warn("SketchUp environment has no image path, cannot apply");
  world::ImageData image{LoadImage(world_, path), world::DiskImageRef{path, path}, std::nullopt};
  if (!HasPixels(image.image)) {
    return spdlog::warn("Failed to load HDRI image from path: {}, cannot apply environment", path);
  }

  const world::Entity entity = GetRenderEnvironment(world_);
  world::DeleteEnvironmentImage(world_, entity);
  world::TextureEnvironment texture;
  texture.image_id = world::CreateImageEntity(world_, std::move(image)).Get<util::UUID>();
  texture.transform.rotation.z = 360.0f - environment.rotation;  // the host turns the other way
  texture.power = environment.skydome_exposure;
  entity.Get<world::EnvironmentData>() = {.type = world::EnvironmentType::kTexture, .data = texture};
  entity.MarkDirty();

  ApplyLinkedSun(environment, MakeLinkedSun());
  spdlog::debug("Applied SketchUp environment: name={} path={} rotation={} power={} linked_sun={}", environment.name,
                path, environment.rotation, environment.skydome_exposure, environment.linked_sun);
}

void SketchUpEnvironmentManager::ApplyLinkedSun(const Environment& environment, const world::Light& light) {
  spdlog::debug("SketchUpEnvironmentManager::ApplyLinkedSunLight()");
  const auto sun = world::FindNewestEntity<world::SketchUpEnvironmentLinkedSun>(world_);
  if (!environment.linked_sun) {
    if (sun) spdlog::debug("Removing SketchUp environment sun light");
    return world::DeleteSketchUpLinkedSun(world_);
  }

  const world::LightToWorld light_to_world = GetSunTransform(environment.sun_direction);
  if (sun) {
    sun->EmplaceOrReplace<world::Light>(light);
    sun->EmplaceOrReplace<world::LightToWorld>(light_to_world);
    sun->MarkDirty();
    spdlog::debug("Updated existing SketchUp environment sun light");
  } else {
    world::CreateLightEntity(world_, light.name, light, light_to_world.transform)
        .Emplace<world::SketchUpEnvironmentLinkedSun>();
    spdlog::debug("Created new SketchUp environment sun light");
  }
}

void SketchUpEnvironmentManager::ApplyDefaultEnvironment() {
  spdlog::debug("SketchUpEnvironmentManager::ApplyDefaultEnvironment()");
  world::ResetEnvironment(world_, GetRenderEnvironment(world_));
}

}  // namespace su
