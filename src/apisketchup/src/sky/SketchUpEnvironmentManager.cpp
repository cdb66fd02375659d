/*
 * Stores the host's environments as entities and makes the current one the render's sky, with a
 * sun light beside it if the environment has one. Messages about environments record state and may
 * raise `is_sky_behind_`; UpdateSky later loads and replaces, so several messages cost one change.
 * Components on the sky carry the rest: which environment it followed, whether it is still as a
 * document had it, and which sun returns with a former picture. The sun of a procedural sky goes
 * its own way and is updated at once.
 */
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

// Empty both for a sky that isn't a texture and for a texture whose image entity is gone.
std::optional<world::Entity> FindPicture(world::World& world, world::Entity sky) {
  const auto* texture = std::get_if<world::TextureEnvironment>(&sky.Get<world::EnvironmentData>().data);
  return texture ? world::FindWith<world::ImageData>(world, texture->image_id) : std::nullopt;
}

// Goes by the path under which the picture is cached, not by its pixels, so a picture and the path
// in its environment have to change together.
bool ShowsPictureOf(world::World& world, world::Entity sky, const Environment& environment) {
  const auto picture = FindPicture(world, sky);
  return picture && picture->Get<world::ImageData>().GetCacheKey() == environment.image_path;
}

// Whether the picture is that of the environment which the sky has followed.
bool ShowsFollowed(world::World& world, world::Entity sky) {
  const auto* followed = sky.TryGet<world::FollowedSketchUpEnvironment>();
  return followed && ShowsPictureOf(world, sky, *followed);
}

// Older documents don't tell what a sky has followed. The host's pictures are in a folder of one name everywhere.
bool IsProbablyOfHost(const util::Path& stored, const util::Path& present) {
  return stored.GetFileName() == present.GetFileName() &&
         stored.GetParent().GetFileName() == present.GetParent().GetFileName();
}

// Ids and folders are others in each run.
bool LookAlike(const Environment& a, const Environment& b) {
  return a.image_path.GetFileName() == b.image_path.GetFileName() && a.rotation == b.rotation &&
         a.skydome_exposure == b.skydome_exposure && a.linked_sun == b.linked_sun && a.sun_direction == b.sun_direction;
}

}  // namespace

world::Entity GetRenderEnvironment(world::World& world) {
  return world::FindOrCreateSettings(world, world::MakeDefaultEnvironment());
}

// Later calls read both switches with ctx().get, which needs them to exist.
SketchUpEnvironmentManager::SketchUpEnvironmentManager(world::World& world) : world_(world) {
  world.ctx().emplace<world::SketchUpEnvironmentTracking>();
  world.ctx().emplace<world::SketchUpNishitaSunTracking>();
}

void SketchUpEnvironmentManager::AddEnvironment(const Environment& environment) {
  spdlog::debug("SketchUpEnvironmentManager::AddEnvironment() id={} name={}", environment.id, environment.name);
  // An environment that is added twice may be the current one, and only the update path then marks
  // the sky as behind.
  if (environments_.contains(environment.id)) return UpdateEnvironment(environment);
  Store(environment);
}

void SketchUpEnvironmentManager::UpdateEnvironment(const Environment& environment) {
  spdlog::debug("SketchUpEnvironmentManager::UpdateEnvironment() id={} name={}", environment.id, environment.name);
  // Only the current environment shows in the sky. The mark is added to, so that an update of
  // another one doesn't take back an earlier message.
  is_sky_behind_ |= Store(environment).Has<world::SketchUpCurrentEnvironment>();
}

void SketchUpEnvironmentManager::RemoveEnvironment(world::SketchUpEnvironmentId id) {
  spdlog::debug("SketchUpEnvironmentManager::RemoveEnvironment() id={}", id);
  // The extracted node still holds the entity after the map has let go of it, so its mark can be
  // read before it is deleted.
  const auto removed = environments_.extract(id);
  if (!removed) return spdlog::warn("Attempted to remove non-existent environment id={}", id);
  if (removed.mapped().Has<world::SketchUpCurrentEnvironment>()) world_.clear<StoredSky>();
  world_.DeleteEntity(removed.mapped());
}

void SketchUpEnvironmentManager::SetCurrentEnvironment(const Environment& environment) {
  spdlog::debug("Setting current environment id={} name={}", environment.id, environment.name);
  // The mark is taken from all others first, so that one environment at most is current.
  world_.clear<world::SketchUpCurrentEnvironment>();
  Store(environment).Emplace<world::SketchUpCurrentEnvironment>();
  is_sky_behind_ = true;
}

void SketchUpEnvironmentManager::ClearCurrentEnvironment() {
  spdlog::debug("Clearing current environment.");
  // Only a change ends the sky of a stored scene.
  if (!world_.view<world::SketchUpCurrentEnvironment>().empty()) world_.clear<StoredSky>();
  world_.clear<world::SketchUpCurrentEnvironment>();
  is_sky_behind_ = true;
}

