/*
 * Fetches an asset's files in a background task, then applies the asset to its entity back on the
 * main thread. The entity is remembered by its UUID and looked up again at the end, since it can
 * be deleted in between. The task's handle, kept at the entity, tells whether this request is
 * still the current one. Both callbacks try to release it before `on_done` hears the outcome.
 */
#include "assetlibrary/ConfigureTask.h"

#include <spdlog/spdlog.h>

#include <exception>
#include <memory>
#include <utility>

#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/images/ImageCache.h"
#include "world/systems/TaskHandles.h"
#include "world/systems/TaskSystem.h"

namespace asslib {

namespace {

ConfigureOutcome Configure(world::World& world, util::UUID id, const Asset& asset, const world::TaskHandle& task) {
  const auto entity = world.GetByUUID(id);
  if (!entity) {
    spdlog::warn("Entity was deleted before asset configuration could complete");
    return ConfigureOutcome::kEntityDeleted;
  }
  // Fails when a newer request has put its handle in the place of this one. That request then
  // decides what the entity gets, so nothing is applied here.
  if (!world::ReleaseTaskHandle(*entity, world::kConfigureTask, task)) return ConfigureOutcome::kOvertaken;

  // An exception becomes an outcome like a plain false, so that `on_done` is still called.
  try {
    if (asset.Configure(world, *entity, world::GetImageCache(world))) return ConfigureOutcome::kConfigured;
    spdlog::error("Failed to configure asset '{}'", asset.GetName());
  } catch (const std::exception& error) {
    spdlog::error("Failed to configure asset '{}': {}", asset.GetName(), error.what());
  }
  return ConfigureOutcome::kLoadFailed;
}

}  // namespace

void SubmitAssetConfigureTask(world::World& world, world::Entity entity, const AssetPtr& asset,
                              std::function<void(const ConfigureResult&)> on_done) {
  const util::UUID id = entity.Get<util::UUID>();
  // Shared with the callbacks, which are made before SubmitTask returns the handle. They read it
  // only when they run.
  const auto task = std::make_shared<world::TaskHandle>();

  world::TaskSpec spec;
  spec.name = fmt::format("Configure asset '{}'", asset->GetName());
  // The worker gets the image cache now and doesn't touch the world.
  spec.cancellable_work = [asset, image_cache = world::GetImageCache(world)](std::stop_token stop) {
    asset->ResolveFiles(stop);
    // A task that was stopped during the download doesn't begin to load images.
    if (!stop.stop_requested()) asset->LoadImages(image_cache);
  };
  spec.on_success = [&world, id, asset, task, on_done] { on_done({Configure(world, id, *asset, *task), {}}); };
  spec.on_failure = [&world, id, asset, task, on_done](std::string error) {
    spdlog::error("Failed to download asset '{}': {}", asset->GetName(), error);
    // The entity may be gone by now. The caller is told of the failed download all the same.
    if (const auto target = world.GetByUUID(id)) world::ReleaseTaskHandle(*target, world::kConfigureTask, *task);
    on_done({ConfigureOutcome::kDownloadFailed, std::move(error)});
  };
  *task = world.ctx().get<world::TaskSystemRef>().SubmitTask(spec);
  world::SetTaskHandle(entity, world::kConfigureTask, *task);
}

void SubmitAssetConfigureTask(world::World& world, world::Entity entity, const AssetPtr& asset) {
  SubmitAssetConfigureTask(world, entity, asset, [&world, name = asset->GetName()](const ConfigureResult& result) {
    // A deleted entity or an overtaken request is no failure to the user, so neither is shown.
    if (result.outcome == ConfigureOutcome::kDownloadFailed) {
      world::DisplayErrorNotification(world, fmt::format("Failed to configure asset '{}': {}", name, result.error));
    } else if (result.outcome == ConfigureOutcome::kLoadFailed) {
      world::DisplayErrorNotification(world, fmt::format("Failed to configure asset '{}'", name));
    }
  });
}

}  // namespace asslib
