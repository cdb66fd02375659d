/*
 * Lists the meshes and objects of the world by UUID and shows read-only details of the selected
 * one below each list. GeometrySelection in the world's context keeps both choices between frames.
 * DrawList writes a click to it before it looks the entity up, so the details follow in the same
 * frame, and they disappear when the entity does.
 */
#include <fmt/format.h>

#include <vector>

#include "scene_editor/NameList.h"
#include "scene_editor/Pages.h"
#include "scene_editor/ScrollRegion.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/SceneEditorLayout.h"
#include "world/Find.h"
#include "world/World.h"
#include "world/scene/Mesh.h"
#include "world/scene/Object.h"
#include "world/sketchup/SketchUpIds.h"

namespace gui {
namespace {

// Context value.
struct GeometrySelection {
  util::UUID mesh{0};
  util::UUID object{0};
};

// Returns the selected one, while it exists.
template <class Component>
std::optional<world::Entity> DrawList(world::World& world, const char* id, util::UUID& selected) {
  if (const NameList list(id, 7); list) {
    const auto view = world.view<const Component>();
    // DrawRows asks for rows by index, so the entities are copied from the view into a vector
    // first.
    const std::vector<entt::entity> entities(view.begin(), view.end());
    list.DrawRows(entities.size(), [&](std::size_t row) {
      const util::UUID uuid = world.get<util::UUID>(entities[row]);
      if (ImGui::Selectable(fmt::to_string(uuid).c_str(), uuid == selected)) selected = uuid;
    });
  }
  // Looks the UUID up afresh on each call, since an entity kept from an earlier frame could have
  // been destroyed.
  return world::FindWith<Component>(world, selected);
}

void DrawMesh(world::ConstEntity entity) {
  const world::TriangleMesh& mesh = *entity.Get<world::Mesh>().mesh;
  SceneEditorLayout layout;
  const SceneEditorLayout::Section section(layout);
  layout.AddCopyableId("Mesh UUID", entity.Get<util::UUID>());
  layout.AddImmutableText("Vertex Count", std::to_string(mesh.vertex.size()));
  layout.AddImmutableText("Index Count", std::to_string(mesh.index.size()));
  // Only meshes that carry the ID of a component definition get this row.
  if (const auto* definition = entity.TryGet<world::SketchUpComponentDefinitionId>()) {
    layout.AddCopyableId("SketchUp Component Definition ID", definition->Value());
  }
}

void DrawObject(world::ConstEntity entity) {
  const auto& object = entity.Get<world::Object>();
  SceneEditorLayout layout;
  const SceneEditorLayout::Section section(layout);
  layout.AddCopyableId("Object UUID", entity.Get<util::UUID>());
  layout.AddCopyableId("Mesh UUID", object.mesh_id);
  layout.AddLabel("Object to World");
  DrawMatrix3x4ReadOnly(object.object_to_world);
  layout.AddLabel("Local");
  DrawMatrix3x4ReadOnly(object.local);
}

}  // namespace

void DrawGeometryEditor(world::World& world) {
  const ScrollRegion page("GeometryEditor");
  if (!page) return;

  // An existing value stays as it is, so the selection isn't reset on each frame.
  auto& selection = world.ctx().emplace<GeometrySelection>();
  if (ImGui::CollapsingHeader("Meshes", ImGuiTreeNodeFlags_DefaultOpen)) {
    // Both sections have widgets with equal labels, such as "Mesh UUID". The scope keeps their
    // ImGui IDs apart.
    const ScopedId id("Meshes");
    if (const auto mesh = DrawList<world::Mesh>(world, "##Meshes", selection.mesh)) DrawMesh(*mesh);
  }
  if (ImGui::CollapsingHeader("Objects", ImGuiTreeNodeFlags_DefaultOpen)) {
    const ScopedId id("Objects");
    if (const auto object = DrawList<world::Object>(world, "##Objects", selection.object)) DrawObject(*object);
  }
}

}  // namespace gui