void SketchUpEnvironmentManager::SetEnvironmentTracking(bool enabled) {
  spdlog::debug("SketchUpEnvironmentManager::SetEnvironmentTracking({})", enabled);
  auto& tracking = world_.ctx().get<world::SketchUpEnvironmentTracking>();
  // Only switching off ends the stored state. Switching on keeps it, so that UpdateSky can compare
  // the sky with the host's environment before it replaces anything.
  if (tracking.enabled && !enabled) world_.clear<StoredSky>();
  tracking.enabled = enabled;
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
  // The copy lets a sun that hasn't moved pass without a Dirty mark.
  const world::NishitaSky before = *sky;
  world::ApplySketchUpSunIfTracked(world_, *sky);
  if (*sky != before) entity->MarkDirty();
}

void SketchUpEnvironmentManager::Clear() {
  spdlog::debug("SketchUpEnvironmentManager::Clear()");
  for (const auto& [id, entity] : std::exchange(environments_, {})) world_.DeleteEntity(entity);
  world_.clear<StoredSky, FormerLinkedSun, world::FollowedSketchUpEnvironment>();
  world::DeleteSketchUpLinkedSun(world_);
  is_sky_behind_ = false;
}

world::Entity SketchUpEnvironmentManager::Store(const Environment& environment) {
  // A new id yields an invalid entity, which is then created. A known one keeps its entity, and
  // with it the mark of the current environment.
  world::Entity& entity = environments_[environment.id];
  if (!entity.IsValid()) entity = world_.CreateEntity(environment.name);
  entity.EmplaceOrReplace<Environment>(environment);
  entity.MarkDirty();
  return entity;
}

// Runs in three steps: refresh a stored picture, settle the linked sun, then replace the sky if
// need be. The picture comes first because UpdateLinkedSun compares its path with the followed
// one, and a stale path would look like another sky and cost the sun.
void SketchUpEnvironmentManager::UpdateSky() {
  const auto sky = world::FindNewestEntity<world::EnvironmentData>(world_);
  if (sky && sky->Has<StoredSky>()) TakePresentPicture(*sky);
  if (sky) UpdateLinkedSun(*sky);

  // Taken down before the early returns, so a mark raised while tracking is off doesn't linger.
  // Switching tracking on raises it again.
  const bool is_behind = std::exchange(is_sky_behind_, false);
  if (!world_.ctx().get<world::SketchUpEnvironmentTracking>().enabled) return;
  const auto current = world::FindNewestEntity<world::SketchUpCurrentEnvironment>(world_);
  const auto* environment = current ? &current->Get<Environment>() : nullptr;
  if (sky && sky->Has<StoredSky>()) {
    // StoredSky stays on in this case, and the comparison is made again at the next call. Once it
    // differs, the component goes and the host's environment is applied even if no message marked
    // the sky as behind.
    if (IsAsStored(*sky, environment)) return;
    sky->Remove<StoredSky>();
  } else if (!is_behind) {
    return;
  }
  environment ? ApplySketchUpEnvironment(*environment) : ApplyDefaultEnvironment();
}

// The host writes its pictures anew for each home folder and each run.
void SketchUpEnvironmentManager::TakePresentPicture(world::Entity sky) {
  const auto picture = FindPicture(world_, sky);
  if (!picture) return;
  auto& image = picture->Get<world::ImageData>();
  auto* followed = sky.TryGet<world::FollowedSketchUpEnvironment>();
  // The sky has followed an environment but shows another picture by now, which must not be
  // overwritten.
  if (followed && !ShowsFollowed(world_, sky)) return;

  // A recorded environment is trusted by file name alone; without a record the folder's name has
  // to agree too.
  const auto is_followed = [&](const util::Path& path) {
    return followed ? path.GetFileName() == followed->image_path.GetFileName()
                    : IsProbablyOfHost(image.GetCacheKey(), path);
  };
  for (const auto& [id, entity] : environments_) {
    const auto& environment = entity.Get<Environment>();
    const util::Path& path = environment.image_path;
    if (!is_followed(path)) continue;
    auto pixels = LoadImage(world_, path);
    // A file that can't be loaded doesn't end the search, as another environment may match as
    // well.
    if (!HasPixels(pixels)) continue;
    if (!followed) followed = &sky.Emplace<world::FollowedSketchUpEnvironment>(environment);
    // The followed path moves along with the picture's key, or ShowsFollowed would fail from here
    // on.
    followed->image_path = path;
    // The same pixels under the same path need no new upload, so nothing is marked.
    if (pixels == image.image && path == image.GetCacheKey()) return;

    image = {std::move(pixels), world::DiskImageRef{path, path}, std::nullopt};
    picture->MarkDirty();
    sky.MarkDirty();
    return;
  }
}

