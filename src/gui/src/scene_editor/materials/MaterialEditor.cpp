/*
 * Draws the material page: a sorted list, a row of buttons and one panel for the shown material.
 * The list may change the selected id, FindShown then turns it into an entity, and the buttons and
 * the panel work on that. Which panel is open is a component of the material, so each one
 * remembers its own. Previews and reloads are only requested here, by adding components, while a
 * reset happens at once.
 */
#include <algorithm>
#include <string>
#include <vector>

#include "asset_manager/AssetDrag.h"
#include "scene_editor/NameList.h"
#include "scene_editor/Pages.h"
#include "scene_editor/TaskBar.h"
#include "scene_editor/materials/GlobalMappingEditor.h"
#include "scene_editor/materials/MaterialEditMode.h"
#include "scene_editor/materials/MaterialProperties.h"
#include "scene_editor/materials/MaterialSavePanel.h"
#include "util/Text.h"
#include "widgets/Buttons.h"
#include "world/Find.h"
#include "world/materials/ImageMapping.h"
#include "world/materials/MaterialRequests.h"
#include "world/sketchup/SketchUpMaterial.h"
#include "world/systems/TaskHandles.h"

namespace gui {
namespace {

struct Row {
  world::Entity entity;
  std::string key;
};

std::vector<Row> SortMaterials(world::World& world) {
  std::vector<Row> rows;
  for (const entt::entity id : world.view<world::Material>()) {
    // Materials that came out of a file have no key.
    const world::Entity entity = world.GetEntity(id);
    const auto* key = entity.TryGet<world::SortKey>();
    // The fallback is built from the current name in each frame, so a renamed material moves to
    // its new place at once.
    rows.push_back({entity, key ? key->text : util::ToLowerCase(entity.Get<world::EntityName>().name)});
  }
  std::ranges::stable_sort(rows, {}, &Row::key);
  return rows;
}

void DrawList(world::World& world, const std::vector<Row>& rows, std::optional<util::UUID>& selected_id) {
  const NameList list("##Materials");
  if (!list) return;
  const auto get_id = [](const Row& row) { return row.entity.Get<util::UUID>(); };
  if (world::TakeRequest<world::ScrollToMaterialSelectionRequest>(world)) {
    const auto selected = std::ranges::find(rows, selected_id.value_or(util::UUID(0)), get_id);
    if (selected != rows.end()) list.ScrollTo(static_cast<std::size_t>(selected - rows.begin()));
  }
  list.DrawRows(rows.size(), [&](std::size_t i) {
    const std::string label = NameList::MakeRowLabel(rows[i].entity.Get<world::EntityName>().name);
    // The reference leads into world::SelectedMaterial, so the buttons and the panel already show
    // the clicked material in this frame.
    if (ImGui::Selectable(label.c_str(), selected_id == get_id(rows[i]))) selected_id = get_id(rows[i]);
  });
}

std::optional<world::Entity> FindShown(world::World& world, const std::vector<Row>& rows,
                                       std::optional<util::UUID> selected_id) {
  // An id whose material is gone yields nothing, and the page then reports that none is selected.
  // The first row stands in only when there is no id, and it is not stored as the selection.
  if (selected_id) return world::FindWith<world::Material>(world, *selected_id);
  return rows.empty() ? std::nullopt : std::optional(rows.front().entity);
}

bool DrawNextButton(const char* label, const char* tooltip, bool enabled = true) {
  SameLineIfFits(GetButtonWidth(label));
  return DrawButton(label, tooltip, enabled);
}

// From any other panel, the button of a mode leads back to the properties.
void FollowModeButton(bool clicked, MaterialEditMode own, MaterialEditMode& mode) {
  // For the save button, kProperties becomes kSave, while kSave and kTextureMapping both become
  // kProperties. Going from one of these panels to the other therefore takes two clicks.
  if (clicked) mode = mode == MaterialEditMode::kProperties ? own : MaterialEditMode::kProperties;
  // Tests the mode after the click has been handled, so the line appears or goes in the same
  // frame. The caller drew the button while evaluating the arguments, so it is the latest item.
  if (mode == own) UnderlineItem();
}

void DrawPreviewButton(world::Entity entity) {
  const world::TaskHandle* task = world::FindTaskHandle(entity, world::kMaterialPreviewTask);
  // A task that is complete counts as none, so the button offers a new preview again.
  if (task && !task->IsComplete()) {
    if (DrawNextButton("Cancel Preview", "Cancels the current material preview.")) task->RequestCancellation();
  } else if (DrawNextButton("Preview", "Creates a preview for this material.")) {
    // A second click while the request is still there finds it and adds nothing.
    entity.GetOrEmplace<world::MaterialPreviewRequest>();
  }
}

void DrawButtons(world::World& world, world::Entity entity, MaterialEditMode& mode) {
  auto& material = entity.Get<world::Material>();
  FollowModeButton(
      DrawButton("Texture Mapping…", "Edit texture projection and UV settings for all image textures in this material.",
                 !world::GetImageTextures(world, material).empty()),
      MaterialEditMode::kTextureMapping, mode);
  FollowModeButton(
      DrawNextButton("Save Material…", "Saves this material to the local material library for later reuse."),
      MaterialEditMode::kSave, mode);
  if (world.ctx().get<world::MaterialPreviewMode>() == world::MaterialPreviewMode::kEnabled) DrawPreviewButton(entity);

  // Enabled only for materials that carry the SketchUp component.
  if (DrawNextButton("Reload", "Reloads this material using the settings configured in SketchUp.",
                     entity.Has<world::SketchUpMaterial>())) {
    entity.GetOrEmplace<world::ReloadSketchUpMaterial>();
  }
  if (DrawNextButton("Reset Material", "Resets this material to its default settings.")) {
    // Kept aside because the assignment below wipes the type too, and Init needs it to restore
    // defaults of the same kind.
    const world::MaterialType kind = material.type;
    material = {};
    material.Init(kind, world);
    entity.MarkDirty();
  }
}

// The mapping and save panels return true when they are finished, which leads back to the
// properties; those are drawn from the next frame on.
void DrawPanel(world::World& world, world::Entity entity, MaterialEditMode& mode) {
  switch (mode) {
    case MaterialEditMode::kTextureMapping:
      if (DrawGlobalMappingEditor(world, entity)) mode = MaterialEditMode::kProperties;
      break;
    case MaterialEditMode::kProperties:
      DrawMaterialProperties(world, entity);
      break;
    case MaterialEditMode::kSave:
      if (DrawMaterialSavePanel(world, entity)) mode = MaterialEditMode::kProperties;
      break;
  }
}

}  // namespace

void DrawMaterialEditor(world::World& world) {
  const std::vector<Row> rows = SortMaterials(world);
  std::optional<util::UUID>& selected_id = world.ctx().get<world::SelectedMaterial>().id;
  DrawList(world, rows, selected_id);
  const auto entity = FindShown(world, rows, selected_id);
  if (!entity) return ImGui::TextUnformatted("No material selected.");

  // Keeps the ImGui ids of equally labeled widgets apart between materials, so the state of a
  // widget does not carry over when the selection changes.
  const ScopedId id(entity->Get<util::UUID>());
  auto& mode = entity->GetOrEmplace<MaterialEditMode>(MaterialEditMode::kProperties);
  // Drawn before the panel, so that a click on a mode button opens the new panel in the same
  // frame.
  DrawButtons(world, *entity, mode);
  DrawInProgressTasks(*entity);
  DrawPanel(world, *entity, mode);
  ApplyDroppedAsset(world, *entity, asslib::AssetType::kMaterial);
}

}  // namespace gui
