/*
 * Draws the scatter list: a sorted table, the buttons under it, and a hint while there is nothing
 * to list. The selection lives in the world context as a SelectedScatter that holds a UUID, so the
 * table, the buttons and the caller all look it up there. DrawScatterList must put that value in
 * place before the rest runs, since Select uses a plain get. Entities are collected before
 * drawing, and the buttons that create or delete scatters come after the table loop.
 */
#include "scene_editor/scatter/ScatterList.h"

#include <algorithm>
#include <vector>

#include "style/ImGui.h"
#include "style/Scaled.h"
#include "style/Scopes.h"
#include "widgets/Buttons.h"
#include "widgets/Text.h"
#include "world/World.h"
#include "world/scatter/ScatterInstances.h"
#include "world/scatter/ScatterSelection.h"

namespace gui {
namespace {

// Context value, while a name is being typed.
struct ScatterRename {
  // Tells which row the text belongs to, as the context holds one rename at a time.
  util::UUID scatter;
  std::string text;
};

std::string& GetName(world::Entity scatter) { return scatter.Get<world::EntityName>().name; }

// Needs the SelectedScatter that DrawScatterList emplaces at its start.
void Select(world::World& world, world::Entity scatter) {
  world.ctx().get<world::SelectedScatter>().id = scatter.Get<util::UUID>();
}

void DrawSwitch(world::Entity entity) {
  bool& enabled = entity.Get<world::Scatter>().enabled;
  // ImGui takes the widget ID from the part after ###, so the button keeps its identity when the
  // glyph changes with the state.
  if (!DrawFlatButton(enabled ? "\uE0BB###Enabled" : "\uE0BC###Enabled", enabled ? "Disable scatter" : "Enable scatter",
                      {-FLT_MIN, 0})) {
    return;
  }
  enabled = !enabled;
  entity.MarkDirty();
}

// Looks like text until it is clicked, which also selects the scatter.
void DrawName(world::World& world, world::Entity entity) {
  // The typed text stays in the context and reaches EntityName only when the edit ends. The table
  // is sorted by that name, so the row does not move while the user types.
  const util::UUID id = entity.Get<util::UUID>();
  const auto* rename = world.ctx().find<ScatterRename>();
  std::string text = rename && rename->scatter == id ? rename->text : GetName(entity);
  const ScopedColors plain{{ImGuiCol_FrameBg, IM_COL32_BLACK_TRANS}};
  ImGui::SetNextItemWidth(-FLT_MIN);
  ImGui::InputText("##Name", &text);

  if (ImGui::IsItemActivated()) Select(world, entity);
  if (ImGui::IsItemDeactivatedAfterEdit()) GetName(entity) = text;
  if (ImGui::IsItemActive()) {
    world.ctx().insert_or_assign(ScatterRename{id, text});
  } else if (rename && rename->scatter == id) {
    // Only the row that owns the rename drops it. Without the ID check, an inactive row would
    // erase the text being typed in another one.
    world.ctx().erase<ScatterRename>();
  }
}

void DrawTable(world::World& world, const std::vector<world::Entity>& scatters) {
  const ImGuiStyle& style = ImGui::GetStyle();
  const ScopedStyle frame_padding(ImGuiStyleVar_FramePadding, {style.FramePadding.x, Scaled(3)});
  const ScopedStyle cell_padding(ImGuiStyleVar_CellPadding, {style.CellPadding.x, Scaled(1)});
  constexpr ImGuiTableFlags kFlags =
      ImGuiTableFlags_ScrollY | ImGuiTableFlags_SizingStretchProp | ImGuiTableFlags_Borders;
  // The fixed height of five text lines gives ScrollY an area to scroll in. EndTable may only be
  // called when BeginTable returned true, hence the early return.
  if (!ImGui::BeginTable("##Scatters", 3, kFlags, {0, 5 * ImGui::GetTextLineHeightWithSpacing()})) return;
  ImGui::TableSetupColumn("##Enabled", ImGuiTableColumnFlags_WidthFixed, GetButtonWidth("\uE0BB"));
  ImGui::TableSetupColumn("##Name", ImGuiTableColumnFlags_WidthStretch, 1);
  ImGui::TableSetupColumn("##Instances", ImGuiTableColumnFlags_WidthFixed, ImGui::CalcTextSize("5,000,000").x);

  for (const world::Entity scatter : scatters) {
    // Widget labels are the same in each row, so the scatter's UUID keeps their ImGui IDs apart,
    // also when sorting moves a row.
    const ScopedId id(scatter.Get<util::UUID>());
    ImGui::TableNextRow();
    if (world::GetSelectedScatter(world) == scatter) {
      ImGui::TableSetBgColor(ImGuiTableBgTarget_RowBg0, ImGui::GetColorU32(ImGuiCol_Header));
    }
    ImGui::TableNextColumn();
    DrawSwitch(scatter);
    ImGui::TableNextColumn();
    DrawName(world, scatter);
    ImGui::TableNextColumn();
    // FormatInstanceCount reads the component without a check, so a scatter that lacks it gets an
    // empty cell.
    if (scatter.Has<world::ScatterInstances>()) ImGui::TextDisabled("%s", FormatInstanceCount(scatter).c_str());
  }
  ImGui::EndTable();
}

void Create(world::World& world, const world::Scatter& settings) {
  Select(world, world::CreateScatterEntity(world, world::MakeUniqueScatterName(world), settings));
}

void DrawButtons(world::World& world, const world::SketchUpSelection& selection) {
  const bool has_surface = selection.HasTopLevelInstance();
  if (DrawButton("Scatter on SketchUp Selection",
                 has_surface
                     ? "Creates a scatter that uses the groups and components selected in SketchUp as its surface."
                     : "Select a group or component in SketchUp to scatter on. It can't be nested inside another "
                       "group or component.",
                 has_surface)) {
    world::CreateScatterOnInstances(world, selection.instances);
  }

  // These three stay together.
  const auto selected = world::GetSelectedScatter(world);
  const float glyph_button = ImGui::GetStyle().ItemSpacing.x + ImGui::GetFrameHeight();
  // Reserves room for the whole group, so that it wraps as one. With a spacing of 8 and a frame
  // height of 20, a glyph button takes 28, and a selection adds 56 to the width of "New Empty".
  SameLineIfFits(GetButtonWidth("New Empty") + (selected ? 2 * glyph_button : 0));
  if (DrawButton("New Empty", "Creates a scatter without a surface and objects.")) Create(world, {});
  if (!selected) return;
  ImGui::SameLine();
  if (DrawGlyphButton("\uE09F###Duplicate", "Duplicate the scatter")) Create(world, selected->Get<world::Scatter>());
  ImGui::SameLine();
  if (DrawGlyphButton("\uE18C###Delete", "Delete the scatter")) world::DeleteScatterEntity(world, *selected);
}

}  // namespace

std::optional<world::Entity> DrawScatterList(world::World& world) {
  // In an entt context, emplace keeps a value that is already there, so this does not reset the
  // selection on later frames.
  world.ctx().emplace<world::SelectedScatter>();
  std::vector<world::Entity> scatters;
  for (const entt::entity id : world.view<world::Scatter>()) scatters.push_back(world.GetEntity(id));
  // Scatters with equal names keep their order from the view. The comparison is by character code,
  // so "Zebra" comes before "apple".
  std::ranges::stable_sort(scatters, {}, GetName);
  world::EnsureSelectedScatter(world);

  if (!scatters.empty()) DrawTable(world, scatters);
  DrawButtons(world, world.ctx().emplace<world::SketchUpSelection>());

  // Looked up again because a button may have just changed the selection. After a scatter is
  // created from an empty list, scatters is still empty but selected is set, which hides the hint.
  const auto selected = world::GetSelectedScatter(world);
  if (scatters.empty() && !selected) {
    ImGui::Spacing();
    DrawWrappedText(
        "A scatter covers a surface with copies of your components, like grass on a lawn or trees on a hill. Select "
        "the surface in SketchUp and press the button above, or right-click it in SketchUp and pick Lumentide > "
        "Scatter on Selection.",
        ImGui::GetColorU32(ImGuiCol_TextDisabled));
  }
  return selected;
}

std::string FormatInstanceCount(world::ConstEntity scatter) {
  const auto& data = scatter.Get<world::ScatterInstances>().data;
  // Null data counts as 0.
  std::string digits = std::to_string(data ? data->transforms.size() : 0);
  // Works from the right, so earlier insertions don't shift later positions. For "1234567", end =
  // 7 inserts at 4 and gives "1234,567", end = 4 inserts at 1 and gives "1,234,567", and end = 1
  // stops. "123" stays as it is.
  for (std::size_t end = digits.size(); end > 3; end -= 3) digits.insert(end - 3, 1, ',');
  return digits;
}

}  // namespace gui
