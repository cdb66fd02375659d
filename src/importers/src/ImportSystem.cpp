/*
 * Serves a world::SceneImportRequest by loading the file in a background task into a scratch world
 * and copying the result into the open one. The DisplaySceneLoaderRequest in the context of the
 * open world doubles as the mark of a running import: OnUpdate starts nothing while it is there,
 * so every way an import can end has to remove it. Failures end as SceneImportFailed in the
 * context, together with an error notification.
 */
#include "importers/ImportSystem.h"

#include <spdlog/spdlog.h>

#include <memory>
#include <stdexcept>

#include "importers/ImporterFactory.h"
#include "world/CopyEntity.h"
#include "world/Find.h"
#include "world/SceneSettings.h"
#include "world/app/AppRequests.h"
#include "world/app/Notifications.h"
#include "world/images/ImageCache.h"
#include "world/images/ImageData.h"
#include "world/images/MissingImages.h"
#include "world/materials/Material.h"
#include "world/materials/Texture.h"
#include "world/rendering/RenderRequests.h"
#include "world/scatter/Scatter.h"
#include "world/scatter/ScatterSources.h"
#include "world/scene/Light.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"
#include "world/scene/VerticalFov.h"
#include "world/systems/TaskSystem.h"

namespace importer {
namespace {

// What an import brings into the scene. Entities with none of these, such as bookkeeping of a host, stay behind.
using ImportedComponents =
    decltype(world::SceneSettings() +
             world::ComponentList<world::ImageData, world::Light, world::LightToWorld, world::Material, world::Mesh,
                                  world::Object, world::Scatter, world::ScatterSources, world::SortKey, world::Texture,
                                  world::VerticalFov>());

// The unnamed first parameter exists only so that the component types can be deduced from a list.
template <class... Components>
void CopyEntitiesWithAnyOf(world::ComponentList<Components...>, const world::World& source, world::World& destination) {
  for (const entt::entity id : source.view<entt::entity>()) {
    if (source.any_of<Components...>(id)) world::CopyEntity<Components...>(destination, source.GetEntity(id));
  }
}

void AddToScene(const world::World& imported, world::World& world) {
  // Has to be asked before the copy, after which the imported objects would count too.
  const bool was_empty = world.view<world::Object>().empty();
  CopyEntitiesWithAnyOf(ImportedComponents(), imported, world);
  for (const entt::entity id : world.view<entt::entity>()) world.GetEntity(id).MarkDirty();
  // Notifications raised during loading were left in the scratch world and would vanish with it.
  if (const auto* told = imported.ctx().find<world::DisplayNotificationRequests>()) {
    for (const world::Notification& notification : told->notifications) world::DisplayNotification(world, notification);
  }
  if (!was_empty) {
    world::DisplayNotification(
        world, {.message = "Added to the open scene. To see it alone, start Lumentide with it.", .action = {}});
  }
  // Counted over the whole scene after the copy, so images that were missing before are included.
  world::DisplayMissingImageFilesNotification(world, world::GetMissingImageFiles(world).size());
  world.ctx().emplace<world::StartRenderingRequest>();
  world.ctx().emplace<world::ResumeRenderingRequest>();  // whoever opens a scene wants to see it
  spdlog::info("Scene import completed successfully");
}

// An importer logs why it failed and leaves the cause in the world: thrown, it would be logged again.
void LoadScene(const util::Path& path, const std::shared_ptr<imaging::AggregateImageCache>& cache,
               world::World& world) {
  const auto importer = CreateImporter(path, cache);
  // No importer has run that could have logged or left a cause, so an exception is the right way
  // out here.
  if (!importer) throw std::runtime_error("Failed to create importer for scene");
  // emplace keeps a value that is already in the context. The cause left by ReportFailure
  // therefore survives, and this general text serves only an importer that returned false without
  // one.
  if (!importer->LoadFromFile(path, world)) world.ctx().emplace<ImportFailure>("Failed to load scene from file");
}

void StartImport(const util::Path& path, world::World& world) {
  const std::string file_name = path.GetFileName().ToString();
  // The failure of an earlier import must not be taken for one of this import.
  world.ctx().erase<world::SceneImportFailed>();
  if (!path.ExistsAsFile()) {
    world.ctx().emplace<world::SceneImportFailed>();
    world::DisplayErrorNotification(world, fmt::format("Failed to load scene: {}", file_name));
    return;
  }

  // Each import has a scratch world of its own, so that nothing of a failed one turns up later.
  const auto scratch = std::make_shared<world::World>();
  // The callbacks run after this function may have returned, so they hold the file name by value.
  // They refer to the open world itself, which must outlive the task.
  const auto stop_display = [&world] { world.ctx().erase<world::DisplaySceneLoaderRequest>(); };
  const auto tell_failure = [&world, file_name](const std::string& error) {
    world.ctx().emplace<world::SceneImportFailed>();
    world::DisplayErrorNotification(world, fmt::format("Failed to load scene '{}': {}", file_name, error));
  };
  // Set before the task is submitted: if the task ended first, its callback would find nothing to
  // remove, and the mark set afterwards would block all later imports.
  world.ctx().emplace<world::DisplaySceneLoaderRequest>(path);
  try {
    // The image cache is fetched during the capture, on the calling thread, so that the work
    // itself touches only the scratch world.
    world.ctx().get<world::TaskSystemRef>().SubmitTask({
        .name = fmt::format("Import scene '{}'", file_name),
        .work = [path, cache = world::GetImageCache(world), scratch] { LoadScene(path, cache, *scratch); },
        .cancellable_work = {},
        .on_success =
            [&world, scratch, stop_display, tell_failure] {
              stop_display();
              // LoadScene returns normally when an importer reports a failure, so a task that
              // succeeded does not yet mean that there is a scene.
              if (const auto* failure = scratch->ctx().find<ImportFailure>()) return tell_failure(failure->cause);
              try {
                AddToScene(*scratch, world);
              } catch (const std::length_error& error) {
                // There is room for what was imported, but not beside what was there before.
                tell_failure(error.what());
              }
            },
        .on_failure =
            [stop_display, tell_failure](const std::string& error) {
              stop_display();
              tell_failure(error);
            },
    });
  } catch (...) {
    // A task that could not be submitted runs no callback, so the mark has to be removed here or
    // OnUpdate would never start another import.
    stop_display();
    throw;
  }
}

}  // namespace

void ImportSystem::OnUpdate(world::World& world) {
  // A second request waits until the running import has ended.
  if (world.ctx().contains<world::DisplaySceneLoaderRequest>()) return;
  if (const auto request = world::TakeRequest<world::SceneImportRequest>(world)) StartImport(request->path, world);
}

}  // namespace importer
