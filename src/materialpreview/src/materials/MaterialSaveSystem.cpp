/*
 * Saves materials as packs in the user's asset directory, one background task for each request.
 * OnUpdate passes a request to StartSave, which copies what the worker needs out of the world. The
 * worker then renders a thumbnail and writes the archive. Failures travel as exceptions until
 * on_failure shows them to the user, while a success asks for a reload of the asset library.
 */
#include "materialpreview/MaterialSaveSystem.h"

#include <spdlog/spdlog.h>

#include <stdexcept>

#include "assetlibrary/AssetRequests.h"
#include "assetlibrary/materialpack/WritePacks.h"
#include "config/AppGlobals.h"
#include "materialpreview/MaterialPreview.h"
#include "world/World.h"
#include "world/app/Notifications.h"
#include "world/documents/MaterialSerializer.h"
#include "world/materials/Material.h"
#include "world/materials/MaterialRequests.h"
#include "world/systems/TaskHandles.h"
#include "world/systems/TaskSystem.h"

namespace materialpreview {

namespace {

// On a worker thread.
void Save(const std::string& document, util::UUID id, const asslib::MaterialPackDescriptor& descriptor,
          const PreviewRenderOptions& options, std::stop_token stop) {
  // Blocks the worker until the render ends. The thumbnail is part of the pack, so without an
  // image nothing is written.
  const MaterialPreview thumbnail = RenderMaterialPreviewBlocking(document, id, options, stop);
  if (!thumbnail.image) throw std::runtime_error("Failed to render material preview: " + thumbnail.error);

  const util::Path archive = config::AppGlobals::GetUserAssetDir() / descriptor.GenerateFilename();
  // Gets the image cache that the render used, along with the same JSON document, so picture and
  // pack describe the same state of the material.
  if (!asslib::CreateMaterialPack(archive, descriptor, document, thumbnail.image, options.image_cache)) {
    throw std::runtime_error("Failed to pack material");
  }
}

void StartSave(world::World& world, world::Entity material, const world::MaterialSaveRequest& request, int samples) {
  // The pack's id comes from a UUID made here, not from the material's own, which serves the
  // render alone.
  const asslib::MaterialPackDescriptor descriptor = {.id = fmt::format("{}", util::UUID()),
                                                     .material_name = request.material_name,
                                                     .author = request.author_name,
                                                     .category = request.category,
                                                     .tags = request.tags};
  world::TaskSpec spec;
  spec.name = fmt::format("Save material '{}'", material.Get<world::EntityName>().name);
  PreviewRenderOptions options = MakeMaterialPreviewOptions(world, material, samples);
  // Unlike a plain preview, which can be dropped when it is stopped, this picture is required by
  // the archive.
  options.is_needed_when_stopped = true;
  // Everything is captured by value: the request is removed from the entity right after StartSave,
  // while the task may still be waiting.
  spec.cancellable_work = [document = world::SerializeMaterialToJson(world, material), id = material.Get<util::UUID>(),
                           descriptor,
                           options](std::stop_token stop) { Save(document, id, descriptor, options, stop); };
  spec.on_success = [&world] {
    // The context holds one object of a type, so saves that finish close together leave a single
    // reload request.
    world.ctx().emplace<asslib::ReloadAssetLibraryRequest>();
    spdlog::debug("Material saved successfully");
  };
  spec.on_failure = [&world](const std::string& error) {
    const std::string message = fmt::format("Failed to save material: {}", error);
    spdlog::error("{}", message);
    world::DisplayErrorNotification(world, message);
  };
  world::SetTaskHandle(material, world::kMaterialSaveTask, world.ctx().get<world::TaskSystemRef>().SubmitTask(spec));
  spdlog::debug("Saving material '{}' with name '{}'", material, request.material_name);
}

}  // namespace

void MaterialSaveSystem::OnUpdate(world::World& world) {
  for (const entt::entity id : world.view<world::Material, world::MaterialSaveRequest>()) {
    const world::Entity material = world.GetEntity(id);
    StartSave(world, material, material.Get<world::MaterialSaveRequest>(), samples_);
    // Must follow StartSave, which reads the request through a reference into the component.
    material.Remove<world::MaterialSaveRequest>();
  }
}

}  // namespace materialpreview
