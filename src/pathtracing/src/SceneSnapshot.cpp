#include "SceneSnapshot.h"

#include "world/Dirty.h"
#include "world/Find.h"
#include "world/materials/UnusedTextures.h"

namespace engine {

namespace {

template <class Component>
bool IsAnyDirty(world::World& world) {
  return !world.view<world::Dirty, Component>().empty();
}

template <class T>
using TablePart = world::RenderData::Part<world::RenderData::Table<T>>;

// A table of all entities with the component. Only those that are marked are copied: a scene may have a million
// objects, of which somebody drags one. Where some were deleted, the table is made anew.
template <class Component>
void CaptureTable(world::World& world, TablePart<Component>& part, bool some_deleted = false) {
  using Table = world::RenderData::Table<Component>;
  auto table = some_deleted ? std::make_shared<Table>() : std::make_shared<Table>(*part);
  for (const auto& [entity, id, component] : world.view<world::Dirty, util::UUID, Component>().each()) {
    table->Set(id, component);
  }

  // Some are gone, or came without a mark.
  if (table->GetSize() != world.view<Component>().size()) {
    *table = {};
    for (const auto& [entity, id, component] : world.view<util::UUID, Component>().each()) table->Set(id, component);
  }
  part = std::move(table);
}

void CaptureTable(world::World& world, TablePart<std::shared_ptr<const world::ScatterInstanceData>>& part) {
  auto table = std::make_shared<world::RenderData::Table<std::shared_ptr<const world::ScatterInstanceData>>>();
  for (const auto& [entity, id, instances] : world.view<util::UUID, world::ScatterInstances>().each()) {
    if (instances.data) table->Set(id, instances.data);  // null until the first generation
  }
  part = std::move(table);
}

void CaptureTable(world::World& world, TablePart<world::LightRenderData>& part) {
  auto table = std::make_shared<world::RenderData::Table<world::LightRenderData>>();
  for (const auto& [entity, id, light, light_to_world] :
       world.view<util::UUID, world::Light, world::LightToWorld>().each()) {
    table->Set(id, {light, light_to_world});
  }
  part = std::move(table);
}

// Settings of which a world has one: the changed one counts.
template <class Component>
bool CaptureSettings(world::World& world, world::RenderData::Part<Component>& part) {
  const entt::entity dirty = world.view<world::Dirty, Component>().front();
  if (dirty == entt::null) return false;
  part = std::make_shared<Component>(world.get<Component>(dirty));
  return true;
}

}  // namespace

bool SceneSnapshot::Capture(world::World& world) {
  bool changed = false;
  const auto capture = [&](bool needed, auto copy) {
    if (!needed) return;
    copy();
    changed = true;
  };

  // A notice has to go even if a dirty entity would do, hence no short cuts.
  const bool some_deleted = world.ctx().erase<world::MaterialDeleted>();
  capture(some_deleted || IsAnyDirty<world::ImageData>(world),
          [&] { CaptureTable(world, data_.images, some_deleted); });
  capture(some_deleted || IsAnyDirty<world::Texture>(world),
          [&] { CaptureTable(world, data_.textures, some_deleted); });
  capture(some_deleted || IsAnyDirty<world::Material>(world),
          [&] { CaptureTable(world, data_.materials, some_deleted); });

  const bool meshes_deleted = world.ctx().erase<world::MeshDeleted>();
  capture(meshes_deleted || IsAnyDirty<world::Mesh>(world), [&] { CaptureTable(world, data_.meshes, meshes_deleted); });
  const bool objects_deleted = world.ctx().erase<world::ObjectDeleted>();
  capture(objects_deleted || IsAnyDirty<world::Object>(world),
          [&] { CaptureTable(world, data_.objects, objects_deleted); });
  capture(world.ctx().erase<world::ScatterDeleted>() || IsAnyDirty<world::ScatterInstances>(world),
          [&] { CaptureTable(world, data_.scatters); });
  capture(world.ctx().erase<world::LightDeleted>() || IsAnyDirty<world::Light>(world),
          [&] { CaptureTable(world, data_.lights); });

  changed |= CaptureCamera(world);
  changed |= CaptureSettings(world, data_.render_method);
  changed |= CaptureSettings(world, data_.environment);
  return changed;
}

bool SceneSnapshot::CaptureCamera(world::World& world) {
  const auto entity = world::FindNewestEntity<world::Camera>(world);
  if (!entity) return false;

  // The window resizes the picture without marking the camera.
  const auto& camera = entity->Get<world::Camera>();
  if (has_camera_ && !entity->Has<world::Dirty>() && data_.camera->resolution == camera.resolution) return false;

  data_.camera = std::make_shared<world::Camera>(camera);
  has_camera_ = true;
  return true;
}

}  // namespace engine
