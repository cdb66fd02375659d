/*
 * Draws the inspector blocks for an imported SketchUp model: the model itself, component
 * definitions, instances, layers, Skatter compositions and the object tree. The public functions
 * at the end read the world anew on each call and emit ImGui rows through the helpers above them.
 * Definitions and instances are picked in a table, and the pick is kept as a UUID in the
 * SketchUpInspectorSelection of the world context, then looked up again to draw the details below
 * the table. Trees are drawn by recursion, where an opened node has to be matched by a TreePop.
 */
#include <fmt/format.h>

#include <map>

#include "scene_editor/inspectors/InspectorTable.h"
#include "scene_editor/inspectors/SketchUpBlocks.h"
#include "scene_editor/lights/LightTypes.h"
#include "widgets/ImTwoColumnLayout.h"
#include "widgets/ReadOnlyFields.h"
#include "widgets/Text.h"
#include "world/Find.h"
#include "world/scene/Object.h"
#include "world/scene/Relationship.h"
#include "world/sketchup/Skatter.h"
#include "world/sketchup/SketchUpComponents.h"
#include "world/sketchup/SketchUpLayers.h"
#include "world/sketchup/SketchUpModel.h"

namespace gui {
namespace {

using world::SketchUpComponentDefinition;
using world::SketchUpInstanceOrGroup;

// Combines two sources: the face count comes from the SketchUp mesh passed in, the triangle and
// vertex counts from the world::Mesh entity found by mesh_id. If there is no such entity, only the
// UUID and the face count are shown.
void DrawSketchUpMeshInfo(world::World& world, util::UUID mesh_id, const world::SketchUpMesh& faces,
                          ImTwoColumnLayout& layout) {
  layout.DrawUuid("Mesh UUID", mesh_id);
  layout.DrawSizeT("SketchUp Faces Count", faces.GetFaces().size());
  const auto entity = world::FindWith<world::Mesh>(world, mesh_id);
  if (!entity) return;
  const world::TriangleMesh& mesh = *entity->Get<world::Mesh>().mesh;
  layout.DrawSizeT("Triangle Count", mesh.index.size());
  layout.DrawSizeT("Vertex Count", mesh.vertex.size());
}

// Walks the linked list of siblings from first_child until next_sibling is empty. Children need a
// Relationship of their own, as it is fetched with Get. The next link is read after draw returns,
// so draw must not unlink the child. An entity without a Relationship counts as having no
// children.
void DrawChildren(world::ConstEntity parent, void (*draw)(world::ConstEntity)) {
  const auto* links = parent.TryGet<world::Relationship>();
  if (!links) return;
  for (auto child = links->first_child; child; child = child->Get<world::Relationship>().next_sibling) draw(*child);
}

void DrawObjectRows(world::ConstEntity entity, const world::Object& object) {
  const auto* links = entity.TryGet<world::Relationship>();
  ImTwoColumnLayout layout;
  layout.DrawUuid("Object UUID", entity.Get<util::UUID>());
  // An entity with no Relationship and one whose parent is empty are both shown as roots.
  if (links && links->parent) {
    layout.DrawUuid("Parent Object ID", links->parent->Get<util::UUID>());
  } else {
    layout.DrawTextBox("Parent Object ID", "No Parent [Root Object]");
  }
  layout.DrawUuid("Mesh UUID", object.mesh_id);
  if (object.material_id) {
    layout.DrawUuid("Material UUID", *object.material_id);
  } else {
    layout.DrawTextBox("Material UUID", "No Material Override");
  }
  layout.DrawMatrixReadOnly("Global Transform", object.object_to_world);
  layout.DrawMatrixReadOnly("Local Transform", object.local);
}

void DrawObjectHierarchyNode(world::ConstEntity entity) {
  // The UUID serves as both label and ImGui id, which keeps siblings apart. A closed node returns
  // here, since ImGui wants TreePop only after a TreeNode that returned true, and its subtree is
  // not visited at all.
  if (!ImGui::TreeNode(fmt::to_string(entity.Get<util::UUID>()).c_str())) return;
  // The others are lights.
  if (const auto* object = entity.TryGet<world::Object>()) DrawObjectRows(entity, *object);
  DrawChildren(entity, DrawObjectHierarchyNode);
  ImGui::TreePop();
}

// Shows one instance and then the tree of world objects that belongs to it. The component is taken
// by non-const reference because the transformation row edits it in place.
void DrawInstance(world::World& world, world::Entity entity) {
  auto& instance = entity.Get<SketchUpInstanceOrGroup>();
  ImTwoColumnLayout layout;
  layout.DrawTextBox("Name", instance.name);
  layout.DrawId("SketchUp Entity ID", instance.id.Value());
  layout.DrawId("Component Definition ID", instance.definition_id.Value());
  if (instance.parent_definition_id) {
    layout.DrawId("Parent Definition ID", instance.parent_definition_id->Value());
  } else {
    layout.DrawTextBox("Parent", "Model");
  }
  // The matrix is changed directly in the component, so the entity has to be marked dirty by hand,
  // and only when the row reports a change; otherwise merely showing the instance would mark it on
  // each frame.
  if (layout.DrawMatrix("Local Transformation", instance.transform)) entity.MarkDirty();
  if (instance.material_id) {
    layout.DrawId("Instance Material", instance.material_id->Value());
  } else {
    layout.DrawTextBox("Instance Material", "No Material");
  }
  if (instance.texture_scale) {
    // Passes the address of x as the start of two floats, which relies on y following it directly
    // in memory.
    layout.DrawFloat2ReadOnly("Texture Scale", &instance.texture_scale->x, "%.5f");
  } else {
    layout.DrawTextBox("Texture Scale", "No Texture Scale");
  }

  layout.DrawHeader("Object Hierarchy");
  const auto* tree = entity.TryGet<world::ObjectTreeRoot>();
  // The root is empty both when the instance has no ObjectTreeRoot and when its UUID finds no
  // entity. In either case the header stays with nothing under it.
  if (const auto root = tree ? world.GetByUUID(tree->id) : std::nullopt) DrawObjectHierarchyNode(*root);
}

void DrawLayerRow(world::ConstEntity entity) {
  const auto& layer = entity.Get<world::SketchUpLayer>();
  const ScopedId id(entity.Get<util::UUID>());
  // The true makes this a row without children: no TreePop follows, unlike for a folder. The UUID
  // pushed above keeps layers of the same name from sharing an ImGui id.
  DrawNodeCell(layer.name, true);
  DrawCells(layer.id.Value(), entity.Get<util::UUID>());
  DrawEyeCell(layer.visible);
  DrawEyeCell(layer.effective_visible);
}

// Draws the folder, then if it is open its layers and after them its inner folders by recursion.
// TreePop comes last so that all of these are indented under the folder.
void DrawLayerFolderRow(world::World& world, world::ConstEntity entity) {
  const auto& folder = entity.Get<world::SketchUpLayerFolder>();
  const ScopedId id(entity.Get<util::UUID>());
  const bool open = DrawNodeCell(folder.name);
  // A folder shows neither id nor UUID, but the two empty cells are needed to keep the eyes in the
  // fourth and fifth columns.
  DrawCells("", "");
  DrawEyeCell(folder.visible);
  DrawEyeCell(folder.effective_visible);
  if (!open) return;
  for (const util::UUID uuid : folder.layer_uuids) {
    // A UUID that no longer leads to an entity with the expected component is skipped without a
    // row.
    if (const auto layer = world::FindWith<world::SketchUpLayer>(world, uuid)) DrawLayerRow(*layer);
  }
  for (const util::UUID uuid : folder.folder_uuids) {
    if (const auto inner = world::FindWith<world::SketchUpLayerFolder>(world, uuid)) DrawLayerFolderRow(world, *inner);
  }
  ImGui::TreePop();
}

// The name stays empty until an instance of the group leads to a named definition; the count does
// not depend on that.
struct SkatterGroup {
  std::string definition_name;
  std::size_t count = 0;
};
// By composition, then by the id of the definition.
using SkatterGroups = std::map<std::string, std::map<int, SkatterGroup>>;

// Counts instances in one pass. Three instances of definition 7 and one of definition 9 in the
// composition "Trees" give groups["Trees"] = {7: count 3, 9: count 1}. The maps are sorted, so
// rows keep their order between frames whatever the order of the view.
SkatterGroups GroupSkatterInstances(world::World& world) {
  SkatterGroups groups;
  for (const auto [id, composition, instance] :
       world.view<const world::SkatterCompositionId, const SketchUpInstanceOrGroup>().each()) {
    SkatterGroup& group = groups[composition.name][instance.definition_id.Value()];
    // Counted before the name is looked up, because the continue below would otherwise drop
    // instances that have no reference to a definition.
    ++group.count;
    const auto* reference = world.try_get<world::SketchUpComponentDefinitionEntityRef>(id);
    // The lookup runs only until the group has a name; later instances of the same definition skip
    // it.
    if (!group.definition_name.empty() || !reference) continue;
    const auto definition = world::FindWith<SketchUpComponentDefinition>(world, reference->id);
    if (definition) group.definition_name = definition->Get<SketchUpComponentDefinition>().name;
  }
  return groups;
}

// Each branch fills the five columns after the hierarchy cell, so a change to the columns of
// DrawObjectTreeBlock has to be made in all three. The light is tested first, so an entity with
// both components is shown as a light.
void DrawObjectTreeRow(world::ConstEntity entity) {
  const util::UUID uuid = entity.Get<util::UUID>();
  const ScopedId id(uuid);
  const bool open = DrawNodeCell(fmt::to_string(uuid));
  if (const auto* light = entity.TryGet<world::Light>()) {
    const LightTypeLook type = GetLook(light->type);
    DrawCells(fmt::format("{} {}", type.glyph, type.short_label), light->name);
    DrawEyeCell(light->enabled);
    DrawDisabledCell("--");
    DrawDisabledCell("--");
  } else if (const auto* object = entity.TryGet<world::Object>()) {
    DrawCells("\uE067 Object", uuid);
    DrawEyeCell(object->visible);
    object->material_id ? DrawCells(*object->material_id) : DrawDisabledCell("None");
    DrawCells(object->mesh_id);
  } else {
    DrawCells("", "", "", "", "");
  }
  if (!open) return;
  DrawChildren(entity, DrawObjectTreeRow);
  ImGui::TreePop();
}

// Starts a tree at those entities with the component that have no parent; the rest are reached
// through their parents. The view also asks for a Relationship, so an entity without one is not
// listed.
template <class Component>
void DrawRoots(world::World& world) {
  for (const auto [id, component, links] : world.view<const Component, const world::Relationship>().each()) {
    if (!links.parent) DrawObjectTreeRow(world.GetEntity(id));
  }
}

}  // namespace

void DrawModelBlock(world::World& world) {
  auto* model = world.ctx().find<world::SketchUpModel>();
  if (!model) return;
  ImTwoColumnLayout layout;
  layout.DrawPathReadOnly("SKP File", model->path);
  layout.DrawMatrix("Edit Transform", model->edit_transform.transform);
  layout.DrawMatrix("Inverse Edit Transform", model->edit_transform.inverse);
  layout.DrawUuid("Object UUID", model->object_id);
  layout.DrawRow("Serialized JSON", nullptr, [&] {
    DrawReadOnlyMultilineTextBox(model->json);
    if (ImGui::Button("Copy")) ImGui::SetClipboardText(model->json.c_str());
  });
  // Given the same layout, so the mesh rows continue the two columns above.
  DrawSketchUpMeshInfo(world, model->mesh_id, model->mesh, layout);
}

void DrawDefinitionsBlock(world::World& world) {
  // Held by reference, so that a pick made in the table is seen by the lookup below in the same
  // call. The selection must already be in the context, as get, unlike find, does not allow for
  // its absence.
  util::UUID& selected = world.ctx().get<SketchUpInspectorSelection>().definition;
  // The table lives only as long as this if statement, so it is closed before the details are
  // drawn.
  if (const InspectorTable table("ComponentDefinitionsTable", {{"ID", 60}, {"#Children", 80}, {"Name", 160}}); table) {
    for (const auto [id, definition] : world.view<const SketchUpComponentDefinition>().each()) {
      DrawEntityCell(world.GetEntity(id), definition.id.Value(), selected);
      DrawCells(definition.instances.size(), definition.name);
    }
  }

  // Finds nothing when no definition is selected or the selected one is gone, and then only the
  // table is shown.
  const auto entity = world::FindWith<SketchUpComponentDefinition>(world, selected);
  if (!entity) return;
  const auto& definition = entity->Get<SketchUpComponentDefinition>();
  ImTwoColumnLayout layout;
  layout.DrawTextBox("Name", definition.name);
  layout.DrawTextBoxMultilineReadOnly("Description", definition.description);
  layout.DrawId("SketchUp Entity ID", definition.id.Value());
  layout.DrawUuid("Entity UUID", selected);
  if (const auto* faces = entity->TryGet<world::SketchUpMeshRef>()) {
    DrawSketchUpMeshInfo(world, faces->mesh_id, faces->mesh, layout);
  }
}

void DrawInstancesBlock(world::World& world) {
  util::UUID& selected = world.ctx().get<SketchUpInspectorSelection>().instance;
  if (const InspectorTable table("InstancesTable", {{"ID", 60}, {"Name", 160}, {"Type", 80}}); table) {
    for (const auto [id, instance] : world.view<const SketchUpInstanceOrGroup>().each()) {
      DrawEntityCell(world.GetEntity(id), instance.id.Value(), selected);
      DrawCells(instance.name, instance.id.IsGroup() ? "Group" : "Instance");
    }
  }
  if (const auto entity = world::FindWith<SketchUpInstanceOrGroup>(world, selected)) DrawInstance(world, *entity);
}

void DrawLayersBlock(world::World& world) {
  const auto* active = world.ctx().find<world::SketchUpActiveLayer>();
  DrawWrappedText(active ? "Active layer: " + active->name : "No active layer selected");
  const InspectorTable table("LayerTreeView",
                             {{"Name", 160}, {"Id", 50}, {"UUID", 80}, {"Visibility", 40}, {"Calc. Visibility", 40}});
  if (!table) return;
  // The second component marks the top level. Layers within folders lack a row here and are drawn
  // by their folder instead.
  for (const entt::entity id : world.view<world::SketchUpLayer, world::SketchUpRootLayer>()) {
    DrawLayerRow(world.GetEntity(id));
  }
  for (const entt::entity id : world.view<world::SketchUpLayerFolder, world::SketchUpRootLayerFolder>()) {
    DrawLayerFolderRow(world, world.GetEntity(id));
  }
}

void DrawSkatterBlock(world::World& world) {
  const SkatterGroups compositions = GroupSkatterInstances(world);
  if (compositions.empty()) return ImGui::TextDisabled("No Skatter compositions found");
  const InspectorTable table("SkatterCompositionsTable",
                             {{"Composition / Definition", 180}, {"Definition ID", 100}, {"Instance Count", 100}});
  if (!table) return;
  for (const auto& [name, groups] : compositions) {
    // The same definition may occur in several compositions, so its id is unique only within the
    // scope of the composition's name.
    const ScopedId composition_id(name.c_str());
    const bool open = DrawNodeCell(name);
    DrawDisabledCell("--");
    DrawDisabledCell("--");
    // A closed composition pushed no tree node, so it has to skip the TreePop at the end of the
    // loop.
    if (!open) continue;
    for (const auto& [definition_id, group] : groups) {
      const ScopedId id(definition_id);
      DrawNodeCell(group.definition_name.empty() ? "<unnamed>" : group.definition_name, true);
      DrawCells(definition_id, group.count);
    }
    ImGui::TreePop();
  }
}

void DrawObjectTreeBlock(world::World& world) {
  const InspectorTable table(
      "ObjectTreeTable",
      {{"Hierarchy", 200}, {"Type", 160}, {"Name/UUID", 150}, {"Visible", 60}, {"Material", 120}, {"Mesh", 120}});
  if (!table) return;
  // Objects without a parent come first, then lights without one. Lights below an object appear
  // within its tree.
  DrawRoots<world::Object>(world);
  DrawRoots<world::Light>(world);
}

}  // namespace gui
