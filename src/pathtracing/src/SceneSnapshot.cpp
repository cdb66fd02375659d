#include "SceneSnapshot.h"

#include "world/Dirty.h"
#include "world/World.h"

namespace engine {

namespace {

template <class Component>
bool IsAnyDirty(world::World& world) {
  return !world.view<world::Dirty, Component>().empty();
}

template <class Notice>
bool TakeNotice(world::World& world) {
  if (!world.ctx().contains<Notice>()) return false;
  world.ctx().erase<Notice>();
  return true;
}

// A new table of all entities with the components; `make_value` turns them into an entry.
template <class... Components, class Value, class MakeValue>
void CaptureTable(world::World& world, world::RenderData::Part<world::RenderData::Table<Value>>& part,
                  MakeValue make_value) {
  auto table = std::make_shared<world::RenderData::Table<Value>>();
  table->reserve(part->size());
  world.view<util::UUID, Components...>().each(
      [&](auto, util::UUID id, const Components&... components) { table->emplace(id, make_value(components...)); });
  part = std::move(table);
}

template <class Component>
void CaptureTable(world::World& world, world::RenderData::Part<world::RenderData::Table<Component>>& part) {
  CaptureTable<Component>(world, part, [](const Component& component) { return component; });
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

  capture(IsAnyDirty<world::ImageData>(world), [&] { CaptureTable(world, data_.images); });
  capture(IsAnyDirty<world::Texture>(world), [&] { CaptureTable(world, data_.textures); });
  capture(IsAnyDirty<world::Material>(world), [&] { CaptureTable(world, data_.materials); });

  // A notice has to go even if a dirty entity would do, hence no short cut.
  capture(TakeNotice<world::MeshDeleted>(world) | IsAnyDirty<world::Mesh>(world),
          [&] { CaptureTable(world, data_.meshes); });
  capture(TakeNotice<world::ObjectDeleted>(world) | IsAnyDirty<world::Object>(world),
          [&] { CaptureTable(world, data_.objects); });
  capture(TakeNotice<world::ScatterDeleted>(world) | IsAnyDirty<world::ScatterInstances>(world), [&] {
    auto scatters = std::make_shared<world::RenderData::Table<std::shared_ptr<const world::ScatterInstanceData>>>();
    for (const auto& [entity, id, instances] : world.view<util::UUID, world::ScatterInstances>().each()) {
      if (instances.data) scatters->emplace(id, instances.data);  // null until the first generation
    }
    data_.scatters = std::move(scatters);
  });
  capture(TakeNotice<world::LightDeleted>(world) | IsAnyDirty<world::Light>(world), [&] {
    CaptureTable<world::Light, world::LightToWorld>(
        world, data_.lights, [](const world::Light& light, const world::LightToWorld& light_to_world) {
          return world::LightRenderData{light, light_to_world};
        });
  });

  changed |= CaptureCamera(world);
  changed |= CaptureSettings(world, data_.render_method);
  changed |= CaptureSettings(world, data_.environment);
  return changed;
}

bool SceneSnapshot::CaptureCamera(world::World& world) {
  const entt::entity entity = world.view<world::Camera>().front();
  if (entity == entt::null) return false;

  // The window resizes the picture without marking the camera.
  const world::Camera& camera = world.get<world::Camera>(entity);
  if (has_camera_ && !world.all_of<world::Dirty>(entity) && data_.camera->resolution == camera.resolution) return false;

  data_.camera = std::make_shared<world::Camera>(camera);
  has_camera_ = true;
  return true;
}

}  // namespace engine