// It belongs to the picture: any other sky ends it, and it comes back with the picture.
void SketchUpEnvironmentManager::UpdateLinkedSun(world::Entity sky) {
  const auto* former = sky.TryGet<FormerLinkedSun>();
  if (former && ShowsPictureOf(world_, sky, former->followed)) {
    sky.EmplaceOrReplace<world::FollowedSketchUpEnvironment>(former->followed);
    ApplyLinkedSun(former->followed, former->light);
    // Removed last, since `former` points into this component and is read by the lines above.
    return sky.Remove<FormerLinkedSun>();
  }

  const auto sun = world::FindNewestEntity<world::SketchUpEnvironmentLinkedSun>(world_);
  if (!ShowsFollowed(world_, sky)) {
    const auto* followed = sky.TryGet<world::FollowedSketchUpEnvironment>();
    // The sun is deleted below, so later calls don't get here with one and the light set aside
    // keeps the user's settings.
    if (sun && followed) sky.EmplaceOrReplace<FormerLinkedSun>(*followed, sun->Get<world::Light>());
    const bool is_tracked = world_.ctx().get<world::SketchUpEnvironmentTracking>().enabled;
    // FormerLinkedSun has its own copy of the environment, so the picture can still be recognised
    // after this.
    if (!is_tracked && !sky.Has<StoredSky>()) sky.Remove<world::FollowedSketchUpEnvironment>();
    return world::DeleteSketchUpLinkedSun(world_);
  }

  const auto& followed = sky.Get<world::FollowedSketchUpEnvironment>();
  // A sun that exists is left untouched, which keeps edits made to it.
  if (!followed.linked_sun || sun) return;
  const auto* stored = sky.TryGet<StoredSky>();
  ApplyLinkedSun(followed, stored && stored->sun ? *stored->sun : MakeLinkedSun());
}

// Without an environment in the host, a sky of the user's own stays.
bool SketchUpEnvironmentManager::IsAsStored(world::Entity sky, const Environment* current) const {
  // With no current environment, the stored sky only has to go if it shows a picture of the
  // host's.
  if (!current) return !ShowsFollowed(world_, sky);
  const auto* followed = sky.TryGet<world::FollowedSketchUpEnvironment>();
  return followed && LookAlike(*followed, *current);
}

void SketchUpEnvironmentManager::ApplySketchUpEnvironment(const Environment& environment) {
  spdlog::debug("SketchUpEnvironmentManager::ApplySketchUpEnvironment()");
  const util::Path& path = environment.image_path;
  if (path.IsEmpty()) return spdlog::warn("SketchUp environment has no image path, cannot apply");
  world::ImageData image{LoadImage(world_, path), world::DiskImageRef{path, path}, std::nullopt};
  // The image is loaded before the sky is touched, so a failure leaves the old sky whole.
  if (!HasPixels(image.image)) {
    return spdlog::warn("Failed to load HDRI image from path: {}, cannot apply environment", path);
  }

  const world::Entity entity = GetRenderEnvironment(world_);
  // Has to come before the data is replaced, because the old image's id is held there.
  world::DeleteEnvironmentImage(world_, entity);
  world::TextureEnvironment texture;
  texture.image_id = world::CreateImageEntity(world_, std::move(image)).Get<util::UUID>();
  // A rotation of 90 in the host becomes 270 here.
  texture.transform.rotation.z = 360.0f - environment.rotation;  // the host turns the other way
  texture.power = environment.skydome_exposure;
  entity.Get<world::EnvironmentData>() = {.type = world::EnvironmentType::kTexture, .data = texture};
  entity.EmplaceOrReplace<world::FollowedSketchUpEnvironment>(environment);
  entity.Remove<FormerLinkedSun>();
  entity.MarkDirty();

  // A newly applied environment starts with the default sun, which also replaces the settings of a
  // linked sun already there.
  ApplyLinkedSun(environment, MakeLinkedSun());
  spdlog::debug("Applied SketchUp environment: name={} path={} rotation={} power={} linked_sun={}", environment.name,
                path, environment.rotation, environment.skydome_exposure, environment.linked_sun);
}

// Brings the one linked sun in line with the environment: deletes it, updates it in place or
// creates it. The caller chooses the light's settings, while its direction is taken from the
// environment.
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
  const world::Entity sky = GetRenderEnvironment(world_);
  // With both components gone, UpdateLinkedSun finds nothing followed and won't set a sun aside
  // for later.
  sky.Remove<FormerLinkedSun, world::FollowedSketchUpEnvironment>();
  world::ResetEnvironment(world_, sky);
}

}  // namespace su
