/*
 * Turns preview requests on materials into background renders and puts the finished pictures back
 * on the entities as thumbnails. OnUpdate takes a request off, stops the render still running for
 * that material and submits a new one. The worker gets a JSON copy of the material and touches no
 * world. The callbacks find the entity again by its UUID, since it may be gone by then. They hold
 * the world by reference, so it has to outlive them.
 */
#include "materialpreview/MaterialPreviewSystem.h"

#include <spdlog/spdlog.h>

#include <memory>
#include <stdexcept>

#include "PreviewThumbnail.h"
#include "materialpreview/MaterialPreview.h"
#include "world/World.h"
#include "world/documents/MaterialSerializer.h"
#include "world/materials/Material.h"
#include "world/materials/MaterialRequests.h"
#include "world/systems/TaskHandles.h"
#include "world/systems/TaskSystem.h"

namespace materialpreview {

namespace {

// Requests the stop without waiting, so the old task may still be running when this returns.
void CancelPreview(world::ConstEntity material) {
  const world::TaskHandle* task = world::FindTaskHandle(material, world::kMaterialPreviewTask);
  if (task && !task->IsComplete()) task->RequestCancellation();
}

void StartPreview(world::World& world, world::Entity material, int samples) {
  const util::UUID id = material.Get<util::UUID>();
  const std::string name = material.Get<world::EntityName>().name;
  const auto image = std::make_shared<PreviewImage>();
  // Filled after submission, but the callbacks are built before it; through the shared pointer
  // they read the handle later.
  const auto task = std::make_shared<world::TaskHandle>();

  world::TaskSpec spec;
  spec.name = fmt::format("Material preview for '{}'", name);
  // The captures are evaluated here, before submission, so later edits to the material don't reach
  // this render.
  spec.cancellable_work = [id, image, document = world::SerializeMaterialToJson(world, material),
                           options = MakeMaterialPreviewOptions(world, material, samples)](std::stop_token stop) {
    *image = RenderMaterialPreviewBlocking(document, id, options, stop).image;
    // An image that was completed counts as a success even if a stop was requested meanwhile.
    if (*image) return;
    throw std::runtime_error(stop.stop_requested() ? "Material preview cancelled"
                                                   : "Failed to render material preview");
  };
  spec.on_success = [&world, id, image, task] {
    const auto entity = world.GetByUUID(id);
    if (!entity) {
      spdlog::error("Material entity with ID {} not found after rendering.", id);
      return;
    }
    SetPreviewThumbnail(world, *entity, "_preview", *image);
    world::ReleaseTaskHandle(*entity, world::kMaterialPreviewTask, *task);
  };
  spec.on_failure = [&world, id, name, task](const std::string& error) {
    spdlog::error("Failed to render material preview for '{}': {}", name, error);
    if (const auto entity = world.GetByUUID(id)) world::ReleaseTaskHandle(*entity, world::kMaterialPreviewTask, *task);
  };
  *task = world.ctx().get<world::TaskSystemRef>().SubmitTask(spec);
  world::SetTaskHandle(material, world::kMaterialPreviewTask, *task);
}

}  // namespace

void MaterialPreviewSystem::OnUpdate(world::World& world) {
  for (const entt::entity id : world.view<world::Material, world::MaterialPreviewRequest>()) {
    const world::Entity material = world.GetEntity(id);
    material.Remove<world::MaterialPreviewRequest>();
    // Has to come before StartPreview, which stores the new handle under the same task key.
    CancelPreview(material);
    StartPreview(world, material, samples_);
  }
}

void MaterialPreviewSystem::OnDestroy(world::World& world) {
  for (const entt::entity id : world.view<world::TaskHandlesComponent>()) CancelPreview(world.GetEntity(id));
}

}  // namespace materialpreview
